// The age at death that the dates of a registration imply: exact, or a range when only part of the birth date is known.

import { t } from '../../language/i18n';
import { type Day, daysBetween, lengthOfMonth, readDay } from '../../lib/dates';
import type { RegistrationFields } from '../../model/cases';

export interface RegistrationAgeParts {
  years: number;
  months: number;
  days: number;
}

export interface RegistrationAge {
  /** "days": under 30 days in any case; "calendar": 30 days or more in any case; "mixed": either is possible. */
  kind: 'days' | 'calendar' | 'mixed';
  precision: 'exact' | 'month' | 'year';
  exact: boolean;
  /** The youngest and the oldest possible age. */
  min: RegistrationAgeParts;
  max: RegistrationAgeParts;
}

/** Younger ages are told in days alone. */
const NEWBORN_DAYS = 30;

/** The first and last day of a birth month or year. */
function readPeriod(text: string): { precision: 'month' | 'year'; first: Day; last: Day } | undefined {
  const [, yearText, monthText] = /^(\d{4})(?:-(0[1-9]|1[0-2]))?$/.exec(text) ?? [];
  if (yearText === undefined) return undefined;
  const year = Number(yearText);
  if (monthText === undefined) {
    return { precision: 'year', first: { year, month: 1, day: 1 }, last: { year, month: 12, day: 31 } };
  }
  const month = Number(monthText);
  return {
    precision: 'month',
    first: { year, month, day: 1 },
    last: { year, month, day: lengthOfMonth(year, month) },
  };
}

/** That many months later; a day that the month does not have becomes its last. */
function monthsAfter({ year, month, day }: Day, months: number): Day {
  const index = year * 12 + month - 1 + months;
  const later = { year: Math.floor(index / 12), month: (index % 12) + 1 };
  return { ...later, day: Math.min(day, lengthOfMonth(later.year, later.month)) };
}

function calendarAge(birth: Day, death: Day): RegistrationAgeParts {
  const days = daysBetween(birth, death);
  if (days < NEWBORN_DAYS) return { years: 0, months: 0, days };
  let years = death.year - birth.year;
  if (daysBetween(monthsAfter(birth, 12 * years), death) < 0) years -= 1;
  const anniversary = monthsAfter(birth, 12 * years);
  // Counted from the anniversary as it fell: after 29 February it may be the 28th.
  let months = 12 * (death.year - anniversary.year) + death.month - anniversary.month;
  if (daysBetween(monthsAfter(anniversary, months), death) < 0) months -= 1;
  return { years, months, days: daysBetween(monthsAfter(anniversary, months), death) };
}

type DateFields = Pick<RegistrationFields, 'date_of_death' | 'date_of_birth' | 'date_of_birth_partial'>;

/** Nothing while the dates do not say it. */
export function calculateRegistrationAge(fields: DateFields): RegistrationAge | undefined {
  const death = readDay(fields.date_of_death?.trim() ?? '');
  const full = fields.date_of_birth?.trim();
  const partial = fields.date_of_birth_partial?.trim();
  if (!death || (full && partial)) return undefined;
  if (full) {
    const birth = readDay(full);
    if (!birth || daysBetween(birth, death) < 0) return undefined;
    const age = calendarAge(birth, death);
    const kind = daysBetween(birth, death) < NEWBORN_DAYS ? 'days' : 'calendar';
    return { kind, precision: 'exact', exact: true, min: age, max: age };
  }
  const period = readPeriod(partial ?? '');
  if (!period || daysBetween(period.first, death) < 0) return undefined;
  const { precision, first } = period;
  const last = daysBetween(period.last, death) < 0 ? death : period.last;
  const kind =
    daysBetween(first, death) < NEWBORN_DAYS ? 'days' : daysBetween(last, death) >= NEWBORN_DAYS ? 'calendar' : 'mixed';
  return {
    kind,
    precision,
    exact: false,
    min: calendarAge(last, death),
    max: calendarAge(first, death),
  };
}

export const sameRegistrationAgeParts = (a: RegistrationAgeParts, b: RegistrationAgeParts): boolean =>
  a.years === b.years && a.months === b.months && a.days === b.days;

export function formatRegistrationAge({ kind, exact, min, max }: RegistrationAge): string {
  if (exact) {
    if (kind === 'days') return t('ageAtDeathCalculatedDays', { days: max.days });
    const isRounded = max.years > 0 || max.months > 0;
    return t(isRounded ? 'ageAtDeathCalculated' : 'ageAtDeathCalculatedFull', { ...max });
  }
  const range = {
    minYears: min.years,
    minMonths: min.months,
    minDays: min.days,
    maxYears: max.years,
    maxMonths: max.months,
    maxDays: max.days,
  };
  const sameMonths = min.years === max.years && min.months === max.months;
  if (sameMonths && !sameRegistrationAgeParts(min, max)) return t('ageAtDeathFullRange', range);
  if (kind === 'days') return t('ageAtDeathEstimatedDays', { days: min.days });
  return t(kind === 'mixed' ? 'ageAtDeathMixedRange' : 'ageAtDeathRange', range);
}
