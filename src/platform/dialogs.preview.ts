import { readFileBytes } from './files.preview';
import { awayFromApp } from './preview/phone';
import { showSheet } from './preview/sheet';
import type { AlertButton } from './types';

export type { AlertButton } from './types';

export function showAlert(
  title: string,
  message = '',
  buttons: AlertButton[] = [{ text: 'OK' }],
  cancelable = true,
): void {
  const choices = buttons.map((button) => ({ label: button.text, value: button, strong: button.style !== 'cancel' }));
  void showSheet<AlertButton | null>(title, message, choices, cancelable ? { outside: { value: null } } : {}).then(
    (pressed) => pressed?.onPress?.(),
  );
}

const notice = (title: string, text: string, content?: HTMLElement) =>
  awayFromApp(() =>
    showSheet(title, text, [{ label: 'Back to Tamsel', value: undefined, strong: true }], content ? { content } : {}),
  );

/** The file can be downloaded as long as the notice is there. */
async function offerFile(title: string, text: string, uri: string, mimeType: string): Promise<void> {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([new Uint8Array(await readFileBytes(uri))], { type: mimeType }));
  link.download = decodeURIComponent(uri.split('/').at(-1) ?? 'file');
  link.textContent = link.download;
  await notice(title, text, link);
  URL.revokeObjectURL(link.href);
}

export const shareFile = (uri: string, mimeType: string, title = 'Share'): Promise<void> =>
  offerFile(title, 'The phone offers this file to its other apps:', uri, mimeType);
export const shareText = (message: string, title = 'Share'): Promise<void> => notice(title, message);
export const openAddress = (url: string): Promise<void> => notice('Another app opens', url);
export const openAppSettings = (): Promise<void> =>
  notice('Settings of Tamsel', 'Permissions are switches in the panel beside the phone.');
export const openDateSettings = (): Promise<void> =>
  notice('Date and time', 'The clock is a switch in the panel beside the phone.');
export const viewFile = (uri: string, mimeType: string): Promise<void> => offerFile('Viewer', '', uri, mimeType);
