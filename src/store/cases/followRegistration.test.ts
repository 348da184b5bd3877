import { openTestStore, testDraft } from '../../testing/testStore';
import { getDraftRow } from '../drafts/draftLists';
import { createDraftStore } from '../drafts/drafts';
import { initialDataFromPrefill } from '../drafts/prefill';
import { followRegistration, withCorrection } from './followRegistration';
import { prefillFromRegistration } from './registrationPrefill';

const RAM = { deceased_name: 'Ram Rao', deceased_sex: 'male', date_of_death: '2024-03-10', age_years: '61' };
const WITHOUT_AGE = { ...RAM, age_years: undefined };
const BORN = { ...WITHOUT_AGE, date_of_birth: '1962-05-01' };
const YEAR_KNOWN = { ...WITHOUT_AGE, date_of_birth_partial: '1950' };
const filledIn = (registered: object) => initialDataFromPrefill(prefillFromRegistration(registered)) ?? {};

test.each([
  ['who it was', RAM, {}, { ...RAM, deceased_name: 'Rama Bai', deceased_sex: 'female', age_years: '31' }],
  ['an adult to a child', RAM, {}, { ...RAM, age_years: '5' }],
  ['an age to a date of birth, which asks for the date of death anew', RAM, {}, BORN],
  ['a date of birth to an age', BORN, {}, RAM],
  ['the year of birth, and the age that went with it', YEAR_KNOWN, { age_group: 'adult', age_adult: 74 }, RAM],
])('an interview follows a registration that corrects %s', (_, before, derived, now) => {
  const others = { Id10013: 'yes', Id10007: 'Sita' };
  const answers = { ...filledIn(before), ...derived, ...others };
  const corrected = withCorrection(answers, before, now);
  expect(corrected).toEqual({ ...filledIn(now), ...others });
  expect(withCorrection(corrected, now, now)).toBe(corrected);
  expect(withCorrection(corrected, now, before)).toEqual({ ...filledIn(before), ...others });
});

test.each([
  ['the family name', { Id10018: 'Pawar' }, { deceased_name: 'Rama Bai' }, { Id10017: 'Rama' }],
  ['the age', { age_adult: 63 }, { age_years: '5', date_of_death: '2024-03-11' }, { Id10023_b: '2024-03-11' }],
  [
    'the date of death',
    { Id10023_b: '2024-03-01' },
    { age_years: '62', date_of_death: '2024-03-11' },
    { age_adult: 62 },
  ],
  ['a date of birth', { Id10020: 'yes', Id10021: '1960-01-01', Id10023_a: '2024-03-10' }, { age_years: '31' }, {}],
  ['that no birth date is known', { dob_precision: 'neither' }, { age_years: '31' }, { age_adult: 31 }],
])('what was answered in the interview stays: %s', (_, answered, change, followed) => {
  const answers = { ...filledIn(RAM), ...answered };
  expect(withCorrection(answers, RAM, { ...RAM, ...change })).toEqual({ ...answers, ...followed });
});

test('an age that the server adds to a known year of birth replaces none that was answered', () => {
  const answers = { ...filledIn(YEAR_KNOWN), age_group: 'adult', age_adult: 73 };
  expect(withCorrection(answers, YEAR_KNOWN, { ...YEAR_KNOWN, age_years: '74' })).toBe(answers);
});

test('where the questionnaire asks for no year of birth, one that was registered stands in no way', () => {
  const registered = { ...YEAR_KNOWN, age_years: '61' };
  const answers = { Id10020: 'no', age_group: 'adult', age_adult: 61 };
  expect(withCorrection(answers, registered, { ...RAM, age_years: '31' })).toEqual({ ...answers, age_adult: 31 });
  const answered = { ...answers, age_adult: 73 };
  expect(withCorrection(answered, YEAR_KNOWN, RAM)).toBe(answered);
});

test('an interview that followed a correction counts as changed, also when nothing but its page had been', async () => {
  const db = await openTestStore();
  const binding = { projectId: 'P', prefill: prefillFromRegistration(RAM) };
  const store = createDraftStore(db, { projectId: 'P', siteId: 'S', binding });
  const save = () => store.save(testDraft('d1', filledIn(RAM), new Date().toISOString()));
  await save();
  await db.runAsync('UPDATE drafts SET draft_sync_dirty = 0', []);
  await save();
  await followRegistration(db, 'd1', { ...RAM, deceased_name: 'Rama Bai' });
  expect(await getDraftRow(db, 'd1')).toMatchObject({ draft_sync_dirty: 1 });
  await db.closeAsync();
});
