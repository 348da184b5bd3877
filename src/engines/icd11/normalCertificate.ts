// Whether a certificate is acceptable, and the one form in which it is processed and hashed.
import { DAYS_PER_MONTH, DAYS_PER_YEAR } from '../../coding/icd11/age';
import type { JsonRecord } from '../../lib/check';
import { isRecord, isText, type JsonObject } from '../../lib/guards';
import { canonicalJson, jsonCopy } from './canonicalJson';
import {
  boundedText,
  checkedDuration,
  checkedSection,
  checkedText,
  recordWithin,
  refuse,
  SECTIONS,
} from './certificateFields';
import { WHO_RELEASE } from './whoEngineApi';

export const MAX_REQUEST_BYTES = 32_768;
export const MAX_EXPRESSION_LENGTH = 128;
export const MAX_URI_LENGTH = 2048;
const MAX_LINES = 5;
const MAX_PER_LINE = 8;
const MAX_CONDITIONS = 20;

const TOP_LEVEL = ['ICDVersion', 'ICDMinorVersion', 'Part1', 'Part2', ...Object.keys(SECTIONS)];
const CONDITION_FIELDS = ['Text', 'Code', 'LinearizationURI', 'FoundationURI', 'Interval'];

type NormalCondition = JsonRecord & {
  Text: string;
  Code?: string | null;
  LinearizationURI?: string | null;
  Interval?: string | null;
};
type NormalLine = { Conditions: NormalCondition[] };

/** Unlike the editor's certificate, this one keeps a null that it was given. */
export type NormalCertificate = JsonRecord & { Part1: NormalLine[]; Part2?: NormalLine | null };

const isGiven = (value: unknown) => value !== undefined && value !== null;

function validateCondition(value: unknown, path: string): NormalCondition {
  const condition = { ...recordWithin(value, path, CONDITION_FIELDS) };
  condition.Text = checkedText(condition.Text, `${path}.Text`, 'Enter condition text.');
  // Null and a missing field are alike here: `Code: null` without a URI passes, while a code with
  // no URI, or a URI with no code, is refused. `Code: ''` alone is refused too, because an empty
  // string counts as given.
  if (isGiven(condition.Code) !== isGiven(condition.LinearizationURI)) {
    refuse(path, 'Code and LinearizationURI must be supplied together.');
  }
  if (isGiven(condition.Code)) {
    condition.Code =
      boundedText(condition.Code, MAX_EXPRESSION_LENGTH) ||
      refuse(`${path}.Code`, 'Must be a valid ICD-11 expression.');
    condition.LinearizationURI =
      boundedText(condition.LinearizationURI, MAX_URI_LENGTH) ||
      refuse(`${path}.LinearizationURI`, 'Must be a valid WHO URI.');
  }
  // Each of these two may be given without the other. A blank text is kept as an empty string, and
  // an empty `Interval` skips the duration check below.
  for (const name of ['FoundationURI', 'Interval']) {
    const text = condition[name];
    if (isGiven(text)) condition[name] = isText(text) ? text.trim() : refuse(`${path}.${name}`, 'Must be text.');
  }
  if (condition.Interval) checkedDuration(condition.Interval, `${path}.Interval`);
  return condition as NormalCondition;
}

function normalizeConditions(value: unknown, path: string): NormalCondition[] {
  if (!Array.isArray(value) || value.length === 0) refuse(path, 'Enter at least one condition.');
  if (value.length > MAX_PER_LINE) refuse(path, `A line may contain at most ${MAX_PER_LINE} conditions.`);
  const conditions = value.map((condition, index) => validateCondition(condition, `${path}[${index}]`));
  // Intervals are compared as trimmed text, not as durations: `PT60M` and `PT1H` on one line count
  // as different. A missing interval and null count as the same, so a line without any interval
  // passes.
  if (new Set(conditions.map(({ Interval }) => Interval ?? null)).size > 1) {
    refuse(path, 'All conditions on a line must use the same interval.');
  }
  return conditions;
}

/**
 * The joined key list equals 'Conditions' only when that is the sole key, so an extra or misspelt
 * key is refused. What the list holds is left to the callers.
 */
const conditionsOfLine = (line: unknown, path: string): unknown =>
  isRecord(line) && Object.keys(line).join() === 'Conditions'
    ? line.Conditions
    : refuse(path, 'Must contain only Conditions.');

function normalizePart1(lines: unknown): NormalLine[] {
  if (!Array.isArray(lines) || lines.length === 0) refuse('certificate.Part1', 'Enter at least one Part I line.');
  if (lines.length > MAX_LINES) refuse('certificate.Part1', `Part I may contain at most ${MAX_LINES} lines.`);
  return lines.map((line, index) => {
    const path = `certificate.Part1[${index}]`;
    return { Conditions: normalizeConditions(conditionsOfLine(line, path), `${path}.Conditions`) };
  });
}

function normalizePart2(line: unknown): NormalLine {
  const path = 'certificate.Part2.Conditions';
  const conditions = conditionsOfLine(line, 'certificate.Part2');
  if (!Array.isArray(conditions)) refuse(path, 'Must be a list.');
  return { Conditions: conditions.length > 0 ? normalizeConditions(conditions, path) : [] };
}

/** Part I from the top, then Part II. */
export const allConditions = ({ Part1, Part2 }: NormalCertificate): { condition: NormalCondition; path: string }[] =>
  [...Part1, Part2].flatMap((line, row) =>
    (line?.Conditions ?? []).map((condition, index) => ({
      condition,
      path: `certificate.${row < Part1.length ? `Part1[${row}]` : 'Part2'}.Conditions[${index}]`,
    })),
  );

/**
 * `for...of` steps by code point, so a surrogate pair arrives as one `char` of length 2 and counts
 * as 4 bytes: 'aé€😀' gives 1 + 2 + 3 + 4 = 10.
 */
function utf8Length(text: string): number {
  let bytes = 0;
  for (const char of text) bytes += char.length > 1 ? 4 : char < '\u0080' ? 1 : char < '\u0800' ? 2 : 3;
  return bytes;
}

/** Throws a `DorisCertificateError` for the first thing that is wrong; never changes its input. */
export function normalizeCertificate(certificate: unknown, release: string = WHO_RELEASE): NormalCertificate {
  // All later steps write to this copy, which is why they may delete and overwrite freely. A value
  // that isn't a record goes to `recordWithin` as it is.
  const copy = recordWithin(isRecord(certificate) ? jsonCopy(certificate) : certificate, 'certificate', TOP_LEVEL);
  if (copy.ICDVersion !== 'ICD11') refuse('certificate.ICDVersion', 'Must be ICD11.');
  if ((copy.ICDMinorVersion ?? release) !== release) {
    refuse('certificate.ICDMinorVersion', 'Must match the configured release.');
  }
  // Written even when the caller left it out, so that certificates with and without it have the
  // same canonical form.
  copy.ICDMinorVersion = release;
  // Sections are checked before the inapplicable ones are dropped, so an invalid field is refused
  // even where it would have been deleted.
  for (const [name, rules] of Object.entries(SECTIONS)) {
    if (name in copy) copy[name] = checkedSection(copy[name], `certificate.${name}`, rules);
  }
  dropInapplicableSections(copy);
  copy.Part1 = normalizePart1(copy.Part1);
  if (isGiven(copy.Part2)) copy.Part2 = normalizePart2(copy.Part2);

  const normal = copy as NormalCertificate;
  if (allConditions(normal).length > MAX_CONDITIONS) {
    refuse('certificate', `A certificate may contain at most ${MAX_CONDITIONS} conditions.`);
  }
  if (utf8Length(canonicalJson(normal)) > MAX_REQUEST_BYTES) refuse('certificate', 'The certificate is too large.');
  return normal;
}

/**
 * `M` means months before the `T` and minutes after it, hence the two groups and the two unit
 * tables.
 */
const SIMPLE_AGE = /^P(?:(\d+(?:\.\d+)?)([YMWD]))?(?:T(\d+(?:\.\d+)?)([HMS]))?$/;
const DAYS_PER_DATE_UNIT: Record<string, number> = { Y: DAYS_PER_YEAR, M: DAYS_PER_MONTH, W: 7, D: 1 };
const TIME_UNITS_PER_DAY: Record<string, number> = { H: 24, M: 1440, S: 86_400 };

/** Zero when the age can't be read, which is also the case with two date elements ("P1Y6M"). */
function ageInDays(age: unknown): number {
  // Groups that didn't match fall back to 0 and '', which add nothing. `P2W` gives 2 × 7 = 14,
  // `PT36H` gives 36 / 24 = 1.5, and `P1DT12H` gives 1 + 12 / 24 = 1.5.
  const [, dates = 0, dateUnit = '', times = 0, timeUnit = ''] = SIMPLE_AGE.exec(isText(age) ? age.trim() : '') ?? [];
  return Number(dates) * (DAYS_PER_DATE_UNIT[dateUnit] ?? 0) + Number(times) / (TIME_UNITS_PER_DAY[timeUnit] ?? 1);
}

/** Deletes, in place, what doesn't apply to this death, and returns the paths that it deleted. */
export function dropInapplicableSections(certificate: JsonObject): string[] {
  const removed: string[] = [];
  // Undefined for a missing section or field, so in the comparisons below an unanswered question
  // counts the same as a no.
  const read = (name: string, field: string) => {
    const section = certificate[name];
    return isRecord(section) ? section[field] : undefined;
  };
  /** Without `fields` the whole section. */
  function drop(name: string, fields?: string[]): void {
    const section = certificate[name];
    if (!isRecord(section)) return;
    for (const field of (fields ?? Object.keys(section)).filter((field) => field in section)) {
      delete section[field];
      removed.push(`${name}.${field}`);
    }
    // A section that held nothing but dropped fields goes too, without a path of its own in
    // `removed`.
    if (Object.keys(section).length === 0) delete certificate[name];
  }
  const dropUnless = (applies: boolean, name: string, fields: string[]) => applies || drop(name, fields);

  // An unreadable or missing age is 0 and so leaves the infant section in place. From 7 days up to
  // 365, or for a stillbirth, only `DeathWithin24h` goes; from 365 days the whole section does.
  const days = ageInDays(read('AdministrativeData', 'EstimatedAge'));
  if (days >= 365) drop('FetalOrInfantDeath');
  else if (days >= 7 || read('FetalOrInfantDeath', 'Stillborn') === 1) drop('FetalOrInfantDeath', ['DeathWithin24h']);

  if (read('AdministrativeData', 'Sex') !== 2) drop('MaternalDeath');
  dropUnless(read('MaternalDeath', 'WasPregnant') === 1, 'MaternalDeath', ['TimeFromPregnancy', 'PregnancyContribute']);
  dropUnless(read('Surgery', 'WasPerformed') === 1, 'Surgery', ['Date', 'Reason']);
  dropUnless(read('Autopsy', 'WasRequested') === 1, 'Autopsy', ['Findings']);
  const manner = read('MannerOfDeath', 'MannerOfDeath');
  dropUnless(typeof manner === 'number' && manner >= 1 && manner <= 7, 'MannerOfDeath', [
    'DateOfExternalCauseOrPoisoning',
    'DescriptionExternalCause',
    'PlaceOfOccuranceExternalCause',
  ]);
  return removed;
}

/** A copy for WHO's rules, which can't compute an age from a year alone, and the paths that the copy lacks. */
export function whoSafeCertificate<Certificate extends JsonObject>(certificate: Certificate): [Certificate, string[]] {
  const copy = jsonCopy(certificate);
  const dates = copy.AdministrativeData;
  if (!isRecord(dates) || !dates.DateBirth || !dates.DateDeath) return [copy, []];
  // A year counts as alone by its four characters, as text or as a number. With birth '1950' and
  // death '2026-01-05' only `DateBirth` leaves the copy, and the path
  // `AdministrativeData.DateBirth` is returned.
  const yearsAlone = ['DateBirth', 'DateDeath'].filter((name) => String(dates[name]).length === 4);
  for (const name of yearsAlone) delete dates[name];
  return [copy, yearsAlone.map((name) => `AdministrativeData.${name}`)];
}
