// What writing and restoring a backup agree on. The file is an SQLCipher database keyed with the user's passphrase.
import type { StoreHandle } from '../../model/storeHandle';
import { META } from '../../store/db/metaKeys';

export const BACKUP_FORMAT = 'tamsel-collect-backup';
export const BACKUP_VERSION = 1;
export const MIN_PASSPHRASE_LENGTH = 12;

export const BACKED_UP_TABLES = ['drafts', 'attachments', 'offline_coding', 'consent_records'] as const;
export const DRAFT_META_PREFIXES: readonly string[] = [META.draftConsent, META.standaloneConsent, META.draftConfig];
/** A queued registration goes with the consent that was given for it, and with what the server said against it. */
export const REGISTRATION_META_PREFIXES: readonly string[] = [
  META.registrationConsent,
  META.registrationRefusal,
  META.sendError,
];

export type BackupErrorCode =
  | 'passphrase_short'
  | 'backup_unverified'
  | 'bad_passphrase_or_file'
  | 'unsupported_backup'
  | 'wrong_account'
  | 'newer_in_file'
  | 'newer_local';

export class BackupError extends Error {
  override name = 'BackupError';
  readonly code: BackupErrorCode;
  /** For "newer_in_file" and "newer_local": how many drafts that the phone and the backup have differ, and are newer there. */
  readonly count: number;

  constructor(code: BackupErrorCode, count = 0) {
    super(code);
    this.code = code;
    this.count = count;
  }
}

/** Keyboards write some letters in two ways, as "ढ़" or "é", and the phone that restores may have another one. */
export const backupKey = (passphrase: string): string => passphrase.normalize();

export const passphraseValid = (passphrase: string): boolean => backupKey(passphrase).length >= MIN_PASSPHRASE_LENGTH;

/** A subquery for the meta keys that belong to records; `ids`, which selects their ids, stands in it once for each prefix. */
export const metaKeysOf = (prefixes: readonly string[], ids: string): string =>
  prefixes.map((prefix) => `SELECT '${prefix}' || id FROM (${ids})`).join(' UNION ALL ');

export const attach = (db: StoreHandle, path: string, passphrase: string) =>
  db.runAsync('ATTACH DATABASE ? AS bak KEY ?', [path, passphrase]);

export const detach = (db: StoreHandle): Promise<void> => db.execAsync('DETACH DATABASE bak').catch(() => {});

export async function readHeader(db: StoreHandle): Promise<Map<string, string>> {
  const rows = await db.getAllAsync<{ key: string; value: string }>('SELECT key, value FROM bak.backup_info');
  return new Map(rows.map(({ key, value }) => [key, value]));
}

/** Reads every page of the attached file: a readable header says nothing of the interviews before it. */
export async function isIntact(db: StoreHandle): Promise<boolean> {
  const verdict = await db.getFirstAsync<{ quick_check: string }>('PRAGMA bak.quick_check(1)');
  return verdict?.quick_check === 'ok';
}
