/** The built-in questionnaire on screen, as an interviewer meets it. */
import { act, screen } from '@testing-library/react';
import { card, drawForm, heading, press, type } from '../testing/form';
import { whoVa2022Instrument } from '../who2022';

/**
 * Throws when the element is missing, so where absence is expected the tests use queryByTestId
 * instead.
 */
const text = (testID: string) => screen.getByTestId(testID).textContent;

test('ages are filled in from the dates, questioned where they disagree, and corrected with one press', async () => {
  // Only the birth month is known, March 2020, but with death on 15 June 2024 any day of that
  // month gives four full years. The group and the age can therefore both be filled in.
  const { session, goToSection } = await drawForm(whoVa2022Instrument, {
    compactFooter: true,
    initialData: {
      Id10013: 'yes',
      Id10020: 'no',
      dob_precision: 'month_year',
      dob_month_year: '2020-03-01',
      Id10022: 'yes',
      Id10023_b: '2024-06-15',
    },
  });
  await goToSection('info_on_deceased');
  expect(heading()).toBe('Information on the Deceased');
  expect(session.data).toMatchObject({ age_group: 'child', age_child_unit: 'years', age_child_years: 4 });
  expect([text('assist-hint-age_group'), text('assist-hint-age_child_years')]).toEqual([
    'Suggested from the dates',
    'Estimated from the dates',
  ]);

  // 8 disagrees with the 4 from the dates, so the form asks and leaves the typed number in place
  // until one of the answers is pressed.
  type('age_child_years', '8');
  expect(text('assist-confirm-age_child_years')).toContain('The dates suggest 4 years. Keep 8?');
  await press('assist-keep-age_child_years');
  expect(screen.queryByTestId('assist-confirm-age_child_years')).toBeNull();
  // The press on keep holds for the question, not just for the 8: even 9, which is further from 4,
  // isn't questioned again.
  type('age_child_years', '5');
  type('age_child_years', '9');
  expect(screen.queryByTestId('assist-confirm-age_child_years')).toBeNull();

  // The group is questioned on its own, although the age beneath it was already confirmed. Taking
  // the suggestion also brings back the hint, as the answer is the dates' own again.
  await press('question-age_group-choice-adult');
  expect(text('assist-confirm-age_group')).toContain('The dates suggest Child (about 4 years). Keep Adult?');
  await press('assist-use-age_group');
  expect([session.data.age_group, text('assist-hint-age_group')]).toEqual(['child', 'Suggested from the dates']);
  // 12 is too old for the child group. The offered fix moves the number to the adult question and
  // changes the group with it, so the child's card goes and no issue is left.
  type('age_child_years', '12');
  await press('assist-fix-action-age_child_years');
  expect(session.data).toMatchObject({ age_group: 'adult', age_adult: 12 });
  expect(card('age_child_years')).toBeNull();
  expect(session.issues).toEqual([]);
});

test('an age that the dates no longer give is taken back, and a newborn of two calendar years is asked about', async () => {
  // Only the birth year is known. A birth in 2021 and a death on 5 January 2024 make two or three
  // full years, a child either way, so the group is settled.
  const { session, goToSection } = await drawForm(whoVa2022Instrument, {
    initialData: {
      Id10013: 'yes',
      Id10020: 'no',
      dob_precision: 'year',
      dob_year: '2021-01-01',
      Id10022: 'yes',
      Id10023_b: '2024-01-05',
    },
  });
  await goToSection('info_on_deceased');
  expect(session.data).toMatchObject({ age_group: 'child', age_child_unit: 'years', age_child_years: 3 });

  // A birth in 2023 could be 31 December, five days before the death, or 1 January, a year before
  // it. That range covers more than one group, so the earlier suggestion is withdrawn and the
  // question is open again.
  await act(async () => session.setAnswer('dob_year', '2023-01-01'));
  expect(session.data.age_group).toBeUndefined();
  expect(session.issues.map(({ question }) => question)).toEqual(['age_group']);
  expect(text('assist-hint-age_group')).toBe('The dates suggest about 5 days to 1 year');
  // The group chosen by hand brings no unit with it, so the question for the years stays hidden.
  await press('question-age_group-choice-child');
  expect([session.data.age_child_unit, card('age_child_years')]).toEqual([undefined, null]);
  await press('question-age_group-choice-neonate');
  type('age_neonate_days', '9');
  // The calculated fields must follow answers given by hand just as they follow suggested ones.
  expect(session.data).toMatchObject({ isNeonatal: '1', ageInDaysNeonate: 9 });

  // What the interviewer answered stays, whatever the dates say.
  await act(async () => session.setAnswer('dob_year', '2021-01-01'));
  // Going to 2021 would suggest a child and coming back to 2023 would withdraw that group, so both
  // ways of overwriting an answer are tried.
  await act(async () => session.setAnswer('dob_year', '2023-01-01'));
  expect(session.data).toMatchObject({ age_group: 'neonate', age_neonate_days: 9 });
});

test('an age that the interviewer has entered keeps the group that the dates gave', async () => {
  const { session, goToSection } = await drawForm(whoVa2022Instrument, {
    initialData: {
      Id10013: 'yes',
      Id10020: 'no',
      dob_precision: 'year',
      dob_year: '1960-01-01',
      Id10022: 'yes',
      Id10023_b: '2024-01-05',
    },
  });
  await goToSection('info_on_deceased');
  type('age_adult', '70');
  // This takes away the birth date on which the group rested. Clearing the group as well would
  // leave the typed 70 without the question it belongs to, so the group has to stay.
  await press('question-dob_precision-choice-neither');
  expect(session.data).toMatchObject({ age_group: 'adult', age_adult: 70, isAdult: '1' });
});

test('an age that the dates no longer give stays once pages that depend on it are answered', async () => {
  const { session, goToSection } = await drawForm(whoVa2022Instrument, {
    initialData: { Id10013: 'yes', Id10020: 'yes', Id10021: '1960-01-01', Id10022: 'no', Id10024: '2024-01-01' },
  });
  await goToSection('info_on_deceased');
  // From here on an answer on another page depends on the age group. Taking the group back would
  // pull the ground from under it.
  await act(async () => session.setAnswer('Id10130', 'yes'));
  await press('question-Id10020-choice-no');
  // Completing is a second chance for the form to drop the suggested age, so the answers are
  // looked at only afterwards. The result of the call itself doesn't matter here.
  await act(async () => void session.complete());
  expect(session.data).toMatchObject({ age_group: 'adult', age_adult: 64, Id10130: 'yes' });
});

test('the narrative tells its language until the interviewer does', async () => {
  const { session, goToSection } = await drawForm(whoVa2022Instrument, { initialData: { Id10013: 'yes' } });
  await goToSection('narrat');
  expect(session.data.narr_language).toBe('english');
  // The questionnaire's own hint and the form give the same advice.
  expect(card('Id10476')?.textContent?.match(/tap the microphone/g)).toHaveLength(1);
  // The Devanagari text replaces the suggested English, since nobody has chosen a language yet.
  type('Id10476', 'उसे बुखार था');
  expect(session.data.narr_language).toBe('hindi');
  await press('question-narr_language-choice-marathi');
  // English text would suggest English again, but the choice of Marathi was made by hand and ends
  // the suggestions.
  type('Id10476', 'It began with a fever');
  expect(session.data.narr_language).toBe('marathi');
});

test.each(['en', 'hi'])(
  'a narrative written when the interview is opened again in "%s" tells its language',
  async (locale) => {
    // The stored language has no narrative beside it. It must still count as a suggestion and not
    // as the interviewer's choice, or the Hindi text below couldn't change it.
    const initialData = { Id10013: 'yes', narr_language: 'english' };
    const { session, goToSection } = await drawForm(whoVa2022Instrument, { initialData, locale });
    await goToSection('narrat');
    expect(session.data.narr_language).toBe('english');
    type('Id10476', 'उसे बुखार था');
    expect(session.data.narr_language).toBe('hindi');
  },
);
