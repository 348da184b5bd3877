import { PRACTICE } from '../../../practice-server/accounts';
import { sha256HexSync } from '../../platform/crypto';
import { answerRequestsWith } from '../../platform/http.node';
import { getAction, listActions, queueAction, setActionState } from '../../store/cases/caseActions';
import { listCases } from '../../store/cases/cases';
import {
  discardRegistration,
  getRegistration,
  getRegistrationRefusal,
  listRegistrations,
} from '../../store/cases/registrations';
import { getRegistrationConsent, saveDraftConsent, saveRegistrationConsent } from '../../store/consent/consentStore';
import { countUnsentWork, getDraftRow } from '../../store/drafts/draftLists';
import { createDraftStore } from '../../store/drafts/drafts';
import { acquireDraftUpload } from '../../store/drafts/localCodingLeases';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { getAttachmentMeta } from '../../store/media/attachmentStore';
import { sendRefusal, sendRefusals } from '../../store/sendErrors';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { testDraft } from '../../testing/testStore';
import { askConsent, DECEASED, queueDeath, queueInterview, takePhoto } from '../../testing/testWork';
import { listPausedProjects } from '../reference/pausedProjects';
import { historyNotices } from './historyNotices';
import { uploadQueuedWork } from './uploadQueue';

const INTAKE = '/api/v1/intake';
const RIVER = { projectId: 'RIVER', siteId: 'R1' };

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  phone = await signInTestInterviewer();
});
afterEach(async () => {
  await phone.end();
  vi.restoreAllMocks();
});

const upload = () => uploadQueuedWork(phone.userId, phone.db);
const counts = async () => {
  const { sent, failed } = await upload();
  return { sent, failed };
};
const refuse = (path: string, status: number, code?: string, times = 1) =>
  phone.server.misbehave({ path: `${INTAKE}/${path}`, status, code, times });
const interviews = () => [...phone.server.state.interviews.values()];
const deaths = () => [...phone.server.state.deaths.values()];
const queueVisit = (clientId: string, day: string, at: { death_id?: string; client_death_id?: string }) =>
  queueAction(phone.db, {
    client_id: clientId,
    project_id: 'RIVER',
    kind: 'visit',
    body: { next_visit_at: `2026-03-${day}T03:30:00.000Z` },
    ...at,
  });
async function registeredCase() {
  await queueDeath(phone.db);
  await upload();
  phone.takeSent();
  const [death] = await listCases(phone.db);
  return { deathId: death?.death_id ?? '', uniqueId: death?.unique_id ?? '' };
}

test('a registered death takes its visit and its interview along in the same run', async () => {
  const id = await queueDeath(phone.db);
  await saveRegistrationConsent(phone.db, id, await askConsent(phone.userId, phone.db, 'granted'));
  await queueVisit(crypto.randomUUID(), '04', { client_death_id: id });
  const draftId = crypto.randomUUID();
  const picture = await takePhoto(phone.db, draftId, 'md_im1');
  const answers = { Id10013: 'yes', Id10007: 'Hari', Id10073: '1234 5678 9012', md_im1: picture };
  await queueInterview(phone.db, answers, { id: draftId, binding: { clientDeathId: id } });
  await queueInterview(phone.db, {}, { completion: { valid: false, issues: [] } });
  phone.takeSent();

  expect(await counts()).toEqual({ sent: 3, failed: 0 });
  const [death] = deaths();
  const ofCase = `${INTAKE}/cases/${death?.death_id}`;
  const [sent] = interviews();
  expect(phone.takeSent()).toEqual([
    `POST ${INTAKE}/deaths`,
    `POST ${ofCase}/visit`,
    `GET ${ofCase}`,
    `POST ${INTAKE}/drafts`,
    `PUT ${INTAKE}/drafts/${sent?.draft_id}/attachments/${picture.split(':')[1]}`,
    `POST ${INTAKE}/submissions`,
  ]);
  expect(death).toMatchObject({ fields: DECEASED, next_visit_at: '2026-03-04T03:30:00.000Z', state: 'submitted' });
  expect(JSON.parse(sent?.answers_json ?? '')).toEqual({ ...answers, Id10073: 'XXXXXXXXX012' });
  expect(sent).toMatchObject({ death_id: death?.death_id, completion: { valid: true, issues: [] } });

  // The finished case leaves the list; the interview that is not ready waits and says why.
  expect([await listCases(phone.db), await countUnsentWork(phone.db)]).toEqual([[], 1]);
  expect([...(await sendRefusals(phone.db)).values()]).toMatchObject([{ ref: 'not_ready' }]);
});

test('what is begun from a registration and stored after it was sent belongs to its case', async () => {
  const binding = { clientDeathId: await queueDeath(phone.db) };
  await upload();
  await queueInterview(phone.db, undefined, { binding });
  await queueVisit(crypto.randomUUID(), '04', { client_death_id: binding.clientDeathId });
  expect(await counts()).toEqual({ sent: 2, failed: 0 });
  expect(interviews()[0]?.death_id).toBe(deaths()[0]?.death_id);
});

test('a death queued by an interviewer who now only registers deaths is sent, and what follows it too', async () => {
  const first = await queueDeath(phone.db);
  await queueVisit(crypto.randomUUID(), '04', { client_death_id: first });
  await queueDeath(phone.db);
  const { users } = phone.server.state;
  const user = users.get(phone.userId);
  if (user) user.grants = users.get(PRACTICE.reporter.userId)?.grants ?? [];
  await upload();
  expect([await listRegistrations(phone.db), await listCases(phone.db), deaths().length]).toEqual([[], [], 2]);
  expect(await listActions(phone.db)).toMatchObject([{ death_id: deaths()[0]?.death_id }]);
});

test('a planned visit that is slow to arrive never replaces a later plan', async () => {
  const { deathId: death_id } = await registeredCase();
  await queueVisit(crypto.randomUUID(), '04', { death_id });
  const [arrival, asked] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  answerRequestsWith(async (request) => {
    answerRequestsWith(phone.server.fetch);
    asked.resolve();
    await arrival.promise;
    return phone.server.fetch(request);
  });
  const slow = upload();
  await asked.promise;
  await queueVisit(crypto.randomUUID(), '05', { death_id });
  await upload();
  arrival.resolve();
  await slow;
  await upload();
  expect([deaths()[0]?.next_visit_at, await listActions(phone.db)]).toEqual(['2026-03-05T03:30:00.000Z', []]);
});

test('a refusal before the interview is counted and leaves no death', async () => {
  const id = await queueDeath(phone.db, { refusal_only: true, refusal_sex: 'female', refusal_age_group: 'child' });
  expect(await counts()).toEqual({ sent: 0, failed: 1 }); // without the decision itself
  expect([phone.takeSent(), await getRegistration(phone.db, id)]).toMatchObject([[], { state: 'needs_edit' }]);

  await queueDeath(phone.db, { refusal_only: true, refusal_sex: 'female', refusal_age_group: 'child' }, id);
  await saveRegistrationConsent(phone.db, id, await askConsent(phone.userId, phone.db, 'refused'));
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
  expect(phone.server.state.refusals.get(id)?.answers).toEqual({ refusal_sex: 'female', refusal_age_group: 'child' });
  expect([deaths(), await countUnsentWork(phone.db)]).toEqual([[], 0]);
  expect(await getRegistrationConsent(phone.db, id)).toBeUndefined();
});

test('a refused registration waits for the interviewer only when that can help', async () => {
  const wrong = await queueDeath(phone.db, { ...DECEASED, identifiers: { HH: '1' } });
  const uninformed = await queueDeath(phone.db, { ...DECEASED, informant_name: 'Hari' });
  const refusing = await queueDeath(phone.db);
  await saveRegistrationConsent(phone.db, refusing, await askConsent(phone.userId, phone.db, 'refused'));
  const unlucky = await queueDeath(phone.db);
  refuse('deaths', 500);

  expect(await counts()).toEqual({ sent: 1, failed: 3 });
  const states = (await listRegistrations(phone.db)).map(({ client_death_id, state }) => [client_death_id, state]);
  expect(new Map(states as [string, string][])).toEqual(
    new Map([
      [wrong, 'pending'], // met the server's bad moment
      [uninformed, 'needs_edit'],
      [refusing, 'needs_edit'],
    ]),
  );
  expect(await sendRefusal(phone.db, uninformed)).toMatchObject({ status: 422, code: 'consent_required' });
  expect(await getRegistration(phone.db, unlucky)).toBeUndefined();

  await upload();
  expect(await getRegistration(phone.db, wrong)).toMatchObject({ state: 'needs_edit' });
  expect(Object.keys(await getRegistrationRefusal(phone.db, wrong))).toEqual(['HH']);
});

test('an edit that comes after the interview was sent is held, and can be discarded', async () => {
  const id = await queueDeath(phone.db);
  await queueInterview(phone.db, undefined, { binding: { clientDeathId: id } });
  phone.intercept('/deaths', async () => void (await queueDeath(phone.db, { ...DECEASED, remarks: 'Blue door' }, id)));
  expect(await counts()).toEqual({ sent: 2, failed: 0 });
  answerRequestsWith(phone.server.fetch);
  expect(await counts()).toEqual({ sent: 0, failed: 1 });
  expect(await getRegistration(phone.db, id)).toMatchObject({ state: 'needs_edit' });
  await discardRegistration(phone.db, id);
  expect([await counts(), await countUnsentWork(phone.db)]).toEqual([{ sent: 0, failed: 0 }, 0]);
});

test('two runs at the same time send everything once', async () => {
  for (let number = 0; number < 5; number++) {
    const id = await queueDeath(phone.db);
    await queueVisit(crypto.randomUUID(), `1${number}`, { client_death_id: id });
    await queueInterview(phone.db, { Id10013: 'yes', Id10017: `${number}` }, { binding: { clientDeathId: id } });
  }
  await Promise.all([upload(), upload()]);
  await upload();
  expect([deaths().length, interviews().length, await countUnsentWork(phone.db)]).toEqual([5, 5, 0]);
  expect((await sendRefusals(phone.db)).size).toBe(0);
});

test.each(['taken', 'refused'])('what is changed while it is being sent and %s stays queued', async (outcome) => {
  const { deathId } = await registeredCase();
  const [visit, death] = [crypto.randomUUID(), await queueDeath(phone.db)];
  await queueVisit(visit, '04', { death_id: deathId });
  if (outcome === 'refused') {
    refuse('cases/*', 409, 'case_closed');
    refuse('deaths', 422, 'invalid_registration');
  }
  phone.intercept('/visit', () => queueVisit(visit, '05', { death_id: deathId }));
  await upload();
  expect(await getAction(phone.db, visit)).toMatchObject({
    state: 'pending',
    body: { next_visit_at: '2026-03-05T03:30:00.000Z' },
  });

  await queueDeath(phone.db, DECEASED, death);
  if (outcome === 'refused') refuse('deaths', 422, 'invalid_registration');
  phone.intercept('/deaths', () => queueDeath(phone.db, { ...DECEASED, remarks: 'Blue door' }, death));
  await upload();
  expect(await getRegistration(phone.db, death)).toMatchObject({ state: 'pending', fields: { remarks: 'Blue door' } });
});

test('an interview waits one run for a contact of its case, which could not be added after it', async () => {
  const { deathId, uniqueId } = await registeredCase();
  const attempt = crypto.randomUUID();
  const contact = { project_id: 'RIVER', death_id: deathId, kind: 'attempt', body: { outcome: 'reached' } } as const;
  await queueAction(phone.db, { client_id: attempt, ...contact });
  await queueInterview(phone.db, undefined, { binding: { deathId, uniqueId } });
  refuse('cases/*', 503);
  expect(await counts()).toEqual({ sent: 0, failed: 1 });
  expect(await counts()).toEqual({ sent: 2, failed: 0 });
  expect(phone.server.state.attempts.has(attempt)).toBe(true);

  const other = await registeredCase();
  await queueAction(phone.db, { client_id: crypto.randomUUID(), ...contact, death_id: other.deathId });
  await queueInterview(phone.db, undefined, { binding: other });
  refuse('cases/*', 500, undefined, 2);
  await upload();
  expect(await counts()).toEqual({ sent: 1, failed: 1 });
});

test('a visit waits for the server, not for its interviewer, while a proxy says that nothing is there', async () => {
  const { deathId: death_id } = await registeredCase();
  await queueVisit(crypto.randomUUID(), '05', { death_id });
  phone.server.misbehave({ path: `${INTAKE}/cases/*`, proxyPage: true, status: 404 });
  expect([await counts(), await counts()]).toEqual([
    { sent: 0, failed: 1 },
    { sent: 1, failed: 0 },
  ]);
});

test('an older plan for a visit never arrives after a newer one', async () => {
  const { deathId } = await registeredCase();
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()].sort() as [string, string];
  await queueVisit(first, '04', { death_id: deathId });
  vi.setSystemTime(Date.now() - 86_400_000); // the phone's clock was a day ahead
  await queueVisit(second, '05', { death_id: deathId });
  refuse('cases/*', 503);
  expect(await counts()).toEqual({ sent: 0, failed: 1 });
  expect(await counts()).toEqual({ sent: 2, failed: 0 });
  expect([deaths()[0]?.next_visit_at, await listActions(phone.db)]).toEqual(['2026-03-05T03:30:00.000Z', []]);
});

test.each([
  ['fails every time', 500],
  ['waits to be corrected', 422],
])('a contact that %s lets later actions pass, and does not bring its older date back', async (_, status) => {
  const { deathId: death_id } = await registeredCase();
  const [contact, visit] = [crypto.randomUUID(), crypto.randomUUID()].sort() as [string, string];
  const body = { outcome: 'reached', next_visit_at: '2026-03-04T03:30:00.000Z' } as const;
  await queueAction(phone.db, { client_id: contact, project_id: 'RIVER', death_id, kind: 'attempt', body });
  await queueVisit(visit, '05', { death_id });
  refuse(`cases/${death_id}/attempts`, status, undefined, status === 500 ? 2 : 1);
  await upload();
  await upload();
  expect(deaths()[0]?.next_visit_at).toBe('2026-03-05T03:30:00.000Z');

  await setActionState(phone.db, contact, 'pending');
  await upload();
  expect(phone.server.state.attempts.get(contact)?.outcome).toBe('reached');
  expect([deaths()[0]?.next_visit_at, await listActions(phone.db)]).toEqual(['2026-03-05T03:30:00.000Z', []]);
});

test('what concerns the whole account ends the run, and the item keeps its reason', async () => {
  const ids = [await queueDeath(phone.db), await queueDeath(phone.db)];
  phone.server.misbehave({ path: '*', drop: 'after' });
  await expect(upload()).rejects.toThrow(TypeError);
  expect((await sendRefusals(phone.db)).size).toBe(1);
  refuse('deaths', 403, 'password_change_required');
  await expect(upload()).rejects.toMatchObject({ code: 'password_change_required' });
  expect(await listRegistrations(phone.db)).toHaveLength(2);

  refuse('deaths', 403, 'project_forbidden');
  expect(await counts()).toEqual({ sent: 1, failed: 1 });
  expect(await listPausedProjects(phone.db, new Set())).toEqual([
    { projectId: 'RIVER', refusal: { status: 403, code: 'project_forbidden' } },
  ]);
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
  expect(
    deaths()
      .map((death) => death.client_death_id)
      .sort(),
  ).toEqual([...ids].sort());
});

test('interviews with a file that never gets through hold up no other one, nor each other', async () => {
  for (const day of [2, 3, 4]) {
    const [id, updatedAt] = [crypto.randomUUID(), `2026-03-0${day}T08:00:00.000Z`];
    await queueInterview(phone.db, day < 4 ? { md_im1: await takePhoto(phone.db, id, 'md_im1') } : {}, {
      id,
      updatedAt,
    });
  }
  phone.server.misbehave({ path: `${INTAKE}/drafts/*/attachments/*`, drop: 'before', times: 3 });
  for (const arrived of [0, 0, 1]) {
    await expect(upload()).rejects.toThrow(TypeError);
    expect(interviews()).toHaveLength(arrived);
  }
  expect(await counts()).toEqual({ sent: 2, failed: 0 });
});

test.each([
  ['no JSON object', () => [], 'malformed_response'],
  ['other answers', () => ({ received_sha256: 'f'.repeat(64) }), 'invalid_answers_ack'],
  ['superseded but taken', () => ({ superseded: true }), 'invalid_upload_ack'],
  ['no case', () => ({ case: undefined }), 'invalid_case_ack'],
  ['a case without id field', () => ({ case: { state: null } }), 'invalid_case_ack'],
  [
    'kept elsewhere, case unnamed',
    () => ({ kept: 'server', case: { death_id: null, state: null } }),
    'invalid_case_ack',
  ],
])('an interview stays when the reply has %s', async (_, change, message) => {
  const id = await queueInterview(phone.db);
  phone.intercept('/submissions', (reply) => (Array.isArray(change()) ? [] : { ...reply, ...change() }));
  const error = await upload().then(
    ({ failed }) => ({ message: `${failed} malformed_response` }),
    (reason: Error) => reason,
  );
  expect(error.message).toContain(message);
  expect(await getDraftRow(phone.db, id)).toMatchObject({ completed: 1, upload_issue: null });
  expect((await sendRefusal(phone.db, id))?.ref).toContain(message);
});

test('an interview without a registered death is taken although its case has no state', async () => {
  await queueInterview(phone.db);
  phone.intercept('/submissions', (reply) => ({ ...reply, case: { death_id: null, unique_id: 'RV-7', state: null } }));
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
});

test('a digest in capitals is the same digest, and the run tells what became of the interviews', async () => {
  const { deathId, uniqueId } = await registeredCase();
  const binding = { deathId, uniqueId };
  await queueInterview(phone.db, { Id10013: 'yes' }, { binding });
  const capitals = (reply: Record<string, unknown>) => ({
    ...reply,
    received_sha256: String(reply.received_sha256).toUpperCase(),
  });
  phone.intercept('/submissions', (reply) => ({ ...capitals(reply), can_code_now: true }));
  expect(await upload()).toMatchObject({ sent: 1, canCodeNowUniqueIds: [uniqueId], serverKeptUploads: [] });

  const other = await registeredCase();
  await queueInterview(phone.db, { Id10013: 'yes' }, { binding: other });
  phone.intercept('/submissions', (reply) => ({ ...reply, kept: 'server', locked: true, superseded: true }));
  const onSuperseded = vi.fn();
  const result = await uploadQueuedWork(phone.userId, phone.db, { onSuperseded });
  expect([result.supersededUniqueIds, onSuperseded.mock.calls]).toEqual([[other.uniqueId], [[other.uniqueId]]]);
  expect(await historyNotices(phone.db)).toEqual([{ uniqueId: other.uniqueId, locked: true, superseded: true }]);
});

test.each([
  [409, 'case_closed', { completed: 1, upload_issue: 'case_conflict' }],
  [409, 'refusal_stale', { completed: 1, upload_issue: 'refusal_stale' }],
  [422, 'consent_refused', { completed: 1, upload_issue: 'consent_refused' }],
  [422, 'invalid_interview', { completed: 0, upload_issue: null }],
  [429, 'demo_limit', { completed: 1, upload_issue: 'demo_limit' }],
  [429, 'slow_down', { completed: 1, upload_issue: null }],
])('an interview refused with %i %s is left %o', async (status, code, row) => {
  const id = await queueInterview(phone.db);
  const next = await queueInterview(phone.db, { Id10013: 'yes' }, { updatedAt: '2026-03-02T08:00:00.000Z' });
  refuse('submissions', status, code);
  expect(await counts()).toEqual({ sent: 1, failed: 1 });
  expect(await getDraftRow(phone.db, id)).toMatchObject(row);
  expect(await getDraftRow(phone.db, next)).toBeNull();
  expect(await sendRefusal(phone.db, id)).toMatchObject({ status, code });
});

test('a hash that the server refuses is computed once more, then the interviewer must save again', async () => {
  const id = await queueInterview(phone.db);
  refuse('submissions', 422, 'answers_hash_invalid', 2);
  expect(await counts()).toEqual({ sent: 0, failed: 1 });
  expect(await getDraftRow(phone.db, id)).toMatchObject({ completed: 0, upload_issue: 'answers_hash_invalid' });
  await queueInterview(phone.db, { Id10013: 'yes' }, { id, updatedAt: '2026-03-02T08:00:00.000Z' });
  refuse('submissions', 422, 'answers_hash_invalid');
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
});

test('of a refused interview only the refusal leaves the phone', async () => {
  const id = crypto.randomUUID();
  const picture = await takePhoto(phone.db, id, 'md_im1');
  await queueInterview(phone.db, { Id10013: 'yes', Id10017: 'Meera', refusal_sex: 'female', md_im1: picture }, { id });
  await saveDraftConsent(phone.db, id, await askConsent(phone.userId, phone.db, 'refused', id));
  phone.takeSent();
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
  expect(phone.takeSent()).toEqual([`POST ${INTAKE}/submissions`]);
  expect(interviews()[0]).toMatchObject({
    answers_json: '{"Id10013":"yes","refusal_sex":"female"}',
    outcome: 'refused',
  });
  expect(await getAttachmentMeta(phone.db, picture.split(':')[1] ?? '')).toBeNull();
});

test('an interview is not sent while somebody codes it, and stays when it changes on the way', async () => {
  const id = await queueInterview(phone.db);
  const release = acquireDraftUpload(phone.userId, id);
  expect(await counts()).toEqual({ sent: 0, failed: 0 });
  release?.();
  const leaveForm = holdDraftOpen(id);
  let picture = '';
  phone.intercept('/submissions', async () => {
    await createDraftStore(phone.db, RIVER).save(
      testDraft(id, { Id10013: 'yes', Id10017: 'Changed' }, '2026-03-03T08:00:00Z'),
    );
    picture = await takePhoto(phone.db, id, 'md_im1');
  });
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
  expect(await getAttachmentMeta(phone.db, picture.split(':')[1] ?? ''), 'its answer is not stored yet').not.toBeNull();
  leaveForm();
  answerRequestsWith(phone.server.fetch);
  expect(await counts()).toEqual({ sent: 1, failed: 0 });
  const answers_json = '{"Id10013":"yes","Id10017":"Changed"}';
  expect(interviews()).toMatchObject([{ answers_json, answers_sha256: sha256HexSync(answers_json) }]);
  expect(await countUnsentWork(phone.db)).toBe(0);
});
