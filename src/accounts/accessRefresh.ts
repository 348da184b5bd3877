/** Asks the server what an account may do, and tells it that the user accepted the terms. */
import type { AccessSummary } from '../model/access';
import { ApiError, NotInSlotError } from '../model/errors';
import { ACCESS_PATH } from '../server/api';
import { ErrorCode } from '../server/errorCodes';
import { isOutOfReach } from '../server/network';
import { flushPerformanceTelemetry } from '../server/telemetry';
import { accountStoreIdentityMode } from '../store/db/accountSlots';
import { publishAccessSummary, setTermsRequired } from './accountAccess';
import { loadDevice, loadTokens } from './accounts';
import { authedRequest, refreshAccessWith } from './authedRequest';

const refreshes = new Map<string, Promise<AccessSummary | undefined>>();

/** Starts the upload of the usage counts, if the user agreed to them. */
export function schedulePerformanceTelemetryFlush(userId: string): void {
  flushPerformanceTelemetry(userId, (path, options) => authedRequest(userId, path, options)).catch(() => {});
}

/** Whether the account can ask at all: it lies in the selected slot, the slot is enrolled and the account has tokens. */
async function canAsk(userId: string): Promise<boolean> {
  const mode = await accountStoreIdentityMode(userId);
  if (mode === 'other') throw new NotInSlotError();
  return mode === 'selected' && Boolean(await loadDevice()) && Boolean(await loadTokens(userId));
}

async function fetchAccess(userId: string): Promise<AccessSummary> {
  const access = await publishAccessSummary(userId, (await authedRequest(userId, ACCESS_PATH)).body);
  schedulePerformanceTelemetryFlush(userId);
  return access;
}

export async function refreshAccessSummaryOnce(userId: string): Promise<AccessSummary | undefined> {
  if (!(await canAsk(userId))) return undefined;
  try {
    return await fetchAccess(userId);
  } catch (error) {
    // The request has already noted in the account what the server refused.
    const termsRequired = error instanceof ApiError && error.status === 403 && error.code === ErrorCode.TERMS_REQUIRED;
    if (error instanceof TypeError || termsRequired) return undefined;
    throw error;
  }
}

/** Nothing when the server cannot be asked now. Callers of one user share one request. */
export function refreshAccessSummary(userId: string): Promise<AccessSummary | undefined> {
  let running = refreshes.get(userId);
  if (!running) {
    running = refreshAccessSummaryOnce(userId).finally(() => refreshes.delete(userId));
    refreshes.set(userId, running);
  }
  return running;
}

/** For an action that must see what holds now: any reason why it cannot be known is a failure. */
export async function refreshAccessSummaryForAction(userId: string): Promise<AccessSummary> {
  if (!(await canAsk(userId))) throw new ApiError(401, ErrorCode.UNAUTHORIZED);
  return fetchAccess(userId);
}

/** Whether no answer comes, whatever the phone says of its network. */
export const isServerAway = (userId: string): Promise<boolean> =>
  refreshAccessSummaryForAction(userId).then(() => false, isOutOfReach);

export async function acceptDeviceTerms(userId: string): Promise<void> {
  await authedRequest(userId, '/api/v1/me/terms', { method: 'POST', body: { accept_terms: true } });
  await setTermsRequired(userId, false);
}

refreshAccessWith({ isRunning: (userId) => refreshes.has(userId), run: refreshAccessSummary });
