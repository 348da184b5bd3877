import { createHash } from 'node:crypto';
import { openTestStore } from '../../testing/testStore';
import { type CodingOutcome, codingNotices, codingReceiptSha256, recordCodingOutcome } from './codingReceipt';

test.each([
  [null, '["null"]'],
  [0.1, '["number","3fb999999999999a"]'],
  [-0, '["number","0000000000000000"]'],
  ['é\u007f\u2028😀"\n\u0001', String.raw`["string","\u00e9\u007f\u2028\ud83d\ude00\"\n\u0001"]`],
  [[true, null], '["array",[["boolean",true],["null"]]]'],
  [
    { b: 1, ab: 'x', a: 'x' },
    '["object",[["a",["string","x"]],["ab",["string","x"]],["b",["number","3ff0000000000000"]]]]',
  ],
  [{ '😀': null, '～': null }, String.raw`["object",[["\uff5e",["null"]],["\ud83d\ude00",["null"]]]]`],
])('the receipt of %j is the hash of its one canonical text', (value, text) => {
  expect(codingReceiptSha256(value)).toBe(createHash('sha256').update(text).digest('hex'));
});

test('what JSON cannot hold has no receipt', () => {
  expect(() => codingReceiptSha256({ score: Number.NaN })).toThrow('invalid_offline_coding_number');
  for (const value of [undefined, new Date(), [1, undefined]]) {
    expect(() => codingReceiptSha256({ value })).toThrow('invalid_offline_coding_value');
  }
});

test('refused codings are listed until the interview is coded, newest first and fifty at most', async () => {
  const db = await openTestStore();
  const outcome = (draftId: string, codingSha256: string, status: CodingOutcome['status'] = 'refused') =>
    recordCodingOutcome(db, { draftId, codingSha256, status, code: status === 'refused' ? null : 'ignored' });
  const listed = async () => (await codingNotices(db)).map(({ draftId, codingSha256 }) => draftId + codingSha256);

  for (const [draft, coding] of [
    ['a', '1'],
    ['b', '1'],
    ['a', '2'],
    ['a', '1'],
  ] as const)
    await outcome(draft, coding);
  expect(await listed()).toEqual(['a1', 'a2', 'b1']);
  expect((await codingNotices(db))[0]?.code).toBe('not_available');
  await outcome('a', '3', 'applied');
  expect(await listed()).toEqual(['b1']);
  for (let number = 0; number < 50; number++) await outcome('c', `${number}`);
  expect([(await listed()).length, (await listed()).at(-1)]).toEqual([50, 'c0']);
});
