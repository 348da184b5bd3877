import { build, resetBuild } from '../platform/build.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { setSecureItem } from '../platform/secureStore';
import { resetSecureStore, secureItems } from '../platform/secureStore.node';
import type { JsonReply, RequestOptions } from './api';
import { recordError, resetErrorLog } from './errorLog';
import {
  flushPerformanceTelemetry,
  getPerformanceTelemetryChoice,
  installPerformanceTelemetryLifecycle,
  resetPerformanceTelemetry,
  setPerformanceTelemetryEnabled,
} from './telemetry';

const HOUR = 3_600_000;
const DAILY = 'performance_telemetry_daily';

type Payload = { batch_id: string; day: string; metrics: Record<string, number>; [field: string]: unknown };

/** Sends to a server that takes everything, or nothing. */
async function flush(accepted: boolean): Promise<Payload[]> {
  const sent: Payload[] = [];
  await flushPerformanceTelemetry('1', async (_: string, { body }: RequestOptions): Promise<JsonReply> => {
    sent.push(body as Payload);
    return { status: 200, body: { accepted } };
  });
  return sent;
}

let uninstall = () => {};
const start = async () => {
  uninstall = installPerformanceTelemetryLifecycle();
  await vi.advanceTimersByTimeAsync(300);
};
const restart = async () => {
  uninstall();
  await vi.advanceTimersByTimeAsync(300);
  resetPerformanceTelemetry();
  await start();
};
const counts = () => JSON.parse(secureItems()[DAILY] ?? '{}');

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2024-03-05T23:50:00Z') });
  resetPerformanceTelemetry();
  resetSecureStore();
});
afterEach(() => {
  uninstall();
  setLifecycle('active');
  resetPerformanceTelemetry();
  resetErrorLog();
  resetBuild();
  resetSecureStore();
  vi.useRealTimers();
});

test('nothing is counted or kept before the user said yes', async () => {
  await start();
  recordError('boom');
  await vi.advanceTimersByTimeAsync(HOUR);
  setLifecycle('background');
  await vi.advanceTimersByTimeAsync(300);
  expect([await getPerformanceTelemetryChoice(), await flush(true), secureItems()]).toEqual(['unasked', [], {}]);
});

test('a day is counted, sent once on the next, and foreground time belongs to the day on which it began', async () => {
  await setPerformanceTelemetryEnabled(true);
  await start();
  for (let index = 0; index < 3; index += 1) recordError(`error ${index}`);
  await vi.advanceTimersByTimeAsync(HOUR / 2);
  setLifecycle('background');
  await restart();
  build.modules.TamselDeviceInfo = {
    getHardwareProfile: () => ({ device_type: 'tablet', ram_bucket: '64', manufacturer: 'vivo' }),
  };

  const [refused] = await flush(false);
  expect(refused).toMatchObject({
    schema: 1,
    day: '2024-03-05',
    variant: 'collect',
    device_type: 'tablet',
    ram_bucket: 'unknown',
    core_bucket: 'unknown',
    manufacturer: 'vivo',
    metrics: { launches: 1, errors: 3, crashes: 0 },
  });
  expect(refused?.metrics.foreground_ms).toBeCloseTo(HOUR / 2, -3);
  await restart();
  expect(await flush(true)).toEqual([]);
  await vi.advanceTimersByTimeAsync(24 * HOUR);
  const next = await flush(true);
  expect(next.map(({ day }) => day)).toEqual(['2024-03-05', '2024-03-06']);
  expect(next[0]?.batch_id).toBe(refused?.batch_id);
  await vi.advanceTimersByTimeAsync(24 * HOUR);
  expect(await flush(true)).toEqual([]);
});

test('counts are capped, and days that are old or too many are dropped', async () => {
  await setPerformanceTelemetryEnabled(true);
  const day = { foreground_ms: 5, launches: 1, crashes: -1, errors: 1500 };
  const old = ['2024-02-01', '2024-03-01', '2024-03-02', '2024-03-03', '2024-03-04'];
  await setSecureItem(DAILY, JSON.stringify(Object.fromEntries(old.map((date) => [date, day]))));
  const sent = await flush(true);
  expect(sent.map((batch) => batch.day)).toEqual(['2024-03-01', '2024-03-02']);
  expect(sent[0]?.metrics).toEqual({ foreground_ms: 5, launches: 1, crashes: 0, errors: 1000 });
});

test('a no deletes what was kept, also what was about to be saved', async () => {
  await setPerformanceTelemetryEnabled(true);
  await start();
  expect(counts()['2024-03-05']).toMatchObject({ launches: 1 });
  recordError('boom');
  await setPerformanceTelemetryEnabled(false);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(secureItems()).toEqual({ performance_telemetry_enabled: 'false' });
  await restart();
  expect([await getPerformanceTelemetryChoice(), counts()]).toEqual(['off', {}]);
});
