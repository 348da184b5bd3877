// Phone numbers of informants: ten national digits, shown in groups, however they were typed or pasted.

/** What the server counts as white space, as the inside of a character class. Not the same as `\s`. */
export const PY_SPACE =
  '\\u0009-\\u000d\\u001c-\\u0020\\u0085\\u00a0\\u1680\\u2000-\\u200a\\u2028\\u2029\\u202f\\u205f\\u3000';

export const PHONE_PLACEHOLDER = '___ ___ ____';

const NUMBER_LENGTH = 10;
const COUNTRY_CODE = '91';
const MAX_PREFIXED_LENGTH = 20;
const SEPARATORS = new RegExp(`[${PY_SPACE}()-]`, 'g');
/** A prefix is one only when exactly ten digits follow it. */
const NATIONAL_NUMBER = /^(?:\+91|91|0)?([0-9]{10})$/;

/** The ten digits, or null when it is no phone number. */
export function normalisePhone(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  return NATIONAL_NUMBER.exec(value.replace(SEPARATORS, ''))?.[1] ?? null;
}

/**
 * What the field keeps while the user types. With the digits after the tenth, what stands in front may turn out to be a
 * prefix: "91 98765 432" looks like a number, and would stay one if its last two digits were dropped.
 * After a plus the text stays as typed until it is a number: without the plus, "+91 98765 432" would look like one.
 */
export function phoneDigits(text: string): string {
  const digits = text.replace(/[^0-9]/g, '');
  const [, rest] = /^\s*\+(.*)/.exec(text) ?? [];
  if (rest !== undefined) {
    return normalisePhone(`+${digits}`) ?? `+${rest.replace(/[^0-9 ]/g, '')}`.slice(0, MAX_PREFIXED_LENGTH);
  }
  const prefixLength = digits.startsWith(COUNTRY_CODE) ? COUNTRY_CODE.length : 0;
  const kept = digits.slice(0, prefixLength + NUMBER_LENGTH);
  return normalisePhone(digits) ?? normalisePhone(kept) ?? kept;
}

export const formatPhone = (digits: string): string =>
  [digits.slice(0, 3), digits.slice(3, 6), digits.slice(6, NUMBER_LENGTH)].filter(Boolean).join(' ');

/** A stored value for display; one that is no plain number stays as it is. */
export const phoneDisplay = (value: string): string => (/^[0-9]{0,10}$/.test(value) ? formatPhone(value) : value);

export const formatPhone334 = (value: unknown): string => formatPhone(normalisePhone(value) ?? '');
