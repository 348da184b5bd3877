/*
 * Issues short-lived codes for a user and finds or revokes them later. issueCode returns the
 * secret this once; validCode hashes what it is given and looks for a record of the same kind.
 * Validity is worked out from the record at each call, so nothing has to run when a code expires.
 * Issuing leaves earlier codes valid unless the caller also calls revokeValid.
 */
import { newId, newSecret, type Practice, sha256 } from '../practice';
import type { IssuedCode, User } from '../state';

// The one-time codes that the office hands to a user. Only their hashes are kept.

type Kind = IssuedCode['kind'];

const HOURS = { sign_in: 6, enrolment: 72 };

export function statusOf({ now }: Practice, code: IssuedCode) {
  if (code.used_at) return 'used';
  if (code.revoked) return 'revoked';
  // A code has already expired at the exact moment of expires_at.
  return Date.parse(code.expires_at) <= now() ? 'expired' : 'valid';
}

/** The newest first. */
export const codesOf = ({ state }: Practice, user: User, kind: Kind): IssuedCode[] =>
  [...state.issuedCodes.values()].filter((code) => code.user_id === user.user_id && code.kind === kind).reverse();

export function revokeValid(practice: Practice, user: User, kind: Kind): boolean {
  const valid = codesOf(practice, user, kind).filter((code) => statusOf(practice, code) === 'valid');
  for (const code of valid) code.revoked = true;
  // Tells the caller whether there was anything to revoke.
  return valid.length > 0;
}

export function issueCode(practice: Practice, user: User, kind: Kind, projectId: string | null) {
  const secret = newSecret();
  const code: IssuedCode = {
    code_id: newId(),
    kind,
    sha256: sha256(secret),
    user_id: user.user_id,
    project_id: projectId,
    issued_at: new Date(practice.now()).toISOString(),
    expires_at: new Date(practice.now() + HOURS[kind] * 3_600_000).toISOString(),
    used_at: null,
    revoked: false,
  };
  practice.state.issuedCodes.set(code.code_id, code);
  return { secret, expires_at: code.expires_at };
}

export function validCode(practice: Practice, kind: Kind, secret: string): IssuedCode | undefined {
  const hash = sha256(secret);
  return [...practice.state.issuedCodes.values()].find(
    (code) => code.kind === kind && code.sha256 === hash && statusOf(practice, code) === 'valid',
  );
}
