// Locks the phone's stores after a time without touches, or when the user comes back after a stay away from the app.

export const IDLE_LOCK_MS = 300_000;
export const BACKGROUND_LOCK_MS = 60_000;
/** The warning is raised this long before the idle lock. */
export const LOCK_WARNING_MS = 30_000;

export interface AutoLock {
  /** The user is there: start counting anew. */
  activity(): void;
  /** To be told every change of the app's lifecycle. */
  appStateChanged(state: string): void;
  stop(): void;
}

/** Android can destroy the screens while the app is away and make new ones: they must know since when. */
let awaySince: { time: number; elapsed: number } | null = null;

export function createAutoLock(
  onLock: () => void,
  now: () => number = Date.now,
  onWarning?: (shown: boolean) => void,
): AutoLock {
  let warned = false;
  let warningTimer: ReturnType<typeof setTimeout> | undefined;
  let lockTimer: ReturnType<typeof setTimeout> | undefined;

  function showWarning(shown: boolean): void {
    if (warned === shown) return;
    warned = shown;
    onWarning?.(shown);
  }

  function disarm(): void {
    clearTimeout(lockTimer);
    clearTimeout(warningTimer);
    showWarning(false);
  }

  function arm(): void {
    disarm();
    if (onWarning) warningTimer = setTimeout(() => showWarning(true), IDLE_LOCK_MS - LOCK_WARNING_MS);
    lockTimer = setTimeout(() => {
      showWarning(false);
      onLock();
    }, IDLE_LOCK_MS);
  }

  arm();
  return {
    activity: arm,
    appStateChanged(state) {
      if (state !== 'active') {
        awaySince ??= { time: now(), elapsed: performance.now() };
        return;
      }
      const away = awaySince ? now() - awaySince.time : 0;
      // Whoever finds the phone can set its clock back to the minute in which the app was left, but not this one. It
      // stands still while the phone sleeps.
      const elapsed = awaySince ? performance.now() - awaySince.elapsed : 0;
      awaySince = null;
      // Less than nothing: the clock was set back, and nobody knows how long it was.
      if (away < 0 || Math.max(away, elapsed) > BACKGROUND_LOCK_MS) onLock();
      arm();
    },
    stop: disarm,
  };
}
