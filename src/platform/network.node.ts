import type { NetworkState } from './types';

export type { NetworkState } from './types';

let current: NetworkState = { isConnected: true, isInternetReachable: true };
const listeners = new Set<(state: NetworkState) => void>();

export const readNetworkState = async (): Promise<NetworkState> => current;

export function onNetworkState(listener: (state: NetworkState) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** What the phone of the test reports from now on; Android doesn't always tell of it by itself. */
export function setNetworkState(state: NetworkState, isTold = true): void {
  current = state;
  if (isTold) for (const listener of [...listeners]) listener(state);
}
