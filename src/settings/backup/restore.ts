import { StoreLockedError } from '../../model/errors';
import type { SqlValue, StoreHandle } from '../../model/storeHandle';
import { withDatabaseFile } from '../../platform/database';
import { quoted } from '../../platform/sqliteCopy';
import { isStandaloneId, standaloneProjectId } from '../../standalone/project';
import { runAlone, runInTransaction } from '../../store/db/dbTransaction';
import { META } from '../../store/db/metaKeys';
import { removeFile } from '../../store/media/mediaFiles';
import {
  attach,
  BACKED_UP_TABLES,
  BACKUP_FORMAT,
  BACKUP_VERSION,
  BackupError,
  DRAFT_META_PREFIXES,
  detach,
  draftMetaKeys,
  isIntact,
  readHeader,
} from './backupFile';

/** Counted in drafts. */
export interface RestoreResult {
  restored: number;
  skipped: number;
}

type Table = (typeof BACKED_UP_TABLES)[number];

/** A standalone backup also holds the coder's note, unfinished certificate and grades; it is their only copy. */
const STANDALONE_META_PREFIXES = [...DRAFT_META_PREFIXES, META.codingNote, META.codingDraft, META.codingQuality];

const OF_SOURCE = 'WHERE project_id = ?';
const STANDALONE_FILTERS: Record<Table, string> = {
  drafts: OF_SOURCE,
  attachments: `WHERE draft_id IN (SELECT id FROM bak.drafts ${OF_SOURCE})`,
  offline_coding: `WHERE client_draft_id IN (SELECT id FROM bak.drafts ${OF_SOURCE})`,
  consent_records: OF_SOURCE,
};
const UNSENT_FILTERS: Record<Table, string> = {
  drafts: '',
  attachments: 'WHERE draft_id IN (SELECT id FROM bak.drafts)',
  offline_coding: 'WHERE client_draft_id IN (SELECT id FROM bak.drafts)',
  consent_records: 'WHERE client_draft_id IN (SELECT id FROM bak.drafts)',
};

/** Only the store's own column names ever reach a statement. A coding gets a new row id. */
async function commonColumns(db: StoreHandle, table: Table): Promise<string[]> {
  const namesIn = async (schema: string) =>
    (await db.getAllAsync<{ name: string }>(`PRAGMA ${schema}.table_info(${table})`)).map(({ name }) => name);
  const inFile = await namesIn('bak');
  return (await namesIn('main')).filter(
    (name) => inFile.includes(name) && !(table === 'offline_coding' && name === 'id'),
  );
}

const count = async (db: StoreHandle, from: string, params: SqlValue[] = []): Promise<number> =>
  (await db.getFirstAsync<{ n: number }>(`SELECT COUNT(*) AS n FROM ${from}`, params))?.n ?? 0;

async function countDrafts(db: StoreHandle, filter: string, params: SqlValue[] = []): Promise<RestoreResult> {
  const drafts = `(SELECT id FROM bak.drafts ${filter})`;
  const restored = await count(db, `${drafts} WHERE id NOT IN (SELECT id FROM main.drafts)`, params);
  return { restored, skipped: (await count(db, drafts, params)) - restored };
}

/** What is on the phone stays as it is. */
async function restoreUnsent(db: StoreHandle): Promise<RestoreResult> {
  const result = await countDrafts(db, '');
  for (const table of BACKED_UP_TABLES) {
    const columns = (await commonColumns(db, table)).map(quoted).join(', ');
    if (!columns) continue;
    await db.execAsync(
      `INSERT OR IGNORE INTO main.${table} (${columns}) SELECT ${columns} FROM bak.${table} ${UNSENT_FILTERS[table]}`,
    );
  }
  await db.execAsync(
    `INSERT OR IGNORE INTO main.meta (key, value) SELECT key, value FROM bak.meta WHERE key IN (${draftMetaKeys()})`,
  );
  return result;
}

async function restoreStandalone(
  db: StoreHandle,
  source: string,
  target: string,
  replace: boolean,
): Promise<RestoreResult> {
  const newer = await count(
    db,
    'main.drafts m JOIN bak.drafts b ON b.id = m.id WHERE b.project_id = ? AND m.updated_at > b.updated_at',
    [source],
  );
  if (newer > 0 && !replace) throw new BackupError('newer_local', newer);
  const { restored, skipped } = await countDrafts(db, OF_SOURCE, [source]);
  const insert = replace ? 'INSERT OR REPLACE' : 'INSERT OR IGNORE';
  for (const table of BACKED_UP_TABLES) {
    const columns = await commonColumns(db, table);
    if (columns.length === 0) continue;
    const values = columns.map((name) => (name === 'project_id' ? '?' : quoted(name)));
    await db.runAsync(
      `${insert} INTO main.${table} (${columns.map(quoted).join(', ')})
      SELECT ${values.join(', ')} FROM bak.${table} ${STANDALONE_FILTERS[table]}`,
      columns.includes('project_id') ? [target, source] : [source],
    );
  }
  // An interview ignores settings that name another project, and would lose its extensions and SmartVA options.
  const value = `CASE WHEN key GLOB '${META.draftConfig}*' AND json_valid(value) THEN json_replace(value, '$.projectId', ?) ELSE value END`;
  await db.runAsync(
    `${insert} INTO main.meta (key, value) SELECT key, ${value} FROM bak.meta
    WHERE key IN (${draftMetaKeys(OF_SOURCE, STANDALONE_META_PREFIXES)})`,
    [target, ...STANDALONE_META_PREFIXES.map(() => source)],
  );
  return replace ? { restored: restored + skipped, skipped: 0 } : { restored, skipped };
}

/** Attaches the file and gives its source project, once the file has proved to be whole and meant for this account. */
async function openBackup(db: StoreHandle, path: string, passphrase: string, accountId: string) {
  const unreadable = (error: unknown): never => {
    throw error instanceof StoreLockedError ? error : new BackupError('bad_passphrase_or_file');
  };
  const header = await attach(db, path, passphrase)
    .then(() => readHeader(db))
    .catch(unreadable);
  const project = header.get('source_project_id') ?? '';
  const account = header.get('source_account_id') ?? '';
  if (header.get('format') !== BACKUP_FORMAT || !(project || account)) throw new BackupError('bad_passphrase_or_file');
  if (Number(header.get('version')) > BACKUP_VERSION) throw new BackupError('unsupported_backup');
  if (isStandaloneId(accountId) ? !project : account !== accountId) throw new BackupError('wrong_account');
  if (!(await isIntact(db).catch(unreadable))) throw new BackupError('bad_passphrase_or_file');
  return project;
}

/** All or nothing. Deletes the file, except after "newer_local", when the user may want to replace after all. */
export async function restoreBackup(
  db: StoreHandle,
  accountId: string,
  fileUri: string,
  passphrase: string,
  replace = false,
): Promise<RestoreResult> {
  let result: RestoreResult = { restored: 0, skipped: 0 };
  let source = '';
  try {
    await withDatabaseFile(fileUri, 'read', async (path) => {
      try {
        await runAlone(db, async (own) => {
          source = await openBackup(own, path, passphrase, accountId);
        });
        await runInTransaction(db, async (tx) => {
          result = isStandaloneId(accountId)
            ? await restoreStandalone(tx, source, standaloneProjectId(accountId), replace)
            : await restoreUnsent(tx);
        });
      } finally {
        await runAlone(db, detach).catch(() => {});
      }
    });
  } catch (error) {
    if (!(error instanceof BackupError && error.code === 'newer_local')) await removeFile(fileUri);
    throw error;
  }
  await removeFile(fileUri);
  return result;
}
