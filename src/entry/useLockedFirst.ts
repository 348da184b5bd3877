import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { anyUnlocked } from '../store/interviewerDb';

/**
 * Enrolling closes every open store, and closing them leads home. A screen that enrols therefore does it when it opens
 * and comes back by itself; what it shows later stays. True once the screen may be used.
 */
export function useLockedFirst(path: '/enrol' | '/demo'): boolean {
  const { lockNow } = useAppState();
  const router = useRouter();
  const [ready, setReady] = useState(() => !anyUnlocked());
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    if (ready) return;
    void lockNow().then((locked) => {
      if (locked) router.navigate(path);
      setReady(true);
    });
  }, []);
  return ready;
}
