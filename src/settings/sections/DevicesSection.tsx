import { TextLink } from '../../kit/phone/phoneControls';
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { platformLabel } from '../../kit/platformLabel';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import type { DeviceEntry } from '../../model/account';
import { showAlert } from '../../platform/dialogs';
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
  const label = current ? t('deviceCurrent') : name || platformLabel(platform);
  const confirm = () =>
    showAlert(t('deviceDecommission'), t('deviceDecommissionConfirm'), [
      { text: t('cancel'), style: 'cancel' },
      { text: t('deviceDecommission'), style: 'destructive', onPress: onRemove },
    ]);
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
          onPress={confirm}
        />
      }
    />
  );
}

export function DevicesSection({ settings: { app, shell, account } }: SectionProps) {
  const { devices, devicesBusy, deviceBusyId, devicesError, retryDevices, removeDevice } = useDevices({
    server: shell.server,
    account,
    lockNow: app.lockNow,
    reload: app.reload,
  });
  const disabled = devicesBusy || deviceBusyId !== undefined;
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
            onRemove={() => void removeDevice(device)}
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
