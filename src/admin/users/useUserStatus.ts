import { useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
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

export function useUserStatus(request: Transport, userId: string) {
  const status = useLoad([userId], () => getUserStatus(request, userId), {
    version: request,
    errorText: browserErrorText,
  });
  const [pending, ask] = useState<Revocation>();
  const [notice, setNotice] = useState('');
  const [error, setError] = useState('');

  async function send({ kind, id, compromised }: Revocation): Promise<string> {
    if (kind === 'code') {
      await revokeEnrolmentCode(request, userId, id);
      return 'usersRevokedCode';
    }
    const { shared } = await revokeUserDevice(request, userId, id, compromised);
    return shared ? 'usersRevokedDeviceShared' : 'usersRevokedDevice';
  }

  // Not `useAction`, which would ignore a second revocation confirmed while the first is on its way.
  async function confirm(revocation: Revocation) {
    ask(undefined);
    setNotice('');
    setError('');
    try {
      setNotice(t(await send(revocation)));
    } catch (failure) {
      setError(revocationErrorText(failure));
    }
    await status.reload();
  }

  return { status: status.data, error: status.error?.text || error, notice, pending, ask, confirm };
}
