// The cause of death that a coder assigned on the phone to an interview that has not been sent yet.
import type { StoreHandle } from '../../model/storeHandle';
import { REFUSAL_QUESTIONS } from '../consent/consentAnswers';

/** JSON columns hold the text as it was saved. */
export interface OfflineCodingRecord {
  client_draft_id: string;
  certificate: string;
  result: string | null;
  codedit_result: string | null;
  process_token: string;
  certificate_digest: string | null;
  result_digest: string | null;
  ucod_code: string | null;
  ucod_uri: string | null;
  status: 'draft' | 'coded' | 'rejected';
  coder_profile_updated_at: string | null;
  device_uuid: string | null;
  provenance?: string | null;
  answers_sha256?: string | null;
  created_at: string;
  updated_at: string;
}

export interface OfflineCodingCase {
  client_draft_id: string;
  org_unit_id: string | null;
  completed_at: string | null;
  updated_at: string;
  offline_status: OfflineCodingRecord['status'] | null;
}

const COLUMNS = [
  'client_draft_id',
  'certificate',
  'result',
  'codedit_result',
  'process_token',
  'certificate_digest',
  'result_digest',
  'ucod_code',
  'ucod_uri',
  'status',
  'coder_profile_updated_at',
  'device_uuid',
  'provenance',
  'answers_sha256',
  'created_at',
  'updated_at',
] as const satisfies (keyof OfflineCodingRecord)[];

const REPLACED = COLUMNS.filter((column) => column !== 'client_draft_id' && column !== 'created_at');

const SAVE = `INSERT INTO offline_coding (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map(() => '?').join(', ')})
  ON CONFLICT (client_draft_id) DO UPDATE SET ${REPLACED.map((column) => `${column} = excluded.${column}`).join(', ')}`;

/** Offered for coding on the phone: completed, not held back, and without a copy on the server. */
const CODEABLE = 'd.completed = 1 AND d.upload_issue IS NULL AND d.server_draft_id IS NULL';

/** After a refusal there is nothing to code. */
const HAS_ANSWERS = `EXISTS (SELECT 1 FROM json_each(d.envelope, '$.data')
  WHERE key NOT IN (${REFUSAL_QUESTIONS.map((name) => `'${name}'`).join(', ')}))`;

/** A later save keeps the time of the first. */
export async function saveOfflineCoding(db: StoreHandle, record: OfflineCodingRecord): Promise<void> {
  await db.runAsync(
    SAVE,
    COLUMNS.map((column) => record[column] ?? null),
  );
}

export const getOfflineCoding = (db: StoreHandle, clientDraftId: string): Promise<OfflineCodingRecord | null> =>
  db.getFirstAsync(`SELECT ${COLUMNS.join(', ')} FROM offline_coding WHERE client_draft_id = ?`, [clientDraftId]);

export async function deleteOfflineCoding(db: StoreHandle, clientDraftId: string): Promise<void> {
  await db.runAsync('DELETE FROM offline_coding WHERE client_draft_id = ?', [clientDraftId]);
}

export const listOfflineCodingCases = (db: StoreHandle): Promise<OfflineCodingCase[]> =>
  db.getAllAsync(`SELECT d.id AS client_draft_id, d.org_unit_id, json_extract(d.envelope, '$.completedAt') AS completed_at,
      d.updated_at, c.status AS offline_status
    FROM drafts d LEFT JOIN offline_coding c ON c.client_draft_id = d.id
    WHERE ${CODEABLE} AND ${HAS_ANSWERS} ORDER BY d.updated_at DESC`);

export const getOfflineCodingCase = (
  db: StoreHandle,
  clientDraftId: string,
): Promise<{
  client_draft_id: string;
  org_unit_id: string | null;
  envelope: string;
  started_at: string | null;
  completed_at: string | null;
} | null> =>
  db.getFirstAsync(
    `SELECT d.id AS client_draft_id, d.org_unit_id, d.envelope, json_extract(d.envelope, '$.startedAt') AS started_at,
      json_extract(d.envelope, '$.completedAt') AS completed_at
    FROM drafts d WHERE d.id = ? AND ${CODEABLE}`,
    [clientDraftId],
  );
