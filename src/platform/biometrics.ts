// Fingerprint, face and screen lock: what the device has, and its prompt.
import {
  AuthenticationType,
  authenticateAsync,
  getEnrolledLevelAsync,
  SecurityLevel,
  supportedAuthenticationTypesAsync,
} from 'expo-local-authentication';
import type { BiometricKind, DeviceLockLevel } from './types';

export type { BiometricKind, DeviceLockLevel } from './types';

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

export async function biometricKinds(): Promise<BiometricKind[]> {
  const names = {
    [AuthenticationType.FINGERPRINT]: 'fingerprint',
    [AuthenticationType.FACIAL_RECOGNITION]: 'face',
    [AuthenticationType.IRIS]: 'iris',
  } as const;
  return (await supportedAuthenticationTypesAsync()).map((type) => names[type]);
}

/** Asks for the device's screen lock (or its biometrics); true when the user proved it. */
export async function authenticateDevice(prompt: string): Promise<boolean> {
  return (await authenticateAsync({ promptMessage: prompt, disableDeviceFallback: false })).success;
}
