/** Keeps the system's splash picture up until the app can show itself in the user's language, colours and text size. */
import { useEffect, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { displayPreferencesLoaded } from '../kit/theme';
import { normalizeLocale, requestedUiLocale, setServerUiLanguages, uiLanguages } from '../language/i18n';
import { readStoredPack } from '../language/uiPackStore';
import { applyUiPack, parseUiLanguageList, serverSlug, type UiPack } from '../language/uiPacks';
import { hideSplash, keepSplash } from '../platform/screen';

export const SPLASH_MAX_MS = 4000;

keepSplash().catch(() => {});

/** The texts that the server gave last time; newer ones are asked for once the app runs. */
export async function applyStoredUiPack(server: string | undefined, requested: string): Promise<void> {
  try {
    const files = serverSlug(server ?? '');
    setServerUiLanguages(true, parseUiLanguageList(await readStoredPack(`${files}-list`)));
    const code = normalizeLocale(requested);
    if (!uiLanguages().some((language) => language.code === code && language.version)) return;
    const pack = (await readStoredPack(`${files}-${code}`)) as Partial<UiPack> | undefined;
    if (typeof pack?.version === 'string') applyUiPack(code, pack);
  } catch {
    // The built-in texts stay.
  }
}

export function SplashHold(): null {
  const { ready, device } = useAppState();
  const server = device?.server;
  const [coloursReady, setColoursReady] = useState(false);
  const [textsReady, setTextsReady] = useState(false);
  const [timeOut, setTimeOut] = useState(false);
  const done = timeOut || (ready && coloursReady && textsReady);

  useEffect(() => {
    void displayPreferencesLoaded.then(() => setColoursReady(true));
    const timer = setTimeout(() => setTimeOut(true), SPLASH_MAX_MS);
    return () => clearTimeout(timer);
  }, []);
  useEffect(() => {
    if (!ready) return;
    if (server) void applyStoredUiPack(server, requestedUiLocale()).then(() => setTextsReady(true));
    else setTextsReady(true);
  }, [ready, server]);
  useEffect(() => {
    if (!done) return;
    const frame = requestAnimationFrame(() => void hideSplash().catch(() => {}));
    return () => cancelAnimationFrame(frame);
  }, [done]);
  return null;
}
