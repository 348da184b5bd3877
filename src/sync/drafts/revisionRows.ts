// Revisions as they lie in the store: one row for each submitted interview, written only over the very text that was read.

import { isFilledText, isRecord, isSha256, isText } from '../../lib/guards';
import { readDefinitionPin } from '../../model/draft';
import type { RevisionReason, RevisionRow, RevisionState } from '../../model/revision';
import type { StoreHandle } from '../../model/storeHandle';

export const REVISION_REASON_CODES: readonly RevisionReason[] = [
  'interviewer_correction',
  'respondent_correction',
  'more_information',
  'finish_partial',
];
const STATES: readonly RevisionState[] = ['editing', 'ready', 'attention'];
const MAX_LISTED = 200;

export const isCompletion = (value: unknown): boolean =>
  isRecord(value) && typeof value.valid === 'boolean' && Array.isArray(value.issues);
const isTextOrNull = (value: unknown) => value === null || isText(value);

export function hasSoundPin(envelope: unknown): boolean {
  try {
    readDefinitionPin(envelope);
    return true;
  } catch {
    return false;
  }
}

function isRevisionRow(row: unknown): row is RevisionRow {
  if (!isRecord(row)) return false;
  const { draft_id, project_id, site_id, va_sid, death_id, envelope, reason_code, completion } = row;
  return (
    [draft_id, project_id, site_id, va_sid].every(isFilledText) &&
    (death_id === null || isFilledText(death_id)) &&
    STATES.some((state) => state === row.state) &&
    isRecord(envelope) &&
    envelope.id === draft_id &&
    isRecord(envelope.data) &&
    isRecord(row.prefill) &&
    (reason_code === null || REVISION_REASON_CODES.some((code) => code === reason_code)) &&
    [row.original_answers_sha256, row.answers_sha256].every((hash) => hash === null || isSha256(hash)) &&
    (row.original_answers === undefined || isRecord(row.original_answers)) &&
    (row.sent_hashes === undefined || (Array.isArray(row.sent_hashes) && row.sent_hashes.every(isSha256))) &&
    [row.frozen_json, row.refusal_code, row.original_outcome ?? null].every(isTextOrNull) &&
    (completion === null || isCompletion(completion))
  );
}

function parseRow(text: string): RevisionRow {
  let row: unknown;
  try {
    row = JSON.parse(text);
  } catch {
    // Told below.
  }
  if (!isRevisionRow(row)) throw new Error('invalid_revision_row');
  const read = { ...row, original_outcome: row.original_outcome ?? null };
  return hasSoundPin(row.envelope) ? read : { ...read, state: 'attention', refusal_code: 'invalid_definition_pin' };
}

/** A row with the text it was read from, which names it in every later write. */
export interface StoredRevision {
  text: string;
  row: RevisionRow;
}

export async function readRevision(db: StoreHandle, draftId: string): Promise<StoredRevision | null> {
  const stored = await db.getFirstAsync<{ row_json: string }>(
    'SELECT row_json FROM revision_drafts WHERE draft_id = ?',
    [draftId],
  );
  return stored && { text: stored.row_json, row: parseRow(stored.row_json) };
}

export const getRevisionRow = async (db: StoreHandle, draftId: string): Promise<RevisionRow | null> =>
  (await readRevision(db, draftId))?.row ?? null;

/** Newest first. */
export async function listLocalRevisions(db: StoreHandle): Promise<RevisionRow[]> {
  const rows = await db.getAllAsync<{ row_json: string }>(
    `SELECT row_json FROM revision_drafts ORDER BY updated_at DESC, draft_id LIMIT ${MAX_LISTED}`,
  );
  return rows.map(({ row_json }) => parseRow(row_json));
}

/** False when there is a row already. */
export async function insertRevision(db: StoreHandle, row: RevisionRow): Promise<boolean> {
  const { changes } = await db.runAsync(
    `INSERT INTO revision_drafts (draft_id, project_id, state, updated_at, row_json) VALUES (?, ?, ?, ?, ?)
    ON CONFLICT (draft_id) DO NOTHING`,
    [row.draft_id, row.project_id, row.state, row.updated_at, JSON.stringify(row)],
  );
  return changes > 0;
}

/** The text now stored, or null when the row is no longer what was read. */
export async function replaceRevision(db: StoreHandle, text: string, row: RevisionRow): Promise<string | null> {
  const next = JSON.stringify(row);
  const { changes } = await db.runAsync(
    'UPDATE revision_drafts SET state = ?, updated_at = ?, row_json = ? WHERE draft_id = ? AND row_json = ?',
    [row.state, row.updated_at, next, row.draft_id, text],
  );
  return changes > 0 ? next : null;
}
