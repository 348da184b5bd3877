/*
 * Holds the state behind issuing and revoking a user's sign-in QR code. Two loads supply the
 * account's status and its earlier codes, and one shared action runs both requests, so they report
 * through the same busy flag and message. A successful request, or a call to `expire`, replaces
 * the local outcome, which from then on hides the loaded pending code and any error from loading
 * it.
 */
import { useState } from 'react';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { parseTime } from '../../lib/dates';
import { useLoad } from '../../lib/useLoad';
import { ApiError, isMissing } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { refusalText, type Transport } from '../adminRequest';
import type { Account, SignInQrIssue } from './userRecords';
import { type Delivery, getSignInQrs, getUserStatus, issueSignInQr, revokeSignInQr } from './userRequests';

const LIFETIME_SECONDS = 21_600;

const qrErrorText = refusalText({
  not_eligible: 'usersQrErrNotEligible',
  no_verified_email: 'usersQrErrNoVerified',
  email_failed: 'usersQrErrEmailFailed',
  not_found: 'usersQrErrNotFound',
});

export function secondsLeft(expiresAt: string | undefined, now: number): number {
  if (!expiresAt) return 0;
  const end = parseTime(expiresAt);
  // A time that cannot be parsed gives the full 21,600 seconds, not 0. Otherwise the rest is
  // rounded down and cut off at zero: an end 90,500 ms ahead gives 90, one already past gives 0.
  return Number.isNaN(end) ? LIFETIME_SECONDS : Math.max(0, Math.floor((end - now) / 1000));
}

/** The last thing that was done in the dialog. */
type Outcome = { kind: Delivery; qr: SignInQrIssue } | { kind: 'expired' } | { kind: 'revoked'; notice: string };

export function useSignInQr(request: Transport, { user_id, email }: Account) {
  const status = useLoad([request, user_id], () => getUserStatus(request, user_id));
  const earlier = useLoad([request, user_id], () => getSignInQrs(request, user_id), { errorText: qrErrorText });
  const action = useAction();
  const [outcome, setOutcome] = useState<Outcome>();
  const refusal = earlier.error?.cause;

  return {
    outcome,
    // Issuing and revoking both end the code that was pending.
    pending: outcome ? undefined : earlier.data?.find((qr) => qr.status === 'pending'),
    manageable: !isMissing(refusal) && !(refusal instanceof ApiError && refusal.code === ErrorCode.NOT_FOUND),
    emailBlocked: !email || status.data?.email_verified === false,
    busy: action.busy,
    error: action.message || (outcome || action.busy ? '' : earlier.error?.text),
    // The outcome is set only once the server has replied, so a failed request leaves the previous
    // outcome, and with it the pending code, in place.
    issue: (kind: Delivery) =>
      action.attempt(async () => setOutcome({ kind, qr: await issueSignInQr(request, user_id, kind) }), qrErrorText),
    revoke: () =>
      action.attempt(async () => {
        const revoked = await revokeSignInQr(request, user_id);
        setOutcome({ kind: 'revoked', notice: t(revoked ? 'usersQrRevoked' : 'usersQrNothingToRevoke') });
      }, qrErrorText),
    expire: () => setOutcome({ kind: 'expired' }),
  };
}
