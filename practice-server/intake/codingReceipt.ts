import { createHash } from 'node:crypto';
import { isRecord } from '../checks';

// The hash with which both sides name a coding made on a phone. It depends on neither the order of the members nor the
// way numbers are written, so the text that is hashed spells out every value with its kind.

function numberText(value: number): string {
  const bytes = Buffer.alloc(8);
  bytes.writeDoubleBE(value === 0 ? 0 : value);
  return bytes.toString('hex');
}

function byCodePoint(a: string, b: string): number {
  const [left, right] = [[...a], [...b]];
  const at = left.findIndex((character, index) => character !== right[index]);
  if (at < 0) return left.length - right.length;
  return (left[at]?.codePointAt(0) ?? 0) - (right[at]?.codePointAt(0) ?? -1);
}

function tagged(value: unknown): unknown[] {
  if (value === null) return ['null'];
  if (typeof value === 'number') return ['number', numberText(value)];
  if (Array.isArray(value)) return ['array', value.map(tagged)];
  if (!isRecord(value)) return [typeof value, value];
  const keys = Object.keys(value).sort(byCodePoint);
  return ['object', keys.map((key) => [key, tagged(value[key])])];
}

export function codingReceipt(coding: unknown): string {
  const ascii = JSON.stringify(tagged(coding)).replace(
    /[\u007f-\uffff]/g,
    (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  return createHash('sha256').update(ascii).digest('hex');
}
