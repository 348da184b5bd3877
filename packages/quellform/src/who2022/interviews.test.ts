import { getInstrumentRuntimeIndex } from '../engine/definition';
import { decodeWhoVaDraft } from '../engine/drafts';
import { createWhoVaSession, type UniversalWhoVaSession } from '../engine/session';
import { withInstrumentTranslation } from '../engine/translations';
import type { AnswerValue, ValidationResult } from '../engine/types';
import { startInterview } from '../testing/interview';
import { whoVa2022Instrument } from './index';

/** Letters of the source form's age groups: N newborn, C child, A adult. */
const AGE_GROUPS = { newborn: 'N', child: 'C', adult: 'A' };
const ONLY_WOMEN = ['pregnancy_women', 'group_maternal', 'deliverytype'];

/** Begins with consent given; every later answer is one that the questionnaire asks for. */
function consentedInterview(answers: Record<string, AnswerValue>) {
  const interview = startInterview(whoVa2022Instrument);
  const tell = (told: Record<string, AnswerValue>) => {
    for (const [name, value] of Object.entries(told)) interview.answer(name, value);
  };
  tell({ Id10013: 'yes', ...answers });
  return { ...interview, tell };
}

function expectOnlySectionsFor(age: keyof typeof AGE_GROUPS, sectionsSeen: ReadonlySet<string>, others: string[] = []) {
  const wrongAge = whoVa2022Instrument.sections.filter(
    ({ ageGroup }) => ageGroup && ageGroup !== 'ALL' && !ageGroup.split('_').includes(AGE_GROUPS[age]),
  );
  expect(wrongAge.length).toBeGreaterThan(2);
  const ruledOut = [...wrongAge.map(({ name }) => name), ...others];
  expect(ruledOut.filter((name) => sectionsSeen.has(name))).toEqual([]);
}

test('a newborn who lived 3 days', () => {
  const interview = consentedInterview({
    Id10019: 'female',
    Id10020: 'yes',
    Id10021: '2024-02-27',
    Id10022: 'yes',
    Id10023_a: '2024-03-01',
  });
  interview.expects('displayAgeNeonate', 'Id10104', 'Id10479', 'Id10383');
  interview.skips('age_group', 'Id10059', 'Id10477', 'Id10125', 'Id10411');
  interview.tell({ Id10104: 'no', Id10109: 'no', Id10110: 'no' });
  interview.expects('Id10114');
  interview.tell({ Id10104: 'yes' });
  interview.skips('Id10114');
  interview.tell({ Id10106: 5, Id10120_0: 3, Id10366_check: 'yes', Id10366: 450 });
  // An illness can't have lasted longer than the baby lived.
  expect(() => interview.answer('Id10120_0', 4)).toThrow();
  interview.tell({ Id10120_0: 2, Id10366_confirm: true, Id10366: 2900 });
  interview.skips('Id10366_confirm');
  const { valid, data } = interview.finish(undefined, { everything: true });
  expect(valid).toBe(true);
  expect(data).toMatchObject({ ageInDays: 3, isNeonatal: '1', isChild: '0', isAdult: '0', Id10120: 2, Id10366: 2900 });
  expectOnlySectionsFor('newborn', interview.sectionsSeen);
});

test('a child of 4 years who died of a burn', () => {
  const interview = consentedInterview({
    Id10019: 'male',
    Id10020: 'yes',
    Id10021: '2019-11-02',
    Id10022: 'yes',
    Id10023_a: '2024-03-01',
    Id10077: 'yes',
    Id10079: 'no',
    Id10082: 'no',
    Id10083: 'dk',
    Id10084: 'no',
    Id10085: 'no',
    Id10086: 'no',
    Id10087: 'no',
    Id10089: 'yes',
  });
  interview.skips('Id10088', 'Id10091', 'Id10099');
  interview.expects('Id10147', 'id10120_unit');
  interview.tell({ Id10077_a: 'less', Id10077_b: true });
  // Death soon after an injury leaves no illness to ask about.
  interview.skips('Id10147', 'id10120_unit', 'Id10408');
  const { valid, data } = interview.finish(undefined, { everything: true });
  expect(valid).toBe(true);
  expect(data).toMatchObject({ isChild: '1', ageInYears: 4, ageInMonthsByYear: 51, Id10089: 'yes' });
  expectOnlySectionsFor('child', interview.sectionsSeen);
});

test('a baby whose date of birth nobody knows', () => {
  const undated = { Id10019: 'male', Id10020: 'no', dob_precision: 'neither', Id10022: 'yes', Id10023_b: '2024-03-01' };
  const strangled = { Id10077: 'yes', Id10079: 'no', Id10082: 'no', Id10083: 'no', Id10084: 'no', Id10085: 'no' };
  const newborn = consentedInterview({ ...undated, age_group: 'neonate', age_neonate_days: 3, ...strangled });
  newborn.tell({ Id10086: 'no', Id10087: 'no', Id10089: 'no', Id10091: 'no', Id10092: 'no', Id10093: 'no' });
  newborn.tell({ Id10096: 'yes', Id10098: 'no' });
  newborn.skips('Id10099');
  newborn.expects('Id10100', 'Id10366_check');

  // Too old for the weight at birth, as far as days can tell: its size is asked for instead.
  const infant = consentedInterview({ ...undated, age_group: 'child', age_child_unit: 'days', age_child_days: 40 });
  infant.skips('Id10366_check');
  infant.expects('Id10363');
  infant.tell({ id10120_unit: 'months', Id10121: 1 });
  expect(() => infant.answer('Id10121', 2)).toThrow();
});

test('a woman who died 10 days after giving birth', () => {
  const interview = consentedInterview({
    Id10019: 'female',
    Id10020: 'yes',
    Id10021: '1996-05-14',
    Id10022: 'yes',
    Id10023_a: '2024-03-01',
    Id10296: 'yes',
    Id10299: 'no',
    Id10305: 'no',
    Id10312: 'no',
    Id10313: 'yes',
    Id10314: 'no',
    Id10306: 'yes',
  });
  interview.expects('Id10329_a', 'Id10337', 'Id10342');
  interview.skips('Id10334', 'Id10310', 'Id10329_b');
  interview.tell({ Id10329_a: 'yes', Id10342: 'no', Id10343: 'no', Id10344: 'yes', Id10340: 'no' });
  const { valid, data } = interview.finish(undefined, { everything: true });
  expect(valid).toBe(true);
  expect(data).toMatchObject({ isAdult: '1', ageInYears: 27, Id10306: 'yes', Id10344: 'yes' });
  expectOnlySectionsFor('adult', interview.sectionsSeen);
});

test('an old man whose dates nobody knows', () => {
  const interview = consentedInterview({
    Id10019: 'male',
    Id10020: 'no',
    dob_precision: 'neither',
    Id10022: 'no',
    Id10024: '2023-01-01',
  });
  interview.skips('Id10021', 'Id10023_a', 'Id10023_b', 'displayAgeAdult', 'Id10411');
  interview.tell({ age_group: 'adult', age_adult: 81 });
  interview.expects('Id10059', 'Id10411', 'Id10125');
  interview.tell({ id10120_unit: 'months', Id10121: 4, Id10194: 'yes', id10196_unit: 'hours', Id10196: 99 });
  const { valid, data } = interview.finish(undefined, { everything: true });
  expect(valid).toBe(true);
  expect(data).toMatchObject({
    isAdult: '1',
    ageInDays: '',
    ageInYears2: 81,
    ageInMonthsByYear: 972,
    Id10120: 120,
    Id10197: '',
  });
  expect(Object.values(data)).not.toContain(Number.NaN);
  expectOnlySectionsFor('adult', interview.sectionsSeen, ONLY_WOMEN);
});

test('an interview taken up again in another language asks the same and keeps every answer', () => {
  const { session, tell } = consentedInterview({
    Id10019: 'male',
    Id10020: 'no',
    dob_precision: 'neither',
    Id10022: 'no',
  });
  tell({ Id10024: '2023-01-01', age_group: 'adult', age_adult: 81, id10120_unit: 'months', Id10121: 4 });
  tell({ Id10476: 'Fever, then cough', Id10477: ['Fever', 'Pneumonia'], Id10147: 'yes', Id10148_units: 'days' });
  const asked = (of: UniversalWhoVaSession) =>
    of.visibleSections().flatMap((section) => of.currentQuestions(section).map(({ name }) => [name, of.data[name]]));
  const before = asked(session);
  // A change of mind hides answers, and gives them back.
  session.setAnswer('Id10013', 'no');
  const times = { createdAt: '2024-03-02T08:00:00.000Z', updatedAt: '2024-03-02T09:00:00.000Z' };
  const draft = { id: 'd', instrumentId: 'va', instrumentVersion: '1', currentSection: 'narrat', ...times };
  const stored = decodeWhoVaDraft(JSON.parse(JSON.stringify({ ...draft, data: session.data })));

  const resumed = createWhoVaSession(whoVa2022Instrument, { initialData: { Id10019: 'female', Id10017: 'Asha' } });
  resumed.replaceData(stored.data);
  resumed.setInstrument(
    withInstrumentTranslation(whoVa2022Instrument, 'hi', { questions: { Id10019: { label: 'लिंग' } } }),
  );
  expect(asked(resumed)).toEqual(asked(session));
  resumed.setAnswer('Id10013', 'yes');
  expect(asked(resumed)).toEqual(before);
});

test('a family that refuses', () => {
  const interview = startInterview(whoVa2022Instrument);
  interview.answer('Id10013', 'no');
  interview.expects('refusal_age_group', 'refusal_sex', 'visit_address');
  interview.skips('consent_mode', 'Id10017', 'Id10476', 'Id10473');
  interview.answer('interview_outcome', 'refused');
  const { valid, data } = interview.finish();
  expect(valid).toBe(true);
  expect(data).toMatchObject({ Id10013: 'no', interview_outcome: 'refused' });
  expect([...interview.sectionsSeen].sort()).toEqual([
    'Interviewer',
    'presets',
    'respondent_backgr',
    'tamsel_outcome',
    'tamsel_visit_note',
  ]);
});

test('a refusal about a registered death asks for no visit note', () => {
  const initialData = { Id10017: 'Asha', Id10019: 'female', Id10020: 'no', Id10022: 'yes', Id10023_b: '2024-03-01' };
  const interview = startInterview(whoVa2022Instrument, { initialData });
  interview.answer('Id10013', 'no');
  interview.skips('visit_address');
});

describe('a corrected answer', () => {
  const { calculatedQuestions } = getInstrumentRuntimeIndex(whoVa2022Instrument);
  const calculatedOf = ({ data }: ValidationResult) => calculatedQuestions.map(({ name }) => [name, data[name]]);
  const BORN_2020 = { Id10020: 'yes', Id10021: '2020-01-01', Id10022: 'yes', Id10023_a: '2024-03-01' };
  const UNDATED = { Id10020: 'no', dob_precision: 'neither', Id10022: 'yes', Id10023_b: '2024-03-01' };
  const MAN_OF_60 = { ...UNDATED, age_group: 'adult', age_adult: 60 };
  const CHILD_OF_4 = { ...UNDATED, age_group: 'child', age_child_unit: 'years', age_child_years: 4 };

  test.each([
    ['a date of birth that is not known after all', BORN_2020, MAN_OF_60],
    ['an age that dates replace', MAN_OF_60, BORN_2020],
    ['a child who was a newborn', CHILD_OF_4, { ...UNDATED, age_group: 'neonate', age_neonate_days: 3 }],
    [
      'a duration whose unit nobody knows',
      { ...MAN_OF_60, Id10147: 'yes', Id10148_units: 'months', Id10148_c: 3 },
      { ...MAN_OF_60, Id10147: 'yes', Id10148_units: 'DK' },
    ],
  ])('%s calculates as if it had never been given', (_, mistaken, right) => {
    const corrected = consentedInterview({ Id10019: 'male', ...mistaken });
    corrected.tell(right);
    const straight = consentedInterview({ Id10019: 'male', ...right });
    expect(calculatedOf(corrected.session.validate())).toEqual(calculatedOf(straight.session.validate()));
    expect(corrected.session.visibleSections()).toEqual(straight.session.visibleSections());
    expect(calculatedOf(corrected.finish())).toEqual(calculatedOf(straight.finish()));
  });

  const NEWBORN = { ...UNDATED, age_group: 'neonate', age_neonate_days: 0 };
  const STILLBORN = { ...NEWBORN, Id10104: 'no', Id10109: 'no', Id10110: 'no', Id10114: 'yes' };

  test.each([
    ['an injury', { ...MAN_OF_60, Id10077: 'yes', Id10077_a: 'less' }, { Id10077: 'no' }, 'Id10077_a'],
    ['a stillbirth, by a cry', STILLBORN, { Id10104: 'yes' }, 'Id10114'],
    ['a stillbirth, by the age', STILLBORN, MAN_OF_60, 'Id10114'],
  ])('gives the symptom pages back when it takes back %s', (_, mistaken, right, hidden) => {
    const { session, tell, skips } = consentedInterview({ Id10019: 'male', ...mistaken });
    skips('Id10147');
    tell({ ...right, Id10147: 'yes' });
    expect(session.data).toHaveProperty(hidden);
    // Or the server would strip the symptoms of an interview that ends early.
    session.dropIgnoredAnswers();
    expect(session.data).not.toHaveProperty(hidden);
  });

  test('comes back with its question, until an interview that ends early drops it', () => {
    const { session, tell } = consentedInterview({ Id10019: 'male', ...BORN_2020 });
    tell(MAN_OF_60);
    tell({ Id10020: 'yes' });
    expect(session.data).toMatchObject({ Id10021: '2020-01-01', ageInYears2: 4, isChild: '1' });
    tell({ Id10020: 'no', Id10411: 'yes' });
    // A section's condition hides answers without taking them from the calculations.
    session.setAnswer('Id10013', 'no');
    const { Id10021: _born, Id10023_a: _died, ...kept } = session.data;
    session.dropIgnoredAnswers();
    expect(session.data).toEqual(kept);
    expect(kept).toMatchObject({ ageInYears2: 60, isAdult: '1', Id10411: 'yes' });
  });
});
