// The worklist without its views: it shows what is on the phone at once, then brings it up to date. Whatever arrives
// after the user has left, changed the project or locked the phone is dropped.
import { takePickedHomeProject } from '../../accounts/enrolment';
import type { AppState } from '../../app-state/appState';
import { dropWorklist, heldWorklist } from '../../app-state/worklistCache';
import { errorText } from '../../kit/errorText';
import type { ToastMessage } from '../../kit/toasts';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { isSessionEnd, SessionRevokedError } from '../../model/errors';
import type { ReferencePack } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { showAlert } from '../../platform/dialogs';
import { isOutOfReach } from '../../server/network';
import { listActions } from '../../store/cases/caseActions';
import { listCases } from '../../store/cases/cases';
import { listRegistrations } from '../../store/cases/registrations';
import { isUnlocked, openInterviewerDb, unlockedDb } from '../../store/db/interviewerDb';
import { listDraftsNamed } from '../../store/drafts/draftLists';
import { sendRefusals } from '../../store/sendErrors';
import { fetchSubmittedRevisions, listLocalRevisions } from '../../sync/drafts/revisions';
import { fetchCasePage, refreshCases } from '../../sync/reference/caseList';
import { listPausedProjects } from '../../sync/reference/pausedProjects';
import { refreshAuthorizedProjectDefinitions } from '../../sync/reference/projectDefinitions';
import { preloadLastFormLocale } from '../../sync/reference/questionnaireTranslations';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import { codingNotices } from '../../sync/upload/codingReceipt';
import { historyNotices } from '../../sync/upload/historyNotices';
import { readProjectChoice, storeProjectChoice } from './projectChoice';
import { ONLINE_PAGE_SIZE, onlineCasesOf, type useOnlineCases } from './worklistOnlineCases';
import {
  NO_LISTS,
  NOTHING_LOADED,
  preferredProject,
  projectIdsOf,
  startState,
  type WorklistSnapshot,
  type WorklistState,
  withHistory,
} from './worklistState';

/** What the screen lends its store; each call sees the screen as it is then. */
export interface WorklistHost {
  account(): AccountRecord | undefined;
  /** The project chosen for this phone. */
  homeProjectId(): string | undefined;
  open(pathname: string, params: Record<string, string>): void;
  show(message: ToastMessage): void;
  /** Reads the accounts anew. */
  reload(): Promise<void>;
  goHome(): void;
  syncAccount: AppState['syncAccount'];
  /** Counts the unsent work anew. */
  recount(): Promise<void>;
}

type OnlineCases = Pick<
  ReturnType<typeof useOnlineCases>,
  'setOnlineCases' | 'setOnlineCursor' | 'onlineRequestGenerationRef'
>;

type Check = () => boolean;
export type WorklistStore = ReturnType<typeof createWorklistStore>;

const REVISIONS_FRESH_MS = 60_000;

/** After whatever is moving on the screen; not every browser tells when it is idle. */
const whenIdle = (work: () => void) => void (globalThis.requestIdleCallback ?? setTimeout)(work);
const always: Check = () => true;
const ignore = () => {};

export function createWorklistStore(userId: string, host: WorklistHost, online: OnlineCases) {
  let state: WorklistState = startState(unlockedDb(userId), heldWorklist<WorklistSnapshot>(userId));
  const listeners = new Set<() => void>();
  let active = false;
  let projectChoice: string | undefined;
  /** Increased to make the request for submitted interviews that is under way obsolete. */
  let revisionsGeneration = 0;
  let revisionsLoaded: { key: string; at: number } | undefined;
  let revisionsUnderWay: string | undefined;
  /** A forced refresh is asked for once; the cases stay owed until they have come, whatever interrupts it. */
  let forced: 'no' | 'wanted' | 'done' = 'no';
  let owesCases = false;

  function change(next: Partial<WorklistState>): void {
    state = { ...state, ...next };
    for (const listener of [...listeners]) listener();
  }

  const isCurrent: Check = () => active && host.account()?.user_id === userId && isUnlocked(userId);
  const showError = (error: unknown) => host.show({ kind: 'error', text: errorText(error) });

  // Guards and failures

  function stopRequests(): void {
    active = false;
    online.onlineRequestGenerationRef.current += 1;
    revisionsGeneration += 1;
  }

  function dropOnlineCases(): void {
    online.onlineRequestGenerationRef.current += 1;
    online.setOnlineCases([]);
    online.setOnlineCursor(null);
  }

  function resetScreen(): void {
    stopRequests();
    dropOnlineCases();
    revisionsLoaded = undefined;
    change(NOTHING_LOADED);
  }

  /**
   * An ended session takes the user home; anything else is said in a toast, if it still matters. The end of a session
   * closes the store, so it is told however closed that is, but only once.
   */
  async function handleError(error: unknown, isWanted: Check = isCurrent): Promise<void> {
    if (!isSessionEnd(error)) {
      if (isWanted()) showError(error);
      return;
    }
    if (!active) return;
    if (error instanceof SessionRevokedError) showAlert('', errorText(error));
    dropWorklist();
    resetScreen();
    await host.reload().catch(ignore);
    host.goHome();
  }

  /**
   * While the server is out of reach the phone's own copy goes on, as it does when the projects have come (`pack`) and only
   * the cases have not; any other failure leaves no project to work in.
   */
  async function handleLoadFailure(
    db: StoreHandle,
    isWanted: Check,
    error: unknown,
    pack?: ReferencePack,
  ): Promise<void> {
    if (isSessionEnd(error)) return handleError(error);
    if (!isWanted()) return;
    const isRefusal = !isOutOfReach(error);
    if (isRefusal && !pack) {
      dropOnlineCases();
      change({
        ...NO_LISTS,
        canCodeNow: [],
        submittedRevisions: [],
        referenceData: undefined,
        selectedProjectId: undefined,
        loadFailed: undefined,
      });
      showError(error);
      await reloadLocalLists(db, isWanted).catch(ignore);
      return;
    }
    let cached: ReferencePack | undefined;
    try {
      cached = await getCachedReferenceData(db);
    } catch (failure) {
      if (!isWanted()) return;
      change({ referenceData: undefined, submittedRevisions: [], loadFailed: undefined });
      return showError(failure);
    }
    if (!isWanted()) return;
    applyReference(cached);
    selectFrom(cached, state.selectedProjectId);
    dropOnlineCases();
    // The lists are emptied only if they cannot be read: a list that blinks loses the place where its reader was.
    await reloadLocalLists(db, isWanted).catch(() => isWanted() && change(NO_LISTS));
    if (!cached && error instanceof TypeError) host.show({ kind: 'error', text: t('referenceDataUnavailable') });
    else if (!cached || isRefusal) showError(error);
  }

  // Projects

  function selectProject(projectId: string | undefined): void {
    if (projectId === state.selectedProjectId) return;
    dropOnlineCases();
    change({ selectedProjectId: projectId });
  }

  const selectFrom = (pack: ReferencePack | undefined, previous?: string): void =>
    selectProject(preferredProject(projectIdsOf(pack), previous, projectChoice, host.homeProjectId()));

  async function storeChoice(db: StoreHandle, projectId: string | undefined): Promise<void> {
    projectChoice = projectId;
    await storeProjectChoice(db, projectId);
  }

  async function readChoice(db: StoreHandle): Promise<void> {
    const picked = takePickedHomeProject(userId);
    if (picked) await storeChoice(db, picked);
    projectChoice = await readProjectChoice(db);
  }

  function pickProject(projectId: string): void {
    change({ sheet: undefined });
    selectProject(projectId);
    if (state.db) void storeChoice(state.db, projectId);
  }

  function applyReference(pack: ReferencePack | undefined): void {
    const projectIds = projectIdsOf(pack);
    const before = new Set(projectIdsOf(state.referenceData));
    change({ referenceData: pack });
    if (projectIds.length === before.size && projectIds.every((id) => before.has(id))) return;
    revisionsGeneration += 1;
    revisionsLoaded = undefined;
    change({
      submittedRevisions: state.submittedRevisions.filter(({ project_id }) => projectIds.includes(project_id)),
      loadFailed: undefined,
    });
    selectFrom(pack, state.selectedProjectId);
  }

  // Loading

  /** Gives the projects as the phone has them, which it does not apply. */
  async function reloadLocalLists(
    db: StoreHandle,
    isWanted: Check = always,
    prune = false,
  ): Promise<ReferencePack | undefined> {
    const [drafts, cases, registrations, actions, revisions, pack, refusals, notices, history] = await Promise.all([
      listDraftsNamed(db),
      listCases(db),
      listRegistrations(db),
      listActions(db),
      listLocalRevisions(db),
      getCachedReferenceData(db),
      sendRefusals(db),
      codingNotices(db),
      historyNotices(db),
    ]);
    const pausedProjects = await listPausedProjects(db, new Set(projectIdsOf(pack)));
    if (!isWanted()) return pack;
    const listed = new Set(cases.map(({ unique_id }) => unique_id));
    // Nothing is to be done about these any more, whatever the server's page said when it was fetched.
    const gone = new Set(state.cases.flatMap((c) => (listed.has(c.unique_id) ? [] : [c.death_id])));
    if (gone.size > 0) online.setOnlineCases((lines) => lines.filter(({ death_id }) => !gone.has(death_id)));
    change({
      drafts,
      cases,
      registrations,
      actions,
      revisions,
      refusals,
      codingNotices: notices,
      ...withHistory(state, history),
      pausedProjects,
      ...(prune && { canCodeNow: state.canCodeNow.filter((uniqueId) => !listed.has(uniqueId)) }),
    });
    return pack;
  }

  async function loadSubmittedRevisions(
    projectIds: readonly string[],
    isWanted: Check = always,
    force = false,
  ): Promise<void> {
    if (!host.account() || projectIds.length === 0) return;
    const key = [...projectIds].sort().join('|');
    const isFresh = revisionsLoaded?.key === key && Date.now() - revisionsLoaded.at < REVISIONS_FRESH_MS;
    if (!force && (revisionsUnderWay === key || isFresh)) return;
    revisionsGeneration += 1;
    const generation = revisionsGeneration;
    const isLatest = () => generation === revisionsGeneration && isWanted();
    revisionsUnderWay = key;
    change({ loadFailed: undefined });
    try {
      const submitted = await fetchSubmittedRevisions(userId);
      if (!isLatest()) return;
      change({ submittedRevisions: submitted.filter(({ project_id }) => projectIds.includes(project_id)) });
      revisionsLoaded = { key, at: Date.now() };
    } catch (error) {
      if (isSessionEnd(error)) return handleError(error);
      if (!isLatest()) return;
      const reference = () => errorText(error).split('\n').at(-1);
      const isNetwork = error instanceof TypeError;
      change({ loadFailed: isNetwork ? t('revisionsNeedConnection') : `${t('revisionRetry')}\n${reference()}` });
    } finally {
      if (revisionsUnderWay === key) revisionsUnderWay = undefined;
    }
  }

  async function refreshDefinitions(db: StoreHandle, pack: ReferencePack): Promise<void> {
    await refreshAuthorizedProjectDefinitions(userId, db, pack).catch((error: unknown) => handleError(error));
  }

  /** Runs until the returned function is called. */
  function focus(): () => void {
    let focused = true;
    active = true;
    void load(() => focused);
    return () => {
      focused = false;
      stopRequests();
    };
  }

  async function load(isFocused: Check): Promise<void> {
    const isWanted = () => isFocused() && isCurrent();
    try {
      const db = await openInterviewerDb(userId);
      if (!isFocused() || !(await showWhatIsHere(db, isFocused, isWanted))) return;
      await bringUpToDate(db, isFocused, isWanted).catch(async (error: unknown) => {
        if (isFocused()) await handleLoadFailure(db, isWanted, error);
      });
    } catch (error) {
      if (isFocused()) await handleError(error, isFocused);
    } finally {
      // A load that has begun since takes the notice away when it ends.
      if (isFocused() || !active) change({ firstDownload: false });
    }
  }

  /** False when the user has left meanwhile. */
  async function showWhatIsHere(db: StoreHandle, isFocused: Check, isWanted: Check): Promise<boolean> {
    change({ db });
    await readChoice(db);
    if (!isFocused()) return false;
    const cached = await reloadLocalLists(db, isWanted);
    if (!isFocused()) return false;
    applyReference(cached);
    // After a sign-in the projects can come before this screen does; without cases it would look as if there were none.
    const lacksCases = forced === 'wanted' && state.cases.length === 0;
    change({ loaded: true, firstDownload: state.firstDownload || !cached || lacksCases });
    whenIdle(() => void preloadLastFormLocale(db, cached).catch(ignore));
    void loadSubmittedRevisions(projectIdsOf(cached), isWanted);
    if (cached && projectChoice && !projectIdsOf(cached).includes(projectChoice)) void storeChoice(db, undefined);
    selectFrom(cached);
    return true;
  }

  async function bringUpToDate(db: StoreHandle, isFocused: Check, isWanted: Check): Promise<void> {
    const force = forced === 'wanted';
    if (force) forced = 'done';
    if (force || state.firstDownload) owesCases = true;
    const pack = await refreshReferenceData(userId, db, { force, join: true });
    if (isFocused()) {
      applyReference(pack);
      await refreshDefinitions(db, pack);
    }
    if (!isWanted()) return;
    selectFrom(pack, state.selectedProjectId);
    void loadSubmittedRevisions(projectIdsOf(pack), isWanted);
    if (owesCases) {
      try {
        await refreshCases(userId, db, pack, { join: true });
      } catch (error) {
        if (isFocused()) await handleLoadFailure(db, isWanted, error, pack);
        return;
      }
      owesCases = false;
    }
    await reloadLocalLists(db, isWanted);
  }

  /** The app is in front of its user again. */
  async function returned(): Promise<void> {
    const { db } = state;
    if (!db || !isCurrent()) return;
    try {
      const pack = await refreshReferenceData(userId, db, { force: true, join: true });
      if (!isCurrent()) return;
      applyReference(pack);
      await refreshDefinitions(db, pack);
      if (!isCurrent()) return;
      void loadSubmittedRevisions(projectIdsOf(pack), isCurrent);
      await reloadLocalLists(db, isCurrent);
    } catch (error) {
      await handleLoadFailure(db, isCurrent, error);
    }
  }

  /** What the phone has stored was changed from elsewhere. */
  async function dataChanged(): Promise<void> {
    const { db } = state;
    if (!db || !isCurrent()) return;
    try {
      const cached = await reloadLocalLists(db, isCurrent);
      if (!isCurrent()) return;
      applyReference(cached);
      void loadSubmittedRevisions(projectIdsOf(cached), isCurrent, true);
    } catch (error) {
      await handleError(error);
    }
  }

  async function refresh(): Promise<void> {
    const { db } = state;
    if (!db || !host.account()) return;
    const generation = online.onlineRequestGenerationRef.current;
    change({ busy: true, refreshing: true });
    let pack: ReferencePack | undefined;
    try {
      pack = await refreshReferenceData(userId, db, { force: true });
      if (!isCurrent()) return;
      applyReference(pack);
      await refreshDefinitions(db, pack);
      if (!isCurrent()) return;
      await refreshCases(userId, db);
      await reloadLocalLists(db, isCurrent, true);
      await loadSubmittedRevisions(projectIdsOf(pack), isCurrent, true);
      const projectId = state.selectedProjectId;
      if (projectId && isCurrent()) {
        const page = await fetchCasePage(userId, projectId, { limit: ONLINE_PAGE_SIZE });
        if (isCurrent() && generation === online.onlineRequestGenerationRef.current) {
          online.setOnlineCases(onlineCasesOf(page));
          online.setOnlineCursor(page.next_cursor);
        }
      }
      if (isCurrent()) host.show({ kind: 'success', text: t('refreshed') });
    } catch (error) {
      await handleLoadFailure(db, isCurrent, error, pack);
      // Who asked for it would take the list for refreshed: no notice on the screen tells of a server that is down.
      const isUntold = isOutOfReach(error) && !(error instanceof TypeError) && state.referenceData !== undefined;
      if (isUntold && isCurrent()) showError(error);
    } finally {
      change({ busy: false, refreshing: false });
    }
  }

  return {
    userId,
    state: () => state,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    change,
    /** The project chosen now, for whoever waits for an answer about one. */
    selectedProjectRef: {
      get current() {
        return state.selectedProjectId;
      },
    },
    onlineGeneration: () => online.onlineRequestGenerationRef.current,
    isCurrent,
    handleError,
    resetScreen,
    applyReference,
    reloadLocalLists,
    loadSubmittedRevisions,
    /** The next load fetches everything anew, if it is the first that is asked to. */
    wantRefresh(): void {
      if (forced === 'no') forced = 'wanted';
    },
    focus,
    returned,
    dataChanged,
    refresh,
    pickProject,
  };
}
