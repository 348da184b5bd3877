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

/** How many times slower than this machine a page is run, to stand in for a cheap phone. */
export const PHONE_SLOWDOWN = 6;
