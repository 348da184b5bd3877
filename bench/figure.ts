/** One line of the table that `npm run bench` prints. */
export interface Figure {
  name: string;
  /** What was measured: so many cases, questions, items. */
  size: string;
  median: number;
  p95?: number;
  unit: 'ms' | 'kB';
  /** What the median may be at most on this machine. */
  limit?: number;
}

/** What half of the measured times stay below, and what nineteen of twenty do. */
export function middle(taken: readonly number[]): { median: number; p95: number } {
  const sorted = taken.toSorted((a, b) => a - b);
  const at = (share: number) => sorted[Math.floor(sorted.length * share)] ?? 0;
  return { median: at(0.5), p95: at(0.95) };
}

/** How many times slower than this machine a cheap phone is taken to be. The limits were found with this. */
const PHONE_SLOWDOWN = 3;

/**
 * What times in a page would be on a cheap phone. Chromium can slow a page down itself, but what it calls 6 times was 3 on
 * one machine and 17 on another. So the page runs at full speed, with `UNPACED` frames, and its times are multiplied.
 */
export const onPhone = (taken: readonly number[]): number[] => taken.map((ms) => ms * PHONE_SLOWDOWN);

export const PHONE_PROCESSOR = `a processor ${PHONE_SLOWDOWN} times slower`;

/** Chromium's arguments for frames that follow each other at once instead of waiting for a screen. */
export const UNPACED = ['--disable-frame-rate-limit', '--disable-gpu-vsync'];
