import type { StoreHandle } from '../../model/storeHandle';
import { openTestStore, testCoding, testDraft } from '../../testing/testStore';
import { getMeta, setMeta } from '../db/meta';
import { draftAttachments, markUploaded, saveAttachment } from '../media/attachmentStore';
import { clearSendError, noteSendError } from '../sendErrors';
import * as life from './draftLifecycle';
import * as lists from './draftLists';
import { createDraftStore } from './drafts';
import { acquireDraftUpload } from './localCodingLeases';
import { saveOfflineCoding } from './offlineCodingRows';

const DONE = { valid: true, issues: [] };
const PHOTO = '11111111-2222-4333-8444-555555555555';
const OLD_PHOTO = '99999999-2222-4333-8444-555555555555';

let db: StoreHandle;
beforeEach(async () => {
  db = await openTestStore();
});

const save = (id: string, data = {}, updatedAt?: string, deathId?: string) =>
  createDraftStore(db, { projectId: 'p1', siteId: 's1', binding: { projectId: 'p1', deathId } }).save(
    testDraft(id, data, updatedAt),
  );
const envelopeOf = async (id: string) => (await lists.completedDraft(db, id))?.draft;
const attach = (id: string, question = 'photo') =>
  saveAttachment(db, {
    id,
    draftId: 'd1',
    projectId: 'p1',
    question,
    kind: 'image',
    mimeType: 'image/jpeg',
    ext: 'jpg',
    bytes: new Uint8Array([1]),
  });
const attached = async () => (await draftAttachments(db, 'd1')).map(({ id }) => id);

test('a completed interview is ready to be sent with the files its answers name, and can be reopened', async () => {
  await save('d1', { photo: { id: PHOTO } });
  await attach(PHOTO);
  await attach(OLD_PHOTO);
  await life.markCompleted(db, 'd1', DONE);
  expect(await attached()).toEqual([PHOTO]);
  expect(await lists.completedDrafts(db, 'p1')).toMatchObject([{ id: 'd1', completion: DONE }]);
  expect(await lists.completedDrafts(db, 'p2')).toEqual([]);

  const release = acquireDraftUpload('asha', 'd1');
  expect(await life.reopenCompletedDraft(db, 'asha', 'd1')).toBe('busy');
  release?.();
  for (let time = 0; time < 9; time++) {
    expect(await life.reopenCompletedDraft(db, 'asha', 'd1')).toBe('reopened');
    await life.markCompleted(db, 'd1', DONE);
  }
  expect((await envelopeOf('d1'))?.reopenedAtV1).toHaveLength(8);
  await life.setDraftUploadIssue(db, 'd1', 'demo_limit');
  expect(await life.reopenCompletedDraft(db, 'asha', 'd1')).toBe('gone');
});

test('a hold that the interviewer can mend opens the interview, another keeps it until it is tried again', async () => {
  await save('d1');
  await life.markCompleted(db, 'd1', DONE);
  await life.setDraftUploadIssue(db, 'd1', 'consent_refused');
  await life.retryHeldDraft(db, 'd1');
  expect(await lists.getDraftRow(db, 'd1')).toMatchObject({ completed: 1, upload_issue: 'consent_refused' });
  await life.setDraftUploadIssue(db, 'd1', 'case_conflict');
  expect(await lists.completedDrafts(db)).toEqual([]);
  await life.retryHeldDraft(db, 'd1');
  expect(await lists.completedDrafts(db)).toHaveLength(1);
  await life.setDraftUploadIssue(db, 'd1', 'attachment_missing');
  expect(await lists.getDraftRow(db, 'd1')).toMatchObject({ completed: 0, upload_issue: 'attachment_missing' });
});

test('resuming fills only what the interview has not answered, even with nothing', async () => {
  await save('d1', { Id10017: '', Id10019: 'female' });
  await life.restoreResumedPrefill(db, 'd1', { answers: {} }, { Id10017: 'Meera', Id10018: 'Devi', Id10019: 'male' });
  await life.markCompleted(db, 'd1', DONE);
  expect((await envelopeOf('d1'))?.data).toEqual({ Id10017: '', Id10018: 'Devi', Id10019: 'female' });
});

test('what a refused consent covers goes from answers, prefill and files, without losing a save', async () => {
  await save('d1', { photo: { id: PHOTO }, Id10017: 'Meera' });
  await life.restoreResumedPrefill(db, 'd1', { answers: { photo: 'x', Id10019: 'female' } }, {});
  await attach(PHOTO);
  await db.runAsync('UPDATE drafts SET base_answers = envelope');
  const [late, strip] = await Promise.allSettled([
    save('d1', { photo: { id: PHOTO }, Id10017: 'Meera Devi' }, '2026-03-01T09:00:00.000Z'),
    life.stripDraftCovered(db, 'd1', ['photo']),
  ]);
  expect([late.status, strip.status]).toEqual(['rejected', 'fulfilled']);
  await life.markCompleted(db, 'd1', DONE);
  expect((await envelopeOf('d1'))?.data).toEqual({ Id10017: 'Meera' });
  expect(await lists.getDraftPrefill(db, 'd1')).toEqual({ answers: { Id10019: 'female' } });
  expect((await lists.completedDraft(db, 'd1'))?.base_answers).toBeNull();
  expect(await attached()).toEqual([]);
});

test('a refusal clears the interview but keeps its consent record, and always counts as the newer change', async () => {
  await save('d1', { Id10013: 'yes', Id10017: 'Meera' }, '2999-01-01T00:00:00.000Z');
  await attach(PHOTO);
  await db.runAsync('UPDATE drafts SET base_answers = envelope');
  await saveOfflineCoding(db, testCoding('d1'));
  for (const key of ['consent:draft:d1', 'offlineNote:d1', 'offlineNote:d2']) await setMeta(db, key, {});
  await life.clearRefusedDraft(db, 'd1');
  expect(await lists.getDraftRow(db, 'd1')).toMatchObject({ updated_at: '2999-01-01T00:00:00.001Z' });
  expect(await attached()).toEqual([]);
  expect(await db.getAllAsync('SELECT key FROM meta ORDER BY key')).toEqual([
    { key: 'consent:draft:d1' },
    { key: 'offlineNote:d2' },
  ]);
  await life.markCompleted(db, 'd1', DONE);
  expect((await envelopeOf('d1'))?.data).toEqual({ Id10013: 'yes' });
  expect((await lists.completedDraft(db, 'd1'))?.base_answers).toBeNull();
});

test('after sending, only what was sent is deleted', async () => {
  await save('d1', { Id10017: 'Meera' });
  await life.markCompleted(db, 'd1', DONE);
  const sent = (await lists.completedDraft(db, 'd1'))?.envelope ?? '';
  await setMeta(db, 'consent:draft:d1', {});
  await saveOfflineCoding(db, testCoding('d1'));
  await saveOfflineCoding(db, testCoding('d1', { created_at: 'second', updated_at: 'second' }));
  expect(await life.deleteDraftSnapshot(db, 'd1', sent, { updated_at: 'first' })).toBe(false);
  expect(await life.deleteDraftSnapshot(db, 'd1', sent, null)).toBe(false);
  expect(await life.deleteDraftSnapshot(db, 'd1', `${sent} `, undefined)).toBe(false);
  expect(await life.deleteDraftSnapshot(db, 'd1', sent, { updated_at: 'second' })).toBe(true);
  expect(
    await db.getFirstAsync('SELECT key AS id FROM meta UNION SELECT client_draft_id FROM offline_coding'),
  ).toBeNull();
});

test('the interviewer can discard only an interview that the server has not seen in any way', async () => {
  await save('d1');
  await attach(PHOTO);
  const seen: [see: () => Promise<unknown>, forget: () => Promise<unknown>][] = [
    [() => noteSendError(db, 'd1', 'not_ready'), () => clearSendError(db, 'd1')],
    [() => markUploaded(db, PHOTO), () => db.execAsync('UPDATE attachments SET uploaded_at = NULL')],
    [() => life.markCompleted(db, 'd1', DONE), () => life.reopenDraft(db, 'd1')],
  ];
  for (const [see, forget] of seen) {
    await see();
    expect(await life.deleteUnsentDraft(db, 'd1')).toBe(false);
    await forget();
  }
  await save('d2');
  await db.execAsync("UPDATE drafts SET server_draft_id = 's', draft_sync_blocked = 1 WHERE id = 'd2'");
  expect(await life.deleteUnsentDraft(db, 'd2')).toBe(true); // closed on the server, it could only replace what is there
  await setMeta(db, 'draft-config:d1', {});
  expect(await life.deleteUnsentDraft(db, 'd1')).toBe(true);
  expect(await lists.getDraftRow(db, 'd1')).toBeNull();
  expect(await getMeta(db, 'draft-config:d1')).toBeUndefined();
});

test('a copy that only waits for its coding keeps nobody from the next interview of the death', async () => {
  await save('d1', {}, undefined, 'case');
  await life.markCompleted(db, 'd1', DONE);
  expect(await lists.draftForCase(db, { deathId: 'case' })).toMatchObject({ id: 'd1' });
  await setMeta(db, 'coding-left:d1', 'the hash of what was sent');
  expect([await lists.draftForCase(db, { deathId: 'case' }), await lists.countDrafts(db)]).toEqual([null, 1]);
});

test('lists are ordered by the stored times and show the name of the deceased', async () => {
  await save('d1', { Id10017: ' Meera ', Id10018: 'Devi' }, '2026-03-01T08:00:00.000Z', 'case');
  await save('d2', { Id10017: 5, Id10018: ' ' }, '2026-03-02T08:00:00.000Z', 'case');
  await save('d3', {}, '2026-03-03T08:00:00.000Z');
  const named = await lists.listDraftsNamed(db);
  expect(named.map(({ id, deceased_name }) => [id, deceased_name])).toEqual([
    ['d3', null],
    ['d2', null],
    ['d1', 'Meera Devi'],
  ]);
  expect(await lists.draftForCase(db, { deathId: 'case' })).toMatchObject({ id: 'd2' });
  const pages = [
    await lists.unfinishedDraftsForSync(db, 'p1', null, -3),
    await lists.unfinishedDraftsForSync(db, 'p1', 'd1', 0),
  ];
  expect(pages.map((page) => page.map(({ draft }) => draft.id))).toEqual([['d1'], ['d2']]);
});

test('a project counts as long as anything of it is on the phone', async () => {
  await save('d1');
  await setMeta(db, 'units', [], 'p2');
  await setMeta(db, 'draft-config:gone', { projectId: 'p3' });
  await setMeta(db, 'registration-in-progress', {});
  expect(await lists.projectIds(db)).toEqual(['p1', 'p2', 'p3']);
  expect(await lists.countUnsentWorkByKind(db)).toEqual({ interviews: 1, registrations: 1, actions: 0, revisions: 0 });
  expect([await lists.countUnsentWork(db, 'p1'), await lists.countUnsentWork(db, 'p2')]).toEqual([1, 0]);
});
