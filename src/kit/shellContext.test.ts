/*
 * Checks how the time of the last sync is worded, for two moments two minutes apart that fall on
 * different calendar days.
 */
import { setUiLocale } from '../language/i18n';
import { syncedText } from './shellContext';

test('the last sync is told by day and time in the UI language', () => {
  const now = new Date(2026, 2, 5, 0, 1).getTime();
  const yesterday = new Date(2026, 2, 4, 23, 59).getTime();
  expect(syncedText(null, now)).toBe('Not synced yet');
  expect(syncedText(0, now)).toBe('Not synced yet');
  expect(syncedText(now, now)).toMatch(/^Synced today, \d+:01/);
  expect(syncedText(yesterday, now)).toMatch(/^Synced 4 Mar, 11:59/);
  setUiLocale('hi');
  expect(syncedText(yesterday, now)).toMatch(/4 मार्च/);
  // The locale outlives the test, so English is put back.
  setUiLocale('en');
});
