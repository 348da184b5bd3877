/*
 * Runs the form functions on plain objects, without a server or a rendered page. A form begins
 * empty or is read from one stored record, goes through a few edits, and is then checked and
 * turned into a request body or a list of differences. The checks get a fixed day as today, so
 * their results don't depend on the clock.
 */
import type { IdentifierType } from '../../model/identifiers';
import {
  emptyForm,
  formOfRecord,
  formProblems,
  hasInformantData,
  type RegistrationForm,
  registrationBody,
  registrationChanges,
  withBirthMode,
  withField,
} from './registrationForm';

const TYPES = [
  { code: 'DRN', label: 'Number', min_length: 1, max_length: 9, required_at_report: true },
] as IdentifierType[];
const NEW = emptyForm({ project_id: 'RIVER', site_id: 'R1', org_unit_id: '' });
/**
 * `OLD` is a code that `TYPES` doesn't list, and the required `DRN` is absent, so an untouched
 * correction must pass although a new registration would not.
 */
const RECORD = {
  death_id: 'd1',
  project_id: 'RIVER',
  site_id: 'R1',
  state: 'registered',
  deceased: { name: 'Ramesh', sex: 'male', date_of_death: '2026-01-05', age_years: 61 },
  household_address: { latitude: 1, longitude: 2 },
  informant: { name: 'Sunita', phone: '12345' },
  abha_number: '12345',
  identifiers: [{ code: 'OLD', value: '7' }],
};
const edit = (changes = {}) => formOfRecord({ ...RECORD, ...changes }, { kind: 'case' });
const changesOf = (form: RegistrationForm) => form.edited && registrationChanges(form, form.edited, TYPES);

test('a coarser birth date keeps what it can, a finer one starts empty, and the age goes with "unknown"', () => {
  const year = withBirthMode(withField(NEW, 'date_of_birth', '1950-03-12'), 'year');
  // Going to "year" cuts 1950-03-12 to 1950 and moves it to the partial field. Going back finds no
  // day in 1950, and an empty value leaves its key out altogether.
  expect([year.fields, withBirthMode(year, 'exact').fields]).toEqual([{ date_of_birth_partial: '1950' }, {}]);
  const aged = withField(withBirthMode(year, 'unknown'), 'age_years', '61');
  expect([withBirthMode(aged, 'unknown').fields, withBirthMode(aged, 'year').fields]).toEqual([
    { age_years: '61' },
    {},
  ]);
});

test('a new registration needs its birth details and required numbers, and sends only what is filled in', () => {
  const fields = { deceased_name: ' Ramesh ', deceased_sex: 'male', date_of_death: '2026-01-05', remarks: ' ' };
  // `OTHER_PROJECT` is no code of `TYPES`, so it is neither checked nor sent.
  const form = { ...NEW, fields, identifiers: { OTHER_PROJECT: '1' } };
  expect(formProblems(form, TYPES, '2026-02-01')).toEqual({
    errors: { date_of_birth: 'errBirthOrAge' },
    identifierErrors: { DRN: expect.any(String) },
  });
  // `toEqual` ignores keys that are undefined, such as `consent` here.
  expect(registrationBody(form, TYPES)).toEqual({
    project_id: 'RIVER',
    site_id: 'R1',
    deceased_name: 'Ramesh',
    deceased_sex: 'male',
    date_of_death: '2026-01-05',
  });
  // The year is compared as text: "0026-01-05" sorts before "1900".
  const typedShort = withField(form, 'date_of_death', '0026-01-05');
  expect(formProblems(typedShort, TYPES, '2026-02-01').errors).toMatchObject({ date_of_death: 'errDate' });
});

test('a correction sends what changed, and is not held up by what was wrong before', () => {
  const form = edit();
  expect([changesOf(form), hasInformantData(form)]).toEqual([{}, false]);
  expect(formProblems(form, TYPES, '2026-02-01')).toEqual({ errors: {}, identifierErrors: {} });

  // The record has an age but no birth date, so "year" starts empty and the age is sent as '' to
  // clear it. A removed position is sent as three nulls.
  const changed = { ...withField(withBirthMode(form, 'year'), 'informant_phone', '123456'), position: null };
  expect(hasInformantData(changed)).toBe(true);
  expect(formProblems(changed, TYPES, '2026-02-01').errors).toEqual({
    informant_phone: 'errPhone',
    date_of_birth_partial: 'errBirthOrAge',
  });
  expect(changesOf(changed)).toEqual({
    age_years: '',
    informant_phone: '123456',
    latitude: null,
    longitude: null,
    accuracy_m: null,
  });
});

test.each([{ state: 'submitted' }, { details_pending: true }, { other_complete_interview: true }])(
  'a case with %j is locked',
  (changes) => expect([edit().edited?.locked, edit(changes).edited?.locked]).toEqual([false, true]),
);
