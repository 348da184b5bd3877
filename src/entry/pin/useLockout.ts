import { useEffect, useState } from 'react';

const TICK_MS = 1000;
const MINUTE_MS = 60_000;

/** Counts down the time during which no PIN is taken. */
export function useLockout(onEnd: () => void) {
  const [end, setEnd] = useState(0);
  const [now, setNow] = useState(0);
  const locked = end > now;

  // biome-ignore lint/correctness/useExhaustiveDependencies: one timer for each lockout
  useEffect(() => {
    if (end === 0) return;
    const timer = setInterval(() => {
      const time = Date.now();
      setNow(time);
      if (time < end) return;
      setEnd(0);
      onEnd();
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [end]);

  return {
    locked,
    minutesLeft: locked ? Math.ceil((end - now) / MINUTE_MS) : 0,
    start(ms: number): void {
      const time = Date.now();
      setNow(time);
      setEnd(time + ms);
    },
  };
}
