/*
 * Pins the age rules at their borders: table rows feed answer maps or entered counts to the
 * functions and compare what comes back. Three small builders produce the answer maps, one for
 * each precision in which a birth date can be known, and the cases for deriving an age and for
 * wording its range both draw on them. Corrections to an entered age and the guess at the
 * narrative's language have tables of their own. The tests share no state, so they may run in any
 * order.
 */
import type { AnswerMap } from '../../engine/types';
import { ageRange, boundaryFix, deriveAge } from './age';
import { narrativeLanguage } from './assistRules';

const born = (date: string, death: string): AnswerMap => ({
  Id10020: 'yes',
  Id10021: date,
  Id10022: 'yes',
  Id10023: death,
});
/**
 * Month precision reads just the year and month, so the appended day has no effect on the result.
 */
const bornInMonth = (month: string, death: string): AnswerMap => ({
  Id10020: 'no',
  dob_precision: 'month_year',
  dob_month_year: `${month}-01`,
  Id10022: 'yes',
  Id10023: death,
});
/**
 * Without Id10020 the birth date falls to dob_precision, and "ref" makes the death date a bare
 * year.
 */
const years = (birth: number, death: number): AnswerMap => ({
  dob_precision: 'year',
  dob_year: `${birth}-01-01`,
  Id10022: 'ref',
  Id10024: `${death}-01-01`,
});

// Neighbouring rows sit on either side of a border: 27 and 28 days split neonate from child, 4382
// and 4383 days split child from adult. A death before the birth, or a missing date, gives no age
// at all.
test.each<[AnswerMap, object | undefined]>([
  [born('2024-01-01', '2024-01-28'), { days: 27, group: 'neonate' }],
  [born('2024-01-01', '2024-01-29'), { days: 28, group: 'child' }],
  [born('2000-01-01', '2011-12-31'), { days: 4382, group: 'child' }],
  [born('2000-01-01', '2012-01-01'), { days: 4383, group: 'adult' }],
  [born('2024-01-02', '2024-01-01'), undefined],
  [{ ...born('2024-01-01', '2024-01-28'), Id10023: undefined }, undefined],
  [bornInMonth('2024-01', '2024-02-10'), { minDays: 10, maxDays: 40 }],
  [
    bornInMonth('2020-03', '2024-06-15'),
    { minDays: 1537, maxDays: 1567, group: 'child', estimate: { unit: 'years', value: 4 } },
  ],
  [bornInMonth('2023-05', '2024-02-20'), { minDays: 265, maxDays: 295, group: 'child', estimate: undefined }],
  [years(2010, 2024), { years: 14, group: 'adult' }],
  [years(2012, 2024), { years: 12, group: undefined }],
  [years(2022, 2024), { years: 2, group: 'child' }],
  [years(2023, 2024), { years: 1, group: undefined, minDays: 1, maxDays: 730 }],
  [years(2024, 2024), { years: 0, group: undefined, minDays: 0 }],
])('%j is %j', (answers, expected) => {
  const age = deriveAge(answers);
  if (expected) expect(age).toMatchObject(expected);
  else expect(age).toBeUndefined();
});

test('a range of ages names years and months', () => {
  const range = (answers: AnswerMap) => {
    const age = deriveAge(answers);
    return age && ageRange(age, (unit, count) => `${count} ${unit}`);
  };
  // The 40 days at the upper end hold one whole month of 30.4375 days; the remainder is dropped,
  // while 10 days hold no month and stay days.
  expect(range(bornInMonth('2024-01', '2024-02-10'))).toEqual({ from: '10 days', to: '1 months' });
  expect(range(bornInMonth('2023-05', '2024-02-20'))).toEqual({ from: '8 months', to: '9 months' });
  expect(range(born('2024-01-01', '2024-01-28'))).toBeUndefined();
});

test.each<[question: string, count: unknown, set: object | undefined]>([
  [
    'age_child_days',
    27,
    { age_group: 'neonate', age_neonate_days: 27, age_child_days: undefined, age_child_unit: undefined },
  ],
  ['age_child_days', 28, undefined],
  ['age_child_days', 61, { age_child_unit: 'months', age_child_months: 2, age_child_days: undefined }],
  ['age_child_years', 11, undefined],
  ['age_child_years', 12, { age_group: 'adult', age_adult: 12, age_child_years: undefined, age_child_unit: undefined }],
  [
    'age_neonate_days',
    28,
    { age_group: 'child', age_child_unit: 'days', age_child_days: 28, age_neonate_days: undefined },
  ],
  [
    'age_neonate_days',
    61,
    { age_group: 'child', age_child_unit: 'months', age_child_months: 2, age_neonate_days: undefined },
  ],
  ['age_neonate_days', '61', undefined],
])('%s of %s', (question, count, set) => {
  // Turning the pairs into an object leaves their order out of the comparison.
  const fix = boundaryFix(question, count);
  expect(fix && Object.fromEntries(fix.set)).toEqual(set);
});

// Letters outweigh the locale once something is written: the first row has seven Devanagari
// characters against five Latin ones. A tie of two against two, or digits alone, names no
// language.
test.each<[narrative: string, locale: string, language: string | undefined]>([
  ['बुखार था fever', 'mr', 'hindi'],
  ['  ', 'mr-IN', 'marathi'],
  ['', 'ta', undefined],
  ['ab কখ', 'en', undefined],
  ['123', 'en', undefined],
])('the language of "%s" in %s is %s', (narrative, locale, language) => {
  expect(narrativeLanguage(narrative, locale)).toBe(language);
});
