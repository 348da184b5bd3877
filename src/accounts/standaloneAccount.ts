/** Accounts that live only on the phone. They are open while no server account has a session on it. */

import { isRecord } from '../lib/guards';
import type { AccountRecord } from '../model/account';
import { NotInSlotError } from '../model/errors';
import { getSecureItem } from '../platform/secureStore';
import { assertAccountIdentityCanBeStored } from '../store/db/accountSlots';
import {
  assertSlotGeneration,
  notifyAccountChange,
  selectedSlotSnapshot,
  serializeAccountStorage,
  slotKey,
  updateAccounts,
} from './accounts';

const withoutSession = (account: unknown) =>
  isRecord(account) &&
  typeof account.user_id === 'string' &&
  typeof account.name === 'string' &&
  (account.standalone === true || account.signed_out === true);

/** Reads the lists as they are stored: when one is unreadable, the answer is no. */
export async function standaloneModeAvailable(): Promise<boolean> {
  try {
    const stored = await Promise.all(
      (['active', 'demo'] as const).map((slot) => getSecureItem(slotKey(slot, 'accounts'))),
    );
    return stored.every((text) => {
      const accounts: unknown = text === null ? [] : JSON.parse(text);
      return Array.isArray(accounts) && accounts.every(withoutSession);
    });
  } catch {
    return false;
  }
}

export const createStandaloneAccount = (userId: string, name: string): Promise<AccountRecord> =>
  serializeAccountStorage(async () => {
    const { slot, generation } = await selectedSlotSnapshot();
    if (slot !== 'active') throw new NotInSlotError();
    if (!(await standaloneModeAvailable())) throw new Error('standalone_server_session_active');
    await assertAccountIdentityCanBeStored(userId, 'active', undefined, true);
    await assertSlotGeneration(slot, generation);
    let account: AccountRecord = {
      user_id: userId,
      name,
      standalone: true,
      collection_access: true,
      registration_access: false,
      registered_deaths_access: false,
      coding_access: false,
      reviewing_access: false,
    };
    const added = await updateAccounts('active', (accounts) => {
      const stored = accounts.find(({ user_id }) => user_id === userId);
      if (stored) account = stored;
      return stored ? undefined : [...accounts, account];
    });
    if (added) notifyAccountChange();
    return account;
  });
