import { ApiError } from '../model/errors';

/** The server's way of saying that the user no longer holds the case, or may no longer read it. */
export const isAllocationLost = (error: unknown): boolean => error instanceof ApiError && error.status === 403;

export const ALLOCATION_LOST = 'Your case allocation is no longer active.';
