import { setSecureItem } from '../platform/secureStore';
import { resetSecureStore, secureItems } from '../platform/secureStore.node';
import {
  clearNotificationState,
  finishNotificationSync,
  markNotificationSyncPending,
  notificationStateGeneration,
  readNotificationState,
  recordNotificationPoll,
  resetNotificationState,
} from './notificationState';

const FRESH = { cursor: 0, pendingSync: false, pendingRevision: 0, lastSuccessfulFullSyncAt: null };
const USER = 'notified';

beforeEach(resetSecureStore);
afterEach(async () => {
  await resetNotificationState(USER);
  resetSecureStore();
});

test('a sync that was marked as owed while another ran stays owed', async () => {
  expect(await readNotificationState(USER)).toEqual(FRESH);
  expect(secureItems()).toEqual({});
  expect(await recordNotificationPoll(USER, 9, true)).toEqual({
    ...FRESH,
    cursor: 9,
    pendingSync: true,
    pendingRevision: 1,
  });
  await markNotificationSyncPending(USER);
  const time = 1_700_000_000_000;
  expect(await finishNotificationSync(USER, 1, time)).toMatchObject({
    pendingSync: true,
    lastSuccessfulFullSyncAt: time,
  });
  expect(await finishNotificationSync(USER, 2, time)).toMatchObject({ pendingSync: false, cursor: 9 });
  expect(await recordNotificationPoll(USER, -1, true)).toBeUndefined();
  expect(Object.keys(secureItems()).join()).not.toContain(USER);
});

test('a damaged record leads to a full sync', async () => {
  await recordNotificationPoll(USER, 1, false);
  const [key = ''] = Object.keys(secureItems());
  for (const damaged of ['[]', 'null', '{', JSON.stringify({ ...FRESH, cursor: -1 })]) {
    await setSecureItem(key, damaged);
    expect(await recordNotificationPoll(USER, 5, false)).toBeUndefined();
    expect(await readNotificationState(USER)).toEqual({ ...FRESH, pendingSync: true, pendingRevision: 1 });
  }
});

test('what was decided before a new session or a wipe is not written', async () => {
  const generation = notificationStateGeneration(USER);
  const inFlight = recordNotificationPoll(USER, 7, true);
  await resetNotificationState(USER);
  expect([await inFlight, await recordNotificationPoll(USER, 7, true, generation)]).toEqual([undefined, undefined]);
  expect(await readNotificationState(USER)).toEqual(FRESH);
  await recordNotificationPoll(USER, 8, false);
  await clearNotificationState(USER);
  expect([await readNotificationState(USER), secureItems()]).toEqual([undefined, {}]);
});
