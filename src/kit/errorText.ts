/** Turns every failure into the words that a screen shows. Messages that explain nothing by themselves get a "Ref:" line. */
import { t } from '../language/i18n';
import {
  AccountStoreCollisionError,
  AlreadyEnrolledError,
  ApiError,
  NotInSlotError,
  SessionRevokedError,
  SignInRequiredError,
} from '../model/errors';
import { REVISION_OVERTAKEN } from '../model/revision';
import { APP_VERSION } from '../platform/appVersion';
import { platformName } from '../platform/build';
import { ErrorCode } from '../server/errorCodes';
import { describeError, recordError } from '../server/errorLog';

export interface ErrorKey {
  key: string;
  /** The text is followed by the reference line. */
  ref: boolean;
}

const PHONE_KEYS: ReadonlyMap<string | undefined, string> = new Map([
  [ErrorCode.DEVICE_LIMIT, 'deviceLimit'],
  [ErrorCode.ENROLMENT_INVALID, 'errEnrolInvalid'],
  [ErrorCode.CSRF_FAILED, 'csrfRefreshed'],
  [ErrorCode.COOKIE_SESSION_REQUIRED, 'loginRequiredAction'],
  [ErrorCode.MAINTENANCE, 'serverUnavailable'],
  [ErrorCode.NOT_IN_YOUR_TRAINING_SET, 'errNotInTrainingSet'],
  [ErrorCode.ROLE_NOT_IN_SESSION_TYPE, 'errRoleNotInSessionType'],
  [ErrorCode.CORPUS_MISSING, 'errCorpusMissing'],
  [ErrorCode.CORPUS_CASES_INELIGIBLE, 'errCorpusMissing'],
  [ErrorCode.APP_UPDATE_REQUIRED, 'errAppUpdateRequired'],
  [ErrorCode.FORBIDDEN, 'serverForbidden'],
  [ErrorCode.PROJECT_FORBIDDEN, 'serverForbidden'],
  [ErrorCode.PASSWORD_CHANGE_REQUIRED, 'termsRequired'],
  [ErrorCode.TERMS_REQUIRED, 'termsRequired'],
  [ErrorCode.EMAIL_UNVERIFIED, 'errAccountNotActivated'],
  [ErrorCode.NO_INTERVIEWER_GRANT, 'errNoGrant'],
  [ErrorCode.PROJECT_INTAKE_OFF, 'errProjectIntakeOff'],
  [ErrorCode.NO_COLLECTION_ACCESS, 'noCollectionAccess'],
  [ErrorCode.DEVICE_REVOKED, 'errDeviceRevoked'],
  [ErrorCode.DEMO_LIMIT, 'demoLimit'],
  [ErrorCode.CAP_REACHED, 'demoFull'],
]);

const REVISION_OPEN_KEYS: ReadonlyMap<string | undefined, string> = new Map([
  [ErrorCode.REVISION_LOCKED, 'revisionLocked'],
  [ErrorCode.CASE_ALREADY_SUBMITTED, 'revisionAlreadySubmitted'],
  [ErrorCode.CASE_CLOSED, 'revisionCaseClosed'],
  [ErrorCode.CASE_STATE_CONFLICT, 'revisionCaseConflict'],
]);

const REVISION_REFUSAL_KEYS: ReadonlyMap<string | undefined, string> = new Map([
  ...REVISION_OPEN_KEYS,
  [ErrorCode.CASE_CLOSED, 'revisionHeldClosed'],
  ['invalid_reason', 'revisionInvalidReason'],
  [ErrorCode.REQUIRED_FINISH_PARTIAL, 'revisionInvalidReason'],
  [ErrorCode.NOT_FOUND, 'revisionUnavailable'],
  [REVISION_OVERTAKEN, 'revisionOvertaken'],
]);

const STORAGE_FULL = /sqlite_full|database or disk is full|disk is full|no space left/i;

const explained = (key: string): ErrorKey => ({ key, ref: false });
const unexplained = (key: string): ErrorKey => ({ key, ref: true });

/** A proxy's own page, with one of the statuses that it gives while the server restarts. */
const isProxyPage = (code: string | null | undefined, status: number | null | undefined): boolean =>
  code === ErrorCode.REDIRECTED_RESPONSE && [404, 502, 503, 504].includes(status ?? 0);

function phoneKey(code: string | undefined, status: number | undefined): ErrorKey {
  if (isProxyPage(code, status)) return explained('serverUnavailable');
  const known = PHONE_KEYS.get(code);
  if (known) return explained(known);
  if (status === 429) return explained('errRateLimited');
  return status === 401 ? explained('errSignIn') : unexplained('errGeneric');
}

function browserKey(code: string | undefined, status = 0): ErrorKey {
  if (code === ErrorCode.UNAUTHORIZED || status === 401) return explained('serverUnauthorized');
  if (code === ErrorCode.TERMS_REQUIRED) return explained('loginRequiredAction');
  if (code === ErrorCode.MAINTENANCE) return explained('serverUnavailable');
  if (status === 403) return explained('serverForbidden');
  if (code === ErrorCode.CSRF_FAILED) return explained('csrfRefreshed');
  if (status === 422 || status === 400) return unexplained('serverValidation');
  return unexplained(status >= 500 || isProxyPage(code, status) ? 'serverUnavailable' : 'serverError');
}

/** The text for a request that the server refused. */
export const errorKeyFor = (failure: {
  code?: string | null | undefined;
  status?: number | null | undefined;
  platform: string;
}): ErrorKey =>
  (failure.platform === 'phone' ? phoneKey : browserKey)(failure.code ?? undefined, failure.status ?? undefined);

/** What support needs to find the failure again: what it was, when (UTC), and in which version. */
export const errorReference = (error: unknown): string =>
  `Ref: ${describeError(error)} · ${new Date().toISOString().slice(11, 16)}Z · v${APP_VERSION}`;

export function isStorageFull(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { message, code } = error as { message?: unknown; code?: unknown };
  return [message, code].some((part) => typeof part === 'string' && STORAGE_FULL.test(part));
}

/** On a slow network a request is given up after its time; that is no more a mystery than no network at all. */
const isUnanswered = (error: unknown) =>
  error instanceof TypeError || (error instanceof Error && error.name === 'AbortError');

function keyOf(error: unknown): ErrorKey {
  if (isStorageFull(error)) return explained('phoneStorageFull');
  if (error instanceof SessionRevokedError) return explained(error.keptUnsent ? 'accessRemovedKept' : 'sessionRevoked');
  if (error instanceof SignInRequiredError) return explained('signInAgain');
  if (error instanceof AlreadyEnrolledError) return explained('errAlreadyEnrolled');
  if (error instanceof AccountStoreCollisionError) return explained('accountStoreCollision');
  if (error instanceof NotInSlotError) return explained('errSlotChanged');
  if (error instanceof Error && error.message === 'workspace_stale') return explained('workspaceStale');
  // Only on the phone can it mean a wrong password; a browser signs in on the server's own page.
  if (error instanceof ApiError && error.status === 401 && platformName() === 'web')
    return explained('serverUnauthorized');
  if (error instanceof ApiError) return errorKeyFor({ code: error.code, status: error.status, platform: 'phone' });
  return isUnanswered(error) ? explained('errNetwork') : unexplained('errGeneric');
}

/** The message for anything thrown. It also writes the failure to the error log, so never call it while rendering. */
export function errorText(error: unknown): string {
  recordError(describeError(error));
  const { key, ref } = keyOf(error);
  return ref ? `${t(key)}\n${errorReference(error)}` : t(key);
}

export const revisionRefusalKey = (code: string | null | undefined): string | undefined =>
  REVISION_REFUSAL_KEYS.get(code ?? undefined);

/** Why a submitted interview cannot be opened for revision. */
export const revisionOpenKey = (
  code: string | null | undefined,
  status: number | null | undefined,
): string | undefined =>
  REVISION_OPEN_KEYS.get(code ?? undefined) ??
  (status === 404 && !isProxyPage(code, status) ? 'revisionUnavailable' : undefined);
