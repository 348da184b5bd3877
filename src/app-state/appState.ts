import { createContext, useContext } from 'react';
import type { AppStore, AppView } from './appStore';

export type AppState = Omit<AppView, 'networkFailed'> & AppStore['operations'] & { offline: boolean };

export const AppStateContext = createContext<AppState | null>(null);

export function useAppState(): AppState {
  const state = useContext(AppStateContext);
  if (!state) throw new Error('useAppState must be used inside AppStateProvider');
  return state;
}
