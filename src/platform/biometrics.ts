// Fingerprint, face and screen lock: what the device has, and its prompt.
import { authenticateAsync, getEnrolledLevelAsync, SecurityLevel } from 'expo-local-authentication';
import type { DeviceLockLevel } from './types';

export type { DeviceLockLevel } from './types';

export async function deviceLockLevel(): Promise<DeviceLockLevel> {
  switch (await getEnrolledLevelAsync()) {
    case SecurityLevel.BIOMETRIC_STRONG:
      return 'strong';
    case SecurityLevel.BIOMETRIC_WEAK:
      return 'weak';
    case SecurityLevel.SECRET:
      return 'screenLock';
    default:
      return 'none';
  }
}

/** Asks for the device's screen lock (or its biometrics); true when the user proved it. */
export async function authenticateDevice(prompt: string): Promise<boolean> {
  return (await authenticateAsync({ promptMessage: prompt, disableDeviceFallback: false })).success;
}
