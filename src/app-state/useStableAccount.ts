import { useState } from 'react';
import type { AccountRecord } from '../model/account';

/**
 * The same record as long as the user is the same. The list of accounts is read anew all the time, and an interview that
 * followed each new record would start over and over.
 */
export function useStableAccount<Account extends Pick<AccountRecord, 'user_id'>>(
  account: Account | undefined,
): Account | undefined {
  const [kept, setKept] = useState(account);
  if (kept?.user_id === account?.user_id) return kept;
  setKept(account);
  return account;
}
