/*
 * Checks how `run` shares, separates and forgets promises by key; key 'a' is free again by the
 * time its rejection reaches the caller.
 */
import { singleFlight } from './singleFlight';

test('callers of one key share a run, and a failed run is not remembered', async () => {
  const flight = singleFlight<string>();
  const failing = flight.run(() => Promise.reject(new Error('offline')), 'a');
  expect(flight.run(async () => 'second', 'a')).toBe(failing);
  const other = flight.run(async () => 'other', 'b');
  await expect(failing).rejects.toThrow('offline');
  expect(await other).toBe('other');
  expect(await flight.run(async () => 'again', 'a')).toBe('again');
});
