import type { CaseDetail } from '../../model/cases';
import type { Answers } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { answerRequestsWith } from '../../platform/http.node';
import { queueAction } from '../../store/cases/caseActions';
import { listCases } from '../../store/cases/cases';
import { loadConsents } from '../../store/consent/consentStore';
import { getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import {
  clearRefusedDraft,
  deleteUnsentDraft,
  markCompleted,
  reopenCompletedDraft,
} from '../../store/drafts/draftLifecycle';
import { countDrafts, getDraftRow } from '../../store/drafts/draftLists';
import { createDraftStore } from '../../store/drafts/drafts';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { getServerAttachments, saveAttachment } from '../../store/media/attachmentStore';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { openTestStore, testDraft } from '../../testing/testStore';
import { queueDeath, queueInterview } from '../../testing/testWork';
import { historyNotices } from '../upload/historyNotices';
import { uploadQueuedWork } from '../upload/uploadQueue';
import { reconcileCaseDraft, recoverRefusalDraft, syncDraftSnapshot } from './draftSync';
import { readSyncItem } from './syncItem';

const NEWER_KEPT = 'This interview was also edited on another device; the newer version was kept.';
const LOCAL_KEPT = 'This interview changed on this device while it was syncing; the local version was kept.';
const SYNC = '/api/v1/intake/drafts/sync';
const LOCKED = { Id10002: 'veryl', Id10003: 'low', Id10010: 'Asha Namuna', Id10010c: '1001' };
/** Of the deceased, from the registration. */
const KNOWN = { Id10017: 'Kamala', Id10018: 'Misal', Id10019: 'female', Id10022: 'yes', Id10023_b: '2026-01-20' };
const DEFAULTS = { instrumentId: 'va_who_2022', instrumentVersion: '1', currentSection: 'intro' };

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
/** The same interviewer's second phone. */
let otherDb: StoreHandle;
let detail: CaseDetail;
beforeEach(async () => {
  phone = await signInTestInterviewer();
  otherDb = await openTestStore();
  await queueDeath(phone.db);
  await uploadQueuedWork(phone.userId, phone.db);
  [detail] = (await listCases(phone.db)) as [CaseDetail];
});
afterEach(async () => {
  await otherDb.closeAsync();
  await phone.end();
});

let minute = 0;
const nextMinute = () => {
  minute += 1;
  return new Date(Date.parse('2026-03-02T08:00:00Z') + minute * 60_000).toISOString();
};
async function answer(id: string, answers: Answers, db = phone.db, updatedAt = nextMinute()) {
  const binding = { projectId: 'RIVER', deathId: detail.death_id, uniqueId: detail.unique_id };
  const store = createDraftStore(db, { projectId: 'RIVER', siteId: 'R1', binding });
  await store.save(testDraft(id, { Id10013: 'yes', ...answers }, updatedAt));
}
async function sync(id: string, db = phone.db) {
  const item = await readSyncItem(db, id);
  if (!item) throw new Error('no draft');
  const { draftId, ...result } = await syncDraftSnapshot(phone.userId, db, item);
  expect(draftId).toBe(id);
  return result;
}
const stored = async (id: string, db = phone.db): Promise<Answers> =>
  JSON.parse((await readSyncItem(db, id))?.envelope ?? '{}').data;
const onServer = () => [...phone.server.state.drafts.values()];
const reconcile = async (db: StoreHandle, localId: string | null, newId: string) =>
  reconcileCaseDraft(
    phone.userId,
    db,
    { ...detail, my_draft_id: onServer()[0]?.draft_id },
    localId ? await getDraftRow(db, localId) : null,
    newId,
    DEFAULTS,
  );

test("a server draft with an empty case id is imported under the case's own", async () => {
  const here = crypto.randomUUID();
  await answer(here, { Id10017: 'Meera' });
  await sync(here);
  answerRequestsWith(async (request) => {
    const body = await (await phone.server.fetch(request)).json();
    return Response.json({ ...body, draft: { ...body.draft, unique_id: '' } });
  });
  expect(await reconcile(otherDb, null, crypto.randomUUID())).toMatchObject({ draft: { unique_id: detail.unique_id } });
});

test('an interview on a questionnaire with an id of its own is imported by its hash', async () => {
  const here = crypto.randomUUID();
  await answer(here, { Id10017: 'Meera' });
  await sync(here);
  const served = { instrumentId: 'va_country', definitionSha256: 'a'.repeat(64), definitionExtensions: [] };
  Object.assign(onServer()[0]?.form ?? {}, served);
  expect(await reconcile(otherDb, null, crypto.randomUUID())).toMatchObject({ imported: true });
});

test('an interview begun on one phone goes on with another, and comes back', async () => {
  const [here, there] = [crypto.randomUUID(), crypto.randomUUID()];
  await answer(here, { Id10017: 'Meera' });
  expect(await sync(here)).toEqual({ applied: true, conflict: false, message: null });
  expect(await sync(here)).toEqual({ applied: false, conflict: false, message: null });

  const imported = await reconcile(otherDb, null, there);
  expect(imported).toMatchObject({ imported: true, conflict: false, draft: { id: there, draft_sync_dirty: 0 } });
  // What else was known beforehand has been cleared, except for what nobody can clear.
  expect(await stored(there, otherDb)).toEqual({ Id10013: 'yes', Id10017: 'Meera', ...LOCKED });
  expect(await reconcile(otherDb, null, crypto.randomUUID())).toMatchObject({ imported: false, draft: { id: there } });

  await answer(there, { Id10017: 'Meera Devi' }, otherDb);
  expect(await reconcile(otherDb, there, there)).toMatchObject({ conflict: false, draft: { id: there } });
  const [held] = onServer();
  phone.server.state.attachments.set('a', { attachment_id: 'a1', draft_id: held?.draft_id } as never);
  expect(await sync(here)).toEqual({ applied: true, conflict: true, message: NEWER_KEPT });
  expect([await stored(here), await getServerAttachments(phone.db, here)]).toMatchObject([
    { Id10017: 'Meera Devi' },
    ['a1'],
  ]);
  expect(onServer()).toHaveLength(1);
});

test('of two phones that went on apart the later answers stay, and both are told', async () => {
  const [here, there] = [crypto.randomUUID(), crypto.randomUUID()];
  await answer(here, { Id10017: 'Meera' });
  await sync(here);
  await reconcile(otherDb, null, there);
  await answer(here, { Id10017: 'Earlier' });
  await answer(there, { Id10017: 'Later' }, otherDb);
  expect(await sync(there, otherDb)).toEqual({ applied: true, conflict: false, message: null });
  expect(await sync(here)).toEqual({ applied: true, conflict: true, message: NEWER_KEPT });
  expect([await stored(here), await stored(there, otherDb)]).toMatchObject([
    { Id10017: 'Later' },
    { Id10017: 'Later' },
  ]);
});

/** What the same interviewer does in the browser. */
function changeInBrowser(change: object): void {
  const saved = {
    saved_by: 'browser',
    saved_at: nextMinute(),
    updated_at: new Date(Date.now() + minute).toISOString(),
  };
  Object.assign(onServer()[0] ?? {}, { ...saved, ...change });
}

test.each([
  ['tells of it when it is opened', []],
  ['tells of it although the reply was lost', [{ path: SYNC, drop: 'after' } as const]],
])('an interview that replaces answers from the browser %s', async (_, faults) => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  await sync(id);
  changeInBrowser({ answers_json: '{"Id10013":"yes","Id10018":"Devi"}', answers_sha256: 'f'.repeat(64) });
  await answer(id, { Id10017: 'Later' });
  for (const fault of faults) {
    phone.server.misbehave(fault);
    await expect(sync(id)).rejects.toThrow();
  }
  await sync(id);
  expect(JSON.parse(onServer()[0]?.answers_json ?? '')).toMatchObject({ Id10017: 'Later' });
  expect(await getMeta(phone.db, META.replacedByNewer + id)).toBe(true);
});

test('who began an interview twice hears that one was replaced also when the reply was lost', async () => {
  const [id, other] = [crypto.randomUUID(), crypto.randomUUID()];
  await answer(other, { Id10017: 'Radha' }, otherDb);
  await sync(other, otherDb);
  await answer(id, { Id10019: 'female' });
  phone.server.misbehave({ path: SYNC, drop: 'after' });
  await expect(sync(id)).rejects.toThrow();
  await sync(id);
  expect(await getMeta(phone.db, META.replacedByNewer + id)).toBe(true);
});

/** What the form enters by itself as soon as its pages are opened. */
const FILLED_IN = { Id10051: 'yes', Id10053: '-', Id10010a: 34, narr_language: 'english' };
const saved = (answers: Answers) => ({ answers_json: JSON.stringify(answers), answers_sha256: null });
const agreed = { Id10013: 'yes' };
/** An interview that the phone has from the server, before and after the first answer, or has begun by itself. */
const origins = {
  shared: async (id: string) => {
    await answer(id, { Id10017: 'Meera' });
    await sync(id);
  },
  begunThere: async (id: string) => {
    await origins.apart();
    changeInBrowser(saved({}));
    await reconcile(phone.db, null, id);
  },
  apart: async () => {
    const other = crypto.randomUUID();
    await answer(other, {}, otherDb);
    await sync(other, otherDb);
  },
  /** Read on the phone, which doesn't know that this has arrived. */
  unheardLook: async (id: string) => {
    await origins.shared(id);
    await answer(id, { Id10017: 'Meera', Id10051: 'yes' });
    phone.server.misbehave({ path: SYNC, drop: 'after' });
    await expect(sync(id)).rejects.toThrow();
  },
  /** In the browser, after a save on the phone that never arrived. */
  unheard: async (id: string) => {
    await answer(id, KNOWN);
    phone.server.misbehave({ path: SYNC, drop: 'before' });
    await expect(sync(id)).rejects.toThrow();
    await origins.apart();
    const [held] = onServer();
    Object.assign(held?.form ?? {}, { createdAt: held?.created_at, startedAt: undefined });
  },
};
test.each([
  ['in another language', origins.shared, {}, 'Devi'],
  [
    'on the page of the narrative',
    origins.shared,
    saved({ ...agreed, Id10017: 'Meera', narr_language: 'english' }),
    'Devi',
  ],
  ['for the first time', origins.begunThere, saved({ ...agreed, ...KNOWN, ...FILLED_IN }), 'Devi'],
  ['after both had begun', origins.apart, saved(agreed), 'Devi'],
  ['after both had begun, on its first pages', origins.apart, saved({ ...agreed, ...KNOWN, ...FILLED_IN }), 'Devi'],
  ['without a known answer', origins.apart, saved({ ...agreed, ...KNOWN, Id10018: undefined }), undefined],
  ['after a failed save', origins.unheard, saved({ ...agreed, ...KNOWN, ...FILLED_IN }), 'Devi'],
  [
    'without a known answer after a failed save',
    origins.unheard,
    saved({ ...agreed, ...KNOWN, Id10018: undefined }),
    undefined,
  ],
])(
  'an interview that was later saved elsewhere %s replaces answers only by others',
  async (_, begin, change, surname) => {
    const id = crypto.randomUUID();
    await begin(id);
    await answer(id, { Id10017: 'Meera', Id10018: 'Devi', narr_language: 'hindi' });
    changeInBrowser(change);
    expect(await sync(id)).toMatchObject({ conflict: surname === undefined });
    const held = JSON.parse(onServer()[0]?.answers_json ?? '');
    expect([held.Id10018, (await stored(id)).Id10018]).toEqual([surname, surname]);
  },
);

const heldAnswers = (): Answers => JSON.parse(onServer()[0]?.answers_json ?? '');
test.each([
  ['was only opened', origins.apart, [{ Id10010: 'Asha Namuna', Id10051: 'yes' }]],
  ['was opened on the page of the narrative', origins.apart, [FILLED_IN]],
  ['was only opened after it had begun there', origins.begunThere, [{ Id10051: 'yes' }]],
  ['was leafed through', origins.shared, [{ Id10017: 'Meera', narr_language: 'english' }]],
  ['was only read, before a lost reply', origins.unheardLook, [{ Id10017: 'Meera', Id10051: 'yes' }]],
  [
    'got an answer that was taken back after a lost reply',
    origins.unheardLook,
    [{ Id10017: 'Meera', Id10149: 'no' }, { Id10017: 'Meera' }],
  ],
  ['got an answer that was taken back', origins.shared, [{ Id10017: 'Meera', Id10149: 'no' }, { Id10017: 'Meera' }]],
])('an interview that %s here replaces no answer from the browser', async (_, begin, saves) => {
  const id = crypto.randomUUID();
  await begin(id);
  changeInBrowser(saved({ ...agreed, ...KNOWN, Id10147: 'yes' }));
  for (const answers of saves) await answer(id, answers);
  expect(await sync(id)).toMatchObject({ applied: true, conflict: true });
  expect([heldAnswers().Id10147, (await stored(id)).Id10147]).toEqual(['yes', 'yes']);
});

test('who agrees again after a refusal replaces what was answered before, and nothing later', async () => {
  const id = crypto.randomUUID();
  await origins.apart();
  await setMeta(phone.db, META.resumeAfterConsent + id, true);
  for (const [there, left] of [
    ['yes', undefined],
    ['no', 'no'],
  ]) {
    changeInBrowser(saved({ ...agreed, ...KNOWN, Id10147: there }));
    await answer(id, KNOWN);
    await sync(id);
    expect(heldAnswers().Id10147).toBe(left);
  }
});

test('an interview that was only opened elsewhere replaces no answer, also when the server tells nothing of that', async () => {
  phone.intercept('', (reply) => ({ ...reply, last_change: undefined }));
  const id = crypto.randomUUID();
  await origins.shared(id);
  await answer(id, { Id10017: 'Meera', Id10018: 'Devi' });
  changeInBrowser({});
  await sync(id);
  expect(await stored(id)).toMatchObject({ Id10018: 'Devi' });
});

test.each([
  ['', { Id10017: 'Meera' }],
  [', also when only known ones are left', KNOWN],
])('an answer that was cleared elsewhere after a lost reply stays cleared%s', async (_, left) => {
  const id = crypto.randomUUID();
  await answer(id, { ...left, Id10147: 'yes' });
  phone.server.misbehave({ path: SYNC, drop: 'after' });
  await expect(sync(id)).rejects.toThrow();
  await answer(id, { ...left, Id10147: 'yes', Id10018: 'Devi' });
  changeInBrowser(saved({ ...agreed, ...left }));
  expect(await sync(id)).toMatchObject({ conflict: true });
  expect(await stored(id)).not.toHaveProperty('Id10147');
});

test('an answer stays cleared when the browser has put back what an earlier push held', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  await sync(id);
  const { answers_json, answers_sha256 } = onServer()[0] ?? {};
  await answer(id, { Id10017: 'Meera', Id10147: 'yes' });
  phone.server.misbehave({ path: SYNC, drop: 'after' });
  await expect(sync(id)).rejects.toThrow();
  changeInBrowser({ answers_json, answers_sha256 });
  expect(await sync(id)).toMatchObject({ conflict: true });
  expect(await stored(id)).not.toHaveProperty('Id10147');
});

test('an answer that was cleared after a backup stays cleared when that is restored', async () => {
  const id = crypto.randomUUID();
  const backup = { Id10017: 'Meera', Id10147: 'yes' };
  await answer(id, backup);
  await setMeta(phone.db, META.knownVersions + id, []);
  for (const answers of [backup, { Id10017: 'Meera' }]) {
    await answer(id, answers, otherDb);
    await sync(id, otherDb);
  }
  await sync(id);
  expect(await stored(id)).not.toHaveProperty('Id10147');
});

test('what the server has from this phone is no other copy, even if it tells another hash or none', async () => {
  const id = crypto.randomUUID();
  const photo = { id: 'a', size: 3 };
  await answer(id, { Id10017: 'Meera', photo });
  phone.server.misbehave({ path: SYNC, drop: 'after' });
  await expect(sync(id)).rejects.toThrow();
  for (const [before, after] of [
    ['Meera', 'Meera Devi'],
    ['Meera Devi', 'Meera Bai'],
  ]) {
    changeInBrowser(saved({ photo: { size: 3, id: 'a' }, Id10017: before, Id10013: 'yes' }));
    await answer(id, { Id10017: after, photo });
    await sync(id);
  }
  expect(await getMeta(phone.db, META.replacedByNewer + id)).toBeUndefined();
});

test('a mere look replaces nothing when the questionnaire doesn’t take the account’s name', async () => {
  for (const user of phone.server.state.users.values()) user.name = 'आशा नमूना';
  const id = crypto.randomUUID();
  await origins.apart();
  await answer(id, { ...KNOWN, Id10010: 'Asha', Id10147: 'yes' });
  changeInBrowser(saved({ ...agreed, ...KNOWN, ...FILLED_IN }));
  expect(await sync(id)).toMatchObject({ conflict: false });
  expect(await stored(id)).toHaveProperty('Id10147');
});

test('whose answers were replaced hears of it also when the interview is submitted before it is opened again', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  await sync(id);
  await answer(id, { Id10017: 'Earlier' });
  changeInBrowser({ answers_json: '{"Id10013":"yes","Id10017":"Later"}', answers_sha256: null });
  await sync(id);
  changeInBrowser({ status: 'submitted' });
  await sync(id);
  expect(await getDraftRow(phone.db, id)).toBeNull();
  expect(await historyNotices(phone.db)).toMatchObject([{ uniqueId: detail.unique_id, replaced: true }]);
});

test('answers that the respondent took back in the browser don’t return to the server', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  await sync(id);
  await answer(id, { Id10017: 'Meera Devi' });
  changeInBrowser({ answers_json: '{"Id10013":"no"}', status: 'submitted' });
  Object.assign(phone.server.state.deaths.get(detail.death_id) ?? {}, { state: 'refused' });
  await sync(id);
  expect(onServer().map(({ answers_json }) => answers_json)).toEqual(['{"Id10013":"no"}']);
  expect(await getDraftRow(phone.db, id)).toMatchObject({ draft_sync_blocked: 1 });
});

/** With the same interviewer's other phone. */
async function refuseElsewhere(): Promise<void> {
  await queueInterview(otherDb, { Id10013: 'no' }, { binding: { deathId: detail.death_id } });
  await uploadQueuedWork(phone.userId, otherDb);
  // The server gives no time twice, and may be a little ahead of the phone.
  await vi.waitUntil(() => Date.now() > Date.parse(onServer()[0]?.updated_at ?? ''), { interval: 1 });
}
/** Noted before the visit, and sent now. */
async function sendRefusedCall(): Promise<void> {
  const { project_id, death_id } = detail;
  const body = { outcome: 'refused' } as const;
  await queueAction(phone.db, { client_id: crypto.randomUUID(), project_id, kind: 'attempt', death_id, body });
  await uploadQueuedWork(phone.userId, phone.db);
}
const nothing = async () => {};
test.each([
  ['had begun before the respondent refused elsewhere stays on the phone', nothing, refuseElsewhere, 0],
  ['began after a refusal goes to the server', refuseElsewhere, nothing, 1],
  ['began after a refused call goes to the server, also when the call is sent later', nothing, sendRefusedCall, 1],
])('an interview that %s', async (_, before, after, sent) => {
  const id = crypto.randomUUID();
  await before();
  await answer(id, { Id10017: 'Meera' });
  await after();
  expect(phone.server.state.deaths.get(detail.death_id)).toMatchObject({ state: 'refused' });
  await sync(id);
  expect(onServer().filter(({ status }) => status === 'draft')).toHaveLength(sent);
  expect(await getDraftRow(phone.db, id)).toMatchObject({ draft_sync_blocked: 1 - sent });
});

test('nothing stays of answers that are refused while they are being sent', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  phone.intercept(SYNC, () => clearRefusedDraft(phone.db, id));
  await sync(id);
  expect(JSON.stringify(await readSyncItem(phone.db, id))).not.toContain('Meera');
});

test('what is typed while the interview is being sent stays, and is no conflict the next time', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  phone.intercept(SYNC, () => answer(id, { Id10017: 'Meera Devi' }));
  expect(await sync(id)).toEqual({ applied: false, conflict: true, message: LOCAL_KEPT });
  expect(await getDraftRow(phone.db, id)).toMatchObject({
    draft_sync_dirty: 1,
    server_draft_id: onServer()[0]?.draft_id,
  });
  answerRequestsWith(phone.server.fetch);
  expect(await sync(id)).toEqual({ applied: true, conflict: false, message: null });
  expect(JSON.parse(onServer()[0]?.answers_json ?? '')).toMatchObject({ Id10017: 'Meera Devi' });
});

test.each([
  ['other answers', { answers_sha256: 'f'.repeat(64) }, 'invalid_draft_sync_response'],
  ['another case', (draft: object) => ({ draft: { ...draft, death_id: 'x' } }), 'invalid_draft_sync_response'],
  ['no id', (draft: object) => ({ draft: { ...draft, draft_id: '7' } }), 'invalid_server_draft'],
  ['an envelope of its own id', { kept: 'server', envelope: { id: 'x' } }, 'invalid_server_draft'],
])('a reply about %s changes nothing', async (_, change, message) => {
  const id = crypto.randomUUID();
  await answer(id, {});
  const before = await readSyncItem(phone.db, id);
  phone.intercept(SYNC, (reply) => ({
    ...reply,
    ...(typeof change === 'function' ? change(reply.draft as object) : change),
  }));
  await expect(sync(id)).rejects.toThrow(message);
  expect(await readSyncItem(phone.db, id)).toEqual(before);
});

test.each([
  [409, 'conflict', 1, { draft_sync_blocked: 1 }],
  [422, 'answers_hash_invalid', 2, { upload_issue: 'answers_hash_invalid', draft_sync_dirty: 1 }],
  [500, undefined, 1, { draft_sync_blocked: 0, draft_sync_dirty: 1, upload_issue: null }],
])('a push refused with %i %s is remembered', async (status, code, times, row) => {
  const id = crypto.randomUUID();
  await answer(id, {});
  phone.server.misbehave({ path: SYNC, status, code, times });
  await expect(sync(id)).rejects.toMatchObject({ status });
  expect(await getDraftRow(phone.db, id)).toMatchObject(row);
});

test('an interview whose questionnaire can no longer be named is held as damaged, not as closed', async () => {
  const id = crypto.randomUUID();
  await answer(id, {});
  await phone.db.runAsync("UPDATE drafts SET envelope = json_set(envelope, '$.definitionSha256', 'half')", []);
  await expect(sync(id)).rejects.toThrow();
  expect(await getDraftRow(phone.db, id)).toMatchObject({
    upload_issue: 'invalid_definition_pin',
    draft_sync_blocked: 0,
  });
  expect(await deleteUnsentDraft(phone.db, id)).toBe(true);
});

const photo = {
  question: 'imagenarr',
  kind: 'image',
  mimeType: 'image/jpeg',
  ext: 'jpg',
  bytes: new Uint8Array(3),
} as const;
const WITH_PHOTO = { Id10019: 'female', imagenarr: 'vir-ur-attachment:p1' };
test.each([
  ['was finished elsewhere leaves the phone', 'submitted', () => {}, null],
  [
    'was finished elsewhere leaves the phone although the last push had no reply',
    'submitted',
    (draftId: string) => answer(draftId, WITH_PHOTO),
    null,
  ],
  [
    'was finished elsewhere without an answer that only the phone has stays',
    'submitted',
    (draftId: string) => answer(draftId, { Id10017: 'Radha' }),
    { draft_sync_blocked: 1 },
  ],
  [
    'was finished elsewhere with an answer that was cleared on the phone stays',
    'submitted',
    (draftId: string) => answer(draftId, {}),
    { draft_sync_blocked: 1 },
  ],
  [
    'was finished without a photo that only the phone has stays',
    'submitted',
    (draftId: string) => saveAttachment(phone.db, { ...photo, id: 'p1', draftId, projectId: 'RIVER' }),
    { draft_sync_blocked: 1 },
  ],
  [
    'was finished after its photo had been replaced elsewhere leaves the phone',
    'submitted',
    (draftId: string) => saveAttachment(phone.db, { ...photo, id: 'p0', draftId, projectId: 'RIVER' }),
    null,
  ],
  [
    'was finished while its certificate was begun on the phone stays',
    'submitted',
    (draftId: string) => setMeta(phone.db, META.codingDraft + draftId, { cause: 'I21' }),
    { draft_sync_blocked: 1 },
  ],
  ['was given up elsewhere stays', 'discarded', () => {}, { draft_sync_blocked: 1 }],
  ['was deleted in the browser stays', 'discarded', () => phone.server.state.drafts.clear(), { draft_sync_blocked: 1 }],
])('an interview that %s', async (_, status, prepare, row) => {
  const id = crypto.randomUUID();
  await answer(id, WITH_PHOTO);
  await sync(id);
  Object.assign(onServer()[0] ?? {}, { status });
  await prepare(id);

  const release = holdDraftOpen(id);
  detail.state = 'submitted';
  expect(await sync(id)).toEqual({ applied: false, conflict: false, message: null });
  expect(await getDraftRow(phone.db, id)).not.toBeNull();
  release();
  expect(await reconcile(phone.db, id, id)).toMatchObject({ conflict: false, draft: row });
});

test('an interview that is reopened after its submission arrived unnoticed goes on alone', async () => {
  const id = crypto.randomUUID();
  const incomplete = { interview_outcome: 'partially_completed' };
  await answer(id, { Id10017: 'Meera', ...incomplete });
  await sync(id);
  await markCompleted(phone.db, id, { valid: false, issues: [] });
  phone.server.misbehave({ path: '/api/v1/intake/submissions', drop: 'after' });
  await expect(uploadQueuedWork(phone.userId, phone.db)).rejects.toThrow();
  expect(await reopenCompletedDraft(phone.db, phone.userId, id)).toBe('reopened');

  expect(await sync(id)).toEqual({ applied: false, conflict: false, message: null });
  expect(await reconcile(phone.db, id, id)).toMatchObject({ conflict: false, draft: { id, draft_sync_blocked: 1 } });
  await answer(id, { Id10017: 'Meera Devi', ...incomplete });
  await markCompleted(phone.db, id, { valid: false, issues: [] });
  expect(await uploadQueuedWork(phone.userId, phone.db)).toMatchObject({ sent: 1, failed: 0 });
  expect(await countDrafts(phone.db)).toBe(0);
  const [held, ...others] = phone.server.state.interviews.values();
  expect([JSON.parse(held?.answers_json ?? ''), others]).toMatchObject([{ Id10017: 'Meera Devi' }, []]);
});

test.each([
  [409, 'conflict', 1],
  [403, 'project_intake_off', 0],
  [429, 'demo_limit', 0],
])('what the server refuses with %i %s can still be opened', async (status, code, draft_sync_blocked) => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  phone.server.misbehave({ path: SYNC, status, code });
  expect(await reconcile(phone.db, id, id)).toMatchObject({ conflict: false, draft: { id, draft_sync_blocked } });
});

test.each([
  ['was set back', () => {}],
  ['is behind the browser, where the interview was only opened,', () => changeInBrowser({})],
])('a clock that %s takes no answer away', async (_, look) => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  await sync(id);
  look();
  const held = { ...onServer()[0] };
  await answer(id, { Id10017: 'Meera Devi' }, phone.db, '2026-03-01T08:00:00.000Z');
  // A server that goes by the clocks alone.
  const envelope = { id: held.draft_id, ...held.form, data: JSON.parse(held.answers_json ?? '') };
  phone.intercept(SYNC, ({ draft, ...reply }) => {
    Object.assign(onServer()[0] ?? {}, held);
    return { ...reply, kept: 'server', envelope, draft: { ...(draft as object), updated_at: held.updated_at } };
  });
  const nothing = { applied: false, conflict: false, message: null };
  expect([await sync(id), await sync(id)]).toEqual([nothing, nothing]);
  expect(await stored(id)).toMatchObject({ Id10017: 'Meera Devi' });
  expect(await getDraftRow(phone.db, id)).toMatchObject({ draft_sync_dirty: 1 });
});

test('a refused interview stays on the phone until it is finished', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10013: 'no' });
  phone.takeSent();
  expect(await reconcile(phone.db, id, id)).toMatchObject({ conflict: false, message: null, draft: { id } });
  expect(phone.takeSent()).toEqual([]);
});

test('a refusal that was sent from elsewhere leaves the phone, where it could end the interview that came after', async () => {
  const id = crypto.randomUUID();
  await answer(id, {});
  await sync(id);
  await answer(id, { Id10013: 'no' });
  changeInBrowser({ status: 'submitted', answers_json: '{"Id10013":"no"}', answers_sha256: null });
  await sync(id);
  expect(await getDraftRow(phone.db, id)).toBeNull();
});

test('a refusal that the server holds replaces the answers on the phone', async () => {
  const id = crypto.randomUUID();
  await answer(id, { Id10017: 'Meera' });
  await sync(id);
  const hold = (answers: object) => Object.assign(onServer()[0] ?? {}, { answers_json: JSON.stringify(answers) });
  hold({ Id10013: 'no', refusal_sex: 'female' });
  await answer(id, { Id10017: 'Meera Devi' });
  await expect(sync(id)).rejects.toMatchObject({ code: 'refusal_stale' });
  const row = await getDraftRow(phone.db, id);
  if (!row) throw new Error('no draft');
  expect(row.upload_issue).toBe('refusal_stale');

  hold({ Id10013: 'no', Id10017: 'Meera' });
  await expect(recoverRefusalDraft(phone.userId, phone.db, row)).rejects.toThrow('refusal_server_draft_changed');
  hold({ Id10013: 'no', refusal_sex: 'female' });
  await recoverRefusalDraft(phone.userId, phone.db, row);
  expect(await stored(id)).toEqual({ Id10013: 'no', refusal_sex: 'female' });
  expect(await getDraftRow(phone.db, id)).toMatchObject({ upload_issue: 'consent_refused', draft_sync_dirty: 1 });
  expect((await loadConsents(phone.db)).get(`consent:server-refused:${id}`)).toBe(true);
});

const FROM_BROWSER = { answers_json: '{"Id10013":"yes"}', answers_sha256: null, consent: { decision: 'refused' } };
test.each([
  ['begun here, after some answers there', false, {}, 'Devi'],
  ['begun here, before any answer there', false, { answers_json: '{}', saved_at: null }, 'Devi'],
  ['of both that was answered here before', true, {}, undefined],
  ['of both that is answered here later', true, {}, 'Devi', '2100-01-01T08:00:00.000Z'],
])(
  'a refusal on the notice elsewhere is not undone by an interview %s',
  async (_, isShared, change, surname, at?: string) => {
    const [id, other] = [crypto.randomUUID(), crypto.randomUUID()];
    const [first, db] = isShared ? [id, phone.db] : [other, otherDb];
    await answer(first, { Id10017: 'Radha' }, db);
    await sync(first, db);
    await answer(id, { Id10017: 'Radha', Id10018: 'Devi' }, phone.db, at);
    changeInBrowser({ ...FROM_BROWSER, ...change });
    const emptied = onServer()[0]?.answers_json;
    await sync(id);
    expect(onServer()[0]?.answers_json).toBe(emptied);
    expect((await stored(id)).Id10018).toBe(surname);
  },
);

test('a refusal elsewhere is not undone by an interview from there on a phone whose clock is behind', async () => {
  const [id, other] = [crypto.randomUUID(), crypto.randomUUID()];
  phone.server.misbehave({ path: '*', times: 100, clockOffsetSeconds: 3600 });
  await answer(other, { Id10017: 'Radha' }, otherDb);
  await sync(other, otherDb);
  await reconcile(phone.db, null, id);
  changeInBrowser(FROM_BROWSER);
  await answer(id, { Id10017: 'Radha', Id10018: 'Devi' }, phone.db, '2100-01-01T08:00:00.000Z');
  await sync(id);
  expect(onServer()[0]?.answers_json).toBe(FROM_BROWSER.answers_json);
});
