/*
 * Runs the full-sync scheduler against a practice server, with real accounts and notification
 * state but stubs for the three steps that do the work. Each test signs in anew and opens a store,
 * then moves the clock, adds notifications or changes the user on the server. What counts is
 * whether a round reports a sync, what state it leaves behind and which requests went out. Passing
 * null instead of the store stands for a locked one: the round still polls, but cannot sync.
 */
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { refreshAccessSummary } from '../accounts/accessRefresh';
import { loadAccounts, subscribeAccessChanges } from '../accounts/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { markNotificationSyncPending, readNotificationState } from '../accounts/notificationState';
import type { StoreHandle } from '../model/storeHandle';
import { createInterviewerDb, deleteInterviewerDb, unlockedDb } from '../store/db/interviewerDb';
import { connectTestPhone } from '../testing/testPhone';
import { createNativeSync } from './nativeNotificationSync';

const { interviewer, reporter, password } = PRACTICE;
const USER = interviewer.userId;
const MINUTE = 60_000;
const FEED = '/api/v1/me/notifications';
const ACCESS = '/api/v1/me/access';

let phone: ReturnType<typeof connectTestPhone>;
let db: StoreHandle;
/**
 * Takes its arguments as unknown, so that a test can pick the callback for codable interviews out
 * of the sixth.
 */
const syncInterviewer = vi.fn(async (..._: unknown[]) => ({ sent: 1 }));
const refreshReferenceData = vi.fn(async () => 'pack');
/** Nothing waits. */
const sendQueuedWork = async (_user: string, _db: unknown, _handlers: unknown, earlier?: { sent: number }) => earlier;
let sync: ReturnType<typeof createNativeSync<{ sent: number }, string>>;

beforeEach(async () => {
  // Only Date is faked. Promises and timeouts run for real, and the clock stands still until
  // `pass` moves it, which is why times can be compared exactly.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.clearAllMocks();
  phone = connectTestPhone();
  // Running syncs and the times of access refreshes live inside the instance, so a new one makes
  // the first round of each test ask for the access.
  sync = createNativeSync({ syncInterviewer, refreshReferenceData, sendQueuedWork });
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(USER, '246810');
  db = unlockedDb(USER) as StoreHandle;
  pass(MINUTE);
  // Drops the requests of signing in, so that the tests count only their own.
  phone.sent.length = 0;
});
afterEach(async () => {
  vi.useRealTimers();
  await deleteInterviewerDb(USER);
  phone.disconnect();
});

const pass = (ms: number) => vi.setSystemTime(Date.now() + ms);
/** The notifications of the practice server come from its own routes; here one is enough. */
const notify = (kind: string) => {
  const { notifications } = phone.server.state;
  // One above the number already there, so ids rise as long as none is removed.
  const id = notifications.size + 1;
  notifications.set(String(id), {
    id,
    kind,
    user_id: USER,
    session_id: null,
    project_id: 'RIVER',
    created_at: new Date().toISOString(),
    death_id: null,
    draft_id: null,
    va_sid: null,
  });
};

test('a full sync runs when one is due or something arrived, and waits for the open store', async () => {
  // No full sync has succeeded yet, so one is due: the round marks it as owed, but has no store to
  // run it on.
  expect(await sync.refreshNativeNotifications(USER, null)).toBe(false);
  expect(await readNotificationState(USER)).toMatchObject({ pendingSync: true, lastSuccessfulFullSyncAt: null });
  expect([phone.asked(ACCESS), phone.asked(`${FEED}?after=0`)]).toEqual([1, 1]);

  pass(MINUTE);
  expect(await sync.refreshNativeNotifications(USER, db)).toBe(true);
  expect(await readNotificationState(USER)).toMatchObject({ pendingSync: false, lastSuccessfulFullSyncAt: Date.now() });
  pass(15 * MINUTE - 1);
  expect(await sync.refreshNativeNotifications(USER, db)).toBe(false);
  pass(MINUTE);
  notify('case_changed');
  expect(await sync.refreshNativeNotifications(USER, db)).toBe(true);
  // A clock that was set back stops neither polls nor syncs.
  pass(-60 * MINUTE);
  // The last sync now lies in the future, which `isDue` takes as due.
  expect(await sync.refreshNativeNotifications(USER, db)).toBe(true);
  expect(syncInterviewer).toHaveBeenCalledTimes(3);
});

test('a change of access is fetched at once', async () => {
  // Refreshes the access too. A minute later it is far from its 15-minute interval, so the second
  // request below can only come from the notification.
  await sync.refreshNativeNotifications(USER, db);
  pass(MINUTE);
  phone.sent.length = 0;
  notify('access_changed');
  await sync.refreshNativeNotifications(USER, null);
  expect(phone.sent).toEqual([`GET ${FEED}?after=0`, `GET ${ACCESS}`]);
});

test('the next poll after maintenance opens what it had closed', async () => {
  await sync.refreshNativeNotifications(USER, null);
  const blocked = async () => (await loadAccounts())[0]?.access_blocked;
  const user = phone.server.state.users.get(USER) as { access_blocked: boolean };
  for (const access_blocked of [true, false]) {
    Object.assign(user, { access_blocked });
    // Too short for the access to be due by time. In the second pass it is asked for because the
    // account's record is still blocked.
    pass(MINUTE);
    await sync.refreshNativeNotifications(USER, null).catch(() => {});
    expect(await blocked()).toBe(access_blocked ? 'maintenance' : undefined);
  }
});

test('who joins a running sync hears what may be coded now, also what was said before', async () => {
  let finish = () => {};
  syncInterviewer.mockImplementationOnce(async (...args) => {
    const canCodeNow = args[5] as (id: string) => void;
    canCodeNow('A');
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    await markNotificationSyncPending(USER);
    canCodeNow('B');
    return { sent: 2 };
  });
  const [first, second, superseded] = [vi.fn(), vi.fn(), vi.fn()];
  const running = sync.runNativeSync(USER, db, { onCanCodeNow: first });
  // 'A' is reported in the same synchronous stretch that sets `finish`, so once `first` was
  // called, `finish` ends the sync.
  await vi.waitFor(() => expect(first).toHaveBeenCalled());
  // Joins the flight: 'A' is replayed to `second` at once, and 'B' reaches both callbacks.
  const joined = sync.runNativeSync(USER, db, { onCanCodeNow: second, onSuperseded: superseded });
  finish();
  expect(await joined).toEqual({ sync: { sent: 2 }, reference: 'pack' });
  expect(await running).toEqual(await joined);
  expect([first.mock.calls, second.mock.calls]).toEqual([
    [['A'], ['B']],
    [['A'], ['B']],
  ]);
  expect(syncInterviewer).toHaveBeenCalledTimes(1);
  // What was marked as owed meanwhile stays owed.
  expect((await readNotificationState(USER))?.pendingSync).toBe(true);
});

test('a sync that fails stays owed, and no collection access means no sync', async () => {
  syncInterviewer.mockRejectedValueOnce(new TypeError('network'));
  await expect(sync.refreshNativeNotifications(USER, db)).rejects.toThrow('network');
  // The failure comes before `finishNotificationSync`, so neither the mark nor the time of the
  // last success changes.
  expect(await readNotificationState(USER)).toMatchObject({ pendingSync: true, lastSuccessfulFullSyncAt: null });

  const user = phone.server.state.users.get(USER);
  // The change is made on the server alone; the phone learns of it when `runNativeSync` refreshes
  // the access. As nothing is queued either, the call ends in a 403.
  if (user) user.grants = phone.server.state.users.get(reporter.userId)?.grants ?? [];
  const heard = vi.fn();
  const stop = subscribeAccessChanges(heard);
  await expect(sync.runNativeSync(USER, db)).rejects.toMatchObject({ status: 403, code: 'no_collection_access' });
  expect(await sync.refreshNativeNotifications(USER, db)).toBe(false);
  expect(heard).toHaveBeenCalledTimes(1);
  stop();
  expect(await refreshAccessSummary(USER)).toBeDefined();
});
