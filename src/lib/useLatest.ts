import { useEffect, useState } from 'react';

/** False once the request that holds it has become stale. */
export type IsCurrent = () => boolean;

export interface Latest {
  /** Begins a request; all earlier ones are stale from now on. */
  start(): IsCurrent;
  /** Joins the current generation without making anything stale. */
  watch(): IsCurrent;
  /** Makes every request so far stale. */
  cancel(): void;
}

/** A generation counter, for ignoring stale responses. */
export function createLatest(): Latest {
  let generation = 0;
  const watch = () => {
    const own = generation;
    return () => own === generation;
  };
  const cancel = () => {
    generation += 1;
  };
  return {
    watch,
    cancel,
    start() {
      cancel();
      return watch();
    },
  };
}

/** A stable generation counter that unmounting cancels; for screens whose requests `useLoad` can't order. */
export function useLatest(): Latest {
  const [latest] = useState(createLatest);
  useEffect(() => latest.cancel, [latest]);
  return latest;
}
