/**
 * Whose session the browser's page works in. All tabs share one cookie, so somebody else may have signed in from another
 * one, and then nothing that was typed here may go out in their name.
 */
import { createStore } from '../lib/createStore';
import { isRecord } from '../lib/guards';
import { ApiError, type CsrfContext } from '../model/errors';
import { ErrorCode } from './errorCodes';

let pageUser: unknown;
let newest: CsrfContext | undefined;
/** By token. Pages that are gone can still send something, with the token that they were given. */
const users = new Map<string, unknown>();

/** From the first request that finds the page's user signed out, or with new terms to accept, until they are back. */
export const sessionEnded = createStore<boolean | typeof ErrorCode.TERMS_REQUIRED>(false);

const signedOut = () => new ApiError(401, ErrorCode.UNAUTHORIZED);

/** From now on the page belongs to this user. */
export function openClientSession(userId: string, csrf: CsrfContext): void {
  pageUser = userId;
  newest = csrf;
  users.set(csrf.token, userId);
  sessionEnded.set(false);
}

export function forgetClientSession(): void {
  pageUser = undefined;
  newest = undefined;
  users.clear();
  sessionEnded.set(false);
}

/** The server's word on who is signed in, with their token. Only the look-up of a session may find another user. */
export function noteSignedInUser(access: unknown, csrf: CsrfContext | undefined, isLookup = false): void {
  const user = isRecord(access) && isRecord(access.user) ? access.user.user_id : undefined;
  if (user === undefined || !csrf) return;
  users.set(csrf.token, user);
  if (pageUser === undefined || user === pageUser) {
    newest = csrf;
    sessionEnded.set(false);
  } else if (!isLookup) {
    sessionEnded.set(true);
    throw signedOut();
  }
}

/** The token for a request that brings this one. */
export function clientToken(csrf: CsrfContext | undefined): string | undefined {
  const user = csrf && users.get(csrf.token);
  if (user !== undefined && pageUser !== undefined && user !== pageUser) throw signedOut();
  return newest?.token ?? csrf?.token;
}
