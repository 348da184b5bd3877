/*
 * Walks the preference store through one sequence: defaults for missing or unknown values, a
 * choice that overtakes a pending read, and a key that is refused.
 */
import { getSecureItem, resetSecureStore, secureItems, setSecureItem } from '../../platform/secureStore.node';
import {
  getUiHighContrast,
  getUiPreference,
  getUiTextSize,
  getUiTheme,
  peekUiTheme,
  setUiPreference,
  setUiTheme,
  subscribeUiPreferences,
} from './displayPreferences';

// The memory copy lasts as long as the process, so the steps build on each other.
test('preferences are read with defaults, hold at once when set, and tell their subscribers', async () => {
  resetSecureStore();
  await setSecureItem('ui_text_size', 'huge');
  expect(peekUiTheme()).toBeNull();
  expect([await getUiTheme(), await getUiTextSize(), await getUiHighContrast()]).toEqual([
    'system',
    'medium',
    'system',
  ]);
  // The store held no theme, so the default was returned without being remembered, and the peek is
  // still null.
  expect(peekUiTheme()).toBeNull();

  const told = vi.fn();
  const stop = subscribeUiPreferences(told);
  const late = getUiPreference('ui_theme'); // a read that is overtaken by a choice
  const stored = setUiTheme('dark');
  expect(peekUiTheme()).toBe('dark');
  // Listeners run after the write has settled, although the peek already sees the value.
  expect(told).not.toHaveBeenCalled();
  await stored;
  expect(told).toHaveBeenCalledTimes(1);
  expect(await late).toBe('dark');
  expect(await getSecureItem('ui_theme')).toBe('dark');

  // Not a writable key: nothing is stored and the count stays at 1.
  await setUiPreference('account_pin', '1234');
  expect(secureItems()).not.toHaveProperty('account_pin');
  expect(told).toHaveBeenCalledTimes(1);
  stop();
});
