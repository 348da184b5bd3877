import { addNetworkStateListener, getNetworkStateAsync } from 'expo-network';
import type { NetworkState } from './types';

export type { NetworkState } from './types';

export const readNetworkState = (): Promise<NetworkState> => getNetworkStateAsync();

export function onNetworkState(listener: (state: NetworkState) => void): () => void {
  const subscription = addNetworkStateListener(listener);
  return () => subscription.remove();
}
