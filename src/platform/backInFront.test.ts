/*
 * Drives `backInFront` with fake timers and a scripted lifecycle: 400 ms in front is too short to
 * settle, ten minutes in the background must not resolve it, and a lasting return does.
 */
import { backInFront } from './backInFront';
import { setLifecycle } from './lifecycle.node';

afterEach(() => vi.useRealTimers());

test('a viewer that answers at once and opens a moment later keeps its file until the user is back', async () => {
  vi.useFakeTimers();
  const back = vi.fn();
  void backInFront().then(back);
  await vi.advanceTimersByTimeAsync(400);
  setLifecycle('background');
  await vi.advanceTimersByTimeAsync(600_000);
  setLifecycle('active');
  expect(back).not.toHaveBeenCalled();
  await vi.runAllTimersAsync();
  expect(back).toHaveBeenCalled();
});
