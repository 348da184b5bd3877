/*
 * Checks the path from a death date and a birth date, whole or partial, to the sentence that tells
 * the age. Most of the cases go through one helper that calculates and formats in one step, so
 * they pin the day arithmetic and the choice of text together. Others look at the calculated
 * parts, or at inputs that must give no age.
 */
import { setUiLocale } from '../../language/i18n';
import { calculateRegistrationAge, formatRegistrationAge } from './registrationAge';

const ageOf = (death: string, birth: string) => {
  const age = calculateRegistrationAge({
    date_of_death: death,
    [birth.length === 10 ? 'date_of_birth' : 'date_of_birth_partial']: birth,
  });
  return age && formatRegistrationAge(age);
};

// The 2050 row shows a range within one month count: born 1 February 2000 gives 30 days past the
// month, while born on the 29th counts from 28 February 2050 and gives 3.
test.each([
  ['2024-06-15', '1950-06-20', 'Calculated age at death: 73 years, 11 months.'],
  ['2024-06-15', '2024-06-15', 'Calculated age at death: 0 days.'],
  ['2024-03-01', '2024-02-01', 'Calculated age at death: 29 days.'],
  ['2024-01-31', '2024-01-01', 'Calculated age at death: 0 years, 0 months, 30 days.'],
  ['2024-02-29', '2024-01-30', 'Calculated age at death: 0 years, 1 months.'],
  ['2001-02-28', '2000-02-29', 'Calculated age at death: 1 years, 0 months.'],
  ['2024-06-15', '1950', 'Estimated age at death: 73 years, 5 months to 74 years, 5 months.'],
  ['2024-06-15', '1950-06', 'Estimated age at death: 73 years, 11 months to 74 years, 0 months.'],
  ['2024-06-15', '2024', 'Estimated age at death: 0 days to 0 years, 5 months, 14 days.'],
  ['2024-01-31', '2024', 'Estimated age at death: 0 years, 0 months, 0 days to 0 years, 0 months, 30 days.'],
  ['2050-03-31', '2000-02', 'Estimated age at death: 50 years, 1 months, 3 days to 50 years, 1 months, 30 days.'],
  ['2024-06-01', '2024-06', 'Estimated age at death: 0 days.'],
])('died %s, born %s: %s', (death, birth, text) => {
  setUiLocale('en');
  expect(ageOf(death, birth)).toBe(text);
});

test('months count from the anniversary as it fell, and early years are not those of the last century', () => {
  // The anniversary falls on 28 February 2001 and a month later is 28 March, which leaves 2 days;
  // counting from the 29th would leave 1.
  expect(calculateRegistrationAge({ date_of_death: '2001-03-30', date_of_birth: '2000-02-29' })?.max).toEqual({
    years: 1,
    months: 1,
    days: 2,
  });
  // JavaScript's Date constructor takes years 0 to 99 as 1900 to 1999.
  expect(calculateRegistrationAge({ date_of_death: '0100-01-01', date_of_birth: '0004-02-29' })?.max.years).toBe(95);
});

test.each([
  ['2024-02-30', '1950-01-01'],
  ['2024-6-15', '1950-01-01'],
  ['2024-06-15', '2024-06-16'],
  ['2024-06-15', '2024-07'],
  ['2024-06-15', '1950-13'],
  ['2024-06-15', '2024-1'],
  ['2024-06-15', ''],
])('died %s, born "%s": no age', (death, birth) => expect(ageOf(death, birth)).toBeUndefined());
