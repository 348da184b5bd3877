/*
 * Pins how answers become the engine's columns: which names pass, how values are written as text,
 * which ages are derived, and that the request builder refuses uncleaned input.
 */
import { SMARTVA_CHECK_FIXTURE } from './checkFixture';
import { cleanSmartVaInput, createSmartVaRequest } from './input';

// `sid` from the answers is replaced by the case id. The grouped names are judged by their last
// part: `Id10017` is personal, `Id10120` sealed.
test('only open SmartVA columns go in, also under a group path', () => {
  const answers = {
    sid: 'x',
    Id10019: 'male',
    'a/Id10017': 'Ramesh',
    narrative: 'n',
    sealed: 's',
    Id10120: 3,
    'b:Id10120': 3,
  };
  expect(Object.entries(cleanSmartVaInput(answers, 'd1', ['Id10120']))).toEqual([
    ['sid', 'd1'],
    ['Id10019', 'male'],
  ]);
});

// Quotes appear only inside lists and records; a plain text keeps even its outer spaces.
test.each([
  [['Fever', null, true, { a: 1.5 }], "['Fever', None, True, {'a': 1.5}]"],
  [["it's", `"it's"\n\\`], `["it's", '"it\\'s"\\n\\\\']`],
  [" it's ", " it's "],
  [' NaN ', ''],
  [Number.NEGATIVE_INFINITY, '-inf'],
])('%j is sent as %s', (Id10477, text) => {
  expect(cleanSmartVaInput({ Id10477 }, 'd1').Id10477).toBe(text);
});

// 0.5 years are 182.5 days and 1.5 years 547.5; both go to the even neighbour, 182 and 548.
// Without an `ageInDays` column nothing is derived.
test.each([
  [{ ageInDays: '', finalAgeInYears: 0.5 }, { ageInDays: '182' }],
  [{ ageInDays: null, finalAgeInYears: '1.5' }, { ageInDays: '548' }],
  [{ finalAgeInYears: 2 }, {}],
  [{ ageInDays: 12.7 }, { ageInDays: '12.7', age_neonate_days: '12' }],
  [
    { ageInDays: 12, age_group: 'neonate' },
    { ageInDays: '12', age_group: 'neonate' },
  ],
  [{ ageInDays: 29 }, { ageInDays: '29' }],
])('the ages of %j', (answers, columns) => {
  expect(cleanSmartVaInput(answers, 'd1')).toEqual({ ...columns, sid: 'd1' });
});

test('a request refuses what was not cleaned', () => {
  const { options } = SMARTVA_CHECK_FIXTURE;
  expect(() => createSmartVaRequest({ sid: 'd1', Id10017: 'Ramesh' }, options)).toThrow('invalid or private field');
  expect(() => createSmartVaRequest({ sid: 'd1' }, { ...options, hce: 'true' as never })).toThrow('SmartVA hce option');
});
