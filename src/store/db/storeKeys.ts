// The keys of an account's store: a random data key, kept wrapped by the PIN and as a copy for a new PIN; the PIN
// rules; and the lockout that failed attempts earn.
import { hexOf } from '../../platform/bytes';
import { randomBytes, sha256Hex } from '../../platform/crypto';
import { deleteSecureItem, getSecureItem, setSecureItem } from '../../platform/secureStore';

export const PIN_MIN_LENGTH = 6;
export const PIN_MAX_LENGTH = 16;
/** The count of failures in a row that earns the first lockout. */
export const FREE_PIN_ATTEMPTS = 5;
/** From this count on the unlock screen says how many attempts are left. */
export const WARN_AFTER_FAILURES = 3;
const LOCKOUT_MINUTES = [1, 5, 15, 60];

const SECRET_FORM = /^[0-9a-f]{64}$/;
const DATA_KEY_FORM = /^[0-9a-f]{64}(:[0-9]{6,16})?$/;
const WRAP_FORM = /^([0-9a-f]{32})\.((?:[0-9a-f]{2})+)$/;
const PIN_FORM = /^[0-9]{6,16}$/;
/** Part of every wrap on every phone: a change makes all PINs wrong. */
const KEY_STREAM_LABEL = 'tamsel-pin-wrap-1';

/** Names the account's database file and, as their suffix, all its secure-store entries. */
export const storeHash = (userId: string): Promise<string> => sha256Hex(`tamsel-collect:${userId}`);

/** The key of one kind of secure-store entry of the account. */
export const entry = async (kind: string, userId: string): Promise<string> => `${kind}_${await storeHash(userId)}`;

/** 0 unless a whole number is stored. */
export async function storedCount(kind: string, userId: string): Promise<number> {
  const text = await getSecureItem(await entry(kind, userId));
  return text !== null && /^[0-9]+$/.test(text) ? Number(text) : 0;
}

export const newDataKey = async (): Promise<string> => hexOf(randomBytes(32));

export function checkedDataKey(key: string): string {
  if (!DATA_KEY_FORM.test(key)) throw new Error('bad_data_key');
  return key;
}

/** The key of stores from before the PIN wrap. */
export function buildPassphrase(secret: string, pin: string): string {
  if (!SECRET_FORM.test(secret)) throw new Error('bad_store_secret');
  if (!PIN_FORM.test(pin)) throw new Error('bad_pin');
  return `${secret}:${pin}`;
}

export const readStoreSecret = async (userId: string): Promise<string | null> =>
  getSecureItem(await entry('store_secret', userId));

export async function createStoreSecret(userId: string): Promise<string> {
  const secret = hexOf(randomBytes(32));
  await setSecureItem(await entry('store_secret', userId), secret);
  return secret;
}

const bytesOf = (hex: string) => (hex.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));

async function keyStream(secret: string, salt: string, pin: string, length: number): Promise<number[]> {
  const stream: number[] = [];
  for (let block = 0; stream.length < length; block++) {
    const digest = await sha256Hex([KEY_STREAM_LABEL, secret, salt, pin, block].join(':'));
    stream.push(...bytesOf(digest));
  }
  return stream.slice(0, length);
}

export async function wrapDataKey(secret: string, pin: string, dataKey: string): Promise<string> {
  buildPassphrase(secret, pin);
  checkedDataKey(dataKey);
  const salt = hexOf(randomBytes(16));
  const stream = await keyStream(secret, salt, pin, dataKey.length);
  const ciphertext = stream.map((byte, index) => byte ^ dataKey.charCodeAt(index));
  return `${salt}.${hexOf(Uint8Array.from(ciphertext))}`;
}

/** Null for a wrong PIN, which shows only in what comes out, and for anything malformed. */
export async function unwrapDataKey(secret: string, pin: string, wrap: string): Promise<string | null> {
  const [, salt, ciphertext] = WRAP_FORM.exec(wrap) ?? [];
  if (salt === undefined || ciphertext === undefined || !SECRET_FORM.test(secret) || !/^[0-9]+$/.test(pin)) return null;
  const bytes = bytesOf(ciphertext);
  const stream = await keyStream(secret, salt, pin, bytes.length);
  const key = bytes.map((byte, index) => String.fromCharCode(byte ^ (stream[index] ?? 0))).join('');
  return DATA_KEY_FORM.test(key) ? key : null;
}

export const readPinWrap = async (userId: string): Promise<string | null> =>
  getSecureItem(await entry('store_key_pin', userId));

export const savePinWrap = async (userId: string, wrap: string): Promise<void> =>
  setSecureItem(await entry('store_key_pin', userId), wrap);

/** The data key as it is: lets a new PIN be set once the server has confirmed the password. */
export const readResetCopy = async (userId: string): Promise<string | null> =>
  getSecureItem(await entry('store_key_reset', userId));

export async function saveResetCopy(userId: string, key: string): Promise<void> {
  checkedDataKey(key);
  await setSecureItem(await entry('store_key_reset', userId), key);
}

/** The UI text that says what is wrong with a new PIN. */
export function pinProblem(
  pin: string,
  confirmation: string,
): 'pinTooShort' | 'pinDigitsOnly' | 'pinMismatch' | undefined {
  if (pin.length < PIN_MIN_LENGTH) return 'pinTooShort';
  if (!PIN_FORM.test(pin)) return 'pinDigitsOnly';
  return pin === confirmation ? undefined : 'pinMismatch';
}

export const failedAttempts = (userId: string): Promise<number> => storedCount('pin_failures', userId);

/** Counts an attempt before its PIN is tried, so that ending the app cannot hide it. */
export async function recordFailedAttempt(userId: string, now = Date.now()): Promise<number> {
  const count = (await failedAttempts(userId)) + 1;
  await setSecureItem(await entry('pin_failed_at', userId), String(now));
  await setSecureItem(await entry('pin_failures', userId), String(count));
  return count;
}

export async function setFailedAttempts(userId: string, count: number): Promise<void> {
  if (count > 0) return setSecureItem(await entry('pin_failures', userId), String(count));
  await deleteSecureItem(await entry('pin_failures', userId));
  await deleteSecureItem(await entry('pin_failed_at', userId));
}

export function pinLockMs(failures: number): number {
  if (failures < FREE_PIN_ATTEMPTS) return 0;
  const step = Math.min(failures - FREE_PIN_ATTEMPTS, LOCKOUT_MINUTES.length - 1);
  return (LOCKOUT_MINUTES[step] ?? 0) * 60_000;
}

/** What is left of the lockout. A clock that was set back starts it anew. */
export async function pinLockRemainingMs(userId: string, now = Date.now()): Promise<number> {
  const lockout = pinLockMs(await failedAttempts(userId));
  if (lockout === 0) return 0;
  const key = await entry('pin_failed_at', userId);
  let failedAt = Number((await getSecureItem(key)) ?? Number.NaN);
  if (!(failedAt > 0 && failedAt <= now)) {
    failedAt = now;
    await setSecureItem(key, String(now));
  }
  return Math.max(0, failedAt + lockout - now);
}

export async function pinUnlockState(
  userId: string,
): Promise<{ failures: number; lockedMs: number; canReset: boolean }> {
  return {
    failures: await failedAttempts(userId),
    lockedMs: await pinLockRemainingMs(userId),
    canReset: (await readResetCopy(userId)) !== null,
  };
}
