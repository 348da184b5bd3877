// The encrypted stores of the phone's accounts: one database file each, unreadable until its user unlocks it with the
// PIN, and open from then until the app locks. Nothing else opens a store.
import { StoreLockedError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import type { UnsentWorkSummary } from '../../model/unsentWork';
import { databaseExists, deleteDatabase, openDatabase } from '../../platform/database';
import { countUnsentWork, countUnsentWorkByKind, type UnsentWorkCounts } from '../drafts/draftLists';
import { wipeMediaCache } from '../media/mediaFiles';
import { sweepExportLeftovers } from '../media/sharedFiles';
import { countCopiesForCoding, summariseWork } from '../unsentWork';
import { assertAccountStoreModeSafe } from './accountSlots';
import { guardHandle } from './dbTransaction';
import { clearPinResetGrant, clearProfileDeleteGrant, hasPinResetGrant, takePinResetGrant } from './grants';
import { migrate } from './schema';
import {
  buildPassphrase,
  checkedDataKey,
  createStoreSecret,
  failedAttempts,
  newDataKey,
  pinLockMs,
  pinLockRemainingMs,
  pinProblem,
  readPinWrap,
  readResetCopy,
  readStoreSecret,
  recordFailedAttempt,
  savePinWrap,
  saveResetCopy,
  setFailedAttempts,
  storeHash,
  unwrapDataKey,
  wrapDataKey,
} from './storeKeys';
import { forgetStoreKeys, recordPinLength, turnOffBiometric, turnOffScreenLock } from './unlockAids';

export { StoreLockedError };

export type UnlockResult =
  | { ok: true }
  | {
      ok: false;
      /** Failed attempts in a row, this one included. */
      failures: number;
      /** True only from the accounts module, when it deleted the account instead (`revoked`). */
      wipe: boolean;
      revoked?: true;
      /** How long no PIN will be tried. */
      lockedMs?: number;
      storeMissing?: true;
    };

const BUSY_TIMEOUT_MS = 5000;
const WRONG_KEY = /not a database|SQLITE_NOTADB|code 26|bad_pin/i;

const openStores = new Map<string, StoreHandle>();
const running = new Set<Promise<unknown>>();
const queues = new Map<string, Promise<unknown>>();

/**
 * Whatever opens a store, one after another for each user. From the start it counts as an open store, and a lock waits
 * for it.
 */
function inTurn<T>(userId: string, operation: () => Promise<T>): Promise<T> {
  const result = (queues.get(userId) ?? Promise.resolve()).then(operation);
  running.add(result);
  const end = () => {
    running.delete(result);
    if (queues.get(userId) === tail) queues.delete(userId);
  };
  const tail = result.then(end, end);
  queues.set(userId, tail);
  return result;
}

const fileOf = async (userId: string) => `iv_${await storeHash(userId)}.db`;

/** When nobody can tell, the file counts as present: its keys must not be thrown away on a guess. */
const fileMissing = async (userId: string) => !(await databaseExists(await fileOf(userId)).catch(() => true));

const closeQuietly = (handle: StoreHandle | undefined) => handle?.closeAsync().catch(() => {});

async function openKeyed(userId: string, key: string): Promise<StoreHandle> {
  const connection = await openDatabase(await fileOf(userId));
  try {
    await connection.execAsync(`PRAGMA key = '${checkedDataKey(key)}';`);
    await connection.getFirstAsync('SELECT count(*) AS n FROM sqlite_master'); // a wrong key shows here
    await connection.execAsync(`PRAGMA busy_timeout = ${BUSY_TIMEOUT_MS};`);
    await migrate(connection);
    return guardHandle(connection);
  } catch (error) {
    await closeQuietly(connection);
    throw error;
  }
}

async function saveVerifiedPinWrap(userId: string, secret: string, pin: string, dataKey: string): Promise<void> {
  const wrap = await wrapDataKey(secret, pin, dataKey);
  if ((await unwrapDataKey(secret, pin, wrap)) !== dataKey) throw new Error('wrap_check_failed');
  await savePinWrap(userId, wrap);
}

export const hasInterviewerStore = async (userId: string): Promise<boolean> => (await readStoreSecret(userId)) !== null;

export const createInterviewerDb = (userId: string, pin: string): Promise<void> =>
  inTurn(userId, () => create(userId, pin));

async function create(userId: string, pin: string): Promise<void> {
  await assertAccountStoreModeSafe(userId);
  if (await hasInterviewerStore(userId)) throw new Error('store_exists');
  await deleteInterviewerDb(userId);
  let handle: StoreHandle;
  try {
    const secret = await createStoreSecret(userId);
    const dataKey = await newDataKey();
    await saveVerifiedPinWrap(userId, secret, pin, dataKey);
    await saveResetCopy(userId, dataKey);
    handle = await openKeyed(userId, dataKey);
  } catch (error) {
    await deleteInterviewerDb(userId).catch(() => {});
    throw error;
  }
  try {
    await setFailedAttempts(userId, 0);
  } catch (error) {
    await closeQuietly(handle);
    throw error;
  }
  openStores.set(userId, handle);
}

/** A wrong PIN is a result, not a failure. */
export const unlockInterviewerDb = (userId: string, pin: string): Promise<UnlockResult> =>
  inTurn(userId, () => unlock(userId, pin));

async function unlock(userId: string, pin: string): Promise<UnlockResult> {
  await assertAccountStoreModeSafe(userId);
  if (isUnlocked(userId)) {
    clearPinResetGrant(userId);
    return { ok: true };
  }
  const secret = await readStoreSecret(userId);
  if (secret === null) throw new StoreLockedError();
  if (await fileMissing(userId)) return { ok: false, failures: 0, wipe: false, storeMissing: true };
  const remaining = await pinLockRemainingMs(userId);
  if (remaining > 0) return { ok: false, failures: await failedAttempts(userId), wipe: false, lockedMs: remaining };

  const failures = await recordFailedAttempt(userId);
  const wrap = await readPinWrap(userId);
  let key: string | null;
  let handle: StoreHandle | undefined;
  try {
    key = wrap === null ? buildPassphrase(secret, pin) : await unwrapDataKey(secret, pin, wrap);
    if (key === null) throw new Error('bad_pin');
    handle = await openKeyed(userId, key);
    await setFailedAttempts(userId, 0);
  } catch (error) {
    await closeQuietly(handle);
    if (WRONG_KEY.test(error instanceof Error ? error.message : String(error))) {
      const lockedMs = pinLockMs(failures);
      return { ok: false, failures, wipe: false, ...(lockedMs > 0 && { lockedMs }) };
    }
    await setFailedAttempts(userId, failures - 1).catch(() => {});
    throw error;
  }
  openStores.set(userId, handle);
  clearPinResetGrant(userId);
  await keepKeyCopies(userId, secret, pin, key, wrap !== null).catch(() => {});
  await wipeMediaCache();
  return { ok: true };
}

/** Completes the keys of stores from before the PIN wrap and the reset copy. The next unlock makes up for a failure. */
async function keepKeyCopies(userId: string, secret: string, pin: string, key: string, wrapped: boolean) {
  if ((await readResetCopy(userId)) !== key) await saveResetCopy(userId, key);
  if (!wrapped) await saveVerifiedPinWrap(userId, secret, pin, key);
}

/** Sets a new PIN without the old one; allowed for a few minutes after the server has confirmed the password. */
export const resetInterviewerPin = (userId: string, newPin: string): Promise<void> =>
  inTurn(userId, () => resetPin(userId, newPin));

async function resetPin(userId: string, newPin: string): Promise<void> {
  await assertAccountStoreModeSafe(userId);
  if (!hasPinResetGrant(userId)) throw new Error('pin_reset_not_allowed');
  if (pinProblem(newPin, newPin)) throw new Error('bad_pin');
  const secret = await readStoreSecret(userId);
  const dataKey = await readResetCopy(userId);
  if (secret === null || dataKey === null || (await fileMissing(userId))) throw new Error('pin_reset_unavailable');

  const handle = openStores.get(userId) ?? (await openKeyed(userId, dataKey));
  try {
    await saveVerifiedPinWrap(userId, secret, newPin, dataKey);
  } catch (error) {
    if (openStores.get(userId) !== handle) await closeQuietly(handle);
    throw error;
  }
  takePinResetGrant(userId);
  openStores.set(userId, handle);
  await setFailedAttempts(userId, 0);
  await turnOffBiometric(userId);
  await turnOffScreenLock(userId);
  await recordPinLength(userId, newPin.length).catch(() => {});
}

/** Closes every open store. Fails when one could not be closed; that one stays open and usable. */
export async function lockAll(): Promise<void> {
  clearPinResetGrant();
  clearProfileDeleteGrant();
  await Promise.allSettled(running);
  const failures: unknown[] = [];
  await Promise.all(
    [...openStores].map(async ([userId, handle]) => {
      openStores.delete(userId);
      try {
        await handle.closeAsync();
      } catch (error) {
        if (!openStores.has(userId)) openStores.set(userId, handle);
        failures.push(error);
      }
    }),
  );
  await wipeMediaCache();
  if (failures.length > 0) throw failures[0];
}

export async function deleteInterviewerDb(userId: string): Promise<void> {
  const handle = openStores.get(userId);
  openStores.delete(userId);
  await closeQuietly(handle);
  // A file that cannot be deleted is unreadable once its keys are gone.
  await deleteDatabase(await fileOf(userId)).catch(() => {});
  await forgetStoreKeys(userId);
  await wipeMediaCache();
  await sweepExportLeftovers(); // not at a lock: another app may still be reading the file that it was given
}

/** Clears what is left of a store whose file is gone, so that a new one can be created. */
export async function resetMissingStore(userId: string): Promise<void> {
  if (!(await fileMissing(userId))) throw new Error('store_present');
  await deleteInterviewerDb(userId);
}

/** The open store. Ask each time; never hold it across a lock. */
export async function openInterviewerDb(userId: string): Promise<StoreHandle> {
  await assertAccountStoreModeSafe(userId);
  const handle = openStores.get(userId);
  if (!handle) throw new StoreLockedError();
  return handle;
}

export const isUnlocked = (userId: string): boolean => openStores.has(userId);

/** The open store without asking in which slot the account lies. */
export const unlockedDb = (userId: string): StoreHandle | undefined => openStores.get(userId);

/** True also while a store is being created, unlocked or given a new PIN. */
export const anyUnlocked = (): boolean => openStores.size > 0 || running.size > 0;

export const firstUnlockedDb = (): StoreHandle | undefined => openStores.values().next().value;

const withOpenStore =
  <T>(ask: (db: StoreHandle) => Promise<T>) =>
  async (userId: string): Promise<T | undefined> => {
    const db = openStores.get(userId);
    return db && ask(db);
  };

/** What waits to be sent; nothing, rather than none, while the account is locked. */
export const unsentWorkCount: (userId: string) => Promise<number | undefined> = withOpenStore((db) =>
  countUnsentWork(db),
);
export const unsentWorkKinds: (userId: string) => Promise<UnsentWorkCounts | undefined> = withOpenStore((db) =>
  countUnsentWorkByKind(db),
);
export const copiesForCodingCount: (userId: string) => Promise<number | undefined> =
  withOpenStore(countCopiesForCoding);
/** The same without those copies, which no sync can send. */
export const sendableWorkCount: (userId: string) => Promise<number | undefined> = withOpenStore(
  async (db) => (await countUnsentWork(db)) - (await countCopiesForCoding(db)),
);
export const unsentWork: (userId: string) => Promise<UnsentWorkSummary | undefined> = withOpenStore(summariseWork);
