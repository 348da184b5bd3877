/*
 * Combines two sources: the phone's permissions, which are loaded by themselves, and the server's
 * access summary, which is fetched only through `checkPermissions`. Checks, permission prompts and
 * opening the settings run through one action, so a single busy flag and message cover them. A
 * failed action's message is shown before a load error.
 */
import { useState } from 'react';
import { refreshAccessSummary } from '../../accounts/accessRefresh';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useInFront } from '../../lib/useInFront';
import { useLoad } from '../../lib/useLoad';
import type { AccessSummary } from '../../model/access';
import { askForMicrophone, microphonePermission } from '../../platform/audio';
import { askForCamera, cameraPermission } from '../../platform/camera';
import { openAppSettings } from '../../platform/dialogs';
import type { Permission } from '../../platform/types';

export type PermissionKind = 'camera' | 'microphone';

interface PermissionsInputs {
  server: string | undefined;
  userId: string | null;
  offline: boolean;
  standalone: boolean | undefined;
  reload(): Promise<void>;
}

/**
 * Keeps just the two fields used here, whatever else the platform's answer holds.
 */
const stateOf = ({ granted, canAskAgain }: Permission): Permission => ({ granted, canAskAgain });

async function readDevicePermissions(): Promise<Record<PermissionKind, Permission>> {
  const [camera, microphone] = await Promise.all([cameraPermission(), microphonePermission()]);
  return { camera: stateOf(camera), microphone: stateOf(microphone) };
}

const requestDevicePermission = async (kind: PermissionKind): Promise<Permission> =>
  stateOf(await (kind === 'camera' ? askForCamera() : askForMicrophone()));

/** What the phone allows the app, and on request what the server allows the user. */
export function usePermissions({ server, userId, offline, standalone, reload }: PermissionsInputs) {
  // Read again when the user comes back, as from the phone's settings.
  const phone = useLoad([], readDevicePermissions, { paused: !useInFront(), errorText });
  const { busy, message, attempt } = useAction();
  // The server is stored with the result so that a summary fetched from one server is not shown
  // after a change to another. `note` holds a text key, which is translated when rendering.
  const [checked, setChecked] = useState<{
    server: string | undefined;
    summary: AccessSummary | undefined;
    note: string;
  }>();

  async function checkAccess(): Promise<void> {
    const answer = (note: string, summary?: AccessSummary) => setChecked({ server, summary, note });
    // These early answers carry no summary and replace an earlier one, so the caller is back to
    // the values it has without a check.
    if (offline || standalone) return answer('permissionsOffline');
    if (server === undefined || userId === null) return answer('permissionsStatusUnknown');
    const summary = await refreshAccessSummary(userId);
    // A missing summary is reported as being offline. The app is reloaded only when a summary did
    // arrive.
    answer(summary ? '' : 'permissionsOffline', summary);
    if (summary) await reload();
  }

  return {
    devicePermissions: phone.data,
    accessSummary: checked?.server === server ? checked?.summary : undefined,
    permissionsBusy: busy,
    permissionsError: message || (phone.error?.text ?? ''),
    permissionsMessage: checked?.note ? t(checked.note) : '',
    // The phone's permissions are read first, so they are refreshed even when the server part ends
    // early for lack of a connection.
    checkPermissions: () => attempt(() => phone.reload().then(checkAccess)),
    // The prompt's own answer is not used: the permissions are read again, which keeps `phone` the
    // one source for the rows.
    enableDevicePermission: (kind: PermissionKind) => attempt(() => requestDevicePermission(kind).then(phone.reload)),
    openDeviceSettings: () => attempt(openAppSettings),
  };
}
