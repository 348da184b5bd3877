import { answerRequestsWith } from '../platform/http.node';
import { resetSecureStore, secureItems, setSecureItem } from '../platform/secureStore.node';
import { requestJson } from './api';
import {
  clockLevel,
  clockOffsetField,
  correctedNow,
  getPhoneClock,
  loadPhoneClock,
  recheckPhoneClock,
  recordServerDate,
  resetPhoneClock,
  smoothOffset,
} from './phoneClock';

const SERVER_TIME = 'Tue, 05 Mar 2024 10:00:00 GMT';
const at = (seconds: number) => Date.parse(SERVER_TIME) + seconds * 1000;

afterEach(() => {
  vi.useRealTimers();
  answerRequestsWith(null);
  resetPhoneClock();
  resetSecureStore();
});

test('levels: five minutes warn, more than four hours block, either way', () => {
  expect([undefined, 299, 300, -300, 14400, 14401, -14401].map(clockLevel)).toEqual([
    'ok',
    'ok',
    'warn',
    'warn',
    'warn',
    'block',
    'block',
  ]);
});

test('small differences are averaged, halves upwards, and a jump is taken over', () => {
  expect([smoothOffset(undefined, 100), smoothOffset(100, 110), smoothOffset(105, 200)]).toEqual([100, 105, 200]);
  expect([smoothOffset(0, -1), smoothOffset(-1, -2)]).toEqual([0, -1]);
  recordServerDate(SERVER_TIME, at(-0.5));
  expect(getPhoneClock()?.offsetSeconds).toBe(0);
  recordServerDate('yesterday', at(7000));
  expect(getPhoneClock()?.offsetSeconds).toBe(0);
});

test('a reply that was read hours after its request says nothing about the clock', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: at(0) });
  answerRequestsWith(async () => {
    vi.setSystemTime(at(6 * 3600));
    return Response.json({}, { headers: { Date: SERVER_TIME } });
  });
  await requestJson('https://practice.tamsel.example', '/api/v1/me/access', { token: 'a' });
  expect(getPhoneClock()).toBeUndefined();
});

test('the difference survives a restart, unless it was measured since or is damaged', async () => {
  recordServerDate(SERVER_TIME, at(3600));
  const stored = secureItems().phone_clock ?? '';
  resetPhoneClock();
  expect(clockOffsetField()).toEqual({});
  await loadPhoneClock();
  expect(clockOffsetField()).toEqual({ clockOffsetSeconds: 3600 });
  expect(Date.now() - correctedNow().getTime()).toBeGreaterThanOrEqual(3_599_000);

  resetPhoneClock();
  const loading = loadPhoneClock();
  recordServerDate(SERVER_TIME, at(5));
  await loading;
  expect(getPhoneClock()?.offsetSeconds).toBe(5);

  resetPhoneClock();
  await setSecureItem('phone_clock', stored.replace('3600', '36.5'));
  await loadPhoneClock();
  expect(getPhoneClock()).toBeUndefined();
});

test('a recheck measures against any answer that has a date', async () => {
  expect(await recheckPhoneClock('https://practice.tamsel.example')).toBe(false);
  answerRequestsWith(async () => new Response('no such page', { status: 404, headers: { Date: SERVER_TIME } }));
  expect(await recheckPhoneClock('https://practice.tamsel.example')).toBe(true);
  expect(getPhoneClock()?.offsetSeconds).toBeGreaterThan(1_000_000);
});
