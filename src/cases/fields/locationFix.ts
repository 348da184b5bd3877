// Finds out where the phone is: at once when a position that arrived a moment ago is good enough, otherwise by asking
// for less and less, and in the end for the last place known.
import type { Locator, Position, PositionRequest } from '../../platform/location';
import type { DeathFix } from '../../store/cases/deathActions';

/** Where a household lives. */
export type LocationFix = DeathFix;

const WARM_MAX_AGE_MS = 60_000;
const WARM_MAX_ACCURACY_M = 100;
const WATCH = { accuracy: 'balanced', settingsDialog: false, intervalMs: 5_000, distance: 0 } as const;

const ATTEMPTS: readonly { request: PositionRequest; limitMs: number }[] = [
  { request: { accuracy: 'high' }, limitMs: 10_000 },
  { request: { accuracy: 'balanced', settingsDialog: false }, limitMs: 8_000 },
  { request: { accuracy: 'high', settingsDialog: false }, limitMs: 15_000 },
];
const LAST_KNOWN = { maxAgeMs: 120_000, requiredAccuracy: 500 };

const accuracyOf = ({ coords: { accuracy } }: Position): number | undefined =>
  typeof accuracy === 'number' && Number.isFinite(accuracy) && accuracy >= 0 ? accuracy : undefined;

/** Nothing when the position has no usable coordinates. */
export function fixOf(position: Position): LocationFix | undefined {
  const { latitude, longitude } = position.coords;
  if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) return undefined;
  return { latitude, longitude, accuracy_m: accuracyOf(position) ?? null };
}

/** Follows the phone's position while a form is in front, so that a capture need not wait. It never asks for permission. */
export function createWarmUp(locator: Locator) {
  let best: { position: Position; at: number } | undefined;
  let subscription: { remove(): void } | undefined;
  let generation = 0;

  const isFresh = (fix: { at: number }) => Date.now() - fix.at <= WARM_MAX_AGE_MS;

  function keep(position: Position): void {
    const accuracy = accuracyOf(position);
    const better = accuracy !== undefined && accuracy <= (best ? (accuracyOf(best.position) ?? Infinity) : Infinity);
    if (!best || !isFresh(best) || better) best = { position, at: Date.now() };
  }

  function stop(): void {
    generation += 1;
    subscription?.remove();
    subscription = undefined;
    best = undefined;
  }

  async function start(): Promise<void> {
    const { permission, watch } = locator;
    if (subscription || !permission || !watch) return;
    generation += 1;
    const own = generation;
    const isCurrent = () => own === generation;
    try {
      if ((await permission()) !== 'granted' || !isCurrent()) return;
      const started = await watch(
        WATCH,
        (position) => isCurrent() && keep(position),
        () => isCurrent() && stop(),
      );
      if (isCurrent()) subscription = started;
      else started.remove();
    } catch {
      // A capture asks for the position itself.
    }
  }

  return {
    start,
    stop,
    /** The last position, if it is recent and accurate enough to be taken as it is. */
    usable(): Position | undefined {
      if (!best || !isFresh(best)) return undefined;
      return (accuracyOf(best.position) ?? Infinity) <= WARM_MAX_ACCURACY_M ? best.position : undefined;
    },
  };
}

/** Nothing once the limit has passed; what comes later is ignored. */
function timed<T>(work: Promise<T>, limitMs: number): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout>;
  const limit = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), limitMs);
  });
  return Promise.race([work, limit]).finally(() => clearTimeout(timer));
}

interface PositionResult {
  position?: Position | undefined;
  /** The phone never answered, as opposed to saying that it cannot tell. */
  timedOut: boolean;
}

export async function readPosition(locator: Locator, usable: () => Position | undefined): Promise<PositionResult> {
  let timeouts = 0;
  for (const { request, limitMs } of ATTEMPTS) {
    const warm = usable();
    if (warm) return { position: warm, timedOut: false };
    try {
      const position = await timed(locator.currentPosition(request), limitMs);
      if (position) return { position, timedOut: false };
      timeouts += 1;
    } catch {
      // The next attempt asks for less.
    }
  }
  const warm = usable();
  if (warm) return { position: warm, timedOut: false };
  try {
    const position = await locator.lastKnownPosition(LAST_KNOWN);
    return position ? { position, timedOut: false } : { timedOut: timeouts === ATTEMPTS.length };
  } catch {
    return { timedOut: false };
  }
}
