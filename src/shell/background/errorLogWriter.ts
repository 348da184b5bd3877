/** Keeps the diagnostic log in an encrypted account store: whichever was opened first and is still open. */
import { DAY_MS } from '../../lib/dates';
import type { StoreHandle } from '../../model/storeHandle';
import {
  type ErrorLogEntry,
  MAX_ERROR_AGE_DAYS,
  MAX_ERRORS,
  pendingErrors,
  setErrorWriter,
} from '../../server/errorLog';
import { runInTransaction } from '../../store/db/dbTransaction';
import { firstUnlockedDb } from '../../store/db/interviewerDb';

interface ErrorRow {
  at: string;
  app_version: string;
  route: string;
  what: string;
  device: string;
  android: string;
}

/** All of them or none: what could not be stored is offered again as a whole. */
export const writeErrors = (db: StoreHandle, entries: readonly ErrorLogEntry[], now = Date.now()): Promise<void> =>
  runInTransaction(db, async (tx) => {
    for (const { at, appVersion, route, what, device, android } of entries) {
      await tx.runAsync(
        'INSERT INTO error_log (at, app_version, route, what, device, android) VALUES (?, ?, ?, ?, ?, ?)',
        [at, appVersion, route, what, device, android],
      );
    }
    const oldest = new Date(now - MAX_ERROR_AGE_DAYS * DAY_MS).toISOString();
    await tx.runAsync('DELETE FROM error_log WHERE at < ?', [oldest]);
    await tx.runAsync('DELETE FROM error_log WHERE id NOT IN (SELECT id FROM error_log ORDER BY id DESC LIMIT ?)', [
      MAX_ERRORS,
    ]);
  });

/** Newest first. */
export async function readErrors(db: StoreHandle): Promise<ErrorLogEntry[]> {
  const rows = await db.getAllAsync<ErrorRow>(
    'SELECT at, app_version, route, what, device, android FROM error_log ORDER BY id DESC LIMIT ?',
    [MAX_ERRORS],
  );
  return rows.map(({ app_version, ...row }) => ({ ...row, appVersion: app_version }));
}

/** What waits in memory and what is stored, newest first. */
export async function allErrors(): Promise<ErrorLogEntry[]> {
  const db = firstUnlockedDb();
  return [...pendingErrors().reverse(), ...(db ? await readErrors(db) : [])];
}

export function installErrorLog(): () => void {
  setErrorWriter(async (entries) => {
    const db = firstUnlockedDb();
    if (!db) return false;
    await writeErrors(db, entries);
    return true;
  });
  return () => setErrorWriter(undefined);
}
