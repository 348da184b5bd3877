import type { SmartvaRunState } from '../../coding/contracts/smartva';
import { ApiError } from '../../model/errors';
import { createSmartvaFollower, SMARTVA_POLL_MS } from './smartvaFollower';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** The server gives these answers in turn, each after 100 ms. */
function follow(answers: (SmartvaRunState | Error)[], known: SmartvaRunState = 'not_requested') {
  const log: string[] = [];
  const answer = async (request: string) => {
    log.push(request);
    const status = answers.shift() ?? 'running';
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (status instanceof Error) throw status;
    return { va_sid: 's', status, can_run: true };
  };
  const api = {
    getSmartvaStatus: () => answer('read'),
    runSmartva: (_: string, again?: boolean) => answer(`run ${again}`),
  };
  const follower = createSmartvaFollower(api, 's', () => log.push('reload'));
  return { ...follower, log, stop: follower.start({ status: known, canRun: true }, true) };
}

test.each<[string, (SmartvaRunState | Error)[], string]>([
  [
    'is asked for, and polled until it ends',
    ['not_requested', 'queued', 'running', 'done'],
    'read, run false, read, read, reload',
  ],
  ['ends at once', ['not_requested', 'done'], 'read, run false, reload'],
  [
    'was done by someone else',
    ['not_requested', new ApiError(409, 'already_done'), 'done'],
    'read, run false, read, reload',
  ],
  ['is asked for only once', ['not_requested', 'queued', 'not_requested'], 'read, run false, read'],
  ['is not polled after a failed read', ['queued', new ApiError(500)], 'read, read'],
])('a run that %s', async (_, answers, requests) => {
  const { log } = follow(answers);
  await vi.advanceTimersByTimeAsync(10 * SMARTVA_POLL_MS);
  expect(log.join(', ')).toBe(requests);
});

test('a result that the workspace has already is left alone until it is regenerated', async () => {
  const { log, run } = follow(['done', 'done'], 'done');
  await vi.advanceTimersByTimeAsync(SMARTVA_POLL_MS);
  run();
  await vi.advanceTimersByTimeAsync(SMARTVA_POLL_MS);
  expect(log).toEqual(['read', 'run true', 'reload']);
});

test('no second run starts while the automatic one is out, and its late answer changes nothing', async () => {
  const { log, run, stop } = follow(['not_requested', 'done']);
  await vi.advanceTimersByTimeAsync(150);
  run();
  stop();
  await vi.advanceTimersByTimeAsync(SMARTVA_POLL_MS);
  expect(log).toEqual(['read', 'run false']);
});
