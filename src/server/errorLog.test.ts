import { t } from '../language/i18n';
import { ApiError, NetworkError, OfflineError } from '../model/errors';
import {
  buildErrorExport,
  describeError,
  type ErrorLogEntry,
  flushErrors,
  pendingErrors,
  recordError,
  recordToastError,
  resetErrorLog,
  setErrorRoute,
  setErrorWriter,
  setPerformanceErrorCounter,
} from './errorLog';
import { noteRequestOk, resetNetwork } from './network';

const logged = () => pendingErrors().map(({ route, what }) => `${route}:${what}`);

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
  setErrorWriter(undefined);
  resetErrorLog();
  resetNetwork();
});

test.each([
  [
    new ApiError(409, 'draft_stale', undefined, undefined, undefined, '/api/v1/x/:id', 'POST'),
    'HTTP 409 draft_stale POST /api/v1/x/:id',
  ],
  [new ApiError(500), 'HTTP 500'],
  [new OfflineError(), 'offline'],
  [new NetworkError(), 'network'],
  ['a text', 'unknown'],
  [new Error("no column 'drafts.id' for 'Asha Devi'"), "Error no column 'drafts.id' for '…'"],
  [
    new Error('cannot open file:///data/user/0/x.jpg or /data/user/x (123456)\n now'),
    'Error cannot open file:… or file:… (#) now',
  ],
  [new Error('x'.repeat(300)), `Error ${'x'.repeat(160)}`],
])('a failure is described without what it is about (%#)', (error, text) => {
  expect(describeError(error)).toBe(text);
});

test('repeats on a screen are logged once a minute, also after the clock was set back', () => {
  const counted = vi.fn();
  setPerformanceErrorCounter(counted);
  recordError('a');
  recordError('a');
  setErrorRoute('/form');
  recordError('a');
  expect(logged()).toEqual([':a', '/form:a']);
  vi.setSystemTime(Date.now() - 3_600_000);
  recordError('a');
  vi.advanceTimersByTime(60_000);
  recordError('a');
  expect(logged()).toHaveLength(4);
  expect(counted).toHaveBeenCalledTimes(4);
});

test('being offline is no error, and a lost network is one until a request succeeds', () => {
  recordError('offline');
  recordError('network');
  vi.advanceTimersByTime(61_000);
  recordError('network');
  expect(logged()).toEqual([':network']);
  noteRequestOk();
  recordError('network');
  expect(logged()).toHaveLength(2);
});

test('a toast is logged when it is a text of the app and no error was just recorded', () => {
  const text = t('errGeneric');
  recordError('offline');
  recordToastError(text);
  vi.advanceTimersByTime(2000);
  recordToastError('Asha Devi could not be saved');
  recordToastError(text);
  expect(logged()).toEqual([`:toast: ${text}`]);
});

test('exactly what the writer stored leaves the queue, even when it overflows meanwhile', async () => {
  recordError('first');
  recordError('second');
  let stored: (done: boolean) => void = () => {};
  const written: ErrorLogEntry[] = [];
  setErrorWriter((entries) => {
    written.push(...entries);
    return new Promise((resolve) => {
      stored = resolve;
    });
  });
  const flush = flushErrors();
  for (let index = 0; index < 49; index += 1) recordError(`later ${index}`);
  expect(pendingErrors()).toHaveLength(50);
  stored(true);
  await flush;
  expect(written.map(({ what }) => what)).toEqual(['first', 'second']);
  expect(pendingErrors()).toHaveLength(49);

  setErrorWriter(async () => false);
  await flushErrors();
  setErrorWriter(() => Promise.reject(new Error('closed')));
  await flushErrors();
  expect(pendingErrors()).toHaveLength(49);
});

test('the export names the phone and leaves out what does not fit', () => {
  setErrorRoute('');
  recordError('boom');
  const [entry] = pendingErrors() as [ErrorLogEntry];
  const now = new Date('2024-03-05T23:30:00.000Z');
  const full = buildErrorExport([entry, entry], now);
  expect(full).toMatchObject({ name: 'tamsel-errors-2024-03-05.txt', shown: 2 });
  expect(full.text).toContain('Device: Test Phone, Android 14\n');
  expect(full.text).toContain(`${entry.at} | v${entry.appVersion} | - | boom | Test Phone, Android 14\n`);
  const short = buildErrorExport([entry, entry], now, full.text.length - 1);
  expect(short.shown).toBe(1);
  expect(short.text).toMatch(/\n… 1 older entries left out to fit the share sheet\.\n$/);
});
