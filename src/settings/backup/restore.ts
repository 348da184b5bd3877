import { StoreLockedError } from '../../model/errors';
import type { SqlValue, StoreHandle } from '../../model/storeHandle';
import { withDatabaseFile } from '../../platform/database';
import { quoted } from '../../platform/sqliteCopy';
import { isStandaloneId, standaloneProjectId } from '../../standalone/project';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { runAlone, runInTransaction } from '../../store/db/dbTransaction';
import { META } from '../../store/db/metaKeys';
import { deleteDraftForGood } from '../../store/drafts/draftLifecycle';
import { isDraftOpen } from '../../store/drafts/openDrafts';
import { removeFile } from '../../store/media/mediaFiles';
import {
  attach,
  BACKED_UP_TABLES,
  BACKUP_FORMAT,
  BACKUP_VERSION,
  BackupError,
  backupKey,
  DRAFT_META_PREFIXES,
  detach,
  isIntact,
  metaKeysOf,
  REGISTRATION_META_PREFIXES,
  readHeader,
} from './backupFile';

/** Counted in drafts and queued registrations. */
export interface RestoreResult {
  restored: number;
  skipped: number;
  /** Some should have been replaced, and are open on the phone. */
  keptOpen?: true;
}

type Table = (typeof BACKED_UP_TABLES)[number] | 'registrations';

/** Questions about interviews that differ, by the side on which they are newer; what isn't answered yet is asked. */
export type RestoreAnswers = Partial<Record<'newer_in_file' | 'newer_local', boolean>>;

/** A standalone backup also holds the coder's note, unfinished certificate and grades; it is their only copy. */
const STANDALONE_META_PREFIXES = [...DRAFT_META_PREFIXES, META.codingNote, META.codingDraft, META.codingQuality];

/** Its parameter is a JSON list. */
const LISTED = 'SELECT value AS id FROM json_each(?)';
const INTERVIEW_COLUMN = {
  drafts: 'id',
  attachments: 'draft_id',
  offline_coding: 'client_draft_id',
  consent_records: 'client_draft_id',
} as const;

/** Only the store's own column names ever reach a statement. A coding gets a new row id. */
async function commonColumns(db: StoreHandle, table: Table): Promise<string[]> {
  const namesIn = async (schema: string) =>
    (await db.getAllAsync<{ name: string }>(`PRAGMA ${schema}.table_info(${table})`)).map(({ name }) => name);
  const inFile = await namesIn('bak');
  return (await namesIn('main')).filter(
    (name) => inFile.includes(name) && !(table === 'offline_coding' && name === 'id'),
  );
}

const idsOf = async (db: StoreHandle, select: string, params: SqlValue[] = []): Promise<string[]> =>
  (await db.getAllAsync<{ id: string }>(select, params)).map(({ id }) => id);

/** Adds what the phone lacks. With a project, the rows move into it. */
async function copyRows(db: StoreHandle, table: Table, column: string, list: string, project?: string): Promise<void> {
  const columns = await commonColumns(db, table);
  if (columns.length === 0) return;
  const moves = project !== undefined && columns.includes('project_id');
  const values = columns.map((name) => (moves && name === 'project_id' ? '?' : quoted(name)));
  await db.runAsync(
    `INSERT OR IGNORE INTO main.${table} (${columns.map(quoted).join(', ')})
    SELECT ${values.join(', ')} FROM bak.${table} WHERE ${column} IN (${LISTED})`,
    moves ? [project, list] : [list],
  );
}

const copyMetaOf = (db: StoreHandle, prefixes: readonly string[], list: string): Promise<unknown> =>
  db.runAsync(
    `INSERT OR IGNORE INTO main.meta (key, value) SELECT key, value FROM bak.meta
    WHERE key IN (${metaKeysOf(prefixes, LISTED)})`,
    prefixes.map(() => list),
  );

async function copyInterviews(db: StoreHandle, list: string, project?: string): Promise<void> {
  for (const table of BACKED_UP_TABLES) await copyRows(db, table, INTERVIEW_COLUMN[table], list, project);
}

/**
 * Deaths that wait to be registered. One that this phone has registered since isn't sent again, or it would undo later
 * corrections: its interviews go to the case that the server made of it.
 */
async function restoreRegistrations(db: StoreHandle): Promise<RestoreResult> {
  const all = await idsOf(db, 'SELECT client_death_id AS id FROM bak.registrations');
  const added = await idsOf(
    db,
    `SELECT client_death_id AS id FROM bak.registrations
    WHERE client_death_id NOT IN (SELECT client_death_id FROM main.registrations)
      AND '${META.registeredCase}' || client_death_id NOT IN (SELECT key FROM main.meta)
      AND project_id IS NOT NULL AND CASE WHEN json_valid(fields) THEN json_type(fields) END = 'object'`,
  );
  const list = JSON.stringify(added);
  await copyRows(db, 'registrations', 'client_death_id', list);
  await copyMetaOf(db, REGISTRATION_META_PREFIXES, list);
  const registered = (name: string) =>
    `(SELECT json_extract(value, '$.${name}') FROM main.meta WHERE key = '${META.registeredCase}' || client_death_id)`;
  await db.execAsync(
    `UPDATE main.drafts SET death_id = ${registered('death_id')}, unique_id = ${registered('unique_id')}
    WHERE death_id IS NULL AND project_id = ${registered('project_id')}`,
  );
  return { restored: added.length, skipped: all.length - added.length };
}

/** Interviews of the file that a refusal has emptied on the phone: no file or coding belongs to them any more. */
async function emptiedHere(db: StoreHandle): Promise<string[]> {
  const rows = await db.getAllAsync<{ id: string; answers: string | null }>(
    `SELECT id, ${member('envelope', 'data')} AS answers FROM main.drafts WHERE id IN (SELECT id FROM bak.drafts)`,
  );
  return rows.filter(({ answers }) => !holdsMoreThanRefusal(JSON.parse(answers ?? '{}'))).map(({ id }) => id);
}

/**
 * What is on the phone stays as it is. An interview that left it since, because the server has it, isn't sent again: that
 * would undo later corrections.
 */
async function restoreUnsent(db: StoreHandle): Promise<RestoreResult> {
  const isHere = 'id IN (SELECT id FROM main.drafts)';
  const hasLeft = `NOT ${isHere} AND '${META.draftConfig}' || id IN (SELECT key FROM main.meta)`;
  const ids = await idsOf(db, 'SELECT id FROM bak.drafts');
  const added = await idsOf(db, `SELECT id FROM bak.drafts WHERE NOT ${isHere} AND NOT (${hasLeft})`);
  const emptied = await emptiedHere(db);
  const present = await idsOf(db, `SELECT id FROM bak.drafts WHERE NOT (${hasLeft})`);
  const list = JSON.stringify(present.filter((id) => !emptied.includes(id)));
  await copyInterviews(db, list);
  await copyMetaOf(db, DRAFT_META_PREFIXES, list);
  // Another phone may have sent them since, so this one asks the server before it does.
  await db.runAsync(
    `INSERT OR IGNORE INTO main.meta (key, value) SELECT '${META.knownVersions}' || id, '[]' FROM (${LISTED})`,
    [JSON.stringify(added)],
  );
  const registrations = await restoreRegistrations(db);
  return {
    restored: added.length + registrations.restored,
    skipped: ids.length - added.length + registrations.skipped,
  };
}

const member = (column: string, path: string) =>
  `CASE WHEN json_valid(${column}) THEN json_extract(${column}, '$.${path}') END`;

/** The last time that anything changed which `differing` compares. */
const changedAt = (side: 'phone' | 'file') => {
  const times = [
    `${side}.updated_at`,
    member(`${side}.envelope`, 'completedAt'),
    member(`${side}.envelope`, 'reopenedAtV1[#-1]'),
    `${side}_coding.updated_at`,
    member(`${side}_note.value`, 'updated_at'),
  ];
  return `max(${times.map((time) => `COALESCE(julianday(${time}), 0)`).join(', ')})`;
};

/** Interviews that the phone and the file have with other answers, another state or another coding. */
const differing = (db: StoreHandle, source: string) =>
  db.getAllAsync<{ id: string; newer_in_file: number }>(
    `SELECT phone.id, ${changedAt('file')} > ${changedAt('phone')} AS newer_in_file
    FROM main.drafts phone JOIN bak.drafts file ON file.id = phone.id
      LEFT JOIN main.offline_coding phone_coding ON phone_coding.client_draft_id = phone.id
      LEFT JOIN bak.offline_coding file_coding ON file_coding.client_draft_id = phone.id
      LEFT JOIN main.meta phone_note ON phone_note.key = '${META.codingNote}' || phone.id
      LEFT JOIN bak.meta file_note ON file_note.key = '${META.codingNote}' || phone.id
    WHERE file.project_id = ? AND (
      ${member('phone.envelope', 'data')} IS NOT ${member('file.envelope', 'data')}
      OR phone.completed <> file.completed
      OR phone_coding.status IS NOT file_coding.status
      OR phone_coding.certificate IS NOT file_coding.certificate
      OR phone_coding.updated_at IS NOT file_coding.updated_at
      OR ${member('phone_note.value', 'content')} <> ${member('file_note.value', 'content')})`,
    [source],
  );

/** An interview comes whole from one side: the files and the cause of another version would belong to other answers. */
async function restoreStandalone(
  db: StoreHandle,
  source: string,
  target: string,
  answers: RestoreAnswers,
): Promise<RestoreResult> {
  const both = await differing(db, source);
  const wanted: string[] = [];
  for (const question of ['newer_in_file', 'newer_local'] as const) {
    const ids = both.filter((row) => (row.newer_in_file === 1) === (question === 'newer_in_file')).map(({ id }) => id);
    if (ids.length > 0 && answers[question] === undefined) throw new BackupError(question, ids.length);
    if (answers[question]) wanted.push(...ids);
  }
  // A form that is open would write its own answers back.
  const replaced = wanted.filter((id) => !isDraftOpen(id));
  for (const id of replaced) await deleteDraftForGood(db, id);
  const kept = both.map(({ id }) => id).filter((id) => !replaced.includes(id));
  const ids = await idsOf(db, 'SELECT id FROM bak.drafts WHERE project_id = ?', [source]);
  const here = new Set(await idsOf(db, 'SELECT id FROM main.drafts'));
  const list = JSON.stringify(ids.filter((id) => !kept.includes(id)));
  await copyInterviews(db, list, target);
  await copyMetaOf(db, STANDALONE_META_PREFIXES, list);
  // An interview ignores settings that name another project, and would lose its extensions and SmartVA options.
  await db.runAsync(
    `UPDATE main.meta SET value = json_replace(value, '$.projectId', ?)
    WHERE key IN (${metaKeysOf([META.draftConfig], LISTED)}) AND json_valid(value)`,
    [target, list],
  );
  const skipped = ids.filter((id) => here.has(id)).length;
  return { restored: ids.length - skipped, skipped, ...(replaced.length < wanted.length && { keptOpen: true }) };
}

/** Anybody can have made the file, and one interview that is no JSON would break the list of all. */
async function isReadable(db: StoreHandle): Promise<boolean> {
  const isObject = (column: string) =>
    `(typeof(${column}) = 'text' AND CASE WHEN json_valid(${column}) THEN json_type(${column}) = 'object' ELSE 0 END)`;
  const verdict = (await commonColumns(db, 'drafts')).includes('completion')
    ? `AND (completion IS NULL OR json_valid(completion))`
    : '';
  return (await db.getFirstAsync(`SELECT 1 FROM bak.drafts WHERE NOT (${isObject('envelope')} ${verdict})`)) === null;
}

async function attachWithHeader(db: StoreHandle, path: string, passphrase: string): Promise<Map<string, string>> {
  const open = (key: string) => attach(db, path, key).then(() => readHeader(db));
  const key = backupKey(passphrase);
  try {
    return await open(key);
  } catch (error) {
    if (key === passphrase) throw error;
    // Older backups took the letters as the keyboard wrote them.
    await detach(db);
    return open(passphrase);
  }
}

/** Attaches the file and gives its source project, once the file has proved to be whole and meant for this account. */
async function openBackup(db: StoreHandle, path: string, passphrase: string, accountId: string) {
  const unreadable = (error: unknown): never => {
    throw error instanceof StoreLockedError ? error : new BackupError('bad_passphrase_or_file');
  };
  const header = await attachWithHeader(db, path, passphrase).catch(unreadable);
  const project = header.get('source_project_id') ?? '';
  const account = header.get('source_account_id') ?? '';
  if (header.get('format') !== BACKUP_FORMAT || !(project || account)) throw new BackupError('bad_passphrase_or_file');
  if (Number(header.get('version')) > BACKUP_VERSION) throw new BackupError('unsupported_backup');
  if (isStandaloneId(accountId) ? !project : account !== accountId) throw new BackupError('wrong_account');
  const isSound = async () => (await isIntact(db)) && (await isReadable(db));
  if (!(await isSound().catch(unreadable))) throw new BackupError('bad_passphrase_or_file');
  return project;
}

export const isRestoreQuestion = (error: unknown): error is BackupError & { code: keyof RestoreAnswers } =>
  error instanceof BackupError && (error.code === 'newer_in_file' || error.code === 'newer_local');

/** All or nothing. Deletes the file, except when it fails with a question that the answers lack. */
export async function restoreBackup(
  db: StoreHandle,
  accountId: string,
  fileUri: string,
  passphrase: string,
  answers: RestoreAnswers = {},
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
            ? await restoreStandalone(tx, source, standaloneProjectId(accountId), answers)
            : await restoreUnsent(tx);
        });
      } finally {
        await runAlone(db, detach).catch(() => {});
      }
    });
  } catch (error) {
    if (!isRestoreQuestion(error)) await removeFile(fileUri);
    throw error;
  }
  await removeFile(fileUri);
  return result;
}
