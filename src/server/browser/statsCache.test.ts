import { clearStatsCache, followStats, peekStats, prefetchStats, readStats, setStatsScope } from './statsCache';

/** An entry whose requests the test settles. */
function slow(key: string) {
  const requests: PromiseWithResolvers<string>[] = [];
  const fetch = () => {
    const request = Promise.withResolvers<string>();
    requests.push(request);
    return request.promise;
  };
  return { key, fetch, requests };
}
const store = (key: string, value = 'old') => readStats({ key, fetch: async () => value }).next;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  clearStatsCache();
});

test('a value is fresh for a minute; then readers get it at once and share one request for the new one', async () => {
  await store('a');
  const entry = slow('a');
  vi.advanceTimersByTime(59_999);
  expect(readStats(entry)).toEqual({ cached: 'old' });
  vi.advanceTimersByTime(1);
  const seen: string[] = [];
  const followers = [1, 2].map(() => followStats(entry, (value) => seen.push(value), expect.unreachable as never));
  expect([seen, entry.requests.length]).toEqual([['old', 'old'], 1]);
  entry.requests[0]?.resolve('new');
  await Promise.all(followers);
  expect(seen).toEqual(['old', 'old', 'new', 'new']);
});

test('a failure is reported only where there was no value to show', async () => {
  await store('stale');
  vi.advanceTimersByTime(60_000);
  const failed: string[] = [];
  const fetch = () => {
    throw new Error('at once');
  };
  for (const key of ['stale', 'missing']) await followStats({ key, fetch }, vi.fn(), () => failed.push(key));
  expect([failed, peekStats({ key: 'stale', fetch })]).toEqual([['missing'], 'old']);
});

test("the next user gets nothing of the last one's, not even a reply that was still on its way", async () => {
  setStatsScope('one');
  await store('a');
  const late = slow('b');
  const { next } = readStats(late);
  setStatsScope('one');
  expect(peekStats(slow('a'))).toBe('old');

  setStatsScope('two');
  const own = readStats(late).next;
  late.requests[0]?.resolve('of one');
  await next;
  expect([peekStats(slow('a')), peekStats(late)]).toEqual([undefined, undefined]);
  expect(readStats(late).next).toBe(own);
});

test('the 101st value pushes out the one stored first, however recently it was read', async () => {
  for (let at = 0; at < 100; at += 1) await store(String(at));
  readStats(slow('0'));
  await store('100');
  expect([peekStats(slow('0')), peekStats(slow('1'))]).toEqual([undefined, 'old']);
});

test("a prefetch waits for the user's requests, goes one by one past a failure, and can be stopped", async () => {
  const [wanted, ...entries] = [slow('wanted'), slow('a'), slow('b'), slow('c')];
  const sent = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return entries.map(({ requests }) => requests.length);
  };
  readStats(wanted);
  const stop = prefetchStats(entries);
  expect(await sent(1000)).toEqual([0, 0, 0]);
  wanted.requests[0]?.resolve('');
  expect(await sent(249)).toEqual([0, 0, 0]);
  expect(await sent(1)).toEqual([1, 0, 0]);
  entries[0].requests[0]?.reject(new Error());
  expect(await sent(0)).toEqual([1, 1, 0]);
  stop();
  entries[1].requests[0]?.resolve('kept');
  expect([await sent(1000), peekStats(entries[1])]).toEqual([[1, 1, 0], 'kept']);
});
