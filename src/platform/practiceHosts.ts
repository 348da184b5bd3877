// The phone accepts only https servers. The preview and the tests reach the practice server under these two names: it
// plays both and learns from a header which one is meant.
import type { Download } from './types';

const PRACTICE_HOSTS = ['practice.tamsel.example', 'demo.tamsel.example'];
const PRACTICE_HEADER = 'X-Practice-Host';

/** The same request as the practice server at `origin` takes it; null when the address is another server's. */
export function practiceRequest(
  url: string,
  init: RequestInit,
  origin: string,
): { url: string; init: RequestInit } | null {
  const address = /^https:\/\/([^/?#]+)(.*)$/s.exec(url);
  const [, host = '', rest = ''] = address ?? [];
  if (!PRACTICE_HOSTS.includes(host)) return null;
  const headers = new Headers(init.headers);
  headers.set(PRACTICE_HEADER, host);
  return { url: `${origin}${rest}`, init: { ...init, headers } };
}

/** A debug build finds the practice server on the developer's machine, after `adb reverse tcp:8080 tcp:8080`. */
export const phoneRequest = (url: string, init: RequestInit): { url: string; init: RequestInit } =>
  (__DEV__ && practiceRequest(url, init, 'http://localhost:8080')) || { url, init };

/** The same for the native libraries that fetch by themselves. */
export function phoneDownload({ uri, headers }: Download): Download {
  const { url, init } = phoneRequest(uri, { headers });
  return { uri: url, headers: Object.fromEntries(new Headers(init.headers).entries()) };
}
