// Keeps an unfinished interview of a registered case in step with the server's copy, which other phones and the browser
// share. Every write here names the text it was based on: what the form saves meanwhile always wins on the phone.
import { decodeWhoVaDraft } from '@corvelle/quellform/surface';
import { isOffsetTimestamp, isSha256, isText, type JsonObject } from '../../lib/guards';
import type { CaseDetail } from '../../model/cases';
import {
  type Answers,
  type DraftEnvelope,
  type DraftRow,
  ONLY_TURNED,
  PinnedDefinitionError,
  readDefinitionPin,
} from '../../model/draft';
import { ApiError, unlessMissing } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { isOutOfReach } from '../../server/network';
import { byServerClock } from '../../server/phoneClock';
import { canStartDeathInterview } from '../../store/cases/deathActions';
import { isContradicted } from '../../store/cases/followRegistration';
import { holdsMoreThanRefusal, isRefused, refusalAnswers } from '../../store/consent/consentAnswers';
import { consentForDraft } from '../../store/consent/consentStore';
import { runInTransaction } from '../../store/db/dbTransaction';
import { setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { clearRefusedDraftInTransaction, deleteFinishedElsewhere } from '../../store/drafts/draftLifecycle';
import { draftForCase, getDraftPrefill, getDraftRow, IS_SENT_COPY } from '../../store/drafts/draftLists';
import { forgetEarlierVersions } from '../../store/drafts/knownVersions';
import { isDraftOpen } from '../../store/drafts/openDrafts';
import { setServerAttachments } from '../../store/media/attachmentStore';
import type { DraftDefaults } from '../reference/interviewTargets';
import { tellOfReplaced } from '../upload/historyNotices';
import { hasBegunCoding } from '../upload/sentCoding';
import { fetchCase, finishedOfCase } from '../upload/serverCopy';
import {
  begunAt,
  hasMore,
  hasMoreGiven,
  isAnswered,
  isChangedElsewhere,
  isConsentNew,
  isTakenBack,
  mayBeRefusal,
} from './copyComparison';
import { pushSnapshot, rebase, tellWhenOpened } from './draftPush';
import { answersIn } from './revisions';
import {
  answersHeld,
  editableDraft,
  envelopeExtras,
  type FetchedServerDraft,
  fetchDraftReply,
  fetchServerDraft,
  normalizedEnvelope,
} from './serverDrafts';
import {
  agreed,
  asRead,
  blockSync,
  type DraftSyncResult,
  isLater,
  isSameCase,
  isSynchronised,
  localKept,
  nothingDone,
  OPEN,
  readSyncItem,
  type SyncItem,
  UNCHANGED,
} from './syncItem';

export interface CaseDraftReconciliation {
  draft: DraftRow | null;
  conflict: boolean;
  message: string | null;
  /** The interview was begun elsewhere and has just come to this phone. */
  imported: boolean;
}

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

/** Unsent changes may be no more than a lost reply, or a page that was turned. Who reopened it wants to go on with it. */
async function hasNews(db: StoreHandle, item: SyncItem, finished: Answers): Promise<boolean> {
  const { data, reopenedAtV1 } = JSON.parse(item.envelope) as DraftEnvelope;
  if (reopenedAtV1 !== undefined || (await isConsentNew(db, item.id))) return true;
  return item.draft_sync_dirty !== ONLY_TURNED && hasMore(data, finished, JSON.parse(item.base_answers ?? '{}'));
}

/** The server's copy of a phone's draft; undefined when the interview was finished or deleted elsewhere. */
async function fetchCopyOf(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
): Promise<FetchedServerDraft | undefined> {
  const { id, server_draft_id, project_id } = item;
  const reply = await unlessMissing(fetchDraftReply(accountId, server_draft_id ?? '', project_id ?? ''));
  const hash = reply?.body.answers_sha256;
  if (isSha256(hash)) await forgetEarlierVersions(db, id, hash.toLowerCase());
  if (reply?.draft.status === 'draft') {
    if (!isSameCase(reply.draft, item)) throw new Error('server_draft_case_mismatch');
    return editableDraft(reply);
  }
  const isFinished = reply?.draft.status === 'submitted';
  if (isFinished) await tellOfReplaced(db, id);
  const isGone =
    isFinished &&
    !(await hasBegunCoding(db, id)) &&
    (await deleteFinishedElsewhere(db, id, item.envelope, !(await hasNews(db, item, answersIn(reply.body)))));
  // Under an open form it stays as it is: without any change it goes with the next sync.
  if (!isGone && !(isFinished && isDraftOpen(id))) await blockSync(db, item);
  return undefined;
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
  const known = await getDraftPrefill(db, item.id);
  const covered = await coveredByRefusal(db, item);
  const adopted = normalizedEnvelope(envelope, summary, {
    id: item.id,
    defaults: defaults ?? local,
    prefill: hasPrefill ? prefill : known,
    startedAt: local.startedAt,
    createdAt: local.createdAt,
    covered,
  });
  // A phone that knows nothing of a correction may have undone it: the interviewer is told when the interview is opened.
  const isUndone = known?.registered && isContradicted(adopted.data, known.registered, local.data);
  const begunWith = hasPrefill ? prefill : known;
  let stored = false;
  await runInTransaction(db, async (tx) => {
    if (isDraftOpen(item.id)) return;
    const { changes } = await tx.runAsync(
      `UPDATE drafts SET envelope = ?, updated_at = ?, base_updated_at = ?, base_answers = ?, server_draft_id = ?,
        draft_sync_dirty = 0, prefill = COALESCE(?, prefill)
      WHERE ${UNCHANGED} AND ${OPEN}`,
      [
        JSON.stringify(adopted),
        summary.updated_at,
        summary.updated_at,
        JSON.stringify(answersHeld(envelope, covered)),
        summary.draft_id,
        begunWith ? JSON.stringify({ ...begunWith, registered: isUndone ? undefined : known?.registered }) : null,
        ...asRead(item),
      ],
    );
    stored = changes > 0;
    if (!stored) return;
    await setServerAttachments(tx, item.id, serverAttachments);
    await forgetEarlierVersions(tx, item.id);
  });
  return stored;
}

/** Without any, the phone's copy is the server's as of `base_updated_at`. */
const hasUnsentChanges = ({ draft_sync_dirty, server_draft_id, base_updated_at }: SyncItem): boolean =>
  Boolean(draft_sync_dirty) || !server_draft_id || !isOffsetTimestamp(base_updated_at);

/** Takes over what another device has changed; the phone has nothing of its own to send. */
async function takeOver(
  db: StoreHandle,
  item: SyncItem,
  fetched: FetchedServerDraft | undefined,
  defaults?: DraftDefaults,
): Promise<DraftSyncResult> {
  const { id: draftId, base_updated_at: known } = item;
  if (!fetched || (known && !isLater(fetched.draft.updated_at, known))) return nothingDone(draftId);
  return (await storeServerWinner(db, item, fetched, defaults)) ? agreed(draftId, true) : localKept(draftId);
}

/** Undefined when the server won't tell: whatever stands in the way of that stands in the way of sending it too. */
const unlessRefused = <Found>(request: Promise<Found>): Promise<Found | undefined> =>
  request.catch((error: unknown) => {
    if (isOutOfReach(error) || (error instanceof ApiError && error.status === 429)) throw error;
    return undefined;
  });

/** Whether the respondent has refused elsewhere after the interview had begun here, unknown to the server. */
async function isRefusedSince(accountId: string, item: SyncItem, local: DraftEnvelope) {
  // A call that was refused leaves the same state, and is often sent long after the visit at which the family agreed.
  const finished = await finishedOfCase(accountId, item);
  return finished.some(({ answers, changedAt }) => changedAt > begunAt(local) && !holdsMoreThanRefusal(answers));
}

/** The server has a copy already: another one may have come there since the phone last agreed with it. */
async function sendOver(
  accountId: string,
  db: StoreHandle,
  item: SyncItem,
  local: DraftEnvelope,
  held: FetchedServerDraft,
): Promise<DraftSyncResult> {
  const copy = { ...held, answers: answersHeld(held.envelope) };
  const isChanged = await isChangedElsewhere(db, item, copy, local.data);
  // Who only looked has saved later too, but replaces nothing from elsewhere.
  if (isChanged !== false && !(await isAnswered(db, item, local))) return takeOver(db, item, held);
  if (await isTakenBack(db, item, copy, local)) {
    // What was answered before the refusal goes here too. Anything later stays on the phone until the interview is finished.
    const isOlder = Date.parse(held.draft.updated_at) > byServerClock(item.updated_at);
    if (!item.server_draft_id || !isOlder) {
      await blockSync(db, item);
      return nothingDone(item.id);
    }
    await tellWhenOpened(db, item.id);
    return takeOver(db, item, held);
  }
  // Noted first, since the reply that tells of it may be lost.
  if (isChanged ?? (await hasMoreGiven(copy.answers, local.data))) await tellWhenOpened(db, item.id);
  // A copy that has nothing of its own may still have been saved last: this one goes on from there.
  const goesOn = isChanged === false && !mayBeRefusal(copy);
  return pushSnapshot(accountId, db, goesOn ? await rebase(db, item, copy.answers, held.draft) : item, local);
}

/** Brings one interview and its server copy together; the caller gives no completed, blocked or held one. */
export async function syncDraftSnapshot(accountId: string, db: StoreHandle, item: SyncItem): Promise<DraftSyncResult> {
  let local: DraftEnvelope;
  try {
    local = parseLocalEnvelope(item);
  } catch (error) {
    // Held, not blocked: nothing was closed on the server.
    if (error instanceof PinnedDefinitionError) {
      const hold = `UPDATE drafts SET upload_issue = 'invalid_definition_pin' WHERE ${UNCHANGED} AND ${OPEN}`;
      await db.runAsync(hold, asRead(item));
    }
    throw error;
  }
  if (!item.project_id || !item.death_id || !isOffsetTimestamp(item.updated_at)) throw new Error('invalid_local_draft');
  const consent = await consentForDraft(db, item);
  if (isRefused(local.data, consent?.record.envelope.decision)) {
    // It goes when it is completed, unless it was sent from elsewhere: the family may have agreed since.
    if (item.server_draft_id) await fetchCopyOf(accountId, db, item);
    return nothingDone(item.id);
  }
  if (!hasUnsentChanges(item)) return takeOver(db, item, await fetchCopyOf(accountId, db, item));
  let held: FetchedServerDraft | undefined;
  if (item.server_draft_id) {
    held = await fetchCopyOf(accountId, db, item);
    // Once it is finished the server would begin another one, and after a refusal have again what was taken back.
    if (!held) return nothingDone(item.id);
  } else {
    const { state, my_draft_id: begunId } = (await unlessRefused(fetchCase(accountId, item))) ?? {};
    // Begun elsewhere too, or here when no reply came back.
    if (isText(begunId)) held = await unlessRefused(fetchServerDraft(accountId, begunId, item.project_id));
    // After a refusal somebody may have begun anew.
    if ((state === 'refused' || held) && (await isRefusedSince(accountId, item, local))) {
      await blockSync(db, item);
      return nothingDone(item.id);
    }
  }
  return held ? sendOver(accountId, db, item, local, held) : pushSnapshot(accountId, db, item, local);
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
        prefill, server_draft_id, base_updated_at, base_answers, draft_sync_dirty, draft_sync_blocked)
      SELECT ?, ?, ?, ?, 0, ?, ?, ?, ?, ?, ?, ?, ?, 0, 0
      WHERE NOT EXISTS (SELECT 1 FROM drafts WHERE (death_id = ? AND NOT ${IS_SENT_COPY}) OR id = ?)`,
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
        JSON.stringify(answersHeld(envelope)),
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
  const result = async ({ conflict, message }: Pick<DraftSyncResult, 'conflict' | 'message'>) => ({
    ...settled(await getDraftRow(db, id)),
    conflict,
    message,
  });
  if (!isSynchronised(item)) return result(nothingDone(id));
  try {
    if (hasUnsentChanges(item)) return result(await syncDraftSnapshot(accountId, db, item));
    if (detail.my_draft_id && detail.my_draft_id !== item.server_draft_id) return result(localKept(id));
    return result(await takeOver(db, item, await fetchCopyOf(accountId, db, item), defaults));
  } catch (error) {
    // What the server does not take, now or any more, the phone goes on with alone.
    if (error instanceof ApiError) return result(nothingDone(id));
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
