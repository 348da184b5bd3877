// The phone's camera, photos and microphone. Before the system asks, the app says in its own words what it wants them for.
import { t } from '../language/i18n';
import { askForMicrophone, microphonePermission } from '../platform/audio';
import {
  askForCamera,
  askForGallery,
  cameraPermission,
  galleryNeedsPermission,
  galleryPermission,
} from '../platform/camera';
import { openAppSettings, showAlert } from '../platform/dialogs';
import type { Permission } from '../platform/types';

interface Facility {
  /** Its texts begin with this key. */
  texts: 'attachMic' | 'attachCamera' | 'attachGallery';
  permission: () => Promise<Permission>;
  request: () => Promise<Permission>;
}

type Answer = 'granted' | 'declined' | 'denied';

/** Only a button closes the question, so it always gets its answer. */
const confirm = (texts: Facility['texts']): Promise<boolean> =>
  new Promise((resolve) => {
    const buttons = [
      { text: t('cancel'), style: 'cancel' as const, onPress: () => resolve(false) },
      { text: t('attachContinue'), onPress: () => resolve(true) },
    ];
    showAlert(t(`${texts}Title`), t(`${texts}Body`), buttons, false);
  });

/** A phone that has no such settings leaves the user where they are. */
const offerSettings = (texts: Facility['texts']): void =>
  showAlert(t(`${texts}DeniedTitle`), t(`${texts}DeniedBody`), [
    { text: t('cancel'), style: 'cancel' },
    { text: t('attachOpenSettings'), onPress: () => void openAppSettings().catch(() => {}) },
  ]);

async function ask({ texts, permission, request }: Facility): Promise<Answer> {
  let { granted, canAskAgain } = await permission();
  if (!granted && canAskAgain) {
    if (!(await confirm(texts))) return 'declined';
    ({ granted, canAskAgain } = await request());
  }
  if (granted) return 'granted';
  offerSettings(texts);
  return 'denied';
}

/** The name tells the recording control that the user, not the phone, is in the way. */
export function notAllowed(code: string): Error {
  const error = new Error(code);
  error.name = 'NotAllowedError';
  return error;
}

export async function ensureMicrophone(): Promise<void> {
  const answer = await ask({ texts: 'attachMic', permission: microphonePermission, request: askForMicrophone });
  if (answer !== 'granted') throw notAllowed(`microphone_${answer}`);
}

export const ensureCamera = async (): Promise<boolean> =>
  (await ask({ texts: 'attachCamera', permission: cameraPermission, request: askForCamera })) === 'granted';

export const ensureGallery = async (): Promise<boolean> =>
  !galleryNeedsPermission() ||
  (await ask({ texts: 'attachGallery', permission: galleryPermission, request: askForGallery })) === 'granted';
