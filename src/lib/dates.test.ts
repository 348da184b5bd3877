/*
 * Covers leap days, years below 100, impossible times and offsets.
 */
import { parseTime, readDay, writeDay } from './dates';

test.each(['2024-02-29', '0099-12-31'])('%s is read and written back', (text) => {
  const day = readDay(text);
  expect(day && writeDay(day)).toBe(text);
});

test.each(['2023-02-29', '2026-13-01', '2026-04-31T10:00:00Z', '2026-04-30T10:60:00Z', '', null])(
  '%s is no time',
  (text) => expect(parseTime(text)).toBeNaN(),
);

test('a time keeps its offset', () => {
  // 10:00 at +05:30 is 04:30 UTC; month 3 is April here.
  expect(parseTime('2026-04-30T10:00:00+05:30')).toBe(Date.UTC(2026, 3, 30, 4, 30));
});
