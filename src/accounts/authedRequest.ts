/**
 * Requests in the name of an account: with its token, refreshed once when the server no longer takes it. What the server
 * refuses becomes the account's state before the caller sees the failure.
 */
import type { AccessSummary } from '../model/access';
import type { TokenSet } from '../model/account';
import { ApiError, NotInSlotError, SessionRevokedError, SignInRequiredError } from '../model/errors';
import { APP_VERSION } from '../platform/appVersion';
import {
  AUTH_API,
  type JsonReply,
  type RawReply,
  type RequestOptions,
  requestJson,
  requestRaw,
  trainingScopedPath,
} from '../server/api';
import { ErrorCode } from '../server/errorCodes';
import { correctedNow } from '../server/phoneClock';
import { scopeFor } from '../server/training';
import { assertAccountStoreIdentitySafe } from '../store/db/accountSlots';
import { unsentWorkCount } from '../store/db/interviewerDb';
import { forgetEntries } from '../store/drafts/caseEntries';
import { attachmentMediaExtension } from '../store/media/attachmentPaths';
import { publishAccessSummary, setAccessBlocked, setTermsRequired, trainingProjectFor } from './accountAccess';
import {
  assertSlotGeneration,
  deleteTokens,
  deviceFor,
  loadDeviceSecret,
  loadTokens,
  saveTokens,
  selectedSlotSnapshot,
  serializeAccountStorage,
  updateAccount,
  wipeInterviewer,
} from './accounts';
import { parseTokens } from './replies';

export interface AuthedRequestOptions extends Omit<RequestOptions, 'token'> {
  /** The project that the request concerns; decides whether it counts as training. */
  projectId?: string | undefined;
  /** Makes the body anew for each attempt, for instance when it holds the time. */
  bodyFactory?: (() => unknown) | undefined;
}

/** Renews what the account may do. It sends requests itself, so it is given to this module instead of imported. */
export interface AccessRefresh {
  isRunning(userId: string): boolean;
  run(userId: string): Promise<AccessSummary | undefined>;
}

const NEARLY_EXPIRED_MS = 60_000;
/** The server has spent the old token by the time it answers: a reply given up too soon may cost the session. */
const REFRESH_TIMEOUT_MS = 90_000;

let accessRefresh: AccessRefresh | undefined;
const refreshes = new Map<string, Promise<TokenSet>>();
// While a refresh publishes the new access, requests already use its token. If that is refused, no second refresh helps.
const justIssued = new Map<string, string>();

export function refreshAccessWith(next: AccessRefresh): void {
  accessRefresh = next;
}

export const isGlobalAccessGate = (code: string | undefined): boolean => code === ErrorCode.MAINTENANCE;

/** Ends the account's session on the phone; its store and record stay. */
export const markSignInRequired = (userId: string, accessRemoved = false): Promise<void> =>
  serializeAccountStorage(async () => {
    await assertAccountStoreIdentitySafe(userId);
    if (accessRemoved) forgetEntries({ userId });
    // The record first: an account without tokens that asks for no sign-in could neither work nor be mended.
    await updateAccount(userId, (account) => ({
      ...account,
      needs_sign_in: true,
      ...(accessRemoved && { access_removed: true }),
    }));
    await deleteTokens(userId);
  });

/** The server ended the session: the account leaves the phone, unless work that was never sent may be in its store. */
export async function revokeInterviewer(userId: string): Promise<SessionRevokedError> {
  if ((await unsentWorkCount(userId)) === 0) {
    await wipeInterviewer(userId);
    return new SessionRevokedError(false);
  }
  await markSignInRequired(userId, true);
  return new SessionRevokedError(true);
}

interface Classification {
  mayRefreshAccess?: boolean;
  /** The token that was sent, where the failure may be about a session that the phone has ended or replaced meanwhile. */
  refused?: Partial<TokenSet>;
}

const isStored = async (userId: string, refused: Partial<TokenSet>): Promise<boolean> => {
  const stored = await loadTokens(userId);
  return (Object.keys(refused) as (keyof TokenSet)[]).every((name) => stored?.[name] === refused[name]);
};

/** Records what a failure means for the account, and gives the error that the caller is to see. */
export async function classifyAuthError(
  userId: string,
  error: unknown,
  { mayRefreshAccess = true, refused = {} }: Classification = {},
): Promise<unknown> {
  if (!(error instanceof ApiError)) return error;
  const { status, code } = error;
  const endsSession = status === 401 || (status === 409 && code === ErrorCode.REFRESH_RETRY_RACE);
  if (status === 403 && code === ErrorCode.TERMS_REQUIRED) {
    await setTermsRequired(userId, true);
  } else if (status === 403 && code === ErrorCode.DEVICE_REVOKED) {
    // The next sign-in offers to enrol the phone again, which keeps the work that waits to be sent.
    if (await isStored(userId, refused)) await markSignInRequired(userId);
  } else if (status === 403) {
    if (isGlobalAccessGate(code)) await setAccessBlocked(userId, code);
    // What the record still allows is out of date.
    if (mayRefreshAccess && accessRefresh && !accessRefresh.isRunning(userId)) await accessRefresh.run(userId);
  } else if (endsSession && (await isStored(userId, refused))) {
    if (code === ErrorCode.SESSION_REVOKED) return revokeInterviewer(userId);
    await markSignInRequired(userId);
  }
  return endsSession ? new SignInRequiredError() : error;
}

async function doRefresh(userId: string, server: string): Promise<TokenSet> {
  const snapshot = await selectedSlotSnapshot();
  const tokens = await loadTokens(userId);
  if (!tokens) throw new SignInRequiredError();
  const { slot, device } = await deviceFor(userId);
  if (slot !== snapshot.slot || device.server !== server) throw new NotInSlotError();
  const device_secret = await loadDeviceSecret(slot);
  await assertSlotGeneration(snapshot.slot, snapshot.generation);
  const { refresh_token } = tokens;
  try {
    const body = { refresh_token, device_id: device.device_id, device_secret, app_version: APP_VERSION };
    const reply = await requestJson(server, `${AUTH_API}/sessions/refresh`, {
      method: 'POST',
      body,
      timeoutMs: REFRESH_TIMEOUT_MS,
    });
    const renewed = parseTokens(reply.body);
    await saveTokens(userId, renewed, slot, device.server, refresh_token);
    justIssued.set(userId, renewed.access_token);
    await setTermsRequired(userId, reply.body?.terms_required === true);
    await publishAccessSummary(userId, reply.body?.access);
    return renewed;
  } catch (error) {
    // An access refresh would need the very token that is being refreshed here.
    throw await classifyAuthError(userId, error, { mayRefreshAccess: false, refused: { refresh_token } });
  }
}

/** One refresh of a user's tokens at a time, for everybody who needs them. */
export function refresh(userId: string, server: string): Promise<TokenSet> {
  let running = refreshes.get(userId);
  if (!running) {
    running = doRefresh(userId, server).finally(() => {
      refreshes.delete(userId);
      justIssued.delete(userId);
    });
    refreshes.set(userId, running);
  }
  return running;
}

export async function withAuthRetry<T>(
  userId: string,
  server: string,
  tokens: TokenSet,
  checkJustIssued: boolean,
  send: (accessToken: string) => Promise<T>,
  beforeRetry?: () => void,
): Promise<T> {
  const { access_token } = tokens;
  try {
    return await send(access_token);
  } catch (error) {
    const unauthorized = error instanceof ApiError && error.status === 401;
    const stored = unauthorized ? await loadTokens(userId) : undefined;
    const replaced = stored !== undefined && stored.access_token !== access_token;
    const final =
      !unauthorized ||
      error.code === ErrorCode.SESSION_REVOKED ||
      (checkJustIssued && justIssued.get(userId) === access_token);
    if (final && !replaced) throw await classifyAuthError(userId, error, { refused: { access_token } });
    const renewed = replaced ? stored : await refresh(userId, server);
    beforeRetry?.();
    try {
      return await send(renewed.access_token);
    } catch (second) {
      throw await classifyAuthError(userId, second, { refused: { access_token: renewed.access_token } });
    }
  }
}

async function sessionFor(userId: string, path: string, projectId: string | undefined) {
  const { device } = await deviceFor(userId);
  const tokens = await loadTokens(userId);
  if (!tokens) throw new SignInRequiredError();
  const scopedPath = trainingScopedPath(path, scopeFor(trainingProjectFor(userId), projectId));
  return { server: device.server, tokens, scopedPath };
}

export async function authedRequest(
  userId: string,
  path: string,
  { projectId, bodyFactory, ...options }: AuthedRequestOptions = {},
): Promise<JsonReply> {
  const { server, tokens, scopedPath } = await sessionFor(userId, path, projectId);
  let body = bodyFactory ? bodyFactory() : options.body;
  return withAuthRetry(
    userId,
    server,
    tokens,
    true,
    (token) => requestJson(server, scopedPath, { ...options, body, token }),
    () => {
      if (bodyFactory) body = bodyFactory();
    },
  );
}

/** For replies whose text is wanted as it was sent. */
export async function authedRawRequest(
  userId: string,
  path: string,
  { projectId, ...options }: Omit<AuthedRequestOptions, 'bodyFactory'> = {},
): Promise<RawReply> {
  const { server, tokens, scopedPath } = await sessionFor(userId, path, projectId);
  return withAuthRetry(userId, server, tokens, false, (token) => requestRaw(server, scopedPath, { ...options, token }));
}

export interface AttachmentSource {
  uri: string;
  headers: { Authorization: string };
}

async function usableSession(userId: string) {
  const [context, tokens] = await Promise.all([deviceFor(userId).catch(() => undefined), loadTokens(userId)]);
  const { needs_sign_in, terms_required, access_blocked } = context?.account ?? {};
  if (!context || !tokens?.access_token || needs_sign_in || terms_required || access_blocked) {
    throw new SignInRequiredError();
  }
  return { device: context.device, tokens };
}

/** By the server's clock, which set the time. An expiry that cannot be read has passed. */
const validFor = ({ access_expires_at }: TokenSet) => Date.parse(access_expires_at) - correctedNow().getTime() || 0;

/** Address and header with which a viewer loads an attachment from the server itself. */
export async function getAuthenticatedAttachmentSource(
  userId: string,
  path: string,
  training = false,
): Promise<AttachmentSource> {
  if (!attachmentMediaExtension(path)) throw new Error('invalid_attachment_path');
  const { device, tokens } = await usableSession(userId);
  let current = (await refreshes.get(userId)) ?? tokens;
  if (validFor(current) <= NEARLY_EXPIRED_MS) {
    current = await refresh(userId, device.server).catch((error) => {
      throw error instanceof NotInSlotError ? new SignInRequiredError() : error;
    });
  }
  const now = await usableSession(userId);
  const sameDevice = now.device.device_id === device.device_id && now.device.server === device.server;
  if (!sameDevice || validFor(current) <= 0 || validFor(now.tokens) <= 0) throw new SignInRequiredError();
  return {
    uri: `${device.server.replace(/\/+$/, '')}${trainingScopedPath(path, training)}`,
    headers: { Authorization: `Bearer ${now.tokens.access_token}` },
  };
}
