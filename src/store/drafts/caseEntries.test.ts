import { forgetEntries, forgetEntriesOfOthers, losesWithPage, memoryOfCase } from './caseEntries';

const CASE = { userId: 'a', role: 'coding', vaSid: 's1', version: '1' };

/** Whether what was entered into the case is still there after the action. */
function survives(action: () => unknown): boolean {
  forgetEntries({});
  memoryOfCase(CASE).entries.set('note', 'Ask');
  action();
  return memoryOfCase(CASE).entries.has('note');
}

test.each<[string, boolean, () => unknown]>([
  ['another role', true, () => memoryOfCase({ ...CASE, role: 'reviewing', vaSid: 's2' })],
  ['another user on the phone', true, () => memoryOfCase({ ...CASE, userId: 'b' })],
  ['another case in the same role', false, () => memoryOfCase({ ...CASE, vaSid: 's2' })],
  ['another version of the case', false, () => memoryOfCase({ ...CASE, version: '2' })],
  ['the release of the case', false, () => forgetEntries({ vaSid: 's1' })],
  ['the end of another case', true, () => forgetEntries({ userId: 'a', role: 'coding', vaSid: 's2' })],
  ['the end of the account', false, () => forgetEntries({ userId: 'a' })],
  ['another user of the browser tab', false, () => forgetEntriesOfOthers('b')],
])('entries and %s (kept: %s)', (_, kept, action) => expect(survives(action)).toBe(kept));

test('a certificate goes with the browser page once a case of another role was opened', () => {
  forgetEntries({});
  memoryOfCase(CASE).entries.set('certificate', {});
  expect(losesWithPage()).toBe(false);
  memoryOfCase({ ...CASE, role: 'reviewing', vaSid: 's2' });
  expect(losesWithPage()).toBe(true);
  forgetEntries({ role: 'reviewing' });
  expect(losesWithPage()).toBe(true);
});
