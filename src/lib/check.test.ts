/*
 * Builds checks whose error message is the bare path, so each failing case shows exactly where
 * validation stopped.
 */
import { createChecks } from './check';

const { shape, string, nullableString, nonNegativeInteger, optional, lenient, listOf, json, boolean } = createChecks(
  (path) => new Error(path),
);
const page = shape({
  id: string,
  rows: listOf(shape({ count: nonNegativeInteger })),
  next: nullableString,
  note: optional(string),
  flag: lenient(boolean),
  extra: optional(json),
});
const valid = { id: '', rows: [{ count: 0 }], next: null };

test('unknown and unfitting lenient members are dropped, and a missing one stays missing', () => {
  // Strict equality also tells a missing member from an undefined one.
  expect(page({ ...valid, flag: 1, other: true }, 'page')).toStrictEqual(valid);
});

// The second case breaks three members but reports `id`, which is declared first. `next` takes
// null but not undefined; `note` the reverse.
test.each([
  [[], 'page'],
  [{ next: 1, rows: 1, id: 1 }, 'page.id'],
  [{ ...valid, rows: [{ count: 1 }, { count: '7' }] }, 'page.rows[1].count'],
  [{ ...valid, next: undefined }, 'page.next'],
  [{ ...valid, note: null }, 'page.note'],
  [{ ...valid, extra: { a: [1, { b: Number.POSITIVE_INFINITY }] } }, 'page.extra.a[1].b'],
])('%j fails at %s', (value, path) => {
  expect(() => page(value, 'page')).toThrow(new Error(path));
});

test('a member called __proto__ is copied as plain data', () => {
  // Parsed from text, because in an object literal `__proto__` would set the prototype.
  const text = '{"__proto__":{"admin":true}}';
  const copy = json(JSON.parse(text), 'json');
  expect(JSON.stringify(copy)).toBe(text);
  expect(Object.getPrototypeOf(copy)).toBe(Object.prototype);
});
