/*
 * Drafts are tested on their way through decoding, storing and loading, together with draft ids
 * and the answers derived from a registration. The decoder cases vary one valid stored record, so
 * each refusal comes from a single altered field. The store runs on a plain map in place of the
 * browser's storage, which lets the test look at the keys.
 */
import {
  createDraftId,
  createLocalStorageDraftStore,
  createWhoVaInitialDataFromPrefill,
  decodeWhoVaDraft,
  type WhoVaDraft,
  type WhoVaPrefill,
} from './drafts';
import type { AnswerMap } from './types';

/**
 * Has neither a schema version nor a form version, so that decoding must supply both. The answers
 * cover a list, an object and null, which are all allowed.
 */
const stored = {
  id: 'd1',
  instrumentId: 'va',
  instrumentVersion: '1',
  currentSection: 'opening',
  createdAt: '2024-05-05T12:00:00.000Z',
  updatedAt: '2024-05-05T12:10:00.000Z',
  data: { a: ['x'], photo: { uri: 'u' }, gone: null, Id10073: '9876543210' },
};

test('a stored draft is completed, masked and stripped of foreign fields', () => {
  // `locale` is not a field of a draft and disappears. The ten digits come back as nine X and the
  // last three digits.
  expect(decodeWhoVaDraft({ ...stored, locale: 'hi' })).toEqual({
    ...stored,
    schemaVersion: 1,
    formVersion: '2022',
    data: { ...stored.data, Id10073: 'XXXXXXXXX210' },
  });
});

// 'yesterday' is a proper text and fails only as a timestamp, whereas 5 already fails as a text. A
// form version of null is refused, although a missing one is filled in.
test.each([
  [[], 'must be an object'],
  [{ ...stored, schemaVersion: '1' }, "Unsupported WHO VA draft schema version '1'"],
  [{ ...stored, id: ' ' }, 'has an invalid id'],
  [{ ...stored, updatedAt: 5 }, 'has an invalid updatedAt'],
  [{ ...stored, createdAt: 'yesterday' }, 'has invalid timestamps'],
  [{ ...stored, data: { a: Number.NaN } }, 'has invalid answer data'],
  [{ ...stored, data: { a: ['x', 1] } }, 'has invalid answer data'],
  [{ ...stored, formVersion: null }, 'has an invalid formVersion'],
])('refuses draft %#', (value, problem) => {
  expect(() => decodeWhoVaDraft(value)).toThrow(problem);
});

test('the browser’s store keeps drafts by id and refuses what it can’t read', async () => {
  const entries = new Map<string, string>();
  const store = createLocalStorageDraftStore({
    // Real storage gives null for a missing key, while a map gives undefined.
    getItem: (key) => entries.get(key) ?? null,
    setItem: (key, text) => void entries.set(key, text),
    removeItem: (key) => void entries.delete(key),
  });
  const draft = decodeWhoVaDraft(stored);
  await store.save(draft);
  expect([...entries.keys()]).toEqual(['vir-ur-2022:draft:d1']);
  expect(await store.load('d1')).toEqual(draft);
  await store.remove('d1');
  expect(await store.load('d1')).toBeUndefined();
  // Saving doesn't check the draft, so a blank section gets stored and is noticed only on loading.
  await store.save({ ...draft, currentSection: '' } as WhoVaDraft);
  // `load` throws at once instead of returning a rejected promise, hence the function around the
  // call.
  expect(() => store.load('d1')).toThrow("Stored WHO VA draft 'd1' is invalid");
});

test('draft ids are random UUIDs, also without the platform’s own', () => {
  // The third group must begin with 4 and the fourth with 8, 9, a or b, the marks of a random
  // UUID.
  const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;
  expect(createDraftId()).toMatch(uuid);
  // Without `crypto` the id has to come from the Math.random branch.
  vi.stubGlobal('crypto', undefined);
  try {
    expect(createDraftId()).toMatch(uuid);
  } finally {
    // Restored even when the expectation fails, so that later tests find the real `crypto`.
    vi.unstubAllGlobals();
  }
});

// The ages 12 and 11 stand on both sides of the adult limit, and 11 yields no age answer at all.
// Blank names vanish, but an interviewer's age of 0 is kept.
test.each<[WhoVaPrefill, AnswerMap]>([
  [{ deceased: { ageInYears: 12 } }, { Id10020: 'no', age_group: 'adult', age_adult: 12 }],
  [{ deceased: { ageInYears: 11, givenNames: ' ' }, presets: { hivAidsMortality: 'low' } }, { Id10002: 'low' }],
  [
    { deceased: { dateOfBirth: '1950-01-01', dateOfDeath: '2024-01-01' }, interviewer: { name: ' Asha ', age: 0 } },
    { Id10010: 'Asha', Id10010a: 0, Id10020: 'yes', Id10021: '1950-01-01', Id10022: 'yes', Id10023_a: '2024-01-01' },
  ],
  [{ deceased: { dateOfDeath: '2024-01-01' } }, { Id10022: 'yes', Id10023_b: '2024-01-01' }],
  [
    { deceased: { yearOfDeath: '2023-01-01', citizenship: 'citizen_at_birth' } },
    { Id10051: 'yes', Id10052: 'citizen_at_birth', Id10022: 'no', Id10024: '2023-01-01' },
  ],
  [
    { location: { country: ' India ', district: ' ', village: 'Rampur', deathPlace: 'home' } },
    { Id10055: 'India, Rampur; home' },
  ],
  [{ location: { deathPlace: ' home ' } }, { Id10055: 'home' }],
])('what a registration knows becomes answers %#', (prefill, answers) => {
  expect(createWhoVaInitialDataFromPrefill(prefill)).toEqual(answers);
});

test('contradicting prefills are refused', () => {
  const map = (deceased: WhoVaPrefill['deceased']) => () => createWhoVaInitialDataFromPrefill({ deceased });
  // An age of 0 counts as given, so it contradicts a date of birth.
  expect(map({ dateOfBirth: '2020-01-01', ageInYears: 0 })).toThrow(
    'either deceased.dateOfBirth or deceased.ageInYears',
  );
  expect(map({ dateOfDeath: '2020-01-01', yearOfDeath: '2020' })).toThrow('either deceased.dateOfDeath');
});
