// What runs without a screen: the background task and the diagnostic log's way into an account store.
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { readNotificationState } from '../../accounts/notificationState';
import { createStandaloneAccount } from '../../accounts/standaloneAccount';
import type { StoreHandle } from '../../model/storeHandle';
import { backgroundTasks, runBackgroundTask } from '../../platform/backgroundTask.node';
import { resetSecureStore } from '../../platform/secureStore.node';
import { type ErrorLogEntry, flushErrors, pendingErrors, recordError, resetErrorLog } from '../../server/errorLog';
import { createInterviewerDb, deleteInterviewerDb } from '../../store/db/interviewerDb';
import { connectTestPhone } from '../../testing/testPhone';
import { openTestStore } from '../../testing/testStore';
import { allErrors, installErrorLog, readErrors, writeErrors } from './errorLogWriter';
import { NATIVE_NOTIFICATION_TASK, syncNotificationTaskRegistration } from './notificationTask';

const { interviewer, password } = PRACTICE;
const USER = interviewer.userId;
const FEED = '/api/v1/me/notifications?after=0';

test('in the background a phone learns that a sync is owed, and stops when its account is refused', async () => {
  // Other files may have polled for this user just now, or in a time of their own soon after.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  const phone = connectTestPhone();
  try {
    await runBackgroundTask(NATIVE_NOTIFICATION_TASK);
    expect(phone.sent).toEqual([]);
    await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
    phone.server.misbehave({ path: '/api/v1/me/notifications', drop: 'before' });
    await runBackgroundTask(NATIVE_NOTIFICATION_TASK);
    expect(phone.asked(FEED)).toBe(1);
    expect(await readNotificationState(USER)).toMatchObject({ cursor: 0, pendingSync: true });
    // So soon after the last poll only the access is refreshed.
    await runBackgroundTask(NATIVE_NOTIFICATION_TASK);
    expect([phone.asked(FEED), phone.asked('/api/v1/me/access')]).toEqual([1, 2]);

    for (const session of phone.server.state.sessions.values()) session.ended = true;
    await expect(runBackgroundTask(NATIVE_NOTIFICATION_TASK)).rejects.toThrow();
  } finally {
    phone.disconnect();
  }
});

test('the task is registered once, and only while it is wanted', async () => {
  await Promise.all([true, true].map(syncNotificationTaskRegistration));
  expect([...backgroundTasks]).toEqual([[NATIVE_NOTIFICATION_TASK, 15]]);
  await Promise.all([false, true, false, false].map(syncNotificationTaskRegistration));
  expect(backgroundTasks.size).toBe(0);
});

const NOW = Date.UTC(2026, 5, 1);
const DAY = 86_400_000;
const entry = (what: string, at = NOW): ErrorLogEntry => ({
  at: new Date(at).toISOString(),
  appVersion: '0.3.31',
  route: '/form',
  what,
  device: 'Test',
  android: '14',
});
const texts = async (db: StoreHandle) => (await readErrors(db)).map(({ what }) => what);

test('the stored log keeps the newest 500 entries of 30 days, and a batch whole or not at all', async () => {
  const db = await openTestStore();
  await writeErrors(db, [entry('old', NOW - 31 * DAY), entry('recent', NOW - 29 * DAY)], NOW);
  expect(await readErrors(db)).toEqual([entry('recent', NOW - 29 * DAY)]);

  const broken = { ...entry('second'), route: null } as unknown as ErrorLogEntry;
  await expect(writeErrors(db, [entry('first'), broken], NOW)).rejects.toThrow();
  expect(await texts(db)).toEqual(['recent']);

  await writeErrors(
    db,
    Array.from({ length: 505 }, (_, index) => entry(`e${index}`)),
    NOW,
  );
  expect([(await texts(db)).length, (await texts(db))[0], (await texts(db)).at(-1)]).toEqual([500, 'e504', 'e5']);
});

const ALONE = 'standalone-1';

test('errors wait in memory until an account is open', async () => {
  resetErrorLog();
  const uninstall = installErrorLog();
  recordError('first');
  recordError('second');
  const found = async () => (await allErrors()).map(({ what }) => what);
  expect(await found()).toEqual(['second', 'first']);
  await createStandaloneAccount(ALONE, 'Asha');
  await createInterviewerDb(ALONE, '246810');
  await flushErrors();
  expect([await found(), pendingErrors()]).toEqual([['second', 'first'], []]);
  uninstall();
  await deleteInterviewerDb(ALONE);
  resetSecureStore();
  resetErrorLog();
});
