import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { signOut } from '../accounts/signOut';
import { ApiError, SessionRevokedError, SignInRequiredError } from '../model/errors';
import { setLifecycle } from '../platform/lifecycle.node';
import { connectTestPhone } from '../testing/testPhone';
import { type ForegroundWork, lightRefresh, runForegroundLoop } from './foregroundLoop';

const foregroundWork = (change: Partial<ForegroundWork>): ForegroundWork => ({
  services: {} as ForegroundWork['services'],
  accounts: () => [],
  saveOpenWork: async () => {},
  dataChanged() {},
  reload: async () => {},
  checkTerms: async () => {},
  reportBackgroundError() {},
  clearBackgroundError() {},
  ...change,
});
/** The phone's part in a refresh of one account. */
const refreshing = (refreshNativeNotifications: (userId: string) => Promise<boolean>) =>
  ({ refreshNativeNotifications }) as unknown as ForegroundWork['services'];

test('an account that lost its access is read anew before the failure is reported', async () => {
  const happened: string[] = [];
  const work = foregroundWork({
    services: refreshing(() => Promise.reject(new SessionRevokedError(true))),
    accounts: () => [{ user_id: '1001', name: 'Asha' }],
    reload: async () => void happened.push('reload'),
    reportBackgroundError: (error) => happened.push((error as Error).name),
  });
  const fine = await lightRefresh(work);
  expect([fine, ...happened]).toEqual([false, 'reload', 'SessionRevokedError']);
});

test('maintenance ends by itself: the server is asked on', async () => {
  const asked: string[] = [];
  const services = refreshing(async (userId) => asked.push(userId) === 0);
  const blocked = { user_id: '1001', name: 'Asha', access_blocked: 'maintenance' };
  await lightRefresh(foregroundWork({ services, accounts: () => [blocked] }));
  expect(asked).toEqual(['1001']);
});

test.each([
  ['waits for a new password', new ApiError(403, 'password_change_required'), true],
  ['is refused', new ApiError(404, 'not_found'), false],
  ['must sign in again', new SignInRequiredError(), false],
])('an account that %s keeps no other from being refreshed', async (_, failure, fine) => {
  const asked: string[] = [];
  const services = refreshing(async (userId) => {
    asked.push(userId);
    if (userId === '1001') throw failure;
    return false;
  });
  const accounts = ['1001', '1002'].map((user_id) => ({ user_id, name: 'Asha' }));
  const result = await lightRefresh(foregroundWork({ services, accounts: () => accounts }));
  expect([result, ...asked]).toEqual([fine, '1001', '1002']);
});

test('who signs out during a refresh is not told that it failed', async () => {
  const phone = connectTestPhone();
  const { interviewer, password } = PRACTICE;
  const { account } = await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Phone', '1.0.0');
  const reported = vi.fn();
  const services = refreshing(async (userId) => {
    await signOut(userId);
    throw new SignInRequiredError();
  });
  const work = foregroundWork({ services, accounts: () => [account], reportBackgroundError: reported });
  const fine = await lightRefresh(work);
  expect([fine, reported.mock.calls]).toEqual([true, []]);
  phone.disconnect();
});

test('failing refreshes wait longer and longer; one success brings the minute back', async () => {
  vi.useFakeTimers();
  let fails = true;
  const refreshes: number[] = [];
  const work = foregroundWork({
    async reload() {
      refreshes.push(Math.round(Date.now() / 1000));
      if (fails) throw new Error('no_answer');
    },
  });
  vi.setSystemTime(0);
  const stop = runForegroundLoop(work, true);
  await vi.advanceTimersByTimeAsync(60_000 * (1 + 2 + 4 + 8 + 10));
  expect(refreshes).toEqual([0, 60, 180, 420, 900, 1500]);
  fails = false;
  await vi.advanceTimersByTimeAsync(600_000 + 60_000);
  expect(refreshes.slice(6)).toEqual([2100, 2160]);

  setLifecycle('background');
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(refreshes).toHaveLength(8);
  stop();
  setLifecycle('active');
  vi.useRealTimers();
});
