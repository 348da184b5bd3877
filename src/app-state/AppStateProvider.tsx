import { useRouter } from 'expo-router';
import { type ReactNode, useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { showLanguage } from '../platform/screen';
import { useIsOffline } from '../server/network';
import { usePhoneClock } from '../server/phoneClock';
import { AppStateContext } from './appState';
import { createAppStore } from './appStore';
import { goHome } from './goHome';
import type { SyncServices } from './services';

/** Gives every view inside it the app-wide state, and follows the phone while it is shown. */
export function AppStateProvider({ services, children }: { services: SyncServices; children?: ReactNode }) {
  const router = useRouter();
  const latestRouter = useRef(router);
  useEffect(() => {
    latestRouter.current = router;
  }, [router]);
  const [store] = useState(() =>
    createAppStore(services, {
      goHome: () => goHome(latestRouter.current),
      open: (path) => latestRouter.current.push(path),
    }),
  );
  const view = useSyncExternalStore(store.subscribe, store.view, store.view);
  const { ready, uiLocale } = view;
  const { level } = usePhoneClock();
  const isOffline = useIsOffline();

  useEffect(() => store.start(), [store]);
  useEffect(() => showLanguage(uiLocale), [uiLocale]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the loop starts anew once the state is ready
  useEffect(() => store.startLoop(), [store, ready]);
  useEffect(() => {
    if (level === 'block') void store.saveBeforeClockBlock();
  }, [level, store]);

  const value = useMemo(() => {
    const { networkFailed, ...shown } = view;
    return { ...shown, ...store.operations, offline: isOffline || networkFailed };
  }, [view, store, isOffline]);
  return <AppStateContext value={value}>{children}</AppStateContext>;
}
