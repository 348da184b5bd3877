import { uiLanguageTag } from './i18n';

const DAY = { day: 'numeric', month: 'short', year: 'numeric' } as const;
const DAY_AND_TIME = { ...DAY, hour: 'numeric', minute: '2-digit' } as const;

/** Lists show hundreds of dates, and making a formatter takes far longer than using it. */
const formatters = new Map<string, Intl.DateTimeFormat>();

function written(date: Date, options: Intl.DateTimeFormatOptions): string {
  const tag = uiLanguageTag();
  // A formatter keeps the time zone in which it was made; the phone may have travelled since.
  const key = [tag, options.hour, options.timeZone ?? date.getTimezoneOffset()].join('|');
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(tag, options);
  formatters.set(key, formatter);
  return formatter.format(date);
}

/** Day, month and year in the UI language; of a calendar day that was read as midnight UTC, give "UTC". */
export const dayText = (date: Date, timeZone?: 'UTC'): string => written(date, timeZone ? { ...DAY, timeZone } : DAY);

const dayAndTimeText = (date: Date): string => written(date, DAY_AND_TIME);

/** Date and time of a timestamp in the UI language; empty when there is none or it cannot be read. */
export function formatWhen(time: string | null | undefined): string {
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : dayAndTimeText(date);
}

const BARE_DAY = /^\d{4}-\d{2}-\d{2}$/;

/** A bare day stays the same day in every time zone; a text that is no date is shown as it is. */
export function formatDisplayTimestamp(value: string | null | undefined): string {
  const text = value?.trim() ?? '';
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return BARE_DAY.test(text) ? dayText(date, 'UTC') : dayAndTimeText(date);
}

const MIDNIGHT_UTC = /^\d{4}-\d{2}-\d{2}(T00:00:00(\.0+)?Z)?$/;

/** The calendar day of a date or time in the UI language. A date of death never moves with the phone's time zone. */
export function dateOnly(value: string | null | undefined): string | null {
  if (!value) return null;
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) return value;
  return MIDNIGHT_UTC.test(value) ? dayText(date, 'UTC') : dayText(date);
}
