import { type ReactNode, useMemo } from 'react';
import { BrowserStateContext, useAppState } from './appState';
import { trainingBootstrap } from './browserSession';

/** Its children see the training session as `bootstrap`, so none of their requests reaches a real project. */
export function TrainingScope({ fallback, children }: { fallback: ReactNode; children?: ReactNode }) {
  const state = useAppState();
  const full = state.unscopedBootstrap ?? state.bootstrap;
  const bootstrap = useMemo(() => full && trainingBootstrap(full), [full]);
  const scoped = useMemo(() => ({ ...state, bootstrap, unscopedBootstrap: full }), [state, bootstrap, full]);
  return bootstrap ? <BrowserStateContext value={scoped}>{children}</BrowserStateContext> : fallback;
}
