// Which failures concern the whole account, the connection or the trust in the server's replies, and so end a run.
import { ApiError, SessionRevokedError, SignInRequiredError } from '../model/errors';

export const ACCOUNT_GATE_CODES: readonly string[] = [
  'terms_required',
  'password_change_required',
  'maintenance',
  'no_collection_access',
];

/** The server lets the account do nothing until its user, or somebody else, has done something about it. */
export const isAccountGate = (error: unknown): boolean =>
  error instanceof ApiError && error.status === 403 && ACCOUNT_GATE_CODES.includes(error.code ?? '');

/** Anything that is not a refusal of one item: nothing else of the queue should be tried now. */
export const isFatalUploadError = (error: unknown): boolean =>
  error instanceof SessionRevokedError ||
  error instanceof SignInRequiredError ||
  !(error instanceof ApiError) ||
  isAccountGate(error);
