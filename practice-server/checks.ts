// Checks of what a client sends. The practice server is strict on purpose: a field that no client of ours should send
// is named in the answer and in the log, so that a mistake shows on the day it is made.

/** A request that no client of ours should send. */
export class WrongRequest extends Error {}

/**
 * Returns the value with its type or throws WrongRequest. The name is the value's path in the
 * request and ends up in the message.
 */
export type Check<T> = (value: unknown, name: string) => T;
export type Checked<C> = C extends Check<infer T> ? T : never;
export type Json = Record<string, unknown>;

/**
 * The return type never lets a check use this as the other branch of a conditional without
 * widening its result.
 */
const wrong = (name: string, wanted: string): never => {
  throw new WrongRequest(`${name} must be ${wanted}`);
};

export const isRecord = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * The value is returned as it came, not trimmed. A pattern must not have the g flag, because
 * test() would then remember its position between calls.
 */
export const text =
  (pattern: RegExp = /\S/, wanted = 'a text that is not blank'): Check<string> =>
  (value, name) =>
    typeof value === 'string' && pattern.test(value) ? value : wrong(name, wanted);
export const anyText: Check<string> = (value, name) => (typeof value === 'string' ? value : wrong(name, 'a text'));
export const flag: Check<boolean> = (value, name) =>
  typeof value === 'boolean' ? value : wrong(name, 'true or false');
export const finite: Check<number> = (value, name) =>
  typeof value === 'number' && Number.isFinite(value) ? value : wrong(name, 'a number');
export const count: Check<number> = (value, name) =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : wrong(name, 'a whole number from 0');
export const anyRecord: Check<Json> = (value, name) => (isRecord(value) ? value : wrong(name, 'an object'));

export const uuid = text(/^[0-9a-f]{8}-([0-9a-f]{4}-){3}[0-9a-f]{12}$/i, 'a UUID');
export const sha256 = text(/^[0-9a-f]{64}$/, 'a SHA-256 in lower-case hex digits');
/**
 * An engine may read 2023-02-30 as 2 March; its ISO form then starts with 2023-03-02 and the
 * comparison fails. The NaN test has to come first, since toISOString throws on an invalid date.
 */
export const isDay = (text: string): boolean =>
  /^\d{4}-\d{2}-\d{2}$/.test(text) && !Number.isNaN(Date.parse(text)) && new Date(text).toISOString().startsWith(text);
export const day: Check<string> = (value, name) =>
  typeof value === 'string' && isDay(value) ? value : wrong(name, 'a date');

/**
 * A zone is required: 2024-05-01T10:00:00+05:30 passes, the same text without +05:30 does not.
 * Date.parse then refuses impossible values such as hour 25.
 */
const OFFSET_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d+)?(Z|[+-]\d{2}:\d{2})$/;
export const time: Check<string> = (value, name) =>
  typeof value === 'string' && OFFSET_TIME.test(value) && !Number.isNaN(Date.parse(value))
    ? value
    : wrong(name, 'a time with seconds and zone');

export const oneOf =
  <const T extends readonly unknown[]>(...values: T): Check<T[number]> =>
  (value, name) =>
    values.includes(value) ? (value as T[number]) : wrong(name, `one of ${values.join(', ')}`);
/**
 * Takes null but still hands undefined to the inner check, so the field has to be sent. optional
 * is the reverse: it may be left out, but null goes to the inner check.
 */
export const nullable =
  <T>(check: Check<T>): Check<T | null> =>
  (value, name) =>
    value === null ? null : check(value, name);
export const optional =
  <T>(check: Check<T>): Check<T | undefined> =>
  (value, name) =>
    value === undefined ? undefined : check(value, name);
/**
 * The length is checked before any item. A bad third item of "codes" is reported as "codes[2]".
 */
export const list =
  <T>(check: Check<T>, most = 1000): Check<T[]> =>
  (value, name) =>
    Array.isArray(value) && value.length <= most
      ? value.map((item, at) => check(item, `${name}[${at}]`))
      : wrong(name, `a list of at most ${most}`);

/** An object with exactly these fields. */
export const fields =
  <S extends Record<string, Check<unknown>>>(shape: S): Check<{ [K in keyof S]: Checked<S[K]> }> =>
  (value, name) => {
    const given = anyRecord(value, name);
    // Fields at the top level are named bare, nested ones with their parent, as in "reply.code".
    const path = (key: string) => (/^The (body|query)$/.test(name) ? key : `${name}.${key}`);
    // hasOwn keeps inherited names such as "constructor" from passing as known fields.
    const unknown = Object.keys(given).find((key) => !Object.hasOwn(shape, key));
    if (unknown !== undefined) throw new WrongRequest(`${path(unknown)} is unknown here`);
    // This walks the shape and not the input, so a missing field reaches its check as undefined
    // and is refused there unless the check allows it.
    return Object.fromEntries(
      Object.entries(shape).map(([key, check]) => [key, check(given[key], path(key))]),
    ) as never;
  };
