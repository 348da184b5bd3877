import { isRecord } from '../../lib/guards';

/** One text for one JSON value, whatever the order in which its properties were set. Digests depend on every byte. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null';
  const properties = Object.keys(value)
    .filter((name) => value[name] !== undefined)
    .sort()
    .map((name) => `${JSON.stringify(name)}:${canonicalJson(value[name])}`);
  return `{${properties.join(',')}}`;
}

export const jsonCopy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));
