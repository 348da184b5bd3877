/** Ends sessions: signing out, also when the PIN is forgotten, and removing one of the user's phones. */

import { isRecord } from '../lib/guards';
import type { DeviceEntry } from '../model/account';
import { malformedReply } from '../model/errors';
import { APP_VERSION } from '../platform/appVersion';
import { AUTH_API, requestJson } from '../server/api';
import { startPatience } from '../server/network';
import { assertAccountStoreIdentitySafe } from '../store/db/accountSlots';
import { allowProfileDelete } from '../store/db/grants';
import { forgetEntries } from '../store/drafts/caseEntries';
import {
  bindLegacyAccounts,
  deleteTokens,
  loadAccounts,
  loadDevice,
  loadDeviceSecret,
  notifyAccountChange,
  serializeAccountStorage,
  slotHolding,
  updateAccount,
} from './accounts';
import { authedRequest, markSignInRequired } from './authedRequest';
import { postAuth } from './enrolment';
import { filledText, userIdText } from './replies';

const CURRENT_SESSION = `${AUTH_API}/sessions/current`;
const MY_DEVICES = '/api/v1/me/devices';

/** The password belongs to another user than the account in question. */
export class WrongAccountError extends Error {
  constructor() {
    super('wrong_account');
    this.name = 'WrongAccountError';
  }
}

export interface DecommissionReply {
  decommissioned: true;
  sessions_ended: number;
  /** The phone that was removed is this one. */
  current: boolean;
}

/** The server may be out of reach, or silent; the phone forgets the session all the same. */
export async function endServerSession(userId: string): Promise<void> {
  await startPatience()(() => authedRequest(userId, CURRENT_SESSION, { method: 'DELETE' })).catch(() => {});
}

const signOutHere = (userId: string): Promise<void> =>
  serializeAccountStorage(async () => {
    await assertAccountStoreIdentitySafe(userId);
    // In this order the account can be signed in again wherever it stops, and is signed out only once its tokens are gone.
    await updateAccount(userId, (account) => ({ ...account, needs_sign_in: true }));
    await deleteTokens(userId);
    await updateAccount(userId, (account) => ({ ...account, signed_out: true }));
    forgetEntries({ userId });
    notifyAccountChange();
  });

/** The account, its store and its unsent work stay on the phone. */
export async function signOut(userId: string): Promise<void> {
  if ((await loadAccounts()).some(({ user_id, standalone }) => user_id === userId && standalone)) return;
  await bindLegacyAccounts();
  await endServerSession(userId);
  await signOutHere(userId);
}

/** Proves with the server that the password is this account's. The session that this opens ends at once. */
export async function verifyPassword(userId: string, identifier: string, password: string): Promise<void> {
  const slot = await slotHolding(userId);
  const device = slot && (await loadDevice(slot));
  const device_secret = slot && (await loadDeviceSecret(slot));
  if (!device || !device_secret) throw new Error('not_enrolled');
  const { device_id, server } = device;
  const proof = { device_id, device_secret, email: identifier, password, app_version: APP_VERSION };
  const reply = await postAuth(server, '/sessions', proof);
  const token = filledText(reply?.access_token);
  await requestJson(server, CURRENT_SESSION, { method: 'DELETE', token }).catch(() => {});
  if (!isRecord(reply?.user) || userIdText(reply.user.user_id) !== userId) throw new WrongAccountError();
}

/** For a forgotten PIN that cannot be reset. */
export async function recoverSignOut(userId: string, identifier: string, password: string): Promise<void> {
  await verifyPassword(userId, identifier, password);
  await signOutHere(userId);
}

export async function verifyPasswordForDelete(userId: string, identifier: string, password: string): Promise<void> {
  await verifyPassword(userId, identifier, password);
  allowProfileDelete(userId);
}

/** The user's phones as the server describes them. */
export async function listMyDevices(userId: string): Promise<DeviceEntry[]> {
  const devices = (await authedRequest(userId, MY_DEVICES)).body?.devices;
  if (!Array.isArray(devices)) throw malformedReply();
  return devices;
}

export async function decommissionMyDevice(userId: string, deviceId: string): Promise<DecommissionReply> {
  const path = `${MY_DEVICES}/${encodeURIComponent(deviceId)}`;
  const { decommissioned, sessions_ended, current } =
    (await authedRequest(userId, path, { method: 'DELETE' })).body ?? {};
  if (decommissioned !== true || !Number.isInteger(sessions_ended) || typeof current !== 'boolean') {
    throw malformedReply();
  }
  if (current) {
    forgetEntries({ userId });
    await markSignInRequired(userId);
    notifyAccountChange();
  }
  return { decommissioned, sessions_ended: sessions_ended as number, current };
}
