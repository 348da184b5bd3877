import { isUnlocked } from '../store/db/interviewerDb';
import { useAppState } from './appState';

/** Whether this account's store is open. Give `useLoad` no key while it is not, and a lock drops the loaded data. */
export function useUnlocked(userId: string): boolean {
  // Every lock and unlock changes the app state, so the caller renders again.
  useAppState();
  return isUnlocked(userId);
}
