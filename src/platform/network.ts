import { addNetworkStateListener, getNetworkStateAsync } from 'expo-network';

export interface NetworkState {
  isConnected?: boolean | undefined;
  isInternetReachable?: boolean | undefined;
}

export const readNetworkState = (): Promise<NetworkState> => getNetworkStateAsync();

export function onNetworkState(listener: (state: NetworkState) => void): () => void {
  const subscription = addNetworkStateListener(listener);
  return () => subscription.remove();
}
