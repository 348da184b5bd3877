// Reads the phone's two account lists and refuses what cannot be trusted: a user id names one account on the phone,
// never twice, never in both slots, never on two servers. The lists are written by the accounts module.

import { isRecord } from '../../lib/guards';
import type { AccountRecord, Slot } from '../../model/account';
import { AccountStoreCollisionError } from '../../model/errors';
import { getSecureItem } from '../../platform/secureStore';

const LIST_KEYS = { active: 'accounts', demo: 'demo.accounts' } as const;
const SELECTED_SLOT_KEY = 'active_slot';

type Lists = Record<Slot, AccountRecord[]>;

function isAccount(value: unknown): value is AccountRecord {
  if (!isRecord(value)) return false;
  const { user_id, server, standalone } = value;
  return (
    typeof user_id === 'string' &&
    ['string', 'undefined'].includes(typeof server) &&
    ['boolean', 'undefined'].includes(typeof standalone)
  );
}

function parseList(text: string | null): AccountRecord[] {
  if (text === null) return [];
  let list: unknown;
  try {
    list = JSON.parse(text);
  } catch {
    throw new AccountStoreCollisionError();
  }
  if (!Array.isArray(list) || !list.every(isAccount)) throw new AccountStoreCollisionError();
  return list;
}

async function readLists(): Promise<Lists> {
  const [active, demo] = await Promise.all([getSecureItem(LIST_KEYS.active), getSecureItem(LIST_KEYS.demo)]);
  return { active: parseList(active), demo: parseList(demo) };
}

const locate = (lists: Lists, userId: string) =>
  (['active', 'demo'] as const).flatMap((slot) =>
    lists[slot].filter((account) => account.user_id === userId).map((account) => ({ slot, account })),
  );

/** Where the one account of this id lies, if there is one. */
function locateOne(lists: Lists, userId: string) {
  const [found, ...others] = locate(lists, userId);
  if (others.length > 0) throw new AccountStoreCollisionError();
  return found;
}

export async function loadAccountsForSlot(slot: Slot): Promise<AccountRecord[]> {
  const lists = await readLists();
  for (const { user_id } of lists[slot]) locateOne(lists, user_id);
  return lists[slot];
}

export async function assertAccountStoreIdentitySafe(userId: string): Promise<void> {
  locateOne(await readLists(), userId);
}

export async function accountStoreIdentityMode(userId: string): Promise<'selected' | 'other' | 'missing'> {
  const [lists, selected] = await Promise.all([readLists(), getSecureItem(SELECTED_SLOT_KEY)]);
  const found = locateOne(lists, userId);
  if (!found) return 'missing';
  return found.slot === (selected === 'demo' ? 'demo' : 'active') ? 'selected' : 'other';
}

export const accountStoreIdentityIsInSelectedMode = async (userId: string): Promise<boolean> =>
  (await accountStoreIdentityMode(userId)) === 'selected';

/** A store is made, opened or handed out only for an account that lies once in the selected slot. */
export async function assertAccountStoreModeSafe(userId: string): Promise<void> {
  if (!(await accountStoreIdentityIsInSelectedMode(userId))) throw new AccountStoreCollisionError();
}

/** May this slot store the account with this server? An account from before servers were stored takes the device's. */
export async function assertAccountIdentityCanBeStored(
  userId: string,
  slot: Slot,
  server: string | undefined,
  standalone: boolean,
  deviceServer?: string,
): Promise<void> {
  const found = locateOne(await readLists(), userId);
  if (!found) return;
  const { account } = found;
  const sameServer =
    account.server === server || (account.server === undefined && server !== undefined && server === deviceServer);
  if (found.slot !== slot || !sameServer || (account.standalone === true) !== standalone) {
    throw new AccountStoreCollisionError();
  }
}
