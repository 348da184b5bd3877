// Sends an interview in progress to the server, which keeps either it or a newer copy from another device.
import { authedRequest } from '../../accounts/authedRequest';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isRecord, isSha256 } from '../../lib/guards';
import type { Answers, DraftEnvelope } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256Hex } from '../../platform/crypto';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { clockOffsetField } from '../../server/phoneClock';
import { isContradicted } from '../../store/cases/followRegistration';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { runInTransaction } from '../../store/db/dbTransaction';
import { deleteMeta, getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { getDraftPrefill } from '../../store/drafts/draftLists';
import { forgetEarlierVersions, hashInAnyOrder, noteVersions } from '../../store/drafts/knownVersions';
import { isDraftOpen } from '../../store/drafts/openDrafts';
import { isRefusal } from '../upload/uploadErrors';
import { isAnswered } from './copyComparison';
import {
  answersHeld,
  keepServerDraftId,
  normalizedEnvelope,
  type ServerDraftSummary,
  type ServerEnvelope,
  serverEnvelope,
  serverSummary,
} from './serverDrafts';
import {
  agreed,
  asRead,
  blockSync,
  type DraftSyncResult,
  isLater,
  isSameCase,
  localKept,
  nothingDone,
  OPEN,
  readSyncItem,
  type SyncItem,
  UNCHANGED,
} from './syncItem';

const PUSH_TIMEOUT_MS = 120_000;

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

/** When the server finds another hash than the phone, the answers are hashed and sent once more. */
async function sendSnapshot(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
  local: DraftEnvelope,
  resumes: boolean,
): Promise<SnapshotReply> {
  const { id, project_id, site_id, org_unit_id, death_id, updated_at, base_updated_at } = item;
  const answersJson = JSON.stringify(local.data);
  const hasNews = await isAnswered(db, item, local);
  const send = async (): Promise<SnapshotReply> => {
    const answersHash = await sha256Hex(answersJson);
    await noteVersions(db, id, [hashInAnyOrder(local.data), answersHash]);
    // Without a reply nobody knows which answers the server has, unless none is new.
    if (hasNews) await db.runAsync('UPDATE drafts SET base_answers = NULL WHERE id = ?', [id]);
    const { status, body } = await authedRequest(accountId, `${INTAKE_API}/drafts/sync`, {
      method: 'POST',
      projectId: project_id ?? undefined,
      timeoutMs: PUSH_TIMEOUT_MS,
      bodyFactory: () => ({
        project_id,
        site_id,
        ...(org_unit_id && { org_unit_id }),
        death_id,
        client_draft_id: id,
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
  return send().catch((error) => {
    if (isRefusal(error, 422, ErrorCode.ANSWERS_HASH_INVALID)) return send();
    throw error;
  });
}

export async function pushSnapshot(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
  local: DraftEnvelope,
): Promise<DraftSyncResult> {
  const { id } = item;
  const resumes = item.base_updated_at !== null && (await getMeta(db, META.resumeAfterConsent + id)) === true;
  let reply: SnapshotReply;
  try {
    reply = await sendSnapshot(accountId, db, item, local, resumes);
  } catch (error) {
    await keepPushRefusal(db, item, error);
    throw error;
  }
  const { summary, conflict, envelope } = reply;
  if (item.server_draft_id && summary.draft_id !== item.server_draft_id) {
    // The server has begun another one, as it does when a submission has reached it without the phone's knowing.
    await blockSync(db, item);
    return nothingDone(id);
  }
  if (envelope) return adoptKeptCopy(db, item, local, { ...reply, envelope });
  // Noted first: the app may be closed at any moment.
  if (conflict) await tellWhenOpened(db, id);
  await forgetEarlierVersions(db, id, reply.sentHash);
  if (!(await storeAgreed(db, item, local.data, item.envelope, item.updated_at, summary))) {
    await rebase(db, item, local.data, summary);
    return localKept(id);
  }
  if (resumes) await deleteMeta(db, [META.resumeAfterConsent + id]);
  return agreed(id, conflict);
}

/** Mostly nobody looks while the phone synchronises, so the interview says that one of two copies was replaced. */
export const tellWhenOpened = (db: StoreHandle, draftId: string): Promise<void> =>
  setMeta(db, META.replacedByNewer + draftId, true);

/** The server has kept its own copy instead of the one that was sent. */
async function adoptKeptCopy(
  db: StoreHandle,
  item: SyncItem,
  local: DraftEnvelope,
  { summary, conflict, envelope }: SnapshotReply & { envelope: ServerEnvelope },
): Promise<DraftSyncResult> {
  const { id, base_updated_at: base } = item;
  // One that is still what the phone's was made from only seems newer because of the clocks: taking it would undo
  // everything since.
  if (base && !isLater(summary.updated_at, base)) {
    await rebase(db, item, answersHeld(envelope), summary);
    return nothingDone(id);
  }
  const prefill = await getDraftPrefill(db, id);
  const adopted = normalizedEnvelope(envelope, summary, {
    id,
    defaults: local,
    prefill,
    startedAt: local.startedAt,
    createdAt: local.createdAt,
  });
  // The form would write its answers over the server's; once it has closed, the next push settles it.
  if (isDraftOpen(id)) return localKept(id);
  if (conflict) await tellWhenOpened(db, id);
  if (!(await storeAgreed(db, item, answersHeld(envelope), JSON.stringify(adopted), summary.updated_at, summary)))
    return localKept(id);
  await forgetEarlierVersions(db, id);
  // The other device may know nothing of a correction of the registration that these answers had followed.
  if (prefill?.registered && isContradicted(adopted.data, prefill.registered)) {
    await db.runAsync("UPDATE drafts SET prefill = json_remove(prefill, '$.registered') WHERE id = ?", [id]);
  }
  return agreed(id, conflict);
}

/** Stores what phone and server now both have; false when the phone's copy has changed since it was read. */
async function storeAgreed(
  db: StoreHandle,
  item: SyncItem,
  answers: Answers,
  envelope: string,
  updatedAt: string,
  summary: ServerDraftSummary,
): Promise<boolean> {
  const { changes } = await db.runAsync(
    `UPDATE drafts SET envelope = ?, updated_at = ?, server_draft_id = ?, base_updated_at = ?,
      base_answers = ?, draft_sync_dirty = 0
    WHERE ${UNCHANGED} AND ${OPEN}`,
    [envelope, updatedAt, summary.draft_id, summary.updated_at, JSON.stringify(answers), ...asRead(item)],
  );
  return changes > 0;
}

/**
 * The row stays dirty, but from now on it is based on what the server has. Without this the next push would look like
 * another device's, and might be answered with an older copy that the phone would take.
 */
export async function rebase(
  db: StoreHandle,
  item: SyncItem,
  answers: Answers,
  summary: ServerDraftSummary,
): Promise<SyncItem> {
  const { id, server_draft_id, base_updated_at } = item;
  await runInTransaction(db, async (tx) => {
    const now = await readSyncItem(tx, id);
    // The respondent may have taken back meanwhile what was sent.
    const isRefused = !now || !holdsMoreThanRefusal((JSON.parse(now.envelope) as DraftEnvelope).data);
    await tx.runAsync(
      `UPDATE drafts SET server_draft_id = ?, base_updated_at = ?, base_answers = ?
      WHERE id = ? AND server_draft_id IS ? AND base_updated_at IS ?`,
      [
        summary.draft_id,
        summary.updated_at,
        isRefused ? null : JSON.stringify(answers),
        id,
        server_draft_id,
        base_updated_at,
      ],
    );
  });
  return { ...item, server_draft_id: summary.draft_id, base_updated_at: summary.updated_at };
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
  sentHash: string;
  /** The server's own copy, when it kept that. */
  envelope: ServerEnvelope | null;
}

function checkedReply(body: unknown, item: SyncItem, sentHash: string): SnapshotReply {
  const reply = isRecord(body) ? body : {};
  const { kept, conflict, message, answers_sha256: hash } = reply;
  const invalid = () => new Error('invalid_draft_sync_response');
  if ((kept !== 'incoming' && kept !== 'server') || typeof conflict !== 'boolean') throw invalid();
  if (message !== null && typeof message !== 'string') throw invalid();
  const summary = serverSummary(reply.draft);
  if (summary.status !== 'draft' || !isSameCase(summary, item)) throw invalid();
  const isRight =
    kept === 'incoming' ? isSha256(hash) && hash.toLowerCase() === sentHash : hash === null || isSha256(hash);
  if (!isRight) throw invalid();
  const envelope = kept === 'server' ? serverEnvelope(reply.envelope, summary.draft_id) : null;
  return { summary, conflict, sentHash, envelope };
}
