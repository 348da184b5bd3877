// The device's key-value store for secrets. Items are readable only while the device is unlocked and never leave it.
import { deleteItemAsync, getItemAsync, setItemAsync, WHEN_UNLOCKED_THIS_DEVICE_ONLY } from 'expo-secure-store';
import type { SecureItemOptions } from './types';

export type { SecureItemOptions } from './types';

const settings = ({ biometricPrompt, group }: SecureItemOptions) => ({
  keychainAccessible: WHEN_UNLOCKED_THIS_DEVICE_ONLY,
  ...(group !== undefined && { keychainService: group }),
  ...(biometricPrompt !== undefined && { requireAuthentication: true, authenticationPrompt: biometricPrompt }),
});

export function getSecureItem(key: string, options: SecureItemOptions = {}): Promise<string | null> {
  return getItemAsync(key, settings(options));
}

export function setSecureItem(key: string, value: string, options: SecureItemOptions = {}): Promise<void> {
  return setItemAsync(key, value, settings(options));
}

export function deleteSecureItem(key: string, options: Pick<SecureItemOptions, 'group'> = {}): Promise<void> {
  return deleteItemAsync(key, settings(options));
}
