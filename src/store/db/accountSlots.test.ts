/*
 * Writes account lists straight into secure storage and checks what the slot functions make of
 * them. Contradictory or unreadable lists must throw, and an unknown user is missing. The table at
 * the end tries which identities may be stored beside the accounts that are there.
 */
import { AccountStoreCollisionError } from '../../model/errors';
import { resetSecureStore, setSecureItem } from '../../platform/secureStore.node';
import * as slots from './accountSlots';

/**
 * Starts from empty storage, so no slot is selected and "active" counts as the selected one.
 */
const store = async (active: unknown[], demo: unknown[] = []) => {
  resetSecureStore();
  await setSecureItem('accounts', JSON.stringify(active));
  await setSecureItem('demo.accounts', JSON.stringify(demo));
};
afterEach(resetSecureStore);

test('lists that contradict each other or cannot be read give no account at all', async () => {
  await store([{ user_id: 'a' }, { user_id: 'b' }], [{ user_id: 'a' }]);
  await expect(slots.loadAccountsForSlot('demo')).rejects.toThrow(AccountStoreCollisionError);
  await expect(slots.accountStoreIdentityMode('a')).rejects.toThrow(AccountStoreCollisionError);
  // The clash over "a" doesn't block "b", because only the id asked for is checked.
  expect(await slots.accountStoreIdentityMode('b')).toBe('selected');
  // The bad entry lies in the demo list, yet loading the active one fails: both are parsed on
  // every read.
  for (const bad of [{ user_id: 'x', standalone: 'true' }, { user_id: 'x', server: null }, 'x']) {
    await store([], [bad]);
    await expect(slots.loadAccountsForSlot('active')).rejects.toThrow(AccountStoreCollisionError);
  }
});

test('without any list every user is missing, and gets no store', async () => {
  resetSecureStore();
  expect(await slots.loadAccountsForSlot('active')).toEqual([]);
  // Missing isn't "selected", so the check refuses it like an account in the other slot.
  await expect(slots.assertAccountStoreModeSafe('a')).rejects.toThrow(AccountStoreCollisionError);
});

const HERE = 'https://here.example';
// The optional fifth argument is the device's server, which stands in for "old", an account stored
// without one.
test.each<[string, Parameters<typeof slots.assertAccountIdentityCanBeStored>, boolean]>([
  ['a new account', ['new', 'active', HERE, false], true],
  ['the same account', ['a', 'active', HERE, false], true],
  ['in the other slot', ['a', 'demo', HERE, false], false],
  ['on another server', ['a', 'active', 'https://there.example', false], false],
  ['as standalone', ['a', 'active', HERE, true], false],
  ["one without a server, on the device's", ['old', 'active', HERE, false, HERE], true],
  ['one without a server, on another', ['old', 'active', 'https://there.example', false, HERE], false],
  ['a standalone one again', ['alone', 'active', undefined, true], true],
  ['a standalone one with a server', ['alone', 'active', undefined, false], false],
])('storing %s', async (_, args, allowed) => {
  await store([{ user_id: 'a', server: HERE }, { user_id: 'old' }, { user_id: 'alone', standalone: true }]);
  const outcome = await slots.assertAccountIdentityCanBeStored(...args).then(
    () => true,
    () => false,
  );
  expect(outcome).toBe(allowed);
});
