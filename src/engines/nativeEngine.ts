// What the wrappers of both native engines share.

/** Milliseconds, for durations only. */
export type EngineClock = () => number;

export const engineClock: EngineClock = () => (typeof performance === 'undefined' ? Date.now() : performance.now());

export interface EngineFailure {
  ok: false;
  error: string;
  ms: number;
}

export const failure = (error: string, ms = 0): EngineFailure => ({ ok: false, error, ms });

export interface NativeEngine {
  isAvailable(): boolean | Promise<boolean>;
  /** True when no engine is left running, false when the native side refused. */
  release?(): Promise<boolean>;
}

/** Native modules report a stopped engine process by the `code` of what they throw. */
export const hasCode = (error: unknown, code: string): boolean => (error as { code?: unknown } | null)?.code === code;

export async function isNativeAvailable(native: NativeEngine | null): Promise<boolean> {
  try {
    return (await native?.isAvailable()) === true;
  } catch {
    return false;
  }
}

/** `forget` runs only when the native side really gave its engine up. */
export async function releaseNative(native: NativeEngine | null, forget: () => void): Promise<boolean> {
  if (!native?.release) return true;
  try {
    const released = await native.release();
    if (released) forget();
    return released;
  } catch {
    return false;
  }
}
