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
