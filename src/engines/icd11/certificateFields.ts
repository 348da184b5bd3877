// The rules for single fields of a certificate. The coder reads their messages, so their order matters.
import { lengthOfMonth } from '../../lib/dates';
import { isRecord, isText, type JsonObject } from '../../lib/guards';
import { codePointLength } from './whoText';

/**
 * One rule broken by one field. The path is dotted, as in "Surgery.Date" for a section checked
 * under the path "Surgery".
 */
export interface FieldRefusal {
  path: string;
  message: string;
}

/**
 * The message is the same for every refusal; what the coder needs to know is in the fields.
 */
export class DorisCertificateError extends Error {
  readonly fields: FieldRefusal[];
  constructor(fields: FieldRefusal[]) {
    super('The DORIS certificate is invalid.');
    this.name = 'DorisCertificateError';
    this.fields = fields;
  }
}

/**
 * Throws at the first broken rule, so one check reports one field. The return type never lets the
 * compiler narrow a value after a guard that ends in this call.
 */
export function refuse(path: string, message: string): never {
  throw new DorisCertificateError([{ path, message }]);
}

/** Returns the value's normal form; undefined drops the field. */
type Rule = (value: unknown, path: string) => string | number | undefined;

const MAX_TEXT = 500;
const MAX_DATE_OR_DURATION = 64;
/**
 * Seconds, their fraction and the zone may be left out. Hours end at 23, so "T24:00" does not
 * match.
 */
const TIME = String.raw`T([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d+)?)?(Z|[+-]([01]\d|2[0-3]):[0-5]\d)?`;
/**
 * The groups are nested, so a month needs a year, a day needs a month and a time needs a day:
 * "2024", "2024-05" and "2024-05-07T10:30Z" match, "2024-5" does not. Any two digits pass as a day
 * here; the date rule compares them with the month's length.
 */
const DATE = new RegExp(String.raw`^(\d{4})(?:-(0[1-9]|1[0-2])(?:-(\d\d)(?:${TIME})?)?)?$`);
const element = (letter: string) => String.raw`(\d+(\.\d+)?${letter})?`;
/** Every element is optional: "P" and "PT" stand for an unknown length. */
const DURATION = new RegExp(
  `^P(${[...'YMD'].map(element).join('')}(T${[...'HMS'].map(element).join('')})?|${element('W')})$`,
);

/** Trimmed; empty for anything but a text within the limit, which is measured before trimming. */
export const boundedText = (value: unknown, max: number): string =>
  isText(value) && codePointLength(value) <= max ? value.trim() : '';

/**
 * Blank values are refused first, so an empty result of boundedText can only mean too long. Spaces
 * count: 499 letters between two spaces make 501 and are refused.
 */
export function checkedText(value: unknown, path: string, whenBlank = 'Must be non-empty text.'): string {
  if (!isText(value) || !value.trim()) refuse(path, whenBlank);
  return boundedText(value, MAX_TEXT) || refuse(path, `Must be ${MAX_TEXT} characters or fewer.`);
}

/**
 * A value that is no text or is too long becomes empty, which the pattern cannot match for want of
 * its "P", so all failures share one message.
 */
export function checkedDuration(value: unknown, path: string): string {
  const text = boundedText(value, MAX_DATE_OR_DURATION);
  return DURATION.test(text) ? text : refuse(path, 'Must be a valid ISO 8601 duration.');
}

/** Keeps the precision that was given. */
const date: Rule = (value, path) => {
  const text = boundedText(value, MAX_DATE_OR_DURATION);
  // Parts that were left out count as 1, so "2024" is tested as 1 January. A text that does not
  // match gives year 0 and fails; "2023-02-30" matches but fails because 30 exceeds 28.
  const [, year = 0, month = 1, day = 1] = DATE.exec(text) ?? [];
  const exists = Number(year) >= 1 && Number(day) >= 1 && Number(day) <= lengthOfMonth(Number(year), Number(month));
  return exists ? text : refuse(path, 'Must be a valid date.');
};

/**
 * Numbers written as text, such as "5", are refused and not converted.
 */
const integer = (value: unknown, path: string): number =>
  Number.isInteger(value) ? Number(value) : refuse(path, 'Must be an integer.');

/**
 * The integer test comes first: for choice(0, 1, 9), "1" is told that it is no integer and 5 that
 * it is unsupported.
 */
const choice =
  (...allowed: number[]): Rule =>
  (value, path) =>
    allowed.includes(integer(value, path)) ? Number(value) : refuse(path, 'Contains an unsupported value.');

const between =
  (least: number, most: number): Rule =>
  (value, path) => {
    const number = integer(value, path);
    if (number < least) refuse(path, `Must be at least ${least}.`);
    return number > most ? refuse(path, `Must be at most ${most}.`) : number;
  };

/**
 * Null and empty text drop the field instead of failing. An undefined value still goes to the
 * rule.
 */
const orEmpty =
  (rule: Rule): Rule =>
  (value, path) =>
    value === null || value === '' ? undefined : rule(value, path);

const yesNoUnknown = choice(0, 1, 9);

/** In the order in which they are checked. The names are WHO's, misspelling included. */
export const SECTIONS: Record<string, Record<string, Rule>> = {
  AdministrativeData: { DateBirth: date, DateDeath: date, Sex: choice(1, 2, 9), EstimatedAge: checkedDuration },
  Surgery: { WasPerformed: yesNoUnknown, Date: date, Reason: checkedText },
  Autopsy: { WasRequested: yesNoUnknown, Findings: yesNoUnknown },
  MannerOfDeath: {
    MannerOfDeath: choice(0, 1, 2, 3, 4, 5, 6, 7, 9),
    DateOfExternalCauseOrPoisoning: date,
    DescriptionExternalCause: checkedText,
    PlaceOfOccuranceExternalCause: choice(0, 1, 2, 3, 4, 5, 6, 7, 8, 9),
  },
  FetalOrInfantDeath: {
    MultiplePregnancy: yesNoUnknown,
    Stillborn: yesNoUnknown,
    DeathWithin24h: between(0, 24),
    BirthWeight: orEmpty(between(1, 9999)),
    PregnancyWeeks: orEmpty(between(1, 50)),
    AgeMother: orEmpty(between(10, 80)),
    PerinatalDescription: checkedText,
  },
  MaternalDeath: {
    WasPregnant: yesNoUnknown,
    TimeFromPregnancy: choice(0, 1, 2, 3, 9),
    PregnancyContribute: yesNoUnknown,
  },
};

/**
 * Returns the same object, not a copy. Unknown names are refused before the caller looks at any
 * value, under the path of the whole record.
 */
export function recordWithin(value: unknown, path: string, allowed: readonly string[]): JsonObject {
  if (!isRecord(value)) refuse(path, 'Must be an object.');
  if (Object.keys(value).some((name) => !allowed.includes(name))) refuse(path, 'Contains unsupported fields.');
  return value;
}

export function checkedSection(value: unknown, path: string, rules: Record<string, Rule>): JsonObject {
  // Each field left after recordWithin has a rule. Dropped fields are filtered out, so {
  // BirthWeight: '', AgeMother: 27 } becomes { AgeMother: 27 }.
  const fields = Object.entries(recordWithin(value, path, Object.keys(rules)))
    .map(([name, field]) => [name, rules[name]?.(field, `${path}.${name}`)])
    .filter(([, field]) => field !== undefined);
  return Object.fromEntries(fields);
}
