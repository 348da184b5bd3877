/*
 * Runs the rules for saving a death registration against fixed days. A table merges small changes
 * into one valid death and expects the exact set of issues, so an extra issue fails a row as
 * surely as a missing one. The later tests cover what those issues leave out: the span of possible
 * ages, the confirmation of high ones, a registration without any age, and the hour of a visit.
 */
import {
  localToday,
  registrationAgeInfoIssue,
  registrationAgeRange,
  registrationNeedsAgeConfirmation,
  validateRegistration,
  visitAt,
} from './registrationRules';

/**
 * Passed in explicitly, so the future checks do not depend on the clock. It lies in a later month
 * than the death, which lets "2024-04" be after the death without being in the future.
 */
const TODAY = '2024-05-01';
const DEATH = { deceased_name: 'Asha', deceased_sex: 'unknown', date_of_death: '2024-03-10' };

// Partial dates are compared only as far as they go: "2024-03" equals the month of death and
// passes. In "two birth dates" the malformed "x" first gets `errDate`, which `errBirthPrecision`
// then replaces. The year 1890 fails because even a birth on its last day gives 133 years, above
// the limit of 125.
test.each<[string, Record<string, string>, Record<string, string>]>([
  ['all is well', { age_years: '125', abha_number: '12-3456-7890-1234', informant_phone: '+91 98765 43210' }, {}],
  [
    'nothing is filled',
    { deceased_name: ' ', deceased_sex: '', date_of_death: '' },
    {
      deceased_name: 'errRequired',
      deceased_sex: 'errRequired',
      date_of_death: 'errRequired',
    },
  ],
  ['no such day', { date_of_death: '2023-02-29' }, { date_of_death: 'errDate' }],
  ['death tomorrow', { date_of_death: '2024-05-02' }, { date_of_death: 'errFutureDate' }],
  ['birth tomorrow', { date_of_birth: '2024-05-02' }, { date_of_birth: 'errFutureDate' }],
  ['birth after death', { date_of_birth: '2024-03-11' }, { date_of_birth: 'errBirthAfterDeath' }],
  [
    'birth in a month after death',
    { date_of_birth_partial: '2024-04' },
    { date_of_birth_partial: 'errBirthAfterDeath' },
  ],
  ['birth in the month of death', { date_of_birth_partial: '2024-03' }, {}],
  ['birth next year', { date_of_birth_partial: '2025' }, { date_of_birth_partial: 'errFutureDate' }],
  ['month 13', { date_of_birth_partial: '2023-13' }, { date_of_birth_partial: 'errDate' }],
  [
    'two birth dates',
    { date_of_birth: '2000-01-01', date_of_birth_partial: 'x' },
    {
      date_of_birth_partial: 'errBirthPrecision',
    },
  ],
  ['age 126', { age_years: '126' }, { age_years: 'errAge' }],
  ['age 12.5', { age_years: '12.5' }, { age_years: 'errAge' }],
  ['born 126 years before', { date_of_birth: '1898-03-10' }, { date_of_birth: 'errAge' }],
  ['born in a year too long ago', { date_of_birth_partial: '1890' }, { date_of_birth_partial: 'errAge' }],
  [
    'wrong health account',
    { abha_number: '123-45', abha_address: 'abc@abdm' },
    {
      abha_number: 'errAbhaNumber',
      abha_address: 'errAbhaAddress',
    },
  ],
  ['nine digits', { informant_phone_2: '987654321' }, { informant_phone_2: 'errPhone' }],
])('a registration is checked: %s', (_, fields, issues) => {
  expect(validateRegistration({ ...DEATH, ...fields }, TODAY)).toEqual(issues);
});

test('a partial birth date gives the span of possible ages, and a high one wants confirmation', () => {
  const born = (date_of_birth_partial: string) => ({ ...DEATH, date_of_birth_partial });
  // Born on 31 December 1938 the person had not reached that year's birthday by 10 March 2024,
  // hence 85; born on 1 January it is 86.
  expect(registrationAgeRange(born('1938'))).toEqual({ youngestPossibleAge: 85, oldestPossibleAge: 86 });
  // February 1999 ends on the 28th, the very day of the month on which the death falls, so even
  // the latest birth gives 24. An interval running to a 29th would give 23.
  expect(registrationAgeRange({ date_of_death: '2023-02-28', date_of_birth_partial: '1999-02' })).toEqual({
    youngestPossibleAge: 24,
    oldestPossibleAge: 24,
  });
  expect(registrationAgeRange({ date_of_birth: '1938-01-01' })).toBeUndefined();
  // Confirmation starts above 85 and looks at the oldest possible age, so 1938 with its span of 85
  // to 86 needs it. The two bare ages have no death date and are judged by `age_years` alone.
  expect(
    [born('1938'), born('1950'), { age_years: '86' }, { age_years: '85' }].map(registrationNeedsAgeConfirmation),
  ).toEqual([true, false, true, false]);
});

test('a registration saved without any age may be edited without one', () => {
  expect(registrationAgeInfoIssue(DEATH)).toBe('errBirthOrAge');
  // The earlier version had an age, so removing it is reported; a previous age of blanks counts as
  // none.
  expect(registrationAgeInfoIssue(DEATH, { age_years: '40' })).toBe('errBirthOrAge');
  expect(registrationAgeInfoIssue(DEATH, { age_years: ' ' })).toBeUndefined();
  expect(registrationAgeInfoIssue({ date_of_birth_partial: '1950' })).toBeUndefined();
});

test('days are days on the phone', () => {
  expect(visitAt('2023-02-29')).toBeNull();
  // `visitAt` returns UTC, whose hour and even day may differ from the local ones. Reading it back
  // through local getters restores the day and nine o'clock.
  const visit = new Date(visitAt('2024-02-29') ?? '');
  expect([localToday(visit), visit.getHours(), visit.getMinutes()]).toEqual(['2024-02-29', 9, 0]);
});
