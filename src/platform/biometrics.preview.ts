/*
 * Plays the device lock in the browser, from the panel's phone settings and sheets the user
 * answers. Both prompts open inside `awayFromApp`.
 */
import { awayFromApp, phoneSettings } from './preview/phone';
import { showSheet } from './preview/sheet';
import type { DeviceLockLevel } from './types';

export type { DeviceLockLevel } from './types';

export async function deviceLockLevel(): Promise<DeviceLockLevel> {
  const { fingerprint, screenLock } = phoneSettings();
  // Checked first: without a screen lock the fingerprint setting doesn't count.
  if (!screenLock) return 'none';
  return fingerprint === 'none' ? 'screenLock' : 'strong';
}

/** The system's fingerprint prompt: a touch passes or fails as the panel says. */
export async function answerBiometricPrompt(prompt: string): Promise<boolean> {
  const touched = await awayFromApp(() =>
    showSheet('Fingerprint', prompt, [
      { label: 'Cancel', value: false },
      { label: 'Touch the sensor', value: true, strong: true },
    ]),
  );
  // The setting is read after the sheet closes, so a change made while it is open still counts.
  // Cancelling fails whatever the setting.
  return touched && phoneSettings().fingerprint === 'passes';
}

export async function authenticateDevice(prompt: string): Promise<boolean> {
  // Without a screen lock there is nothing to prove, so it fails without a prompt.
  if (!phoneSettings().screenLock) return false;
  return awayFromApp(() =>
    showSheet('Screen lock', prompt, [
      { label: 'Cancel', value: false },
      { label: 'Unlock', value: true, strong: true },
    ]),
  );
}
