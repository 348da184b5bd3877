/**
 * Decides when an account's work is synchronised with its server, and runs that full sync: its notifications are polled,
 * and a sync follows when something arrived, when one is owed or when the last is too long ago.
 */
import { refreshAccessSummary } from '../accounts/accessRefresh';
import { loadAccounts } from '../accounts/accounts';
import { authedRequest } from '../accounts/authedRequest';
import { drainNotificationPages } from '../accounts/notificationPages';
import {
  finishNotificationSync,
  markNotificationSyncPending,
  NOTIFICATION_SYNC_INTERVAL_MS,
  notificationStateGeneration,
  readNotificationState,
  recordNotificationPoll,
  runNotificationPoll,
} from '../accounts/notificationState';
import type { AccessSummary } from '../model/access';
import { ApiError, isSessionEnd, NotInSlotError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { ErrorCode } from '../server/errorCodes';
import { isUnlocked } from '../store/db/interviewerDb';
import type { UploadOptions } from './upload/uploadRun';

export type { ServerKeptUpload } from './upload/uploadRun';

export interface NativeSyncHandlers extends Omit<UploadOptions, 'standalone'> {
  onDraftConflict?: ((draftId: string) => void) | undefined;
}

/** The steps that do the work; they lie above this module and are given to it. */
export interface SyncSteps<Sync, Reference> {
  syncInterviewer(
    userId: string,
    db: StoreHandle,
    onSuperseded: NativeSyncHandlers['onSuperseded'],
    onDraftConflict: NativeSyncHandlers['onDraftConflict'],
    onServerKept: NativeSyncHandlers['onServerKept'],
    onCanCodeNow: (uniqueId: string) => void,
    access?: AccessSummary,
  ): Promise<Sync>;
  refreshReferenceData(userId: string, db: StoreHandle): Promise<Reference>;
  /** Sends what waits, and adds it to an earlier result. Nothing comes back when there is neither. */
  sendQueuedWork(
    userId: string,
    db: StoreHandle,
    handlers: NativeSyncHandlers,
    earlier?: Sync,
  ): Promise<Sync | undefined>;
}

export interface NativeSyncResult<Sync, Reference> {
  sync: Sync;
  /** Missing for an account that does not interview. */
  reference?: Reference | undefined;
}

interface SyncFlight<Result> {
  result: Promise<Result>;
  /** Interviews that the user may code now, as reported so far; who joins late hears of them too. */
  canCodeNow: string[];
  subscribers: Set<(uniqueId: string) => void>;
}

const ACCESS_REFRESH_INTERVAL_MS = 15 * 60_000;
const POLL_TIMEOUT_MS = 15_000;

/** A time that lies in the future comes from before the clock was set back, so it holds nothing up. */
const isDue = (last: number | null | undefined, intervalMs: number, now = Date.now()) =>
  last === null || last === undefined || now < last || now - last >= intervalMs;

const isAuthorizationError = (error: unknown) =>
  isSessionEnd(error) ||
  error instanceof NotInSlotError ||
  (error instanceof ApiError && (error.status === 401 || error.status === 403));

/** True when the user's access changed; no value when it is too soon to ask again. */
export const pollAccountNotifications = (userId: string): Promise<boolean | undefined> =>
  runNotificationPoll(userId, async () => {
    const generation = notificationStateGeneration(userId);
    const state = await readNotificationState(userId);
    if (!state || generation !== notificationStateGeneration(userId)) return false;
    const feed = await drainNotificationPages({
      after: state.cursor,
      request: async (cursor) => {
        const path = `/api/v1/me/notifications?after=${cursor}`;
        return (await authedRequest(userId, path, { timeoutMs: POLL_TIMEOUT_MS })).body;
      },
      isAuthorizationError,
    });
    await recordNotificationPoll(userId, feed.nextCursor, feed.needsSync, generation);
    return feed.accessChanged;
  });

const recordOf = async (userId: string) => (await loadAccounts()).find(({ user_id }) => user_id === userId);
const mayCollect = async (userId: string) => (await recordOf(userId))?.collection_access === true;

export function createNativeSync<Sync, Reference>({
  syncInterviewer,
  refreshReferenceData,
  sendQueuedWork,
}: SyncSteps<Sync, Reference>) {
  type Result = NativeSyncResult<Sync, Reference>;
  const flights = new Map<string, SyncFlight<Result>>();
  const accessRefreshedAt = new Map<string, number>();

  async function refreshAccess(userId: string): Promise<AccessSummary | undefined> {
    const access = await refreshAccessSummary(userId);
    if (access) accessRefreshedAt.set(userId, Date.now());
    return access;
  }

  async function syncOnce(
    userId: string,
    db: StoreHandle,
    generation: number,
    { onSuperseded, onDraftConflict, onServerKept }: NativeSyncHandlers,
    onCanCodeNow: (uniqueId: string) => void,
    known: AccessSummary | undefined,
  ): Promise<Result> {
    const access = known ?? (await refreshAccess(userId));
    if (!(await mayCollect(userId))) {
      // Somebody who only registers deaths has them waiting here too.
      const sent = await sendQueuedWork(userId, db, { onSuperseded, onServerKept, onCanCodeNow });
      if (!sent) throw new ApiError(403, ErrorCode.NO_COLLECTION_ACCESS);
      return { sync: sent };
    }
    const state = await readNotificationState(userId);
    const sync = await syncInterviewer(userId, db, onSuperseded, onDraftConflict, onServerKept, onCanCodeNow, access);
    // The sync has just downloaded it: only what was withdrawn since is asked for again.
    const reference = await refreshReferenceData(userId, db);
    if (state) await finishNotificationSync(userId, state.pendingRevision, Date.now(), generation);
    return { sync, reference };
  }

  /**
   * The full sync of one account. Whoever calls while it runs joins it, hears only what may be coded now, and has sent what
   * was queued after it had passed its upload. `known`: what the server said just now that the account may do.
   */
  function runNativeSync(
    userId: string,
    db: StoreHandle,
    handlers: NativeSyncHandlers = {},
    known?: AccessSummary,
  ): Promise<Result> {
    const generation = notificationStateGeneration(userId);
    const key = `${userId}:${generation}`;
    const { onCanCodeNow } = handlers;
    const running = flights.get(key);
    if (running) {
      if (onCanCodeNow) {
        running.subscribers.add(onCanCodeNow);
        for (const uniqueId of [...running.canCodeNow]) onCanCodeNow(uniqueId);
      }
      return running.result.then(async (result) => {
        const sync = await sendQueuedWork(userId, db, handlers, result.sync);
        return { ...result, sync: sync ?? result.sync };
      });
    }
    const canCodeNow: string[] = [];
    const subscribers = new Set(onCanCodeNow ? [onCanCodeNow] : []);
    const reportCanCodeNow = (uniqueId: string) => {
      if (!canCodeNow.includes(uniqueId)) canCodeNow.push(uniqueId);
      for (const subscriber of [...subscribers]) subscriber(uniqueId);
    };
    const result = syncOnce(userId, db, generation, handlers, reportCanCodeNow, known).finally(() => {
      if (flights.get(key)?.result === result) flights.delete(key);
      subscribers.clear();
    });
    flights.set(key, { result, canCodeNow, subscribers });
    return result;
  }

  /** One round of the foreground loop for one account, with its store when it is open. True when a full sync ran. */
  async function refreshNativeNotifications(userId: string, db?: StoreHandle | null): Promise<boolean> {
    // Only a new summary tells that maintenance is over.
    const isBlocked = (await recordOf(userId))?.access_blocked !== undefined;
    const isAccessDue = isBlocked || isDue(accessRefreshedAt.get(userId), ACCESS_REFRESH_INTERVAL_MS);
    let access = isAccessDue ? await refreshAccess(userId) : undefined;
    if (await pollAccountNotifications(userId)) {
      accessRefreshedAt.delete(userId);
      access = await refreshAccess(userId);
    }
    if (!(await mayCollect(userId))) return false;
    let state = await readNotificationState(userId);
    if (state && !state.pendingSync && isDue(state.lastSuccessfulFullSyncAt, NOTIFICATION_SYNC_INTERVAL_MS)) {
      state = await markNotificationSyncPending(userId);
    }
    // While the store is locked, the owed sync stays marked for a later round.
    if (!db || !isUnlocked(userId)) return false;
    if (state) state = await readNotificationState(userId);
    // A state that cannot be read or written is no reason to leave work unsent.
    if (state && !state.pendingSync) return false;
    await runNativeSync(userId, db, {}, access);
    return true;
  }

  return { runNativeSync, refreshNativeNotifications };
}
