// The phone that the preview's page plays. `window.phone` holds its switches: for the side panel and end-to-end tests.
// Settings outlive a reload, as a phone's would; what the user holds before the camera or the microphone does not.
import type { EngineFault } from '@corvelle/practice-engines';
import type { Lifecycle } from '../types';

export type PhonePermission = 'camera' | 'gallery' | 'microphone' | 'location';

export interface PhoneSettings {
  variant: 'orvo' | 'normal';
  network: 'online' | 'offline';
  /** Milliseconds by which the phone's clock is ahead of the true time. */
  clockOffset: number;
  fingerprint: 'passes' | 'fails' | 'none';
  screenLock: boolean;
  highContrast: boolean;
  allowed: PhonePermission[];
  /** Refused for good, as after "Don't ask again". */
  refused: PhonePermission[];
  /** Null: no satellite and no network knows where the phone is. */
  position: { latitude: number; longitude: number; accuracy: number } | null;
  icd11Engine: EngineFault;
  smartvaEngine: EngineFault;
}

const KEY = 'phone-preview';
const START: PhoneSettings = {
  variant: 'orvo',
  network: 'online',
  clockOffset: 0,
  fingerprint: 'passes',
  screenLock: true,
  highContrast: false,
  allowed: [],
  refused: [],
  position: { latitude: 18.5204, longitude: 73.8567, accuracy: 12 },
  icd11Engine: 'none',
  smartvaEngine: 'none',
};

function stored(): PhoneSettings {
  try {
    return { ...START, ...JSON.parse(localStorage.getItem(KEY) ?? '{}') };
  } catch {
    return START;
  }
}

let settings = stored();
const settingsListeners = new Set<(settings: PhoneSettings) => void>();

export const phoneSettings = (): PhoneSettings => settings;
export const phoneNetwork = (): PhoneSettings['network'] => settings.network;

export function setPhone(change: Partial<PhoneSettings>): void {
  settings = { ...settings, ...change };
  localStorage.setItem(KEY, JSON.stringify(settings));
  for (const listener of [...settingsListeners]) listener(settings);
}

export function onPhone(listener: (settings: PhoneSettings) => void): () => void {
  settingsListeners.add(listener);
  return () => settingsListeners.delete(listener);
}

let state: Lifecycle = 'active';
const stateListeners = new Set<(state: Lifecycle) => void>();

export const phoneLifecycle = (): Lifecycle => state;

export function setPhoneLifecycle(next: Lifecycle): void {
  if (next === state) return;
  state = next;
  for (const listener of [...stateListeners]) listener(next);
}

export function onPhoneLifecycle(listener: (state: Lifecycle) => void): () => void {
  stateListeners.add(listener);
  return () => stateListeners.delete(listener);
}

/** Runs what the phone shows over the app (camera, picker, permission prompt): meanwhile the app is in the background. */
export async function awayFromApp<T>(work: () => Promise<T>): Promise<T> {
  const before = state;
  setPhoneLifecycle('background');
  try {
    return await work();
  } finally {
    setPhoneLifecycle(before);
  }
}

/** What the tester holds before the phone: pictures, sound, a file in its storage, a code before the camera. */
export const held: { picture: Blob | null; sound: Blob | null; file: File | null } = {
  picture: null,
  sound: null,
  file: null,
};

const codeListeners = new Set<(text: string) => void>();

export function onCodeSeen(listener: (text: string) => void): () => void {
  codeListeners.add(listener);
  return () => codeListeners.delete(listener);
}

export function showCode(text: string): void {
  for (const listener of [...codeListeners]) listener(text);
}
