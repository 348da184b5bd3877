/**
 * Validates values from outside and infers their types. A check returns the value or throws at the first failure, in
 * the order in which members are declared, with a path such as "workspace.categories[2].code". Nothing is converted.
 */
import { isCount, isRecord, isText, type JsonObject } from './guards';

export type JsonValue = null | string | boolean | number | JsonValue[] | JsonRecord;
export type JsonRecord = { [name: string]: JsonValue };

export type Check<Value> = (value: unknown, path: string) => Value;
export type Checked<Of> = Of extends Check<infer Value> ? Value : never;

type Members = Record<string, Check<unknown>>;
type OptionalNames<Of extends Members> = {
  [Name in keyof Of]: undefined extends Checked<Of[Name]> ? Name : never;
}[keyof Of];
type Flat<Value> = { [Name in keyof Value]: Value[Name] };
export type Shape<Of extends Members> = Flat<
  { [Name in Exclude<keyof Of, OptionalNames<Of>>]: Checked<Of[Name]> } & {
    [Name in OptionalNames<Of>]?: Exclude<Checked<Of[Name]>, undefined>;
  }
>;

export function passes(check: Check<unknown>, value: unknown): boolean {
  try {
    check(value, '');
    return true;
  } catch {
    return false;
  }
}

/** The checks, throwing the error that `failure` makes of the path. */
export function createChecks(failure: (path: string) => Error) {
  function fail(path: string): never {
    throw failure(path);
  }

  const guard =
    <Value>(test: (value: unknown) => value is Value): Check<Value> =>
    (value, path) =>
      test(value) ? value : fail(path);

  const record: Check<JsonObject> = guard(isRecord);
  const string = guard(isText);
  const boolean = guard((value) => typeof value === 'boolean');
  const number = guard((value): value is number => Number.isFinite(value));
  const nonNegativeInteger = guard(isCount);

  const oneOf = <const Values extends readonly unknown[]>(...values: Values) =>
    guard((value): value is Values[number] => values.includes(value));

  /** Adds a rule to a check; it fails with the value's own path. */
  const where =
    <Value>(check: Check<Value>, rule: (value: Value) => boolean): Check<Value> =>
    (value, path) => {
      const checked = check(value, path);
      return rule(checked) ? checked : fail(path);
    };

  const nullable =
    <Value>(check: Check<Value>): Check<Value | null> =>
    (value, path) =>
      value === null ? null : check(value, path);

  /** A missing member stays missing in a `shape`; null fails unless the check takes it. */
  const optional =
    <Value>(check: Check<Value>): Check<Value | undefined> =>
    (value, path) =>
      value === undefined ? undefined : check(value, path);

  /** Never fails: a member that does not fit is left out. */
  const lenient =
    <Value>(check: Check<Value>): Check<Value | undefined> =>
    (value, path) => {
      try {
        return value === undefined ? undefined : check(value, path);
      } catch {
        return undefined;
      }
    };

  const array = <Item>(value: unknown, path: string, item: Check<Item>): Item[] =>
    Array.isArray(value) ? value.map((element, at) => item(element, `${path}[${at}]`)) : fail(path);

  const listOf =
    <Item>(item: Check<Item>): Check<Item[]> =>
    (value, path) =>
      array(value, path, item);

  /** A record with free keys. `Object.fromEntries` keeps a key "__proto__" as plain data, where assigning would not. */
  const mapOf =
    <Item>(item: Check<Item>): Check<Record<string, Item>> =>
    (value, path) =>
      Object.fromEntries(
        Object.entries(record(value, path)).map(([name, member]) => [name, item(member, `${path}.${name}`)]),
      );

  /** A new record of the declared members; any other is dropped. */
  function shape<Of extends Members>(members: Of): Check<Shape<Of>> {
    const checks = Object.entries(members);
    return (value, path) => {
      const source = record(value, path);
      const result: JsonObject = {};
      for (const [name, check] of checks) {
        const member = check(source[name], `${path}.${name}`);
        if (member !== undefined) result[name] = member;
      }
      return result as Shape<Of>;
    };
  }

  /** Checks the declared members and returns the record itself, with whatever else it holds. */
  function openShape<Of extends Members>(members: Of): Check<Shape<Of> & JsonObject> {
    const check = shape(members);
    return (value, path) => {
      check(value, path);
      return value as Shape<Of> & JsonObject;
    };
  }

  /** A deep copy of any JSON value. */
  function json(value: unknown, path: string): JsonValue {
    if (value === null || isText(value) || typeof value === 'boolean') return value;
    if (typeof value === 'number') return number(value, path);
    return Array.isArray(value) ? array(value, path, json) : jsonRecord(value, path);
  }
  const jsonRecord: Check<JsonRecord> = mapOf(json);

  return {
    fail,
    guard,
    record,
    string,
    boolean,
    number,
    nonNegativeInteger,
    nullableString: nullable(string),
    stringArray: listOf(string),
    array,
    json,
    jsonRecord,
    oneOf,
    where,
    nullable,
    optional,
    lenient,
    listOf,
    mapOf,
    shape,
    openShape,
  };
}
