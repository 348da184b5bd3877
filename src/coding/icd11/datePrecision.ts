/** Dates that may be known only to the month or the year: "YYYY-MM-DD", "YYYY-MM" or "YYYY". */
import { isRealDay, localIsoDay } from '../../lib/dates';

export const PRECISIONS = [
  { value: 'date', label: 'Date' },
  { value: 'month', label: 'Year-Month' },
  { value: 'year', label: 'Year' },
] as const;

export type Precision = (typeof PRECISIONS)[number]['value'];

const WIDTHS: Record<Precision, number> = { date: 10, month: 7, year: 4 };

export const SHORT_MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

export const isFullIso = isRealDay;

export const isPartialIso = (text: string): boolean => /^\d{4}(?:-(?:0[1-9]|1[0-2]))?$/.test(text);

export function precisionOf(text: string): Precision | null {
  if (isFullIso(text)) return 'date';
  if (!isPartialIso(text)) return null;
  return text.length === WIDTHS.year ? 'year' : 'month';
}

/** Narrowing cuts the date; widening would invent a month or a day, so it gives the empty text. */
export function convertPrecision(text: string, precision: Precision): string {
  const own = precisionOf(text);
  return own && WIDTHS[own] >= WIDTHS[precision] ? text.slice(0, WIDTHS[precision]) : '';
}

export function todayIso(now: Date = new Date(), timeZone?: string): string {
  // A formatter is slow to build, and the editor asks on every keystroke.
  if (timeZone === undefined) return localIsoDay(now);
  try {
    const format = new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' });
    const parts = format.formatToParts(now);
    return ['year', 'month', 'day'].map((type) => parts.find((part) => part.type === type)?.value).join('-');
  } catch {
    return localIsoDay(now);
  }
}
