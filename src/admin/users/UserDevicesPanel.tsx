import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { browserErrorText } from '../../kit/browserErrorText';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { platformLabel } from '../../kit/platformLabel';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { useLoad } from '../../lib/useLoad';
import { decommissionUserDevice, listUserDevices } from '../../server/api';
import { Line, SmallButton, Stack } from '../adminParts';
import type { Account } from './userRecords';
import type { PhoneChanges } from './useUserStatus';

interface Device {
  device_id: string;
  name?: string;
  platform?: string;
  app_version?: string;
  current?: boolean;
}

async function loadDevices(userId: string): Promise<Device[]> {
  const devices = (await listUserDevices(userId))?.devices;
  return Array.isArray(devices) ? devices : [];
}

interface UserDevicesPanelProps extends PhoneChanges {
  user: Account;
  canManage: boolean;
}

export function UserDevicesPanel({ user: { user_id }, canManage, changes, onChange }: UserDevicesPanelProps) {
  const devices = useLoad(canManage ? [user_id] : null, () => loadDevices(user_id), {
    version: changes,
    errorText: browserErrorText,
  });
  const removal = useAction();
  const [askedId, setAskedId] = useState<string>();
  const [removedId, setRemovedId] = useState<string>();
  if (!canManage) return null;

  function remove(deviceId: string) {
    setAskedId(undefined);
    setRemovedId(deviceId);
    void removal.attempt(async () => {
      try {
        await decommissionUserDevice(user_id, deviceId);
      } finally {
        // Also after a failure: the phone is gone if only the reply was lost.
        onChange();
      }
    }, browserErrorText);
  }

  const error = removal.message || devices.error?.text;
  // A phone that was removed is listed until the list has loaded again.
  const busy = removal.busy || devices.loading;
  return (
    <Stack testID="user-devices">
      <Headline>{t('devicesTitle')}</Headline>
      <ErrorLine>{error}</ErrorLine>
      {!devices.data && !error && <Note>{t('loading')}</Note>}
      {devices.data?.length === 0 && <Note>{t('usersDevices', { count: 0 })}</Note>}
      {devices.data?.map(({ device_id, name, platform, app_version, current }) => (
        <Card key={device_id} style={sheet.device}>
          <View style={sheet.names}>
            <Line strong>{joined([name || platformLabel(platform) || 'Device', current && t('deviceCurrent')])}</Line>
            <Note>{joined([platformLabel(platform), app_version])}</Note>
          </View>
          <SmallButton
            label={t('deviceDecommission')}
            disabled={busy}
            loading={busy && removedId === device_id}
            onPress={() => setAskedId(device_id)}
          />
        </Card>
      ))}
      {askedId !== undefined && (
        <ConfirmDialog
          destructive
          title={t('devicesTitle')}
          message={t('deviceDecommissionConfirm')}
          confirmLabel={t('deviceDecommission')}
          onConfirm={() => remove(askedId)}
          onCancel={() => setAskedId(undefined)}
        />
      )}
    </Stack>
  );
}

const sheet = StyleSheet.create({
  device: { flexDirection: 'row', alignItems: 'center' },
  names: { flex: 1, minWidth: 0 },
});
