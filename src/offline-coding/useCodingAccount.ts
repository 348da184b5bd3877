import { useLocalSearchParams } from 'expo-router';
import { useAppState } from '../app-state/appState';
import type { AccountRecord } from '../model/account';
import { routeParam } from '../shell/navigation';

/** The account that the route names; when it names none, the phone's only one. */
export function useCodingAccount(): AccountRecord | undefined {
  const { accounts } = useAppState();
  const userId = routeParam(useLocalSearchParams(), 'userId');
  if (userId) return accounts.find(({ user_id }) => user_id === userId);
  return accounts.length === 1 ? accounts[0] : undefined;
}
