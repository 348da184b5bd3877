// What the phone itself shows over the app: alerts, the share sheet, other apps and the system's settings.
import { File } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';
import { shareAsync } from 'expo-sharing';
import { Alert, Linking, Platform, Share } from 'react-native';
import { backInFront } from './backInFront';
import type { AlertButton } from './types';

export type { AlertButton } from './types';

export function showAlert(title: string, message?: string, buttons?: AlertButton[], cancelable = true): void {
  Alert.alert(
    title,
    message,
    buttons?.map(({ text, style = 'default', onPress = () => {} }) => ({ text, style, onPress })),
    { cancelable },
  );
}

/** Offers a file of the app's own to other apps; resolves when the user is back. */
export async function shareFile(uri: string, mimeType: string, title?: string): Promise<void> {
  await shareAsync(uri, { mimeType, ...(title !== undefined && { dialogTitle: title }) });
  await backInFront();
}

export async function shareText(message: string, title?: string): Promise<void> {
  await Share.share({ message, ...(title !== undefined && { title }) });
}

/** Opens a web address, a phone number ("tel:") or a place on the map; fails when no app takes it. */
export async function openAddress(url: string): Promise<void> {
  await Linking.openURL(url);
}

export const openAppSettings = (): Promise<void> => Linking.openSettings();

export async function openDateSettings(): Promise<void> {
  if (Platform.OS === 'android') await startActivityAsync('android.settings.DATE_SETTINGS');
  else await Linking.openSettings();
}

/** Opens a file of the app's own in the phone's viewer for its type; resolves when the user is back. */
export async function viewFile(uri: string, mimeType: string): Promise<void> {
  if (Platform.OS !== 'android') return shareFile(uri, mimeType);
  const READ_PERMISSION = 1;
  await startActivityAsync('android.intent.action.VIEW', {
    data: new File(uri).contentUri,
    type: mimeType,
    flags: READ_PERMISSION,
  });
  await backInFront();
}
