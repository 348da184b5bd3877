import { useFocusEffect } from 'expo-router';
import { useCallback, useRef, useState } from 'react';

/** How often the user has come back to the screen. */
export function useReturns(): number {
  const [returns, setReturns] = useState(0);
  const wasFocused = useRef(false);
  useFocusEffect(
    useCallback(() => {
      if (wasFocused.current) setReturns((before) => before + 1);
      wasFocused.current = true;
    }, []),
  );
  return returns;
}
