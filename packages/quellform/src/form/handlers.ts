/** Small React helpers of the form. */
import { useCallback, useInsertionEffect, useRef } from 'react';

/** A function that keeps its identity and always does what the latest one given does; not for use while rendering. */
export function useHandler<Arguments extends unknown[], Result>(
  handler: (...values: Arguments) => Result,
): (...values: Arguments) => Result {
  const latest = useRef(handler);
  useInsertionEffect(() => {
    latest.current = handler;
  });
  return useCallback((...values) => latest.current(...values), []);
}

/** Runs once the current changes are laid out; the result calls it off. */
export const onNextFrame = (callback: () => void): (() => void) => {
  if (typeof requestAnimationFrame === 'function') {
    const frame = requestAnimationFrame(callback);
    return () => cancelAnimationFrame(frame);
  }
  const timer = setTimeout(callback, 0);
  return () => clearTimeout(timer);
};
