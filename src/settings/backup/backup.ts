import { utcIsoDay } from '../../lib/dates';
import { createTaskChain } from '../../lib/taskChain';
import { StoreLockedError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { APP_VERSION } from '../../platform/appVersion';
import { exportDatabase, withDatabaseFile } from '../../platform/database';
import { writeFile } from '../../platform/files';
import { quoted } from '../../platform/sqliteCopy';
import { LAST_BACKUP_META_KEY } from '../../standalone/backupReminder';
import { isStandaloneId, standaloneProjectId } from '../../standalone/project';
import { runAlone } from '../../store/db/dbTransaction';
import { setMeta } from '../../store/db/meta';
import { cacheFile, removeFile } from '../../store/media/mediaFiles';
import { shareAndDelete, whileInUse } from '../../store/media/sharedFiles';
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
  passphraseValid,
  REGISTRATION_META_PREFIXES,
  readHeader,
} from './backupFile';

const KEPT_TABLES: readonly string[] = [...BACKED_UP_TABLES, 'registrations', 'backup_info'];
const KEPT_META = `${metaKeysOf(DRAFT_META_PREFIXES, 'SELECT id FROM bak.drafts')}
  UNION ALL ${metaKeysOf(REGISTRATION_META_PREFIXES, 'SELECT client_death_id AS id FROM bak.registrations')}`;

/** Leaves only the work that the server doesn't have, and no trace of the rest in free pages. */
async function pruneToUnsent(db: StoreHandle): Promise<void> {
  const tables = await db.getAllAsync<{ name: string }>(
    "SELECT name FROM bak.sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
  );
  for (const { name } of tables) {
    if (name === 'meta') await db.execAsync(`DELETE FROM bak.meta WHERE key NOT IN (${KEPT_META})`);
    else if (!KEPT_TABLES.includes(name)) await db.execAsync(`DELETE FROM bak.${quoted(name)}`);
  }
  await db.execAsync('VACUUM bak');
}

async function writeHeader(db: StoreHandle, accountId: string, now: Date): Promise<void> {
  const rounds = await db.getFirstAsync('PRAGMA cipher_default_kdf_iter').catch(() => null);
  const header = {
    format: BACKUP_FORMAT,
    version: String(BACKUP_VERSION),
    app_version: APP_VERSION,
    created_at: now.toISOString(),
    kdf: 'sqlcipher-pbkdf2-hmac-sha512',
    kdf_iter: String(Object.values(rounds ?? {})[0] ?? ''),
    ...(isStandaloneId(accountId)
      ? { source_project_id: standaloneProjectId(accountId) }
      : { source_account_id: accountId }),
  };
  await db.execAsync('CREATE TABLE bak.backup_info (key TEXT PRIMARY KEY NOT NULL, value TEXT NOT NULL)');
  for (const row of Object.entries(header))
    await db.runAsync('INSERT INTO bak.backup_info (key, value) VALUES (?, ?)', row);
}

/** One turn without any other statement: the file shows one moment, and nobody's rollback undoes its pruning. */
const withBackupFile = (
  db: StoreHandle,
  file: { uri: string; use: 'read' | 'create'; passphrase: string },
  work: (own: StoreHandle) => Promise<void>,
) =>
  withDatabaseFile(file.uri, file.use, (path) =>
    runAlone(db, async (own) => {
      try {
        await attach(own, path, backupKey(file.passphrase));
        await work(own);
      } finally {
        await detach(own);
      }
    }),
  );

const backupUri = (now: Date): string => cacheFile(`tamsel-backup-${utcIsoDay(now)}.tsbak`);

/** Gives the file's URI; a failure leaves no file. */
export async function writeBackup(db: StoreHandle, accountId: string, passphrase: string, now: Date): Promise<string> {
  const uri = backupUri(now);
  try {
    // Empties what an earlier run left, and makes the cache folder if the system has removed it.
    await writeFile(uri, '');
    await withBackupFile(db, { uri, use: 'create', passphrase }, async (own) => {
      // A journal file would outlast a kill, under a name that no sweep looks for.
      await own.getFirstAsync('PRAGMA bak.journal_mode = MEMORY');
      // Where the library allows it, since compacting would keep the whole old file in memory. A failure deletes it anyway.
      await own.getFirstAsync('PRAGMA bak.journal_mode = OFF');
      await exportDatabase(own, 'bak');
      if (!isStandaloneId(accountId)) await pruneToUnsent(own);
      await writeHeader(own, accountId, now);
    });
    return uri;
  } catch (error) {
    await removeFile(uri);
    throw error;
  }
}

export async function verifyBackup(db: StoreHandle, uri: string, passphrase: string): Promise<void> {
  try {
    await withBackupFile(db, { uri, use: 'read', passphrase }, async (own) => {
      const isOurs = (await readHeader(own)).get('format') === BACKUP_FORMAT;
      if (!isOurs || !(await isIntact(own))) throw new BackupError('backup_unverified');
    });
  } catch {
    await removeFile(uri);
    throw new BackupError('backup_unverified');
  }
}

/** All of a day have the same file, and the settings that are opened anew don't show that one is under way. */
const inTurn = createTaskChain();

export async function backupAndShare(
  db: StoreHandle,
  accountId: string,
  passphrase: string,
  now: Date = new Date(),
): Promise<void> {
  if (!passphraseValid(passphrase)) throw new BackupError('passphrase_short');
  const backUp = async () => {
    const uri = await writeBackup(db, accountId, passphrase, now);
    await verifyBackup(db, uri, passphrase);
    await shareAndDelete(uri, 'application/octet-stream');
  };
  await inTurn(() => whileInUse(backupUri(now), backUp));
  if (!isStandaloneId(accountId)) return;
  await setMeta(db, LAST_BACKUP_META_KEY, now.toISOString()).catch((error: unknown) => {
    // A minute in the other app locks the store. The backup is made all the same; only the reminder doesn't know.
    if (!(error instanceof StoreLockedError)) throw error;
  });
}
