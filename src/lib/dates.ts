// Calendar arithmetic without the engine's date parser: Hermes rolls impossible dates over where V8 refuses them.

export const MINUTE_MS = 60_000;
export const DAY_MS = 86_400_000;

/** A calendar day; months count from 1. */
export interface Day {
  year: number;
  month: number;
  day: number;
}

// Date.UTC would take the years 0 to 99 for 1900 to 1999.
export const dayNumber = ({ year, month, day }: Day): number =>
  new Date(0).setUTCFullYear(year, month - 1, day) / DAY_MS;

export const daysBetween = (from: Day, to: Day): number => dayNumber(to) - dayNumber(from);

export const lengthOfMonth = (year: number, month: number): number =>
  new Date(dayNumber({ year, month: month + 1, day: 0 }) * DAY_MS).getUTCDate();

/** Reads "YYYY-MM-DD"; nothing for any other text, or for a day that no calendar has. */
export function readDay(text: string): Day | undefined {
  const [, year, month, day] = (/^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ?? []).map(Number);
  if (year === undefined || month === undefined || day === undefined) return undefined;
  const exists = month >= 1 && month <= 12 && day >= 1 && day <= lengthOfMonth(year, month);
  return exists ? { year, month, day } : undefined;
}

export const isRealDay = (text: string): boolean => readDay(text) !== undefined;

/** With leading zeros. */
export const padded = (value: number, length = 2) => String(value).padStart(length, '0');

export const writeDay = ({ year, month, day }: Day): string => `${padded(year, 4)}-${padded(month)}-${padded(day)}`;

/** "YYYY-MM-DD" of the day on which this moment falls in the device's time zone. */
export const localIsoDay = (date: Date = new Date()): string =>
  writeDay({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() });

/** "YYYY-MM-DD" of the day on which this moment falls in UTC. */
export const utcIsoDay = (date: Date = new Date()): string => date.toISOString().slice(0, 10);

const ISO_START = /^(\d{4}-\d{2}-\d{2})(?:[T ](\d{2}):(\d{2})(?::(\d{2}))?)?/;

/** `Date.parse` that gives NaN for an impossible ISO date or time on every engine. */
export function parseTime(text: string | null | undefined): number {
  const [, day, hour = 0, minute = 0, second = 0] = ISO_START.exec(text ?? '') ?? [];
  const impossible = day && (!isRealDay(day) || Number(hour) > 24 || Number(minute) > 59 || Number(second) > 59);
  return impossible ? Number.NaN : Date.parse(text ?? '');
}
