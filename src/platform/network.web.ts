import type { NetworkState } from './types';

export type { NetworkState } from './types';

export const readNetworkState = async (): Promise<NetworkState> => ({ isConnected: navigator.onLine });

export function onNetworkState(listener: (state: NetworkState) => void): () => void {
  const report = () => listener({ isConnected: navigator.onLine });
  window.addEventListener('online', report);
  window.addEventListener('offline', report);
  return () => {
    window.removeEventListener('online', report);
    window.removeEventListener('offline', report);
  };
}
