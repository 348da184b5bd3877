/**
 * How this phone shows the app: appearance, text size, contrast, language. The choices belong to the device, not to an
 * account. A copy in memory lets the theme read them while the first screen is rendered.
 */
import { getSecureItem, setSecureItem } from '../../platform/secureStore';

export type UiTheme = 'light' | 'dark' | 'system';
export type UiTextSize = 'small' | 'medium' | 'large';
export type UiHighContrast = 'on' | 'off' | 'system';

const WRITABLE_KEYS = ['ui_locale', 'ui_theme', 'ui_text_size', 'ui_high_contrast', 'update_check_at'];

const known = new Map<string, string>();
const listeners = new Set<() => void>();

const asTheme = (text: string | null): UiTheme => (text === 'light' || text === 'dark' ? text : 'system');
const asTextSize = (text: string | null): UiTextSize => (text === 'small' || text === 'large' ? text : 'medium');
const asHighContrast = (text: string | null): UiHighContrast => (text === 'on' || text === 'off' ? text : 'system');

/** An unreadable preference counts as absent. */
export async function getUiPreference(key: string): Promise<string | null> {
  const before = known.get(key);
  if (before !== undefined) return before;
  const stored = await getSecureItem(key).catch(() => null);
  // A choice made while the store was read is the newer one.
  const meanwhile = known.get(key);
  if (meanwhile !== undefined) return meanwhile;
  if (stored !== null) known.set(key, stored);
  return stored;
}

/** Takes the writable keys only. The new value holds at once; if it can't be stored, it holds until the app ends. */
export async function setUiPreference(key: string, value: string): Promise<void> {
  if (!WRITABLE_KEYS.includes(key)) return;
  known.set(key, value);
  await setSecureItem(key, value).catch(() => {});
  for (const listener of [...listeners]) listener();
}

const peek = <Value>(key: string, normalise: (text: string) => Value): Value | null => {
  const text = known.get(key);
  return text === undefined ? null : normalise(text);
};

export const peekUiTheme = () => peek('ui_theme', asTheme);
export const peekUiTextSize = () => peek('ui_text_size', asTextSize);
export const peekUiHighContrast = () => peek('ui_high_contrast', asHighContrast);

export const getUiTheme = async () => asTheme(await getUiPreference('ui_theme'));
export const getUiTextSize = async () => asTextSize(await getUiPreference('ui_text_size'));
export const getUiHighContrast = async () => asHighContrast(await getUiPreference('ui_high_contrast'));
export const getUiLocalePreference = () => getUiPreference('ui_locale');

export const setUiTheme = (value: UiTheme) => setUiPreference('ui_theme', value);
export const setUiTextSize = (value: UiTextSize) => setUiPreference('ui_text_size', value);
export const setUiHighContrast = (value: UiHighContrast) => setUiPreference('ui_high_contrast', value);
export const setUiLocalePreference = (value: string) => setUiPreference('ui_locale', value);

/** The listener hears of every stored change and peeks to learn which. */
export function subscribeUiPreferences(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
