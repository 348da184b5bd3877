import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { loadAccounts } from '../../accounts/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { dropWorklist, holdWorklist } from '../../app-state/worklistCache';
import { setUiLocale } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import type { StoreHandle } from '../../model/storeHandle';
import { shown } from '../../platform/dialogs.node';
import { listRegistrations, setRegistrationState } from '../../store/cases/registrations';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { markCompleted, setDraftUploadIssue } from '../../store/drafts/draftLifecycle';
import { countUnsentWork, getDraftRow } from '../../store/drafts/draftLists';
import { createDraftStore } from '../../store/drafts/drafts';
import { acquireDraftUpload } from '../../store/drafts/localCodingLeases';
import { refreshCases } from '../../sync/reference/caseList';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { readStoredPack, storePack } from '../../sync/reference/referencePack';
import { recordHistoryNotice } from '../../sync/upload/historyNotices';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { connectTestPhone } from '../../testing/testPhone';
import { testDraft } from '../../testing/testStore';
import { queueDeath, queueInterview } from '../../testing/testWork';
import { buildInterviewItems, type OnlineCase } from './interviewListItems';
import { createWorklistActions } from './worklistActions';
import { interviewSources, placesOf, snapshotOf } from './worklistState';
import { createWorklistStore, type WorklistHost } from './worklistStore';

const { severalProjects: person, password, projects } = PRACTICE;
const { userId } = person;
const [FLAT, TREE, GATED] = [projects.flat.projectId, projects.tree.projectId, projects.gated.projectId];

let phone: ReturnType<typeof connectTestPhone>;
let db: StoreHandle;
let account: AccountRecord | undefined;
let said: string[];
let recounts = 0;
let opened: [path: string, params: Record<string, string>][];
let syncAccount: WorklistHost['syncAccount'];

function openScreen() {
  const online = {
    cases: [] as OnlineCase[],
    setOnlineCases(next: OnlineCase[] | ((before: OnlineCase[]) => OnlineCase[])) {
      online.cases = typeof next === 'function' ? next(online.cases) : next;
    },
    setOnlineCursor: () => {},
    onlineRequestGenerationRef: { current: 0 },
  };
  const host: WorklistHost = {
    account: () => account,
    homeProjectId: () => TREE,
    open: (...target) => void opened.push(target),
    show: ({ kind, text }) => void said.push(`${kind}: ${text.split('\n')[0]}`),
    reload: async () => {},
    goHome: () => void opened.push(['home', {}]),
    syncAccount: (...request) => syncAccount(...request),
    recount: async () => {
      recounts += 1;
    },
  };
  const worklist = createWorklistStore(userId, host, online);
  return { worklist, online, actions: createWorklistActions(worklist, host), state: worklist.state };
}

const settled = (check: () => unknown) => vi.waitUntil(check, { interval: 2, timeout: 10_000 });
/** Agrees to what the phone asks. */
function pressLast(): void {
  const question = shown.at(-1);
  if (question?.kind === 'alert') question.buttons.at(-1)?.onPress?.();
}
const requests = (part: string) => phone.sent.filter((request) => request.includes(part)).length;

/** The screen after its first download. */
async function openLoaded() {
  const screen = openScreen();
  const leave = screen.worklist.focus();
  await settled(() => screen.state().firstDownload);
  await settled(() => !screen.state().firstDownload);
  return { ...screen, leave };
}

beforeEach(async () => {
  setUiLocale('en');
  phone = connectTestPhone();
  phone.server.reset(12);
  said = [];
  opened = [];
  await passwordEnrolAndSignIn(PROJECT_SERVER, person.email, password, 'Test phone', '0.3.31');
  account = (await loadAccounts()).find(({ user_id }) => user_id === userId);
  await createInterviewerDb(userId, '246810');
  db = await openInterviewerDb(userId);
});
afterEach(async () => {
  dropWorklist();
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

test('the first visit downloads the project, even if it is interrupted', async () => {
  const { worklist, state } = openScreen();
  const leave = worklist.focus();
  await settled(() => state().firstDownload);
  // Another focus begins, as when the account's rights arrive; the first has not fetched the cases yet.
  leave();
  worklist.focus();
  await settled(() => !state().firstDownload);
  expect(state()).toMatchObject({ loaded: true, selectedProjectId: TREE });
  expect(state().cases.length).toBeGreaterThan(0);
  expect(said).toEqual([]);
});

test('after a sign-in the cases are waited for, also when the projects came before them', async () => {
  await refreshReferenceData(userId, db);
  const { worklist, state } = openScreen();
  worklist.wantRefresh();
  worklist.focus();
  await settled(() => state().loaded);
  expect([state().firstDownload, state().cases]).toEqual([true, []]);
  await settled(() => !state().firstDownload);
  expect(state().cases.length).toBeGreaterThan(0);
});

test('a refresh that the route asks for happens once', async () => {
  const { worklist, state, leave } = await openLoaded();
  leave();
  /** How often the cases were fetched by the time the lists were read, brought up to date and read again. */
  async function visit(): Promise<number> {
    const before = requests('/cases?');
    const read = new Set([state().cases]);
    const unsubscribe = worklist.subscribe(() => read.add(state().cases));
    const end = worklist.focus();
    await settled(() => read.size === 3);
    end();
    unsubscribe();
    return requests('/cases?') - before;
  }
  expect(await visit()).toBe(0);
  worklist.wantRefresh();
  expect(await visit()).toBeGreaterThan(0);
  worklist.wantRefresh();
  expect(await visit()).toBe(0);
});

test('without a connection the lists stay as they are on the phone', async () => {
  const { worklist, online, state } = await openLoaded();
  await worklist.refresh();
  expect(said).toEqual(['success: Refreshed.']);
  expect(online.cases.length).toBeGreaterThan(0);
  const { cases } = state();
  const emptied: number[] = [];
  worklist.subscribe(() => emptied.push(state().cases.length));
  phone.server.misbehave({ path: '*', drop: 'before', times: 99 });
  await worklist.refresh();
  expect(state()).toMatchObject({ cases, selectedProjectId: TREE, busy: false, refreshing: false });
  // Not even for a moment: the reader would lose the place in the list.
  expect(emptied).not.toContain(0);
  expect(said).toHaveLength(1);
  await worklist.loadSubmittedRevisions([TREE], worklist.isCurrent, true);
  expect(state().loadFailed).toBe('Revisions need a connection.');
});

test('a case that is done leaves the list, although the page that was fetched before still has it', async () => {
  const { worklist, online, state } = await openLoaded();
  await worklist.refresh();
  const fetched = online.cases.length;
  const done = state().cases.find(({ project_id }) => project_id === TREE);
  const death = phone.server.state.deaths.get(done?.death_id ?? '');
  if (death) Object.assign(death, { state: 'submitted', updated_at: new Date().toISOString() });
  await refreshCases(userId, db);
  await worklist.dataChanged();
  expect(online.cases).toHaveLength(fetched - 1);
  expect(online.cases.map(({ death_id }) => death_id)).not.toContain(done?.death_id);
});

test('a server that is down takes nothing away, also when the projects on the phone are old', async () => {
  const { worklist, state, leave } = await openLoaded();
  const { cases } = state();
  phone.server.misbehave({ path: '/api/v1/me/access', status: 502, times: 3 });
  await worklist.refresh();
  expect(said).toEqual(['error: Something went wrong. Try again.']);
  await worklist.returned();
  leave();
  const pack = await readStoredPack(db);
  if (pack) await storePack(db, { ...pack, readyAt: 0 });
  const read = new Set([state().cases]);
  worklist.subscribe(() => read.add(state().cases));
  worklist.focus();
  // As they were, as the phone has them, and once more after the failure.
  await settled(() => read.size === 3);
  expect(state()).toMatchObject({ cases, selectedProjectId: TREE });
  expect(said).toHaveLength(1);
});

test("the server's refusal leaves no project to work in until the next load", async () => {
  const { worklist, state, leave } = await openLoaded();
  phone.server.misbehave({ path: '/api/v1/me/access', status: 400 });
  await worklist.refresh();
  expect(state()).toMatchObject({ referenceData: undefined, selectedProjectId: undefined });
  expect(said).toHaveLength(1);
  leave();
  worklist.focus();
  await settled(() => state().selectedProjectId);
  expect(state().selectedProjectId).toBe(TREE);
});

test('the projects stay to work in when the server refuses a case', async () => {
  phone.server.misbehave({ path: '/api/v1/intake/cases/*', status: 429, times: 99 });
  const { worklist, state } = await openLoaded();
  expect(state().selectedProjectId).toBe(TREE);
  await worklist.refresh();
  expect(state().selectedProjectId).toBe(TREE);
  const refused = 'error: Too many attempts. Wait a few minutes and try again.';
  expect(said).toEqual([refused, refused]);
});

test('what arrives after the user has left or changed the project is dropped', async () => {
  const { worklist, online, state, leave } = await openLoaded();
  const refreshing = worklist.refresh();
  await settled(() => requests('limit=50') > 0 || !state().busy);
  worklist.pickProject(FLAT);
  await refreshing;
  expect(online.cases).toEqual([]);
  expect(await getMeta(db, 'worklist.project.v1')).toBe(FLAT);

  const late = worklist.refresh();
  leave();
  said = [];
  await late;
  expect(said).toEqual([]);
  expect(state().busy).toBe(false);
});

test('the project once chosen stays chosen as long as there is access to it', async () => {
  await setMeta(db, 'worklist.project.v1', GATED);
  const { worklist, state, leave } = await openLoaded();
  expect(state().selectedProjectId).toBe(GATED);
  leave();
  await setMeta(db, 'worklist.project.v1', 'GONE');
  worklist.focus();
  await settled(() => state().selectedProjectId === TREE);
  expect(await getMeta(db, 'worklist.project.v1')).toBeNull();
});

test('a screen that is opened again begins with what was there, but not after a lock', async () => {
  const { worklist, state } = await openLoaded();
  holdWorklist(userId, db, snapshotOf(state(), []));
  worklist.resetScreen();
  expect(state()).toMatchObject({ loaded: false, cases: [], referenceData: undefined });
  expect(openScreen().state()).toMatchObject({ loaded: true, selectedProjectId: TREE, db });
  await lockAll();
  expect(openScreen().state()).toMatchObject({ loaded: false, cases: [] });
});

test('an ended session takes the user home', async () => {
  const { worklist, state } = await openLoaded();
  const user = phone.server.state.users.get(userId);
  if (user) user.revoked = true;
  await worklist.refresh();
  expect(shown.at(-1)).toMatchObject({ kind: 'alert', message: expect.stringMatching(/^Your session was revoked/) });
  expect(opened).toEqual([['home', {}]]);
  expect(state().loaded).toBe(false);
});

test('sending says what became of each interview, once', async () => {
  const { actions, state } = await openLoaded();
  syncAccount = async (_user, _db, handlers) => {
    handlers?.onSuperseded?.('A');
    handlers?.onServerKept?.({ uniqueId: 'B', locked: true });
    return {
      sync: {
        ...{ sent: 2, failed: 1, remaining: 3, supersededUniqueIds: ['A'] },
        ...{
          serverKeptUploads: [{ uniqueId: 'B', locked: false }],
          canCodeNowUniqueIds: ['C'],
          draftConflictIds: ['d'],
        },
      },
    };
  };
  await actions.send();
  expect(said).toEqual(['error: Sent 2. Not accepted 1. Still on this phone 3.']);
  expect(state()).toMatchObject({
    ...{ superseded: ['A'], serverKept: [{ uniqueId: 'B', locked: true }], canCodeNow: ['C'] },
    ...{ draftConflict: true, busy: false },
  });
  syncAccount = () => Promise.reject(new TypeError('Network request failed'));
  await actions.send();
  expect(said).toHaveLength(2);
  expect(state()).toMatchObject({ superseded: [], serverKept: [], canCodeNow: [], busy: false });
});

test('what the phone has sent by itself is told of until the interviewer has seen it', async () => {
  const first = await openLoaded();
  first.leave();
  await recordHistoryNotice(db, { uniqueId: 'RIVER-0004', locked: true, superseded: true });
  await recordHistoryNotice(db, { uniqueId: 'RIVER-0005', locked: true, superseded: false });
  await recordHistoryNotice(db, { uniqueId: 'RIVER-0006', locked: false, superseded: false, replaced: true });

  const { actions, state, worklist } = openScreen();
  const leave = worklist.focus();
  await settled(() => state().superseded.length > 0);
  expect(state()).toMatchObject({
    superseded: ['RIVER-0004'],
    serverKept: [{ uniqueId: 'RIVER-0005', locked: true }],
    draftConflict: true,
  });
  await actions.dismissHistory();
  await worklist.reloadLocalLists(db);
  expect(state()).toMatchObject({ superseded: [], serverKept: [], draftConflict: false });
  leave();
});

test('an interview starts where collection is open, and the place is remembered', async () => {
  const { worklist, actions, state } = await openLoaded();
  worklist.pickProject(GATED);
  const places = placesOf(state().referenceData, GATED);
  const [paused, , , open] = places.start;
  if (!paused || !open) throw new Error('no places');
  await actions.checkGates(places);
  expect(state().startVerdict).toBeUndefined();
  await actions.checkGates({ ...places, start: places.start.slice(0, 1) });
  expect(state().startVerdict).toMatchObject({ reason: 'collection_paused' });

  await actions.startInterview(paused);
  expect([said.length, opened.length]).toEqual([1, 0]);
  await actions.startInterview(open);
  expect(opened).toEqual([
    ['/form', { userId, draftId: expect.any(String), projectId: GATED, siteId: projects.gated.siteId }],
  ]);
  expect(state().recentTarget).toMatchObject({ siteId: projects.gated.siteId });
  await actions.loadRecentTarget();
  expect(state().recentTarget).toEqual({ siteId: projects.gated.siteId });
  await setMeta(db, 'recentTarget', { siteId: 7 }, GATED);
  await actions.loadRecentTarget();
  expect(state().recentTarget).toBeUndefined();

  const started = actions.startInterview(open);
  await lockAll();
  await started;
  expect([said.length, opened.length]).toEqual([1, 1]);
});

test('interviews are deleted or reopened only while that harms nothing', async () => {
  const store = createDraftStore(db, { projectId: FLAT, siteId: projects.flat.siteId });
  for (const id of ['new', 'sent', 'ready']) await store.save(testDraft(id, { Id10013: 'yes' }));
  await markCompleted(db, 'ready', { valid: true, issues: [] });
  const { worklist, actions, state } = await openLoaded();
  const draft = (id: string) => state().drafts.find((row) => row.id === id);

  worklist.change({ pendingDeletion: draft('sent') });
  await db.runAsync("UPDATE drafts SET server_draft_id = 's' WHERE id = 'sent'");
  await actions.confirmDeleteDraft();
  worklist.change({ pendingDeletion: draft('new') });
  await actions.confirmDeleteDraft();
  expect(said).toEqual(['error: The draft could not be deleted.', 'success: Draft deleted']);
  expect(
    state()
      .drafts.map(({ id }) => id)
      .sort(),
  ).toEqual(['ready', 'sent']);

  const release = acquireDraftUpload(userId, 'ready');
  worklist.change({ pendingReopen: draft('ready') });
  await actions.confirmReopen();
  expect(said.at(-1)).toMatch(/^error: It is being sent right now/);
  release?.();
  worklist.change({ pendingReopen: draft('ready') });
  await actions.confirmReopen();
  expect(opened).toEqual([['/form', { userId, draftId: 'ready', projectId: FLAT }]]);
  expect(await getDraftRow(db, 'ready')).toMatchObject({ completed: 0 });
});

test('a refusal that the server did not take can be discarded', async () => {
  const id = await queueDeath(db, { refusal_only: true });
  await setRegistrationState(db, id, 'needs_edit');
  const { actions, state } = await openLoaded();
  const items = buildInterviewItems(interviewSources({ ...state(), selectedProjectId: FLAT }, []));
  const refusal = items.find(({ discardable }) => discardable === id);
  if (refusal) actions.askToDelete(refusal);
  pressLast();
  await settled(() => state().registrations.length === 0);
  expect(await listRegistrations(db)).toEqual([]);
});

test('dismissing a coding notice deletes the sent interview that was kept for its coding', async () => {
  const { worklist, actions, state } = await openLoaded();
  const sendWithNote = async () => {
    const id = await queueInterview(db);
    await setMeta(db, META.codingNote + id, { content: 'Ask about the fever' });
    await uploadQueuedWork(userId, db);
    return id;
  };
  await sendWithNote();
  await worklist.reloadLocalLists(db);
  const notShown = await sendWithNote();
  expect(interviewSources({ ...state(), selectedProjectId: FLAT }, []).drafts).toEqual([]);
  await actions.dismissCodingUploadNotices();
  expect(state().drafts).toHaveLength(1);
  pressLast();
  await settled(() => state().codingNotices.length === 0);
  expect(state().drafts).toMatchObject([{ id: notShown }]);
  expect(await countUnsentWork(db)).toBe(1);
});

test.each([
  ['case_conflict', false],
  ['overtaken', true],
] as const)('an interview that is held as %s is sent again, after a question: %s', async (issue, isAsked) => {
  const id = await queueInterview(db);
  await setDraftUploadIssue(db, id, issue);
  const { actions, state } = await openLoaded();
  const items = buildInterviewItems(interviewSources({ ...state(), selectedProjectId: FLAT }, []));
  const [held] = items.filter(({ retryDemo }) => retryDemo);
  const before = recounts;
  if (held) await actions.retryDemo(held);
  expect([(await getDraftRow(db, id))?.upload_issue, recounts]).toEqual(isAsked ? [issue, before] : [null, before + 1]);
  await actions.confirmSending();
  expect([(await getDraftRow(db, id))?.upload_issue, recounts]).toEqual([null, before + 1]);
});
