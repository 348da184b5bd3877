// Keeps every usable account fresh: on a timer while the app is in front, when the network comes back, and by sending
// queued work when the user leaves.
import { canGoOnline, loadAccounts } from '../accounts/accounts';
import type { AccountRecord } from '../model/account';
import { ApiError, isSessionEnd, NotInSlotError, StoreLockedError } from '../model/errors';
import { lifecycle, onLifecycle } from '../platform/lifecycle';
import { isOffline, onReconnect, startNetworkWatch } from '../server/network';
import { isUnlocked, openInterviewerDb } from '../store/db/interviewerDb';
import { isAccountGate } from '../sync/upload/uploadErrors';
import type { SyncServices } from './services';

const REFRESH_MS = 60_000;
const LONGEST_REFRESH_MS = 600_000;
const RECONNECT_MS = 2_000;

export interface ForegroundWork {
  services: SyncServices;
  accounts(): AccountRecord[];
  saveOpenWork(): Promise<void>;
  dataChanged(): void;
  reload(): Promise<void>;
  checkTerms(): Promise<void>;
  reportBackgroundError(error: unknown): void;
  clearBackgroundError(): void;
}

const openStore = async (userId: string) => (isUnlocked(userId) ? openInterviewerDb(userId) : undefined);

const hasSignedOut = async (userId: string): Promise<boolean> =>
  (await loadAccounts().catch(() => [])).some((account) => account.user_id === userId && account.signed_out === true);

/** One account after another; one that left the slot, was locked or signed out meanwhile is skipped. */
async function forEachOnline(work: ForegroundWork, refresh: (account: AccountRecord) => Promise<void>): Promise<void> {
  work.checkTerms().catch(() => {});
  const failures: unknown[] = [];
  let isAnyFresh = false;
  try {
    for (const account of work.accounts().filter(canGoOnline)) {
      try {
        await refresh(account);
        isAnyFresh = true;
      } catch (error) {
        const hasLeft = error instanceof NotInSlotError || error instanceof StoreLockedError;
        if (hasLeft || (await hasSignedOut(account.user_id))) continue;
        // What one account is refused may last for days, and says nothing about the others.
        if (!(error instanceof ApiError) && !isSessionEnd(error)) throw error;
        failures.push(error);
      }
    }
    // An account's own screens say what it waits for. Nobody else needs to hear that, or to be refreshed less often.
    const failure = failures.find((error) => !(isAnyFresh && isAccountGate(error)));
    if (failure) throw failure;
  } finally {
    // Also after a failure: with it the server may have taken an account's access away, and its screens must say so.
    await work.reload();
  }
}

async function fullRefresh(work: ForegroundWork): Promise<void> {
  const { services } = work;
  await work.saveOpenWork();
  if (isOffline()) return;
  await forEachOnline(work, async ({ user_id: userId }) => {
    const db = await openStore(userId);
    if (await services.refreshNativeNotifications(userId, db)) {
      work.dataChanged();
      return;
    }
    const account = (await loadAccounts()).find(({ user_id }) => user_id === userId);
    if (!db || account?.collection_access !== true) return;
    try {
      await services.refreshReferenceData(userId, db, { force: true, join: true });
    } catch (error) {
      if (error instanceof TypeError) return;
      throw error;
    }
    work.dataChanged();
  });
}

/** True on success; a failure is reported, never thrown. */
export async function lightRefresh(work: ForegroundWork): Promise<boolean> {
  try {
    await work.saveOpenWork();
    if (isOffline()) return true;
    await forEachOnline(work, async ({ user_id: userId }) => {
      if (await work.services.refreshNativeNotifications(userId, await openStore(userId))) work.dataChanged();
    });
    work.clearBackgroundError();
    return true;
  } catch (error) {
    work.reportBackgroundError(error);
    return false;
  }
}

async function uploadOnLeaving(work: ForegroundWork): Promise<void> {
  if (isOffline()) return;
  // An open interview goes with its last answer.
  await work.saveOpenWork().catch(() => {});
  for (const { user_id: userId } of work.accounts().filter(canGoOnline)) {
    try {
      const db = await openStore(userId);
      if (db) await work.services.uploadQueuedWork(userId, db);
    } catch {
      // Queued work stays queued for the next send.
    }
  }
}

/** Runs until the returned function is called. Before `ready` it starts only on a return to the foreground. */
export function runForegroundLoop(work: ForegroundWork, ready: boolean): () => void {
  let last = lifecycle();
  let interval = REFRESH_MS;
  let pending: { timer?: ReturnType<typeof setTimeout> } | null = null;

  function stopTicking(): void {
    clearTimeout(pending?.timer);
    pending = null;
  }

  function schedule(): void {
    const tick: { timer?: ReturnType<typeof setTimeout> } = {};
    tick.timer = setTimeout(async () => {
      const fine = await lightRefresh(work);
      // The app left, or came back and started anew, while this one ran.
      if (pending !== tick) return;
      interval = fine ? REFRESH_MS : Math.min(interval * 2, LONGEST_REFRESH_MS);
      schedule();
    }, interval);
    pending = tick;
  }

  function start(): void {
    fullRefresh(work).then(work.clearBackgroundError, work.reportBackgroundError);
    stopTicking();
    interval = REFRESH_MS;
    schedule();
  }

  if (ready && last === 'active') start();
  const unsubscribe = onLifecycle((state) => {
    if (state === 'active') {
      if (last !== 'active') start();
    } else {
      stopTicking();
      if (last === 'active') void uploadOnLeaving(work);
    }
    last = state;
  });
  return () => {
    stopTicking();
    unsubscribe();
  };
}

/** Follows the network and runs a full sync for collecting accounts some time after it came back. */
export function syncOnReconnect(work: ForegroundWork): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function run(): Promise<void> {
    try {
      await forEachOnline(work, async ({ user_id: userId, collection_access }) => {
        const db = collection_access === true ? await openStore(userId) : undefined;
        if (!db) return;
        // Also after a failure: a part may have been sent before it.
        await work.services.runNativeSync(userId, db).finally(work.dataChanged);
      });
      await lightRefresh(work);
    } catch (error) {
      work.reportBackgroundError(error);
    }
  }

  const stopWatch = startNetworkWatch();
  const unsubscribe = onReconnect(() => {
    clearTimeout(timer);
    timer = setTimeout(() => void run(), RECONNECT_MS);
  });
  return () => {
    clearTimeout(timer);
    unsubscribe();
    stopWatch();
  };
}
