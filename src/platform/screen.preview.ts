import { onPhone, phoneSettings } from './preview/phone';

/** Shown on the page as an attribute, so that the panel and end-to-end tests can tell. */
const mark = (name: string, on: boolean) => document.documentElement.toggleAttribute(`data-${name}`, on);

// The phone's splash picture covers the app until it can show itself.
const splashStyle = document.createElement('style');
splashStyle.textContent = '[data-splash] #root { visibility: hidden }';
document.head.append(splashStyle);

export const blockScreenCapture = async (): Promise<void> => void mark('capture-blocked', true);
export const allowScreenCapture = async (): Promise<void> => void mark('capture-blocked', false);
export const keepScreenOn = async (on: boolean, _tag?: string): Promise<void> => void mark('kept-on', on);
export function showLanguage(code: string): void {
  document.documentElement.lang = code;
}
export const lockPortrait = async (): Promise<void> => void mark('portrait', true);
export const keepSplash = async (): Promise<void> => void mark('splash', true);
export const hideSplash = async (): Promise<void> => void mark('splash', false);

export const highTextContrast = async (): Promise<boolean> => phoneSettings().highContrast;
export function onHighTextContrast(listener: (enabled: boolean) => void): () => void {
  let last = phoneSettings().highContrast;
  return onPhone(({ highContrast }) => {
    if (highContrast === last) return;
    last = highContrast;
    listener(highContrast);
  });
}
