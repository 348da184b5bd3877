// A draft's one SmartVA outcome: the result with what it was computed from, or the code of the last failure.
import { parseTime } from '../../lib/dates';
import { isRecord, isText } from '../../lib/guards';
import type { StoreHandle } from '../../model/storeHandle';
import type { SmartVaProjection } from './projection';
import { isSymptomLabel } from './symptomLabels';

export interface LocalSmartVaResult {
  draft_id: string;
  /**
   * Decides which columns count: a ready row needs a result and an engine version, an error row
   * needs a known error code.
   */
  status: 'ready' | 'error';
  /** A `SmartVaProjection` as JSON. */
  result_json: string | null;
  error_code: string | null;
  answers_sha256: string;
  options_digest: string;
  engine_version: string | null;
  /**
   * In the table this is the time of the draft's first outcome, while `updated_at` moves with each
   * later one.
   */
  created_at: string;
  updated_at: string;
}

/** What a run started on, and when. */
interface Run {
  draftId: string;
  answersSha: string;
  optionsDigest: string;
  /**
   * In `runLocalSmartVa` a success carries the time taken before scoring, a failure the time at
   * which it was caught.
   */
  at: string;
}

/**
 * `safeReference` cuts the symptom list to this length before saving, and `isStorable` refuses
 * longer ones. Both must use the same limit, or a long list would fail the save.
 */
export const MAX_SYMPTOMS = 525;
const MAX_RESULT_LENGTH = 48_000;

/**
 * A code that is missing here is saved as 'engine_error', and a stored row that carries it reads
 * as none. Removing a code therefore hides the rows already saved with it.
 */
const FAILURE_CODES: unknown[] = [
  'unavailable',
  'init_failed',
  'engine_error',
  'native_error',
  'input_invalid',
  'answers_changed',
  'options_unavailable',
];

/**
 * The column list, the placeholders and the bound values all follow this order. The type check
 * catches a misspelt column but not an omitted one.
 */
const COLUMNS = [
  'draft_id',
  'status',
  'result_json',
  'error_code',
  'answers_sha256',
  'options_digest',
  'engine_version',
  'created_at',
  'updated_at',
] as const satisfies (keyof LocalSmartVaResult)[];

const REPLACED = COLUMNS.filter((column) => column !== 'draft_id' && column !== 'created_at');

/**
 * Each draft has one row, so the conflict needs `draft_id` to be unique in the table. A failure
 * after a success replaces it fully: the earlier result and engine version become null.
 */
const SAVE = `INSERT INTO local_smartva (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map(() => '?').join(', ')})
  ON CONFLICT (draft_id) DO UPDATE SET ${REPLACED.map((column) => `${column} = excluded.${column}`).join(', ')}`;

const isTime = (value: unknown) => isText(value) && !Number.isNaN(parseTime(value));
const areTextOrNull = (...values: unknown[]) => values.every((value) => value === null || isText(value));
const isListOf = (value: unknown, least: number, most: number, isItem: (item: unknown) => boolean) =>
  Array.isArray(value) && value.length >= least && value.length <= most && value.every(isItem);

/**
 * The rank must be a number: '1' as text is refused. The same rank may occur twice as far as this
 * check goes.
 */
const isCause = (value: unknown) =>
  isRecord(value) &&
  [1, 2, 3].some((rank) => rank === value.rank) &&
  areTextOrNull(value.cause, value.icd10, value.likelihood);

/**
 * Unknown symptom texts make the whole result unfit instead of being dropped, so the caller has to
 * remove them first, as `safeReference` does. A projection without a result passes, because its
 * three causes are present with null fields.
 */
const isStorable = (result: unknown): result is SmartVaProjection =>
  isRecord(result) &&
  areTextOrNull(result.age, result.gender, result.module, result.cause34, result.icd10) &&
  isListOf(result.key_symptoms, 0, 3, (symptom) => symptom === null || isSymptomLabel(symptom)) &&
  isListOf(result.causes, 3, 3, isCause) &&
  isListOf(result.symptoms, 0, MAX_SYMPTOMS, isSymptomLabel);

/**
 * Applied both before a write and after a read, so tightening a rule here also makes older rows
 * read as none.
 */
function isValid(row: LocalSmartVaResult): boolean {
  if (!row.draft_id || !row.answers_sha256 || !row.options_digest) return false;
  if (!isTime(row.created_at) || !isTime(row.updated_at)) return false;
  if (row.status !== 'ready') return row.status === 'error' && FAILURE_CODES.includes(row.error_code);
  try {
    return Boolean(row.engine_version) && isStorable(JSON.parse(row.result_json ?? ''));
  } catch {
    // Stored text that is not valid JSON makes the row invalid; the reader gets no exception.
    return false;
  }
}

/** An invalid row reads as none, and stays until the next run overwrites it. */
export async function getLocalSmartVa(db: StoreHandle, draftId: string): Promise<LocalSmartVaResult | null> {
  const row = await db.getFirstAsync<LocalSmartVaResult>(
    `SELECT ${COLUMNS.join(', ')} FROM local_smartva WHERE draft_id = ?`,
    [draftId],
  );
  return row && isValid(row) ? row : null;
}

/** A failure has no engine version, so it is never current. */
export const isLocalSmartVaCurrent = (
  row: LocalSmartVaResult | null | undefined,
  answersSha256: string | null | undefined,
  optionsDigest: string | null | undefined,
  engineVersion: string | null | undefined,
): boolean =>
  Boolean(row && answersSha256 && optionsDigest && engineVersion) &&
  row?.engine_version === engineVersion &&
  row?.answers_sha256.toLowerCase() === answersSha256?.toLowerCase() &&
  row?.options_digest === optionsDigest;

/**
 * Also the base of a ready row, which passes a null code and overrides the status, the result and
 * the engine version.
 */
const failureRow = ({ draftId, answersSha, optionsDigest, at }: Run, code: string | null): LocalSmartVaResult => ({
  draft_id: draftId,
  status: 'error',
  result_json: null,
  error_code: code,
  answers_sha256: answersSha,
  options_digest: optionsDigest,
  engine_version: null,
  created_at: at,
  updated_at: at,
});

const write = (db: StoreHandle, row: LocalSmartVaResult) =>
  db.runAsync(
    SAVE,
    COLUMNS.map((column) => row[column]),
  );

/** Resolves to the row as this run wrote it; the stored one keeps its first `created_at`. */
export async function saveLocalSmartVaResult(
  db: StoreHandle,
  { result, engineVersion, ...run }: Run & { result: unknown; engineVersion: string },
): Promise<LocalSmartVaResult> {
  const json = JSON.stringify(result);
  const row: LocalSmartVaResult = {
    ...failureRow(run, null),
    status: 'ready',
    result_json: json,
    engine_version: engineVersion,
  };
  // Both checks come before the write, so a refused result leaves the stored row as it was.
  // `runLocalSmartVa` treats the TypeError as 'input_invalid'.
  if (!isValid(row)) throw new TypeError('SmartVA result metadata is invalid.');
  // Counts UTF-16 units, not bytes.
  if (json.length > MAX_RESULT_LENGTH) throw new TypeError('SmartVA result is too large.');
  await write(db, row);
  return row;
}

/** Writes nothing when the run can't be identified. */
export async function saveLocalSmartVaError(db: StoreHandle, { code, ...run }: Run & { code: string }): Promise<void> {
  const row = failureRow(run, FAILURE_CODES.includes(code) ? code : 'engine_error');
  if (isValid(row)) await write(db, row);
}

/**
 * A draft without a row is no error: the statement then deletes nothing.
 */
export async function deleteLocalSmartVa(db: StoreHandle, draftId: string): Promise<void> {
  await db.runAsync('DELETE FROM local_smartva WHERE draft_id = ?', [draftId]);
}
