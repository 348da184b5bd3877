// Which failures concern the whole account, the connection or the trust in the server's replies, and so end a run.
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';

export const ACCOUNT_GATE_CODES: readonly string[] = [
  ErrorCode.TERMS_REQUIRED,
  ErrorCode.PASSWORD_CHANGE_REQUIRED,
  ErrorCode.MAINTENANCE,
  ErrorCode.NO_COLLECTION_ACCESS,
];

export const isRefusal = (error: unknown, status: number, code: string): error is ApiError =>
  error instanceof ApiError && error.status === status && error.code === code;

/** The server lets the account do nothing until its user, or somebody else, has done something about it. */
export const isAccountGate = (error: unknown): boolean =>
  ACCOUNT_GATE_CODES.some((code) => isRefusal(error, 403, code));

/** Anything that is not a refusal of one item: nothing else of the queue should be tried now. */
export const isFatalUploadError = (error: unknown): boolean => !(error instanceof ApiError) || isAccountGate(error);

/** The demo server takes only so much from one account. */
export const isDemoLimit = (error: unknown): boolean => isRefusal(error, 429, ErrorCode.DEMO_LIMIT);

/** One line for whoever reads the phone's log. `item` is "id=" or "draft=" and an id that the phone made. */
export function warnRefused(
  what: string,
  item: string,
  { status, code }: { status?: number | undefined; code?: string | undefined },
  end = '',
): void {
  // biome-ignore lint/suspicious/noConsole: for this line the console is the place.
  console.warn(`${what} ${item} status=${status ?? 0} code=${code ?? '-'}${end}`);
}
