import { createContext, type RefObject, useCallback, useContext } from 'react';
import type { HostInstance, ScrollViewInstance } from 'react-native';
import { spacing } from '../kit/theme/theme';
import { quietly } from '../lib/quietly';

/** The workspace's main scroll view. */
export const WorkspaceScrollContext = createContext<RefObject<ScrollViewInstance | null> | undefined>(undefined);

/** A stable function that scrolls a view to the top of the workspace. Outside a workspace it does nothing. */
export function useScrollIntoView(): (view: HostInstance | null | undefined) => void {
  const scrollRef = useContext(WorkspaceScrollContext);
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
