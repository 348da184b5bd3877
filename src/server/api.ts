/**
 * Every request to a project server goes through here: bearer requests of a signed-in phone account, requests of a phone
 * that has no token yet, and, with an empty base, the browser front end's requests to its own server with its cookie
 * session. Every reply ends as data or as an `ApiError` with the server's code.
 */

import { isRecord, type JsonObject } from '../lib/guards';
import { ApiError, asAbortError, type CsrfContext, NetworkError } from '../model/errors';
import { clientToken, noteSignedInUser, sessionEnded } from './clientSession';
import { ErrorCode } from './errorCodes';
import { assertOnline, noteRequestOk, serverFetch } from './network';
import { recordServerDate } from './phoneClock';

export type { JsonObject } from '../lib/guards';
export { ApiError, ApiError as ClientApiError, type CsrfContext } from '../model/errors';

export interface RequestOptions {
  method?: string | undefined;
  /** Any value, even an empty text, makes this a bearer request. */
  token?: string | undefined;
  csrf?: CsrfContext | undefined;
  /** Sent as JSON; wins over `json`. */
  body?: unknown;
  json?: unknown;
  rawBody?: { bytes: Uint8Array; sha256?: string | undefined } | undefined;
  timeoutMs?: number | undefined;
  signal?: AbortSignal | undefined;
  /** Redirects are returned instead of followed. */
  allowRedirect?: boolean | undefined;
  /** A successful reply may be a list. */
  allowList?: boolean | undefined;
  background?: boolean | undefined;
  /** Looks up who is signed in. Without it, an access reply that names another user than the page's is refused. */
  sessionLookup?: boolean | undefined;
  /** Raw requests only: the entity tag of the copy at hand. */
  ifNoneMatch?: string | undefined;
  /** Raw requests only. */
  acceptGzip?: boolean | undefined;
}

export interface JsonReply {
  status: number;
  /** Absent for 204; with `allowList` it may be a list. */
  body?: JsonObject | undefined;
  csrf?: CsrfContext | undefined;
}

export interface RawReply {
  status: number;
  /** Null when the copy at hand is still the current one (304). */
  body: string | null;
  headers: { etag: string | null; definitionSha256: string | null; contentEncoding: string | null };
  csrf?: CsrfContext | undefined;
}

interface Exchange {
  base: string;
  path: string;
  options: RequestOptions;
}

export const AUTH_API = '/api/v1/auth';
export const INTAKE_API = '/api/v1/intake';
export const ACCESS_PATH = '/api/v1/me/access';

const DEFAULT_TIMEOUT_MS = 30_000;
const MAX_RAW_REPLY_BYTES = 8 * 1024 * 1024;
const ENTITY_TAG = /^"[0-9a-f]{64}"$/;
const ACCESS_STALE_CODES: readonly string[] = [ErrorCode.TERMS_REQUIRED, ErrorCode.PROJECT_FORBIDDEN];

let csrfRefresh: Promise<unknown> | undefined;
let backgroundTasks = 0;
const clientRequests = new Set<AbortController>();

const succeeded = ({ status }: Response) => status >= 200 && status <= 299;
const ofBrowserSession = ({ base, options }: Exchange) => base === '' && options.token === undefined;
// The phone has no page; only a browser's window has both.
const pageLocation = () => (typeof location === 'undefined' || !location.href ? undefined : location);

/** The same path, marked as a request of training. */
export const markTraining = (path: string): string => `${path}${path.includes('?') ? '&' : '?'}training=1`;

export const trainingScopedPath = (path: string, training: boolean): string =>
  training && !/[?&]training=/.test(path) ? markTraining(path) : path;

/** Replaces whatever may identify a person, case or draft, so that paths can stand in error texts and logs. */
export function maskApiPath(path: string): string {
  const identifies = (segment: string) =>
    // Only values that were put into a path are escaped there, such as the number of a submission with its slash.
    segment.includes('%') ||
    /^\d+$/.test(segment) ||
    /^[0-9a-f]{8}-[0-9a-f-]{27}$/i.test(segment) ||
    /^(?=.*\d)[\w~.-]{8,}$/.test(segment) ||
    /^[0-9a-f]{8,}$/i.test(segment);
  return path
    .replace(/[?#].*$/s, '')
    .split('/')
    .map((segment) => (identifies(segment) ? ':id' : segment))
    .join('/');
}

/** The checked address when it leads to the page's own server; the session's secrets go nowhere else. */
export function safeActionUrl(url: unknown): string | undefined {
  // Address parsers read a backslash as a slash and drop control characters, so either can hide another host.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: this is where they are kept out.
  if (typeof url !== 'string' || url === '' || /[\\\u0000-\u001f\u007f]/.test(url)) return undefined;
  const rooted = url.startsWith('/') && !url.startsWith('//');
  const page = pageLocation();
  if (!page) return rooted ? url : undefined;
  try {
    const address = new URL(url, page.href);
    if (address.origin !== page.origin) return undefined;
    return rooted ? url : address.href;
  } catch {
    return undefined;
  }
}

/** The token with which a local station's page may speak to the station's own server. */
export function getLocalStationLaunchToken(): string | undefined {
  const token = (globalThis as { __TAMSEL_LAUNCH_TOKEN__?: unknown }).__TAMSEL_LAUNCH_TOKEN__;
  return typeof token === 'string' ? token.trim() || undefined : undefined;
}

export const isSignedOutError = (error: unknown): boolean =>
  error instanceof ApiError && (error.status === 401 || (error.status === 400 && error.code === ErrorCode.CSRF_FAILED));

/** Marks every request without a token that starts before the function has ended as made in the background. */
export async function runAsBackground<T>(fn: () => Promise<T>): Promise<T> {
  backgroundTasks += 1;
  try {
    return await fn();
  } finally {
    backgroundTasks -= 1;
  }
}

export function abortClientRequests(): void {
  const running = [...clientRequests];
  clientRequests.clear();
  for (const request of running) request.abort();
}

function addCredentialHeaders(headers: Record<string, string>, exchange: Exchange): void {
  const { token, csrf, background } = exchange.options;
  if (token !== undefined) {
    headers.Authorization = `Bearer ${token}`;
    return;
  }
  const fromBrowser = ofBrowserSession(exchange);
  const csrfToken = fromBrowser ? clientToken(csrf) : csrf?.token;
  if (csrfToken) headers['X-CSRFToken'] = csrfToken;
  const launchToken = fromBrowser ? getLocalStationLaunchToken() : undefined;
  if (launchToken) headers['X-Tamsel-Launch-Token'] = launchToken;
  if (background || backgroundTasks > 0) headers['X-Tamsel-Background'] = '1';
}

/** One exchange, from the offline check to the last byte read; time-out and abort cover all of it. */
async function send<T>(
  exchange: Exchange,
  headers: Record<string, string>,
  body: BodyInit | undefined,
  read: (reply: Response, csrf: CsrfContext | undefined, signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const { base, options } = exchange;
  const fromBrowser = ofBrowserSession(exchange);
  const handle = new AbortController();
  const abort = () => handle.abort(options.signal?.reason);
  if (options.signal?.aborted) abort();
  else options.signal?.addEventListener('abort', abort, { once: true });
  const { timeoutMs = DEFAULT_TIMEOUT_MS } = options;
  const timer = setTimeout(() => handle.abort(), timeoutMs);
  const begun = Date.now();
  if (fromBrowser) clientRequests.add(handle);
  try {
    assertOnline();
    addCredentialHeaders(headers, exchange);
    const reply = await serverFetch(base + trainingScopedPath(exchange.path, options.csrf?.training === true), {
      method: options.method ?? 'GET',
      credentials: fromBrowser ? 'include' : 'omit',
      cache: 'no-store',
      headers,
      // Redirects are refused, but Android would not tell of one that it followed. A browser tells, and where it led.
      redirect: fromBrowser && !options.allowRedirect ? 'follow' : 'manual',
      signal: handle.signal,
      ...(body !== undefined && { body }),
    });
    const token = fromBrowser ? reply.headers.get('X-CSRFToken')?.trim() : undefined;
    const csrf: CsrfContext | undefined = token ? { header: 'X-CSRFToken', token } : undefined;
    if (succeeded(reply)) {
      // An app in the background reads a reply when Android lets it, perhaps hours later: its date says nothing then.
      if (Date.now() - begun <= timeoutMs) recordServerDate(reply.headers.get('Date'));
      noteRequestOk();
    }
    return await read(reply, csrf, handle.signal);
  } finally {
    clearTimeout(timer);
    clientRequests.delete(handle);
    options.signal?.removeEventListener('abort', abort);
  }
}

function sameOriginRedirect(reply: Response): string | undefined {
  const page = pageLocation();
  if (!reply.redirected || !page) return undefined;
  try {
    const address = new URL(reply.url, page.href);
    return address.origin === page.origin ? address.href : undefined;
  } catch {
    return undefined;
  }
}

const unfollowedRedirect = (reply: Response) =>
  reply.status === 0 || reply.type === 'opaqueredirect' || (reply.status >= 300 && reply.status <= 399);

const wasRedirected = (reply: Response) => reply.redirected || (unfollowedRedirect(reply) && reply.status !== 304);

/** Tells the page around the browser front end that its session changed; the phone has no such page. */
function notifyPage(event: string): void {
  if (typeof window !== 'undefined' && typeof window.dispatchEvent === 'function' && typeof Event === 'function') {
    window.dispatchEvent(new Event(event));
  }
}

function signalAccessStale(exchange: Exchange, status: number, code?: string): void {
  if (status !== 403 || exchange.options.token !== undefined || exchange.path === ACCESS_PATH) return;
  if (code === undefined || ACCESS_STALE_CODES.includes(code)) notifyPage('tamsel-access-stale');
}

function signalSessionIdle(exchange: Exchange, code?: string): void {
  if (!ofBrowserSession(exchange)) return;
  if (code === ErrorCode.SESSION_EXPIRED) notifyPage('tamsel-session-expired');
  if (code === ErrorCode.SESSION_IDLE) notifyPage('tamsel-session-idle');
}

/** An error of this request, with its path made fit for logs. */
const withRoute = (
  { path, options }: Exchange,
  reply: Response,
  code?: string,
  csrf?: CsrfContext,
  payload?: JsonObject,
) =>
  new ApiError(
    reply.status,
    code,
    sameOriginRedirect(reply),
    csrf,
    payload,
    maskApiPath(path),
    options.method ?? 'GET',
  );

function refusal(exchange: Exchange, reply: Response, csrf: CsrfContext | undefined, payload: JsonObject): ApiError {
  const code = typeof payload.code === 'string' ? payload.code : undefined;
  const isTerms = code === ErrorCode.TERMS_REQUIRED;
  // What is asked in the background may be closed to browsers; `requestJson` then looks whether the session has ended.
  const isEnd = reply.status === 401 && (!exchange.options.background || exchange.path === ACCESS_PATH);
  if ((isEnd || isTerms) && ofBrowserSession(exchange)) sessionEnded.set(isTerms ? code : true);
  signalAccessStale(exchange, reply.status, code);
  signalSessionIdle(exchange, code);
  return withRoute(exchange, reply, code, csrf, payload);
}

async function readJsonReply(
  exchange: Exchange,
  reply: Response,
  csrf: CsrfContext | undefined,
  signal: AbortSignal,
): Promise<JsonReply> {
  const { status } = reply;
  if (status === 204) return { status };
  const isJson = reply.headers.get('Content-Type')?.includes('json') ?? false;
  let body: JsonObject = {};
  let malformed = false;
  try {
    const value: unknown = isJson ? await reply.json() : await reply.text();
    const accepted = isRecord(value) || (Array.isArray(value) && succeeded(reply) && exchange.options.allowList);
    if (accepted) body = value as JsonObject;
    else malformed = true;
  } catch (error) {
    if (signal.aborted) throw asAbortError(error);
    // The connection was lost on the way: only a text that has come whole can be wrong.
    if (isJson && !(error instanceof SyntaxError)) throw new NetworkError(error);
    malformed = true;
  }
  if (exchange.options.allowRedirect && unfollowedRedirect(reply)) return { status, body };
  if (wasRedirected(reply) || !isJson) throw withRoute(exchange, reply, ErrorCode.REDIRECTED_RESPONSE);
  if (!succeeded(reply)) throw refusal(exchange, reply, csrf, body);
  if (malformed) throw withRoute(exchange, reply, 'malformed_response');
  if (exchange.path === ACCESS_PATH && ofBrowserSession(exchange)) {
    noteSignedInUser(body, csrf, exchange.options.sessionLookup);
  }
  return { status, body, ...(csrf && { csrf }) };
}

function requestOnce(exchange: Exchange): Promise<JsonReply> {
  const { rawBody, body, json } = exchange.options;
  const headers: Record<string, string> = { Accept: 'application/json' };
  const payload = body !== undefined ? body : json;
  let content: BodyInit | undefined;
  if (rawBody) {
    headers['Content-Type'] = 'application/octet-stream';
    if (rawBody.sha256) headers['X-Content-SHA256'] = rawBody.sha256;
    content = rawBody.bytes as BodyInit;
  } else if (payload !== undefined) {
    headers['Content-Type'] = 'application/json';
    content = JSON.stringify(payload);
  }
  return send(exchange, headers, content, (reply, csrf, signal) => readJsonReply(exchange, reply, csrf, signal));
}

/** The access reply carries a new token; callers that fail together share one request. */
function refreshCsrf(background?: boolean): Promise<unknown> {
  csrfRefresh ??= requestOnce({ base: '', path: ACCESS_PATH, options: { background } }).finally(() => {
    csrfRefresh = undefined;
  });
  return csrfRefresh;
}

/** `base` is a server's origin, or '' for the browser front end's own server. */
export async function requestJson(base: string, path: string, options: RequestOptions = {}): Promise<JsonReply> {
  const exchange = { base, path, options };
  try {
    return await requestOnce(exchange);
  } catch (error) {
    const isOwn = ofBrowserSession(exchange) && path !== ACCESS_PATH && !options.signal?.aborted;
    if (!isOwn || !(error instanceof ApiError)) throw error;
    if (error.status === 400 && error.code === ErrorCode.CSRF_FAILED) {
      await refreshCsrf();
      return requestOnce(exchange);
    }
    // Pages give up a case that its user may no longer see. If somebody else has signed in, that says nothing of it.
    if (error.status === 403 || error.status === 404 || (error.status === 401 && options.background)) {
      const found = await refreshCsrf(options.background).catch((failure: unknown) => failure);
      if (found instanceof ApiError && found.status === 401) throw found;
    }
    throw error;
  }
}

/** A request of the browser front end to its own server; gives the reply's body. */
export async function requestClientJson(path: string, options: RequestOptions = {}): Promise<JsonObject | undefined> {
  const checked = safeActionUrl(path);
  if (checked === undefined) throw new ApiError(400, ErrorCode.INVALID_REQUEST);
  return (await requestJson('', checked, options)).body;
}

/** Bytes of the text in UTF-8, counted without making a copy of it. */
export function utf8ByteLength(text: string): number {
  let bytes = 0;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    const next = text.charCodeAt(index + 1);
    if (unit <= 0x7f) bytes += 1;
    else if (unit <= 0x7ff) bytes += 2;
    else if (unit >= 0xd800 && unit <= 0xdbff && next >= 0xdc00 && next <= 0xdfff) {
      bytes += 4;
      index += 1;
    } else bytes += 3;
  }
  return bytes;
}

async function readRawReply(
  exchange: Exchange,
  reply: Response,
  csrf: CsrfContext | undefined,
  signal: AbortSignal,
): Promise<RawReply> {
  const { status } = reply;
  const failure = (code: string) => withRoute(exchange, reply, code);
  const headers = {
    etag: reply.headers.get('ETag'),
    definitionSha256: reply.headers.get('X-Definition-SHA256'),
    contentEncoding: reply.headers.get('Content-Encoding'),
  };
  if (wasRedirected(reply) || (exchange.options.allowRedirect && unfollowedRedirect(reply))) {
    throw failure(ErrorCode.REDIRECTED_RESPONSE);
  }
  const contentType = reply.headers.get('Content-Type')?.toLowerCase();
  const isJson = contentType?.includes('json') ?? false;
  if (!isJson) signalAccessStale(exchange, status);
  if (status !== 304 && Number(reply.headers.get('Content-Length')) > MAX_RAW_REPLY_BYTES) {
    throw failure('response_too_large');
  }
  if (contentType && !isJson) throw failure(ErrorCode.REDIRECTED_RESPONSE);
  if (status === 304) return { status, body: null, headers, ...(csrf && { csrf }) };
  if (!contentType) throw failure(ErrorCode.REDIRECTED_RESPONSE);
  let text: string;
  try {
    text = await reply.text();
  } catch (error) {
    throw signal.aborted ? asAbortError(error) : new NetworkError(error);
  }
  if (utf8ByteLength(text) > MAX_RAW_REPLY_BYTES) throw failure('response_too_large');
  if (succeeded(reply)) return { status, body: text, headers, ...(csrf && { csrf }) };
  let payload: unknown;
  try {
    payload = JSON.parse(text);
  } catch {
    // An error reply needs no readable body.
  }
  throw refusal(exchange, reply, csrf, isRecord(payload) ? payload : {});
}

/** A request whose successful reply is wanted as the text that was sent, for instance to compare its digest. */
export async function requestRaw(base: string, path: string, options: RequestOptions = {}): Promise<RawReply> {
  const { ifNoneMatch, acceptGzip } = options;
  if (ifNoneMatch !== undefined && !ENTITY_TAG.test(ifNoneMatch)) {
    const code = ErrorCode.INVALID_REQUEST;
    throw new ApiError(400, code, undefined, undefined, undefined, maskApiPath(path), options.method ?? 'GET');
  }
  const exchange = { base, path, options };
  const headers: Record<string, string> = { Accept: 'application/json' };
  if (ifNoneMatch !== undefined) headers['If-None-Match'] = ifNoneMatch;
  if (acceptGzip) headers['Accept-Encoding'] = 'gzip';
  return send(exchange, headers, undefined, (reply, csrf, signal) => readRawReply(exchange, reply, csrf, signal));
}

const devicesPath = (userId: string) => `/api/v1/users/${encodeURIComponent(userId)}/devices`;

export const listUserDevices = (userId: string, csrf?: CsrfContext) => requestClientJson(devicesPath(userId), { csrf });

export const decommissionUserDevice = (userId: string, deviceId: string, csrf?: CsrfContext) =>
  requestClientJson(`${devicesPath(userId)}/${encodeURIComponent(deviceId)}`, { method: 'DELETE', csrf });
