import { createContext, useContext } from 'react';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import type { SessionStore, SessionView } from './sessionStore';

export type BrowserAppState = Omit<SessionView, 'filesAtSignOut'> &
  SessionStore['operations'] & {
    /** The user's full session while `bootstrap` is its training copy. */
    unscopedBootstrap?: ClientBootstrap | undefined;
    /** Told the highest notification generation that a completed refresh has covered. */
    acknowledgeAuthoritativeRefresh?: ((generation: number) => void) | undefined;
  };

export const BrowserStateContext = createContext<BrowserAppState | null>(null);

/** The browser's app-wide state. Its functions and the definition cache keep their identity. */
export function useAppState(): BrowserAppState {
  const state = useContext(BrowserStateContext);
  if (!state) throw new Error('useAppState must be used inside AppStateProvider');
  return state;
}
