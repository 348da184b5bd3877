import type { ImperativeRouter } from 'expo-router';
import { goHome } from '../app-state/goHome';
import type { AccountRecord } from '../model/account';
import { homeRoute } from './navigation';

/** To the screen before this one, or to the account's home when the app was opened right here. */
export function goBack(router: ImperativeRouter, account: AccountRecord): void {
  if (router.canGoBack()) router.back();
  else goHome(router, { pathname: homeRoute(account), params: { userId: account.user_id } });
}
