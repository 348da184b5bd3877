import { rememberTrainingProject, trainingProjectFor } from '../../accounts/accountAccess';
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import type { Answers } from '../../model/draft';
import type { RevisionReason, RevisionRow } from '../../model/revision';
import { sha256HexSync } from '../../platform/crypto';
import { setMeta } from '../../store/db/meta';
import { sendRefusal } from '../../store/sendErrors';
import { summariseWork } from '../../store/unsentWork';
import { correctOnServer } from '../../testing/testCorrection';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { queueInterview } from '../../testing/testWork';
import { uploadQueuedWork } from '../upload/uploadQueue';
import { replaceRevision } from './revisionRows';
import { syncQueuedRevisions } from './revisionSync';
import {
  beginRevision,
  createRevisionDraftStore,
  discardRevision,
  effectiveRevisionOutcome,
  fetchSubmittedRevisions,
  getRevisionRow,
  listLocalRevisions,
  queueRevision,
  reopenRevision,
  validateDetail,
} from './revisions';

const REVISIONS = '/api/v1/intake/submissions/*/revisions';
const COMPLETE = { valid: true, issues: [] };
const FINISHED = { Id10013: 'yes', interview_outcome: 'completed', Id10073: 'XXXXXXXXX012' };

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  phone = await signInTestInterviewer();
});
afterEach(async () => {
  await phone.end();
  vi.restoreAllMocks();
});

/** An interview that the server has, begun as a revision here. */
async function submitted(answers: Answers = FINISHED, completion = COMPLETE) {
  await queueInterview(phone.db, answers, { completion });
  await uploadQueuedWork(phone.userId, phone.db);
  const id = [...phone.server.state.interviews.values()].at(-1)?.draft_id ?? '';
  const row = await beginRevision(phone.userId, phone.db, id);
  const store = createRevisionDraftStore(phone.db, id, 'RIVER');
  const edit = (changes: Answers) => store.save({ ...row.envelope, data: { ...row.envelope.data, ...changes } });
  const queue = (reason: RevisionReason = 'more_information') => queueRevision(phone.db, id, reason, COMPLETE);
  return { id, row, store, edit, queue };
}
const sync = async (...projects: string[]) => {
  const { sent, failed, attentionIds } = await syncQueuedRevisions(
    phone.userId,
    phone.db,
    new Set(projects.length > 0 ? projects : ['RIVER']),
  );
  return { sent, failed, attention: attentionIds.length };
};
const versions = () => [...phone.server.state.interviews.values()].map((interview) => interview.versions.length);

test('a revision goes from the server to the phone, is corrected, frozen and sent once', async () => {
  const { id, row, edit, queue } = await submitted();
  expect(row).toMatchObject({ state: 'editing', original_outcome: 'completed', envelope: { id, data: FINISHED } });
  phone.takeSent();
  expect(await beginRevision(phone.userId, phone.db, id)).toEqual(row);
  expect(phone.takeSent()).toEqual([]);

  await Promise.all([edit({ Id10017: 'First' }), edit({ Id10017: 'Second' })]);
  const { frozen_json, answers_sha256 } = await queue();
  expect(answers_sha256).toBe(sha256HexSync(frozen_json ?? ''));
  expect(await sync('HILLS')).toEqual({ sent: 0, failed: 0, attention: 0 });
  phone.server.misbehave({ path: REVISIONS, drop: 'after' });
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 0 });
  expect(await sync()).toEqual({ sent: 1, failed: 0, attention: 0 });
  const [interview] = phone.server.state.interviews.values();
  expect(JSON.parse(interview?.answers_json ?? '')).toEqual({ ...FINISHED, Id10017: 'Second' });
  expect([versions(), await listLocalRevisions(phone.db), await sendRefusal(phone.db, id)]).toEqual([
    [2],
    [],
    undefined,
  ]);
});

test('a revision knows how its interview was set up on this phone', async () => {
  const config = { projectId: 'RIVER', locale: 'en', enabledExtensions: [], instrumentCode: 'WHO_2022_VA' };
  const envelope = { instrumentVersion: (await builtInQuestionnaire([])).version };
  const interview = await queueInterview(phone.db, FINISHED, { envelope });
  await setMeta(phone.db, `draft-config:${interview}`, config);
  await uploadQueuedWork(phone.userId, phone.db);
  const [sent] = phone.server.state.interviews.values();
  expect(await beginRevision(phone.userId, phone.db, sent?.draft_id ?? '')).toMatchObject({ config });
});

test('a queued revision opens again when it is edited, and is sent as it is then', async () => {
  const { id, edit, queue } = await submitted();
  await queue('respondent_correction');
  await edit({ Id10017: 'Late' });
  expect(await getRevisionRow(phone.db, id)).toMatchObject({
    state: 'editing',
    frozen_json: null,
    answers_sha256: null,
    reason_code: 'respondent_correction',
  });
  expect(await sync()).toEqual({ sent: 0, failed: 0, attention: 0 });
});

test.each<[string, earlier?: object, told?: object]>([
  ['one that was received although its reply was lost'],
  ['such a one of which the server tells another hash', {}, { answers_sha256: 'a'.repeat(64) }],
  ['one of an earlier version of the app', { original_answers: undefined }],
])('a revision follows %s', async (_, earlier, told) => {
  const { id, edit, queue } = await submitted();
  await edit({ Id10017: 'First' });
  await queue();
  phone.server.misbehave({ path: REVISIONS, drop: 'after' });
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 0 });
  const row = (await getRevisionRow(phone.db, id)) as RevisionRow;
  await replaceRevision(phone.db, JSON.stringify(row), { ...row, ...earlier });
  phone.intercept('', (reply) => ('server_attachments' in reply ? { ...reply, ...told } : reply));
  await edit({ Id10017: 'Second' });
  await queue();
  expect(await sync()).toEqual({ sent: 1, failed: 0, attention: 0 });
  expect(versions()).toEqual([3]);
});

test('a revision that changed nothing does not undo a correction of nothing but the outcome', async () => {
  const unfinished = { valid: false, issues: [] };
  const { id } = await submitted({ Id10013: 'yes', interview_outcome: 'partially_completed' }, unfinished);
  await queueRevision(phone.db, id, 'more_information', unfinished);
  const corrected = { interview_outcome: 'respondent_unavailable' };
  for (const interview of phone.server.state.interviews.values()) {
    interview.outcome = corrected.interview_outcome;
    correctOnServer(phone.server.state, interview, corrected);
  }
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 1 });
});

test('a revision that goes on while it is sent begins with what was sent', async () => {
  const { id, edit, queue } = await submitted();
  await edit({ Id10017: 'First' });
  const { answers_sha256 } = await queue();
  phone.server.misbehave({ path: REVISIONS, delayMs: 100 });
  const syncing = sync();
  await vi.waitFor(() => expect(phone.takeSent().join()).toMatch(/revisions/));
  await edit({ Id10017: 'First', Id10018: 'Later' });
  expect(await syncing).toEqual({ sent: 0, failed: 0, attention: 0 });
  expect(await getRevisionRow(phone.db, id)).toMatchObject({
    state: 'editing',
    original_answers: { Id10017: 'First' },
    original_answers_sha256: answers_sha256,
  });
});

test('an unfinished interview is finished with that reason, and never without consent', async () => {
  const partial = { Id10013: 'yes', interview_outcome: 'partially_completed' };
  const { id, edit, queue } = await submitted(partial, { valid: false, issues: [] });
  await expect(queue()).rejects.toThrow('finish_partial_required');
  await edit({ Id10013: '' });
  await expect(queue('finish_partial')).rejects.toThrow('consent_required');
  await edit({ interview_outcome: 'completed' });
  await queue('finish_partial');
  expect(await sync()).toEqual({ sent: 1, failed: 0, attention: 0 });
  expect([...phone.server.state.interviews.values()][0]).toMatchObject({ draft_id: id, outcome: 'completed' });
  expect(effectiveRevisionOutcome({ Id10013: ' NO ' }, { valid: true })).toBe('refused');
});

test('what the server lists must be whole, and training interviews come along while there is training', async () => {
  const { row } = await submitted();
  const before = trainingProjectFor(phone.userId);
  rememberTrainingProject(phone.userId, '1');
  phone.takeSent();
  expect(await fetchSubmittedRevisions(phone.userId)).toHaveLength(1); // the interviewer has no part in training
  expect(phone.takeSent()[1]).toMatch(/status=submitted&training=1$/);
  rememberTrainingProject(phone.userId, before ?? 'none');

  const { envelope, prefill, ...summary } = row;
  const detail = { draft: summary, envelope, prefill, answers_sha256: null };
  const listed = { ...summary, status: 'submitted' as const };
  const wrong = (change: object) => validateDetail(listed, { ...detail, ...change });
  await expect(wrong({ answers_sha256: 'a'.repeat(63) })).rejects.toThrow('malformed_response');
  await expect(wrong({ envelope: { ...envelope, id: 'x' } })).rejects.toThrow('malformed_response');
  await expect(wrong({ envelope: { ...envelope, createdAt: 'yesterday' } })).rejects.toThrow('malformed_response');
  const pinned = { ...envelope, definitionSha256: 'b'.repeat(64), definitionExtensions: [] };
  const other = { ...pinned, instrumentId: 'WHO_2022_VA', instrumentVersion: 'another' };
  expect(await validateDetail(listed, { ...detail, envelope: other }, { enabledExtensions: [] })).toMatchObject({
    state: 'editing',
  });
  await expect(
    validateDetail(listed, { ...detail, envelope: { ...envelope, instrumentVersion: 'x' } }, { enabledExtensions: [] }),
  ).rejects.toThrow('instrument_incompatible');
});

test('a revision whose questionnaire is unknown can only be discarded', async () => {
  const { id, row, edit, queue } = await submitted();
  await queue();
  const ready = (await getRevisionRow(phone.db, id)) as RevisionRow;
  const half = { ...ready.envelope, definitionSha256: 'b'.repeat(64) };
  await replaceRevision(phone.db, JSON.stringify(ready), { ...ready, envelope: half });
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 1 });
  expect(await getRevisionRow(phone.db, id)).toMatchObject({ refusal_code: 'invalid_definition_pin' });
  await expect(edit({})).rejects.toThrow('revision_attention_required');
  await discardRevision(phone.db, id);
  expect(await getRevisionRow(phone.db, row.draft_id)).toBeNull();
});

test.each([
  [409, 'case_closed', 1, 'case_closed'],
  [409, 'other', 1, 'revision_rejected'],
  [422, 'required_finish_partial', 1, 'required_finish_partial'],
  [404, undefined, 1, 'not_found'],
  [422, 'answers_hash_invalid', 2, 'answers_hash_invalid'],
  [422, 'answers_hash_invalid', 1, null],
  [500, undefined, 1, undefined],
])('a revision refused with %i %s (%i times) waits as %s', async (status, code, times, refusalCode) => {
  const { id, queue } = await submitted();
  await queue();
  phone.server.misbehave({ path: REVISIONS, status, code, times });
  const isSent = refusalCode === null;
  expect(await sync()).toEqual({ sent: isSent ? 1 : 0, failed: isSent ? 0 : 1, attention: refusalCode ? 1 : 0 });
  const row = await getRevisionRow(phone.db, id);
  expect([row?.state, row?.refusal_code]).toEqual(
    isSent ? [undefined, undefined] : [refusalCode ? 'attention' : 'ready', refusalCode ?? null],
  );
  if (!refusalCode) return;
  await reopenRevision(phone.db, id);
  expect(await getRevisionRow(phone.db, id)).toMatchObject({ state: 'editing', reason_code: 'more_information' });
  await discardRevision(phone.db, id);
  expect(await sendRefusal(phone.db, id)).toBeUndefined();
});

test('a finished interview can be revised on after a lost reply, with another reason', async () => {
  const begun = { Id10013: 'yes', interview_outcome: 'partially_completed' };
  const { id, edit, queue } = await submitted(begun, { valid: false, issues: [] });
  await edit({ Id10017: 'First' });
  await queue('finish_partial');
  phone.server.misbehave({ path: REVISIONS, drop: 'after' });
  await sync();
  await edit({ Id10017: 'Second' });
  await queue('finish_partial');
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 1 });
  await reopenRevision(phone.db, id);
  await queue('more_information');
  expect(await sync()).toEqual({ sent: 1, failed: 0, attention: 0 });
});

test('a revision stays ready while a proxy says that its interview is not there', async () => {
  const { queue } = await submitted();
  await queue();
  for (const path of [REVISIONS, '*']) {
    phone.server.misbehave({ path, proxyPage: true, status: 404 });
    expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 0 });
  }
  expect(await sync()).toEqual({ sent: 1, failed: 0, attention: 0 });
});

test.each([
  ['', (reply: object) => reply],
  [', also when the server tells no hash', (reply: object) => ({ ...reply, answers_sha256: null })],
])('a revision of an interview that was corrected meanwhile says so, whatever went wrong before%s', async (_, told) => {
  phone.intercept('', (reply) => ('server_attachments' in reply ? told(reply) : reply));
  const { id, edit, queue } = await submitted();
  await edit({ Id10017: 'First' });
  await queue();
  phone.server.misbehave({ path: REVISIONS, status: 500 });
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 0 });
  const [interview] = phone.server.state.interviews.values();
  if (interview) correctOnServer(phone.server.state, interview, { Id10018: 'Corrected' });
  expect(await sync()).toEqual({ sent: 0, failed: 1, attention: 1 });
  const [item] = (await summariseWork(phone.db)).items;
  expect([item?.key, item?.error]).toEqual([`v:${id}`, 'revision_overtaken']);
});

test('an account gate ends the run; revisions once refused as a step back are tried again', async () => {
  const { id, queue } = await submitted();
  await queue();
  phone.server.misbehave({ path: REVISIONS, status: 403, code: 'maintenance' });
  await expect(sync()).rejects.toMatchObject({ code: 'maintenance' });
  expect(await sendRefusal(phone.db, id)).toMatchObject({ code: 'maintenance' });
  await queue();
  expect(await sendRefusal(phone.db, id)).toBeUndefined();

  const ready = (await getRevisionRow(phone.db, id)) as RevisionRow;
  const waiting: RevisionRow = { ...ready, state: 'attention', refusal_code: 'outcome_regression' };
  await replaceRevision(phone.db, JSON.stringify(ready), waiting);
  expect(await sync()).toEqual({ sent: 1, failed: 0, attention: 0 });
});
