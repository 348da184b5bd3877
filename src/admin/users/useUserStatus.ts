/*
 * Loads one user's status and takes the revocation of a code or phone from question to result.
 * `ask` stores what is to be revoked, and `confirm` sends it and then calls `onChange`. The caller
 * is expected to raise `changes` in response, which gives the load a new version. A freshly loaded
 * device list then closes a pending question about a phone that is no longer in it.
 */
import { useMemo, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { refusalText, type Transport } from '../adminRequest';
import { getUserStatus, revokeEnrolmentCode, revokeUserDevice } from './userRequests';

export interface Revocation {
  kind: 'code' | 'device';
  id: string;
  name: string;
  /** Lost or stolen. */
  compromised: boolean;
}

export function confirmationOf({ kind, compromised }: Revocation) {
  if (kind === 'code') {
    return { titleKey: 'usersRevokeCodeTitle', bodyKey: 'usersRevokeCodeBody', confirmKey: 'usersRevokeCode' };
  }
  return compromised
    ? { titleKey: 'usersRevokeDeviceLostTitle', bodyKey: 'usersRevokeDeviceLostBody', confirmKey: 'usersRevokeDevice' }
    : { titleKey: 'usersRevokeDeviceTitle', bodyKey: 'usersRevokeDeviceBody', confirmKey: 'usersRevokeDevice' };
}

const revocationErrorText = refusalText({
  code_used: 'usersRevokeErrCodeUsed',
  code_expired: 'usersRevokeErrCodeExpired',
  code_revoked: 'usersRevokeErrCodeRevoked',
  not_found: 'usersRevokeErrNotFound',
  device_shared: 'usersRevokeErrDeviceShared',
});

export interface PhoneChanges {
  /** Grows with every change to the user's phones and codes, wherever on the page it was made. */
  changes: number;
  onChange: () => void;
}

export function useUserStatus(request: Transport, userId: string, { changes, onChange }: PhoneChanges) {
  const status = useLoad([userId], () => getUserStatus(request, userId), {
    version: useMemo(() => [request, changes], [request, changes]),
    errorText: browserErrorText,
  });
  const [pending, setPending] = useState<Revocation>();
  const [notice, setNotice] = useState('');
  const revoking = useAction();
  // Empty until a status has loaded, which also drops a pending phone. Setting state during render
  // is fine here because the next pass finds nothing pending and stops.
  const phones = status.data?.devices ?? [];
  // The request got through, and only its reply was lost: asked again, the server would know no such phone.
  if (pending?.kind === 'device' && !phones.some(({ device_id }) => device_id === pending.id)) setPending(undefined);

  async function send({ kind, id, compromised }: Revocation): Promise<string> {
    if (kind === 'code') {
      await revokeEnrolmentCode(request, userId, id);
      return 'usersRevokedCode';
    }
    const { shared } = await revokeUserDevice(request, userId, id, compromised);
    return shared ? 'usersRevokedDeviceShared' : 'usersRevokedDevice';
  }

  const confirm = (revocation: Revocation) =>
    revoking.attempt(async () => {
      setNotice('');
      try {
        setNotice(t(await send(revocation)));
        // Skipped when `send` throws, so the question stays open beside the refusal.
        setPending(undefined);
      } finally {
        // Runs after a failure too, since a request whose reply was lost may still have changed
        // the server.
        onChange();
      }
    }, revocationErrorText);

  return {
    status: status.data,
    error: status.error?.text,
    notice,
    pending,
    revoking: revoking.busy,
    refusal: revoking.message,
    ask(revocation: Revocation | undefined) {
      // Clears the refusal of an earlier attempt, which would otherwise show under the new
      // question. Passing undefined closes the question.
      revoking.setMessage('');
      setPending(revocation);
    },
    confirm,
  };
}
