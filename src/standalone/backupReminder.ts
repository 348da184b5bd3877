// Records of standalone mode exist only on this phone: when the user is reminded to back them up.
import { DAY_MS, parseTime } from '../lib/dates';
import type { StoreHandle } from '../model/storeHandle';
import { getMeta } from '../store/db/meta';
import { BACKUP_REMINDER_DAYS, STANDALONE_AGE_WARNING_DAYS } from './project';

export const LAST_BACKUP_META_KEY = 'standalone:last_backup_at';

export async function lastBackupAt(db: StoreHandle): Promise<string | null> {
  const time = await getMeta(db, LAST_BACKUP_META_KEY);
  return typeof time === 'string' ? time : null;
}

/** Whole days that have passed; null without a readable time. */
export function daysSince(time: string | null | undefined, now: number | Date): number | null {
  const since = parseTime(time);
  return Number.isNaN(since) ? null : Math.max(0, Math.floor((Number(now) - since) / DAY_MS));
}

export const isOverAgeLimit = (time: string | null | undefined, now: number | Date): boolean =>
  (daysSince(time, now) ?? 0) > STANDALONE_AGE_WARNING_DAYS;

interface BackupSituation {
  lastBackupAt: string | null;
  oldestRecordAt: string | null;
  recordCount: number;
}

interface BackupReminder {
  due: boolean;
  /** Days since the last backup; null when there was none. */
  days: number | null;
}

export function backupReminder(
  { lastBackupAt: lastAt, oldestRecordAt, recordCount }: BackupSituation,
  now: number | Date,
): BackupReminder {
  if (recordCount === 0) return { due: false, days: null };
  const days = daysSince(lastAt, now);
  return { due: (days ?? daysSince(oldestRecordAt, now) ?? 0) >= BACKUP_REMINDER_DAYS, days };
}
