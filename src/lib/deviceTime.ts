import { padded } from './dates';

/** The phone's wall time with its offset, 2024-03-01T10:15:30.123+05:30; never ends in "Z", as stored UTC times do. */
export function localDateTimeWithOffset(date: Date = new Date()): string {
  if (Number.isNaN(date.getTime())) throw new RangeError('invalid_device_time');
  const west = date.getTimezoneOffset();
  const local = new Date(date.getTime() - west * 60_000);
  const day = `${local.getUTCFullYear()}-${padded(local.getUTCMonth() + 1)}-${padded(local.getUTCDate())}`;
  const time = `${padded(local.getUTCHours())}:${padded(local.getUTCMinutes())}:${padded(local.getUTCSeconds())}`;
  const offset = `${padded(Math.floor(Math.abs(west) / 60))}:${padded(Math.abs(west) % 60)}`;
  return `${day}T${time}.${padded(local.getUTCMilliseconds(), 3)}${west <= 0 ? '+' : '-'}${offset}`;
}
