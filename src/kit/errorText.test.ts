/*
 * Checks which message each failure leads to, and whether a reference line follows it. Thrown
 * errors go through `errorText`, which also writes to the log; codes and statuses go straight to
 * the key functions. Clock, log and platform are shared state, so each test starts with a fixed
 * time and puts all three back afterwards.
 */
import { t } from '../language/i18n';
import { ApiError, OfflineError, SessionRevokedError } from '../model/errors';
import { build, resetBuild } from '../platform/build.node';
import { pendingErrors, resetErrorLog } from '../server/errorLog';
import { errorKeyFor, errorText, revisionOpenKey, revisionRefusalKey } from './errorText';

/**
 * The time is that of the fake clock, cut to hours and minutes in UTC. The description before it
 * may be anything but empty.
 */
const REF = /\nRef: .+ · 00:05Z · v\d+\.\d+\.\d+$/;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2024-03-05T00:05:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
  resetErrorLog();
  resetBuild();
});

test.each([
  [new OfflineError(), 'errNetwork'],
  [AbortSignal.abort().reason, 'errNetwork'],
  [new SessionRevokedError(true), 'accessRemovedKept'],
  [new SessionRevokedError(), 'sessionRevoked'],
  [new Error('workspace_stale'), 'workspaceStale'],
  [Object.assign(new Error('x'), { code: 'SQLITE_FULL' }), 'phoneStorageFull'],
  [new TypeError('write failed: no space LEFT on device'), 'phoneStorageFull'],
  [new ApiError(429, 'device_limit'), 'deviceLimit'],
  [new ApiError(429, 'anything'), 'errRateLimited'],
  [new ApiError(503, 'redirected_response'), 'serverUnavailable'],
  [new ApiError(404, 'redirected_response'), 'serverUnavailable'],
  [new ApiError(401), 'errSignIn'],
])('a failure that the app can explain needs no reference (%#)', (error, key) => {
  // Equality also proves that no reference line follows. The full disk comes as a TypeError, which
  // would pass for a lost network if storage weren't checked first.
  expect(errorText(error)).toBe(t(key));
});

test.each([
  ['a thrown text', 'unknown'],
  [new ApiError(200, 'redirected_response'), 'HTTP 200 redirected_response'],
])('any other failure can be found again by its reference, and stands in the log (%#)', (error, description) => {
  const text = errorText(error);
  expect(text).toMatch(REF);
  expect(text.startsWith(`${t('errGeneric')}\nRef: ${description} · `)).toBe(true);
  // The log holds the same description as the reference, so one leads to the other.
  expect(pendingErrors().map(({ what }) => what)).toEqual([description]);
});

test('in a browser a 401 is an ended sign-in, also on the screens that it shares with the phone', () => {
  build.platform = 'web';
  expect(errorText(new ApiError(401, 'session_idle'))).toBe(t('serverUnauthorized'));
  // `errorText` leaves other statuses to the phone's rules even here; the browser's would give
  // 'serverError' for a 429.
  expect(errorText(new ApiError(429))).toBe(t('errRateLimited'));
});

test('the browser judges by the status first', () => {
  const key = (status?: number, code?: string) => errorKeyFor({ status, code, platform: 'web' });
  // A 403 is decided before the CSRF code, and that code before a plain 400.
  expect(key(403, 'csrf_failed')).toEqual({ key: 'serverForbidden', ref: false });
  expect(key(400, 'csrf_failed')).toEqual({ key: 'csrfRefreshed', ref: false });
  expect(key(403, 'terms_required').key).toBe('loginRequiredAction');
  expect(key(403, 'maintenance').key).toBe('serverUnavailable');
  expect(key(422)).toEqual({ key: 'serverValidation', ref: true });
  expect([key(503).key, key(404, 'redirected_response').key]).toEqual(['serverUnavailable', 'serverUnavailable']);
  // Without a status it counts as 0, which matches no case.
  expect([key(404).key, key().key]).toEqual(['serverError', 'serverError']);
});

test('refused revisions have words of their own', () => {
  expect(revisionOpenKey('not_found', 404)).toBe('revisionUnavailable');
  // A wrong reason concerns only a refused revision, and a proxy's 404 says nothing about the
  // interview.
  expect([revisionOpenKey('invalid_reason', 400), revisionOpenKey('redirected_response', 404)]).toEqual([
    undefined,
    undefined,
  ]);
  expect([revisionRefusalKey('not_found'), revisionRefusalKey(undefined)]).toEqual(['revisionUnavailable', undefined]);
});
