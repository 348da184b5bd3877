// Ways to unlock without typing: copies of the PIN behind the fingerprint or the device's screen lock. With them what
// else the secure store keeps for the unlock screen, and the end of it all.
import { authenticateDevice, deviceLockLevel } from '../../platform/biometrics';
import { deleteSecureItem, getSecureItem, setSecureItem } from '../../platform/secureStore';
import { entry, PIN_MAX_LENGTH, PIN_MIN_LENGTH, storedCount } from './storeKeys';

/** How many times quick unlock is offered at most. */
export const UNLOCK_OFFER_MAX = 2;
/** Android refuses an empty title. */
const NO_PROMPT = ' ';

const isOn = async (flag: string, userId: string) => (await getSecureItem(await entry(flag, userId))) === '1';

export const biometricEnabled = (userId: string): Promise<boolean> => isOn('pin_bio_on', userId);
export const biometricKind = () => 'fingerprint' as const;

/** Of several people on one phone, nobody's copy depends on another's. */
const ownGroup = async (userId: string) => ({ group: await entry('bio', userId) });

export async function enableBiometric(userId: string, pin: string, prompt = NO_PROMPT): Promise<void> {
  const options = { ...(await ownGroup(userId)), biometricPrompt: prompt };
  await setSecureItem(await entry('pin_bio', userId), pin, options);
  await setSecureItem(await entry('pin_bio_on', userId), '1');
}

/** Null when it is off, or went off because the copy is gone (a new fingerprint was added); fails when refused. */
export async function readBiometricPin(userId: string, prompt = NO_PROMPT): Promise<string | null> {
  if (!(await biometricEnabled(userId))) return null;
  const options = { ...(await ownGroup(userId)), biometricPrompt: prompt };
  const pin = await getSecureItem(await entry('pin_bio', userId), options);
  if (pin === null) await turnOffBiometric(userId);
  return pin;
}

export async function turnOffBiometric(userId: string): Promise<void> {
  await deleteSecureItem(await entry('pin_bio_on', userId));
  await deleteSecureItem(await entry('pin_bio', userId), await ownGroup(userId)).catch(() => {});
}

export const screenLockAvailable = async (): Promise<boolean> =>
  deviceLockLevel().then(
    (level) => level !== 'none',
    () => false,
  );

export const screenLockEnabled = (userId: string): Promise<boolean> => isOn('pin_lock_on', userId);

async function provePresence(prompt: string): Promise<void> {
  if (!(await authenticateDevice(prompt))) throw new Error('screen_lock_refused');
}

export async function enableScreenLock(userId: string, pin: string, prompt: string): Promise<void> {
  await provePresence(prompt);
  await setSecureItem(await entry('pin_lock', userId), pin);
  await setSecureItem(await entry('pin_lock_on', userId), '1');
}

/** Null when it is off, or went off because the device has no screen lock any more; fails when refused. */
export async function readScreenLockPin(userId: string, prompt: string): Promise<string | null> {
  if (!(await screenLockEnabled(userId))) return null;
  if (!(await screenLockAvailable())) {
    await turnOffScreenLock(userId);
    return null;
  }
  await provePresence(prompt);
  return getSecureItem(await entry('pin_lock', userId));
}

export async function turnOffScreenLock(userId: string): Promise<void> {
  await deleteSecureItem(await entry('pin_lock_on', userId));
  await deleteSecureItem(await entry('pin_lock', userId));
}

export const unlockOfferCount = (userId: string): Promise<number> => storedCount('unlock_offer', userId);

export async function noteUnlockOffer(userId: string): Promise<void> {
  await setSecureItem(await entry('unlock_offer', userId), String((await unlockOfferCount(userId)) + 1));
}

/** Lets the unlock screen render as many boxes as the PIN has digits. */
export async function storedPinLength(userId: string): Promise<number | null> {
  const length = await storedCount('pin_len', userId);
  return length >= PIN_MIN_LENGTH && length <= PIN_MAX_LENGTH ? length : null;
}

export async function recordPinLength(userId: string, length: number): Promise<void> {
  await setSecureItem(await entry('pin_len', userId), String(length));
}

const STORE_ENTRIES = [
  'store_secret',
  'store_key_pin',
  'store_key_reset',
  'pin_failures',
  'pin_failed_at',
  'unlock_offer',
  'pin_len',
];

/** Deletes everything the secure store holds for the account's store. */
export async function forgetStoreKeys(userId: string): Promise<void> {
  for (const kind of STORE_ENTRIES) await deleteSecureItem(await entry(kind, userId));
  await turnOffBiometric(userId);
  await turnOffScreenLock(userId);
}
