/**
 * The age at death as the answered dates give it, however little of them is known, and the corrections that an entered
 * age may need because it belongs to another group or unit.
 */
import type { AnswerMap, AnswerValue } from '../../engine/types';

type AgeGroup = 'neonate' | 'child' | 'adult';
export type AgeUnit = 'days' | 'months' | 'years';

interface AgeEstimate {
  unit: AgeUnit;
  value: number;
}

export type AgeDerivation =
  | { precision: 'exact'; days: number; group: AgeGroup }
  | { precision: 'years'; years: number; group?: AgeGroup | undefined; minDays: number; maxDays: number }
  | {
      precision: 'months';
      minDays: number;
      maxDays: number;
      /** Where every possible age belongs to it. */
      group?: AgeGroup | undefined;
      /** Where every possible age reads the same in whole units. */
      estimate?: AgeEstimate | undefined;
    };

const DAY_MS = 86_400_000;
const DAYS_IN_YEAR = 365.25;
const DAYS_IN_MONTH = 30.4375;
const LAST_NEONATE_DAY = 27;
/**
 * Twelve years of 365.25 days, so the day on which wholeUnits first gives 12 years is also the
 * first adult day.
 */
const FIRST_ADULT_DAY = 4383;
/**
 * Day 61 is the first that holds two whole months (61 / 30.4375 is just over 2), so a child's age
 * in months starts at 2.
 */
const LAST_DAY_IN_DAYS = 60;
/**
 * Two years of 365.25 days. Whole day counts never equal it: 730 is still told in months, 731 in
 * years.
 */
const FIRST_DAY_IN_YEARS = 730.5;

const groupOfDays = (days: number): AgeGroup =>
  days <= LAST_NEONATE_DAY ? 'neonate' : days < FIRST_ADULT_DAY ? 'child' : 'adult';

/** Years alone leave much open: a baby born in one year and dead in the next lived a day, or nearly two years. */
const groupOfYears = (years: number): AgeGroup | undefined =>
  years >= 13 ? 'adult' : years >= 2 && years <= 11 ? 'child' : undefined;

/**
 * Meant for the child group, but ageDetail also uses it for exact ages of any group: up to 60 days
 * gives days, and adult ages give years.
 */
export const childUnit = (days: number): AgeUnit =>
  days <= LAST_DAY_IN_DAYS ? 'days' : days < FIRST_DAY_IN_YEARS ? 'months' : 'years';

const DAYS_IN: Record<AgeUnit, number> = { days: 1, months: DAYS_IN_MONTH, years: DAYS_IN_YEAR };

/**
 * Rounds down to completed units: 4382 days are 11 years, 4383 days are 12.
 */
export const wholeUnits = (days: number, unit: AgeUnit): number => Math.floor(days / DAYS_IN[unit]);

type DatePrecision = 'day' | 'month' | 'year';

/** The days that a date may mean, counted from 1970. */
interface Period {
  precision: DatePrecision;
  year: number;
  first: number;
  last: number;
}

/**
 * Gives undefined for anything but a YYYY-MM-DD text, which includes a missing answer. Days are
 * counted in UTC, so no change of clocks can make a difference between two dates fractional.
 */
const period = (answer: AnswerValue, precision: DatePrecision): Period | undefined => {
  const match = typeof answer === 'string' ? /^(\d{4})-(\d{2})-(\d{2})$/.exec(answer) : null;
  if (!match) return undefined;
  const [year, month, day] = match.slice(1).map(Number) as [number, number, number];
  const dayNumber = (...date: [year: number, month: number, day: number]) => Date.UTC(...date) / DAY_MS;
  switch (precision) {
    case 'day': {
      const only = dayNumber(year, month - 1, day);
      return { precision, year, first: only, last: only };
    }
    case 'month':
      // Day 0 of the following month is the last day of this one, whatever its length: for
      // "2024-02-01" the period ends on 29 February.
      return { precision, year, first: dayNumber(year, month - 1, 1), last: dayNumber(year, month, 0) };
    case 'year':
      return { precision, year, first: dayNumber(year, 0, 1), last: dayNumber(year, 11, 31) };
  }
};

/**
 * A "yes" in Id10020 takes precedence: the full date is then the sole source, and dob_precision is
 * not consulted even if that date is missing.
 */
const birthPeriod = (data: AnswerMap): Period | undefined => {
  if (data.Id10020 === 'yes') return period(data.Id10021, 'day');
  if (data.dob_precision === 'month_year') return period(data.dob_month_year, 'month');
  return data.dob_precision === 'year' ? period(data.dob_year, 'year') : undefined;
};

/**
 * Unlike a birth, a death is known either to the day or to the year, never to the month. An
 * unanswered Id10022 gives no period.
 */
const deathPeriod = (data: AnswerMap): Period | undefined => {
  if (data.Id10022 === 'yes') return period(data.Id10023, 'day');
  return data.Id10022 === 'no' || data.Id10022 === 'ref' ? period(data.Id10024, 'year') : undefined;
};

/**
 * Expects both ends of the range to lie in the given group. 1537 to 1567 days are 4 years at
 * either end, so the estimate is 4 years; 265 to 295 days are 8 and 9 months, so there is none.
 */
const estimateFor = (group: AgeGroup, minDays: number, maxDays: number): AgeEstimate | undefined => {
  const unit = group === 'neonate' ? 'days' : group === 'adult' ? 'years' : childUnit(minDays);
  // Ends in different units cannot share one number, as with 50 days and 80 days, which is 2
  // months.
  if (group === 'child' && childUnit(maxDays) !== unit) return undefined;
  const value = wholeUnits(minDays, unit);
  return wholeUnits(maxDays, unit) === value ? { unit, value } : undefined;
};

/**
 * Works on the two periods: the longest possible life runs from the first birth day to the last
 * death day, the shortest from the last birth day to the first death day. Exact dates make both
 * the same.
 */
export const deriveAge = (data: AnswerMap): AgeDerivation | undefined => {
  const birth = birthPeriod(data);
  const death = deathPeriod(data);
  if (!birth || !death) return undefined;
  const maxDays = death.last - birth.first;
  // Even the longest reading puts the death before the birth, so the dates contradict each other
  // and no age is given.
  if (maxDays < 0) return undefined;
  if (birth.precision === 'day' && death.precision === 'day') {
    return { precision: 'exact', days: maxDays, group: groupOfDays(maxDays) };
  }
  // Overlapping periods would make this negative: with birth and death both in 2024 the difference
  // is -365 days, which becomes 0.
  const minDays = Math.max(0, death.first - birth.last);
  if (birth.precision === 'year' || death.precision === 'year') {
    // The difference of calendar years, not completed years: 2023 and 2024 give 1, though the life
    // may have lasted from 1 to 730 days. That is why groupOfYears leaves 0, 1 and 12 open.
    const years = death.year - birth.year;
    return { precision: 'years', years, group: groupOfYears(years), minDays, maxDays };
  }
  const group = groupOfDays(minDays);
  // The ends fall into different groups, for example 10 days (neonate) and 40 days (child), so
  // neither a group nor an estimate can be given.
  if (groupOfDays(maxDays) !== group) return { precision: 'months', minDays, maxDays };
  return { precision: 'months', minDays, maxDays, group, estimate: estimateFor(group, minDays, maxDays) };
};

/** Writes a number with its unit: "1 day", "4 years". */
export type UnitWord = (unit: AgeUnit, count: number) => string;

/**
 * Gives undefined when month precision leaves the age without an estimate; callers then show the
 * group alone.
 */
export const ageDetail = (age: AgeDerivation, unitWord: UnitWord): string | undefined => {
  if (age.precision === 'exact') {
    const unit = childUnit(age.days);
    return unitWord(unit, wholeUnits(age.days, unit));
  }
  if (age.precision === 'years') return unitWord('years', age.years);
  return age.estimate && unitWord(age.estimate.unit, age.estimate.value);
};

/**
 * Gives years and months, leaving out a part that is zero, and falls back to days below one month.
 * 1567 days are 4 years (1461 days) with 106 days left, hence 3 months; the last days are dropped.
 */
const longAge = (days: number, unitWord: UnitWord): string => {
  const years = wholeUnits(days, 'years');
  const months = wholeUnits(days - years * DAYS_IN_YEAR, 'months');
  if (years === 0 && months === 0) return unitWord('days', Math.floor(days));
  return [years > 0 && unitWord('years', years), months > 0 && unitWord('months', months)].filter(Boolean).join(' ');
};

/**
 * Ends that read the same are no range worth telling, so they give undefined just as an exact age
 * does.
 */
export const ageRange = (age: AgeDerivation, unitWord: UnitWord): { from: string; to: string } | undefined => {
  if (age.precision === 'exact') return undefined;
  const [from, to] = [longAge(age.minDays, unitWord), longAge(age.maxDays, unitWord)];
  return from === to ? undefined : { from, to };
};

export interface BoundaryFix {
  messageKey: 'fixToNeonate' | 'fixToMonths' | 'fixToAdult' | 'fixToChild';
  actionKey: 'fixToNeonateAction' | 'fixToMonthsAction' | 'fixToAdultAction' | 'fixToChildAction';
  count: number;
  /** In the order of writing; no value clears the answer. */
  set: [question: string, value: AnswerValue][];
}

/**
 * Rounds to the nearest month, where wholeUnits rounds down: 80 days become 3 months here, not 2.
 */
const inMonths = (days: number): [string, AnswerValue][] => [
  ['age_child_unit', 'months'],
  ['age_child_months', Math.max(1, Math.round(days / DAYS_IN_MONTH))],
];

/**
 * Takes whole numbers only, so a count held as text, such as "61", gets no correction. The
 * conditions do not overlap: one question and count lead to at most one fix.
 */
export const boundaryFix = (question: string, count: unknown): BoundaryFix | undefined => {
  if (typeof count !== 'number' || !Number.isInteger(count)) return undefined;
  if (question === 'age_child_days' && count >= 0 && count <= LAST_NEONATE_DAY) {
    return {
      messageKey: 'fixToNeonate',
      actionKey: 'fixToNeonateAction',
      count,
      set: [
        ['age_group', 'neonate'],
        ['age_neonate_days', count],
        ['age_child_days', undefined],
        ['age_child_unit', undefined],
      ],
    };
  }
  if (question === 'age_child_days' && count > LAST_DAY_IN_DAYS) {
    return {
      messageKey: 'fixToMonths',
      actionKey: 'fixToMonthsAction',
      count,
      set: [...inMonths(count), ['age_child_days', undefined]],
    };
  }
  if (question === 'age_child_years' && count >= 12) {
    return {
      messageKey: 'fixToAdult',
      actionKey: 'fixToAdultAction',
      count,
      set: [
        ['age_group', 'adult'],
        ['age_adult', count],
        ['age_child_years', undefined],
        ['age_child_unit', undefined],
      ],
    };
  }
  // From 28 to 60 days the number moves over unchanged as a child's days; from 61 on it is turned
  // into months, the same split that childUnit makes.
  if (question === 'age_neonate_days' && count > LAST_NEONATE_DAY) {
    const asChild: [string, AnswerValue][] =
      count <= LAST_DAY_IN_DAYS
        ? [
            ['age_child_unit', 'days'],
            ['age_child_days', count],
          ]
        : inMonths(count);
    return {
      messageKey: 'fixToChild',
      actionKey: 'fixToChildAction',
      count,
      set: [['age_group', 'child'], ...asChild, ['age_neonate_days', undefined]],
    };
  }
  return undefined;
};
