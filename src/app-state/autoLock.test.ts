import { BACKGROUND_LOCK_MS, createAutoLock, IDLE_LOCK_MS, LOCK_WARNING_MS } from './autoLock';

function autoLock() {
  vi.useFakeTimers();
  const events: string[] = [];
  const lock = createAutoLock(
    () => events.push('lock'),
    Date.now,
    (shown) => events.push(shown ? 'warning' : 'warning gone'),
  );
  return { lock, events };
}

afterEach(() => vi.useRealTimers());

test('warns half a minute before it locks; a touch starts the time anew', () => {
  const { lock, events } = autoLock();
  vi.advanceTimersByTime(IDLE_LOCK_MS - LOCK_WARNING_MS);
  expect(events).toEqual(['warning']);
  lock.activity();
  vi.advanceTimersByTime(IDLE_LOCK_MS - 1);
  expect(events).toEqual(['warning', 'warning gone', 'warning']);
  vi.advanceTimersByTime(1);
  expect(events.slice(3)).toEqual(['warning gone', 'lock']);
});

test.each([
  [BACKGROUND_LOCK_MS, []],
  [BACKGROUND_LOCK_MS + 1, ['lock']],
])('a stay away of %i ms counts from its first change of state', (away, expected) => {
  const { lock, events } = autoLock();
  lock.appStateChanged('inactive');
  vi.advanceTimersByTime(1);
  lock.appStateChanged('background');
  vi.advanceTimersByTime(away - 1);
  lock.appStateChanged('active');
  expect(events).toEqual(expected);
});

test.each([
  ['before the app was left', 0, 1],
  ['to the minute in which it was left', BACKGROUND_LOCK_MS + 1, BACKGROUND_LOCK_MS],
])('a clock that was set back meanwhile %s does not keep the phone open', (_, away, setBack) => {
  const { lock, events } = autoLock();
  lock.appStateChanged('background');
  vi.advanceTimersByTime(away);
  vi.setSystemTime(Date.now() - setBack);
  lock.appStateChanged('active');
  expect(events).toEqual(['lock']);
});
