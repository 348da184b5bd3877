/**
 * How far the phone's clock is from the server's. Interviews and consents carry times of the phone, so every successful
 * reply measures the difference; it is smoothed, kept across restarts and graded.
 */
import { useSyncExternalStore } from 'react';
import { httpFetch } from '../platform/http';
import { deleteSecureItem, getSecureItem, setSecureItem } from '../platform/secureStore';
import { isOffline } from './network';

export interface PhoneClock {
  /** Phone time minus server time in whole seconds: positive when the phone is ahead. */
  offsetSeconds: number;
  /** When it was measured, in milliseconds on the phone's clock. */
  measuredAt: number;
}

export type ClockLevel = 'ok' | 'warn' | 'block';

export const WARN_SECONDS = 300;
export const BLOCK_SECONDS = 4 * 60 * 60;
const JUMP_SECONDS = 60;
const STORED_CLOCK = 'phone_clock';
const RECHECK_PATH = '/api/v1/app/android/latest';
const RECHECK_MS = 10_000;

let clock: PhoneClock | undefined;
const subscribers = new Set<() => void>();

function setClock(next: PhoneClock | undefined): void {
  clock = next;
  for (const callback of [...subscribers]) callback();
}

export function parseServerDate(text: string | null | undefined): number | undefined {
  const time = text ? Date.parse(text) : Number.NaN;
  return Number.isNaN(time) ? undefined : time;
}

export function clockLevel(offsetSeconds: number | undefined): ClockLevel {
  const distance = Math.abs(offsetSeconds ?? 0);
  if (distance > BLOCK_SECONDS) return 'block';
  return distance >= WARN_SECONDS ? 'warn' : 'ok';
}

// Halves go up; Math.round(-0.5) is -0, which JSON and comparisons would show as another value.
const whole = (seconds: number) => Math.round(seconds) + 0;

/** A jump is taken over at once, small differences are averaged out. */
export function smoothOffset(previous: number | undefined, measured: number): number {
  if (previous === undefined || Math.abs(measured - previous) > JUMP_SECONDS) return measured;
  return whole((previous + measured) / 2);
}

export function recordServerDate(dateHeader: string | null | undefined, measuredAt = Date.now()): void {
  const serverTime = parseServerDate(dateHeader);
  if (serverTime === undefined) return;
  const measured = whole((measuredAt - serverTime) / 1000);
  const next = { offsetSeconds: smoothOffset(clock?.offsetSeconds, measured), measuredAt };
  setSecureItem(STORED_CLOCK, JSON.stringify(next)).catch(() => {});
  setClock(next);
}

/** Takes the difference known before the restart, unless one has been measured since. */
export async function loadPhoneClock(): Promise<void> {
  if (clock) return;
  try {
    const { offsetSeconds, measuredAt } = JSON.parse((await getSecureItem(STORED_CLOCK)) ?? '{}');
    if (!clock && Number.isInteger(offsetSeconds) && Number.isFinite(measuredAt)) {
      setClock({ offsetSeconds, measuredAt });
    }
  } catch {
    // The next reply measures again.
  }
}

/** Measures against a server now; false when that was not possible. */
export async function recheckPhoneClock(origin: string): Promise<boolean> {
  const before = clock?.measuredAt;
  if (isOffline()) return false;
  const handle = new AbortController();
  const timer = setTimeout(() => handle.abort(), RECHECK_MS);
  const begun = Date.now();
  try {
    const reply = await httpFetch(`${origin}${RECHECK_PATH}`, { cache: 'no-store', signal: handle.signal });
    // As in every request: what was read much later says nothing.
    if (Date.now() - begun <= RECHECK_MS) recordServerDate(reply.headers.get('Date'));
  } catch {
    return false;
  } finally {
    clearTimeout(timer);
  }
  return clock?.measuredAt !== before;
}

/** The user has set the clock right where no server can confirm it. The next reply measures anew. */
export async function forgetPhoneClock(): Promise<void> {
  setClock(undefined);
  await deleteSecureItem(STORED_CLOCK);
}

export const getPhoneClock = (): PhoneClock | undefined => clock;
export const clockOffsetSeconds = (): number | undefined => clock?.offsetSeconds;

/** Merged into what is sent, so that the server can judge the times in it. */
export const clockOffsetField = (): { clockOffsetSeconds?: number } =>
  clock ? { clockOffsetSeconds: clock.offsetSeconds } : {};

/** The time by the server's clock, as far as it is known. */
export const correctedNow = (): Date => new Date(Date.now() - (clock?.offsetSeconds ?? 0) * 1000);

/** A time of this phone by the server's clock, in milliseconds. A small difference is only the way of the replies. */
export const byServerClock = (time: string): number =>
  Date.parse(time) - (clock && clockLevel(clock.offsetSeconds) !== 'ok' ? clock.offsetSeconds * 1000 : 0);

const subscribe = (callback: () => void) => {
  subscribers.add(callback);
  return () => {
    subscribers.delete(callback);
  };
};

export function usePhoneClock(): { clock: PhoneClock | undefined; level: ClockLevel } {
  const current = useSyncExternalStore(subscribe, getPhoneClock, getPhoneClock);
  return { clock: current, level: clockLevel(current?.offsetSeconds) };
}

export const resetPhoneClock = (): void => setClock(undefined);
