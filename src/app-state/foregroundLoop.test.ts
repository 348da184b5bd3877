import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { signOut } from '../accounts/signOut';
import { connectTestPhone } from '../accounts/testPhone';
import type { AccountRecord } from '../model/account';
import { SessionRevokedError, SignInRequiredError } from '../model/errors';
import { setLifecycle } from '../platform/lifecycle.node';
import { type ForegroundWork, lightRefresh, runForegroundLoop } from './foregroundLoop';

test('an account that lost its access is read anew before the failure is reported', async () => {
  const happened: string[] = [];
  const refresh = async () => {
    throw new SessionRevokedError(true);
  };
  const fine = await lightRefresh({
    services: { refreshNativeNotifications: refresh } as unknown as ForegroundWork['services'],
    accounts: () => [{ user_id: '1001', name: 'Asha' } as AccountRecord],
    saveOpenWork: async () => {},
    dataChanged() {},
    reload: async () => void happened.push('reload'),
    reportBackgroundError: (error) => happened.push((error as Error).name),
    clearBackgroundError() {},
  });
  expect([fine, ...happened]).toEqual([false, 'reload', 'SessionRevokedError']);
});

test('who signs out during a refresh is not told that it failed', async () => {
  const phone = connectTestPhone();
  const { interviewer, password } = PRACTICE;
  const { account } = await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Phone', '1.0.0');
  const reported = vi.fn();
  const refresh = async (userId: string) => {
    await signOut(userId);
    throw new SignInRequiredError();
  };
  const fine = await lightRefresh({
    services: { refreshNativeNotifications: refresh } as unknown as ForegroundWork['services'],
    accounts: () => [account],
    saveOpenWork: async () => {},
    dataChanged() {},
    reload: async () => {},
    reportBackgroundError: reported,
    clearBackgroundError() {},
  });
  expect([fine, reported.mock.calls]).toEqual([true, []]);
  phone.disconnect();
});

test('failing refreshes wait longer and longer; one success brings the minute back', async () => {
  vi.useFakeTimers();
  let fails = true;
  const refreshes: number[] = [];
  const work: ForegroundWork = {
    services: {} as ForegroundWork['services'],
    accounts: () => [],
    saveOpenWork: async () => {},
    dataChanged() {},
    async reload() {
      refreshes.push(Math.round(Date.now() / 1000));
      if (fails) throw new Error('no_answer');
    },
    reportBackgroundError() {},
    clearBackgroundError() {},
  };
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
