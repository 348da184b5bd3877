/** Calendar dates as the form writes them: "16-Jul-1986", with the month in the form's language. */
import { formatLocalDate } from '../engine/expression';
import type { QuestionRecord } from '../engine/types';
import { type DateBounds, hasAppearance } from './questionReading';

export const ISO_DATE = /^(\d{4})-(\d{2})-(\d{2})$/;

/** Writes moments of UTC in the language of a locale, or in English where the device does not know it. */
export const dateFormat = (locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat => {
  const formatIn = (...locales: string[]) => new Intl.DateTimeFormat(locales, { ...options, timeZone: 'UTC' });
  try {
    return formatIn(locale.replaceAll('_', '-'), 'en');
  } catch {
    return formatIn('en');
  }
};

const monthNames = new Map<string, readonly string[]>();

/** The twelve short month names of a locale, without their point. */
const shortMonths = (locale: string): readonly string[] => {
  let names = monthNames.get(locale);
  if (!names) {
    const format = dateFormat(locale, { month: 'short' });
    names = Array.from({ length: 12 }, (_, month) => format.format(Date.UTC(2000, month, 1)).replace(/\.$/, ''));
    monthNames.set(locale, names);
  }
  return names;
};

/** A date as day, short month name and year; any other text as it is. */
export const formatDdMmmYyyy = (text: string, locale: string): string => {
  const [, year, month, day] = ISO_DATE.exec(text) ?? [];
  const name = shortMonths(locale)[Number(month) - 1];
  return name === undefined ? text : `${day}-${name}-${year}`;
};

/** As much of a date as its question asked for: a year answer is stored as its 1 January, a month as its first day. */
export const formatDateAnswer = (question: QuestionRecord, text: string, locale: string): string => {
  if (hasAppearance(question, 'month-year')) return formatDdMmmYyyy(text, locale).replace(/^\d\d-/, '');
  return hasAppearance(question, 'year') ? text.replace(ISO_DATE, '$1') : formatDdMmmYyyy(text, locale);
};

const DAY_FIRST = ['day', 'month', 'year'] as const;

/** How a locale orders a date, and 17 July 2026 as an example. Plain English is written day first here. */
export const dateOrderExample = (locale: string): { format: string; example: string } => {
  const parts = dateFormat(locale === 'en' ? 'en-GB' : locale, { day: '2-digit', month: 'short', year: 'numeric' })
    .formatToParts(Date.UTC(2000, 10, 22))
    .flatMap(({ type }) => DAY_FIRST.filter((part) => part === type));
  const order = parts.length === 3 ? parts : DAY_FIRST;
  const pattern = { day: 'DD', month: 'MMM', year: 'YYYY' };
  const example = { day: '17', month: shortMonths(locale)[6], year: '2026' };
  return {
    format: order.map((part) => pattern[part]).join('-'),
    example: order.map((part) => example[part]).join('-'),
  };
};

const YEARS_BACK = 151;

export interface YearSpan {
  first: number;
  last: number;
}

/** The newest and the oldest year that a year list offers. */
export const yearSpan = ({ min, max }: DateBounds): YearSpan => {
  const thisYear = Number(formatLocalDate(Date.now()).slice(0, 4));
  return {
    first: max === undefined ? thisYear : Number(max.slice(0, 4)),
    last: min === undefined ? thisYear - YEARS_BACK : Number(min.slice(0, 4)),
  };
};

export const yearText = (year: number): string => String(year).padStart(4, '0');

/** The years as options, newest first. */
export const yearOptions = ({ first, last }: YearSpan) =>
  Array.from({ length: Math.max(0, first - last + 1) }, (_, index) => {
    const year = yearText(first - index);
    return { value: year, label: year };
  });

export const monthOptions = (locale: string) =>
  shortMonths(locale).map((label, index) => ({ value: String(index + 1).padStart(2, '0'), label }));
