/** Numbers as the statistics and data-management pages show them. */

/** With the digit grouping of the browser's locale. */
export const formatCount = (count: number): string => count.toLocaleString();

export const formatPercent = (value: number): string => String(Math.round(value * 10) / 10);

export const formatDays = (days: number | null): string | null => (days === null ? null : formatPercent(days));

/** The singular text key where the count, as it is shown, is 1. */
export const countKey = (key: string, count: number | string): string => (Number(count) === 1 ? `${key}One` : key);

/** A bar's width in whole per cent. Any positive count stays visible. */
export const barWidth = (count: number, scale: number): number =>
  scale > 0 && count > 0 ? Math.min(100, Math.max(1, Math.round((100 * count) / scale))) : 0;
