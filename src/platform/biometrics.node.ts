// Scripted answers for tests.
import type { DeviceLockLevel } from './types';

export type { DeviceLockLevel } from './types';

/** What the device of the test has, and whether its user passes the next prompts. */
export const deviceLock: { level: DeviceLockLevel; passes: boolean } = {
  level: 'none',
  passes: true,
};

export const deviceLockLevel = async (): Promise<DeviceLockLevel> => deviceLock.level;
export const answerBiometricPrompt = async () => deviceLock.passes;
export const authenticateDevice = async (_prompt: string) => deviceLock.level !== 'none' && deviceLock.passes;
