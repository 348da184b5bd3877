/*
 * Loads the account's devices and removes one on request. A removed entry leaves the list at once;
 * then either the app or the list is reloaded, depending on whether the reply names the current
 * device. Both kinds of error share one field, where a removal's message comes first.
 */
import { useState } from 'react';
import { decommissionMyDevice, listMyDevices } from '../../accounts/signOut';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { useLoad } from '../../lib/useLoad';
import type { AccountRecord, DeviceEntry } from '../../model/account';
import { unlessMissing } from '../../model/errors';
import { genericFailure } from '../useSettings';

interface DevicesInputs {
  server: string | undefined;
  account: AccountRecord | undefined;
  lockNow(): Promise<boolean>;
  reload(): Promise<void>;
}

/** The phones on which the account is signed in. */
export function useDevices({ server, account, lockNow, reload }: DevicesInputs) {
  const userId = account?.user_id ?? '';
  const mayRead = server !== undefined && account !== undefined && !account.needs_sign_in;
  // Without a server or an account, or when a new sign-in is due, the key is null and there is
  // nothing to load.
  const list = useLoad(mayRead ? [server, userId] : null, () => listMyDevices(userId), { errorText });
  const removal = useAction();
  // Keeps its value after a removal, so it is passed on only while one is running.
  const [removedId, setRemovedId] = useState<string>();

  return {
    devices: list.data,
    devicesBusy: list.loading,
    deviceBusyId: removal.busy ? removedId : undefined,
    devicesError: removal.message || (list.error?.text ?? ''),
    retryDevices(): Promise<void> {
      removal.setMessage('');
      return list.reload();
    },
    removeDevice: ({ device_id, current }: DeviceEntry) =>
      removal.attempt(async () => {
        setRemovedId(device_id);
        // The current phone is locked first; if that fails, no request is sent.
        if (current && !(await lockNow())) return removal.report(genericFailure());
        // It may be gone already: removed elsewhere, or by a request whose answer was lost.
        const reply = await unlessMissing(decommissionMyDevice(userId, device_id));
        list.update((devices) => devices.filter((device) => device.device_id !== device_id));
        // An absent reply counts as not current, so just the list is read again.
        await (reply?.current ? reload() : list.reload());
      }),
  };
}
