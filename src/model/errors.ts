// The error classes that every layer recognises by type. The message of each is a snake_case code.

/** The server ended the session; `keptUnsent` tells whether unsent work stayed on the phone. */
export class SessionRevokedError extends Error {
  readonly keptUnsent: boolean;
  constructor(keptUnsent = false) {
    super('session_revoked');
    this.name = 'SessionRevokedError';
    this.keptUnsent = keptUnsent;
  }
}

export class SignInRequiredError extends Error {
  constructor() {
    super('sign_in_required');
    this.name = 'SignInRequiredError';
  }
}

/** The user has to sign in again before anything else can be done in the account's name. */
export const isSessionEnd = (error: unknown): error is SessionRevokedError | SignInRequiredError =>
  error instanceof SessionRevokedError || error instanceof SignInRequiredError;

/** The account is not in the selected slot, or the slot changed while an operation ran. */
export class NotInSlotError extends Error {
  constructor() {
    super('not_in_slot');
    this.name = 'NotInSlotError';
  }
}

export class AlreadyEnrolledError extends Error {
  constructor() {
    super('already_enrolled');
    this.name = 'AlreadyEnrolledError';
  }
}

/** The stored account lists cannot be read or contradict each other. */
export class AccountStoreCollisionError extends Error {
  constructor() {
    super('account_store_collision');
    this.name = 'AccountStoreCollisionError';
  }
}

/** The account's store is not open, or is closing. */
export class StoreLockedError extends Error {
  constructor() {
    super('store_locked');
    this.name = 'StoreLockedError';
  }
}

/** Thrown before a request is sent while the phone is known to be offline. A type error, as every network failure is. */
export class OfflineError extends TypeError {
  constructor() {
    super('offline');
    this.name = 'OfflineError';
  }
}

/** A request that failed in the network. */
export class NetworkError extends TypeError {
  constructor(cause?: unknown) {
    super(cause instanceof Error ? cause.message : 'network request failed');
    this.name = 'NetworkError';
  }
}

/** The browser session's CSRF token and the header that carries it; `training` marks a training session. */
export interface CsrfContext {
  header: 'X-CSRFToken';
  token: string;
  training?: true;
}

/** A failed server request. Errors raised by reply parsers carry neither path nor method. */
export class ApiError extends Error {
  readonly status: number;
  readonly code: string | undefined;
  readonly redirectUrl: string | undefined;
  readonly csrf: CsrfContext | undefined;
  readonly payload: Record<string, unknown> | undefined;
  readonly path: string | undefined;
  readonly method: string | undefined;
  constructor(
    status: number,
    code?: string,
    redirectUrl?: string,
    csrf?: CsrfContext,
    payload?: Record<string, unknown>,
    path?: string,
    method?: string,
  ) {
    super(code === undefined ? `HTTP ${status}` : `HTTP ${status} ${code}`);
    this.name = 'ApiError';
    this.status = status;
    this.code = code;
    this.redirectUrl = redirectUrl;
    this.csrf = csrf;
    this.payload = payload;
    this.path = path;
    this.method = method;
  }
}

/** Expo's fetch rejects an abort with a plain Error, where callers know a time-out by the standard name. */
export const asAbortError = (error: unknown): Error =>
  error instanceof Error && error.name === 'AbortError'
    ? error
    : Object.assign(new Error('The request was aborted.', { cause: error }), { name: 'AbortError' });

/** A reply that arrived but is not what the protocol promises. */
export const malformedReply = () => new ApiError(200, 'malformed_response');

/** The server has nothing under that address. A proxy's own page, while the server restarts, says nothing about that. */
export const isMissing = (error: unknown): boolean =>
  error instanceof ApiError && error.status === 404 && error.code !== 'redirected_response';

/** Undefined where the server has nothing under that address. */
export const unlessMissing = <Found>(request: Promise<Found>): Promise<Found | undefined> =>
  request.catch((error: unknown) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
