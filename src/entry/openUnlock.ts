import type { HomeRouter } from '../app-state/goHome';
import { goHome } from '../app-state/goHome';

/** Where every sign-in ends. "Back" must not return to a screen that enrols. */
export const openUnlock = (router: HomeRouter, userId: string): void =>
  goHome(router, { pathname: '/unlock', params: { userId, refresh: '1' } });
