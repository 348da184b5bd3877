import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import type { AccessSummary } from '../model/access';
import { ApiError, SessionRevokedError, SignInRequiredError } from '../model/errors';
import { answerRequestsWith } from '../platform/http.node';
import { secureItems } from '../platform/secureStore.node';
import { resetPhoneClock } from '../server/phoneClock';
import { createInterviewerDb, deleteInterviewerDb, lockAll, unlockedDb } from '../store/db/interviewerDb';
import { connectTestPhone } from '../testing/testPhone';
import { acceptDeviceTerms, refreshAccessSummary, refreshAccessSummaryForAction } from './accessRefresh';
import { rememberTrainingProject } from './accountAccess';
import { loadAccounts, loadTokens, subscribeAccessChanges, subscribeAccountChanges } from './accounts';
import { authedRequest, getAuthenticatedAttachmentSource, withAuthRetry } from './authedRequest';
import { passwordEnrolAndSignIn } from './enrolment';
import { signIn, unlockInterviewer } from './signIn';
import { signOut } from './signOut';

const { interviewer, password } = PRACTICE;
const USER = interviewer.userId;
const ACCESS = '/api/v1/me/access';
const REFRESH = '/auth/sessions/refresh';
const PIN = '246810';

let phone: ReturnType<typeof connectTestPhone>;
const cleanups: (() => void)[] = [];

beforeEach(async () => {
  phone = connectTestPhone();
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  phone.sent.length = 0;
});
afterEach(async () => {
  for (const cleanup of cleanups.splice(0)) cleanup();
  await lockAll();
  await deleteInterviewerDb(USER);
  phone.disconnect();
});

const user = () =>
  phone.server.state.users.get(USER) as { revoked: boolean; terms_required: boolean; access_blocked: boolean };
/** Lets the access tokens run out; the refresh tokens stay good. */
const expireTokens = () => {
  for (const session of phone.server.state.sessions.values()) session.access_expires_at = '2020-01-01T00:00:00.000Z';
};
const endSessions = () => {
  for (const session of phone.server.state.sessions.values()) session.ended = true;
};
const account = async () => (await loadAccounts()).find(({ user_id }) => user_id === USER);
const addUnsentWork = () =>
  unlockedDb(USER)?.runAsync(
    "INSERT INTO case_actions (client_id, project_id, kind, body, created_at) VALUES ('a', 'RIVER', 'attempt', '{}', '')",
  );

test('a burst of requests with an old token costs one refresh', async () => {
  expireTokens();
  const bodyFactory = vi.fn(() => ({ accept_terms: true }));
  const terms = authedRequest(USER, '/api/v1/me/terms', { method: 'POST', bodyFactory });
  const replies = await Promise.all([authedRequest(USER, ACCESS), terms]);
  expect(replies.map(({ status }) => status)).toEqual([200, 200]);
  expect([phone.asked(REFRESH), phone.sent.length, bodyFactory.mock.calls.length]).toEqual([1, 5, 2]);

  // A request that began with the old token finds the new one.
  const [old, current] = [{ access_token: 'old' }, await loadTokens(USER)];
  const send = vi.fn(async (token: string) => {
    if (token === 'old') throw new ApiError(401);
    return token;
  });
  expect(await withAuthRetry(USER, PROJECT_SERVER, old as never, true, send)).toBe(current?.access_token);
  expect(phone.asked(REFRESH)).toBe(1);
});

test('new tokens that are slow to arrive do not cost the session', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  cleanups.push(() => vi.useRealTimers());
  expireTokens();
  answerRequestsWith(async (request) => {
    const reply = await phone.server.fetch(request);
    if (request.url.endsWith(REFRESH)) vi.advanceTimersByTime(60_000);
    return reply;
  });
  expect((await authedRequest(USER, ACCESS)).status).toBe(200);
});

test('after the answer with the new tokens was lost, the user signs in again', async () => {
  expireTokens();
  phone.server.misbehave({ path: `/api/v1${REFRESH}`, drop: 'after' });
  await expect(authedRequest(USER, ACCESS)).rejects.toThrow(TypeError);
  await expect(authedRequest(USER, ACCESS)).rejects.toBeInstanceOf(SignInRequiredError);
  expect((await account())?.needs_sign_in).toBe(true);
});

test('a session that the server no longer knows asks for a new sign-in, and no third request is sent', async () => {
  endSessions();
  await expect(authedRequest(USER, ACCESS)).rejects.toBeInstanceOf(SignInRequiredError);
  expect(phone.sent).toEqual([`GET ${ACCESS}`, `POST /api/v1${REFRESH}`]);
  expect(await account()).toMatchObject({ needs_sign_in: true, name: interviewer.name });
  expect(await loadTokens(USER)).toBeUndefined();
  await expect(authedRequest(USER, ACCESS)).rejects.toBeInstanceOf(SignInRequiredError);
  expect(phone.sent).toHaveLength(2);

  await signIn(interviewer.email, password);
  expect(await account()).not.toHaveProperty('needs_sign_in');
});

test('a phone that was struck off asks for a new sign-in, which can enrol it again', async () => {
  expireTokens();
  phone.server.misbehave({ path: `/api/v1${REFRESH}`, status: 403, code: 'device_revoked' });
  await expect(authedRequest(USER, ACCESS)).rejects.toMatchObject({ code: 'device_revoked' });
  expect((await account())?.needs_sign_in).toBe(true);
});

test('a revoked user leaves the phone when nothing is unsent', async () => {
  await createInterviewerDb(USER, PIN);
  user().revoked = true;
  await expect(authedRequest(USER, ACCESS)).rejects.toMatchObject({ keptUnsent: false });
  expect(Object.keys(secureItems()).filter((key) => key.includes(USER))).toEqual([]);
  expect([await loadAccounts(), unlockedDb(USER)]).toEqual([[], undefined]);
});

test('unsent work of a revoked user stays until it is known to be sent', async () => {
  await createInterviewerDb(USER, PIN);
  await addUnsentWork();
  user().revoked = true;
  expireTokens();
  const revoked = await authedRequest(USER, ACCESS).catch((error) => error);
  expect(revoked).toBeInstanceOf(SessionRevokedError);
  expect([revoked.keptUnsent, (await account())?.access_removed]).toEqual([true, true]);

  expect(await unlockInterviewer(USER, PIN)).toEqual({ ok: true });
  await unlockedDb(USER)?.runAsync('DELETE FROM case_actions');
  expect(await unlockInterviewer(USER, PIN)).toEqual({ ok: false, failures: 0, wipe: true, revoked: true });
  expect(await loadAccounts()).toEqual([]);
});

describe('the late refusal of a session that is no longer the one on the phone', () => {
  /** Holds the next request to the path, and answers it with a refusal once `meanwhile` is done. */
  async function refusedLate(path: string, code: string, meanwhile: () => Promise<unknown>) {
    let arrived = () => {};
    const waiting = new Promise<void>((resolve) => {
      arrived = resolve;
    });
    let refuse = () => {};
    answerRequestsWith((request) => {
      if (!request.url.endsWith(path)) return phone.server.fetch(request);
      answerRequestsWith(phone.server.fetch);
      arrived();
      return new Promise((resolve) => {
        refuse = () => resolve(Response.json({ code }, { status: 401 }));
      });
    });
    const outcome = authedRequest(USER, ACCESS).catch((error) => error);
    await waiting;
    await meanwhile();
    refuse();
    return outcome;
  }
  const signInAgain = () => signIn(interviewer.email, password);

  test('ends no new session, and the request goes on with that', async () => {
    await createInterviewerDb(USER, PIN);
    expect(await refusedLate(ACCESS, 'session_revoked', signInAgain)).toMatchObject({ status: 200 });
    expireTokens();
    expect(await refusedLate(REFRESH, 'unauthorized', signInAgain)).toBeInstanceOf(SignInRequiredError);
    expect((await authedRequest(USER, ACCESS)).status).toBe(200);
  });

  test('takes nothing from the phone after signing out', async () => {
    await createInterviewerDb(USER, PIN);
    const refused = await refusedLate(ACCESS, 'session_revoked', () => signOut(USER));
    expect(refused).toBeInstanceOf(SignInRequiredError);
    expect(await account()).toMatchObject({ signed_out: true });
    expect(await account()).not.toHaveProperty('access_removed');
  });
});

test('terms and maintenance are noted in the account until the server lifts them', async () => {
  user().terms_required = true;
  expect(await refreshAccessSummary(USER)).toBeUndefined();
  expect((await account())?.terms_required).toBe(true);
  await acceptDeviceTerms(USER);
  expect(await account()).not.toHaveProperty('terms_required');

  user().access_blocked = true;
  await expect(authedRequest(USER, '/api/v1/me/devices')).rejects.toMatchObject({ code: 'maintenance' });
  await expect(refreshAccessSummary(USER)).rejects.toMatchObject({ status: 403 });
  expect((await account())?.access_blocked).toBe('maintenance');
  user().access_blocked = false;
  await refreshAccessSummary(USER);
  expect(await account()).not.toHaveProperty('access_blocked');
});

test('an access refresh is shared, and only a change is written', async () => {
  const heard: (string | AccessSummary)[] = [];
  cleanups.push(
    subscribeAccountChanges(() => heard.push('account')),
    subscribeAccessChanges((id) => heard.push(id)),
  );
  const [one, other] = await Promise.all([refreshAccessSummary(USER), refreshAccessSummary(USER)]);
  expect(one).toBe(other);
  await refreshAccessSummary(USER);
  expect([phone.asked(ACCESS), heard]).toEqual([2, [USER, USER]]);

  phone.server.misbehave({ path: ACCESS, drop: 'before' });
  expect(await refreshAccessSummary(USER)).toBeUndefined();
  phone.server.misbehave({ path: ACCESS, drop: 'before' });
  await expect(refreshAccessSummaryForAction(USER)).rejects.toThrow(TypeError);
  await expect(refreshAccessSummaryForAction('nobody')).rejects.toMatchObject({ status: 401, code: 'unauthorized' });
  expect(heard).toHaveLength(2);
});

test('an unreadable access summary leaves nothing allowed', async () => {
  answerRequestsWith(async () => Response.json({ roles: 'all' }));
  await expect(refreshAccessSummary(USER)).rejects.toMatchObject({ code: 'malformed_response' });
  expect(await account()).toMatchObject({
    collection_access: false,
    registration_access: false,
    offline_coding_access: [],
  });
});

test('listeners of a new session may use it, even when it is refused at once', async () => {
  const answers: unknown[] = [];
  cleanups.push(
    subscribeAccessChanges(async (id) => {
      endSessions();
      answers.push(await authedRequest(id, ACCESS).catch((error) => error));
    }),
  );
  // Sign-in publishes the access; the listener's request ends in a needed sign-in, which is written like a session.
  await signIn(interviewer.email, password);
  expect(answers).toEqual([expect.any(SignInRequiredError)]);
  expect((await account())?.needs_sign_in).toBe(true);
});

test('a refresh that is refused does not wait for itself', async () => {
  expireTokens();
  phone.server.misbehave({ path: `/api/v1${REFRESH}`, status: 403, code: 'maintenance' });
  await expect(authedRequest(USER, ACCESS)).rejects.toMatchObject({ status: 403 });
  expect((await account())?.access_blocked).toBe('maintenance');
  expect(await loadTokens(USER)).toBeDefined();
});

test('requests about the training project are marked as training', async () => {
  rememberTrainingProject(USER, 'T');
  for (const projectId of ['T', 'RIVER', undefined]) await authedRequest(USER, ACCESS, { projectId });
  expect(phone.sent).toEqual([`GET ${ACCESS}?training=1`, `GET ${ACCESS}`, `GET ${ACCESS}`]);
});

test('a viewer gets a token that still lasts', async () => {
  const path = `/api/v1/attachments/${'0a'.repeat(16)}.jpg`;
  const source = async () => getAuthenticatedAttachmentSource(USER, path, true);
  const tokens = await loadTokens(USER);
  expect(await source()).toEqual({
    uri: `${PROJECT_SERVER}${path}?training=1`,
    headers: { Authorization: `Bearer ${tokens?.access_token}` },
  });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(tokens?.access_expires_at ?? '') - 59_000 });
  cleanups.push(() => vi.useRealTimers(), resetPhoneClock);
  expect((await source()).headers.Authorization).not.toContain(tokens?.access_token);
  expect(phone.asked(REFRESH)).toBe(1);
  // A phone whose clock is hours ahead judges by the server's time as soon as it knows that.
  vi.setSystemTime(Date.now() + 5 * 3_600_000);
  expect((await source()).uri).toContain(path);
  await expect(getAuthenticatedAttachmentSource(USER, '/api/v1/me/access')).rejects.toThrow('invalid_attachment_path');
  endSessions();
  await authedRequest(USER, ACCESS).catch(() => {});
  await expect(source()).rejects.toBeInstanceOf(SignInRequiredError);
});
