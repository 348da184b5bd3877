/*
 * Checks the request helpers of `./api` against a stubbed `fetch`: renewing a CSRF token, tying
 * requests to one user, window events, URL checks and aborting. Most tests install their replies
 * with `serve` and read the log it returns to see what was sent and how often. Within a test, a
 * later `serve` takes over and the earlier log stops growing.
 */
import { abortClientRequests, requestClientJson, requestJson, safeActionUrl } from './api';
import { openClientSession, sessionEnded } from './clientSession';

type Answer = (path: string, headers: Headers) => [status: number, body: unknown, csrf?: string];

/** Answers the page's own requests and notes them as "METHOD path token". */
function serve(answer: Answer): string[] {
  const seen: string[] = [];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    const headers = new Headers(init.headers);
    // A request without the token header is noted with "null" in its place.
    seen.push(`${init.method} ${path} ${headers.get('X-CSRFToken')}`);
    expect(init.credentials).toBe('include');
    const [status, body, csrf] = answer(path, headers);
    return new Response(JSON.stringify(body), {
      status,
      headers: { 'Content-Type': 'application/json', ...(csrf && { 'X-CSRFToken': csrf }) },
    });
  });
  return seen;
}

afterEach(() => {
  vi.unstubAllGlobals();
});

const ACCESS = '/api/v1/me/access';
const signedIn = (user_id: string) => ({ user: { user_id } });

test('a stale CSRF token is renewed once, for all requests that failed with it', async () => {
  const seen = serve((path, headers) => {
    if (path === ACCESS) return [200, signedIn('1'), 'renewed'];
    return headers.get('X-CSRFToken') === 'renewed' ? [200, { path }] : [400, { code: 'csrf_failed' }];
  });
  const csrf = { header: 'X-CSRFToken', token: 'old' } as const;
  const post = (path: string) => requestClientJson(path, { method: 'POST', csrf, json: {} });
  expect(await Promise.all([post('/a'), post('/b')])).toEqual([{ path: '/a' }, { path: '/b' }]);
  // Two posts fail with the old token, one request to the access path fetches the new one, and
  // both posts go out again: 2 + 1 + 2 = 5.
  expect(seen).toHaveLength(5);
  expect(seen.filter((request) => request.includes('/me/access'))).toHaveLength(1);

  // Here the renewed token is refused too, and the failure then reaches the caller: post, access,
  // post again makes three.
  const refused = serve((path) => (path === ACCESS ? [200, signedIn('1'), 'x'] : [400, { code: 'csrf_failed' }]));
  await expect(post('/a')).rejects.toMatchObject({ code: 'csrf_failed' });
  expect(refused).toHaveLength(3);
  // A `csrf_failed` from the access path itself starts no renewal, which would only ask the same
  // path again.
  const access = serve(() => [400, { code: 'csrf_failed' }]);
  await expect(requestJson('', ACCESS)).rejects.toMatchObject({ code: 'csrf_failed' });
  expect(access).toHaveLength(1);
});

test("nothing typed by one user goes out under another one's sign-in", async () => {
  const asha = { header: 'X-CSRFToken', token: 'asha' } as const;
  const ravi = { header: 'X-CSRFToken', token: 'ravi' } as const;
  // The sign-in that the server sees; reassigning it switches users while `post` still carries the
  // `asha` token.
  let cookie = ravi.token as string;
  const seen = serve((path, headers) => {
    if (path === ACCESS) return [200, signedIn(cookie), cookie];
    if (path === '/case') return [cookie === asha.token ? 200 : 403, {}];
    // Some servers send a token with every reply.
    return headers.get('X-CSRFToken') === cookie ? [200, {}, cookie] : [400, { code: 'csrf_failed' }, cookie];
  });
  const post = () => requestClientJson('/deaths', { method: 'POST', csrf: asha, json: {} });
  const ended = { status: 401, code: 'unauthorized' };
  openClientSession('asha', asha);
  // The server refuses the token and the access path names another user. The post must end as 401
  // instead of being repeated with the `ravi` token.
  await expect(post()).rejects.toMatchObject(ended);
  await expect(post()).rejects.toMatchObject(ended);
  expect(seen.filter((request) => request.endsWith('/deaths ravi'))).toEqual([]);
  expect(sessionEnded.get()).toBe(true);
  await expect(requestClientJson('/case')).rejects.toMatchObject(ended);

  cookie = asha.token;
  expect(await post()).toEqual({});
  await requestJson('', ACCESS);
  expect(sessionEnded.get()).toBe(false);

  // The other user takes the page over, and something of the first one's is still on its way out.
  openClientSession('ravi', ravi);
  cookie = ravi.token;
  await expect(post()).rejects.toMatchObject(ended);
});

test('the page around the app learns of a session that ended and of access that changed', async () => {
  const heard: string[] = [];
  const names = ['tamsel-access-stale', 'tamsel-session-expired', 'tamsel-session-idle'];
  const listen = ({ type }: Event) => heard.push(type);
  for (const name of names) window.addEventListener(name, listen);
  const fail = async (status: number, code?: string) => {
    serve(() => [status, { code }]);
    await requestClientJson('/x').catch(() => {});
  };
  // Four failures give three events, because only one of the two 403 replies counts as changed
  // access. Without a code the body is sent as `{}`.
  await fail(403);
  await fail(403, 'forbidden');
  await fail(401, 'session_expired');
  await fail(401, 'session_idle');
  expect(heard).toEqual(['tamsel-access-stale', 'tamsel-session-expired', 'tamsel-session-idle']);
  for (const name of names) window.removeEventListener(name, listen);
});

test("secrets of the session only go to the page's own server", async () => {
  const page = window.location.origin;
  expect(safeActionUrl(`${page}/x?a=1`)).toBe(`${page}/x?a=1`);
  expect(safeActionUrl('/x')).toBe('/x');
  // URL parsing reads a backslash as a slash and drops tabs, so the second and third strings also
  // lead to another host. The last one does not parse at all.
  for (const url of [
    '//evil.example/x',
    '/\\evil.example/x',
    '/\t/evil.example/x',
    'https://evil.example',
    'http://[',
  ]) {
    expect(safeActionUrl(url)).toBeUndefined();
  }
  await expect(requestClientJson('//evil.example/x')).rejects.toMatchObject({ status: 400, code: 'invalid_request' });
});

test('requests of the page end when the session is left', async () => {
  // This stub settles only through the abort event, which an already aborted signal does not fire
  // again, so `fetch` has to be called before the abort.
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  );
  const left = requestClientJson('/slow');
  abortClientRequests();
  await expect(left).rejects.toMatchObject({ name: 'AbortError' });
});
