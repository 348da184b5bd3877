// The phone's secure items, in the page's IndexedDB. Biometric items ask the panel's finger.
import { answerBiometricPrompt } from './biometrics.preview';
import type { SecureItemOptions } from './types';

export type { SecureItemOptions } from './types';

interface Item {
  value: string;
  biometric: boolean;
}

const nameOf = (key: string, { group }: SecureItemOptions) => (group === undefined ? key : `${group}/${key}`);

let database: Promise<IDBDatabase> | undefined;

function openStore(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('phone-secure-store', 1);
    request.onupgradeneeded = () => request.result.createObjectStore('items');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

async function inStore<T>(mode: IDBTransactionMode, work: (items: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  database ??= openStore();
  const transaction = (await database).transaction('items', mode, { durability: 'strict' });
  const request = work(transaction.objectStore('items'));
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve(request.result);
    transaction.onerror = () => reject(transaction.error);
    transaction.onabort = () => reject(transaction.error);
  });
}

export async function getSecureItem(key: string, options: SecureItemOptions = {}): Promise<string | null> {
  const item = await inStore<Item | undefined>('readonly', (items) => items.get(nameOf(key, options)));
  if (!item) return null;
  if (item.biometric && !(await answerBiometricPrompt(options.biometricPrompt ?? ''))) {
    throw new Error('User canceled the authentication');
  }
  return item.value;
}

export async function setSecureItem(key: string, value: string, options: SecureItemOptions = {}): Promise<void> {
  const biometric = options.biometricPrompt !== undefined;
  if (biometric && !(await answerBiometricPrompt(options.biometricPrompt ?? ''))) {
    throw new Error('User canceled the authentication');
  }
  await inStore('readwrite', (items) => items.put({ value, biometric } satisfies Item, nameOf(key, options)));
}

export async function deleteSecureItem(key: string, options: SecureItemOptions = {}): Promise<void> {
  await inStore('readwrite', (items) => items.delete(nameOf(key, options)));
}
