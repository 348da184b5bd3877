// Scripted answers for tests.
import type { BiometricKind, DeviceLockLevel } from './types';

export type { BiometricKind, DeviceLockLevel } from './types';

/** What the device of the test has, and whether its user passes the next prompts. */
export const deviceLock: { level: DeviceLockLevel; kinds: BiometricKind[]; passes: boolean } = {
  level: 'none',
  kinds: [],
  passes: true,
};

export const deviceLockLevel = async (): Promise<DeviceLockLevel> => deviceLock.level;
export const biometricKinds = async (): Promise<BiometricKind[]> => deviceLock.kinds;
export const answerBiometricPrompt = async () => deviceLock.passes;
export const authenticateDevice = async (_prompt: string) => deviceLock.level !== 'none' && deviceLock.passes;
