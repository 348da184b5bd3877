// The tables of an account's database. A store of any earlier version is completed at every open: what is missing is
// added, nothing is ever dropped.
import type { StoreHandle } from '../../model/storeHandle';

type Connection = Pick<StoreHandle, 'execAsync' | 'runAsync' | 'getAllAsync'>;

const FIRST_TABLES = `
CREATE TABLE IF NOT EXISTS drafts (
  id TEXT PRIMARY KEY NOT NULL,
  project_id TEXT,
  site_id TEXT NOT NULL,
  org_unit_id TEXT,
  completed INTEGER NOT NULL DEFAULT 0,
  updated_at TEXT NOT NULL,
  envelope TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS meta (
  key TEXT PRIMARY KEY NOT NULL,
  value TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS coding_history_cache (
  mode TEXT NOT NULL,
  server_origin TEXT NOT NULL,
  user_id TEXT NOT NULL,
  project_id TEXT NOT NULL,
  access_fingerprint TEXT NOT NULL,
  offset INTEGER NOT NULL,
  page_limit INTEGER NOT NULL,
  total_count INTEGER NOT NULL,
  has_more INTEGER NOT NULL,
  fetched_at TEXT NOT NULL,
  case_count INTEGER NOT NULL,
  cases_json TEXT NOT NULL,
  PRIMARY KEY (mode, server_origin, user_id, project_id, access_fingerprint, offset)
);
CREATE INDEX IF NOT EXISTS ix_coding_history_cache_scope
  ON coding_history_cache (mode, server_origin, user_id, project_id, offset);
`;

const ADDED_DRAFT_COLUMNS: [column: string, sql: string][] = [
  [
    'completion',
    // Together, or a column that is there already would keep the second step from ever being made up for.
    `BEGIN;
     ALTER TABLE drafts ADD COLUMN completion TEXT;
     UPDATE drafts SET completion = '{"valid":true,"issues":[]}' WHERE completed = 1;
     COMMIT;`,
  ],
  ['death_id', 'ALTER TABLE drafts ADD COLUMN death_id TEXT'],
  ['unique_id', 'ALTER TABLE drafts ADD COLUMN unique_id TEXT'],
  ['client_death_id', 'ALTER TABLE drafts ADD COLUMN client_death_id TEXT'],
  ['prefill', 'ALTER TABLE drafts ADD COLUMN prefill TEXT'],
  ['upload_issue', 'ALTER TABLE drafts ADD COLUMN upload_issue TEXT'],
  ['upload_issue_unique_id', 'ALTER TABLE drafts ADD COLUMN upload_issue_unique_id TEXT'],
];

const ADDED_SYNC_COLUMNS: [column: string, sql: string][] = [
  ['server_draft_id', 'ALTER TABLE drafts ADD COLUMN server_draft_id TEXT'],
  ['base_updated_at', 'ALTER TABLE drafts ADD COLUMN base_updated_at TEXT'],
  // What the phone and the server had in common as of `base_updated_at`; null when that isn't known.
  ['base_answers', 'ALTER TABLE drafts ADD COLUMN base_answers TEXT'],
  ['draft_sync_dirty', 'ALTER TABLE drafts ADD COLUMN draft_sync_dirty INTEGER NOT NULL DEFAULT 1'],
  ['draft_sync_blocked', 'ALTER TABLE drafts ADD COLUMN draft_sync_blocked INTEGER NOT NULL DEFAULT 0'],
];

/** Earlier versions held drafts for this reason; nothing does any more. */
const RETIRED_ISSUE = 'hash_mismatch';

const CASE_TABLES = `
CREATE TABLE IF NOT EXISTS cases (
  death_id TEXT PRIMARY KEY NOT NULL,
  project_id TEXT,
  position INTEGER NOT NULL,
  row TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS registrations (
  client_death_id TEXT PRIMARY KEY NOT NULL,
  project_id TEXT,
  site_id TEXT NOT NULL,
  org_unit_id TEXT,
  fields TEXT NOT NULL,
  state TEXT NOT NULL DEFAULT 'pending',
  created_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS case_actions (
  client_id TEXT PRIMARY KEY NOT NULL,
  project_id TEXT,
  kind TEXT NOT NULL,
  death_id TEXT,
  client_death_id TEXT,
  body TEXT NOT NULL,
  state TEXT NOT NULL DEFAULT 'pending',
  created_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS revision_drafts (
  draft_id TEXT PRIMARY KEY NOT NULL,
  project_id TEXT NOT NULL,
  state TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  row_json TEXT NOT NULL
);
`;

const ERROR_LOG = `
CREATE TABLE IF NOT EXISTS error_log (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  at TEXT NOT NULL,
  app_version TEXT NOT NULL,
  route TEXT NOT NULL,
  what TEXT NOT NULL,
  device TEXT NOT NULL,
  android TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS ix_error_log_at ON error_log (at);
`;

const SYNCABLE = 'completed = 0 AND death_id IS NOT NULL AND draft_sync_blocked = 0 AND upload_issue IS NULL';

const DRAFT_INDEXES = `
CREATE INDEX IF NOT EXISTS ix_drafts_sync_selection ON drafts (project_id, id) WHERE ${SYNCABLE};
CREATE INDEX IF NOT EXISTS ix_drafts_sync_id ON drafts (id) WHERE ${SYNCABLE};
CREATE INDEX IF NOT EXISTS ix_drafts_case_lookup ON drafts (death_id, updated_at DESC, id) WHERE death_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS ix_revision_drafts_sync ON revision_drafts (state, draft_id);
`;

const ATTACHMENTS = `
CREATE TABLE IF NOT EXISTS attachments (
  id TEXT PRIMARY KEY NOT NULL,
  draft_id TEXT NOT NULL,
  project_id TEXT,
  question TEXT NOT NULL,
  kind TEXT NOT NULL,
  mime_type TEXT NOT NULL,
  ext TEXT NOT NULL,
  size_bytes INTEGER NOT NULL,
  duration_ms INTEGER,
  created_at TEXT NOT NULL,
  uploaded_at TEXT,
  data BLOB NOT NULL
);
CREATE INDEX IF NOT EXISTS ix_attachments_draft ON attachments (draft_id);
`;

const CODING_TABLES = `
CREATE TABLE IF NOT EXISTS offline_coding (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  client_draft_id TEXT NOT NULL UNIQUE,
  certificate TEXT NOT NULL,
  result TEXT,
  codedit_result TEXT,
  process_token TEXT NOT NULL,
  certificate_digest TEXT,
  result_digest TEXT,
  ucod_code TEXT,
  ucod_uri TEXT,
  status TEXT NOT NULL CHECK (status IN ('draft', 'coded', 'rejected')),
  coder_profile_updated_at TEXT,
  device_uuid TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS ix_offline_coding_draft ON offline_coding (client_draft_id);
CREATE TABLE IF NOT EXISTS local_smartva (
  draft_id TEXT PRIMARY KEY NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('ready', 'error')),
  result_json TEXT,
  error_code TEXT,
  answers_sha256 TEXT NOT NULL,
  options_digest TEXT NOT NULL,
  engine_version TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (status <> 'ready' OR (result_json IS NOT NULL AND engine_version IS NOT NULL))
);
`;

async function columnsOf(db: Connection, table: string): Promise<Set<string>> {
  const columns = await db.getAllAsync<{ name: string }>(`PRAGMA table_info(${table})`);
  return new Set(columns.map(({ name }) => name));
}

async function addMissing(db: Connection, table: string, added: [column: string, sql: string][]): Promise<void> {
  for (const [column, sql] of added) {
    if (!(await columnsOf(db, table)).has(column)) await db.execAsync(sql);
  }
}

/** Brings an open, keyed database to the current shape. A failure leaves what is done; the next open goes on from there. */
export async function migrate(db: Connection): Promise<void> {
  await db.execAsync(FIRST_TABLES);
  await addMissing(db, 'drafts', ADDED_DRAFT_COLUMNS);
  await db.runAsync('UPDATE drafts SET upload_issue = NULL, upload_issue_unique_id = NULL WHERE upload_issue = ?', [
    RETIRED_ISSUE,
  ]);
  await addMissing(db, 'drafts', ADDED_SYNC_COLUMNS);
  await db.execAsync(CASE_TABLES);
  await db.execAsync(ERROR_LOG);
  for (const table of ['drafts', 'cases', 'registrations', 'case_actions']) {
    await addMissing(db, table, [['project_id', `ALTER TABLE ${table} ADD COLUMN project_id TEXT`]]);
  }
  await db.execAsync(DRAFT_INDEXES);
  await db.execAsync(ATTACHMENTS);
  await db.execAsync('DELETE FROM attachments WHERE draft_id NOT IN (SELECT id FROM drafts)');
  await db.execAsync('DELETE FROM cases WHERE project_id IS NULL');
  await db.execAsync(CODING_TABLES);
  await addMissing(db, 'offline_coding', [
    ['provenance', 'ALTER TABLE offline_coding ADD COLUMN provenance TEXT'],
    ['answers_sha256', 'ALTER TABLE offline_coding ADD COLUMN answers_sha256 TEXT'],
  ]);
}
