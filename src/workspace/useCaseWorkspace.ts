// The state of an open case: its record, the category being read, and the ways in which work on it ends.
import { useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { activateBrowserDraft, clearCaseBrowserDraft, draftContext, readPendingNote } from '../coding/browserDraft';
import type { WorkspaceIdentity, WorkspaceRecord } from '../coding/contracts/workspace';
import { clearScroll } from '../coding/scrollMemory';
import type { CaseApi } from '../coding/workspaceApi';
import { errorText } from '../kit/errorText';
import { useToast } from '../kit/toasts';
import { useInFront } from '../lib/useInFront';
import { type IsCurrent, useLatest } from '../lib/useLatest';
import { useLoad } from '../lib/useLoad';
import { useStableCallback } from '../lib/useStableCallback';
import { browserSessionStore } from '../platform/pageStorage';
import {
  type CaseMemory,
  type EntriesOwner,
  forgetEntries,
  memoryLeftOf,
  memoryOfCase,
  type QualityPanel,
} from '../store/drafts/caseEntries';
import { ALLOCATION_LOST, isAllocationLost } from './allocationLost';
import { resolveSection } from './queueParams';
import { useSmartvaLifecycle } from './smartva/useSmartvaLifecycle';
import { outcomeOf } from './stepRequests';
import { useOutcomeToast } from './useOutcomeToast';

export interface CaseWorkspaceInput {
  identity: WorkspaceIdentity;
  /** Another object loads the case anew. */
  api: CaseApi;
  onExit: () => void;
  /** The work on the case is finished; `onExit` serves when this is absent. */
  onDone?: (() => void) | undefined;
  /** The category to open first; later changes are not read. */
  section?: string | undefined;
  onSectionChange?: ((code: string) => void) | undefined;
  /** A change reloads the case in place. */
  refreshKey?: unknown;
  /** Called when the case is on screen for work; what it returns, when it no longer is. */
  onWork?: (() => () => void) | undefined;
  /** Whose unsaved entries these are. A host whose cases name no version of the interview gives one here. */
  owner: EntriesOwner & { version?: string | null };
}

export type CaseWorkspace = ReturnType<typeof useCaseWorkspace>;

/** The wanted category if the case has it, else its default one, else its first. */
function categoryToOpen({ categories, default_category }: WorkspaceRecord, wanted: string | undefined): string {
  const withCode = (code: string | undefined) => categories.find((category) => category.code === code);
  return (withCode(wanted) ?? withCode(default_category) ?? categories[0])?.code ?? '';
}

/** For one case in one mode: the caller is keyed by its identity. */
export function useCaseWorkspace(input: CaseWorkspaceInput) {
  const { identity, api, onExit, onDone = onExit, onSectionChange, refreshKey, onWork, owner } = input;
  const { vaSid, mode } = identity;
  const toast = useToast();
  const announce = useOutcomeToast();
  const inFront = useInFront();
  const [section] = useState(input.section);
  const [selectedCode, setSelectedCode] = useState('');
  const [memory, setMemory] = useState<CaseMemory>();
  const [notePending, setNotePending] = useState(false);
  const [lost, setLost] = useState(false);
  const [saveMessage, setSaveMessage] = useState('');
  const lossMessage = mode === 'view' ? 'You no longer have access to this case.' : ALLOCATION_LOST;

  // Saves, and the loss of the case, count for as long as the case stays on screen with the same API.
  const visit = useLatest();
  // biome-ignore lint/correctness/useExhaustiveDependencies: these only end the visit
  useEffect(() => visit.cancel, [visit, api, inFront]);
  useEffect(() => () => clearScroll(browserSessionStore(), mode, vaSid), [mode, vaSid]);

  /** Runs a request; a 403 for one that still counts ends the work on the case. */
  async function watched<Reply>(isCurrent: IsCurrent, request: () => Promise<Reply>): Promise<Reply> {
    const isVisiting = visit.watch();
    try {
      return await request();
    } catch (error) {
      if (isCurrent() && isVisiting() && isAllocationLost(error)) loseCase();
      throw error;
    }
  }

  const record = useLoad(
    lost ? null : [api],
    async (isCurrent) => {
      setSaveMessage('');
      const hadEnded = outcomeOf(memoryLeftOf({ ...owner, vaSid })) !== undefined;
      const loaded = await watched(isCurrent, () => api.getWorkspace(vaSid, mode));
      if (isCurrent()) {
        const context = draftContext(loaded, identity);
        activateBrowserDraft(context);
        // A reader has no draft, and reading for one would discard that of the case which the user is coding.
        if (mode !== 'view') {
          const { payload_version_id, doris_draft_context } = loaded.case;
          const version = JSON.stringify([payload_version_id, owner.version]);
          setNotePending(readPendingNote(context) !== undefined);
          const opened = memoryOfCase({
            ...owner,
            vaSid,
            version,
            context: doris_draft_context,
            step: loaded.step,
          });
          if (hadEnded) {
            // The server gives the case out again, so whatever was told about its end no longer counts.
            delete opened.requests.outcome;
            delete opened.requests.unanswered;
          }
          setMemory(opened);
        }
        setSelectedCode((last) => categoryToOpen(loaded, last || resolveSection(loaded.categories, section)));
      }
      return loaded;
    },
    { version: refreshKey, dropInBackground: true, errorText },
  );
  const workspace = record.data;
  const isAtWork = workspace !== undefined && mode !== 'view';
  // At once: what comes just after the case must not close it.
  useLayoutEffect(() => (isAtWork ? onWork?.() : undefined), [isAtWork, onWork]);

  const category = useLoad(
    workspace && selectedCode ? [api, selectedCode] : null,
    async (isCurrent) => {
      const loaded = await watched(isCurrent, () => api.getCategory(vaSid, selectedCode, mode));
      // The last save was taken while the case was on its way here.
      if (isCurrent() && ['saved', 'reported'].includes(outcomeOf(memory) ?? '')) loseCase();
      return loaded;
    },
    { version: workspace, errorText },
  );

  useSmartvaLifecycle({
    api,
    identity,
    status: workspace?.smartva_status,
    canRun: workspace?.smartva_can_run,
    active: workspace !== undefined,
    version: workspace,
    onChanged: record.reload,
  });

  function endWork() {
    visit.cancel();
    forgetEntries({ userId: owner.userId, role: owner.role, vaSid });
    if (workspace) clearCaseBrowserDraft(draftContext(workspace, identity));
    clearScroll(browserSessionStore(), mode, vaSid);
  }

  const loseCase = useStableCallback((): void => {
    if (lost) return;
    const left = memory ?? memoryLeftOf({ ...owner, vaSid });
    endWork();
    setLost(true);
    // The screen is gone before anyone can read it there.
    function tell() {
      // A save that ended while the user looked elsewhere is no loss.
      const outcome = outcomeOf(left);
      if (outcome) announce(outcome);
      else toast.show({ kind: 'error', text: lossMessage });
    }
    // The server may refuse the case before its answer to the last save has come.
    const sent = left?.requests.sent;
    if (sent) void sent.reply.then(tell, tell);
    else tell();
    onExit();
  });

  const finish = useStableCallback(() => {
    endWork();
    onDone();
  });

  const afterSave = useStableCallback(async (message?: string) => {
    const isVisiting = visit.watch();
    await record.reload();
    if (message && isVisiting()) setSaveMessage(message);
  });

  async function saveQuality(panel: QualityPanel, reply = memory?.requests[panel]): Promise<void> {
    const isVisiting = visit.watch();
    setSaveMessage('');
    if (memory && reply) memory.requests[panel] = reply;
    try {
      await watched(isVisiting, async () => reply);
      const sent = memory?.sentAnswers[panel];
      if (sent) sent.taken = true;
      if (isVisiting()) await record.reload();
    } catch (error) {
      if (isVisiting()) setSaveMessage(errorText(error));
    }
    // A panel that was opened again during the reload may have sent another by now.
    if (isVisiting() && memory?.requests[panel] === reply) delete memory?.requests[panel];
  }

  function retry() {
    void (record.error ? record : category).reload();
  }

  function selectCategory(code: string) {
    // Choosing the open category again retries it without wiping what was entered there.
    if (record.error || code === selectedCode) retry();
    setSelectedCode(code);
    setSaveMessage('');
    onSectionChange?.(code);
  }

  return {
    workspace,
    category: category.data,
    categoryLoading: category.loading && !category.data,
    selectedCode,
    memory,
    /** The browser tab keeps a note that isn't saved, also across a reload of the page. */
    notePending,
    lossMessage: lost && !outcomeOf(memory) ? lossMessage : undefined,
    /** Why the case, or its category, could not be loaded. */
    failure: (record.error ?? category.error)?.text,
    retry,
    recordLoading: useMemo(
      () => ({ failed: record.error !== undefined, loading: record.loading, retry: () => void record.reload() }),
      [record.error, record.loading, record.reload],
    ),
    saveMessage,
    selectCategory,
    watched,
    loseCase,
    finish,
    afterSave,
    saveNarrative: (body?: object) => saveQuality('narrative', body && api.saveNarrativeQuality(vaSid, body, mode)),
    saveSocialAutopsy: (body?: object) =>
      saveQuality('socialAutopsy', body && api.saveSocialAutopsy(vaSid, body, mode)),
  };
}
