/*
 * Checks that a device-limit refusal gives its well-formed phones in their order, and otherwise
 * undefined.
 */
import { ApiError } from '../../model/errors';
import { deviceLimitPhones } from './deviceLimit';

/**
 * The status is 409 throughout, so only the code tells a device limit from a 'conflict'.
 */
const refusal = (devices: unknown, code = 'device_limit') =>
  new ApiError(409, code, undefined, undefined, { code, devices });

test('only phones that can be named to the server are offered', () => {
  const blue = { device_id: 'a', label: 'Blue phone', last_seen_at: '2026-01-02T03:04:05Z', unsent_count: 0 };
  const bare = { device_id: 'b', label: null };
  const broken = [
    null,
    { label: 'no id' },
    { device_id: '' },
    { device_id: 'c', label: 7 },
    { device_id: 'd', unsent_count: -1 },
    { device_id: 'e', unsent_count: 1.5 },
  ];
  expect(deviceLimitPhones(refusal([blue, ...broken, bare]))).toEqual([blue, bare]);
  // The last error has the right words as its message but is no ApiError.
  for (const error of [refusal(broken), refusal(undefined), refusal([blue], 'conflict'), new Error('device_limit')]) {
    expect(deviceLimitPhones(error)).toBeUndefined();
  }
});
