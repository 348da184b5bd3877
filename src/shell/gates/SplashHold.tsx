/** Keeps the system's splash picture up until the app can show itself in the user's language, colours and text size. */
import { useEffect, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { displayPreferencesLoaded } from '../../kit/theme/theme';
import { requestedUiLocale } from '../../language/i18n';
import { hideSplash, keepSplash } from '../../platform/screen';
import { applyStoredUiPack } from '../../server/uiPacks';

export const SPLASH_MAX_MS = 4000;

keepSplash().catch(() => {});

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
