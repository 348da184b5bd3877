import { parseTime } from './dates';

/** What every reader of JSON asks of a value from outside: from a server, a file or storage. */
export type JsonObject = Record<string, unknown>;

const LOCALE = /^[A-Za-z]{2,3}(?:-[A-Za-z0-9]{2,8})*$/;
const OFFSET_TIMESTAMP = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d+)?(?:Z|[+-]\d{2}:\d{2})$/;

/** A JSON object, as opposed to a list, a plain value or null. */
export const isRecord = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isText = (value: unknown): value is string => typeof value === 'string';
export const isFilledText = (value: unknown): value is string => isText(value) && value !== '';

/** A whole number from 0 on. */
export const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0;

export const isUuid = (value: unknown): value is string =>
  isText(value) && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value);

/** In small or capital letters. */
export const isSha256 = (value: unknown): value is string => isText(value) && /^[0-9a-f]{64}$/i.test(value);

export const isLocale = (value: unknown): value is string => isText(value) && LOCALE.test(value);

/** A time that says where it was taken, by its offset or as UTC. */
export const isOffsetTimestamp = (value: unknown): value is string =>
  isText(value) && OFFSET_TIMESTAMP.test(value) && !Number.isNaN(parseTime(value));

// Lenient readers: a value of another type counts as missing.

export const textOrNull = (value: unknown): string | null => (isText(value) ? value : null);
export const textOrEmpty = (value: unknown): string => (isText(value) ? value : '');
export const listOrEmpty = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The objects among a list's entries. */
export const recordsOf = (value: unknown): JsonObject[] => listOrEmpty(value).filter(isRecord);

/** A copy in which members that are null are missing, at any depth: `?` and `= []` only cover a missing one. */
export function withoutNulls(value: unknown, kept: readonly string[] = []): unknown {
  if (Array.isArray(value)) return value.map((item) => withoutNulls(item, kept));
  if (!isRecord(value)) return value;
  const present = Object.entries(value).filter(([name, member]) => member !== null || kept.includes(name));
  return Object.fromEntries(present.map(([name, member]) => [name, withoutNulls(member, kept)]));
}
