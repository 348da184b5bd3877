import type { Lifecycle } from './types';

export type { Lifecycle } from './types';

let current: Lifecycle = 'active';
const listeners = new Set<(state: Lifecycle) => void>();

export const lifecycle = (): Lifecycle => current;

export function onLifecycle(listener: (state: Lifecycle) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Sends the app of the test to the background, or brings it back. */
export function setLifecycle(state: Lifecycle): void {
  if (state === current) return;
  current = state;
  for (const listener of [...listeners]) listener(state);
}
