// Registering a death on a phone with a real store, against the practice server: whatever breaks, the server has it once.
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { readStoredAnswers } from '../../interview/loading/draftRows';
import { setUiLocale, t } from '../../language/i18n';
import type { ConsentDecision, ConsentEnvelope } from '../../model/consent';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { openConnections } from '../../platform/database.node';
import { shown } from '../../platform/dialogs.node';
import { answerRequestsWith } from '../../platform/http.node';
import { listActions, queueAction } from '../../store/cases/caseActions';
import { getCase } from '../../store/cases/cases';
import { prefillFromRegistration } from '../../store/cases/registrationPrefill';
import { getRegistration, listRegistrations } from '../../store/cases/registrations';
import { consentForDraft, getRegistrationConsent } from '../../store/consent/consentStore';
import { selectActiveNoticeVersion } from '../../store/consent/noticeDigest';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  lockAll,
  openInterviewerDb,
  unlockInterviewerDb,
} from '../../store/db/interviewerDb';
import { setMeta } from '../../store/db/meta';
import { markCompleted, reopenDraft } from '../../store/drafts/draftLifecycle';
import { getDraftRow } from '../../store/drafts/draftLists';
import { refreshCases } from '../../sync/reference/caseList';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { connectTestPhone } from '../../testing/testPhone';
import { queueInterview } from '../../testing/testWork';
import { createRegistrationActions, type RegistrationExits } from './registrationActions';
import { placeToChoose } from './registrationPlaces';
import { createRegistrationSession, type RegistrationRoute } from './registrationSession';

const PIN = '246810';
const { flat, tree, training } = PRACTICE.projects;

let phone: ReturnType<typeof connectTestPhone>;
let userId: string;
let db: StoreHandle;

async function signIn(person: { userId: string; email: string }): Promise<void> {
  userId = person.userId;
  await passwordEnrolAndSignIn(PROJECT_SERVER, person.email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, PIN);
  db = await openInterviewerDb(userId);
}

/** Signs in and fetches what a phone has after its first sync. */
async function syncedPhone(person: { userId: string; email: string } = PRACTICE.interviewer): Promise<void> {
  await signIn(person);
  await refreshReferenceData(userId, db, { force: true });
  await refreshCases(userId, db);
}

beforeEach(() => {
  setUiLocale('en');
  phone = connectTestPhone();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

const deaths = () => [...phone.server.state.deaths.values()];

/** Opens the form as the screen does. */
async function openForm(route: RegistrationRoute = {}, collects = true) {
  const went: string[] = [];
  const interviews: string[] = [];
  const exits: RegistrationExits = {
    back: (said) => void went.push(said ? `back: ${said}` : 'back'),
    deaths: (said, practiceId) => void went.push(`${practiceId ? 'practice ' : ''}deaths: ${said}`),
    interview(place, draftId, death) {
      went.push(`interview ${place.projectId} ${death ? 'of a death' : 'direct'}`);
      interviews.push(draftId);
    },
  };
  const front = { is: true };
  const showMessage = vi.fn();
  const session = createRegistrationSession(userId, route, () => collects);
  const actions = createRegistrationActions(session, {
    exits,
    isInFront: () => front.is,
    showMessage,
    showInformant() {},
  });
  await session.load();
  await vi.waitFor(() => expect(session.view().consentConfig ?? !session.view().projectId).toBeTruthy(), {
    interval: 1,
  });
  const write = (fields: object) => session.edit({ fields: { ...session.view().fields, ...fields } });
  return { session, actions, went, interviews, front, write, showMessage };
}

const RADHA = {
  deceased_name: 'Radha Bai',
  deceased_sex: 'female',
  date_of_death: '2026-01-05',
  date_of_birth: '1950-06-20',
  identifiers: { CRS: 'D/2026/0042' },
};

const FIX = { latitude: 18.5, longitude: 73.9, accuracy_m: 12 };

function decision(config: Parameters<typeof selectActiveNoticeVersion>[0], decided: ConsentDecision): ConsentEnvelope {
  const notice = selectActiveNoticeVersion(config);
  if (!notice) throw new Error('no notice');
  return {
    client_id: randomUUID(),
    client_draft_id: null,
    notice_version_id: notice.notice_version_id,
    notice_language: notice.language,
    notice_sha256: notice.text_sha256,
    decision: decided,
    purposes: notice.purposes.map(({ code }) => ({ code, granted: decided === 'granted' })),
    mode: 'spoken',
    witness_present: false,
    supersedes_client_id: null,
    recorded_at: new Date().toISOString(),
  };
}

const grant = async ({ session, actions }: Awaited<ReturnType<typeof openForm>>) =>
  actions.recordConsent(decision(session.view().consentConfig, 'granted'));

test('on a slow network the places are awaited, not declared missing', async () => {
  await signIn(PRACTICE.reporter);
  const session = createRegistrationSession(userId, {}, () => false);
  const missing = () => placeToChoose(session.view());
  phone.server.misbehave({ path: '/api/v1/me/access', delayMs: 30 });
  const loaded = session.load();
  await vi.waitFor(() => expect(session.view().ready).toBe(true), { interval: 1 });
  expect(missing()).toBe('loading');
  await loaded;
  expect(missing()).not.toBe('loading');

  const offline = createRegistrationSession(userId, {}, () => false);
  phone.server.misbehave({ path: '*', times: 9, drop: 'before' });
  await offline.load();
  expect(placeToChoose(offline.view())).toBe('noSites');
});

test('an interviewer is not told to connect when the network is too slow to say what the account may do', async () => {
  await syncedPhone();
  const session = createRegistrationSession(userId, {}, () => true);
  await phone.stall('', session.load);
  expect(session.view()).toMatchObject({ ready: true, opening: '' });
});

test('who only registers deaths is asked what the project asks for now', async () => {
  await signIn(PRACTICE.reporter);
  const { session } = await openForm({}, false);
  await vi.waitFor(() => expect(session.view().identifierTypes).toHaveLength(2), { interval: 1 });
  const { consentConfig, identifierTypes } = session.view();
  await setMeta(db, 'consentConfig', { ...consentConfig, notice_versions: [] }, flat.projectId);
  await setMeta(db, 'identifierTypes', identifierTypes.slice(1), flat.projectId);
  const later = await openForm({}, false);
  const now = { consentConfig, identifierTypes };
  await vi.waitFor(() => expect(later.session.view()).toMatchObject(now), { interval: 1 });
});

test.each(['before', 'after'])(
  'what a family has begun to tell can be saved, its place chosen %s the grant and the session have gone',
  async (when) => {
    await syncedPhone();
    const form = await openForm({ projectId: flat.projectId });
    const choosePlace = () => form.session.choose({ target: form.session.view().places.targets[0] });
    if (when === 'before') choosePlace();
    form.write(RADHA);
    await grant(form);
    Object.assign(phone.server.state.users.get(userId) ?? {}, { grants: [] });
    await refreshReferenceData(userId, db, { force: true }).catch(() => {});
    for (const session of phone.server.state.sessions.values()) session.ended = true;
    await form.session.load();
    expect(form.session.view().opening).toBe('');
    if (when === 'after') choosePlace();
    await form.actions.save(false);
    expect(await listRegistrations(db)).toMatchObject([{ project_id: flat.projectId, state: 'pending' }]);
  },
);

test('a death with informant, identifiers and position waits for the next sync and reaches the server', async () => {
  await syncedPhone();
  const form = await openForm({ projectId: flat.projectId });
  form.session.choose({ target: form.session.view().places.targets[0] });
  form.write(RADHA);
  await grant(form);
  form.write({ informant_name: 'Sita', informant_phone: '9876543210' });
  form.session.edit({ location: FIX });
  await form.actions.save(true);
  expect(form.went).toEqual(['interview RIVER of a death']);
  expect(deaths()).toEqual([]);

  await uploadQueuedWork(userId, db);
  expect(await listRegistrations(db)).toEqual([]);
  expect(deaths()).toMatchObject([
    {
      fields: { deceased_name: 'Radha Bai', informant_phone: '9876543210' },
      identifiers: RADHA.identifiers,
      fix: FIX,
      consent: { decision: 'granted' },
    },
  ]);
});

/** Ends the app after so many statements and requests. Whatever it begins later does nothing. */
function killAfter(steps: number): { dead: () => boolean; restart: () => Promise<void> } {
  const [connection] = openConnections;
  if (!connection) throw new Error('no open store');
  const { runAsync, execAsync, getAllAsync, getFirstAsync } = connection;
  let left = steps;
  async function step<T>(work: () => Promise<T>): Promise<T> {
    left -= 1;
    if (left < 0) throw new TypeError('killed');
    return work();
  }
  Object.assign(connection, {
    runAsync: (...given: Parameters<typeof runAsync>) => step(() => runAsync(...given)),
    execAsync: (sql: string) => step(() => execAsync(sql)),
  });
  answerRequestsWith((request) => step(() => phone.server.fetch(request)));
  return {
    dead: () => left < 0,
    async restart() {
      Object.assign(connection, { runAsync, execAsync, getAllAsync, getFirstAsync });
      answerRequestsWith((request) => phone.server.fetch(request));
      await lockAll();
      await unlockInterviewerDb(userId, PIN);
      db = await openInterviewerDb(userId);
    },
  };
}

test('where no consent is needed and there is no notice, the informant can be written down', async () => {
  await syncedPhone();
  const { consentConfig } = (await openForm({ projectId: flat.projectId })).session.view();
  const off = { ...consentConfig, consent_required: false, notice_versions: [] };
  await setMeta(db, 'consentConfig', off, flat.projectId);
  const { session, actions, write } = await openForm({ projectId: flat.projectId });
  session.choose({ target: session.view().places.targets[0] });
  write({ ...RADHA, informant_name: 'Sita' });
  await actions.save();
  expect(await listRegistrations(db)).toMatchObject([{ fields: { informant_name: 'Sita' } }]);
});

test.each([
  ['queued', PRACTICE.interviewer, true],
  ['sent at once', PRACTICE.reporter, false],
])(
  'killed anywhere while a registration is %s, the form comes back and the server has one death',
  async (_, person, collects) => {
    await (collects ? syncedPhone(person) : signIn(person));
    for (let steps = 0, dead = true; dead; steps += 1) {
      const name = `Death ${steps}`;
      const first = await openForm({}, collects);
      first.session.choose({ target: first.session.view().places.targets[0] });
      first.write({ ...RADHA, deceased_name: name });
      await first.session.flush();
      vi.spyOn(console, 'warn').mockImplementation(() => {});
      const app = killAfter(steps);
      await first.actions.save();
      dead = app.dead();
      await app.restart();

      const second = await openForm({}, collects);
      const { fields, target } = second.session.view();
      if (fields.deceased_name) {
        expect([fields.deceased_name, target?.siteId]).toEqual([name, flat.siteId]);
        await second.actions.save();
        expect(second.went).toHaveLength(1);
      }
      if (collects) await uploadQueuedWork(userId, db);
      expect(deaths().filter((death) => death.fields.deceased_name === name)).toHaveLength(1);
      expect(await listRegistrations(db)).toEqual([]);
      const after = await openForm({}, collects);
      expect(after.session.view().fields.deceased_name).toBe('');
    }
  },
);

test('a full phone is not locked, or left unasked, over a death that it could not keep', async () => {
  await syncedPhone();
  const { session, write } = await openForm();
  const [connection] = openConnections;
  if (!connection) throw new Error('no open store');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const full = vi.spyOn(connection, 'runAsync').mockRejectedValue(new Error('database or disk is full'));
  write(RADHA);
  await expect(session.beforeLock('lock')).rejects.toThrow('full');
  expect(session.hasUnsavedWork()).toBe(true);
  full.mockRestore();
  await session.beforeLock('lock');
  expect((await openForm()).session.view().fields).toMatchObject(RADHA);
});

test('a connection that breaks after the server has stored the death; the repetition is the same death', async () => {
  await signIn(PRACTICE.reporter);
  const { session, actions, went, write, showMessage } = await openForm({}, false);
  session.choose({ target: session.view().places.targets[0] });
  write(RADHA);
  phone.server.misbehave({ method: 'POST', path: '/api/v1/intake/deaths', drop: 'after' });
  await actions.save();
  expect(session.view()).toMatchObject({ saving: false, message: expect.stringContaining('could not save') });
  expect(showMessage).toHaveBeenCalled();
  await actions.save();
  expect([went, deaths().length]).toEqual([['deaths: Saved.'], 1]);
});

test('who looks away during the sending comes back to an empty form that says the death is saved', async () => {
  await signIn(PRACTICE.reporter);
  const { session, actions, went, front, write } = await openForm({}, false);
  session.choose({ target: session.view().places.targets[0] });
  write(RADHA);
  const saving = actions.save();
  front.is = false;
  await actions.turnAway();
  front.is = true;
  await saving;
  expect(session.view()).toMatchObject({ saved: true, saving: false, fields: { deceased_name: '' } });
  await actions.save();
  expect([went, deaths().length]).toEqual([[], 1]);
});

/** Queues a registration whose informant agreed to be written down. */
async function queued({ projectId }: { projectId: string } = flat): Promise<string> {
  const form = await openForm({ projectId });
  form.session.choose({ target: form.session.view().places.targets.find((place) => place.projectId === projectId) });
  form.write(RADHA);
  await grant(form);
  form.write({ informant_name: 'Sita' });
  await form.actions.save();
  const [registration] = await listRegistrations(db);
  return registration?.client_death_id ?? '';
}

test('an edited registration keeps its changes while the store is open; after a lock it shows what is stored', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  const { session, actions, write } = await openForm({ clientDeathId });
  write({ deceased_name: 'Radha Devi' });
  await actions.turnAway();
  await session.load();
  expect(session.view().fields).toMatchObject({ deceased_name: 'Radha Devi', informant_name: 'Sita' });
  await lockAll();
  await unlockInterviewerDb(userId, PIN);
  await session.load();
  expect(session.view().fields.deceased_name).toBe('Radha Bai');
});

test('a registration that was refused for an identifier which its project has dropped is accepted once it is saved', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  const project = phone.server.state.projects.get(flat.projectId);
  if (project) project.identifier_types = project.identifier_types.filter(({ code }) => code !== 'CRS');
  await uploadQueuedWork(userId, db);
  await refreshCases(userId, db);
  expect((await getRegistration(db, clientDeathId))?.state).toBe('needs_edit');

  await (await openForm({ clientDeathId })).actions.save();
  await uploadQueuedWork(userId, db);
  expect(deaths()).toMatchObject([{ fields: { deceased_name: RADHA.deceased_name }, identifiers: {} }]);
});

test('a corrected registration goes on with the interview that was begun for it, and begins none after a finished one', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  const answers = { Id10017: 'Radha', Id10018: 'Pawar', Id10019: 'female' };
  const prefill = prefillFromRegistration((await getRegistration(db, clientDeathId))?.fields ?? {});
  const draftId = await queueInterview(db, answers, { binding: { clientDeathId, prefill } });
  async function saveAndStart(fields: object) {
    const { actions, went, interviews, write } = await openForm({ clientDeathId });
    write(fields);
    await actions.save(true);
    return [went, interviews, await readStoredAnswers(db, draftId)];
  }
  const left = [`back: ${t('registrationAheadOfInterview')}`];
  expect(await saveAndStart({ deceased_name: 'Rama Bai' })).toEqual([left, [], answers]);
  await saveAndStart({ deceased_name: 'Radha Bai' });
  await reopenDraft(db, draftId);
  // What was answered in the interview itself stays.
  const corrected = { ...answers, Id10017: 'Ram', Id10019: 'male' };
  expect(await saveAndStart({ deceased_name: 'Ram Rao', deceased_sex: 'male' })).toEqual([
    ['interview RIVER of a death'],
    [draftId],
    corrected,
  ]);
});

test('a queued registration that is corrected at once takes along what hung on it, and leaves nothing to undo it', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  const action = { kind: 'attempt', body: { outcome: 'reached' } } as const;
  await queueAction(db, {
    ...action,
    client_id: randomUUID(),
    project_id: flat.projectId,
    client_death_id: clientDeathId,
  });
  // The account no longer interviews there.
  const user = phone.server.state.users.get(userId);
  if (user) user.grants = user.grants.filter(({ role }) => role === 'death_reporter');
  const { session, actions, write } = await openForm({ clientDeathId });
  write({ deceased_name: 'Radha Devi' });
  await actions.save();

  const [death] = deaths();
  expect(death?.fields).toMatchObject({ deceased_name: 'Radha Devi', informant_name: 'Sita' });
  expect(session.hasUnsavedWork()).toBe(false);
  expect(await listRegistrations(db)).toEqual([]);
  expect(await listActions(db)).toMatchObject([{ death_id: death?.death_id }]);
  const draft = { id: randomUUID(), death_id: death?.death_id };
  expect((await consentForDraft(db, draft))?.record.envelope.decision).toBe('granted');
});

function confirm(): void {
  const question = shown.pop();
  if (question?.kind !== 'alert') throw new Error('nothing was asked');
  question.buttons.at(-1)?.onPress?.();
}

/** Presses "Respondent refuses" in the edit of a queued registration; `asked` runs while the question is open. */
async function refuseQueued(clientDeathId: string, asked?: () => Promise<void>): Promise<void> {
  const { session, actions, went } = await openForm({ clientDeathId });
  session.choose({ consent: undefined });
  await actions.recordConsent(decision(session.view().consentConfig, 'refused'));
  await asked?.();
  confirm();
  await vi.waitFor(() => expect(went).toEqual(['interview RIVER direct']), { interval: 1 });
}

test('a refusal asks before it removes what was entered', async () => {
  await syncedPhone();
  const { session, actions, write } = await openForm({});
  write(RADHA);
  await actions.recordConsent(decision(session.view().consentConfig, 'refused'));
  expect(session.view().fields).toMatchObject(RADHA);
  confirm();
  await vi.waitFor(() => expect(session.view().fields.deceased_name).toBe(''), { interval: 1 });
});

test('a refusal is recorded where interviews begin only from a registered death', async () => {
  await syncedPhone(PRACTICE.severalProjects);
  const { session, actions } = await openForm({ projectId: tree.projectId });
  session.choose({ target: session.view().places.targets.find(({ projectId }) => projectId === tree.projectId) });
  await actions.recordConsent(decision(session.view().consentConfig, 'refused'));
  await actions.saveRefusal(randomUUID());
  await uploadQueuedWork(userId, db);
  expect([...phone.server.state.refusals.values()]).toMatchObject([{ project_id: tree.projectId }]);

  // Who refuses for a registration in the queue may still change the decision.
  const edit = await openForm({ clientDeathId: await queued(tree) });
  await edit.actions.recordConsent(decision(edit.session.view().consentConfig, 'refused'));
  confirm();
  await vi.waitFor(() => expect(edit.session.view().consent?.envelope.decision).toBe('refused'), { interval: 1 });
  expect(edit.session.view().fields).toMatchObject({ deceased_name: 'Radha Bai' });
});

test('a respondent who takes the consent back stops a registration that waits in the queue', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  await refuseQueued(clientDeathId);
  await uploadQueuedWork(userId, db);
  expect(deaths()).toEqual([]);
  expect((await getRegistration(db, clientDeathId))?.state).toBe('needs_edit');

  // The death itself may still be reported, without the informant.
  const { session, actions, write } = await openForm({ clientDeathId });
  session.choose({ consent: undefined });
  write({ informant_name: '' });
  await actions.save();
  await uploadQueuedWork(userId, db);
  expect(deaths().map(({ fields, consent }) => [fields.deceased_name, fields.informant_name, consent])).toEqual([
    ['Radha Bai', undefined, null],
  ]);
});

test('a save without a decision on the screen keeps a stored grant', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  const { session, actions, write } = await openForm({ clientDeathId });
  session.choose({ consent: undefined });
  write({ informant_name: '' });
  await actions.save();
  expect((await getRegistrationConsent(db, clientDeathId))?.envelope.decision).toBe('granted');
});

test('a refusal asks before it empties interviews, and a new consent does not send them as finished', async () => {
  await syncedPhone();
  const clientDeathId = await queued();
  const binding = { clientDeathId };
  const emptied = await queueInterview(db, { Id10013: 'yes', Id10017: 'Radha' }, { binding });
  const refused = await queueInterview(db, { Id10013: 'no' }, { binding });
  await refuseQueued(clientDeathId, async () => {
    expect(await readStoredAnswers(db, emptied)).toHaveProperty('Id10017');
  });
  expect(await readStoredAnswers(db, emptied)).not.toHaveProperty('Id10017');
  expect(await getDraftRow(db, emptied)).toMatchObject({ completed: 0 });
  // Opened meanwhile, it shows the registration's refusal and can be saved as one.
  await markCompleted(db, emptied, { valid: true, issues: [] });

  const again = await openForm({ clientDeathId });
  await grant(again);
  await again.actions.save();
  await uploadQueuedWork(userId, db);
  expect([...phone.server.state.interviews.values()].map((sent) => sent.client_draft_id)).toEqual([refused]);
  expect(await getDraftRow(db, emptied)).toMatchObject({ completed: 0 });
});

test("a form left with only a decision and a position does not hand them to the next family's death", async () => {
  await syncedPhone();
  const first = await openForm();
  await grant(first);
  first.session.edit({ location: FIX });
  await first.actions.turnAway();
  const { consent, location } = (await openForm()).session.view();
  expect([consent, location]).toEqual([undefined, null]);
});

test("a respondent's decision belongs to the project whose notice was read", async () => {
  await syncedPhone(PRACTICE.severalProjects);
  const form = await openForm({ projectId: flat.projectId });
  form.session.choose({ target: form.session.view().places.targets[0] });
  await grant(form);
  form.write({ ...RADHA, informant_name: 'Sita' });
  const place = form.session.view().places.targets.find(({ projectId }) => projectId === tree.projectId);
  form.session.choose({ projectId: tree.projectId, target: place });
  await vi.waitFor(() => expect(form.session.view().consentConfig?.project_id).toBe(tree.projectId), { interval: 1 });
  await form.actions.save();
  expect(form.went).toEqual([]);
  form.write({ informant_name: '' });
  await form.actions.save();
  expect(form.went).toHaveLength(1);
  await uploadQueuedWork(userId, db);
  expect(deaths()).toMatchObject([{ project_id: tree.projectId }]);
  expect(deaths()[0]?.consent).toBeFalsy();
});

test.each([true, false])('practice stays practice, and a real death stays real (online: %s)', async (online) => {
  await syncedPhone(PRACTICE.trainingPending);
  answerRequestsWith(async (request) => {
    if (!online) throw new TypeError('Network request failed');
    return phone.server.fetch(request);
  });
  const practice = await openForm({ projectId: training.projectId });
  expect(practice.session.view()).toMatchObject({ projectId: training.projectId, target: { siteId: training.siteId } });
  practice.write({ ...RADHA, deceased_name: 'Nobody', identifiers: {} });
  await practice.session.flush();

  const real = await openForm();
  expect(real.session.view()).toMatchObject({ projectId: flat.projectId, fields: { deceased_name: '' } });
  const elsewhere = await openForm({ projectId: tree.projectId });
  expect(elsewhere.session.view().projectId).toBeUndefined();

  await (await openForm({ projectId: training.projectId })).actions.save();
  answerRequestsWith((request) => phone.server.fetch(request));
  await uploadQueuedWork(userId, db);
  expect(deaths().map(({ project_id, fields }) => [project_id, fields.deceased_name])).toEqual([
    [training.projectId, 'Nobody'],
  ]);
});

test('a practice death that was begun before the account had a real project does not come up as a real one', async () => {
  const user = phone.server.state.users.get(PRACTICE.trainingPending.userId);
  const isPractice = ({ project_id }: { project_id: string }) => project_id === training.projectId;
  const grants = user?.grants ?? [];
  if (user) user.grants = grants.filter(isPractice);
  await syncedPhone(PRACTICE.trainingPending);
  const practice = await openForm();
  practice.write({ deceased_name: 'Nobody' });
  await practice.session.flush();

  if (user) user.grants = grants;
  await refreshReferenceData(userId, db, { force: true });
  await setMeta(db, 'worklist.project.v1', flat.projectId);
  const nameIn = async (route: RegistrationRoute) => (await openForm(route)).session.view().fields.deceased_name;
  expect([await nameIn({}), await nameIn({ projectId: training.projectId })]).toEqual(['', 'Nobody']);
});

test('a practice death comes back to its form while the account registers no real ones', async () => {
  const project = phone.server.state.projects.get(flat.projectId);
  if (project) project.web_intake_mode = 'direct';
  await syncedPhone(PRACTICE.trainingPending);
  const practice = await openForm();
  practice.write({ deceased_name: 'Nobody' });
  await practice.session.flush();
  expect((await openForm()).session.view().fields.deceased_name).toBe('Nobody');
});

test('who reports real deaths and interviews only for practice registers real ones, unless asked for practice', async () => {
  const user = phone.server.state.users.get(PRACTICE.trainingPending.userId);
  if (user) {
    const isReal = ({ project_id }: { project_id: string }) => project_id === flat.projectId;
    user.grants = user.grants.filter((grant) => !isReal(grant) || grant.role === 'death_reporter');
  }
  await syncedPhone(PRACTICE.trainingPending);
  await setMeta(db, 'worklist.project.v1', training.projectId);
  const projects = async (route: RegistrationRoute) =>
    (await openForm(route)).session.view().places.projects.map(({ project_id }) => project_id);
  expect(await projects({})).toEqual([flat.projectId]);
  expect(await projects({ projectId: training.projectId })).toEqual([training.projectId]);
});

test('a practice death that is sent at once is found in the list of practice deaths', async () => {
  const user = phone.server.state.users.get(PRACTICE.reporter.userId);
  user?.grants.push({ project_id: training.projectId, role: 'death_reporter' });
  await signIn(PRACTICE.reporter);
  for (const [route, list] of [
    [{ projectId: training.projectId }, 'practice deaths'] as const,
    [{}, 'deaths'] as const,
  ]) {
    const form = await openForm(route, false);
    form.session.choose({ target: form.session.view().places.targets[0] });
    form.write({ ...RADHA, identifiers: {} });
    await form.actions.save();
    expect(form.went).toEqual([`${list}: Saved.`]);
  }
  expect(deaths().map(({ project_id }) => project_id)).toEqual([training.projectId, flat.projectId]);
});

test('a refusal that is taken back leaves a correction as it was', async () => {
  await signIn(PRACTICE.reporter);
  const first = await openForm({}, false);
  first.session.choose({ target: first.session.view().places.targets[0] });
  first.write(RADHA);
  await first.actions.save();
  const deathId = deaths()[0]?.death_id ?? '';
  const { session, actions, write } = await openForm({ deathId, registrationSource: 'mine' }, false);
  write({ informant_name: 'Sita' });
  await actions.save();
  await actions.recordConsent(decision(session.view().consentConfig, 'refused'));
  expect(session.view().message).toBe('');
  session.choose({ consent: undefined });
  expect(session.view().fields).toMatchObject({ ...RADHA, informant_name: 'Sita' });
});

test('a correction sends only what changed; one that comes too late shows the latest values instead', async () => {
  await syncedPhone();
  await queued();
  await uploadQueuedWork(userId, db);
  const deathId = deaths()[0]?.death_id ?? '';
  const first = await openForm({ deathId });
  const second = await openForm({ deathId });
  first.write({ place_of_death: 'Home' });
  await first.actions.save();
  expect([first.went, deaths()[0]?.fields.place_of_death]).toEqual([['back: Saved.'], 'Home']);
  expect((await getCase(db, deathId))?.deceased.place_of_death).toBe('Home');

  second.write({ remarks: 'Behind the school' });
  await second.actions.save();
  expect(second.session.view()).toMatchObject({
    message: expect.stringContaining('This registration changed'),
    fields: { place_of_death: 'Home', remarks: '' },
  });
  phone.sent.length = 0;
  await second.actions.save();
  expect([second.went, phone.sent]).toEqual([['back'], []]);
});
