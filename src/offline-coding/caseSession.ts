// One local case on one screen: its opening, its editing lease and its engines. While the lease is held no upload can
// take the draft, so every way out goes through `close`.
import type { CaseApi, WorkspaceTransport } from '../coding/workspaceApi';
import { offlineEngine } from '../engines/appEngines';
import { createGuidanceRequester, type OfflineDorisEditor } from '../engines/icd11/offlineDorisEditor';
import { ensureLocalSmartVa } from '../engines/smartva/localRun';
import { getLocalSmartVa } from '../engines/smartva/resultStore';
import { errorText } from '../kit/errorText';
import { t } from '../language/i18n';
import { createStore } from '../lib/createStore';
import { createLatest, type IsCurrent } from '../lib/useLatest';
import type { AccountRecord } from '../model/account';
import { canUseOfflineCoding } from '../server/variant';
import { acquireLocalCodingEditor } from '../store/drafts/localCodingLeases';
import { holdDraftOpen } from '../store/drafts/openDrafts';
import { assertAllowed, assertConsentNotRefused, caseMissing, caseRow, type LocalCase } from './caseAccess';
import { createCaseEditor } from './caseEditor';
import { type ChangeState, CLOSED } from './caseState';
import { NOT_AVAILABLE } from './caseTexts';
import { createCodDraftStore, type LocalCodDraftStore } from './codDraft';
import { localWorkspaceApi } from './localWorkspaceApi';
import { type OpenedOfflineCase, readOfflineCase } from './openedCase';
import { createSmartVaActions } from './smartVaActions';

export type CaseSession = ReturnType<typeof createCaseSession>;

/** Made anew with each opening. */
interface Tools {
  editor: OfflineDorisEditor;
  draftStore: LocalCodDraftStore;
  request: WorkspaceTransport;
}

/** `account` gives the record as the screen has it now. */
export function createCaseSession(local: LocalCase, account: () => AccountRecord) {
  const store = createStore(CLOSED);
  const change: ChangeState = (changes) => store.set({ ...store.get(), ...changes });
  const smartva = createSmartVaActions(local, store.get, change, account);
  const openings = createLatest();
  const allowed = () => assertAllowed(local);
  /** Set while the case is open. */
  let release: (() => void) | undefined;
  let tools: Tools | undefined;
  let triedSmartVa = false;

  function toolsOfOpenCase(): Tools {
    if (!tools) throw caseMissing();
    return tools;
  }

  function close(): void {
    openings.cancel();
    release?.();
    release = undefined;
    change({ opened: undefined, doris: 'idle' });
  }

  function fail(error: string): void {
    close();
    change({ error });
  }

  /** It takes the lease itself, so it has to end before the opening asks for it. */
  async function runSmartVaOnce(): Promise<void> {
    if (triedSmartVa) return;
    const outcome = await ensureLocalSmartVa(local);
    triedSmartVa = !(outcome.status === 'skipped' && outcome.reason === 'busy');
    if (outcome.status === 'failed') change({ smartvaMessage: t('localSmartVaFailed') });
  }

  /** After a failed restart the engine stays down until it is asked to start, which costs nothing while it runs. */
  async function wakeEngine(): Promise<void> {
    const start = await offlineEngine().init();
    if (!start.ok && start.error === 'init_blocked' && store.get().doris === 'ready') change({ doris: 'blocked' });
  }

  function createTools(opened: OpenedOfflineCase): Tools {
    const editor = createCaseEditor(local, opened);
    const request = createGuidanceRequester(editor, local.draftId, async () => {
      if (!store.get().opened) throw caseMissing();
      await allowed();
      await wakeEngine();
    });
    return { editor, request, draftStore: createCodDraftStore(local, opened) };
  }

  async function open(isCurrent: IsCurrent): Promise<void> {
    const projectId = (await caseRow(local))?.project_id;
    if (!isCurrent()) return;
    if (!projectId || !canUseOfflineCoding(account(), projectId)) {
      return fail(NOT_AVAILABLE);
    }
    await assertConsentNotRefused(local);
    await runSmartVaOnce();
    if (!isCurrent()) return;
    const releaseLease = acquireLocalCodingEditor(local.userId, local.draftId);
    if (!releaseLease) return change({ beingSent: true });
    const releaseDraft = holdDraftOpen(local.draftId);
    release = () => {
      releaseLease();
      releaseDraft();
    };

    const opened = await readOfflineCase(local, projectId);
    const smartvaRow = await getLocalSmartVa(local.db, local.draftId);
    if (!isCurrent()) return;
    tools = createTools(opened);
    change({ opened, smartvaRow, smartvaHash: opened.answersHash });
    void smartva.probeSmartVa();
  }

  /** Also the way to try again. Never rejects. */
  async function openOfflineCase(): Promise<void> {
    if (release) return;
    const isCurrent = openings.start();
    change({ error: '', beingSent: false });
    try {
      await open(isCurrent);
    } catch (error) {
      const isRefused = error instanceof Error && error.message === 'consent_refused';
      if (isCurrent()) fail(isRefused ? NOT_AVAILABLE : errorText(error));
    }
  }

  /** Once per opening; `retry` overrides the engine's refusal to start by itself. Never rejects. */
  async function startEngine(retry = false): Promise<void> {
    const { opened, doris } = store.get();
    if (!opened || doris !== (retry ? 'blocked' : 'idle')) return;
    const isCurrent = openings.watch();
    change({ doris: 'starting' });
    try {
      await allowed();
      const start = await (retry ? offlineEngine().retry() : offlineEngine().init());
      if (!isCurrent()) return;
      if (start.ok || start.error === 'init_blocked') change({ doris: start.ok ? 'ready' : 'blocked' });
      else fail(`${t('dorisDemoEngineFailed')}\n${errorText(new Error(start.error))}`);
    } catch (error) {
      if (isCurrent()) fail(errorText(error));
    }
  }

  const editor = () => toolsOfOpenCase().editor;
  const api = localWorkspaceApi(local, { state: store.get, account, editor, wakeEngine });
  let saved = false;

  return {
    ...smartva,
    local,
    store,
    api: {
      ...api,
      async saveInitial(...values) {
        // A save that ended while the app was in the background has left the case open.
        saved = false;
        const reply = await api.saveInitial(...values);
        saved = true;
        return reply;
      },
    } satisfies CaseApi,
    /** The panel calls `onSaved` after a refusal too; only this tells the two apart. */
    isSaved: () => saved,
    assertAllowed: allowed,
    openOfflineCase,
    startEngine,
    close,
    /** A lock closes the store, so it waits for this. */
    draftWritten: async () => tools?.draftStore.written(),
    revise: () => change({ revising: true }),
    /** What `DorisPanel` needs besides the API. */
    panelTools() {
      const { draftStore, request } = toolsOfOpenCase();
      return { draftStore, request };
    },
  };
}
