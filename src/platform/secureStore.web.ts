// A browser has no secure store. This one is plain local storage, so it takes display preferences and nothing else.
import type { SecureItemOptions } from './types';

export type { SecureItemOptions } from './types';

const isPreference = (key: string) => key.startsWith('ui_');
const nameOf = (key: string) => `tamsel.${key}`;

export async function getSecureItem(key: string, _options: SecureItemOptions = {}): Promise<string | null> {
  return isPreference(key) ? localStorage.getItem(nameOf(key)) : null;
}

export async function setSecureItem(key: string, value: string, _options: SecureItemOptions = {}): Promise<void> {
  if (!isPreference(key)) throw new Error('secure_store_unavailable');
  localStorage.setItem(nameOf(key), value);
}

export async function deleteSecureItem(key: string, _options: Pick<SecureItemOptions, 'group'> = {}): Promise<void> {
  if (isPreference(key)) localStorage.removeItem(nameOf(key));
}
