// What the interviewer does from the worklist: send, start or resume an interview, delete or reopen one.
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import type { SubmittedDraftSummary } from '../../model/revision';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { discardRegistration } from '../../store/cases/registrations';
import { isUnlocked } from '../../store/db/interviewerDb';
import { getMeta, setMeta } from '../../store/db/meta';
import { deleteUnsentDraft, reopenCompletedDraft, retryHeldDraft } from '../../store/drafts/draftLifecycle';
import {
  checkCollectionGate,
  closedFor,
  gateMessage,
  recordCollectionStart,
} from '../../sync/reference/collectionGate';
import type { InterviewTarget } from '../../sync/reference/interviewTargets';
import { trainingProjectOnPhone } from '../../sync/reference/referenceData';
import { dismissCodingNotices } from '../../sync/upload/codingReceipt';
import { dismissHistoryNotices } from '../../sync/upload/historyNotices';
import { deleteKeptInterview } from '../../sync/upload/interviewUpload';
import { confirmDiscard, confirmDropCoding } from '../confirmDiscard';
import type { Place } from '../fields/sitePicker';
import type { InterviewAction, InterviewItem, NamedDraft } from './interviewList';
import {
  hasCopyForCoding,
  NO_NOTICES,
  type ProjectPlaces,
  projectIdsOf,
  withoutDoubles,
  withServerKept,
} from './worklistState';
import type { WorklistHost, WorklistStore } from './worklistStore';

const RECENT_TARGET = 'recentTarget';

/** Where the last interview of the project was started. */
export async function readRecentTarget(db: StoreHandle, projectId: string): Promise<Place | undefined> {
  const stored = await getMeta<Place>(db, RECENT_TARGET, projectId).catch(() => undefined);
  return typeof stored?.siteId === 'string' ? stored : undefined;
}

export async function writeRecentTarget(
  db: StoreHandle,
  projectId: string,
  { siteId, orgUnitId }: Place,
): Promise<void> {
  await setMeta(db, RECENT_TARGET, { siteId, ...(orgUnitId && { orgUnitId }) }, projectId).catch(() => {});
}

export function createWorklistActions(worklist: WorklistStore, host: WorklistHost) {
  const { userId, state, change, isCurrent, handleError, reloadLocalLists } = worklist;
  let latestGates = 0;
  let latestRecent = 0;
  let latestTraining = 0;

  const fail = (text: string) => host.show({ kind: 'error', text });

  /** A lock closes the store under whatever runs; anything else that fails is said. */
  const reporting =
    <Given extends unknown[]>(work: (...given: Given) => Promise<void>) =>
    (...given: Given) =>
      work(...given).catch((error: unknown) => handleError(error));

  async function send(): Promise<void> {
    const { db } = state();
    if (!db || !host.account()) return;
    const generation = worklist.onlineGeneration();
    const isWanted = () => isCurrent() && generation === worklist.onlineGeneration();
    const whileWanted =
      <Value>(work: (value: Value) => void) =>
      (value: Value) => {
        if (isWanted()) work(value);
      };
    change({ busy: true, ...NO_NOTICES });
    let synced = false;
    try {
      await dismissHistoryNotices(db);
      const { sync, reference } = await host.syncAccount(userId, db, {
        onSuperseded: whileWanted((id) => change({ superseded: withoutDoubles(state().superseded, [id]) })),
        onDraftConflict: whileWanted(() => change({ draftConflict: true })),
        onServerKept: whileWanted((upload) => change({ serverKept: withServerKept(state().serverKept, upload) })),
        onCanCodeNow: whileWanted((id) => change({ canCodeNow: withoutDoubles(state().canCodeNow, [id]) })),
      });
      synced = true;
      if (isWanted()) {
        const { sent, failed, remaining } = sync;
        host.show({ kind: failed ? 'error' : 'success', text: t('syncResult', { sent, failed, remaining }) });
        const { superseded, serverKept, canCodeNow, draftConflict } = state();
        change({
          superseded: withoutDoubles(superseded, sync.supersededUniqueIds),
          serverKept: (sync.serverKeptUploads ?? []).reduce(withServerKept, serverKept),
          canCodeNow: withoutDoubles(canCodeNow, sync.canCodeNowUniqueIds),
          draftConflict: draftConflict || Boolean(sync.draftConflictIds?.length),
        });
        if (reference) worklist.applyReference(reference);
        if (sent > 0) void worklist.loadSubmittedRevisions(projectIdsOf(reference), isCurrent, true);
      }
    } catch (error) {
      await handleError(error);
    }
    await reloadLocalLists(db, isCurrent, synced).catch((error: unknown) => handleError(error));
    change({ busy: false });
    void host.recount();
  }

  async function checkGates({ start, register }: ProjectPlaces): Promise<void> {
    latestGates += 1;
    const turn = latestGates;
    const { db } = state();
    const verdicts = db ? [closedFor(db, start), closedFor(db, register)] : [];
    const [startVerdict, registerVerdict] = await Promise.all(verdicts).catch(() => []);
    if (turn === latestGates) change({ startVerdict, registerVerdict });
  }

  async function loadTrainingProject(): Promise<void> {
    latestTraining += 1;
    const turn = latestTraining;
    const { db } = state();
    const trainingProject = db && (await trainingProjectOnPhone(db, userId).catch(() => undefined));
    if (turn === latestTraining) change({ trainingProject });
  }

  async function loadRecentTarget(): Promise<void> {
    latestRecent += 1;
    const turn = latestRecent;
    change({ recentTarget: undefined });
    const { db, selectedProjectId } = state();
    if (!db || !selectedProjectId) return;
    const recentTarget = await readRecentTarget(db, selectedProjectId);
    if (turn === latestRecent) change({ recentTarget });
  }

  async function startInterview(target: InterviewTarget): Promise<void> {
    const { projectId, siteId, orgUnitId } = target;
    change({ sheet: undefined });
    const { db } = state();
    if (db) {
      const verdict = await checkCollectionGate(db, projectId, siteId, orgUnitId);
      if (!verdict.open) return fail(gateMessage(verdict));
      await recordCollectionStart(db, projectId, siteId, orgUnitId);
      void writeRecentTarget(db, projectId, target);
      // The home stays open under the interview, and the next one starts there.
      change({ recentTarget: target });
    }
    const place = { projectId, siteId, ...(orgUnitId && { orgUnitId }) };
    host.open('/form', { userId, draftId: randomUUID(), ...place });
  }

  function openRevisionScreen({ draft_id, project_id, site_id, va_sid }: SubmittedDraftSummary): void {
    const { db, referenceData } = state();
    const isOpen = db && isUnlocked(userId) && projectIdsOf(referenceData).includes(project_id);
    const ids = { draftId: draft_id, projectId: project_id, siteId: site_id, vaSid: va_sid };
    if (isOpen) host.open('/revision', { userId, ...ids });
    else fail(t('revisionUnavailable'));
  }

  function resume({ id, project_id }: NamedDraft): void {
    host.open('/form', { userId, draftId: id, ...(project_id && { projectId: project_id }) });
  }

  function onAction(action: InterviewAction): void {
    switch (action.type) {
      case 'resume':
        resume(action.draft);
        break;
      case 'reopen':
        change({ pendingReopen: action.draft });
        break;
      case 'case':
        host.open('/case', { userId, projectId: action.projectId, deathId: action.deathId });
        break;
      case 'registration':
        host.open('/case', { userId, clientDeathId: action.clientDeathId });
        break;
      case 'revise':
        openRevisionScreen(action.source);
    }
  }

  async function discardRefusal(clientDeathId: string): Promise<void> {
    const { db } = state();
    if (!db) return;
    await discardRegistration(db, clientDeathId);
    await reloadLocalLists(db, isCurrent);
    void host.recount();
  }

  function askToDelete({ deletable, discardable }: InterviewItem): void {
    if (discardable) confirmDiscard(() => void reporting(discardRefusal)(discardable));
    else change({ pendingDeletion: deletable });
  }

  async function confirmDeleteDraft(): Promise<void> {
    const { db, pendingDeletion: draft } = state();
    change({ pendingDeletion: undefined });
    if (!db || !draft) return;
    const deleted = await deleteUnsentDraft(db, draft.id).catch(() => false);
    if (deleted) host.show({ kind: 'success', text: t('deleteDraftDone') });
    else fail(t('deleteDraftFailed'));
    await reloadLocalLists(db, isCurrent);
    void host.recount();
  }

  async function confirmReopen(): Promise<void> {
    const { db, pendingReopen: draft } = state();
    change({ pendingReopen: undefined });
    if (!db || !draft) return;
    const result = await reopenCompletedDraft(db, userId, draft.id).catch(() => 'failed');
    if (result === 'reopened') return resume(draft);
    fail(t(result === 'busy' ? 'reopenBusy' : 'reopenRefused'));
    await reloadLocalLists(db, isCurrent);
  }

  async function sendAgain(draft: NamedDraft): Promise<void> {
    const { db } = state();
    if (!db) return;
    await retryHeldDraft(db, draft.id);
    await reloadLocalLists(db, isCurrent);
    void host.recount();
  }

  /** A copy that could take the place of another one is sent only after a question. */
  async function retryDemo({ retryDemo: draft }: InterviewItem): Promise<void> {
    if (draft?.upload_issue === 'overtaken') change({ pendingSending: draft });
    else if (draft) await sendAgain(draft);
  }

  async function confirmSending(): Promise<void> {
    const { pendingSending: draft } = state();
    change({ pendingSending: undefined });
    if (draft) await sendAgain(draft);
  }

  async function dropCodingNotices(): Promise<void> {
    const { db, codingNotices } = state();
    if (!db) return;
    try {
      for (const { draftId } of codingNotices) await deleteKeptInterview(userId, db, draftId);
      await dismissCodingNotices(db);
      await reloadLocalLists(db, isCurrent);
      void host.recount();
    } catch (error) {
      fail(errorText(error));
    }
  }

  /** With their notices go the sent interviews that stayed for their coding, so the user is asked first. */
  async function dismissCodingUploadNotices(): Promise<void> {
    if (hasCopyForCoding(state())) confirmDropCoding(() => void dropCodingNotices());
    else await dropCodingNotices();
  }

  async function dismissHistory(): Promise<void> {
    const { db } = state();
    if (!db) return;
    await dismissHistoryNotices(db);
    change({ superseded: [], serverKept: [], draftConflict: false });
  }

  return {
    send,
    checkGates,
    loadTrainingProject,
    loadRecentTarget,
    startInterview: reporting(startInterview),
    onAction,
    askToDelete,
    confirmDeleteDraft: reporting(confirmDeleteDraft),
    confirmReopen: reporting(confirmReopen),
    retryDemo: reporting(retryDemo),
    confirmSending: reporting(confirmSending),
    dismissCodingUploadNotices,
    dismissHistory: reporting(dismissHistory),
  };
}
