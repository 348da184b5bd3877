/*
 * Runs the profile loader against a practice server and a real enrolment, with the interviewer
 * store created and unlocked before each test. The tests first load online to save a profile, then
 * change one condition and load again, with the offline flag showing what is left on the phone.
 * Order matters inside each test, as every step relies on what the previous load saved or cleared.
 */
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { refreshAccessSummary } from '../../accounts/accessRefresh';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { createInterviewerDb, deleteInterviewerDb, lockAll } from '../../store/db/interviewerDb';
import { connectTestPhone } from '../../testing/testPhone';
import { loadAccessProfile } from './loadAccessProfile';

const { userId, email } = PRACTICE.interviewerAndCoder;
const ACCESS = '/api/v1/me/access';
const UNAVAILABLE = 'profile_access_unavailable';

let phone: ReturnType<typeof connectTestPhone>;
/**
 * Offline is the last argument, so load(true) answers from the saved profile without asking the
 * server.
 */
const load = (offline = false) => loadAccessProfile(userId, 'active', PROJECT_SERVER, offline);

beforeEach(async () => {
  phone = connectTestPhone();
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
});
afterEach(async () => {
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

test('the saved profile stands in for the server until the access changes', async () => {
  // The store is open but nothing has been saved yet, so an offline load has nothing to return.
  await expect(load(true)).rejects.toThrow(UNAVAILABLE);
  const rights = expect.arrayContaining(['Coder · Whole project · Coding allowed']);
  const projects = expect.arrayContaining([expect.objectContaining({ rights, localCoding: 'Eligible' })]);
  expect(await load()).toMatchObject({ current: true, profile: { projects } });
  // Three ways in which the server has no say: the loader falls back to the saved profile and
  // reports current as false.
  for (const away of [{ drop: 'before' }, { status: 503 }, { proxyPage: true }] as const) {
    phone.server.misbehave({ path: ACCESS, times: 1, ...away });
    expect(await load()).toMatchObject({ current: false, profile: { projects } });
  }

  // Losing a grant changes the access digest. After the refresh, the profile saved under the old
  // digest no longer matches the account.
  phone.server.state.users.get(userId)?.grants.pop();
  await refreshAccessSummary(userId);
  await expect(load(true)).rejects.toThrow(UNAVAILABLE);
});

test('a refusal clears the saved profile, and a lock or another server hides it', async () => {
  await load();
  await expect(loadAccessProfile(userId, 'active', 'https://other.example', true)).rejects.toThrow(UNAVAILABLE);
  // A 429 is an answer from the server, unlike the 503 above, so the error reaches the caller and
  // the saved profile is wiped.
  phone.server.misbehave({ path: ACCESS, status: 429, times: 1 });
  await expect(load()).rejects.toMatchObject({ status: 429 });
  await expect(load(true)).rejects.toThrow(UNAVAILABLE);
  // Saves a profile again, so that the last failure comes from the lock and not from an empty
  // store.
  await load();
  await lockAll();
  await expect(load(true)).rejects.toThrow(UNAVAILABLE);
});
