// The phone may be switched off between any two changes of what it keeps about its accounts. Whatever is left then, the
// user gets on with it: the account works, or asks for a sign-in that succeeds.
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { secureStoreFault } from '../platform/secureStore.node';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  hasInterviewerStore,
  lockAll,
  resetMissingStore,
} from '../store/db/interviewerDb';
import { connectTestPhone } from '../testing/testPhone';
import { forgetDevice, loadAccounts, loadDevice, wipeInterviewer } from './accounts';
import { authedRequest } from './authedRequest';
import { passwordEnrolAndSignIn } from './enrolment';
import { signIn, unlockInterviewer } from './signIn';
import { signOut } from './signOut';

const { interviewer, password } = PRACTICE;
const USER = interviewer.userId;
const PIN = '246810';
const ACCESS = '/api/v1/me/access';

let phone: ReturnType<typeof connectTestPhone>;
afterEach(async () => {
  secureStoreFault.beforeChange = undefined;
  await lockAll();
  await deleteInterviewerDb(USER);
  phone.disconnect();
});

const enrol = () => passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
const sessions = () => [...phone.server.state.sessions.values()];

/** Lets this many changes happen; false when the work needed no more. */
async function killedAfter(changes: number, work: () => Promise<unknown>): Promise<boolean> {
  let left = changes;
  let killed = false;
  secureStoreFault.beforeChange = () => {
    killed ||= left === 0;
    if (killed) throw new Error('switched off');
    left -= 1;
  };
  await work().catch(() => {});
  await lockAll();
  secureStoreFault.beforeChange = undefined;
  return killed;
}

async function getsOn(): Promise<void> {
  const works = await request().catch(() => undefined);
  if (!works) {
    // The list of accounts offers the sign-in, unless nobody is left in it.
    const account = (await loadAccounts()).find(({ user_id }) => user_id === USER);
    expect(account?.needs_sign_in ?? account === undefined).toBe(true);
    await ((await loadDevice()) ? signIn(interviewer.email, password) : enrol());
    await request();
  }
  if (await hasInterviewerStore(USER)) {
    const unlocked = await unlockInterviewer(USER, PIN);
    if (unlocked.ok) return;
    expect(unlocked).toMatchObject({ storeMissing: true });
    await resetMissingStore(USER);
  }
  await createInterviewerDb(USER, PIN);
}

const expire = () => {
  for (const session of sessions()) session.access_expires_at = '2020-01-01T00:00:00.000Z';
};
const end = () => {
  for (const session of sessions()) session.ended = true;
};
const request = () => authedRequest(USER, ACCESS);
const forgetEverything = async () => {
  await wipeInterviewer(USER);
  await forgetDevice();
};

test.each<[string, work: () => Promise<unknown>, before?: () => unknown]>([
  ['the first sign-in', enrol, forgetEverything],
  ['another sign-in', () => signIn(interviewer.email, password)],
  ['signing out', () => signOut(USER)],
  ['the end of the session', request, end],
  ['new tokens', request, expire],
  ['the removal of the account', () => wipeInterviewer(USER)],
])('after %s was cut short anywhere, the user gets on', async (_, work, before) => {
  for (let changes = 0, killed = true; killed; changes += 1) {
    phone = connectTestPhone();
    await enrol();
    await createInterviewerDb(USER, PIN);
    await before?.();
    killed = await killedAfter(changes, work);
    await getsOn();
    await lockAll();
    await deleteInterviewerDb(USER);
  }
});
