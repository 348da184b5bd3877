/**
 * One small record per account that ties notification polls to full syncs: how far the feed was read, whether a sync is
 * owed, and when the last one succeeded.
 */

import { createTaskChain, type TaskChain } from '../lib/taskChain';
import { sha256Hex } from '../platform/crypto';
import { deleteSecureItem, getSecureItem, setSecureItem } from '../platform/secureStore';
import { createNotificationPollGate, isCursor, type NotificationPollGate } from './notificationPages';

export interface NotificationState {
  /** Id of the last notification taken from the server. */
  cursor: number;
  pendingSync: boolean;
  /** Raised each time a sync is marked as owed, so that one which was already running does not settle the new mark. */
  pendingRevision: number;
  lastSuccessfulFullSyncAt: number | null;
}

export const NOTIFICATION_SYNC_INTERVAL_MS = 15 * 60_000;

const DEFAULTS: NotificationState = {
  cursor: 0,
  pendingSync: false,
  pendingRevision: 0,
  lastSuccessfulFullSyncAt: null,
};
// A damaged record always leads to a full sync.
const REPAIR: NotificationState = { ...DEFAULTS, pendingSync: true, pendingRevision: 1 };

interface UserMemory {
  /** Raised by every clear and reset; a write decided before one is dropped. */
  generation: number;
  cleared: boolean;
  inTurn: TaskChain;
  gate: NotificationPollGate;
}

const users = new Map<string, UserMemory>();

function memoryOf(userId: string): UserMemory {
  let user = users.get(userId);
  if (!user) {
    user = { generation: 0, cleared: false, inTurn: createTaskChain(), gate: createNotificationPollGate() };
    users.set(userId, user);
  }
  return user;
}

// No user id may stand in a key's name.
const storageKey = async (userId: string) => `notification_state.v1.${await sha256Hex(userId)}`;

function parseState(stored: string | null): NotificationState | undefined {
  if (stored === null) return DEFAULTS;
  try {
    const { cursor, pendingSync, pendingRevision, lastSuccessfulFullSyncAt } = JSON.parse(stored) ?? {};
    const valid =
      isCursor(cursor) &&
      typeof pendingSync === 'boolean' &&
      isCursor(pendingRevision) &&
      (lastSuccessfulFullSyncAt === null || isCursor(lastSuccessfulFullSyncAt));
    return valid ? { cursor, pendingSync, pendingRevision, lastSuccessfulFullSyncAt } : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Runs `work` on the stored state when the user's turn comes. No value when the state was cleared or reset since
 * `generation`, or when storage fails.
 */
function withState(
  userId: string,
  generation: number,
  work: (
    state: NotificationState | undefined,
    save: (next: NotificationState) => Promise<NotificationState>,
  ) => Promise<NotificationState | undefined>,
): Promise<NotificationState | undefined> {
  const user = memoryOf(userId);
  const assertCurrent = () => {
    if (user.cleared || user.generation !== generation) throw new Error('superseded');
  };
  return user
    .inTurn(async () => {
      assertCurrent();
      const key = await storageKey(userId);
      const state = parseState(await getSecureItem(key));
      assertCurrent();
      return work(state, async (next) => {
        await setSecureItem(key, JSON.stringify(next));
        assertCurrent();
        return next;
      });
    })
    .catch(() => undefined);
}

/** Captured before reading, and handed to the write that the reading leads to. */
export const notificationStateGeneration = (userId: string): number => memoryOf(userId).generation;

export const readNotificationState = (userId: string): Promise<NotificationState | undefined> =>
  withState(userId, notificationStateGeneration(userId), async (state, save) => state ?? save(REPAIR));

/** Stores how far the feed was read, and with `needsSync` that a full sync is owed. */
export async function recordNotificationPoll(
  userId: string,
  cursor: number,
  needsSync: boolean,
  generation = notificationStateGeneration(userId),
): Promise<NotificationState | undefined> {
  if (!isCursor(cursor)) return undefined;
  return withState(userId, generation, async (state, save) => {
    if (!state) return undefined;
    // The debt is stored before the cursor moves: if the second write fails, the same notifications come again.
    const owed = needsSync
      ? await save({ ...state, pendingSync: true, pendingRevision: state.pendingRevision + 1 })
      : state;
    return save({ ...owed, cursor });
  });
}

export async function markNotificationSyncPending(userId: string): Promise<NotificationState | undefined> {
  const generation = notificationStateGeneration(userId);
  const state = await readNotificationState(userId);
  return state && recordNotificationPoll(userId, state.cursor, true, generation);
}

/** Notes a full sync that succeeded, having started when `pendingRevision` was `revision`. */
export const finishNotificationSync = (
  userId: string,
  revision: number,
  lastSuccessfulFullSyncAt: number,
  generation = notificationStateGeneration(userId),
): Promise<NotificationState | undefined> =>
  withState(userId, generation, async (state, save) =>
    state ? save({ ...state, pendingSync: state.pendingRevision !== revision, lastSuccessfulFullSyncAt }) : undefined,
  );

function forget(userId: string, cleared: boolean): Promise<void> {
  const user = memoryOf(userId);
  user.generation += 1;
  user.cleared = cleared;
  return user.inTurn(async () => deleteSecureItem(await storageKey(userId))).catch(() => {});
}

/** For an account that leaves the phone: nothing is read or written for it any more. */
export const clearNotificationState = (userId: string): Promise<void> => forget(userId, true);

/** For a new session: the user starts again from the beginning. */
export const resetNotificationState = (userId: string): Promise<void> => forget(userId, false);

/** One poll of a user at a time, and none too soon after the last: then there is no value. */
export const runNotificationPoll = <T>(userId: string, task: () => Promise<T>): Promise<T | undefined> =>
  memoryOf(userId).gate.run(task);
