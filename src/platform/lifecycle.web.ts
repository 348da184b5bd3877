import type { Lifecycle } from './types';

export type { Lifecycle } from './types';

export const lifecycle = (): Lifecycle => (document.visibilityState === 'hidden' ? 'background' : 'active');

export function onLifecycle(listener: (state: Lifecycle) => void): () => void {
  const report = () => listener(lifecycle());
  document.addEventListener('visibilitychange', report);
  return () => document.removeEventListener('visibilitychange', report);
}
