import { sha256 } from '@noble/hashes/sha2.js';
import { hexOf, utf8 } from './bytes';

export async function sha256Hex(data: string | Uint8Array): Promise<string> {
  const bytes = typeof data === 'string' ? utf8(data) : data;
  return hexOf(new Uint8Array(await crypto.subtle.digest('SHA-256', new Uint8Array(bytes))));
}

export const sha256HexSync = (data: string | Uint8Array) => hexOf(sha256(typeof data === 'string' ? utf8(data) : data));

export const randomBytes = (count: number): Uint8Array => crypto.getRandomValues(new Uint8Array(count));
export const randomUUID = (): string => crypto.randomUUID();
