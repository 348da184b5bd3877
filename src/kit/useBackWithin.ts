import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef } from 'react';
import { onBackKey } from '../platform/input';

/** The phone's back key takes this step within the screen. Without one it leaves the screen, as usual. */
export function useBackWithin(step: (() => void) | undefined): void {
  const latest = useRef(step);
  useEffect(() => {
    latest.current = step;
  });
  const isTaken = step !== undefined;
  useFocusEffect(
    useCallback(() => {
      if (!isTaken) return undefined;
      return onBackKey(() => {
        latest.current?.();
        return true;
      });
    }, [isTaken]),
  );
}
