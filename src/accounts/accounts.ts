/**
 * What the phone keeps about its enrolments and accounts: the selected slot, the enrolled device of each slot with its
 * secret, the accounts of each slot and their tokens. Everything else reads and writes them only through here.
 */

import { createTaskChain } from '../lib/taskChain';
import type { AccessSummary } from '../model/access';
import type { AccountRecord, DeviceRecord, EnrolmentReply, Slot, SlotSnapshot, TokenSet } from '../model/account';
import { AlreadyEnrolledError, NotInSlotError, SignInRequiredError } from '../model/errors';
import { deleteSecureItem, getSecureItem, setSecureItem } from '../platform/secureStore';
import {
  accountStoreIdentityIsInSelectedMode,
  assertAccountIdentityCanBeStored,
  assertAccountStoreIdentitySafe,
  loadAccountsForSlot,
} from '../store/db/accountSlots';
import { deleteInterviewerDb } from '../store/db/interviewerDb';
import { forgetEntries } from '../store/drafts/caseEntries';
import { clearNotificationState } from './notificationState';

export {
  AccountStoreCollisionError,
  AlreadyEnrolledError,
  NotInSlotError,
  SessionRevokedError,
  SignInRequiredError,
} from '../model/errors';

type AccessListener = (userId: string, access: AccessSummary) => unknown;

/** Stands for the server of an account that was stored before accounts kept theirs, when it can no longer be known. */
export const UNKNOWN_SERVER = 'unknown';

const SELECTED_SLOT = 'active_slot';
const SLOTS: readonly Slot[] = ['active', 'demo'];

/** Raised at every switch, so that an operation that began before one does not write after it. */
let slotGeneration = 0;

const accountListeners = new Set<() => void>();
const accessListeners = new Set<AccessListener>();
const termsListeners = new Set<() => void>();

/**
 * Runs account writes that must not interleave one after another. A function that runs here never waits for another one:
 * not for tokens to be saved, a sign-in to be marked as needed or an account to be wiped.
 */
export const serializeAccountStorage = createTaskChain();

// Holds one reading and rewriting of a list together. Nothing inside it waits for anything but the secure store, so
// unlike the chain above it can be used from everywhere.
const inListTurn = createTaskChain();

export async function readJson<T>(key: string): Promise<T | undefined> {
  const text = await getSecureItem(key);
  try {
    return text === null ? undefined : (JSON.parse(text) ?? undefined);
  } catch {
    return undefined;
  }
}

export const writeJson = (key: string, value: unknown): Promise<void> => setSecureItem(key, JSON.stringify(value));

export const slotKey = (slot: Slot, name: string): string => (slot === 'demo' ? `demo.${name}` : name);
const tokensKey = (userId: string) => `tokens.${userId}`;

export const loadActiveSlot = async (): Promise<Slot> =>
  (await getSecureItem(SELECTED_SLOT)) === 'demo' ? 'demo' : 'active';

export async function setActiveSlot(slot: Slot): Promise<void> {
  slotGeneration += 1;
  await (slot === 'demo' ? setSecureItem(SELECTED_SLOT, 'demo') : deleteSecureItem(SELECTED_SLOT));
}

export const loadDevice = async (slot?: Slot): Promise<DeviceRecord | undefined> =>
  readJson<DeviceRecord>(slotKey(slot ?? (await loadActiveSlot()), 'device'));

export const loadDeviceSecret = async (slot?: Slot): Promise<string | undefined> =>
  (await getSecureItem(slotKey(slot ?? (await loadActiveSlot()), 'device_secret'))) ?? undefined;

export const loadAccounts = async (slot?: Slot): Promise<AccountRecord[]> =>
  loadAccountsForSlot(slot ?? (await loadActiveSlot()));

export const hasStoredTokens = async (userId: string): Promise<boolean> =>
  (await getSecureItem(tokensKey(userId))) !== null;

/** Only of an account in the selected slot. */
export const loadTokens = async (userId: string): Promise<TokenSet | undefined> =>
  (await accountStoreIdentityIsInSelectedMode(userId)) ? readJson<TokenSet>(tokensKey(userId)) : undefined;

export async function slotHolding(userId: string): Promise<Slot | undefined> {
  for (const slot of SLOTS) {
    if ((await loadAccountsForSlot(slot)).some(({ user_id }) => user_id === userId)) return slot;
  }
  return undefined;
}

export const lacksServer = ({ standalone, server }: AccountRecord): boolean => !standalone && server === undefined;

/** Has a session. During maintenance the server is still asked: how else would the phone learn that it is over? */
export const canGoOnline = ({ standalone, needs_sign_in, terms_required }: AccountRecord): boolean =>
  !standalone && !needs_sign_in && !terms_required;

export const accountServerChanged = ({ server }: AccountRecord, device: DeviceRecord | undefined): boolean =>
  device !== undefined && server !== undefined && server !== device.server;

/** The device and record with which an account of the selected slot talks to its server. */
export async function deviceFor(userId: string): Promise<{ slot: Slot; device: DeviceRecord; account: AccountRecord }> {
  const slot = await loadActiveSlot();
  const device = await loadDevice(slot);
  if (!device) throw new Error('not_enrolled');
  const account = (await loadAccountsForSlot(slot)).find(({ user_id }) => user_id === userId);
  if (!account || accountServerChanged(account, device)) throw new NotInSlotError();
  return { slot, device, account };
}

export async function refuseEnrolled(slot: Slot): Promise<void> {
  if (await loadDevice(slot)) throw new AlreadyEnrolledError();
}

export const currentSlotGeneration = (): number => slotGeneration;

/** Refuses to go on when another slot was selected since the snapshot was taken. */
export async function assertSlotGeneration(slot: Slot, generation: number): Promise<void> {
  if (generation !== slotGeneration) throw new NotInSlotError();
  const selected = await loadActiveSlot();
  if (generation !== slotGeneration || selected !== slot) throw new NotInSlotError();
}

export async function selectedSlotSnapshot(): Promise<SlotSnapshot> {
  const generation = slotGeneration;
  const slot = await loadActiveSlot();
  await assertSlotGeneration(slot, generation);
  return { slot, generation };
}

/** Rewrites a slot's list with what `change` makes of it; false, and nothing written, when it makes nothing. */
export const updateAccounts = (
  slot: Slot,
  change: (accounts: AccountRecord[]) => AccountRecord[] | undefined,
): Promise<boolean> =>
  inListTurn(async () => {
    const next = change(await loadAccountsForSlot(slot));
    if (!next) return false;
    await writeJson(slotKey(slot, 'accounts'), next);
    return true;
  });

/** The same on the list that holds the user, whichever slot that is. */
export async function updateAccountsOf(
  userId: string,
  change: (accounts: AccountRecord[]) => AccountRecord[] | undefined,
): Promise<boolean> {
  const slot = await slotHolding(userId);
  return slot !== undefined && updateAccounts(slot, change);
}

/** The same on the user's record alone; nothing is written when `change` gives nothing. */
export const updateAccount = (
  userId: string,
  change: (account: AccountRecord) => AccountRecord | undefined,
): Promise<boolean> =>
  updateAccountsOf(userId, (accounts) => {
    const account = accounts.find(({ user_id }) => user_id === userId);
    const next = account && change(account);
    return next && accounts.map((other) => (other === account ? next : other));
  });

/** Gives accounts from before servers were stored the server of the device that is enrolled now. */
export async function bindLegacyAccounts(slot?: Slot): Promise<boolean> {
  const target = slot ?? (await loadActiveSlot());
  const device = await loadDevice(target);
  if (!device) return false;
  return updateAccounts(target, (accounts) =>
    accounts.some(lacksServer)
      ? accounts.map((account) => (lacksServer(account) ? { ...account, server: device.server } : account))
      : undefined,
  );
}

/** Stores a new enrolment and selects its slot. */
export async function storeEnrolment(slot: Slot, server: string, reply: EnrolmentReply): Promise<DeviceRecord> {
  await refuseEnrolled(slot);
  // Nobody can say any more which server these accounts belong to.
  const orphans: string[] = [];
  await updateAccounts(slot, (accounts) => {
    orphans.push(...accounts.filter(lacksServer).map(({ user_id }) => user_id));
    if (orphans.length === 0) return undefined;
    return accounts.map((account) =>
      lacksServer(account) ? { ...account, server: UNKNOWN_SERVER, needs_sign_in: true } : account,
    );
  });
  for (const userId of orphans) await deleteSecureItem(tokensKey(userId));
  const { device_id, device_secret, project } = reply;
  const device = { device_id, server, project_id: project.project_id, project_name: project.name };
  await setSecureItem(slotKey(slot, 'device_secret'), device_secret);
  await writeJson(slotKey(slot, 'device'), device);
  await setActiveSlot(slot);
  return device;
}

export const writeTokensUnchecked = (userId: string, tokens: TokenSet): Promise<void> => {
  const { access_token, access_expires_at, refresh_token, refresh_expires_at } = tokens;
  return writeJson(tokensKey(userId), { access_token, access_expires_at, refresh_token, refresh_expires_at });
};

export const deleteTokens = (userId: string): Promise<void> => deleteSecureItem(tokensKey(userId));

/** Stores refreshed tokens, unless the session that was refreshed has ended or been replaced meanwhile. */
export const saveTokens = (
  userId: string,
  tokens: TokenSet,
  slot: Slot,
  server: string,
  sentRefreshToken: string,
): Promise<void> =>
  serializeAccountStorage(async () => {
    const accounts = await loadAccountsForSlot(slot);
    if (!accounts.some(({ user_id }) => user_id === userId)) throw new NotInSlotError();
    await assertAccountIdentityCanBeStored(userId, slot, server, false, server);
    const stored = await readJson<TokenSet>(tokensKey(userId));
    if (stored?.refresh_token !== sentRefreshToken) throw new SignInRequiredError();
    await writeTokensUnchecked(userId, tokens);
  });

/** Drops a slot's enrolment; its accounts, tokens and stores stay. */
export async function forgetDevice(slot?: Slot): Promise<void> {
  const selected = await loadActiveSlot();
  const target = slot ?? selected;
  await bindLegacyAccounts(target);
  // The record first: a phone with a record but no secret could neither sign in nor enrol again.
  await deleteSecureItem(slotKey(target, 'device'));
  await deleteSecureItem(slotKey(target, 'device_secret'));
  if (target === 'demo' && selected === 'demo') await setActiveSlot('active');
  notifyAccountChange();
}

/** Removes an account and everything of it from the phone. */
export const wipeInterviewer = (userId: string): Promise<void> =>
  serializeAccountStorage(async () => {
    await assertAccountStoreIdentitySafe(userId);
    const cleared = clearNotificationState(userId);
    forgetEntries({ userId });
    await deleteInterviewerDb(userId);
    // Should the app end before the account is gone, it can at least be signed in again.
    await updateAccount(userId, (account) => (account.standalone ? undefined : { ...account, needs_sign_in: true }));
    await deleteTokens(userId);
    await updateAccountsOf(userId, (accounts) => accounts.filter(({ user_id }) => user_id !== userId));
    await cleared;
  });

const subscribeTo = <Listener>(listeners: Set<Listener>, listener: Listener) => {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
};

export const subscribeAccountChanges = (callback: () => void) => subscribeTo(accountListeners, callback);

/** The callback is awaited before a sign-in or refresh ends: it must not wait for an access refresh of the same user. */
export const subscribeAccessChanges = (callback: AccessListener) => subscribeTo(accessListeners, callback);

export const subscribeTermsChanges = (callback: () => void) => subscribeTo(termsListeners, callback);

export function notifyAccountChange(): void {
  for (const listener of [...accountListeners]) listener();
}

export function notifyTermsChange(): void {
  for (const listener of [...termsListeners]) listener();
}

export async function notifyAccessChange(userId: string, access: AccessSummary): Promise<void> {
  for (const listener of [...accessListeners]) await listener(userId, access);
}
