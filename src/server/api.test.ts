import { ApiError, NetworkError, OfflineError } from '../model/errors';
import { answerRequestsWith } from '../platform/http.node';
import { setNetworkState } from '../platform/network.node';
import { resetSecureStore } from '../platform/secureStore.node';
import { maskApiPath, requestJson, requestRaw, runAsBackground, safeActionUrl, utf8ByteLength } from './api';
import { isOffline, networkSpell, onReconnect, resetNetwork, startNetworkWatch } from './network';
import { clockOffsetSeconds, resetPhoneClock } from './phoneClock';

const SERVER = 'https://practice.tamsel.example';
const ETAG = `"${'a1'.repeat(32)}"`;

let requests: Request[] = [];

/** Answers every request the same way and keeps what was sent. */
const answer = (body: BodyInit | null, init: ResponseInit = {}, type: string | null = 'application/json') => {
  requests = [];
  answerRequestsWith(async (request) => {
    requests.push(request);
    const reply = new Response(body, init);
    if (type) reply.headers.set('Content-Type', type);
    else reply.headers.delete('Content-Type');
    return reply;
  });
};

const failureOf = (run: Promise<unknown>) =>
  run.then(
    () => undefined,
    (error: unknown) => error,
  );

afterEach(() => {
  answerRequestsWith(null);
  setNetworkState({ isConnected: true });
  resetNetwork();
  resetPhoneClock();
  resetSecureStore();
});

test('a bearer request carries its token and nothing of a browser session', async () => {
  answer('{"ok":true}');
  const csrf = { header: 'X-CSRFToken', token: 'c', training: true } as const;
  const body = { answer: 1 };
  const reply = await runAsBackground(() =>
    requestJson(SERVER, '/api/v1/x?a=1', { method: 'POST', token: '', csrf, body, json: 'unused' }),
  );
  expect(reply).toEqual({ status: 200, body: { ok: true } });
  const [sent] = requests;
  expect(sent?.url).toContain('/api/v1/x?a=1&training=1');
  expect(sent?.headers.get('Authorization')?.trim()).toBe('Bearer');
  expect([sent?.headers.get('X-CSRFToken'), sent?.headers.get('X-Tamsel-Background')]).toEqual([null, null]);
  expect(await sent?.json()).toEqual(body);
});

test('raw bytes are uploaded with their digest; background work without a token is marked', async () => {
  answer(null, { status: 204 }, null);
  const rawBody = { bytes: new Uint8Array([1, 2, 3]), sha256: 'ab' };
  expect(await runAsBackground(() => requestJson(SERVER, '/u', { method: 'PUT', rawBody }))).toEqual({ status: 204 });
  const headers = requests[0]?.headers;
  expect(headers?.get('Content-Type')).toBe('application/octet-stream');
  expect([headers?.get('X-Content-SHA256'), headers?.get('X-Tamsel-Background')]).toEqual(['ab', '1']);
});

const HTML = 'text/html';
const JSON_TYPE = 'application/json; charset=utf-8';

test.each([
  ['a list where a record is due', '[]', 200, JSON_TYPE, 'malformed_response'],
  ['null', 'null', 200, JSON_TYPE, 'malformed_response'],
  ['broken JSON', '{"a":', 200, JSON_TYPE, 'malformed_response'],
  ['a page of a proxy', '<html>', 502, HTML, 'redirected_response'],
  ['a page with success', '<html>', 200, HTML, 'redirected_response'],
  ['a redirect that was not followed', '{}', 307, JSON_TYPE, 'redirected_response'],
  ['a refusal', '{"code":"device_revoked"}', 403, JSON_TYPE, 'device_revoked'],
  ['a code that is no text', '{"code":7}', 400, JSON_TYPE, undefined],
  ['an error without a readable body', 'oops', 500, JSON_TYPE, undefined],
])('%s ends as an error with the right code', async (_, body, status, type, code) => {
  answer(body, { status }, type);
  const error = await failureOf(requestJson(SERVER, '/api/v1/me/devices/4711', { method: 'DELETE', token: 't' }));
  expect(error).toBeInstanceOf(ApiError);
  expect(error).toMatchObject({ status, code, path: '/api/v1/me/devices/:id', method: 'DELETE' });
});

test('a list is accepted where the caller allows one', async () => {
  answer('[1]');
  expect(await requestJson(SERVER, '/x', { allowList: true })).toMatchObject({ body: [1] });
});

describe('raw replies', () => {
  test('keep their text and digests; a copy that is current costs no body', async () => {
    const headers = { ETag: ETAG, 'X-Definition-SHA256': 'd' };
    answer('{ "a": 1 }', { headers });
    const known = { etag: ETAG, definitionSha256: 'd', contentEncoding: null };
    expect(await requestRaw(SERVER, '/d', { acceptGzip: true })).toEqual({
      status: 200,
      body: '{ "a": 1 }',
      headers: known,
    });
    answer(null, { status: 304, headers: { ...headers, 'Content-Length': '99999999' } }, null);
    expect(await requestRaw(SERVER, '/d', { ifNoneMatch: ETAG })).toEqual({ status: 304, body: null, headers: known });
    expect(requests[0]?.headers.get('If-None-Match')).toBe(ETAG);
  });

  test('a malformed entity tag is refused before anything is sent', async () => {
    answer('{}');
    for (const ifNoneMatch of [ETAG.toUpperCase(), ETAG.slice(1, -1), `"${'a'.repeat(63)}"`]) {
      expect(await failureOf(requestRaw(SERVER, '/d', { ifNoneMatch }))).toMatchObject({
        status: 400,
        code: 'invalid_request',
      });
    }
    expect(requests).toHaveLength(0);
  });

  test('stop at 8 MiB, by the declared length and by the text itself', async () => {
    answer('a'.repeat(8388609));
    expect(await failureOf(requestRaw(SERVER, '/d'))).toMatchObject({ code: 'response_too_large' });
    answer('{}', { headers: { 'Content-Length': '8388609' } });
    expect(await failureOf(requestRaw(SERVER, '/d'))).toMatchObject({ code: 'response_too_large' });
    expect(['é', '€', '😀', '\ud83d', '\ud83dx'].map(utf8ByteLength)).toEqual([2, 3, 4, 3, 4]);
  });
});

test('time-out and abort end the request with the abort itself, also while the body is read', async () => {
  vi.useFakeTimers();
  answerRequestsWith(() => new Promise(() => {}));
  const late = failureOf(requestJson(SERVER, '/x'));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await late).toMatchObject({ name: 'AbortError' });
  vi.useRealTimers();

  const caller = new AbortController();
  const stalled = new ReadableStream({
    pull: (stream) => {
      caller.abort(new Error('left the screen'));
      stream.error(new Error('body stopped'));
    },
  });
  answer(stalled);
  expect(await failureOf(requestJson(SERVER, '/x', { signal: caller.signal }))).not.toBeInstanceOf(ApiError);
  expect(await failureOf(requestJson(SERVER, '/x', { signal: caller.signal }))).toMatchObject({
    message: 'left the screen',
  });
});

test('network failures are type errors, and nothing is sent while the phone is offline', async () => {
  answerRequestsWith(async () => {
    throw new Error('socket closed');
  });
  expect(await failureOf(requestJson(SERVER, '/x'))).toBeInstanceOf(NetworkError);

  const reconnected = vi.fn();
  onReconnect(reconnected);
  const stop = startNetworkWatch();
  answer('{}', { headers: { Date: new Date(Date.now() - 600_000).toUTCString() } });
  setNetworkState({ isConnected: true, isInternetReachable: false });
  expect(await failureOf(requestJson(SERVER, '/x'))).toBeInstanceOf(OfflineError);
  expect(requests).toHaveLength(0);
  setNetworkState({ isConnected: true });
  expect(reconnected).toHaveBeenCalledTimes(1);

  const spell = networkSpell();
  await requestJson(SERVER, '/x');
  expect(networkSpell()).toBe(spell + 1);
  expect(clockOffsetSeconds()).toBeGreaterThanOrEqual(600);
  stop();
});

test('a reply that breaks off is a network failure', async () => {
  for (const request of [requestJson, requestRaw]) {
    answer(new ReadableStream({ pull: (stream) => stream.error(new Error('unexpected end of stream')) }));
    expect(await failureOf(request(SERVER, '/x'))).toBeInstanceOf(NetworkError);
  }
});

test('a phone that is online again notices it by itself, and trusts no network that was just lost', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(startNetworkWatch());
  await vi.advanceTimersByTimeAsync(2_500);
  setNetworkState({ isConnected: false });
  setNetworkState({ isConnected: true }, false);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(isOffline()).toBe(true);
  setNetworkState({ isConnected: false }, false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(isOffline()).toBe(true);
  setNetworkState({ isConnected: true }, false);
  await vi.advanceTimersByTimeAsync(3_000);
  expect(isOffline()).toBe(false);
});

test('paths lose what identifies a person, case or draft', () => {
  const draft = '0b0e7a9c-3f0e-4c1a-9a52-0b8e6a1d2c3f';
  expect(maskApiPath(`/api/v1/intake/drafts/${draft}/attachments/deadbeef?name=Asha#x`)).toBe(
    '/api/v1/intake/drafts/:id/attachments/:id',
  );
  expect(maskApiPath('/api/v1/users/17/submissions/VA-2024.77')).toBe('/api/v1/users/:id/submissions/:id');
  expect(maskApiPath('/api/v1/intake/submissions/RIVER%2F000042/revisions')).toBe(
    '/api/v1/intake/submissions/:id/revisions',
  );
});

test('without a page only plain paths are safe addresses', () => {
  expect(safeActionUrl('/api/v1/x')).toBe('/api/v1/x');
  for (const url of ['//evil.example', '/\\evil.example', '/\t/evil.example', 'https://a.example/x', '', null]) {
    expect(safeActionUrl(url)).toBeUndefined();
  }
});
