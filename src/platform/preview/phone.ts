// The phone that the preview's page plays. `window.phone` holds its switches: the side panel and the journeys use them.
// Settings outlive a reload, as a phone's would.

export interface PhoneSettings {
  variant: 'orvo' | 'normal';
  network: 'online' | 'offline';
  /** Milliseconds by which the phone's clock is ahead of the true time. */
  clockOffset: number;
  fingerprint: 'passes' | 'fails' | 'none';
  screenLock: boolean;
  refusedPermissions: string[];
}

const KEY = 'phone-preview';
const START: PhoneSettings = {
  variant: 'orvo',
  network: 'online',
  clockOffset: 0,
  fingerprint: 'passes',
  screenLock: true,
  refusedPermissions: [],
};

function stored(): PhoneSettings {
  try {
    return { ...START, ...JSON.parse(localStorage.getItem(KEY) ?? '{}') };
  } catch {
    return START;
  }
}

let settings = stored();
const listeners = new Set<(settings: PhoneSettings) => void>();

export const phoneSettings = (): PhoneSettings => settings;
export const phoneNetwork = (): PhoneSettings['network'] => settings.network;

export function setPhone(change: Partial<PhoneSettings>): void {
  settings = { ...settings, ...change };
  localStorage.setItem(KEY, JSON.stringify(settings));
  for (const listener of [...listeners]) listener(settings);
}

export function onPhone(listener: (settings: PhoneSettings) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
