import { ApiError } from '../model/errors';
import { openTestStore } from '../testing/testStore';
import * as send from './sendErrors';

const refusal = (status: number, payload: Record<string, unknown>) =>
  new ApiError(status, 'code', undefined, undefined, payload);
const NOW = new Date('2026-03-01T08:00:00Z');
const at = NOW.toISOString();

test.each<[string, unknown, Partial<send.SendErrorNote>]>([
  ['a code', 'not_ready', { ref: 'not_ready' }],
  [
    'a refusal with reasons',
    refusal(422, { error: ` ${'x'.repeat(600)}`, fields: ['a', 1, 'b'] }),
    { status: 422, message: 'x'.repeat(500), fields: ['a', 'b'] },
  ],
  ['a refusal without', refusal(409, { error: ' ', fields: 'a' }), { status: 409 }],
  ['another error of the server', refusal(404, { error: 'x', fields: ['a'] }), { status: 404 }],
])('%s becomes a note', (_, error, expected) => {
  const code = error instanceof ApiError ? { code: 'code', ref: `HTTP ${error.status} code` } : {};
  expect(send.refusalOf(error, NOW)).toEqual({ at, ...code, ...expected });
});

test('notes are found by item, also those of earlier versions, and a bad one harms no other', async () => {
  const db = await openTestStore();
  await db.execAsync(
    `INSERT INTO meta VALUES ('senderr:old', '"offline"'), ('senderr:bad', '{'), ('senderr:odd', '5')`,
  );
  await send.noteSendError(db, 'a_b', 'not_ready');
  expect([...(await send.sendRefusals(db)).keys()]).toEqual(['a_b', 'old']);
  expect(await send.sendRefusal(db, 'old')).toEqual({ ref: 'offline', at: '' });
  await send.clearSendError(db, 'a_b');
  expect(await send.sendRefusal(db, 'a_b')).toBeUndefined();
  await db.closeAsync();
  await send.noteSendError(db, 'a_b', 'not_ready'); // a locked store is no second failure
});
