import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useStableCallback } from '../lib/useStableCallback';
import { onBackKey } from '../platform/input';

/** The phone's back key takes this step within the screen. Without one it leaves the screen, as usual. */
export function useBackWithin(step: (() => void) | undefined): void {
  const isTaken = step !== undefined;
  const goBack = useStableCallback(() => {
    step?.();
    return true;
  });
  useFocusEffect(useCallback(() => (isTaken ? onBackKey(goBack) : undefined), [isTaken, goBack]));
}
