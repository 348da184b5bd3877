/** The age of the deceased, from the answers of a WHO 2022 interview. */

export const DAYS_PER_YEAR = 365.25;
/**
 * 30.4375 days, so that twelve months make exactly one year.
 */
export const DAYS_PER_MONTH = DAYS_PER_YEAR / 12;

export type AgeGroup = 'neonate' | 'infant' | 'child' | 'adult';
export type InterviewAnswers = Readonly<Record<string, unknown>>;

/**
 * Each limit belongs to the older group: 28 days is an infant, 365 a child and 4383 (12 × 365.25)
 * an adult. An unknown age stays unknown, and a negative one counts as a neonate.
 */
export function ageGroupForDays(days: number | null | undefined): AgeGroup | undefined {
  if (days === undefined || days === null) return undefined;
  if (days < 28) return 'neonate';
  if (days < 365) return 'infant';
  return days < 12 * DAYS_PER_YEAR ? 'child' : 'adult';
}

/**
 * Tested before `Number`, which would read a blank answer as 0 and "0x10" as 16.
 */
const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/**
 * Accepts numbers and decimal text. Anything else, and any value that is not finite, such as
 * "1e999", gives undefined.
 */
function numberOf(value: unknown): number | undefined {
  const number = typeof value === 'string' && DECIMAL.test(value.trim()) ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

const textOf = (value: unknown) => String(value ?? '').trim();
const isSet = (value: unknown) => ['1', '1.0', 'true', 'True'].includes(textOf(value));

const CHILD_UNIT_DAYS = new Map([
  ['days', 1],
  ['months', DAYS_PER_MONTH],
  ['years', DAYS_PER_YEAR],
]);

/** The age in days, neither rounded nor checked for its range. */
export function normalizedAgeDays(answers: InterviewAnswers): number | undefined {
  const inDays = (name: string, unitDays = 1) => {
    const number = numberOf(answers[name]);
    return number === undefined ? undefined : number * unitDays;
  };
  // Any readable number of hours means day 0 and outranks every other answer, even an age in
  // years.
  if (inDays('age_neonate_hours') !== undefined) return 0;
  const neonateDays = inDays('age_neonate_days');
  if (neonateDays !== undefined) return neonateDays;

  const days = inDays('ageInDays');
  // Without dates only the entered months tell an infant from a newborn: both are 0 years old.
  const months = inDays('ageInMonths', DAYS_PER_MONTH) ?? inDays('age_child_months', DAYS_PER_MONTH);
  const years = inDays('ageInYears', DAYS_PER_YEAR);
  const otherYears = inDays('ageInYears2', DAYS_PER_YEAR) ?? inDays('finalAgeInYears', DAYS_PER_YEAR);
  if (isSet(answers.isNeonatal) && days !== undefined) return days;
  // For a flagged child, days and then months come before years. With 4 months and 0 years this
  // gives 121.75 days; by years alone the child would be a newborn.
  const flagged = isSet(answers.isChild) ? (days ?? months) : undefined;
  const adult = isSet(answers.isAdult) ? (years ?? otherYears) : undefined;
  // `??` skips what is undefined but keeps 0, which is a valid age. Without a usable flag the
  // order is years, days, months, then the other year fields.
  const calculated = flagged ?? adult ?? years ?? days ?? months ?? otherYears;
  if (calculated !== undefined) return calculated;

  const group = textOf(answers.age_group).toLowerCase();
  if (group === 'adult') return inDays('age_adult', DAYS_PER_YEAR);
  const unit = textOf(answers.age_child_unit).toLowerCase();
  const unitDays = CHILD_UNIT_DAYS.get(unit);
  // The unit is also part of the answer's name: "months" reads `age_child_months`. A unit that is
  // not in the map, such as "weeks", gives no age.
  return group === 'child' && unitDays ? inDays(`age_child_${unit}`, unitDays) : undefined;
}
