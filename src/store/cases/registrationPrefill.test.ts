/*
 * Follows one full registration through to the finished prefill, then probes the age limits, the
 * refusal of a nameless registration and the joining of residences.
 */
import { joinResidence, prefillFromRegistration } from './registrationPrefill';

test('a registration prefills its interview', () => {
  const prefill = prefillFromRegistration(
    {
      deceased_name: ' Asha  Devi Rao ',
      deceased_sex: 'unknown',
      date_of_death: '2024-03-10',
      age_years: '12',
      date_of_birth_partial: '1938-04',
      address: 'Near the well',
      address_village_ward: 'Rampur',
      remarks: 'Blue door',
      informant_name: 'Ravi',
    },
    { id: ' u1 ', name: 'Zoë' },
  );
  // The name is split on runs of spaces, yet `registered` keeps the double space and the sex
  // "unknown", since it holds the trimmed texts as registered. The missing day of birth becomes
  // 01.
  expect(prefill).toEqual({
    interviewer: { name: 'Zoe', id: 'u1' },
    deceased: {
      givenNames: 'Asha',
      surname: 'Devi Rao',
      sex: 'undetermined',
      dateOfDeath: '2024-03-10',
      ageInYears: 12,
    },
    answers: {
      age_group: 'adult',
      age_adult: 12,
      Id10020: 'no',
      dob_precision: 'month_year',
      dob_month_year: '1938-04-01',
      Id10055: 'Rampur, Near the well',
      Id10007: 'Ravi',
    },
    lockedQuestionNames: ['Id10010', 'Id10010c'],
    registered: {
      deceased_name: 'Asha  Devi Rao',
      deceased_sex: 'unknown',
      date_of_death: '2024-03-10',
      date_of_birth_partial: '1938-04',
      age_years: '12',
    },
  });
  const answersAt = (age_years: string, more = {}) =>
    prefillFromRegistration({ deceased_name: 'Asha', age_years, ...more }).answers;
  expect(answersAt('11')).toEqual({ Id10020: 'no', age_group: 'child', age_child_unit: 'years', age_child_years: 11 });
  // 0 and 120 lie just outside the ages that set answers, and at 40 the full birth date makes the
  // age be ignored.
  expect([answersAt('0'), answersAt('120'), answersAt('40', { date_of_birth: '1980-01-01' })]).toEqual([{}, {}, {}]);
  expect(() => prefillFromRegistration({ refusal_only: true })).toThrow();
  // A residence that already begins with the base is not joined to it again.
  expect([joinResidence('A', 'A, B'), joinResidence('A', 'B'), joinResidence('A')]).toEqual(['A, B', 'A; B', 'A']);
});
