import { onPhone, phoneNetwork } from './preview/phone';
import type { NetworkState } from './types';

export type { NetworkState } from './types';

export const readNetworkState = async (): Promise<NetworkState> => ({ isConnected: phoneNetwork() === 'online' });

export function onNetworkState(listener: (state: NetworkState) => void): () => void {
  let last = phoneNetwork();
  return onPhone(({ network }) => {
    if (network === last) return;
    last = network;
    listener({ isConnected: network === 'online' });
  });
}
