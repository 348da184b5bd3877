import { createNotificationPollGate, drainNotificationPages, parseNotificationPage } from './notificationPages';

const item = (id: number, change: object = {}) => ({
  id,
  kind: 'case_changed',
  project_id: 'P1',
  created_at: '2024-02-29T10:00:00.123+05:30',
  death_id: null,
  draft_id: '0B0e7a9c-3f0e-4c1a-9a52-0b8e6a1d2c3f',
  va_sid: null,
  ...change,
});
const page = (from: number, count: number, change: object = {}) => ({
  notifications: Array.from({ length: count }, (_, index) => item(from + index, change)),
  next_cursor: count ? from + count - 1 : from,
});

/** A feed that ends after `last`. */
const feed = (last: number) => vi.fn(async (cursor: number) => page(cursor + 1, Math.min(100, last - cursor)));

test('full pages are followed by the next, at most ten in a row', async () => {
  const two = feed(108);
  expect(await drainNotificationPages({ after: 5, request: two })).toEqual({
    nextCursor: 108,
    needsSync: true,
    hasMore: false,
    accessChanged: false,
  });
  expect(two).toHaveBeenCalledTimes(2);
  const many = feed(5000);
  expect(await drainNotificationPages({ after: 0, request: many })).toMatchObject({ nextCursor: 1000, hasMore: true });
  expect(many).toHaveBeenCalledTimes(10);
  const quiet = async () => ({ notifications: [], next_cursor: 7 });
  expect(await drainNotificationPages({ after: 5, request: quiet })).toMatchObject({ nextCursor: 7, needsSync: false });
});

test('a page that does not arrive owes a sync; a refused user is an error', async () => {
  const then = (second: () => Promise<unknown>) => (cursor: number) =>
    cursor === 0 ? Promise.resolve(page(1, 100, { kind: 'access_changed' })) : second();
  const broken = { nextCursor: 100, needsSync: true, hasMore: true, accessChanged: true };
  const lost = then(() => Promise.reject(new TypeError('network')));
  expect(await drainNotificationPages({ after: 0, request: lost })).toEqual(broken);
  expect(await drainNotificationPages({ after: 0, request: then(async () => page(100, 1)) })).toEqual(broken);

  const refused = then(() => Promise.reject({ response: { status: 403 } }));
  await expect(drainNotificationPages({ after: 0, request: refused })).rejects.toMatchObject({ response: {} });
  const isAuthorizationError = (error: unknown) => error instanceof TypeError;
  await expect(drainNotificationPages({ after: 0, request: lost, isAuthorizationError })).rejects.toThrow(TypeError);
  for (const options of [{ after: 0, maxPages: 0 }, { after: 0, maxPages: 11 }, { after: -1 }]) {
    await expect(drainNotificationPages({ request: lost, ...options })).rejects.toThrow('Invalid notification poll');
  }
});

test.each([
  ['out of order', { notifications: [item(3), item(2)], next_cursor: 2 }],
  ['already seen', page(1, 1)],
  ['101 items', page(2, 101)],
  ['a cursor that is not the last id', { notifications: [item(2)], next_cursor: 3 }],
  ['30 February', page(2, 1, { created_at: '2024-02-30T10:00:00Z' })],
  ['29 February of a common year', page(2, 1, { created_at: '2023-02-29T10:00:00Z' })],
  ['an impossible offset', page(2, 1, { created_at: '2024-02-01T10:00:00+24:00' })],
  ['a blank kind', page(2, 1, { kind: ' ' })],
  ['no draft id', page(2, 1, { draft_id: 'draft' })],
])('a page is refused as a whole: %s', (_, body) => {
  expect(() => parseNotificationPage(body, 1)).toThrow('Invalid notification poll response.');
});

test('polls run one at a time and not too often, and a clock set back does not stop them', async () => {
  let time = 1_000_000;
  const gate = createNotificationPollGate({ now: () => time, minIntervalMs: 1 });
  const task = vi.fn(async () => 'done');
  expect(await Promise.all([gate.run(task), gate.run(task)])).toEqual(['done', 'done']);
  time += 29_999;
  expect(await gate.run(task)).toBeUndefined();
  time += 1;
  await expect(gate.run(() => Promise.reject(new Error('failed')))).rejects.toThrow('failed');
  expect(await gate.run(task)).toBeUndefined();
  time -= 3_600_000;
  expect(await gate.run(task)).toBe('done');
  expect(task).toHaveBeenCalledTimes(2);
});
