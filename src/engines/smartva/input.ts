// An interview's answers as SmartVA reads them. Values take the text forms of the server's own preparation (True, None,
// nan, quoted lists), so that phone and server give the engine the same columns.

import type { SmartVaOptions } from '../../coding/smartvaOptions';
import { isRecord, isText, type JsonObject } from '../../lib/guards';

/**
 * Every input value is text, numbers and booleans included; only the options keep their booleans.
 */
export interface SmartVaRequest {
  schema_version: 1;
  input: Record<string, string>;
  options: SmartVaOptions;
}

/**
 * Counts from 1: `numbered('ds_im', 5)` gives `ds_im1` to `ds_im5`.
 */
const numbered = (prefix: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${prefix}${index + 1}`);

/** The answers that carry personal data. */
export const PII_FIELD_IDS: ReadonlySet<string> = new Set([
  ...['Id10007', 'Id10010', 'Id10010a', 'Id10010b', 'Id10010c', 'Id10017', 'Id10018', 'Id10055', 'Id10057'],
  ...['Id10061', 'Id10062', 'Id10070', 'Id10071', 'Id10072', 'Id10073'],
  ...['visit_address', 'visit_remarks', 'abha_number', 'abha_address', 'unique_id', 'unique_id2'],
  ...['instanceName', 'SubmitterName', 'Id10476_audio', 'imagenarr'],
  ...numbered('md_im', 30),
  ...numbered('ds_im', 5),
]);

/**
 * `age` and `is` are prefixes, while the `Id` and `sid` forms must fit the whole name.
 * `Id10476_audio` fits, which is why the personal fields are excluded separately.
 */
const COLUMN = /^[Ii]d\d+(_\w+)?$|^age|^is|^sid$/;
/**
 * Stricter than `Number`, which would read an empty text as 0 and `0x10` as 16.
 */
const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;
const ESCAPES: Record<string, string> = { '\\': '\\\\', '\n': '\\n', '\r': '\\r', '\t': '\\t' };
const LAST_NEONATAL_DAY = 28;

/**
 * Only the last part of a path counts, so `a/Id10017` is refused just like `Id10017`.
 */
function mayReachEngine(name: string, sealedFields: readonly string[] = []): boolean {
  const segment = name.trim().split(/[-:/]/).pop() ?? '';
  return COLUMN.test(segment) && !PII_FIELD_IDS.has(segment) && !sealedFields.includes(segment);
}

/**
 * The word `nan` in any case, with spaces around it, is as blank as null or an empty text; 0 and
 * false are not.
 */
const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || Number.isNaN(value) || (isText(value) && /^(nan)?$/i.test(value.trim()));

function numberOf(value: unknown): number {
  if (typeof value === 'number' || typeof value === 'boolean') return Number(value);
  return isText(value) && DECIMAL.test(value.trim()) ? Number(value) : Number.NaN;
}

/**
 * Exact halves go to the even neighbour: 182.5 has floor 182, remainder 0, and gives 182, where
 * `Math.round` would give 183; 547.5 gives 547 + 1 = 548. `Math.abs` keeps this right below zero,
 * where the remainder is -1.
 */
function roundHalfToEven(value: number): number {
  const floor = Math.floor(value);
  return value - floor === 0.5 ? floor + Math.abs(floor % 2) : Math.round(value);
}

/**
 * Double quotes are used only when the text has an apostrophe and no double quote, so `it's`
 * becomes `"it's"` without an escape.
 */
function quotedText(text: string): string {
  const quote = text.includes("'") && !text.includes('"') ? '"' : "'";
  // A single pass, so the backslashes it adds aren't escaped again. The quote that isn't the
  // delimiter stays as it is.
  const escaped = text.replace(/[\\\n\r\t'"]/g, (char) => (char === quote ? `\\${char}` : (ESCAPES[char] ?? char)));
  return quote + escaped + quote;
}

/**
 * Recursive, so texts inside lists and records get quotes at every depth, and null or undefined
 * there becomes `None`.
 */
function quoted(value: unknown): string {
  if (isText(value)) return quotedText(value);
  if (typeof value === 'boolean') return value ? 'True' : 'False';
  if (typeof value === 'number') return String(value).replace('NaN', 'nan').replace('Infinity', 'inf');
  if (Array.isArray(value)) return `[${value.map(quoted).join(', ')}]`;
  if (!isRecord(value)) return 'None';
  const entries = Object.entries(value).map(([key, item]) => `${quotedText(key)}: ${quoted(item)}`);
  return `{${entries.join(', ')}}`;
}

/**
 * At the top level a text goes through unquoted and a blank becomes an empty column; only other
 * values take the quoted form.
 */
const textForm = (value: unknown): string => (isBlank(value) ? '' : isText(value) ? value : quoted(value));

/** The engine picks its age module by these two columns, which an interview can leave empty. */
function deriveAges(answers: JsonObject): void {
  const years = numberOf(answers.finalAgeInYears);
  if ('ageInDays' in answers && isBlank(answers.ageInDays) && Number.isFinite(years)) {
    // Writes into the object it was given, which is why the caller passes a copy of the answers.
    answers.ageInDays = String(roundHalfToEven(years * 365));
  }
  // Read after the step above, so derived days count too: 0.05 years are 18.25 days, stored as 18,
  // which then sets `age_neonate_days` to 18.
  const days = numberOf(answers.ageInDays);
  // Any filled group column stops the derivation, so a group chosen in the interview is kept.
  const hasNoGroup = [answers.age_neonate_days, answers.age_group, answers.age_adult].every(isBlank);
  if (hasNoGroup && Number.isFinite(days) && days <= LAST_NEONATAL_DAY) {
    answers.age_neonate_days = String(Math.trunc(days));
  }
}

/** Only SmartVA's columns, without personal data and sealed answers; `sid` is the case id. */
export function cleanSmartVaInput(
  answers: JsonObject,
  sid: string,
  sealedFields: readonly string[] = [],
): Record<string, string> {
  // Sealed answers go before the ages are derived; otherwise a sealed age could still show through
  // a derived column.
  const open = Object.fromEntries(Object.entries(answers).filter(([name]) => !sealedFields.includes(name)));
  deriveAges(open);
  const columns = Object.entries(open).filter(([name]) => mayReachEngine(name, sealedFields));
  // `sid` comes last so that it replaces an answer of the same name.
  return { ...Object.fromEntries(columns.map(([name, value]) => [name, textForm(value)])), sid };
}

/**
 * A second gate behind `cleanSmartVaInput`, with the same name rule. It doesn't know the sealed
 * fields, so those must be gone already. The options are copied; the input object is passed on
 * itself.
 */
export function createSmartVaRequest(input: Record<string, string>, options: SmartVaOptions): SmartVaRequest {
  if (!Object.entries(input).every(([name, value]) => isText(value) && mayReachEngine(name))) {
    throw new TypeError('SmartVA input contains an invalid or private field.');
  }
  if (!input.sid?.trim()) throw new TypeError('SmartVA sid is required.');
  if (!isText(options.country) || !options.country.trim()) throw new TypeError('SmartVA country is required.');
  // Real booleans are required: the text `'true'` is refused.
  for (const flag of ['hiv', 'malaria', 'hce', 'freetext'] as const) {
    if (typeof options[flag] !== 'boolean') throw new TypeError(`SmartVA ${flag} option is required.`);
  }
  return { schema_version: 1, input, options: { ...options } };
}
