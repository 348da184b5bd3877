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
  const { networkFailed, ...view } = useSyncExternalStore(store.subscribe, store.view, store.view);
  const { ready, uiLocale } = view;
  const { level } = usePhoneClock();
  const offline = useIsOffline() || networkFailed;

  useEffect(() => store.start(), [store]);
  useEffect(() => showLanguage(uiLocale), [uiLocale]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the loop starts anew once the state is ready
  useEffect(() => store.startLoop(), [store, ready]);
  useEffect(() => {
    if (level === 'block') void store.saveBeforeClockBlock();
  }, [level, store]);

  const whole = store.view();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `whole` is replaced with every change of the view
  const value = useMemo(() => ({ ...view, ...store.operations, offline }), [whole, store, offline]);
  return <AppStateContext value={value}>{children}</AppStateContext>;
}
