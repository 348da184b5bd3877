import { PRACTICE } from '../../../practice-server/accounts';
import { notify } from '../../../practice-server/practice';
import { createPracticeServer } from '../../../practice-server/server';
import { setBrowserDraftOwner } from '../../coding/browserDraft';
import { browserErrorText } from '../../kit/browserErrorText';
import { t } from '../../language/i18n';
import { ApiError, OfflineError } from '../../model/errors';
import { answerRequestsWith } from '../../platform/http.node';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { forgetClientSession, sessionEnded } from '../../server/clientSession';
import { trainingBootstrap } from './browserSession';
import { loginRecoveryUrl } from './loginRecovery';
import { createSessionStore } from './sessionStore';

afterEach(() => {
  answerRequestsWith(null);
  setBrowserDraftOwner(undefined);
  forgetClientSession();
});

function openTab(waitingFiles = 0) {
  const server = createPracticeServer({ deaths: 0 });
  const events: string[] = [];
  let cookie = '';
  answerRequestsWith((request) => {
    request.headers.set('Cookie', cookie);
    return server.fetch(request);
  });
  const store = createSessionStore(
    { waitingFiles: async () => waitingFiles, wipe: async () => void events.push('wipe') },
    (url) => events.push(url),
  );
  async function signIn({ email }: { email: string }) {
    const body = new URLSearchParams({ identifier: email, password: PRACTICE.password });
    const reply = await server.fetch(new Request('http://practice.test/vaauth/valogin', { method: 'POST', body }));
    cookie = reply.headers.get('Set-Cookie')?.split(';')[0] ?? '';
    await store.operations.reload();
    await store.pollNotifications();
    return store.get();
  }
  return { server, store, events, signIn, ...store.operations };
}

test('the session object outlasts a new token and a failed request, but not new rights or another user', async () => {
  const { server, store, signIn, reload, markServedDefinition, hasServedDefinition } = openTab();
  const first = await signIn(PRACTICE.interviewer);
  await markServedDefinition('RIVER');
  expect((await signIn(PRACTICE.interviewer)).bootstrap).toBe(first.bootstrap);

  server.misbehave({ path: '/api/v1/me/access', status: 503 });
  await reload();
  expect(store.get().bootstrap).toBe(first.bootstrap);

  server.state.users.get(PRACTICE.interviewer.userId)?.grants.pop();
  await reload();
  expect(store.get().bootstrap).not.toBe(first.bootstrap);
  expect([store.get().sessionGeneration, hasServedDefinition('RIVER')]).toEqual([0, true]);

  const other = await signIn(PRACTICE.coder);
  expect([other.bootstrap?.user.name, other.sessionGeneration]).toEqual([PRACTICE.coder.name, 1]);
  expect(hasServedDefinition('RIVER')).toBe(false);
});

test('only notifications that arrive after the start count, and an ended session stays for the page to find', async () => {
  const { server, store, signIn } = openTab();
  const practice = { state: server.state, now: Date.now, stamp: () => '', log: () => {} };
  const caseChanged = () => notify(practice, null, 'case_changed', { project_id: 'RIVER' });
  caseChanged();
  const { bootstrap } = await signIn(PRACTICE.interviewer);
  await store.pollNotifications();
  expect(store.get().notificationGeneration).toBe(0);

  caseChanged();
  await store.pollNotifications();
  server.state.sessions.clear();
  await store.pollNotifications();
  expect(store.get()).toMatchObject({ notificationGeneration: 1, bootstrap });
});

test('notifications that only phones may read do not look like the end of the session', async () => {
  const { server, store, signIn } = openTab();
  await signIn(PRACTICE.interviewer);
  server.misbehave({ path: '/api/v1/me/notifications', status: 401, code: 'unauthorized' });
  await store.pollNotifications();
  expect(sessionEnded.get()).toBe(false);

  server.state.sessions.clear();
  await store.pollNotifications();
  expect(sessionEnded.get()).toBe(true);
});

test.each([
  [false, ['save']],
  [true, ['save', 'wipe', '/vaauth/valogout']],
])('signing out saves first and asks about files that still wait (confirmed: %s)', async (confirmed, expected) => {
  const { store, events, signIn, logout, onBeforeLock } = openTab(2);
  await signIn(PRACTICE.interviewer);
  onBeforeLock(async () => {
    events.push('save');
    throw new OfflineError();
  });
  store.subscribe(() => store.get().filesAtSignOut === 2 && store.answerSignOut(confirmed));
  expect(await logout()).toBe(confirmed);
  expect(events).toEqual(expected);
  expect(store.get().bootstrap === undefined).toBe(confirmed);
});

test('nobody is signed out, and nothing is deleted, while the server is away', async () => {
  const { server, store, events, signIn, logout } = openTab();
  const { bootstrap } = await signIn(PRACTICE.interviewer);
  server.misbehave({ path: '/api/v1/me/access', status: 503 });
  await expect(logout()).rejects.toMatchObject({ status: 503 });
  expect([events, store.get().bootstrap]).toEqual([[], bootstrap]);
  server.misbehave({ path: '/api/v1/me/access', status: 403, code: 'maintenance' });
  expect(await logout()).toBe(true);
});

test('a training session knows no real project and marks its requests', async () => {
  const { signIn } = openTab();
  const scopedFor = async (person: { email: string }) =>
    trainingBootstrap((await signIn(person)).bootstrap as ClientBootstrap);
  expect(await scopedFor(PRACTICE.interviewer)).toBeUndefined();
  expect(await scopedFor(PRACTICE.trainingPending)).toMatchObject({
    access: { projects: [{ project_id: PRACTICE.projects.training.projectId }] },
    capabilities: { coding: true },
    csrf: { training: true },
  });
});

test.each([
  ['/vaauth/valogin?next=%2Fapp%2F', '/app/case?deathId=7', '/vaauth/valogin?next=%2Fapp%2Fcase%3FdeathId%3D7'],
  ['/vaauth/valogin', '/application', '/vaauth/valogin?next=%2Fapp%2F'],
  ['https://ours.example/vaauth/valogin', '/app', 'https://ours.example/vaauth/valogin?next=%2Fapp'],
  ['//theirs.example/vaauth/valogin', '/app/', '/'],
  ['/\\theirs.example/vaauth/valogin', '/app/', '/'],
  ['/vaauth/valogin/', '/app/', '/'],
  ['javascript:alert(1)', '/app/', '/'],
])('the sign-in address %s on the page %s leads to %s', (login, page, expected) => {
  expect(loginRecoveryUrl(login, undefined, `https://ours.example${page}`)).toBe(expected);
});

test.each([
  [new ApiError(403, 'terms_required'), 'loginRequiredAction', 1],
  [new ApiError(400, 'csrf_failed'), 'csrfRefreshed', 1],
  [new ApiError(502), 'serverUnavailable', 2],
  [new OfflineError(), 'errNetwork', 1],
  [new DOMException('', 'AbortError'), 'serverError', 2],
])('%s is worded as %s', (error, key, lineCount) => {
  const lines = browserErrorText(error).split('\n');
  expect([lines[0], lines.length]).toEqual([t(key), lineCount]);
});
