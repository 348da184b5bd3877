/*
 * Shows what the server allows the user and what the phone allows the app, both read through
 * `usePermissions`. The server rows start from the values stored on the account and switch to
 * those of the device's project once a check has brought a summary that contains it. They need an
 * unlocked account that is not standalone; the camera and microphone rows are drawn in either
 * case.
 */
import { FieldHint } from '../../kit/phone/phoneControls';
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { displayProjectName } from '../../kit/projectName';
import { t } from '../../language/i18n';
import type { AccessProject } from '../../model/access';
import { RowsCard } from '../rows';
import type { SectionProps } from '../useSettings';
import { type PermissionKind, usePermissions } from './usePermissions';

const DEVICE_TEXTS = {
  camera: { label: 'permissionsCameraLabel', enable: 'permissionsEnableCamera' },
  microphone: { label: 'permissionsMicrophoneLabel', enable: 'permissionsEnableMicrophone' },
};

/**
 * Undefined means not known yet and must stay apart from false: undefined gives "unknown", true
 * "allowed" and false "unavailable".
 */
const accessText = (allowed: boolean | undefined): string =>
  t(
    allowed === undefined
      ? 'permissionsStatusUnknown'
      : allowed
        ? 'permissionsStatusAllowed'
        : 'permissionsStatusUnavailable',
  );

/**
 * A single grant has to meet all the conditions. An active coder grant without `codes` next to an
 * inactive one with `codes` gives false. The strict comparison makes a missing or null `codes`
 * count as no.
 */
const mayCode = ({ grants }: AccessProject): boolean =>
  grants.some(({ active, codes, role }) => active && codes === true && (role === 'coder' || role === 'coding_tester'));

export function PermissionsSection({ settings: { app, shell, account, unlocked } }: SectionProps) {
  const permissions = usePermissions({
    server: shell.server,
    userId: shell.userId,
    offline: shell.sync.offline,
    standalone: account?.standalone,
    reload: app.reload,
  });
  const { accessSummary, permissionsBusy, permissionsMessage } = permissions;
  const showsServerData = unlocked && !account?.standalone;
  // Undefined when no summary is held or the device's project is not in it; the rows below then
  // fall back to the account's own flags.
  const project = accessSummary?.projects.find(({ project_id }) => project_id === app.device?.project_id);
  // The name from the summary wins. The device's stored name is used only when there is a server,
  // and without a name the footer is left out.
  const projectName = project?.project_name ?? (shell.server && app.device?.project_name);

  // An unknown or granted permission gives a plain row that cannot be pressed. A refused one can
  // be pressed: if the system may ask again, the press asks; otherwise the phone's settings are
  // the way left. So `granted` false with `canAskAgain` false reads "blocked" and opens the
  // settings.
  function devicePermissionRow(kind: PermissionKind) {
    const state = permissions.devicePermissions?.[kind];
    const label = t(DEVICE_TEXTS[kind].label);
    if (!state || state.granted) return <ListRow label={label} value={accessText(state?.granted)} />;
    const value = t(state.canAskAgain ? 'permissionsStatusNotGranted' : 'permissionsStatusBlocked');
    return (
      <ListRow
        label={label}
        value={value}
        accessibilityLabel={`${label}, ${value}. ${t(state.canAskAgain ? DEVICE_TEXTS[kind].enable : 'permissionsOpenSettings')}`}
        disabled={permissionsBusy}
        onPress={() =>
          void (state.canAskAgain ? permissions.enableDevicePermission(kind) : permissions.openDeviceSettings())
        }
      />
    );
  }

  return (
    <>
      <RowsCard
        chevronSlot
        label={t('settingsSectionPermissions')}
        footer={
          showsServerData && projectName
            ? t('permissionsFooter', { project: displayProjectName(projectName) })
            : undefined
        }
      >
        {showsServerData && (
          <ListRow
            label={t('permissionsCollectionLabel')}
            value={accessText(project ? project.actions.interview.length > 0 : account?.collection_access)}
          />
        )}
        {showsServerData && (
          <ListRow
            label={t('permissionsCodingLabel')}
            value={accessText(project ? mayCode(project) : account?.coding_access)}
          />
        )}
        {devicePermissionRow('camera')}
        {devicePermissionRow('microphone')}
        {showsServerData && (
          <ListRow
            action
            label={t('permissionsRefreshNow')}
            accessibilityLabel={t('permissionsCheck')}
            disabled={permissionsBusy}
            onPress={() => void permissions.checkPermissions()}
          />
        )}
      </RowsCard>
      {permissionsMessage !== '' && <FieldHint>{permissionsMessage}</FieldHint>}
      <ErrorNotice text={permissions.permissionsError} />
    </>
  );
}
