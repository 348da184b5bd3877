import { DEMO_SERVER, PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { answerRequestsWith } from '../platform/http.node';
import { secureItems } from '../platform/secureStore.node';
import { clearProfileDeleteGrant } from '../store/db/grants';
import { createInterviewerDb, deleteInterviewerDb, lockAll, unlockedDb } from '../store/db/interviewerDb';
import { memoryOfCase } from '../store/drafts/caseEntries';
import { connectTestPhone } from '../testing/testPhone';
import { forgetDevice, loadAccounts, loadActiveSlot, loadDevice, loadTokens, wipeInterviewer } from './accounts';
import { markSignInRequired } from './authedRequest';
import { enrolDemoDevice, passwordEnrolAndSignIn } from './enrolment';
import {
  deleteDemoAccount,
  deleteProfile,
  loadQueuedDeletions,
  requestAccountDeletion,
  sendQueuedProfileDeletions,
} from './profileDeletion';
import { signIn } from './signIn';
import { decommissionMyDevice, listMyDevices, recoverSignOut, signOut, verifyPasswordForDelete } from './signOut';
import { createStandaloneAccount, standaloneModeAvailable } from './standaloneAccount';

const { interviewer, colleague, demo, password } = PRACTICE;
const USER = interviewer.userId;
const DELETIONS = '/api/v1/auth/profile-deletions';

let phone: ReturnType<typeof connectTestPhone>;
beforeEach(async () => {
  phone = connectTestPhone();
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  phone.sent.length = 0;
});
afterEach(async () => {
  clearProfileDeleteGrant();
  await lockAll();
  await deleteInterviewerDb(USER);
  phone.disconnect();
});

const openSessions = () =>
  [...phone.server.state.sessions.values()].filter(({ ended, user_id }) => !ended && user_id === USER).length;
const account = async () => (await loadAccounts()).find(({ user_id }) => user_id === USER);

test('what was entered into a case outlasts a session that ended, and neither a sign-out nor a revocation', async () => {
  const note = () => memoryOfCase({ userId: USER, role: 'coding', vaSid: 's1', version: '' }).entries;
  const outlasts = async (end: () => unknown) => {
    note().set('note', 'Ask');
    await end();
    return note().has('note');
  };
  expect(await outlasts(() => markSignInRequired(USER))).toBe(true);
  expect(await outlasts(() => markSignInRequired(USER, true))).toBe(false);
  expect(await outlasts(() => signOut(USER))).toBe(false);
  expect(await outlasts(() => wipeInterviewer(USER))).toBe(false);
});

test('signing out ends the session here even when the server is out of reach', async () => {
  phone.server.misbehave({ path: '*', drop: 'before' });
  await signOut(USER);
  expect(await account()).toMatchObject({ needs_sign_in: true, signed_out: true });
  expect(await loadTokens(USER)).toBeUndefined();
  await signIn(interviewer.email, password);
  await signOut(USER);
  expect(phone.sent.at(-1)).toBe('DELETE /api/v1/auth/sessions/current');
  expect(openSessions()).toBe(1);

  await signIn(interviewer.email, password);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  answerRequestsWith(() => new Promise(() => vi.advanceTimersByTime(10_000)));
  await signOut(USER);
  vi.useRealTimers();
  expect(await loadTokens(USER)).toBeUndefined();
});

test('standalone accounts wait until no server account has a session', async () => {
  expect(await standaloneModeAvailable()).toBe(false);
  await expect(createStandaloneAccount('alone', 'Asha')).rejects.toThrow('standalone_server_session_active');
  await signOut(USER);
  const created = await createStandaloneAccount('alone', 'Asha');
  expect(created).toMatchObject({ standalone: true, collection_access: true, coding_access: false });
  expect(await createStandaloneAccount('alone', 'Other')).toEqual(created);
  await signOut('alone');
  expect(await loadAccounts()).toContainEqual(created);
});

test("a forgotten PIN is no way into somebody else's account", async () => {
  await expect(recoverSignOut(USER, colleague.email, password)).rejects.toThrow('wrong_account');
  await expect(recoverSignOut(USER, interviewer.email, 'wrong')).rejects.toMatchObject({ code: 'invalid_credentials' });
  expect(await loadTokens(USER)).toBeDefined();
  await recoverSignOut(USER, interviewer.email, password);
  expect((await account())?.signed_out).toBe(true);
  // The sessions opened for the checks have ended.
  expect(openSessions()).toBe(1);
});

test('removing this phone from the account asks for a new sign-in', async () => {
  const devices = await listMyDevices(USER);
  expect(devices).toMatchObject([{ current: true }]);
  await requestAccountDeletion(USER);
  expect(await decommissionMyDevice(USER, String(devices[0]?.device_id))).toMatchObject({ current: true });
  expect((await account())?.needs_sign_in).toBe(true);
});

test('the last demo account takes the demo enrolment with it', async () => {
  await enrolDemoDevice(DEMO_SERVER, demo.username, password, 'Test phone', '0.3.31');
  await signIn(demo.username, password);
  await expect(deleteDemoAccount(demo.userId, 'wrong')).rejects.toMatchObject({ code: 'wrong_password' });
  await deleteDemoAccount(demo.userId, password);
  expect([await loadActiveSlot(), await loadDevice('demo'), await loadAccounts('demo')]).toEqual([
    'active',
    undefined,
    [],
  ]);
  expect(await account()).toBeDefined();
});

describe('deleting a profile', () => {
  test('is refused while work is unsent or the user has proved nothing', async () => {
    await expect(deleteProfile(USER, 0, true)).rejects.toMatchObject({ code: 'not_verified' });
    await createInterviewerDb(USER, '246810');
    await unlockedDb(USER)?.runAsync(
      "INSERT INTO case_actions (client_id, kind, body, created_at) VALUES ('a', 'attempt', '{}', '')",
    );
    await expect(deleteProfile(USER, 0, true)).rejects.toMatchObject({ code: 'unsent_work' });
    await unlockedDb(USER)?.runAsync('DELETE FROM case_actions');
    await deleteProfile(USER, 5, false);
    expect(await loadAccounts()).toEqual([]);
    expect([...phone.server.state.reports.values()]).toMatchObject([{ user_id: USER, unsent_count: 0 }]);
  });

  test('with a locked store needs the password and a yes to what may be lost', async () => {
    await verifyPasswordForDelete(USER, interviewer.email, password);
    await expect(deleteProfile(USER, null, false)).rejects.toMatchObject({ code: 'confirmation_required' });
    phone.server.misbehave({ path: DELETIONS, status: 409, code: 'conflict' });
    await expect(deleteProfile(USER, null, true)).rejects.toMatchObject({ status: 409 });
    expect(await account()).toBeDefined();
    await deleteProfile(USER, null, true);
    expect([...phone.server.state.reports.values()]).toMatchObject([{ unsent_count: null, loss_confirmed: true }]);
  });

  test.each([
    ['drops the connection', { drop: 'before' }],
    ['is closed', { status: 403, code: 'maintenance' }],
    ['is busy', { status: 503 }],
    ['hides behind a proxy', { proxyPage: true }],
  ] as const)('is reported later when the server %s', async (_, failure) => {
    await verifyPasswordForDelete(USER, interviewer.email, password);
    phone.server.misbehave({ path: DELETIONS, times: 2, ...failure });
    await deleteProfile(USER, null, true);
    await sendQueuedProfileDeletions();
    expect([await loadAccounts(), await loadQueuedDeletions()]).toMatchObject([[], [{ user_id: USER }]]);
    await sendQueuedProfileDeletions();
    expect(phone.server.state.reports.size).toBe(1);
    expect(secureItems()).not.toHaveProperty('profile_deletions');
  });

  test('is reported before its user signs in again, who would lose that session otherwise', async () => {
    await verifyPasswordForDelete(USER, interviewer.email, password);
    phone.server.misbehave({ path: DELETIONS, drop: 'before' });
    await deleteProfile(USER, null, true);
    await signIn(interviewer.email, password);
    await sendQueuedProfileDeletions();
    expect([phone.server.state.reports.size, openSessions()]).toEqual([1, 1]);
  });

  test('is not reported under another enrolment', async () => {
    await verifyPasswordForDelete(USER, interviewer.email, password);
    phone.server.misbehave({ path: DELETIONS, drop: 'before' });
    await deleteProfile(USER, null, true);
    await forgetDevice();
    await passwordEnrolAndSignIn(PROJECT_SERVER, colleague.email, password, 'Test phone', '0.3.31');
    phone.sent.length = 0;
    await sendQueuedProfileDeletions();
    expect([phone.sent, await loadQueuedDeletions()]).toEqual([[], []]);
  });
});
