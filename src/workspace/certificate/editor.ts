/** The DORIS editor's work on one step of one case: editing, processing, choosing the cause, saving, and its drafts. */

import {
  browserDraftGeneration,
  type CodDraft,
  clearCaseBrowserDraft,
  clearCodDraft,
  draftContext,
  readCodDraft,
  saveCodDraft,
} from '../../coding/browserDraft';
import type { DorisProcessReply } from '../../coding/contracts/doris';
import type { WorkspaceIdentity, WorkspaceRecord } from '../../coding/contracts/workspace';
import type { DorisCertificate, DorisCondition, SelectedCause } from '../../coding/icd11/certificate';
import { applyVisibilityAtAnyAge } from '../../coding/icd11/certificateRules';
import type { CaseApi, WorkspaceTransport } from '../../coding/workspaceApi';
import { canonicalJson } from '../../engines/icd11/canonicalJson';
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { createStore } from '../../lib/createStore';
import type { CaseMemory, Ending, SentStep } from '../../store/drafts/caseEntries';
import { isAllocationLost } from '../allocationLost';
import { appendCondition, changeLine, type LinePlace } from '../certificate-form/certificateEdits';
import { outcomeOf, saveStep1, saveTypedNote, sendLastWord, unsavedQuality } from '../stepRequests';
import type { Outcome } from '../useOutcomeToast';
import {
  certificateToSend,
  type EditorState,
  type EditorWork,
  hasAdministrativeData,
  IDLE,
  initialWork,
  isLocked,
  isMaskedFinal,
  processingObstacle,
  resetCertificate,
  savedRemark,
} from './editorState';
import { ageQuestionOf, freshProcessingOf, isRefusal, makeSaveError, needsReload } from './saveErrors';

/** A host's own persistent draft, in place of the browser's. */
export interface CodDraftStore {
  read(step: string): CodDraft | null | undefined;
  save(draft: CodDraft): void;
  clear(): void;
}

export interface DorisPanelProps {
  workspace: WorkspaceRecord;
  identity: WorkspaceIdentity;
  /** `api` and `request` are compared by identity: a new one starts the editor afresh. */
  api: CaseApi;
  /** For the picker's guidance requests. */
  request: WorkspaceTransport;
  /** Reloads the workspace: after Step 1 is saved, but also after a refused save. */
  onSaved: () => void | Promise<void>;
  /** The work on the case has ended here; the host leaves it. */
  onDone: () => void;
  /** Nothing can be saved, and a reset restores the example's causes. */
  demo?: boolean | undefined;
  /** Coding has one step only. */
  direct?: boolean | undefined;
  /** Coding on the phone without the server: Step 1 takes a remark, and there is no not-codeable report. */
  offline?: boolean | undefined;
  draftStore?: CodDraftStore | undefined;
}

export type Editor = ReturnType<typeof createEditor>;

/** Work that was left for another category or app; once Step 1 is saved it only waits for the next step to load. */
interface MemoryDraft {
  /** The step that it was done for. */
  key: string;
  work: EditorWork;
  saved: boolean;
}

const DRAFT = 'certificate';
const CHANGED = 'Certificate changed. Process it again before saving.';

const stepKey = ({ identity, workspace }: DorisPanelProps) =>
  [
    identity.vaSid,
    identity.mode,
    workspace.step,
    workspace.case.project_mode,
    workspace.case.doris_draft_context ?? '',
  ].join(':');

const processingFields = (processing: DorisProcessReply) => ({
  doris_certificate: processing.certificate,
  doris_result: processing.doris,
  codedit_result: processing.codedit,
  doris_process_token: processing.process_token,
  doris_result_digest: processing.result_digest,
  doris_client_revision: processing.client_revision,
});

let editors = 0;

export function createEditor(
  initialProps: DorisPanelProps,
  announce: (outcome: Outcome) => void,
  /** Outlives the editor. */
  memory: CaseMemory,
) {
  /** Always the panel's latest; what `owns` compares never changes. */
  let props = initialProps;
  const { api, request, identity } = props;
  const { entries } = memory;
  const { vaSid, mode } = identity;
  const { step } = props.workspace;
  const key = stepKey(props);
  const masked = isMaskedFinal(props.workspace);
  const entryErrors = new Map<string, string>();
  let generation = browserDraftGeneration();
  let active = false;
  let requestCount = 0;

  const context = () => draftContext(props.workspace, identity);

  /**
   * The final step goes on with what was changed in Step 1 after the server had taken it and the reply was lost. Where
   * Step 1 was saved on another device, what was left here is older.
   */
  function takeOver(earlier: MemoryDraft | undefined): MemoryDraft | undefined {
    if (!earlier || earlier.saved || step !== 'final' || masked) return undefined;
    const { certificate, adminSeen, revision, processing } = earlier.work;
    const taken = canonicalJson(props.workspace.doris?.initial_certificate);
    // A change drops the processing, and the server keeps the certificate as it was processed.
    if (taken !== memory.requests.certificate || taken === canonicalJson(processing?.certificate)) return undefined;
    const work = initialWork(props.workspace, mode, undefined, false);
    return { key, saved: false, work: { ...work, certificate, adminSeen, revision: revision + 1, notice: CHANGED } };
  }

  function initialState(): EditorState {
    const held = entries.get(DRAFT) as MemoryDraft | undefined;
    const kept = held?.key === key ? held : takeOver(held);
    if (kept) {
      entries.set(DRAFT, kept);
      const { work, saved } = kept;
      return { ...work, ...IDLE, saved, restored: !saved, resets: 0 };
    }
    entries.delete(DRAFT);
    delete memory.requests.certificate;
    const draft = props.draftStore ? props.draftStore.read(step) : readCodDraft(context(), step);
    // Reading throws away another case's draft, which starts a new generation.
    generation = browserDraftGeneration();
    const own = draft?.step === step ? draft : undefined;
    return { ...initialWork(props.workspace, mode, own, !props.draftStore), ...IDLE, resets: 0 };
  }

  const store = createStore(initialState());

  function keep({
    certificate,
    adminSeen,
    remark,
    revision,
    processing,
    selectedCause,
    notice,
    reconfirm,
    causesOnly,
    saved,
  }: EditorState) {
    const work = { certificate, adminSeen, remark, revision, processing, selectedCause, notice, reconfirm, causesOnly };
    entries.set(DRAFT, { key, work, saved } satisfies MemoryDraft);
  }

  function writeDrafts(state: EditorState) {
    const { certificate, remark, revision, processing, selectedCause } = state;
    if (revision === 0 && !selectedCause && remark === savedRemark(props.workspace, mode)) {
      // A remark or cause that was taken back must not return from a draft.
      discardDrafts(clearCodDraft);
      // A coder may look through the answers again before choosing the cause.
      if (processing) keep(state);
      return;
    }
    const draft = { step, certificate, selectedCause, remark };
    saveCodDraft(context(), draft);
    props.draftStore?.save(draft);
    keep(state);
  }

  /** After Step 1 the browser keeps the case's pending note. */
  function discardDrafts(clearBrowser = clearCaseBrowserDraft) {
    entries.delete(DRAFT);
    clearBrowser(context());
    props.draftStore?.clear();
    // This editor's own doing, and no reason to start it afresh.
    generation = browserDraftGeneration();
  }

  function update(changes: Partial<EditorState>) {
    if (!active) return;
    const state = { ...store.get(), ...changes };
    store.set(state);
    if (!state.busy && !state.saved) writeDrafts(state);
  }

  /** Makes every earlier reply stale. What it returns tells whether this request's reply still counts. */
  function begin(): () => boolean {
    const own = ++requestCount;
    const { revision } = store.get();
    return () =>
      active && own === requestCount && store.get().revision === revision && browserDraftGeneration() === generation;
  }

  const NO_ERROR = { error: '', reportFailed: false };
  /** Whatever was being processed or confirmed no longer counts. */
  const SUPERSEDED = { ...NO_ERROR, busy: null, choosing: false, saved: false };

  function deactivate() {
    requestCount += 1;
    active = false;
  }

  function hide() {
    deactivate();
    store.set({ ...store.get(), ...IDLE, certificate: {}, processing: null, selectedCause: null, cleared: true });
  }

  function clearAllocation() {
    if (!active || browserDraftGeneration() !== generation) return;
    discardDrafts();
    hide();
    announce(outcomeOf(memory) ?? 'lost');
    props.onDone();
  }

  function replaceCertificate(certificate: DorisCertificate, changes: Partial<EditorState>) {
    const { revision, adminSeen } = store.get();
    update({
      ...SUPERSEDED,
      certificate,
      adminSeen: adminSeen || hasAdministrativeData(certificate),
      revision: revision + 1,
      processing: null,
      selectedCause: null,
      reconfirm: false,
      ...changes,
    });
  }

  function edit(change: (certificate: DorisCertificate) => DorisCertificate) {
    const state = store.get();
    if (isLocked(state)) return;
    replaceCertificate(applyVisibilityAtAnyAge(change(state.certificate)), {
      notice: CHANGED,
    });
  }

  function reset() {
    if (store.get().busy) return;
    begin();
    for (const name of entries.keys()) if (name.startsWith('interval ')) entries.delete(name);
    entryErrors.clear();
    replaceCertificate(resetCertificate(props.workspace.doris, props.demo === true), {
      restored: false,
      causesOnly: false,
      search: null,
      resets: store.get().resets + 1,
      notice: props.demo
        ? t('dorisDemoResetNotice')
        : 'DORIS reset to the interview data. Remarks, notes and SmartVA results are retained.',
    });
  }

  async function process() {
    const { busy, certificate, revision } = store.get();
    if (busy) return;
    const isCurrent = begin();
    const obstacle = [...entryErrors.values()].join(' ') || processingObstacle(certificate);
    if (obstacle) return update({ ...SUPERSEDED, error: obstacle });
    update({ ...SUPERSEDED, busy: 'process', notice: 'Processing with DORIS and CoDEdit…' });
    try {
      const role = mode === 'reviewing' ? 'reviewer' : 'coder';
      const processing = await api.processDoris(vaSid, role, revision, certificateToSend(certificate));
      const notice = 'Review both results, then independently confirm the final underlying cause.';
      if (isCurrent()) update({ processing, selectedCause: null, busy: null, notice });
    } catch (error) {
      if (!isCurrent()) return;
      if (isAllocationLost(error)) clearAllocation();
      else update({ busy: null, notice: '', error: makeSaveError(error) });
    }
  }

  function setCause(selectedCause: SelectedCause | null) {
    if (isLocked(store.get())) return;
    begin();
    const notice = selectedCause ? 'Final underlying cause selected independently from the DORIS result.' : '';
    update({ ...SUPERSEDED, selectedCause, notice });
  }

  /** Takes the first of these codes that WHO confirms; they run from the most exact to the least. */
  async function chooseCode(codes: readonly string[]) {
    if (isLocked(store.get())) return;
    const isCurrent = begin();
    update({ ...SUPERSEDED, choosing: true });
    for (const candidate of codes) {
      try {
        const { item: found } = await api.getDorisCodeInfo(vaSid, candidate);
        if (!isCurrent()) return;
        const { item } = await api.checkDorisSelection(vaSid, found.code, found.uri);
        if (isCurrent()) setCause({ code: item.code, title: item.title, uri: item.uri });
        return;
      } catch (error) {
        if (!isCurrent()) return;
        if (isAllocationLost(error)) return clearAllocation();
        // A bad connection must not settle for a less exact cause.
        if (!isRefusal(error)) return update({ choosing: false, error: errorText(error) });
      }
    }
    update({ choosing: false, error: 'WHO ICD-11 did not confirm that code. Search for the cause instead.' });
  }

  async function saveFailed(error: unknown, isCurrent: () => boolean) {
    if (isAllocationLost(error)) return clearAllocation();
    const ageQuestion = ageQuestionOf(error, store.get().selectedCause?.code ?? '');
    if (ageQuestion) return update({ busy: null, ageQuestion });
    const processing = masked ? undefined : freshProcessingOf(error);
    if (processing) {
      return update({
        certificate: processing.certificate as DorisCertificate,
        revision: processing.client_revision,
        processing,
        selectedCause: null,
        reconfirm: true,
        busy: null,
        notice: '',
        error: 'The certificate changed on the server. Review the fresh results and confirm the final cause again.',
      });
    }
    const text = makeSaveError(error);
    if (needsReload(error)) await reloadQuietly();
    if (isCurrent()) update({ busy: null, error: text });
  }

  async function reloadQuietly() {
    try {
      await props.onSaved();
    } catch {
      // The host shows its own failures.
    }
  }

  async function save(ageConfirmed = false) {
    const { busy, processing, revision, selectedCause: cause, remark } = store.get();
    if (busy) return;
    // What can't be stored stands on the form, but not in the certificate.
    const unread = [...entryErrors.values()].join(' ');
    const unsaved = step === 'initial' && !props.offline ? '' : unsavedQuality(memory, props.workspace);
    if (unread || unsaved || !cause || (!masked && processing?.client_revision !== revision)) {
      begin();
      const error =
        unread || unsaved || 'Process the current certificate and confirm the final underlying cause before saving.';
      return update({ ...SUPERSEDED, ageQuestion: null, error });
    }
    const finalFields = { remark, ...(cause.causingConditionUnknown && { causing_condition_unknown: true }) };
    const evidence = {
      ...(ageConfirmed && { age_restriction_confirmed: true }),
      ...(processing && processingFields(processing)),
    };
    if (step === 'initial') {
      const body = { antecedent_cod: cause.code, ...(props.offline && finalFields), ...evidence };
      memory.requests.certificate = canonicalJson(processing?.certificate);
      return send(sendStep1(body));
    }
    const body = { conclusive_cod: cause.code, ...finalFields, ...evidence };
    return sendLast('saved', body, () => api.saveFinal(vaSid, body, mode));
  }

  async function sendStep1(body: object) {
    // Offline, Step 1 is the only step.
    if (props.offline) await saveTypedNote(memory, { api, ...identity });
    await saveStep1({ api, ...identity }, body);
  }

  function send(reply: Promise<unknown>, outcome?: Ending): Promise<void> {
    const sent = { step, reply, outcome };
    // Offline the case can be opened again at once.
    if (!props.offline) memory.requests.sent = sent;
    return awaitReply(sent);
  }

  function sendLast(outcome: Ending, body: object, request: () => Promise<unknown>) {
    const last = { outcome, body, api, ...identity, assessments: props.workspace.assessments };
    return send(sendLastWord(memory, last, request), outcome);
  }

  async function awaitReply({ reply, outcome }: SentStep) {
    const isCurrent = begin();
    const isReport = outcome === 'reported';
    update({ ...SUPERSEDED, ageQuestion: null, busy: isReport ? 'report' : 'save' });
    try {
      await reply.finally(() => isCurrent() && delete memory.requests.sent);
      if (!isCurrent()) return;
      if (outcome) return finish(outcome);
      discardDrafts(clearCodDraft);
      update({ saved: true, notice: '' });
      keep(store.get());
      await props.onSaved();
      // Usually the final step has replaced this editor by now; not if the reload failed.
      if (isCurrent()) update({ busy: null });
    } catch (error) {
      if (!isCurrent()) return;
      if (isReport && !isAllocationLost(error)) update({ busy: null, error: makeSaveError(error), reportFailed: true });
      else await saveFailed(error, isCurrent);
    }
  }

  function finish(outcome: Outcome) {
    discardDrafts();
    update({ saved: true, notice: '' });
    announce(outcome);
    props.onDone();
  }

  async function reportNotCodeable(reason: string, other: string) {
    if (store.get().busy) return;
    const body = { reason, other: reason === 'others' ? other.trim() : '' };
    await sendLast('reported', body, () => api.saveNotCodeable(vaSid, body));
  }

  /** Closing the picker is no change of the work, so it goes past the drafts. */
  const setSearch = (search: EditorState['search']) => store.set({ ...store.get(), search });

  function addCondition(condition: DorisCondition) {
    const target = store.get().search?.target;
    setSearch(null);
    if (target !== undefined && target !== 'final')
      edit((certificate) => changeLine(certificate, target, (line) => appendCondition(line, condition)));
  }

  /** The work of an earlier visit, on which other cases and replies may have followed. */
  function takeUp() {
    // Another case may have taken the browser's only draft meanwhile.
    if (store.get().restored) writeDrafts(store.get());
    const { sent } = memory.requests;
    if (sent?.step === step) void awaitReply(sent);
  }

  function resume() {
    if (!store.get().cleared) return;
    active = true;
    store.set(initialState());
    takeUp();
  }

  editors += 1;
  return {
    id: editors,
    store,
    edit,
    reset,
    process,
    chooseCode,
    save,
    reportNotCodeable,
    clearAllocation,
    hide,
    deactivate,
    requestGeneration: () => requestCount,

    owns: (next: DorisPanelProps, nextMemory: CaseMemory) =>
      nextMemory === memory &&
      next.api === api &&
      next.request === request &&
      stepKey(next) === key &&
      browserDraftGeneration() === generation,
    follow(next: DorisPanelProps) {
      props = next;
    },
    activate() {
      active = !store.get().cleared;
      if (active) takeUp();
    },
    /** Back from the background: the case may have changed meanwhile, so the host reloads it first. */
    async returnToFront(isStillWanted: () => boolean) {
      if (!props.offline) await reloadQuietly();
      if (isStillWanted()) resume();
    },

    setRemark(remark: string) {
      if (!store.get().busy) update({ remark, saved: false });
    },
    clearCause: () => setCause(null),
    cancelAgeQuestion: () => update({ ageQuestion: null }),
    reportEntryError(inputLabel: string, message: string) {
      if (message) entryErrors.set(inputLabel, message);
      else entryErrors.delete(inputLabel);
    },
    openSearch(target: LinePlace | 'final', query: string) {
      if (!isLocked(store.get())) setSearch({ target, query });
    },
    closeSearch: () => setSearch(null),
    applyPicked(choice: SelectedCause) {
      if (store.get().search?.target !== 'final')
        return addCondition({ Text: choice.title, Code: choice.code, LinearizationURI: choice.uri });
      setSearch(null);
      setCause(choice);
    },
    applyUncoded: (text: string) => addCondition({ Text: text }),
  };
}
