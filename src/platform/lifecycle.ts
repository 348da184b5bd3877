// Whether the app is in front of its user.
import { AppState } from 'react-native';
import type { Lifecycle } from './types';

export type { Lifecycle } from './types';

const known = (state: string | null | undefined): Lifecycle =>
  state === 'background' || state === 'inactive' ? state : 'active';

export const lifecycle = (): Lifecycle => known(AppState.currentState);

export function onLifecycle(listener: (state: Lifecycle) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(known(state)));
  return () => subscription.remove();
}
