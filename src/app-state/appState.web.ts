import { createContext, useContext } from 'react';
import type { AccountRecord } from '../model/account';

/** What a component shared with the phone can rely on in a browser. Browser pages use browser/session/appState. */
export interface AppState {
  ready: boolean;
  accounts: AccountRecord[];
  uiLocale: string;
  lockVersion: number;
  offline: boolean;
  reload(): Promise<void>;
  chooseUiLocale(code: string): Promise<void>;
  onBeforeLock(hook: (reason: 'lock' | 'save') => Promise<unknown>): () => void;
  holdRefresh(): () => void;
  activity(): void;
}

export const AppStateContext = createContext<AppState | null>(null);

export function useAppState(): AppState {
  const state = useContext(AppStateContext);
  if (!state) throw new Error('useAppState must be used inside AppStateProvider');
  return state;
}
