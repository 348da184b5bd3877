// A map, for tests. Biometric items ask `biometrics.node`.
import { answerBiometricPrompt } from './biometrics.node';
import type { SecureItemOptions } from './types';

export type { SecureItemOptions } from './types';

const items = new Map<string, { value: string; biometric: boolean }>();

function nameOf(key: string, { group }: SecureItemOptions): string {
  if (!/^[\w.-]+$/.test(key)) throw new Error(`The phone refuses the key ${key}`);
  return group === undefined ? key : `${group}/${key}`;
}

/** Everything that is stored, for tests that look at what is kept. */
export const secureItems = () => Object.fromEntries([...items].map(([key, { value }]) => [key, value]));

export const resetSecureStore = () => items.clear();

/** For tests of a secure store that fails: what is thrown here. */
export const secureStoreFault: {
  beforeDelete?: ((key: string) => void) | undefined;
  /** Before every change, deletions included. */
  beforeChange?: ((key: string) => void) | undefined;
} = {};

export async function getSecureItem(key: string, options: SecureItemOptions = {}): Promise<string | null> {
  const item = items.get(nameOf(key, options));
  if (!item) return null;
  if (item.biometric && !(await answerBiometricPrompt())) throw new Error('User canceled the authentication');
  return item.value;
}

export async function setSecureItem(key: string, value: string, options: SecureItemOptions = {}): Promise<void> {
  if (options.biometricPrompt !== undefined && !(await answerBiometricPrompt())) {
    throw new Error('User canceled the authentication');
  }
  secureStoreFault.beforeChange?.(key);
  items.set(nameOf(key, options), { value, biometric: options.biometricPrompt !== undefined });
}

export async function deleteSecureItem(key: string, options: SecureItemOptions = {}): Promise<void> {
  secureStoreFault.beforeDelete?.(key);
  secureStoreFault.beforeChange?.(key);
  items.delete(nameOf(key, options));
}
