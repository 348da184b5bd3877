import { createContext, type RefObject, useCallback, useContext } from 'react';
import type { HostInstance, ScrollViewInstance } from 'react-native';
import { quietly } from '../lib/quietly';
import { spacing } from './theme/theme';

/** The main scroll view of a screen whose parts scroll to themselves. */
export const ScrollContext = createContext<RefObject<ScrollViewInstance | null> | undefined>(undefined);

/** A stable function that scrolls a view to the top of that scroll view. Without one it does nothing. */
export function useScrollIntoView(): (view: HostInstance | null | undefined) => void {
  const scrollRef = useContext(ScrollContext);
  return useCallback(
    (view) => {
      const scroll = scrollRef?.current;
      const content = scroll?.getInnerViewRef();
      if (!view || !scroll || !content) return;
      // Measuring throws for a view that has just been unmounted.
      quietly(() => view.measureLayout(content, (_left, top) => scroll.scrollTo({ y: Math.max(0, top - spacing.xs) })));
    },
    [scrollRef],
  );
}
