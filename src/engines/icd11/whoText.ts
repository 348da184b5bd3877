// Reading WHO's JSON: what counts as missing, and its marked-up labels as plain text.
import { isRecord, isText } from '../../lib/guards';

const NAMED_CHARACTERS = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: '\u00a0',
    ndash: '–',
    mdash: '—',
    lsquo: '‘',
    rsquo: '’',
    ldquo: '“',
    rdquo: '”',
    hellip: '…',
  }),
);

/** Unlike JavaScript's truth, an empty list or object is false. */
export const truthy = (value: unknown): boolean =>
  Array.isArray(value) ? value.length > 0 : isRecord(value) ? Object.keys(value).length > 0 : Boolean(value);

export const or = (first: unknown, second: unknown): unknown => (truthy(first) ? first : second);

export const codePointLength = (text: string): number => [...text].length;

export const firstCodePoints = (text: string, count: number): string =>
  text.length <= count ? text : [...text].slice(0, count).join('');

export const unescapeHtml = (text: string): string =>
  text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z][a-z0-9]*));/gi, (reference, hex, decimal, name) => {
    if (name) return NAMED_CHARACTERS.get(name) ?? reference;
    const point = hex ? Number.parseInt(hex, 16) : Number(decimal);
    const isCharacter = point >= 1 && point <= 0x10ffff && (point < 0xd800 || point > 0xdfff);
    return isCharacter ? String.fromCodePoint(point) : reference;
  });

const labelOf = (value: unknown): unknown => (isRecord(value) ? or(value['@value'], value.label) : value);

// Tags go first, so that escaped markup stays visible.
const withoutMarkup = (value: unknown): string =>
  isText(value) ? unescapeHtml(value.replace(/<[^>]+>/g, '')).trim() : '';

export const plain = (value: unknown, max = 200): string => firstCodePoints(withoutMarkup(labelOf(value)), max);

/** Uncut, and also of a list of texts. */
export function plainText(value: unknown): string {
  const label = labelOf(value);
  return withoutMarkup(Array.isArray(label) ? label.filter(isText).join(' ') : label);
}

export const titleOf = (entity: { title?: unknown; label?: unknown }): string =>
  plainText(or(entity.title, entity.label));

/** Whether an entry of an entity's `postcoordinationScale` is mandatory; WHO writes the flag either way. */
export const isRequiredAxis = (axis: unknown): boolean =>
  isRecord(axis) && (axis.requiredPostcoordination === true || axis.requiredPostcoordination === 'true');
