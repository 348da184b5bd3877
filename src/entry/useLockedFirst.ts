import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useRef, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { anyUnlocked } from '../store/db/interviewerDb';

/**
 * Enrolling closes every open store, and closing them leads home. A screen that enrols therefore does it when it opens
 * and comes back by itself; what it shows later stays. True once the screen may be used.
 */
export function useLockedFirst(path: '/enrol' | '/demo'): boolean {
  const { lockNow } = useAppState();
  const router = useRouter();
  const [ready, setReady] = useState(() => !anyUnlocked());
  const opened = useRef(false);

  async function lockAndReturn(): Promise<void> {
    if (await lockNow()) router.navigate(path);
    setReady(true);
  }

  useFocusEffect(
    // biome-ignore lint/correctness/useExhaustiveDependencies: each time the screen is seen
    useCallback(() => {
      const seenAgain = opened.current;
      opened.current = true;
      if (!anyUnlocked()) return;
      // Whoever comes back with an open store has an account by now and does not want to lose it.
      if (seenAgain) router.replace('/');
      else void lockAndReturn();
    }, []),
  );
  return ready;
}
