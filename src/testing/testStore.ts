// A fresh account store for tests: every table, no key.
import type { Answers, DraftEnvelope } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { deleteDatabase, openDatabase } from '../platform/database';
import { guardHandle } from '../store/db/dbTransaction';
import { migrate } from '../store/db/schema';
import type { OfflineCodingRecord } from '../store/drafts/offlineCodingRows';

const NAME = 'test-store.db';
let count = 0;

export async function openTestStore(): Promise<StoreHandle> {
  const name = `${count++}-${NAME}`;
  await deleteDatabase(name);
  const connection = await openDatabase(name);
  await connection.execAsync('PRAGMA synchronous = OFF; PRAGMA journal_mode = MEMORY');
  await migrate(connection);
  return guardHandle(connection);
}

/** A draft as the questionnaire form saves it. */
export const testDraft = (id: string, data: Answers = {}, updatedAt = '2026-03-01T08:00:00.000Z'): DraftEnvelope => ({
  schemaVersion: 1,
  formVersion: '2022',
  id,
  instrumentId: 'va_who_2022',
  instrumentVersion: '1',
  currentSection: 'intro',
  createdAt: '2026-03-01T07:00:00.000Z',
  updatedAt,
  data,
});

/** A cause of death as it was coded on the phone. */
export const testCoding = (
  client_draft_id: string,
  change: Partial<OfflineCodingRecord> = {},
): OfflineCodingRecord => ({
  client_draft_id,
  certificate: '{}',
  result: null,
  codedit_result: null,
  process_token: 'token',
  certificate_digest: null,
  result_digest: null,
  ucod_code: null,
  ucod_uri: null,
  status: 'coded',
  coder_profile_updated_at: null,
  device_uuid: null,
  created_at: 'first',
  updated_at: 'first',
  ...change,
});
