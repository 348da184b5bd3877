/** Signing in on an enrolled phone, what helps when the password is missing, and opening the account's store. */
import type { AccountRecord, Slot } from '../model/account';
import { NotInSlotError } from '../model/errors';
import { APP_VERSION } from '../platform/appVersion';
import { allowPinReset } from '../store/db/grants';
import { type UnlockResult, unlockInterviewerDb, unsentWorkCount } from '../store/db/interviewerDb';
import { loadAccounts, loadDevice, loadDeviceSecret, selectedSlotSnapshot, wipeInterviewer } from './accounts';
import { postAuth, replaceDevice, typedServerOrigin } from './enrolment';
import { sendQueuedProfileDeletions } from './profileDeletion';
import { filledText, parseSessionReply } from './replies';
import { storeSession } from './storeSession';

export interface SignInOptions {
  replaceDeviceId?: string | undefined;
  /** The user forgot the PIN and may then set a new one. */
  forPinReset?: boolean | undefined;
}

/** `identifier` is an e-mail address, mobile number or demo user name. */
export async function signIn(
  identifier: string,
  password: string,
  slot?: Slot,
  { replaceDeviceId, forPinReset }: SignInOptions = {},
): Promise<AccountRecord> {
  const snapshot = await selectedSlotSnapshot();
  if (slot && slot !== snapshot.slot) throw new NotInSlotError();
  const device = await loadDevice(snapshot.slot);
  const device_secret = await loadDeviceSecret(snapshot.slot);
  if (!device || !device_secret) throw new Error('not_enrolled');
  // With a deleted profile the server ends its sessions here. If it heard of that later, it would end this one too.
  await sendQueuedProfileDeletions().catch(() => {});
  const reply = await postAuth(device.server, '/sessions', {
    device_id: device.device_id,
    device_secret,
    email: identifier,
    password,
    app_version: APP_VERSION,
    ...replaceDevice(replaceDeviceId),
  });
  const account = await storeSession(snapshot.slot, device.server, parseSessionReply(reply), snapshot.generation);
  if (forPinReset) allowPinReset(account.user_id);
  return account;
}

/** Gives the one-time password with which the user then signs in. */
export async function redeemSignInCode(serverText: string, identifier: string, code: string): Promise<string> {
  const body = { identifier: identifier.trim(), code, accept_terms: true };
  return filledText((await postAuth(typedServerOrigin(serverText), '/sign-in-code/redeem', body))?.password);
}

/** Gives the server's own message for the user. */
export async function requestPasswordReset(serverText: string, identifier: string): Promise<string> {
  const body = { identifier: identifier.trim() };
  return filledText((await postAuth(typedServerOrigin(serverText), '/forgot-password', body))?.message);
}

/** Opens the account's store. An account whose access was removed leaves the phone once nothing in it is unsent. */
export async function unlockInterviewer(userId: string, pin: string): Promise<UnlockResult> {
  const result = await unlockInterviewerDb(userId, pin);
  if (!result.ok) return result;
  const account = (await loadAccounts()).find(({ user_id }) => user_id === userId);
  if (!account?.access_removed || (await unsentWorkCount(userId)) !== 0) return result;
  await wipeInterviewer(userId);
  return { ok: false, failures: 0, wipe: true, revoked: true };
}
