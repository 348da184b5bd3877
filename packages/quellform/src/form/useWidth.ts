import { type RefObject, useLayoutEffect, useState } from 'react';

/**
 * The width of a view, measured before the first paint so that nothing is rendered for the wrong one: undefined until
 * then, 0 where it can't be measured. The view's layout events keep it current through the setter.
 */
export function useWidth(view: RefObject<unknown>) {
  const [width, setWidth] = useState<number>();
  useLayoutEffect(() => {
    const node = view.current as { getBoundingClientRect?: () => { width: number } } | null;
    setWidth(node?.getBoundingClientRect?.().width ?? 0);
  }, [view]);
  return [width, setWidth] as const;
}
