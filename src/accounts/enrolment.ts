/** The ways in which a phone is enrolled with a server, some of them with the first sign-in. */

import { isRecord } from '../lib/guards';
import type { AccountRecord, DeviceRecord, EnrolmentReply, SessionReply } from '../model/account';
import { ApiError, malformedReply, NotInSlotError } from '../model/errors';
import { parseAccessSummary } from '../server/accessSummary';
import { AUTH_API, type JsonObject, requestJson } from '../server/api';
import { ErrorCode } from '../server/errorCodes';
import { acceptedServerOrigin, EnrolmentError, isDemoServer } from './accountServer';
import {
  loadDevice,
  refuseEnrolled,
  selectedSlotSnapshot,
  slotHolding,
  slotKey,
  storeEnrolment,
  writeJson,
} from './accounts';
import { authedRequest } from './authedRequest';
import { getOrCreateOrvoDeviceIdentity } from './offlineIdentity';
import { parseEnrolmentReply, parseSessionReply } from './replies';
import { storeEnrolledSession } from './storeSession';

export interface EnrolledProject {
  project_id: string;
  name: string;
}

export interface EnrolledAccount {
  account: AccountRecord;
  /** Where the user may choose a home project for the phone. */
  projects: EnrolledProject[];
}

const pickedHomeProjects = new Map<string, string>();

export async function clientDeviceUuid(): Promise<{ client_device_uuid?: string }> {
  const identity = await getOrCreateOrvoDeviceIdentity();
  return identity ? { client_device_uuid: identity.uuid } : {};
}

/** Names the user's other phone that this one replaces. */
export const replaceDevice = (id: string | undefined): { replace_device_id?: string } =>
  id ? { replace_device_id: id } : {};

export const enrolProjects = (list: unknown): EnrolledProject[] =>
  (Array.isArray(list) ? list : []).filter(
    (entry): entry is EnrolledProject =>
      isRecord(entry) &&
      typeof entry.project_id === 'string' &&
      entry.project_id !== '' &&
      typeof entry.name === 'string',
  );

/** A server typed by the user; the demo server has a way in of its own. */
export function typedServerOrigin(serverText: string): string {
  const origin = acceptedServerOrigin(serverText);
  if (!origin || isDemoServer(origin)) throw new EnrolmentError('errServerNotAllowed');
  return origin;
}

export async function postAuth(server: string, path: string, body: object): Promise<JsonObject | undefined> {
  return (await requestJson(server, `${AUTH_API}${path}`, { method: 'POST', body })).body;
}

const phoneFields = async (deviceName: string, appVersion: string) => ({
  device_name: deviceName,
  platform: 'android',
  app_version: appVersion,
  ...(await clientDeviceUuid()),
});

/** With the code that the phone scanned. */
export async function enrolDevice(
  server: string,
  code: string,
  deviceName: string,
  appVersion: string,
): Promise<DeviceRecord> {
  await refuseEnrolled('active');
  const reply = await postAuth(server, '/enroll', { code, ...(await phoneFields(deviceName, appVersion)) });
  return storeEnrolment('active', server, parseEnrolmentReply(reply));
}

export async function enrolDemoDevice(
  server: string,
  username: string,
  password: string,
  deviceName: string,
  appVersion: string,
  replaceDeviceId?: string,
): Promise<DeviceRecord> {
  await refuseEnrolled('demo');
  const phone = await phoneFields(deviceName, appVersion);
  const reply = await postAuth(server, '/demo-enroll', {
    username,
    password,
    ...phone,
    ...replaceDevice(replaceDeviceId),
  });
  return storeEnrolment('demo', server, parseEnrolmentReply(reply));
}

const parseEnrolledSession = (reply: unknown): EnrolmentReply & SessionReply => ({
  ...parseEnrolmentReply(reply),
  ...parseSessionReply(reply),
});

/** Here the server was typed by hand, so its whole answer is checked before any of it is stored. */
function parsePasswordEnrolment(reply: JsonObject | undefined): EnrolmentReply & SessionReply {
  const session = parseEnrolledSession(reply);
  const access = parseAccessSummary(session.access);
  const terms = reply?.terms_required;
  if (access.user.user_id !== session.user.user_id || (terms !== undefined && typeof terms !== 'boolean')) {
    throw malformedReply();
  }
  return { ...session, access };
}

/** Enrols the phone with a server typed by hand and signs the user in. */
export async function passwordEnrolAndSignIn(
  serverText: string,
  identifier: string,
  password: string,
  deviceName: string,
  appVersion: string,
  replaceDeviceId?: string,
): Promise<EnrolledAccount> {
  const origin = typedServerOrigin(serverText);
  const snapshot = await selectedSlotSnapshot();
  if (snapshot.slot !== 'active') throw new NotInSlotError();
  await refuseEnrolled('active');
  if (!identifier.trim() || !password) throw new ApiError(400, ErrorCode.INVALID_REQUEST);
  const reply = await postAuth(origin, '/password-enroll', {
    identifier: identifier.trim(),
    password,
    ...(await phoneFields(deviceName, appVersion)),
    ...replaceDevice(replaceDeviceId),
  });
  const session = parsePasswordEnrolment(reply);
  const account = await storeEnrolledSession('active', origin, session, snapshot);
  return { account, projects: enrolProjects(session.projects) };
}

/** Enrols the phone and signs the user in with the one-time token that the phone scanned. */
export async function redeemSignInQr(
  server: string,
  token: string,
  deviceName: string,
  appVersion: string,
  replaceDeviceId?: string,
): Promise<EnrolledAccount> {
  const snapshot = await selectedSlotSnapshot();
  await refuseEnrolled('active');
  const phone = await phoneFields(deviceName, appVersion);
  const reply = await postAuth(server, '/sign-in-qr/redeem', { token, ...phone, ...replaceDevice(replaceDeviceId) });
  const session = parseEnrolledSession(reply);
  const account = await storeEnrolledSession('active', server, session, snapshot);
  return { account, projects: enrolProjects(session.projects) };
}

export async function setDeviceHomeProject(userId: string, projectId: string): Promise<void> {
  // The user's lists begin with it, also when the server can't note it for the phone now.
  pickedHomeProjects.set(userId, projectId);
  const path = `${AUTH_API}/devices/current/project`;
  const { body } = await authedRequest(userId, path, { method: 'POST', body: { project_id: projectId } });
  // The user may have gone to the other slot while the server answered.
  const slot = await slotHolding(userId);
  const device = slot && (await loadDevice(slot));
  if (device) {
    const name = isRecord(body?.project) ? body.project.name : undefined;
    const project_name = typeof name === 'string' ? name : device.project_name;
    await writeJson(slotKey(slot, 'device'), { ...device, project_id: projectId, project_name });
  }
}

/** The project last chosen, once. */
export function takePickedHomeProject(userId: string): string | undefined {
  const picked = pickedHomeProjects.get(userId);
  pickedHomeProjects.delete(userId);
  return picked;
}
