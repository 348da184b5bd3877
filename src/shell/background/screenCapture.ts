/**
 * Keeps screenshots and screen recordings of people's data off the phone. One fixed stretch of time is left open for
 * those who prepare the training material, and only to an app started shortly before its end.
 */
import { parseTime } from '../../lib/dates';
import { onLifecycle } from '../../platform/lifecycle';
import { allowScreenCapture, blockScreenCapture } from '../../platform/screen';

const WINDOW_END = '2026-12-31T18:30:00Z';
const LONGEST_WINDOW_MS = 60 * 24 * 60 * 60 * 1000;
const LONGEST_TIMER_MS = 2_147_483_647;

const processStart = Date.now();

export function screenshotsAllowed(now = Date.now(), end = WINDOW_END, startedAt = processStart): boolean {
  const endsAt = parseTime(end);
  return endsAt - startedAt <= LONGEST_WINDOW_MS && now < endsAt;
}

export function createScreenCaptureBlock(startedAt: number): () => () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;

  function check(): void {
    clearTimeout(timer);
    const now = Date.now();
    const allowed = screenshotsAllowed(now, WINDOW_END, startedAt);
    if (allowed) timer = setTimeout(check, Math.min(parseTime(WINDOW_END) - now + 1, LONGEST_TIMER_MS));
    // Said at every check: the system may have refused it, or made a new window, which lets capture happen.
    const change = allowed ? allowScreenCapture() : blockScreenCapture();
    change.catch(() => {});
  }

  return () => {
    check();
    const stopListening = onLifecycle((state) => {
      if (state === 'active') check();
    });
    return () => {
      clearTimeout(timer);
      stopListening();
    };
  };
}

/** Holds until the function it returns is called. */
export const applyScreenCaptureBlock = createScreenCaptureBlock(processStart);
