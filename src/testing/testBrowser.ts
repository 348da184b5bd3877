// A tab of the browser front end, signed in to a practice server of its own, for tests that need no page.
import { PRACTICE } from '../../practice-server/accounts';
import { createPracticeServer, type PracticeServer } from '../../practice-server/server';
import type { Backing } from '../browser/attachments/idbBacking';
import { answerRequestsWith } from '../platform/http.node';
import { fetchClientBootstrap } from '../server/browser/intakeRequests';

/** IndexedDB as the upload buffer uses it: values are copied in and out. */
export function memoryBacking(): Backing {
  const stores = { keys: new Map<string, unknown>(), files: new Map<string, unknown>() };
  const get = async <Value>(store: keyof typeof stores, key: string) =>
    structuredClone(stores[store].get(key)) as Value;
  const allKeys = async (store: keyof typeof stores) => [...stores[store].keys()].sort();
  return {
    get,
    allKeys,
    put: async (store, key, value) => void stores[store].set(key, structuredClone(value)),
    putIfAbsent(store, key, value) {
      if (!stores[store].has(key)) stores[store].set(key, value);
      return get(store, key);
    },
    del: async (store, key) => void stores[store].delete(key),
    all: async <Value>(store: keyof typeof stores) =>
      [...stores[store].keys()].sort().map((key) => structuredClone(stores[store].get(key)) as Value),
  };
}

/** Signs in on the server's own page, which gives the cookie of the session. */
export async function browserCookie(server: PracticeServer, { email }: { email: string }): Promise<string> {
  const body = new URLSearchParams({ identifier: email, password: PRACTICE.password });
  const reply = await server.fetch(new Request('http://practice.test/vaauth/valogin', { method: 'POST', body }));
  return reply.headers.get('set-cookie')?.split(';')[0] ?? '';
}

/** Everything is given back when the test ends. */
export async function openTestBrowser(person: { email: string } = PRACTICE.interviewer, deaths = 0) {
  const server = createPracticeServer({ deaths, now: () => Date.now() });
  const kept = new Map<string, string>();
  const events = new EventTarget();
  let cookie = '';
  const browser = {
    server,
    /** The tab's session storage. */
    kept,
    offline: false,
    /** Called before a request reaches the server. */
    onRequest: undefined as ((request: Request) => unknown) | undefined,
    goOnline() {
      browser.offline = false;
      events.dispatchEvent(new Event('online'));
    },
    endSession() {
      cookie = '';
    },
    async signIn(user: { email: string } = person) {
      cookie = await browserCookie(server, user);
    },
  };
  answerRequestsWith(async (request) => {
    if (browser.offline) throw new TypeError('Failed to fetch');
    request.headers.set('cookie', cookie);
    await browser.onRequest?.(request);
    return server.fetch(request);
  });
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events));
  vi.stubGlobal('removeEventListener', events.removeEventListener.bind(events));
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  });
  onTestFinished(() => {
    answerRequestsWith(null);
    vi.unstubAllGlobals();
  });

  await browser.signIn();
  const session = await fetchClientBootstrap();
  if (!session.authenticated) throw new Error(`${person.email} cannot sign in`);
  return Object.assign(browser, { bootstrap: session.bootstrap });
}
