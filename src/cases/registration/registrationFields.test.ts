/*
 * Checks how registered deaths are read into form fields, and what is then derived from those
 * fields: the position, the birth mode and whether anything was entered. Both shapes of a death,
 * nested and flat, must end in the same fields, and malformed ones must throw.
 */
import { birthModeFor, fixFrom, hasContent, registrationFieldsFromCase, sameFix } from './registrationFields';

const ids = { death_id: 'd', project_id: 'p', site_id: 's' };

test('a death reads the same from a case as from a line of the registered deaths', () => {
  // The empty phone inside the informant record wins over the number beside it, because a nested
  // record is read alone.
  const nested = registrationFieldsFromCase({
    ...ids,
    deceased: { name: 'Radha Bai', age_years: 42, sex: null },
    household_address: { landmark: 'Well' },
    informant: { phone: '' },
    informant_phone: '9876543210',
    identifiers: [{ code: 'crs', label: 'CRS', value: '12' }],
  });
  // A list or null in place of a record counts as no record, so the flat names are read.
  const flat = registrationFieldsFromCase({
    ...ids,
    deceased: [],
    deceased_name: 'Radha Bai',
    age_years: 42,
    address_landmark: 'Well',
    informant: null,
    informant_phone: '',
    identifiers: [{ code: 'crs', label: 'CRS', value: '12' }],
  });
  expect(nested).toEqual(flat);
  expect(nested).toMatchObject({ deceased_name: 'Radha Bai', age_years: '42', deceased_sex: '', informant_phone: '' });
});

// An age given as text and a remark given as a number are refused, not converted.
test.each([
  { ...ids, site_id: undefined },
  { ...ids, death_id: '' },
  { ...ids, deceased: { age_years: '42' } },
  { ...ids, remarks: 7 },
  null,
])('a case that is not one is refused: %j', (found) => {
  expect(() => registrationFieldsFromCase(found)).toThrow('malformed_registration');
});

test('a position stands with the address or beside it; one that differs only in accuracy is another', () => {
  const fix = { latitude: 1, longitude: 2, accuracy_m: null };
  // An accuracy that is no number becomes null without costing the position.
  expect(fixFrom({ household_address: { address: 'x' }, ...fix, accuracy_m: '5' })).toEqual(fix);
  // The latitude key in the address is enough to choose the address, so the position beside it is
  // not used.
  expect(fixFrom({ household_address: { latitude: null }, ...fix })).toBeNull();
  expect([sameFix(null, null), sameFix(null, fix), sameFix(fix, { ...fix, accuracy_m: 5 })]).toEqual([
    true,
    false,
    false,
  ]);
});

test('what is known of the birth date follows from what is stored', () => {
  expect(birthModeFor({ date_of_birth_partial: ' 1950 ' })).toBe('year');
  expect(birthModeFor({ date_of_birth_partial: '1950-07' })).toBe('month-year');
  // A month of one digit fits neither pattern, so the age decides.
  expect(birthModeFor({ date_of_birth_partial: '1950-3', age_years: '70' })).toBe('unknown');
  expect(birthModeFor({})).toBe('exact');
  expect([hasContent({ remarks: ' ', identifiers: { a: ' ' } }), hasContent({ identifiers: { a: '1' } })]).toEqual([
    false,
    true,
  ]);
});
