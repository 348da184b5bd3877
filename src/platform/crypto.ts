import { sha256 } from '@noble/hashes/sha2.js';
import { CryptoDigestAlgorithm, digest, getRandomBytes, randomUUID as nativeUuid } from 'expo-crypto';
import { hexOf, utf8 } from './bytes';

/** SHA-256 of bytes, or of a text's UTF-8 bytes, as 64 lower-case hex digits. */
export async function sha256Hex(data: string | Uint8Array): Promise<string> {
  const bytes = typeof data === 'string' ? utf8(data) : data;
  return hexOf(new Uint8Array(await digest(CryptoDigestAlgorithm.SHA256, new Uint8Array(bytes))));
}

/** The same where the answer is needed at once; slower, so not for attachments. */
export const sha256HexSync = (data: string | Uint8Array) => hexOf(sha256(typeof data === 'string' ? utf8(data) : data));

export const randomBytes = (count: number): Uint8Array => getRandomBytes(count);
export const randomUUID = (): string => nativeUuid();
