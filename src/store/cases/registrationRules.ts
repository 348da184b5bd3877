// What a death registration must hold before it is saved. Each broken rule names a field and the key of its message.

import { isRealDay, localIsoDay, padded, utcIsoDay } from '../../lib/dates';
import type { RegistrationFields } from '../../model/cases';
import { correctedNow } from '../../server/phoneClock';
import { normalisePhone } from './phoneNumbers';

export const SEX_VALUES = ['male', 'female', 'undetermined', 'unknown'] as const;
export const MAX_REGISTRATION_AGE = 125;
/** An older age is possible, but the interviewer has to confirm it. */
export const AGE_REVIEW_THRESHOLD = 85;

const ABHA_NUMBER = /^(?:\d{14}|\d{2}-\d{4}-\d{4}-\d{4})$/;
const ABHA_ADDRESS = /^[A-Za-z0-9._]{4,32}@(?:abdm|sbx)$/;
const PARTIAL_DATE = /^\d{4}(?:-(?:0[1-9]|1[0-2]))?$/;
const VISIT_HOUR = 9;

type TestedField =
  | 'deceased_name'
  | 'deceased_sex'
  | 'date_of_death'
  | 'date_of_birth'
  | 'date_of_birth_partial'
  | 'age_years'
  | 'abha_number'
  | 'abha_address'
  | 'informant_phone'
  | 'informant_phone_2';

export type RegistrationIssue =
  | 'errRequired'
  | 'errDate'
  | 'errFutureDate'
  | 'errBirthPrecision'
  | 'errBirthAfterDeath'
  | 'errAge'
  | 'errAbhaNumber'
  | 'errAbhaAddress'
  | 'errPhone';

export interface AgeRange {
  youngestPossibleAge: number;
  oldestPossibleAge: number;
}

type Fields = Pick<RegistrationFields, TestedField>;

const textOf = (fields: Fields, name: TestedField): string => String(fields[name] ?? '').trim();

const isAge = (text: string, least = 0) => /^\d{1,3}$/.test(text) && Number(text) >= least;

/** First and last day on which a person with this full or partial birth date may have been born. */
function birthInterval(text: string): [first: string, last: string] | undefined {
  if (isRealDay(text)) return [text, text];
  if (!PARTIAL_DATE.test(text)) return undefined;
  const [year, month] = text.split('-');
  if (month === undefined) return [`${year}-01-01`, `${year}-12-31`];
  // Day 0 of the next month; set on an existing date, because Date.UTC moves the years 0 to 99.
  const lastDay = new Date(0).setUTCFullYear(Number(year), Number(month), 0);
  return [`${text}-01`, utcIsoDay(new Date(lastDay))];
}

/** Full years between two full dates. */
function yearsBetween(birth: string, death: string): number {
  const years = Number(death.slice(0, 4)) - Number(birth.slice(0, 4));
  return death.slice(5) < birth.slice(5) ? years - 1 : years;
}

/** The ages at death that the birth date allows; undefined without a death date or a usable birth date. */
export function registrationAgeRange(fields: Fields): AgeRange | undefined {
  const death = textOf(fields, 'date_of_death');
  if (!isRealDay(death)) return undefined;
  const interval = birthInterval(textOf(fields, 'date_of_birth') || textOf(fields, 'date_of_birth_partial'));
  if (!interval) return undefined;
  const [first, last] = interval;
  return { youngestPossibleAge: yearsBetween(last, death), oldestPossibleAge: yearsBetween(first, death) };
}

/** Message keys by field; empty when all is well. `today` is `localToday()`. */
export function validateRegistration(fields: Fields, today: string): Partial<Record<TestedField, RegistrationIssue>> {
  const issues: Partial<Record<TestedField, RegistrationIssue>> = {};
  const text = (name: TestedField) => textOf(fields, name);
  const death = text('date_of_death');
  const birth = text('date_of_birth');
  const partial = text('date_of_birth_partial');

  if (!text('deceased_name')) issues.deceased_name = 'errRequired';
  if (!SEX_VALUES.some((sex) => sex === text('deceased_sex'))) issues.deceased_sex = 'errRequired';
  for (const name of ['date_of_death', 'date_of_birth'] as const) {
    const date = text(name);
    if (date && !isRealDay(date)) issues[name] = 'errDate';
    else if (date > today) issues[name] = 'errFutureDate';
  }
  if (partial && !PARTIAL_DATE.test(partial)) issues.date_of_birth_partial = 'errDate';
  if (birth && partial) issues.date_of_birth_partial = 'errBirthPrecision';
  if (!death) issues.date_of_death = 'errRequired';

  if (!issues.date_of_birth && !issues.date_of_death && birth > death) issues.date_of_birth = 'errBirthAfterDeath';
  if (!issues.date_of_birth_partial && !issues.date_of_death && partial) {
    const { length } = partial;
    if (partial > today.slice(0, length)) issues.date_of_birth_partial = 'errFutureDate';
    else if (partial > death.slice(0, length)) issues.date_of_birth_partial = 'errBirthAfterDeath';
  }
  const age = text('age_years');
  if (age && (!isAge(age) || Number(age) > MAX_REGISTRATION_AGE)) issues.age_years = 'errAge';
  if (!issues.date_of_birth && !issues.date_of_birth_partial && !issues.date_of_death) {
    const range = registrationAgeRange(fields);
    if (range && range.youngestPossibleAge > MAX_REGISTRATION_AGE) {
      issues[birth ? 'date_of_birth' : 'date_of_birth_partial'] = 'errAge';
    }
  }

  const abhaNumber = text('abha_number');
  if (abhaNumber && !ABHA_NUMBER.test(abhaNumber)) issues.abha_number = 'errAbhaNumber';
  const abhaAddress = text('abha_address');
  if (abhaAddress && !ABHA_ADDRESS.test(abhaAddress)) issues.abha_address = 'errAbhaAddress';
  for (const name of ['informant_phone', 'informant_phone_2'] as const) {
    if (text(name) && !normalisePhone(text(name))) issues[name] = 'errPhone';
  }
  return issues;
}

export function registrationNeedsAgeConfirmation(fields: Fields): boolean {
  if (isAge(textOf(fields, 'age_years'), AGE_REVIEW_THRESHOLD + 1)) return true;
  return (registrationAgeRange(fields)?.oldestPossibleAge ?? 0) > AGE_REVIEW_THRESHOLD;
}

/**
 * Reports a registration that says nothing about the age. One that was saved like that before (`previous`) may be edited
 * without adding it.
 */
export function registrationAgeInfoIssue(fields: Fields, previous?: Fields | null): 'errBirthOrAge' | undefined {
  const ageInfo = (of: Fields) =>
    textOf(of, 'date_of_birth') || textOf(of, 'date_of_birth_partial') || textOf(of, 'age_years');
  if (ageInfo(fields)) return undefined;
  return previous && !ageInfo(previous) ? undefined : 'errBirthOrAge';
}

/** Nine in the morning of that day on the phone, as UTC; null when it is no date. */
export function visitAt(day: string): string | null {
  if (!isRealDay(day)) return null;
  const visit = new Date(`${day}T${padded(VISIT_HOUR)}:00:00`);
  return Number.isNaN(visit.getTime()) ? null : visit.toISOString();
}

/** Today as YYYY-MM-DD where the phone is, by the server's clock: registrations must not depend on a wrong one. */
export const localToday = (now: Date = correctedNow()): string => localIsoDay(now);
