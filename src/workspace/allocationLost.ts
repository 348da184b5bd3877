import { ApiError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import { isAccountGate } from '../sync/upload/uploadErrors';

/**
 * The server's way of saying that the user no longer holds the case, or may no longer read it. Maintenance, new terms of
 * use or the page of a firewall say nothing of the case.
 */
export const isAllocationLost = (error: unknown): boolean =>
  error instanceof ApiError &&
  error.status === 403 &&
  error.code !== ErrorCode.REDIRECTED_RESPONSE &&
  !isAccountGate(error);

export const ALLOCATION_LOST = 'Your case allocation is no longer active.';
