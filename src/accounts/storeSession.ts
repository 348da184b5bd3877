/** Stores the sessions that the server opens: at sign-in, and together with the enrolment that came with one. */
import type { AccountRecord, EnrolmentReply, SessionReply, Slot, SlotSnapshot } from '../model/account';
import { AccountStoreCollisionError, NotInSlotError } from '../model/errors';
import { assertAccountIdentityCanBeStored } from '../store/db/accountSlots';
import { publishAccessSummary } from './accountAccess';
import {
  assertSlotGeneration,
  currentSlotGeneration,
  hasStoredTokens,
  loadAccounts,
  loadDevice,
  serializeAccountStorage,
  storeEnrolment,
  updateAccounts,
  writeTokensUnchecked,
} from './accounts';
import { resetNotificationState } from './notificationState';

/** Tokens without an account are left over from somebody else's; nobody may take them over by their id. */
async function refuseStrayTokens(slot: Slot, userId: string): Promise<void> {
  const known = (await loadAccounts(slot)).some(({ user_id }) => user_id === userId);
  if (!known && (await hasStoredTokens(userId))) throw new AccountStoreCollisionError();
}

async function storeSessionSerialized(
  slot: Slot,
  server: string,
  reply: SessionReply,
  generation: number,
): Promise<AccountRecord> {
  await assertSlotGeneration(slot, generation);
  const device = await loadDevice(slot);
  const { user_id, name } = reply.user;
  const account: AccountRecord = { user_id, name, server, ...(reply.terms_required && { terms_required: true }) };
  const assertStorable = () => assertAccountIdentityCanBeStored(user_id, slot, server, false, device?.server);
  await assertStorable();
  await refuseStrayTokens(slot, user_id);
  await assertSlotGeneration(slot, generation);

  // If the app ends before the tokens are stored, the account waits for a sign-in.
  let before: AccountRecord[] = [];
  await updateAccounts(slot, (accounts) => {
    if (generation !== currentSlotGeneration()) throw new NotInSlotError();
    before = accounts;
    const others = accounts.filter((other) => other.user_id !== user_id);
    return [...others, { ...account, needs_sign_in: true, signed_out: true }];
  });
  await assertSlotGeneration(slot, generation);
  await assertStorable();
  await assertSlotGeneration(slot, generation);
  await writeTokensUnchecked(user_id, reply);
  await updateAccounts(slot, (accounts) =>
    accounts.some((other) => other.user_id === user_id)
      ? accounts.map((other) => (other.user_id === user_id ? account : other))
      : undefined,
  );
  const users = new Set([...before.map((other) => other.user_id), user_id]);
  await Promise.all([...users].map(resetNotificationState));
  return account;
}

/**
 * The new access is published when the account chain is free again: its listeners send requests, and one that ends in new
 * tokens or a revoked session needs the chain.
 */
async function publishing(stored: Promise<AccountRecord>, access: unknown): Promise<AccountRecord> {
  const account = await stored;
  await publishAccessSummary(account.user_id, access);
  return account;
}

export const storeSession = (
  slot: Slot,
  server: string,
  reply: SessionReply,
  generation: number,
): Promise<AccountRecord> =>
  publishing(
    serializeAccountStorage(() => storeSessionSerialized(slot, server, reply, generation)),
    reply.access,
  );

/** Stores an enrolment and its first session together, and selects the slot. */
export const storeEnrolledSession = (
  slot: Slot,
  server: string,
  reply: EnrolmentReply & SessionReply,
  snapshot: SlotSnapshot,
): Promise<AccountRecord> =>
  publishing(
    serializeAccountStorage(async () => {
      const { user_id } = reply.user;
      await assertSlotGeneration(snapshot.slot, snapshot.generation);
      await assertAccountIdentityCanBeStored(user_id, slot, server, false);
      await refuseStrayTokens(slot, user_id);
      await assertSlotGeneration(snapshot.slot, snapshot.generation);
      const expected = currentSlotGeneration() + 1;
      await storeEnrolment(slot, server, reply);
      if (currentSlotGeneration() !== expected) throw new NotInSlotError();
      return storeSessionSerialized(slot, server, reply, expected);
    }),
    reply.access,
  );
