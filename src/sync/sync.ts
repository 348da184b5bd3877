/** The full synchronisation of one account: everything is sent, then everything that changed elsewhere is fetched. */
import { authedRequest } from '../accounts/authedRequest';
import { sendQueuedProfileDeletions } from '../accounts/profileDeletion';
import { isUuid } from '../lib/guards';
import type { AccessSummary } from '../model/access';
import type { ApiError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { INTAKE_API } from '../server/api';
import { listRegistrations } from '../store/cases/registrations';
import { setDraftUploadIssue } from '../store/drafts/draftLifecycle';
import {
  countDrafts,
  draftIds,
  draftUniqueIds,
  type SyncableDraft,
  unfinishedDraftsForSync,
} from '../store/drafts/draftLists';
import { concernsOneDraft, syncDraftSnapshot } from './drafts/draftSync';
import { syncQueuedRevisions } from './drafts/revisionSync';
import { isSynchronised, readSyncItem } from './drafts/syncItem';
import { refreshCases } from './reference/caseList';
import { type DefinitionRefreshEntry, refreshAuthorizedProjectDefinitions } from './reference/projectDefinitions';
import { refreshReferenceData } from './reference/referenceData';
import { isDemoLimit, isFatalUploadError, warnRefused } from './upload/uploadErrors';
import { uploadQueuedWork } from './upload/uploadQueue';
import type { UploadOptions, UploadRunResult } from './upload/uploadRun';

/** Lists other than the first are left out when they are empty. */
export interface InterviewerSyncResult {
  sent: number;
  failed: number;
  /** Interviews that are still on the phone, finished or not. */
  remaining: number;
  supersededUniqueIds: string[];
  serverKeptUploads?: UploadRunResult['serverKeptUploads'] | undefined;
  canCodeNowUniqueIds?: string[] | undefined;
  draftConflictIds?: string[] | undefined;
  revisionAttentionIds?: string[] | undefined;
  definitionRefresh?: DefinitionRefreshEntry[] | undefined;
  codingOutcomes?: UploadRunResult['codingOutcomes'] | undefined;
}

const DRAFT_PAGE = 100;

/** Brings the interviews in progress and the server's copies together. `onlyChanged`: those with unsent answers. */
export async function syncDrafts(
  accountId: string,
  db: StoreHandle,
  projects: readonly string[],
  { onConflict, onlyChanged }: { onConflict?: ((draftId: string) => void) | undefined; onlyChanged?: boolean } = {},
) {
  const result = { sent: 0, failed: 0, conflictIds: [] as string[] };

  async function sync(id: string): Promise<void> {
    // Much may have happened since the list was read.
    const draft = await readSyncItem(db, id);
    if (!draft || !isSynchronised(draft) || (onlyChanged && !draft.draft_sync_dirty)) return;
    try {
      const { applied, conflict } = await syncDraftSnapshot(accountId, db, draft);
      if (conflict) {
        result.conflictIds.push(id);
        onConflict?.(id);
      }
      if (applied) result.sent += 1;
    } catch (error) {
      const isOwnFault = concernsOneDraft(error);
      if (!isOwnFault && isFatalUploadError(error)) throw error;
      warnRefused('draft sync refused', `draft=${id}`, isOwnFault ? { code: error.message } : (error as ApiError));
      if (isDemoLimit(error)) await setDraftUploadIssue(db, id, 'demo_limit');
      result.failed += 1;
    }
  }

  for (const projectId of projects) {
    let page: SyncableDraft[];
    let after: string | undefined;
    do {
      page = await unfinishedDraftsForSync(db, projectId, after, DRAFT_PAGE);
      for (const { id } of page) await sync(id);
      after = page.at(-1)?.id;
    } while (page.length === DRAFT_PAGE);
  }
  return result;
}

/** Tells the server what this phone still holds, so that nobody takes unsent interviews for missing ones. */
async function reportOutstanding(accountId: string, db: StoreHandle): Promise<number> {
  const count = await countDrafts(db);
  const body = {
    count,
    unique_ids: await draftUniqueIds(db),
    client_draft_ids: (await draftIds(db)).filter(isUuid),
    client_death_ids: (await listRegistrations(db)).map(({ client_death_id }) => client_death_id),
  };
  await authedRequest(accountId, `${INTAKE_API}/outstanding`, { method: 'POST', body });
  return count;
}

type UploadLists = {
  [Name in Exclude<keyof UploadRunResult, 'sent' | 'failed'>]?: UploadRunResult[Name] | undefined;
};

/** What became of the interviews in these runs together. */
function outcomesOf(...runs: UploadLists[]) {
  const together = <Name extends keyof UploadLists>(name: Name) =>
    runs.flatMap((run) => (run[name] ?? []) as UploadRunResult[Name][number][]);
  const serverKeptUploads = together('serverKeptUploads');
  const canCodeNowUniqueIds = [...new Set(together('canCodeNowUniqueIds'))];
  const codingOutcomes = together('codingOutcomes');
  return {
    supersededUniqueIds: together('supersededUniqueIds'),
    ...(serverKeptUploads.length > 0 && { serverKeptUploads }),
    ...(canCodeNowUniqueIds.length > 0 && { canCodeNowUniqueIds }),
    ...(codingOutcomes.length > 0 && { codingOutcomes }),
  };
}

/**
 * Only sends what waits: after a sync that had passed its upload when this was asked for (`earlier`), or for an account
 * that has no interviews to synchronise. Without either, nothing comes back when nothing waited.
 */
export async function sendQueuedWork(
  accountId: string,
  db: StoreHandle,
  options: UploadOptions,
  earlier?: InterviewerSyncResult,
): Promise<InterviewerSyncResult | undefined> {
  const upload = await uploadQueuedWork(accountId, db, options);
  if (upload.sent + upload.failed === 0) return earlier;
  return {
    ...earlier,
    sent: (earlier?.sent ?? 0) + upload.sent,
    // What was refused before is tried again, and is still one item.
    failed: Math.max(earlier?.failed ?? 0, upload.failed),
    remaining: await countDrafts(db),
    ...outcomesOf(earlier ?? {}, upload),
  };
}

/**
 * Fails at the first step that fails; what was done before stays done. `access`: what the server said right before that the
 * account may do.
 */
export async function syncInterviewer(
  accountId: string,
  db: StoreHandle,
  onSuperseded?: UploadOptions['onSuperseded'],
  onDraftConflict?: (draftId: string) => void,
  onServerKept?: UploadOptions['onServerKept'],
  onCanCodeNow?: UploadOptions['onCanCodeNow'],
  access?: AccessSummary,
): Promise<InterviewerSyncResult> {
  const upload = await uploadQueuedWork(accountId, db, { onSuperseded, onServerKept, onCanCodeNow });
  await sendQueuedProfileDeletions().catch(() => {}); // they stay queued for the next sync
  // Sending may have taken long, and a refusal may have changed what holds.
  const isAccessNew = upload.sent + upload.failed === 0;
  const pack = await refreshReferenceData(accountId, db, {
    force: true,
    join: true,
    access: isAccessNew ? access : undefined,
  });
  const projects = pack.projects.map(({ project }) => project.project_id);
  const drafts = await syncDrafts(accountId, db, projects, { onConflict: onDraftConflict });
  const revisions = await syncQueuedRevisions(accountId, db, new Set(projects));
  const definitionRefresh = await refreshAuthorizedProjectDefinitions(accountId, db, pack);
  const remaining = await reportOutstanding(accountId, db);
  const hasSent = upload.sent + upload.failed + drafts.sent + revisions.sent > 0;
  await refreshCases(accountId, db, pack, { join: !hasSent });
  return {
    sent: upload.sent + drafts.sent + revisions.sent,
    failed: upload.failed + drafts.failed + revisions.failed,
    remaining,
    ...outcomesOf(upload),
    ...(drafts.conflictIds.length > 0 && { draftConflictIds: drafts.conflictIds }),
    ...(revisions.attentionIds.length > 0 && { revisionAttentionIds: revisions.attentionIds }),
    ...(definitionRefresh.length > 0 && { definitionRefresh }),
  };
}
