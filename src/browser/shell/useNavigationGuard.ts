import { useFocusEffect, usePreventRemove } from 'expo-router';
import { useCallback, useEffect, useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { useStableCallback } from '../../lib/useStableCallback';
import { guardedNavigate, isGuarded, registerNavigationGuard, subscribeLeaveDialog } from './navigationGuard';

const BROWSER_LEAVES = ['popstate', 'beforeunload'];

/**
 * The router wants to know beforehand whether to stop a leave, but `isDirty` can change without a render. So it is
 * asked again at the back button and at a reload, ahead of the router's own listeners.
 */
function subscribeGuarded(onChange: () => void): () => void {
  const renderNow = () => flushSync(onChange);
  for (const name of BROWSER_LEAVES) window.addEventListener(name, renderNow, true);
  const unsubscribe = subscribeLeaveDialog(onChange);
  return () => {
    for (const name of BROWSER_LEAVES) window.removeEventListener(name, renderNow, true);
    unsubscribe();
  };
}

/**
 * The router asks only before it removes a page, and "forward" removes none; yet it unmounts this one. Where the browser
 * has the Navigation API, a step through its history is therefore held before it happens.
 */
function holdHistorySteps(): (() => void) | undefined {
  if (!('navigation' in window)) return undefined;
  const { navigation } = window;
  const ownEntries = new Set<string | undefined>();
  // The questionnaire gives its preview an entry of its own, at the same address. A step between the two leaves nothing.
  const onEntryChange = ({ navigationType, from }: NavigationCurrentEntryChangeEvent) => {
    const { currentEntry } = navigation;
    if (navigationType !== 'push' || from.url !== currentEntry?.url) return;
    ownEntries.add(from.key).add(currentEntry.key);
  };
  const onNavigate = (event: NavigateEvent) => {
    const { key, sameDocument } = event.destination;
    if (event.navigationType !== 'traverse' || !sameDocument || ownEntries.has(key) || !isGuarded()) return;
    // A step that the browser won't let us cancel is left to the router, which must then be able to return here.
    ownEntries.add(navigation.currentEntry?.key);
    if (!event.cancelable) return;
    event.preventDefault();
    guardedNavigate(() => navigation.traverseTo(key));
  };
  navigation.addEventListener('navigate', onNavigate);
  navigation.addEventListener('currententrychange', onEntryChange);
  return () => {
    navigation.removeEventListener('navigate', onNavigate);
    navigation.removeEventListener('currententrychange', onEntryChange);
  };
}

/** Guards the calling screen while it has the focus. The callbacks need no memoising. */
export function useNavigationGuard(
  isDirty: () => boolean,
  save: (() => Promise<boolean>) | undefined,
  saveFailed?: () => boolean,
  work?: () => unknown,
): void {
  const latestIsDirty = useStableCallback(isDirty);
  const latestSave = useStableCallback(async () => Boolean(await save?.()));
  const canSave = save !== undefined;
  const latestSaveFailed = useStableCallback(() => Boolean(saveFailed?.()));
  const latestWork = useStableCallback(() => work?.());
  useFocusEffect(
    useCallback(
      () =>
        registerNavigationGuard({
          isDirty: latestIsDirty,
          save: canSave ? latestSave : undefined,
          saveFailed: latestSaveFailed,
          work: latestWork,
        }),
      [latestIsDirty, canSave, latestSave, latestSaveFailed, latestWork],
    ),
  );
  useEffect(holdHistorySteps, []);
  usePreventRemove(useSyncExternalStore(subscribeGuarded, isGuarded), ({ repeat }) => guardedNavigate(repeat));
}
