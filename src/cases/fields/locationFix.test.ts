/*
 * Tests the search for a position with a scripted receiver and fake timers, so that time limits
 * and ages pass without waiting. `read` takes one capture through its attempts without a warm-up,
 * while the second test feeds a warm-up through `report` and moves the clock around its age limit.
 */
import type { Locator, Position } from '../../platform/location';
import { createWarmUp, fixOf, readPosition } from './locationFix';

const at = (accuracy?: number): Position => ({ coords: { latitude: 18.5, longitude: 73.9, accuracy } });
/**
 * Never settles, so only the time limit can end an attempt that gets it.
 */
const never = new Promise<Position>(() => {});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A receiver that gives one answer after the other; "late" never comes, "fails" fails. */
function receiver(answers: (Position | 'late' | 'fails')[], last: Position | null = null) {
  let report: (position: Position) => void = () => {};
  const locator: Locator = {
    permission: async () => 'granted',
    requestPermission: async () => 'granted',
    async currentPosition() {
      // Each attempt takes the next answer; once the list is empty, further attempts fail.
      const answer = answers.shift();
      if (answer === 'late') return never;
      if (!answer || answer === 'fails') throw new Error('no position');
      return answer;
    },
    lastKnownPosition: async () => last,
    async watch(_request, onPosition) {
      report = onPosition;
      // Removing does not silence this receiver, so the report after `stop()` below reaches the
      // warm-up's own check.
      return { remove() {} };
    },
  };
  // Wrapped, because `watch` replaces `report` only later.
  return { locator, report: (position: Position) => report(position) };
}

async function read(answers: (Position | 'late' | 'fails')[], last?: Position) {
  const reading = readPosition(receiver(answers, last).locator, () => undefined);
  // The sum of the three limits, 10, 8 and 15 seconds, so even three silent attempts are over.
  await vi.advanceTimersByTimeAsync(33_000);
  return reading;
}

test('asks three times, then takes the last place known, and tells silence from refusal', async () => {
  expect(await read(['fails', 'late', at(20)])).toEqual({ position: at(20), timedOut: false });
  expect(await read(['late', 'late', 'late'])).toEqual({ timedOut: true });
  // One refusal among two silences is enough for `timedOut` to be false.
  expect(await read(['late', 'fails', 'late'])).toEqual({ timedOut: false });
  expect(await read(['late', 'late', 'late'], at(300))).toEqual({ position: at(300), timedOut: false });
});

test('a position that came a moment ago is used at once, unless it is old or vague', async () => {
  const { locator, report } = receiver([]);
  const warmUp = createWarmUp(locator);
  await warmUp.start();
  // Kept as the best so far, but 150 m is beyond the 100 m that may be used.
  report(at(150));
  expect(warmUp.usable()).toBeUndefined();
  report(at(50));
  // Less accurate than the 50 m that is still fresh, so it is dropped.
  report(at(60));
  expect(warmUp.usable()).toEqual(at(50));
  report(at(45));
  vi.advanceTimersByTime(60_000);
  // Exactly 60 seconds still counts as fresh. The receiver has no answers, so this position can
  // only come from the warm-up.
  expect((await readPosition(locator, warmUp.usable)).position).toEqual(at(45));
  vi.advanceTimersByTime(1);
  expect(warmUp.usable()).toBeUndefined();
  // Replaces the better 45 m, because that one is now too old.
  report(at(60));
  expect(warmUp.usable()).toEqual(at(60));
  warmUp.stop();
  report(at(5));
  expect(warmUp.usable()).toBeUndefined();
});

test('an accuracy that says nothing is unknown, and a place needs both coordinates', () => {
  expect([fixOf(at())?.accuracy_m, fixOf(at(-1))?.accuracy_m, fixOf(at(12.5))?.accuracy_m]).toEqual([null, null, 12.5]);
  expect(fixOf({ coords: { latitude: Number.NaN, longitude: 1 } })).toBeUndefined();
});
