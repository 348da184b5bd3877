/*
 * Lists the devices of the account and lets the user remove one. `useDevices` owns the list, the
 * busy state and the error, and this code turns them into rows. A press on a row's link leads to a
 * confirm dialog, and the removal starts from that dialog's button.
 */
import { TextLink } from '../../kit/phone/phoneControls';
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { platformLabel } from '../../kit/platformLabel';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import type { DeviceEntry } from '../../model/account';
import { RowsCard } from '../rows';
import type { SectionProps } from '../useSettings';
import { useDevices } from './useDevices';

interface DeviceRowProps {
  device: DeviceEntry;
  removing: boolean;
  disabled: boolean;
  onRemove(): void;
}

function DeviceRow({ device: { current, name, platform, app_version }, removing, disabled, onRemove }: DeviceRowProps) {
  // The current device gets a fixed title and its own name moves to the second line. For another
  // device the name is the title, so `current && name` keeps it from showing twice. An empty name
  // falls back to the platform label.
  const label = current ? t('deviceCurrent') : name || platformLabel(platform);
  return (
    <ListRow
      label={label}
      secondary={joined([current && name, platformLabel(platform), app_version])}
      trailing={
        <TextLink
          label={t(removing ? 'devicesLoading' : current ? 'deviceRemoveCurrent' : 'deviceRemoveShort')}
          accessibilityLabel={`${t(current ? 'deviceRemoveCurrent' : 'deviceDecommission')}: ${label}`}
          tone={current ? undefined : 'destructive'}
          disabled={disabled}
          onPress={onRemove}
        />
      }
    />
  );
}

export function DevicesSection({ settings: { app, shell, account, confirm } }: SectionProps) {
  const { devices, devicesBusy, deviceBusyId, devicesError, retryDevices, removeDevice } = useDevices({
    server: shell.server,
    account,
    lockNow: app.lockNow,
    reload: app.reload,
  });
  const askRemoval = (device: DeviceEntry) =>
    confirm(t('deviceDecommission'), t('deviceDecommissionConfirm'), {
      text: t('deviceDecommission'),
      style: 'destructive',
      onPress: () => void removeDevice(device),
    });
  // One flag blocks each row and the refresh during a load or a removal, while `removing` is true
  // just for the row whose id matches.
  const disabled = devicesBusy || deviceBusyId !== undefined;
  // `devices` is undefined until a load succeeds: then there is no count, and the last row offers
  // a retry. An empty array is truthy, so it gives a count of 0, the "none" row and a refresh.
  return (
    <>
      <RowsCard label={t('settingsSectionDevices')} footer={devices && t('devicesCount', { count: devices.length })}>
        {devicesBusy && !devices && <ListRow label={t('devicesLoading')} />}
        {devices?.length === 0 && <ListRow label={t('devicesNone')} />}
        {devices?.map((device) => (
          <DeviceRow
            key={device.device_id}
            device={device}
            removing={device.device_id === deviceBusyId}
            disabled={disabled}
            onRemove={() => askRemoval(device)}
          />
        ))}
        <ListRow
          action
          label={t(devices ? 'devicesRefresh' : 'devicesRetry')}
          disabled={disabled}
          onPress={() => void retryDevices()}
        />
      </RowsCard>
      <ErrorNotice text={devicesError} />
    </>
  );
}
