// The identifiers that a project keeps of its cases: typed, cleaned as the server cleans them, checked against the
// project's rules, and compared to find what changed.

import { isRecord, isText } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import type { CaseIdentifierEntry, IdentifierType } from '../../model/identifiers';
import { ErrorCode } from '../../server/errorCodes';
import { PY_SPACE } from './phoneNumbers';

export type IdentifierIssue = 'length' | 'char_type' | 'pattern' | 'required';

/** Identifier code to value. */
export type IdentifierValues = Record<string, string | null | undefined>;

/** Answers and fields that count as personal data whatever a project says. */
export const PII_FIELDS_FLOOR = [
  'Id10007',
  'Id10010',
  'Id10010a',
  'Id10010b',
  'Id10010c',
  'Id10017',
  'Id10018',
  'Id10055',
  'Id10057',
  'Id10061',
  'Id10062',
  'Id10070',
  'Id10071',
  'Id10072',
  'Id10073',
  'visit_address',
  'visit_remarks',
  'abha_number',
  'abha_address',
] as const;

const CHARACTERS: Record<string, RegExp> = {
  digits: /^[0-9]+$/,
  letters: /^[A-Z]+$/,
  letters_digits: /^[A-Z0-9]+$/,
  letters_digits_hyphen_slash: /^[A-Z0-9/-]+$/,
};

const OUTER_SPACE = new RegExp(`^[${PY_SPACE}]+|[${PY_SPACE}]+$`, 'g');
const SPACE_RUN = new RegExp(`[${PY_SPACE}]+`, 'g');
const FIELD_PREFIX = 'identifiers.';

/** What the field shows while the user types; spaces at the end stay, or no second word could be begun. */
export const typedIdentifier = (text: string): string => text.normalize('NFKC').trimStart().toUpperCase();

/** The shown text, with the place of the caret when the text is not the one that was typed. */
export function typedCaret(
  previous: string,
  selection: { start: number; end: number },
  typed: string,
): { value: string; caret?: number } {
  const value = typedIdentifier(typed);
  if (value === typed) return { value };
  const position = Math.min(Math.max(selection.end + typed.length - previous.length, 0), typed.length);
  return { value, caret: typedIdentifier(typed.slice(0, position)).length };
}

/** The value as the server would store it. */
export const cleanIdentifier = (value: string | null | undefined): string =>
  (value ?? '').normalize('NFKC').replace(OUTER_SPACE, '').replace(SPACE_RUN, ' ').toUpperCase();

export const normaliseIdentifier = (value: string | null | undefined): string | null => cleanIdentifier(value) || null;

function compilePattern(pattern: string): RegExp | undefined {
  for (const flags of ['u', '']) {
    try {
      return new RegExp(`^(?:${pattern})$`, flags);
    } catch {
      // Written for another dialect: tried once more without Unicode rules, then left out.
    }
  }
  return undefined;
}

export function checkIdentifier(
  type: IdentifierType,
  value: string | null | undefined,
): Exclude<IdentifierIssue, 'required'> | undefined {
  const cleaned = cleanIdentifier(value);
  if (!cleaned) return undefined;
  const length = [...cleaned].length;
  if (length < (type.min_length ?? 0) || length > (type.max_length ?? Number.POSITIVE_INFINITY)) return 'length';
  if (type.char_type) {
    const allowed = Object.hasOwn(CHARACTERS, type.char_type) ? CHARACTERS[type.char_type] : undefined;
    if (!allowed?.test(cleaned)) return 'char_type';
  }
  if (type.pattern && compilePattern(type.pattern)?.test(cleaned) === false) return 'pattern';
  return undefined;
}

/** Issues by identifier code; `forReport` also asks for what a new registration must have. */
export function identifierIssues(
  types: readonly IdentifierType[],
  values: IdentifierValues,
  forReport = false,
): Record<string, IdentifierIssue> {
  const issues: [string, IdentifierIssue][] = [];
  for (const type of types) {
    const value = cleanIdentifier(values[type.code]);
    const missing = !value && forReport && type.required_at_report;
    const issue = missing ? 'required' : checkIdentifier(type, value);
    if (issue) issues.push([type.code, issue]);
  }
  return Object.fromEntries(issues);
}

/** The cleaned values; undefined when there is none. */
export function identifiersToSend(values: IdentifierValues): Record<string, string> | undefined {
  const filled = Object.entries(values)
    .map(([code, value]) => [code, cleanIdentifier(value)] as const)
    .filter(([, value]) => value);
  return filled.length > 0 ? Object.fromEntries(filled) : undefined;
}

/** What has to be sent to get from one set of values to the other; null clears an identifier. */
export function identifierChanges(before: IdentifierValues, after: IdentifierValues): Record<string, string | null> {
  const codes = new Set([...Object.keys(before), ...Object.keys(after)]);
  return Object.fromEntries(
    [...codes]
      .filter((code) => cleanIdentifier(before[code]) !== cleanIdentifier(after[code]))
      .map((code) => [code, normaliseIdentifier(after[code])]),
  );
}

export const identifierValues = (entries: readonly CaseIdentifierEntry[] | null | undefined): Record<string, string> =>
  Object.fromEntries(
    (entries ?? []).flatMap(({ code, value }) => (typeof value === 'string' && value ? [[code, value]] : [])),
  );

/** The viewer may know which identifiers a case has, but not their values. */
export const isBadgeOnly = (entries: readonly CaseIdentifierEntry[] | null | undefined): boolean =>
  !!entries?.length && entries.every((entry) => !('value' in entry));

/** The identifier that the server means by a field of its reply. */
const identifierOf = (field: unknown): string | undefined =>
  isText(field) && field.startsWith(FIELD_PREFIX) ? field.slice(FIELD_PREFIX.length) : undefined;

/** The server's refusal by identifier code. */
export function identifierFieldErrors(error: unknown): Record<string, string> {
  const payload = error instanceof ApiError ? error.payload : undefined;
  const fields: unknown[] = Array.isArray(payload?.fields) ? payload.fields : [];
  const message = typeof payload?.error === 'string' ? payload.error : '';
  return Object.fromEntries(
    fields
      .map(identifierOf)
      .filter((code) => code !== undefined)
      .map((code) => [code, message]),
  );
}

/** The server's hints that another case already holds a value, by identifier code. */
export function identifierWarnings(response: unknown): Record<string, string> {
  const warnings: unknown[] = isRecord(response) && Array.isArray(response.warnings) ? response.warnings : [];
  return Object.fromEntries(
    warnings.filter(isRecord).flatMap(({ code, field, message }) => {
      const identifier = code === ErrorCode.IDENTIFIER_IN_USE && identifierOf(field);
      return identifier ? [[identifier, String(message ?? '')]] : [];
    }),
  );
}

/** One value on its own, with the reason in English words. */
export function validateIdentifier(
  value: string | null | undefined,
  type: IdentifierType,
): { valid: true; value: string | null } | { valid: false; error: string } {
  const cleaned = normaliseIdentifier(value);
  const { label, example } = type;
  if (cleaned === null) {
    const required = type.required_at_report ?? type.required_at_registration;
    return required ? { valid: false, error: `${label} is required.` } : { valid: true, value: null };
  }
  switch (checkIdentifier(type, cleaned)) {
    case 'length':
      return { valid: false, error: `${label} must be between ${type.min_length} and ${type.max_length} characters.` };
    case 'char_type':
      return { valid: false, error: `${label} contains characters not permitted for type '${type.char_type}'.` };
    case 'pattern':
      return {
        valid: false,
        error: example?.trim() ? `${label} must look like ${example}.` : `${label} does not match the required format.`,
      };
    default:
      return { valid: true, value: cleaned };
  }
}
