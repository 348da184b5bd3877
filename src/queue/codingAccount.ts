// Whose cases the phone's coding screens show.
import type { WorkspaceMode } from '../coding/contracts/workspace';
import type { AccountRecord } from '../model/account';

export function isEligible(account: AccountRecord, mode: WorkspaceMode, training: boolean): boolean {
  if (training) return account.training_coding_access === true;
  return (mode === 'reviewing' ? account.reviewing_access : account.coding_access) === true;
}

export function chooseAccount(
  accounts: readonly AccountRecord[],
  userId: string | undefined,
  mode: WorkspaceMode,
  training: boolean,
): AccountRecord | undefined {
  // A given userId is matched without asking isEligible, and an unknown one gives undefined
  // instead of another account.
  if (userId !== undefined) return accounts.find((account) => account.user_id === userId);
  const eligible = accounts.filter((account) => isEligible(account, mode, training));
  // A single eligible account wins, else a sole account even if it is not eligible. Two eligible
  // ones give undefined.
  return [eligible, accounts].find((candidates) => candidates.length === 1)?.[0];
}
