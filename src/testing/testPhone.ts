// A phone fresh from the box, with the practice server at the other end, for tests of whole roads.
import { createPracticeServer } from '../../practice-server/server';
import { answerRequestsWith } from '../platform/http.node';
import { resetSecureStore } from '../platform/secureStore.node';

/** `serverNow`: the server's clock, where it is to differ from the phone's. */
export function connectTestPhone(serverNow: () => number = Date.now) {
  const server = createPracticeServer({ deaths: 0, now: serverNow });
  /** What the phone has sent, as "METHOD /path?query". */
  const sent: string[] = [];
  resetSecureStore();
  answerRequestsWith((request) => {
    const { pathname, search } = new URL(request.url);
    sent.push(`${request.method} ${pathname}${search}`);
    return server.fetch(request);
  });
  return {
    server,
    sent,
    /** How often the phone asked for a path that ends like this. */
    asked: (end: string) => sent.filter((request) => request.endsWith(end)).length,
    /** Does the work while requests whose address contains `part` get no answer in time. */
    stall: async <Result>(part: string, work: () => Promise<Result>): Promise<Result> => {
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
      answerRequestsWith((request) => {
        if (!request.url.includes(part)) return server.fetch(request);
        vi.advanceTimersByTime(30_000);
        return new Promise(() => {});
      });
      return work().finally(() => vi.useRealTimers());
    },
    disconnect() {
      answerRequestsWith(null);
      resetSecureStore();
    },
  };
}
