import { useFocusEffect, usePreventRemove } from 'expo-router';
import { useCallback, useEffect, useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { useStableCallback } from '../../lib/useStableCallback';
import { guardedNavigate, isGuarded, registerNavigationGuard, subscribeLeaveDialog } from './navigationGuard';

const BROWSER_LEAVES = ['popstate', 'beforeunload'];

/**
 * The router wants to know beforehand whether to stop a leave, but `isDirty` can change without a render. So it is
 * asked again just before the router's own listeners hear of the back button or a reload.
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
 * The router asks only before it removes a page, and "forward" removes none; yet it unmounts this one. So that step is
 * taken back before the router hears of it, and repeated once the user has decided.
 */
function holdForwardSteps(): (() => void) | undefined {
  // Only the Navigation API tells in which direction the history has moved.
  if (!('navigation' in window)) return undefined;
  const { navigation } = window;
  let distance = 0;
  let returning = false;
  let leftBackwards: string | undefined;
  const onEntryChange = ({ from }: NavigationCurrentEntryChangeEvent) => {
    const { index = 0, key } = navigation.currentEntry ?? {};
    // After it has stopped a step back, the router itself goes forward to this page again.
    distance = key === leftBackwards ? 0 : index - from.index;
    if (distance < 0 && !returning) leftBackwards = from.key;
  };
  const onPopState = (event: Event) => {
    const steps = distance;
    if (!returning && (steps <= 0 || !isGuarded())) return;
    event.stopImmediatePropagation();
    returning = !returning;
    if (returning) window.history.go(-steps);
    else guardedNavigate(() => window.history.go(-steps));
  };
  navigation.addEventListener('currententrychange', onEntryChange);
  window.addEventListener('popstate', onPopState, true);
  return () => {
    navigation.removeEventListener('currententrychange', onEntryChange);
    window.removeEventListener('popstate', onPopState, true);
  };
}

/** Guards the calling screen while it has the focus. The callbacks need no memoising. */
export function useNavigationGuard(
  isDirty: () => boolean,
  save: () => Promise<boolean>,
  saveFailed?: () => boolean,
): void {
  const latestIsDirty = useStableCallback(isDirty);
  const latestSave = useStableCallback(save);
  const latestSaveFailed = useStableCallback(() => Boolean(saveFailed?.()));
  useFocusEffect(
    useCallback(
      () => registerNavigationGuard({ isDirty: latestIsDirty, save: latestSave, saveFailed: latestSaveFailed }),
      [latestIsDirty, latestSave, latestSaveFailed],
    ),
  );
  useEffect(holdForwardSteps, []);
  usePreventRemove(useSyncExternalStore(subscribeGuarded, isGuarded), ({ repeat }) => guardedNavigate(repeat));
}
