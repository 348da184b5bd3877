import { useEffect, useState } from 'react';
import { MINUTE_MS } from './dates';

/** The current time in milliseconds, updated at this interval. */
export function useNow(intervalMs: number = MINUTE_MS): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs]);
  return now;
}
