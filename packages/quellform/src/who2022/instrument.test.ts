import { validateAnswer } from '../engine/rules';
import type { AnswerMap, AnswerValue, InstrumentDefinition } from '../engine/types';
import { createWhoVa2022Instrument, whoVa2022Instrument } from './index';
import { buildInstrument } from './instrument';
import { whoVa2022Source } from './source';

const names = (instrument: InstrumentDefinition) => instrument.questions.map(({ name }) => name);
const question = (instrument: InstrumentDefinition, name: string) => {
  const found = instrument.questions.find((record) => record.name === name);
  if (!found) throw new Error(`${name} is missing`);
  return found;
};
const after = (instrument: InstrumentDefinition, anchor: string, count: number) => {
  const all = names(instrument);
  return all.slice(all.indexOf(anchor) + 1, all.indexOf(anchor) + 1 + count);
};
const message = (name: string, value: AnswerValue, answers: AnswerMap = {}) =>
  validateAnswer(question(whoVa2022Instrument, name), value, answers)[0]?.message;

test('a build without extensions adds the certificate, the consent mode, the visit note and the outcome', () => {
  const plain = createWhoVa2022Instrument(null);
  const added = names(plain).filter((name) => !whoVa2022Source.questions.some((record) => record.name === name));
  expect(added).toEqual([
    'consent_mode',
    'custom_medical_certificate_upload',
    'visit_address',
    'visit_date',
    'visit_remarks',
    'interview_outcome',
  ]);
  expect(plain.sections.slice(30).map(({ name }) => name)).toEqual(['tamsel_visit_note', 'tamsel_outcome']);
  const upload = question(plain, 'custom_medical_certificate_upload');
  const highest = Math.max(upload.order ?? 0, ...whoVa2022Source.questions.map(({ order = 0 }) => order));
  expect(question(plain, 'consent_mode').order).toBe(highest + 1);
  expect(upload.validation).toBeUndefined();
  expect(createWhoVa2022Instrument(['tamsel_core', 'intake_screen', 'geography', 'unheard_of'])).toEqual(plain);
});

test('the same names give the same text, in any order, and share what is unchanged', () => {
  const again = createWhoVa2022Instrument([
    ...['equity', 'doris_support_whova_2022', 'abha', 'abha', 'medical_records', 'death_summary'],
    ...['narration_language', 'social_autopsy'],
  ]);
  expect(JSON.stringify(again)).toBe(JSON.stringify(whoVa2022Instrument));
  expect(question(again, 'Id10147')).toBe(question(whoVa2022Instrument, 'Id10147'));
});

test('extension questions stand at their anchors and are numbered in the order of the steps', () => {
  expect(after(whoVa2022Instrument, 'Id10018', 2)).toEqual(['abha_number', 'abha_address']);
  expect(after(whoVa2022Instrument, 'Id10476', 3)).toEqual(['narr_language', 'imagenarr', 'Id10477']);
  expect(after(whoVa2022Instrument, 'Id10013', 3)).toEqual(['consent_mode', 'refusal_age_group', 'refusal_sex']);
  expect(after(whoVa2022Instrument, 'Id10021', 4)).toEqual(['dob_precision', 'dob_month_year', 'dob_year', 'Id10022']);
  expect(question(whoVa2022Instrument, 'doris_surgery_type').sectionPath).toEqual(['consented', 'illhistory']);

  const steps = ['consent_mode', 'abha_number', 'narr_language', 'md_available', 'ds_available', 'sa01', 'sa19'];
  const anchored = ['refusal_age_group', 'health_coverage', 'dob_precision', 'Id10366_confirm', 'doris_hours_survived'];
  const last = ['doris_autopsy_findings', 'visit_address', 'visit_remarks', 'interview_outcome'];
  const orders = [...steps, ...anchored, ...last].map((name) => question(whoVa2022Instrument, name).order ?? 0);
  expect(orders).toEqual([...new Set(orders)].sort((a, b) => a - b));

  const section = (name: string) => whoVa2022Instrument.sections.find((record) => record.name === name)?.order ?? 0;
  expect(section('tamsel_documents')).toBe((orders[0] ?? 0) + 1);
  expect(section('socialautopsy')).toBe((orders[6] ?? 0) + 1);
  expect(section('tamsel_visit_note')).toBe(orders[12]);
  expect(section('tamsel_outcome')).toBe(orders.at(-2));
});

test.each([
  [['medical_records'], 32, 'md_available'],
  [['death_summary'], 7, 'ds_available'],
  [['death_summary', 'medical_records'], 39, 'md_available'],
  [['abha'], 0, undefined],
])('documents with %j', (extensions, count, first) => {
  const instrument = createWhoVa2022Instrument(extensions);
  const documents = instrument.questions.filter(({ sectionPath }) => sectionPath.includes('tamsel_documents'));
  expect([documents.length, documents[0]?.name]).toEqual([count, first]);
  expect(instrument.sections.some(({ name }) => name === 'tamsel_documents')).toBe(count > 0);
});

test('the wording of equity choices follows the country, the WHO questions stay as published on request', () => {
  const general = createWhoVa2022Instrument(['equity', 'doris_support_whova_2022'], {
    equityChoiceSet: 'default',
    whoOverrides: false,
  });
  expect(question(general, 'social_group').choices?.map(({ value }) => value)).toEqual([
    'indigenous',
    'ethnic_minority',
    'majority',
    'dk',
    'ref',
  ]);
  for (const name of ['Id10366', 'Id10308', 'Id10340']) {
    expect(question(general, name)).toBe(whoVa2022Source.questions.find((record) => record.name === name));
    expect(question(whoVa2022Instrument, name)).not.toEqual(question(general, name));
  }
  expect(names(general)).toContain('doris_autopsy_findings');
  expect(() => createWhoVa2022Instrument(['equity'], { equityChoiceSet: 'mars' as never })).toThrow('"mars"');
});

test.each([
  ['Id10473', [], 'Cannot add the medical-certificate upload because Id10473 is missing'],
  ['Id10013', [], 'Cannot add the Tamsel consent-mode question because Id10013 is missing'],
  ['Id10476', [], 'Cannot add the Tamsel narration fields because Id10476 is missing'],
  ['Id10018', [], 'Cannot add the Tamsel ABHA fields because Id10018 is missing'],
  ['Id10055', ['equity'], 'Cannot add the equity questions because Id10055 is missing'],
  ['Id10446', ['doris_support_whova_2022'], 'Cannot add the DORIS support questions because Id10446 is missing'],
])('without %s the build stops', (missing, extensions, text) => {
  const questions = whoVa2022Source.questions.filter(({ name }) => name !== missing);
  expect(() => buildInstrument({ ...whoVa2022Source, questions }, extensions)).toThrow(text);
});

const BORN = { Id10020: 'yes', Id10022: 'no' };

test.each<[string, AnswerValue, AnswerMap, string | undefined]>([
  ['Id10024', '2020-01-01', { ...BORN, Id10021: '2020-12-31' }, undefined],
  [
    'Id10024',
    '2020-01-01',
    { ...BORN, Id10021: '2021-01-01' },
    'The year of death cannot be before the year of birth.',
  ],
  [
    'Id10024',
    '2019-01-01',
    { ...BORN, Id10021: '2020-01-01' },
    'The year of death cannot be before the year of birth.',
  ],
  ['Id10024', '2019-01-01', { Id10020: 'no', Id10021: '2020-01-01' }, undefined],
  [
    'Id10023_b',
    '2020-05-01',
    { Id10020: 'no', dob_precision: 'month_year', dob_month_year: '2020-06-01' },
    'The date of death cannot be before the date of birth.',
  ],
  [
    'Id10071',
    '2020-05-01',
    { Id10022: 'yes', Id10023: '2020-05-02' },
    'Date of registration cannot be before the date of death.',
  ],
  ['Id10071', '2999-01-01', {}, 'Date of registration cannot be in the future.'],
  // Born in June 2012 and dead in 2024: perhaps still 11.
  ['age_group', 'child', { ageInDays2: 4231 }, undefined],
  ['age_group', 'child', { ageInDays2: 4383 }, 'This age group does not fit the year of death and the date of birth.'],
  ['md_count', 31, {}, 'Enter a number from 0 to 30'],
  ['ds_count', 6, {}, 'Enter a number from 0 to 5'],
  ['abha_number', '12-3456-7890-1234', {}, undefined],
  ['abha_number', '1234-5678-9012-34', {}, 'Enter the 14-digit ABHA number'],
  ['abha_address', 'asha@abdm', {}, undefined],
  ['abha_address', 'ash@abdm', {}, 'Enter an ABHA address such as name@abdm'],
  ['sa13', '007', {}, undefined],
  ['sa13', '000', {}, 'Kindly enter a valid 1 to 3 digit number.'],
  ['vulnerable_group', ['none'], {}, undefined],
  [
    'vulnerable_group',
    ['none', 'migrant'],
    {},
    "None, Don't know and Prefer not to say cannot be ticked with any other answer.",
  ],
  ['doris_hours_survived', 24, {}, 'Enter 0 to 23 hours'],
  ['doris_hours_survived', 88, {}, undefined],
  ['Id10366', 50, {}, 'Enter the weight in grammes, not kilogrammes. 1 kg = 1,000 g.'],
  ['dob_year', '1899-01-01', {}, 'Cannot be in the future'],
])('%s %j with %j', (name, value, answers, expected) => {
  expect(message(name, value, answers)).toBe(expected);
});
