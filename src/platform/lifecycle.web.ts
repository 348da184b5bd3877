export type Lifecycle = 'active' | 'inactive' | 'background';

export const lifecycle = (): Lifecycle => (document.visibilityState === 'hidden' ? 'background' : 'active');

export function onLifecycle(listener: (state: Lifecycle) => void): () => void {
  const report = () => listener(lifecycle());
  document.addEventListener('visibilitychange', report);
  return () => document.removeEventListener('visibilitychange', report);
}
