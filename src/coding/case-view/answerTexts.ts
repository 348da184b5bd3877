// Answers as the project server writes them into a case page. A case on the phone must read exactly the same.
import { lengthOfMonth, padded } from '../../lib/dates';
import { isRecord, isText } from '../../lib/guards';

export type Choices = ReadonlyMap<string, string> | undefined;

/**
 * Quotes as Python's repr does: double quotes if the text holds a single quote and no double one,
 * otherwise single quotes with inner ones escaped.
 */
export function pyRepr(value: unknown): string {
  if (!isText(value)) return pyStr(value);
  return value.includes("'") && !value.includes('"') ? `"${value}"` : `'${value.replace(/'/g, "\\'")}'`;
}

/**
 * Text on its own stays bare, but inside a list or record it goes through `pyRepr`: 'a' gives a,
 * while ['a'] gives ['a']. The two functions call each other for nested values.
 */
export function pyStr(value: unknown): string {
  if (value === undefined || value === null) return 'None';
  if (typeof value === 'boolean') return value ? 'True' : 'False';
  if (Array.isArray(value)) return `[${value.map(pyRepr).join(', ')}]`;
  if (!isRecord(value)) return String(value);
  const entries = Object.entries(value).map(([name, entry]) => `${pyRepr(name)}: ${pyRepr(entry)}`);
  return `{${entries.join(', ')}}`;
}

/** Unlike in JavaScript, an empty list or record is false. */
export const pyTruthy = (value: unknown): boolean =>
  typeof value === 'object' && value !== null ? Object.keys(value).length > 0 : Boolean(value);

/**
 * For flag 1 these match: 1, true, '1' and '1.0'. The text 'true' does not.
 */
export const pyEqualsFlag = (value: unknown, flag: 0 | 1): boolean =>
  value === flag || value === (flag === 1) || value === `${flag}` || value === `${flag}.0`;

export const cleanNumeric = (value: unknown): unknown =>
  isText(value) && value.endsWith('.0') ? value.slice(0, -2) : value;

/**
 * The exact key wins; '1.0' is tried as '1' only after that. A value without a label comes back
 * unchanged, not as text.
 */
export const labelChoice = (choices: Choices, value: unknown): unknown =>
  choices?.get(pyStr(value)) ?? choices?.get(pyStr(cleanNumeric(value))) ?? value;

/**
 * Text with a blank is taken as several choices and never looked up as a whole. With a label A for
 * 'a' alone, 'a b' gives 'A, b'.
 */
export function mapChoiceValue(choices: Choices, value: unknown): unknown {
  if (!choices) return value;
  if (!isText(value) || !value.includes(' ')) return choices.get(pyStr(value)) ?? value;
  return value
    .split(' ')
    .map((part) => choices.get(part) ?? part)
    .join(', ');
}

/** A list as its items joined by blanks; anything else as it is. */
export const flattened = (value: unknown): unknown => (Array.isArray(value) ? value.map(pyStr).join(' ') : value);

export const listAnswerAsText = (choices: Choices, isMultiSelect: boolean, list: unknown[]): string =>
  isMultiSelect || !choices ? pyStr(flattened(list)) : list.map((item) => pyStr(labelChoice(choices, item))).join(', ');

/**
 * Lets the month have one digit and the day a leading blank, as in '2024-2- 5'.
 */
const DATE = /^(\d{4})-(1[0-2]|0?[1-9])-(3[01]|[12]\d|[0 ]?[1-9])$/;
const DATETIME =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d)(?::(\d\d)(?::(\d\d)(?:[.,]\d+)?)?)?(?:[+-]\d\d(?::?\d\d(?::?\d\d(?:\.\d+)?)?)?)?)?$/;

/**
 * The patterns check the shape alone, so 29 February 2023 gets this far and is turned down by the
 * month's length.
 */
function dayFirst([, yearText, monthText, dayText]: RegExpExecArray): string | undefined {
  const [year, month, day] = [Number(yearText), Number(monthText), Number(dayText)];
  const isValid = year >= 1 && month >= 1 && month <= 12 && day >= 1 && day <= lengthOfMonth(year, month);
  return isValid ? `${padded(day)}-${padded(month)}-${yearText}` : undefined;
}

export function standardizeDate(value: unknown): unknown {
  if (!pyTruthy(value)) return '';
  const match = isText(value) ? DATE.exec(value.split('T')[0] ?? '') : null;
  return (match && dayFirst(match)) ?? value;
}

/** The offset is not applied: the clock time stands as it was written. */
export function formatDatetime(value: unknown): unknown {
  // The pattern knows numeric offsets only, hence the replacement. A small 'z' is not replaced,
  // and such a value is returned as it was.
  const match = isText(value) ? DATETIME.exec(value.replace(/Z/g, '+00:00')) : null;
  if (!match) return value;
  // Groups that did not take part are undefined, so the defaults apply and a bare date reads
  // 00:00.
  const [hours = '00', minutes = '00', seconds = '00'] = match.slice(4);
  const day = dayFirst(match);
  // Comparing as text works because these parts have exactly two digits. Seconds are checked
  // though they are not shown.
  return day && hours < '24' && minutes < '60' && seconds < '60' ? `${day} ${hours}:${minutes}` : value;
}
