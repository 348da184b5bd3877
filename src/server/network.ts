/**
 * Whether the phone is offline, for the whole program, and the one way to the HTTP client. Every network failure is a
 * type error, which is how callers recognise one.
 */
import { useSyncExternalStore } from 'react';
import { ApiError, NetworkError, OfflineError } from '../model/errors';
import { httpFetch } from '../platform/http';
import { type NetworkState, onNetworkState, readNetworkState } from '../platform/network';
import { ErrorCode } from './errorCodes';

let offline = false;
// Two failures with the same spell belong to one stretch without a success, so the error log notes them once.
let spell = 0;
const subscribers = new Set<() => void>();
const reconnectCallbacks = new Set<() => void>();

const callAll = (callbacks: ReadonlySet<() => void>) => {
  for (const callback of [...callbacks]) callback();
};

// What the platform does not know makes the phone no less online.
function applyNetworkState({ isConnected, isInternetReachable }: NetworkState): void {
  const next = isConnected === false || isInternetReachable === false;
  if (next === offline) return;
  offline = next;
  spell += 1;
  callAll(subscribers);
  if (!offline) callAll(reconnectCallbacks);
}

/** Android doesn't always tell that Doze is over, in which the app had no network. */
const RECHECK_MS = 3_000;

/** Follows the platform's network state until the function it returns is called. */
export function startNetworkWatch(): () => void {
  let isWatching = true;
  const apply = (state: NetworkState) => {
    if (isWatching) applyNetworkState(state);
  };
  const read = () => void readNetworkState().then(apply, () => {});
  const stop = onNetworkState(apply);
  read();
  // For a moment Android still names a network that was just lost: the first look comes later, and the last one twice.
  let wasOffline = false;
  const timer = setInterval(() => {
    if (wasOffline) read();
    wasOffline = offline;
  }, RECHECK_MS);
  return () => {
    isWatching = false;
    clearInterval(timer);
    stop();
  };
}

export const isOffline = (): boolean => offline;

/** Runs the callback each time the phone goes offline or comes back. */
export const onNetworkChange = (callback: () => void) => {
  subscribers.add(callback);
  return () => {
    subscribers.delete(callback);
  };
};

export const useIsOffline = (): boolean => useSyncExternalStore(onNetworkChange, isOffline, isOffline);

export function assertOnline(): void {
  if (offline) throw new OfflineError();
}

export async function serverFetch(url: string, init: RequestInit = {}): Promise<Response> {
  try {
    return await httpFetch(url, init);
  } catch (error) {
    if (error instanceof TypeError || init.signal?.aborted) throw error;
    throw new NetworkError(error);
  }
}

const SERVER_AWAY: readonly (string | undefined)[] = [ErrorCode.REDIRECTED_RESPONSE, ErrorCode.MAINTENANCE];

/**
 * The server had no say: there was no connection or no answer in time, it is out of order, or another page stands in its
 * place, as guest networks show one. Whoever has a copy on the phone goes on with that.
 */
export function isOutOfReach(error: unknown): boolean {
  if (error instanceof ApiError) return error.status >= 500 || SERVER_AWAY.includes(error.code);
  return error instanceof TypeError || (error instanceof Error && error.name === 'AbortError');
}

/** What a user waits for the server who could go on with what is on the phone. */
const PATIENCE_MS = 8_000;
/** The same when nothing has answered since the last time that was in vain. */
const LITTLE_PATIENCE_MS = 1_500;
let spellInVain: number | undefined;

export type Patience = <T>(request: () => Promise<T>) => Promise<T>;

/**
 * For the requests of one screen: what has not answered in this time together counts as out of reach. It goes on all the
 * same, and what it brings is there the next time.
 */
export function startPatience(longest = PATIENCE_MS): Patience {
  let isOver = false;
  let waiting = 0;
  const over = new Promise<never>((_, reject) => {
    setTimeout(
      () => {
        isOver = true;
        if (waiting > 0) spellInVain = spell;
        reject(new NetworkError(new Error('no answer soon')));
      },
      spell === spellInVain ? LITTLE_PATIENCE_MS : longest,
    );
  });
  over.catch(() => {});
  return async (request) => {
    if (isOver) return over;
    waiting += 1;
    try {
      return await Promise.race([request(), over]);
    } finally {
      waiting -= 1;
    }
  };
}

/** Told by the request layer after every successful reply. */
export function noteRequestOk(): void {
  spell += 1;
}

export const networkSpell = (): number => spell;

/** Runs the callback each time the phone comes back online. */
export function onReconnect(callback: () => void): () => void {
  reconnectCallbacks.add(callback);
  return () => {
    reconnectCallbacks.delete(callback);
  };
}

export function resetNetwork(): void {
  offline = false;
  spell = 0;
  spellInVain = undefined;
  subscribers.clear();
  reconnectCallbacks.clear();
}
