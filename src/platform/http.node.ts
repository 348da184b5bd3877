import { practiceRequest } from './practiceHosts';

type Answer = (request: Request) => Promise<Response>;

const ORIGIN = 'http://practice.test';

let answer: Answer | null = null;

/** Sends the practice server's requests of the test to `next`; null refuses them as a phone without network does. */
export function answerRequestsWith(next: Answer | null): void {
  answer = next;
}

export async function httpFetch(url: string, init: RequestInit = {}): Promise<Response> {
  init.signal?.throwIfAborted();
  // A path alone is the browser front end asking its own server.
  const request = url.startsWith('/') ? { url: ORIGIN + url, init } : practiceRequest(url, init, ORIGIN);
  if (!answer || !request) throw new TypeError('Network request failed');
  const aborted = new Promise<never>((_, reject) => {
    init.signal?.addEventListener('abort', () => reject(init.signal?.reason), { once: true });
  });
  return Promise.race([answer(new Request(request.url, request.init)), aborted]);
}
