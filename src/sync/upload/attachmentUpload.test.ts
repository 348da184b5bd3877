import { createHash } from 'node:crypto';
import { answerRequestsWith } from '../../platform/http.node';
import { completedDraft, getDraftRow } from '../../store/drafts/draftLists';
import { deleteAttachment, getAttachmentMeta } from '../../store/media/attachmentStore';
import { clearSendError, sendRefusal } from '../../store/sendErrors';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { photo, queueInterview, takePhoto } from '../../testing/testWork';
import { uploadDraftAttachments } from './attachmentUpload';

const INTAKE = '/api/v1/intake';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  phone = await signInTestInterviewer();
});
afterEach(() => phone.end());

/** An interview with photos of these bytes. */
async function interviewWith(...pictures: Uint8Array<ArrayBuffer>[]) {
  const id = crypto.randomUUID();
  const references: Record<string, string> = {};
  for (const [at, bytes] of pictures.entries()) {
    references[`md_im${at + 1}`] = await takePhoto(phone.db, id, `md_im${at + 1}`, bytes);
  }
  await queueInterview(phone.db, { Id10013: 'yes', ...references }, { id });
  const send = async () => {
    const draft = await completedDraft(phone.db, id);
    if (!draft) throw new Error('not completed');
    const result = await uploadDraftAttachments(phone.userId, phone.db, draft, draft.draft.data);
    return { ...result, requests: phone.takeSent().map((request) => request.split(' ')[0]) };
  };
  return { id, files: Object.values(references).map((reference) => reference.split(':')[1] ?? ''), send };
}
const refuse = (status: number, code?: string) => phone.server.misbehave({ path: `${INTAKE}/drafts/*`, status, code });

test('every file arrives once, also when the connection breaks in between', async () => {
  const pictures = [photo(1), photo(2), photo(3)];
  const { files, send } = await interviewWith(...pictures);
  phone.server.misbehave({ method: 'PUT', path: '*', delayMs: 0 }); // takes the first file
  phone.server.misbehave({ method: 'PUT', path: '*', drop: 'after' });
  expect(await send()).toMatchObject({ state: 'retry', requests: ['POST', 'PUT', 'PUT'] });
  expect(await send()).toEqual({ state: 'done', requests: ['POST', 'PUT', 'PUT'] });
  expect(await send()).toEqual({ state: 'done', requests: [] });
  const stored = [...phone.server.state.attachments.values()];
  expect(stored.map(({ attachment_id }) => attachment_id).sort()).toEqual([...files].sort());
  expect(stored.map(({ sha256 }) => sha256).sort()).toEqual(
    pictures.map((bytes) => createHash('sha256').update(bytes).digest('hex')).sort(),
  );
});

test.each([
  [400, 'checksum_mismatch', 'retry', { completed: 1, upload_issue: null }],
  [400, 'other', 'held', { completed: 0, upload_issue: null }],
  [413, 'payload_too_large', 'held', { completed: 0, upload_issue: null }],
  [413, undefined, 'retry', { completed: 1, upload_issue: null }],
  [415, undefined, 'held', { completed: 0, upload_issue: null }],
  [404, 'not_found', 'held', { completed: 1, upload_issue: 'case_conflict' }],
  [500, undefined, 'retry', { completed: 1, upload_issue: null }],
])('a file refused with %i %s: %s', async (status, code, state, row) => {
  const { id, files, send } = await interviewWith(photo(1));
  refuse(status, code);
  expect(await send()).toMatchObject({ state, error: { status } });
  expect(await getDraftRow(phone.db, id)).toMatchObject(row);
  for (const item of [id, ...files]) expect(await sendRefusal(phone.db, item)).toMatchObject({ status });
});

test.each([400, 404])('a file is sent again when a proxy, not the server, answered %i', async (status) => {
  const { send } = await interviewWith(photo(1));
  phone.server.misbehave({ method: 'PUT', path: '*', proxyPage: true, status });
  expect(await send()).toMatchObject({ state: 'retry' });
  expect(await send()).toMatchObject({ state: 'done' });
});

test('a file that the server will never take holds the interview without asking again, until it is gone', async () => {
  const { id, files, send } = await interviewWith(Uint8Array.of(1, 2, 3), photo(1));
  expect(await send()).toMatchObject({ state: 'held', error: { status: 415 } });
  await queueInterview(phone.db, (await completedAnswers(id)) ?? {}, { id, updatedAt: '2026-03-02T08:00:00.000Z' });
  await clearSendError(phone.db, id); // as the form does when the interview is completed
  expect(await send()).toMatchObject({ state: 'held', error: { status: 415, at: expect.any(String) }, requests: [] });
  expect(await sendRefusal(phone.db, id)).toMatchObject({ status: 415, fields: ['md_im1'] });

  await deleteAttachment(phone.db, files[0] ?? '');
  await queueInterview(phone.db, (await completedAnswers(id)) ?? {}, { id, updatedAt: '2026-03-03T08:00:00.000Z' });
  expect(await send()).toMatchObject({ state: 'done' });
  expect(phone.server.state.attachments.size).toBe(1);
});

async function completedAnswers(id: string) {
  const row = await phone.db.getFirstAsync<{ envelope: string }>('SELECT envelope FROM drafts WHERE id = ?', [id]);
  return row && JSON.parse(row.envelope).data;
}

test('too many files are the fault of the interview, not of the last file', async () => {
  const { id, files, send } = await interviewWith(photo(1), photo(2));
  phone.server.misbehave({ path: `${INTAKE}/drafts/*`, delayMs: 0 }); // takes the first file
  refuse(422, 'attachment_limit');
  expect(await send()).toMatchObject({ state: 'held' });
  expect(await sendRefusal(phone.db, id)).toMatchObject({ code: 'attachment_limit' });
  const uploaded = await Promise.all(files.map((file) => getAttachmentMeta(phone.db, file)));
  expect(uploaded.filter((file) => file?.uploaded_at)).toHaveLength(1);
  expect(await Promise.all(files.map((file) => sendRefusal(phone.db, file)))).toEqual([undefined, undefined]);
});

test('a large file has the time that it needs on a slow connection', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const large = new Uint8Array(1_900_000);
  large.set(photo());
  const { send } = await interviewWith(large);
  answerRequestsWith(async (request) => {
    if (request.method === 'PUT') vi.advanceTimersByTime(200_000);
    return phone.server.fetch(request);
  });
  expect(await send()).toMatchObject({ state: 'done' });
  vi.useRealTimers();
});

test('a reply that does not name the draft of the files is tried again', async () => {
  const { id, files, send } = await interviewWith(photo(1));
  answerRequestsWith(async () => Response.json({ draft: {} }));
  expect(await send()).toMatchObject({ state: 'retry', error: { message: 'invalid_draft_ack' } });
  expect((await sendRefusal(phone.db, id))?.ref).toContain('invalid_draft_ack');
  expect(await sendRefusal(phone.db, files[0] ?? '')).toBeUndefined();
});
