import type { AccountRecord } from '../model/account';
import { useAppState } from './appState';

/** The phone's record of a user; none while it is not read yet, and for one who is not on this phone. */
export function useAccount(userId: string | null | undefined): AccountRecord | undefined {
  return useAppState().accounts.find(({ user_id }) => user_id === userId);
}
