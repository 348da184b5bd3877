import type { AlertButton } from './types';

export type { AlertButton } from './types';

/** What the app of the test asked the phone to show, oldest first. */
export const shown: (
  | { kind: 'alert'; title: string; message?: string | undefined; buttons: AlertButton[] }
  | {
      kind: 'share' | 'open' | 'view' | 'settings';
      what: string;
    }
)[] = [];

export function showAlert(title: string, message?: string, buttons: AlertButton[] = [], _cancelable = true): void {
  shown.push({ kind: 'alert', title, message, buttons });
}
export async function shareFile(uri: string, _mimeType: string, _title?: string): Promise<void> {
  shown.push({ kind: 'share', what: uri });
}
export async function shareText(message: string, _title?: string): Promise<void> {
  shown.push({ kind: 'share', what: message });
}
export async function openAddress(url: string): Promise<void> {
  shown.push({ kind: 'open', what: url });
}
export async function openAppSettings(): Promise<void> {
  shown.push({ kind: 'settings', what: 'app' });
}
export async function openDateSettings(): Promise<void> {
  shown.push({ kind: 'settings', what: 'date' });
}
export async function viewFile(uri: string, _mimeType: string): Promise<void> {
  shown.push({ kind: 'view', what: uri });
}
