import { type RefObject, useEffect, useRef } from 'react';
import type { ScrollViewInstance } from 'react-native';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import { canRestoreScroll, readScroll, saveScroll } from '../../coding/scrollMemory';
import type { ScreenProps } from '../../kit/phone/ui';
import { browserSessionStore } from '../../platform/pageStorage';

/**
 * Another category is read from its top. In a browser, where a look at another tab or a reload takes the case off the
 * screen, the open category returns to where it was scrolled.
 */
export function useScrollMemory(
  scrollRef: RefObject<ScrollViewInstance | null>,
  { mode, vaSid }: WorkspaceIdentity,
  code: string,
): ScreenProps['scrollEvents'] {
  const store = browserSessionStore();
  const place = useRef({ code, wanted: readScroll(store, mode, vaSid, code), viewport: 0, content: 0 }).current;

  useEffect(() => {
    if (place.code === code) return;
    Object.assign(place, { code, wanted: 0 });
    saveScroll(store, mode, vaSid, code, 0);
    scrollRef.current?.scrollTo({ y: 0, animated: false });
  }, [place, scrollRef, store, mode, vaSid, code]);

  function measured(size: { viewport: number } | { content: number }) {
    const { wanted, content, viewport } = Object.assign(place, size);
    if (viewport > 0 && canRestoreScroll(wanted, content, viewport)) {
      place.wanted = 0;
      scrollRef.current?.scrollTo({ y: wanted, animated: false });
    }
  }

  return (
    store && {
      scrollEventThrottle: 200,
      onLayout: ({ nativeEvent }) => measured({ viewport: nativeEvent.layout.height }),
      onContentSizeChange: (_width, content) => measured({ content }),
      onScroll({ nativeEvent }) {
        place.wanted = 0;
        saveScroll(store, mode, vaSid, code, nativeEvent.contentOffset.y);
      },
    }
  );
}
