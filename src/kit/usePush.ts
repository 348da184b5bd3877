import { type Href, useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useRef } from 'react';

/** A slow phone can take this long to cover the button with the new screen. */
const OPENING_MS = 2000;

/** `router.push` that ignores the second half of a double tap, which would stack a second screen on the first. */
export function usePush(): (href: Href) => void {
  const router = useRouter();
  const pushedAt = useRef<number>(undefined);
  useFocusEffect(
    useCallback(() => {
      pushedAt.current = undefined;
    }, []),
  );
  return (href) => {
    if (pushedAt.current !== undefined && performance.now() - pushedAt.current < OPENING_MS) return;
    pushedAt.current = performance.now();
    router.push(href);
  };
}
