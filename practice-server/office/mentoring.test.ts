/*
 * Follows one note through the practice server: a mentor finds a coded case, writes the note, its
 * coder reads it, and the mentor takes it back. Mentor and coder are signed in to the same server,
 * so each step shows in the other's next request.
 */
import { PRACTICE } from '../accounts';
import { createPracticeServer } from '../server';
import { signIn } from '../testPhone';

test("a mentor's note on a coded case reaches its coder, and nobody else may write one", async () => {
  const server = createPracticeServer();
  const mentor = await signIn(server, PRACTICE.mentor);
  const coder = await signIn(server, PRACTICE.coder);
  const [district] = (await mentor.get('/mentor/districts')).body.districts;
  const query = `?district=${district.district_id}&period=all`;
  const [first] = (await mentor.get(`/mentor/coders${query}`)).body.coders;
  expect(first).toMatchObject({ coder_id: PRACTICE.coder.userId, label: PRACTICE.coder.name });
  const cases = async () => (await mentor.get(`/mentor/coders/${first.coder_id}/cases${query}`)).body.cases;
  const [{ va_sid }, ...others] = await cases();
  // The list of cases must be as long as the coder's count in the table.
  expect(others).toHaveLength(first.coded - 1);

  const path = `/mentor/cases/${encodeURIComponent(va_sid)}/notes`;
  expect((await coder.post(path, { body: 'Mine' })).body.code).toBe('forbidden');
  const { note_id } = (await mentor.post(path, { body: 'Look at the fever again.' })).body;
  const received = async () => (await coder.get('/mentor/feedback/mine')).body.notes;
  expect(await received()).toMatchObject([{ note_id, va_sid, can_retract: false, read: false }]);
  await coder.post(`/mentor/feedback/${note_id}/read`, {});
  // can_retract depends on who asks: false for the coder above, true for the author here.
  expect((await cases())[0].notes).toMatchObject([{ note_id, can_retract: true, read: true }]);
  expect((await coder.post(`/mentor/notes/${note_id}/retract`, {})).status).toBe(403);
  await mentor.post(`/mentor/notes/${note_id}/retract`, {});
  expect(await received()).toEqual([]);
});
