import { useSyncExternalStore } from 'react';

export interface Store<State> {
  get(): State;
  /** Listeners are called only when the state is another value than before. */
  set(state: State): void;
  subscribe(listener: () => void): () => void;
}

/** Observable state outside React. */
export function createStore<State>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(next) {
      if (Object.is(next, state)) return;
      state = next;
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

export const useStore = <State>(store: Pick<Store<State>, 'get' | 'subscribe'>): State =>
  useSyncExternalStore(store.subscribe, store.get, store.get);
