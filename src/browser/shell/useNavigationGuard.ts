import { useFocusEffect, usePreventRemove } from 'expo-router';
import { useCallback, useSyncExternalStore } from 'react';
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
  usePreventRemove(useSyncExternalStore(subscribeGuarded, isGuarded), ({ repeat }) => guardedNavigate(repeat));
}
