import { PRACTICE } from './accounts';
import type { PracticeServer } from './server';

// A phone without an app: tests use it to talk to the practice server directly.

export const PHONE = { device_name: 'Test phone', platform: 'android', app_version: '0.3.31' };
const ORIGIN = 'http://practice.test';

export interface Reply {
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: tests read what they expect in a reply
  body: any;
  headers: Headers;
}

export async function send(
  server: PracticeServer,
  method: string,
  path: string,
  body?: unknown,
  headers: Record<string, string> = {},
): Promise<Reply> {
  const raw = body instanceof Uint8Array;
  const response = await server.fetch(
    new Request(ORIGIN + path, {
      method,
      headers: {
        Accept: 'application/json',
        ...(body !== undefined && { 'Content-Type': raw ? 'application/octet-stream' : 'application/json' }),
        ...headers,
      },
      ...(body !== undefined && { body: raw ? (body as BodyInit) : JSON.stringify(body) }),
    }),
  );
  const text = await response.text();
  const json = response.headers.get('content-type')?.includes('json') && text;
  return { status: response.status, body: json ? JSON.parse(text) : text, headers: response.headers };
}

export type Phone = Awaited<ReturnType<typeof signIn>>;

export async function signIn(server: PracticeServer, person: { email: string } | { username: string }, more = {}) {
  const identifier = 'email' in person ? person.email : person.username;
  const host: Record<string, string> = 'email' in person ? {} : { 'X-Practice-Host': 'demo.tamsel.example' };
  const sent = { identifier, password: PRACTICE.password, ...PHONE, ...more };
  const { status, body: session } = await send(server, 'POST', '/api/v1/auth/password-enroll', sent, host);
  if (status !== 200) throw new Error(`${identifier} cannot sign in: ${status} ${session.code}`);
  const request = (method: string) => (path: string, body?: unknown, headers?: Record<string, string>) =>
    send(server, method, `/api/v1${path}`, body, {
      Authorization: `Bearer ${session.access_token}`,
      ...host,
      ...headers,
    });
  return {
    session,
    get: request('GET'),
    post: request('POST'),
    put: request('PUT'),
    patch: request('PATCH'),
    delete: request('DELETE'),
  };
}
