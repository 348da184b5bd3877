// Keeps an unfinished interview of a registered case in step with the server's copy, which other phones and the browser
// share. Every write here names the text it was based on: what the form saves meanwhile always wins on the phone.
import { decodeWhoVaDraft } from '@corvelle/quellform/surface';
import { authedRequest } from '../accounts/authedRequest';
import type { CaseDetail } from '../model/cases';
import { type DraftEnvelope, type DraftRow, PinnedDefinitionError, readDefinitionPin } from '../model/draft';
import { ApiError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { sha256Hex } from '../platform/crypto';
import { INTAKE_API } from '../server/api';
import { ErrorCode } from '../server/errorCodes';
import { clockOffsetField } from '../server/phoneClock';
import { isOffsetTimestamp, isRecord, isSha256, type JsonObject } from '../server/records';
import { setServerAttachments } from '../store/attachmentStore';
import { consentForDraft } from '../store/consentStore';
import { runInTransaction } from '../store/dbTransaction';
import { canStartDeathInterview } from '../store/deathActions';
import { localDateTimeWithOffset } from '../store/deviceTime';
import { clearRefusedDraftInTransaction } from '../store/draftLifecycle';
import { draftForCase, getDraftPrefill, getDraftRow } from '../store/draftLists';
import { deleteMeta, getMeta, setMeta } from '../store/meta';
import { META } from '../store/metaKeys';
import { isDraftOpen } from '../store/openDrafts';
import { isRefused, refusalAnswers } from '../store/sendErrors';
import type { DraftDefaults } from './interviewTargets';
import {
  envelopeExtras,
  type FetchedServerDraft,
  fetchServerDraft,
  keepServerDraftId,
  normalizedEnvelope,
  type ServerDraftSummary,
  serverEnvelope,
  serverSummary,
} from './serverDrafts';
import { isRefusal } from './uploadErrors';

/** A draft's row with its stored text. */
export type SyncItem = DraftRow & { envelope: string };

export interface DraftSyncResult {
  /** The phone and the server now agree. */
  applied: boolean;
  conflict: boolean;
  message: string | null;
  draftId: string;
}

export interface CaseDraftReconciliation {
  draft: DraftRow | null;
  conflict: boolean;
  message: string | null;
  /** The interview was begun elsewhere and has just come to this phone. */
  imported: boolean;
}

const NEWER_KEPT = 'This interview was also edited on another device; the newer version was kept.';
const LOCAL_KEPT = 'This interview changed on this device while it was syncing; the local version was kept.';

/** Faults of a single interview, or of what the server has of it: no reason not to synchronise the others. */
const OWN_FAULTS = [
  'invalid_local_draft',
  'invalid_workflow_timeline',
  'server_draft_case_mismatch',
  'server_draft_instrument_mismatch',
  'draft_defaults_required',
];
export const concernsOneDraft = (error: unknown): error is Error =>
  error instanceof PinnedDefinitionError || (error instanceof Error && OWN_FAULTS.includes(error.message));

const PUSH_TIMEOUT_MS = 120_000;
const UNCHANGED = 'id = ? AND envelope = ? AND updated_at = ?';
const OPEN = 'completed = 0 AND draft_sync_blocked = 0';

const asRead = ({ id, envelope, updated_at }: SyncItem) => [id, envelope, updated_at];
const isLater = (time: string, than: string) => Date.parse(time) > Date.parse(than);

type CaseIdentity = Pick<DraftRow, 'project_id' | 'site_id' | 'death_id'> & { org_unit_id?: string | null | undefined };
const isSameCase = (a: CaseIdentity, b: CaseIdentity) =>
  a.project_id === b.project_id &&
  a.site_id === b.site_id &&
  a.death_id === b.death_id &&
  (a.org_unit_id ?? null) === (b.org_unit_id ?? null);

/** Neither completed nor held back, and still shared with the server. */
export const isSynchronised = ({ completed, upload_issue, draft_sync_blocked }: DraftRow): boolean =>
  !completed && !upload_issue && !draft_sync_blocked;

/** Null for an interview that belongs to no case of the server. */
export async function readSyncItem(db: StoreHandle, draftId: string): Promise<SyncItem | null> {
  const row = await getDraftRow(db, draftId);
  if (!row?.project_id || !row.death_id) return null;
  return db.getFirstAsync<SyncItem>('SELECT * FROM drafts WHERE id = ?', [draftId]);
}

function parseLocalEnvelope({ id, envelope }: SyncItem): DraftEnvelope {
  let stored: unknown;
  try {
    stored = JSON.parse(envelope);
  } catch {
    throw new Error('invalid_local_draft');
  }
  readDefinitionPin(stored);
  const draft = decodeWhoVaDraft(stored);
  if (draft.id !== id) throw new Error('invalid_local_draft');
  const { startedAt, ...others } = stored as JsonObject;
  return { ...draft, ...(isOffsetTimestamp(startedAt) && { startedAt }), ...envelopeExtras(others) };
}

/** From now on the interview stays between the phone and its final submission. */
async function blockSync(db: StoreHandle, item: SyncItem): Promise<void> {
  await db.runAsync(`UPDATE drafts SET draft_sync_blocked = 1 WHERE ${UNCHANGED} AND ${OPEN}`, asRead(item));
}

/** The server's copy of a phone's draft; undefined when the interview was finished elsewhere, so that there is none. */
async function fetchCopyOf(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
): Promise<FetchedServerDraft | undefined> {
  try {
    const fetched = await fetchServerDraft(accountId, item.server_draft_id ?? '', item.project_id ?? '');
    if (!isSameCase(fetched.draft, item)) throw new Error('server_draft_case_mismatch');
    return fetched;
  } catch (error) {
    if (!(error instanceof Error) || error.message !== 'server_draft_not_editable') throw error;
    await blockSync(db, item);
    return undefined;
  }
}

async function coveredByRefusal(db: StoreHandle, item: SyncItem): Promise<readonly string[]> {
  const consent = (await consentForDraft(db, item))?.record;
  return consent?.envelope.decision === 'refused' ? consent.covered_fields : [];
}

/** Puts the server's copy in the place of the phone's; false when that has changed since, or is open in a form. */
async function storeServerWinner(
  db: StoreHandle,
  item: SyncItem,
  { draft: summary, envelope, prefill, serverAttachments }: FetchedServerDraft,
  defaults?: DraftDefaults,
): Promise<boolean> {
  const local = parseLocalEnvelope(item);
  const hasPrefill = Object.keys(prefill).length > 0;
  const adopted = normalizedEnvelope(envelope, summary, {
    id: item.id,
    defaults: defaults ?? local,
    prefill: hasPrefill ? prefill : await getDraftPrefill(db, item.id),
    startedAt: local.startedAt,
    createdAt: local.createdAt,
    covered: await coveredByRefusal(db, item),
  });
  let stored = false;
  await runInTransaction(db, async (tx) => {
    if (isDraftOpen(item.id)) return;
    const { changes } = await tx.runAsync(
      `UPDATE drafts SET envelope = ?, updated_at = ?, base_updated_at = ?, server_draft_id = ?, draft_sync_dirty = 0,
        prefill = COALESCE(?, prefill)
      WHERE ${UNCHANGED} AND ${OPEN}`,
      [
        JSON.stringify(adopted),
        summary.updated_at,
        summary.updated_at,
        summary.draft_id,
        hasPrefill ? JSON.stringify(prefill) : null,
        ...asRead(item),
      ],
    );
    stored = changes > 0;
    if (stored) await setServerAttachments(tx, item.id, serverAttachments);
  });
  return stored;
}

/** Without any, the phone's copy is the server's as of `base_updated_at`. */
const hasUnsentChanges = ({ draft_sync_dirty, server_draft_id, base_updated_at }: SyncItem): boolean =>
  Boolean(draft_sync_dirty) || !server_draft_id || !isOffsetTimestamp(base_updated_at);

/** Takes over what another device has changed; the phone has nothing of its own to send. */
async function pullSnapshot(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
  defaults?: DraftDefaults,
): Promise<DraftSyncResult> {
  const { id: draftId, base_updated_at: known } = item;
  const fetched = await fetchCopyOf(accountId, db, item);
  if (!fetched || !known || !isLater(fetched.draft.updated_at, known)) {
    return { applied: false, conflict: false, message: null, draftId };
  }
  const applied = await storeServerWinner(db, item, fetched, defaults);
  return { applied, conflict: true, message: applied ? NEWER_KEPT : LOCAL_KEPT, draftId };
}

/** Brings one interview and its server copy together; the caller gives no completed, blocked or held one. */
export async function syncDraftSnapshot(accountId: string, db: StoreHandle, item: SyncItem): Promise<DraftSyncResult> {
  let local: DraftEnvelope;
  try {
    local = parseLocalEnvelope(item);
  } catch (error) {
    if (error instanceof PinnedDefinitionError) await blockSync(db, item);
    throw error;
  }
  if (!item.project_id || !item.death_id || !isOffsetTimestamp(item.updated_at)) throw new Error('invalid_local_draft');
  const consent = await consentForDraft(db, item);
  if (isRefused(local.data, consent?.record.envelope.decision)) {
    return { applied: false, conflict: false, message: null, draftId: item.id };
  }

  return hasUnsentChanges(item) ? pushSnapshot(accountId, db, item, local) : pullSnapshot(accountId, db, item);
}

/** The interview without its answers, which travel beside it. What is undefined is not sent. */
const snapshotForm = (local: DraftEnvelope) => ({
  schemaVersion: local.schemaVersion,
  formVersion: local.formVersion,
  instrumentId: local.instrumentId,
  instrumentVersion: local.instrumentVersion,
  createdAt: local.createdAt,
  updatedAt: local.updatedAt,
  currentSection: local.currentSection,
  startedAt: local.startedAt,
  completedAt: local.completedAt,
  locale: local.locale,
  translation_version: local.translation_version,
  workflowTimelineV1: local.workflowTimelineV1,
  codingTimelineV1: local.codingTimelineV1?.filter(({ event }) => event !== 'final_saved'),
  definitionSha256: local.definitionSha256,
  definitionExtensions: local.definitionExtensions,
  ...clockOffsetField(),
});

async function pushSnapshot(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
  local: DraftEnvelope,
): Promise<DraftSyncResult> {
  const { id: draftId, project_id, site_id, org_unit_id, death_id, updated_at, base_updated_at } = item;
  const resumes = base_updated_at !== null && (await getMeta(db, META.resumeAfterConsent + draftId)) === true;
  const answersJson = JSON.stringify(local.data);
  const send = async (answersHash: string) => {
    const { status, body } = await authedRequest(accountId, `${INTAKE_API}/drafts/sync`, {
      method: 'POST',
      projectId: project_id ?? undefined,
      timeoutMs: PUSH_TIMEOUT_MS,
      bodyFactory: () => ({
        project_id,
        site_id,
        ...(org_unit_id && { org_unit_id }),
        death_id,
        client_draft_id: draftId,
        answers_json: answersJson,
        answers_sha256: answersHash,
        draft: snapshotForm(local),
        savedAt: updated_at,
        deviceClockAt: localDateTimeWithOffset(),
        base_updated_at,
        ...(resumes && { resume_refused: true }),
      }),
    });
    return checkedReply(status === 200 ? body : undefined, item, answersHash);
  };

  let reply: SnapshotReply;
  try {
    reply = await send(await sha256Hex(answersJson)).catch(async (error) => {
      if (!isRefusal(error, 422, ErrorCode.ANSWERS_HASH_INVALID)) throw error;
      return send(await sha256Hex(answersJson));
    });
  } catch (error) {
    await keepPushRefusal(db, item, error);
    throw error;
  }

  const { summary, conflict } = reply;
  // A server copy that is still what the phone's was made from only seems newer because a clock was set back: taking it
  // would undo everything since.
  if (reply.envelope && base_updated_at && !isLater(summary.updated_at, base_updated_at)) {
    return { applied: false, conflict: false, message: null, draftId };
  }
  const adopted = reply.envelope
    ? normalizedEnvelope(reply.envelope, summary, {
        id: draftId,
        defaults: local,
        prefill: await getDraftPrefill(db, draftId),
        startedAt: local.startedAt,
        createdAt: local.createdAt,
      })
    : null;
  // The form would write its answers over the server's; once it has closed, the next push settles it.
  if (adopted && isDraftOpen(draftId)) return { applied: false, conflict: true, message: LOCAL_KEPT, draftId };
  const { changes } = await db.runAsync(
    `UPDATE drafts SET envelope = ?, updated_at = ?, server_draft_id = ?, base_updated_at = ?, draft_sync_dirty = 0
    WHERE ${UNCHANGED} AND ${OPEN}`,
    [
      adopted ? JSON.stringify(adopted) : item.envelope,
      adopted ? summary.updated_at : updated_at,
      summary.draft_id,
      summary.updated_at,
      ...asRead(item),
    ],
  );
  if (changes === 0) {
    if (!adopted) await rememberPushed(db, item, summary);
    return { applied: false, conflict: true, message: LOCAL_KEPT, draftId };
  }
  if (!adopted && resumes) await deleteMeta(db, [META.resumeAfterConsent + draftId]);
  return { applied: true, conflict, message: conflict ? NEWER_KEPT : null, draftId };
}

/**
 * The form saved while the server took the older text. The row stays dirty, but it is based on what the server has now;
 * without this the next push would look like another device's.
 */
async function rememberPushed(db: StoreHandle, item: SyncItem, summary: ServerDraftSummary): Promise<void> {
  await db.runAsync(
    `UPDATE drafts SET server_draft_id = ?, base_updated_at = ?
    WHERE id = ? AND server_draft_id IS ? AND base_updated_at IS ?`,
    [summary.draft_id, summary.updated_at, item.id, item.server_draft_id, item.base_updated_at],
  );
}

async function keepPushRefusal(db: StoreHandle, item: SyncItem, error: unknown): Promise<void> {
  if (isRefusal(error, 409, ErrorCode.REFUSAL_STALE)) {
    await keepServerDraftId(db, item.id, error.payload?.draft_id);
    await db.runAsync(`UPDATE drafts SET upload_issue = 'refusal_stale' WHERE ${UNCHANGED}`, asRead(item));
  } else if (isRefusal(error, 409, ErrorCode.CONFLICT)) {
    await blockSync(db, item);
  } else if (isRefusal(error, 422, ErrorCode.ANSWERS_HASH_INVALID)) {
    await db.runAsync(
      `UPDATE drafts SET upload_issue = 'answers_hash_invalid', upload_issue_unique_id = NULL, draft_sync_dirty = 1
      WHERE ${UNCHANGED} AND ${OPEN}`,
      asRead(item),
    );
  }
}

interface SnapshotReply {
  summary: ServerDraftSummary;
  conflict: boolean;
  /** The server's own copy, when it kept that. */
  envelope: FetchedServerDraft['envelope'] | null;
}

function checkedReply(body: unknown, item: SyncItem, sentHash: string): SnapshotReply {
  const reply = isRecord(body) ? body : {};
  const { kept, conflict, message, answers_sha256: hash } = reply;
  const invalid = () => new Error('invalid_draft_sync_response');
  if ((kept !== 'incoming' && kept !== 'server') || typeof conflict !== 'boolean') throw invalid();
  if (message !== null && typeof message !== 'string') throw invalid();
  const summary = serverSummary(reply.draft);
  if (summary.status !== 'draft' || !isSameCase(summary, item)) throw invalid();
  if (item.server_draft_id && summary.draft_id !== item.server_draft_id) throw invalid();
  const isRight =
    kept === 'incoming' ? isSha256(hash) && hash.toLowerCase() === sentHash : hash === null || isSha256(hash);
  if (!isRight) throw invalid();
  return { summary, conflict, envelope: kept === 'server' ? serverEnvelope(reply.envelope, summary.draft_id) : null };
}

const settled = (draft: DraftRow | null): CaseDraftReconciliation => ({
  draft,
  conflict: false,
  message: null,
  imported: false,
});

/** Brings the server's unfinished interview of a case to a phone that has none. */
async function insertServerDraft(
  db: StoreHandle,
  detail: CaseDetail,
  { draft: summary, envelope, prefill, serverAttachments }: FetchedServerDraft,
  newDraftId: string,
  defaults: DraftDefaults | undefined,
): Promise<CaseDraftReconciliation> {
  const { death_id, project_id, site_id, org_unit_id = null } = detail;
  const present = await draftForCase(db, { deathId: death_id });
  if (present) return settled(present);
  if (!defaults) throw new Error('draft_defaults_required');
  if (!isSameCase(summary, detail)) throw new Error('server_draft_case_mismatch');
  const { created_at: createdAt, updated_at } = summary;
  const adopted = normalizedEnvelope(envelope, summary, {
    id: newDraftId,
    defaults,
    prefill,
    startedAt: createdAt,
    createdAt,
  });
  let imported = false;
  await runInTransaction(db, async (tx) => {
    const { changes } = await tx.runAsync(
      `INSERT INTO drafts (id, project_id, site_id, org_unit_id, completed, updated_at, envelope, death_id, unique_id,
        prefill, server_draft_id, base_updated_at, draft_sync_dirty, draft_sync_blocked)
      SELECT ?, ?, ?, ?, 0, ?, ?, ?, ?, ?, ?, ?, 0, 0
      WHERE NOT EXISTS (SELECT 1 FROM drafts WHERE death_id = ? OR id = ?)`,
      [
        newDraftId,
        project_id,
        site_id,
        org_unit_id,
        updated_at,
        JSON.stringify(adopted),
        death_id,
        summary.unique_id ?? detail.unique_id,
        JSON.stringify(prefill),
        summary.draft_id,
        updated_at,
        death_id,
        newDraftId,
      ],
    );
    imported = changes > 0;
    if (imported) await setServerAttachments(tx, newDraftId, serverAttachments);
  });
  return { ...settled(await draftForCase(db, { deathId: death_id })), imported };
}

/** The interview to show for a case: the phone's, brought up to date, or the one begun elsewhere. */
export async function reconcileCaseDraft(
  accountId: string,
  db: StoreHandle,
  detail: CaseDetail,
  localDraft: DraftRow | null,
  newDraftId: string,
  defaults?: DraftDefaults,
): Promise<CaseDraftReconciliation> {
  const isOpen = canStartDeathInterview(detail.state);
  if (!localDraft) {
    const present = detail.my_draft_id ? await draftForCase(db, { deathId: detail.death_id }) : null;
    if (present || !detail.my_draft_id || !isOpen) return settled(present);
    const fetched = await fetchServerDraft(accountId, detail.my_draft_id, detail.project_id);
    return insertServerDraft(db, detail, fetched, newDraftId, defaults);
  }

  const { id } = localDraft;
  const item = await readSyncItem(db, id);
  if (!item) return settled(null);
  if (!isSameCase(item, detail)) throw new Error('local_draft_case_mismatch');
  const result = async (conflict = false, message: string | null = null) => ({
    ...settled(await getDraftRow(db, id)),
    conflict,
    message,
  });
  if (!isSynchronised(item)) return result();
  try {
    if (hasUnsentChanges(item)) {
      const { conflict, message } = await syncDraftSnapshot(accountId, db, item);
      return result(conflict, message);
    }
    if (!isOpen) return result();
    if (detail.my_draft_id && detail.my_draft_id !== item.server_draft_id) return result(true, LOCAL_KEPT);
    const { conflict, message } = await pullSnapshot(accountId, db, item, defaults);
    return result(conflict, message);
  } catch (error) {
    // What the server does not take any more, the phone goes on with alone; the row says why.
    if (error instanceof ApiError && error.status === 409) return result();
    throw error;
  }
}

/** The server holds a refusal of this interview: the phone takes it over and keeps nothing else. */
export async function recoverRefusalDraft(accountId: string, db: StoreHandle, row: DraftRow): Promise<void> {
  if (row.upload_issue !== 'refusal_stale' || !row.server_draft_id) {
    throw new Error('refusal_server_draft_unavailable');
  }
  const { draft: summary, envelope } = await fetchServerDraft(accountId, row.server_draft_id, row.project_id ?? '');
  if (!isSameCase(summary, row)) throw new Error('server_draft_case_mismatch');
  const refusal = refusalAnswers(envelope.data);
  if (Object.keys(envelope.data).some((name) => !Object.hasOwn(refusal, name))) {
    throw new Error('refusal_server_draft_changed');
  }
  const isHeld = "id = ? AND upload_issue = 'refusal_stale'";
  await runInTransaction(db, async (tx) => {
    await setMeta(tx, META.serverRefusedConsent + row.id, true);
    await clearRefusedDraftInTransaction(tx, row.id);
    const stored = await tx.getFirstAsync<{ envelope: string }>(`SELECT envelope FROM drafts WHERE ${isHeld}`, [
      row.id,
    ]);
    if (!stored) throw new Error('draft_conflict');
    const cleared = JSON.stringify({ ...(JSON.parse(stored.envelope) as DraftEnvelope), data: refusal });
    const { changes } = await tx.runAsync(
      `UPDATE drafts SET envelope = ?, base_updated_at = ?, upload_issue = 'consent_refused', draft_sync_dirty = 1
      WHERE ${isHeld} AND envelope = ?`,
      [cleared, summary.updated_at, row.id, stored.envelope],
    );
    if (changes !== 1) throw new Error('draft_conflict');
  });
}
