// What happens to an interview between its first save and its deletion: completed, reopened, held back, reduced to a
// refusal, deleted with all that belongs to it. A draft that changed since it was read is never overwritten.
import { reduceNationalIdData } from '@corvelle/quellform/surface';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isRecord } from '../../lib/guards';
import type { Answers, DraftCompletion, DraftEnvelope, InterviewPrefill } from '../../model/draft';
import { HOLDS, type Hold, type UploadIssue } from '../../model/draftHolds';
import type { StoreHandle } from '../../model/storeHandle';
import { refusalAnswers } from '../consent/consentAnswers';
import { runInTransaction } from '../db/dbTransaction';
import { deleteMeta } from '../db/meta';
import { META } from '../db/metaKeys';
import { createProjectStoreGuard } from '../db/projectStoreGuard';
import { deleteCoveredAttachments, pruneUnreferencedAttachments } from '../media/attachmentStore';
import { clearSendError } from '../sendErrors';
import { getDraftRow, isNeverSentDraft, mayGiveUp } from './draftLists';
import { acquireDraftUpload } from './localCodingLeases';
import { isDraftOpen } from './openDrafts';

/** The values of `upload_issue` that are solved so, as an SQL list. */
function solvedBy(solution: Hold['solvedBy']): string {
  const issues = Object.entries(HOLDS).filter(([, hold]) => hold.solvedBy === solution);
  return `(${issues.map(([issue]) => `'${issue}'`).join(', ')})`;
}

const SOLVED_BY_SAVING = solvedBy('saving');
const KEPT_REOPENINGS = 8;

/** SET clauses that release the holds that a save solves and leave the others. */
export const RELEASE_SOLVED_ISSUE = `
  upload_issue_unique_id = CASE WHEN upload_issue IN ${SOLVED_BY_SAVING} THEN NULL ELSE upload_issue_unique_id END,
  upload_issue = CASE WHEN upload_issue IN ${SOLVED_BY_SAVING} THEN NULL ELSE upload_issue END`;

async function readEnvelope(db: StoreHandle, draftId: string, condition = '1') {
  const row = await db.getFirstAsync<{ envelope: string }>(
    `SELECT envelope FROM drafts WHERE id = ? AND ${condition}`,
    [draftId],
  );
  return row && { text: row.envelope, envelope: JSON.parse(row.envelope) as DraftEnvelope };
}

export async function markCompleted(
  db: StoreHandle,
  draftId: string,
  { valid, issues }: DraftCompletion,
): Promise<void> {
  const stored = await readEnvelope(db, draftId);
  if (!stored) return;
  const envelope: DraftEnvelope = { ...stored.envelope, completedAt: localDateTimeWithOffset() };
  if (envelope.data) envelope.data = reduceNationalIdData(envelope.data);
  const { changes } = await db.runAsync(
    `UPDATE drafts SET envelope = ?, completed = 1, completion = ?, ${RELEASE_SOLVED_ISSUE}
    WHERE id = ? AND envelope = ?`,
    [JSON.stringify(envelope), JSON.stringify({ valid, issues }), draftId, stored.text],
  );
  if (changes === 0) throw new Error('draft_conflict');
  await deleteMeta(db, [META.codingLeft + draftId]); // what was sent before is no longer what stands here
  await pruneUnreferencedAttachments(db, draftId, envelope.data);
}

/** What is left of a refused interview goes to the server, also when that was the first to know of the refusal. */
export async function completeRefusal(db: StoreHandle, draftId: string): Promise<void> {
  await markCompleted(db, draftId, { valid: true, issues: [] });
  await db.runAsync("UPDATE drafts SET upload_issue = NULL WHERE id = ? AND upload_issue = 'consent_refused'", [
    draftId,
  ]);
}

/** Gives a completed interview back to the interviewer, unless it is being sent or coded, or held back. */
export async function reopenCompletedDraft(
  db: StoreHandle,
  userId: string,
  draftId: string,
): Promise<'reopened' | 'gone' | 'busy'> {
  const release = acquireDraftUpload(userId, draftId);
  if (!release) return 'busy';
  try {
    const reopenable = 'completed = 1 AND upload_issue IS NULL';
    const stored = await readEnvelope(db, draftId, reopenable);
    if (!stored) return 'gone';
    const { completedAt: _, ...envelope } = stored.envelope;
    const earlier = Array.isArray(envelope.reopenedAtV1) ? envelope.reopenedAtV1 : [];
    const reopenedAtV1 = [...earlier, localDateTimeWithOffset()].slice(-KEPT_REOPENINGS);
    const { changes } = await db.runAsync(
      `UPDATE drafts SET envelope = ?, completed = 0, completion = NULL, draft_sync_dirty = 1
      WHERE id = ? AND envelope = ? AND ${reopenable}`,
      [JSON.stringify({ ...envelope, reopenedAtV1 }), draftId, stored.text],
    );
    return changes > 0 ? 'reopened' : 'gone';
  } finally {
    release();
  }
}

/** After the server refused it; its time of completion stays until the next one. */
export async function reopenDraft(db: StoreHandle, draftId: string): Promise<void> {
  await db.runAsync('UPDATE drafts SET completed = 0, completion = NULL, draft_sync_dirty = 1 WHERE id = ?', [draftId]);
}

/** Holds the interview back from sending. What the interviewer can mend also opens it again. */
export async function setDraftUploadIssue(db: StoreHandle, draftId: string, issue: UploadIssue): Promise<void> {
  await db.runAsync(
    `UPDATE drafts SET upload_issue = ?, upload_issue_unique_id = NULL,
      completed = CASE WHEN ? IN ${SOLVED_BY_SAVING} THEN 0 ELSE completed END WHERE id = ?`,
    [issue, issue, draftId],
  );
}

/** An interview without a registered case gets its reference from the server. */
export async function keepUniqueId(db: StoreHandle, draftId: string, uniqueId: string | undefined): Promise<void> {
  await db.runAsync('UPDATE drafts SET unique_id = COALESCE(unique_id, ?) WHERE id = ?', [uniqueId ?? null, draftId]);
}

export async function retryHeldDraft(db: StoreHandle, draftId: string): Promise<void> {
  await db.runAsync(
    `UPDATE drafts SET upload_issue = NULL, upload_issue_unique_id = NULL
    WHERE id = ? AND upload_issue IN ${solvedBy('sending')}`,
    [draftId],
  );
}

/**
 * When an interview resumes after consent was given: what it has answered already wins over the prefilled answers.
 * It opens at the given section.
 */
export async function restoreResumedPrefill(
  db: StoreHandle,
  draftId: string,
  prefill: InterviewPrefill | null,
  answers: Answers,
  currentSection?: string,
): Promise<void> {
  const stored = await readEnvelope(db, draftId);
  if (!stored) return;
  const { envelope: before } = stored;
  const envelope = { ...before, ...(currentSection && { currentSection }), data: { ...answers, ...before.data } };
  const { changes } = await db.runAsync(
    'UPDATE drafts SET envelope = ?, prefill = ?, draft_sync_dirty = 1 WHERE id = ? AND envelope = ?',
    [JSON.stringify(envelope), prefill && JSON.stringify(prefill), draftId, stored.text],
  );
  if (changes !== 1) throw new Error('draft_conflict');
}

function without(record: unknown, names: readonly string[]): unknown {
  if (!isRecord(record)) return record;
  return Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)));
}

/** Removes what a refused consent covers. One transaction, so that no answer saved meanwhile is lost. */
export async function stripDraftCovered(db: StoreHandle, draftId: string, fields: readonly string[]): Promise<void> {
  if (fields.length === 0) return;
  await runInTransaction(db, async (tx) => {
    const row = await tx.getFirstAsync<{ envelope: string; prefill: string | null }>(
      'SELECT envelope, prefill FROM drafts WHERE id = ?',
      [draftId],
    );
    if (!row) return;
    await deleteCoveredAttachments(tx, draftId, fields);
    const envelope: unknown = JSON.parse(row.envelope);
    const prefill: unknown = row.prefill ? JSON.parse(row.prefill) : null;
    if (isRecord(envelope)) envelope.data = without(envelope.data, fields);
    if (isRecord(prefill)) prefill.answers = without(prefill.answers, fields);
    await tx.runAsync(
      'UPDATE drafts SET envelope = ?, prefill = ?, base_answers = NULL, draft_sync_dirty = 1 WHERE id = ?',
      [JSON.stringify(envelope), row.prefill && JSON.stringify(prefill), draftId],
    );
  });
}

/** Not under an open form: it stores a file before the answer that names it. Completing the interview prunes again. */
export async function pruneDraftAttachments(db: StoreHandle, draftId: string): Promise<void> {
  const stored = await readEnvelope(db, draftId);
  if (stored && !isDraftOpen(draftId)) await pruneUnreferencedAttachments(db, draftId, stored.envelope.data);
}

async function deleteRecords(db: StoreHandle, draftId: string): Promise<void> {
  await db.runAsync('DELETE FROM attachments WHERE draft_id = ?', [draftId]);
  await db.runAsync('DELETE FROM offline_coding WHERE client_draft_id = ?', [draftId]);
  await db.runAsync('DELETE FROM local_smartva WHERE draft_id = ?', [draftId]);
}

/** Inside the caller's transaction: a refused interview keeps its refusal answers and its consent record, no more. */
export async function clearRefusedDraftInTransaction(tx: StoreHandle, draftId: string): Promise<void> {
  const row = await tx.getFirstAsync<{ envelope: string; updated_at: string }>(
    'SELECT envelope, updated_at FROM drafts WHERE id = ?',
    [draftId],
  );
  if (!row) return;
  const { codingTimelineV1: _, ...envelope } = JSON.parse(row.envelope) as DraftEnvelope;
  const data = refusalAnswers(envelope.data ?? {});
  // Later than the stored time even when the phone's clock is behind it.
  const updatedAt = new Date(Math.max(Date.now(), (Date.parse(row.updated_at) || 0) + 1)).toISOString();
  const { changes } = await tx.runAsync(
    `UPDATE drafts SET envelope = ?, updated_at = ?, prefill = NULL, base_answers = NULL, draft_sync_dirty = 1
    WHERE id = ? AND envelope = ? AND updated_at = ?`,
    [JSON.stringify({ ...envelope, data }), updatedAt, draftId, row.envelope, row.updated_at],
  );
  if (changes !== 1) throw new Error('draft_conflict');
  await deleteRecords(tx, draftId);
  await deleteMeta(
    tx,
    [META.resumeAfterConsent, META.codingNote, META.codingDraft, META.codingQuality, META.serverAttachments].map(
      (prefix) => prefix + draftId,
    ),
  );
}

export const clearRefusedDraft = (db: StoreHandle, draftId: string): Promise<void> =>
  runInTransaction(db, (tx) => clearRefusedDraftInTransaction(tx, draftId));

async function deleteDraftCompanions(db: StoreHandle, draftId: string): Promise<void> {
  await deleteMeta(
    db,
    [
      META.draftConsent,
      META.inheritedRefusal,
      META.standaloneConsent,
      META.codingNote,
      META.codingDraft,
      META.codingQuality,
      META.serverAttachments,
      META.replacedByNewer,
      META.knownVersions,
      META.codingLeft,
      META.codingRefused,
    ].map((prefix) => prefix + draftId),
  );
  await deleteRecords(db, draftId);
}

export async function deleteDraft(db: StoreHandle, draftId: string): Promise<void> {
  await db.runAsync('DELETE FROM drafts WHERE id = ?', [draftId]);
  await deleteDraftCompanions(db, draftId);
}

/** With its settings, which a revision of a sent interview still needs, and what stood in the way of sending it. */
export async function deleteDraftForGood(db: StoreHandle, draftId: string): Promise<void> {
  await deleteDraft(db, draftId);
  await deleteMeta(db, [META.draftConfig + draftId]);
  await clearSendError(db, draftId);
}

/**
 * After the server has acknowledged it: deletes the interview only if it still is what was sent. `offlineCoding` is the
 * on-phone coding that was sent with it, null when it had none.
 */
export async function deleteDraftSnapshot(
  db: StoreHandle,
  draftId: string,
  envelope: string,
  offlineCoding?: { updated_at: string } | null,
): Promise<boolean> {
  const coding = 'SELECT 1 FROM offline_coding WHERE client_draft_id = drafts.id';
  const condition =
    offlineCoding === undefined
      ? ''
      : offlineCoding === null
        ? `AND NOT EXISTS (${coding})`
        : `AND EXISTS (${coding} AND updated_at = ?)`;
  let deleted = false;
  await runInTransaction(db, async (tx) => {
    const { changes } = await tx.runAsync(`DELETE FROM drafts WHERE id = ? AND envelope = ? ${condition}`, [
      draftId,
      envelope,
      ...(offlineCoding ? [offlineCoding.updated_at] : []),
    ]);
    deleted = changes > 0;
    if (deleted) await deleteDraftCompanions(tx, draftId);
  });
  return deleted;
}

/**
 * After the interview was finished in the browser or on another phone. It stays when this phone has anything that the
 * finished one may lack: unsent changes, an unsent file or a coding. `hasArrived`: the finished one has all its answers.
 */
export async function deleteFinishedElsewhere(
  db: StoreHandle,
  draftId: string,
  envelope: string,
  hasArrived = false,
): Promise<boolean> {
  let deleted = false;
  await runInTransaction(db, async (tx) => {
    if (isDraftOpen(draftId)) return;
    const { changes } = await tx.runAsync(
      `DELETE FROM drafts WHERE id = ? AND envelope = ? AND completed = 0 AND (draft_sync_dirty = 0 OR ?)
        AND NOT EXISTS (SELECT 1 FROM attachments WHERE draft_id = drafts.id AND uploaded_at IS NULL
          AND instr(lower(envelope), lower(attachments.id)) > 0)
        AND NOT EXISTS (SELECT 1 FROM offline_coding WHERE client_draft_id = drafts.id)`,
      [draftId, envelope, Number(hasArrived)],
    );
    deleted = changes > 0;
    if (deleted) await deleteDraftCompanions(tx, draftId);
  });
  return deleted;
}

/**
 * The interviewer discards an interview. One that the server has seen in any way stays, unless the server no longer asks
 * for it or doesn't take it: otherwise it could never leave the phone.
 */
export async function deleteUnsentDraft(db: StoreHandle, draftId: string): Promise<boolean> {
  const row = await db.getFirstAsync<{ project_id: string | null }>('SELECT project_id FROM drafts WHERE id = ?', [
    draftId,
  ]);
  if (!row?.project_id) return false;
  const guard = createProjectStoreGuard(db, row.project_id);
  let deleted = false;
  await guard.runWrite(() =>
    runInTransaction(db, async (tx) => {
      guard.assertCurrent();
      const row = await getDraftRow(tx, draftId);
      if (!row || !((await isNeverSentDraft(tx, draftId)) || mayGiveUp(row))) return;
      await deleteDraftForGood(tx, draftId);
      deleted = true;
    }),
  );
  return deleted;
}

export async function invalidateCodingHistory(db: StoreHandle): Promise<void> {
  await db.execAsync('DELETE FROM coding_history_cache');
}
