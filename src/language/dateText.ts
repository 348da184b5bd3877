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

export const dayAndTimeText = (date: Date): string => written(date, DAY_AND_TIME);

/** Date and time of a timestamp in the UI language; empty when there is none or it cannot be read. */
export function formatWhen(time: string | null | undefined): string {
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : dayAndTimeText(date);
}
