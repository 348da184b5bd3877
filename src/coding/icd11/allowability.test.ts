/*
 * Runs the age, allowability and code syntax rules together on small examples. Interview answers
 * are turned into a context, which is judged against an index built from one small pack, so a
 * change in the age rules can also show up in the verdicts. The later tables pin the order in
 * which age answers are preferred and the exact limits of the groups.
 */
import { ageGroupForDays, normalizedAgeDays } from './age';
import { checkAllowability, codingContextFromInterview, createAllowabilityIndex } from './allowability';
import { extractIcd11CodeExpression, firstStem, icd11PrimaryStem } from './codeSyntax';

/**
 * "KA60" stands in two groups on purpose: the later rule replaces the earlier one, and `count` is
 * 3 because it counts distinct codes, not the four entries.
 */
const pack = {
  schema: 1,
  release: '2026-01',
  sha256: 'ab'.repeat(32),
  count: 3,
  groups: [
    { sex: 'both', age: 'all', note: null, codes: ['1A00', 'KA60'] },
    { sex: 'female', age: 'adult', note: null, codes: ['JA01'] },
    { sex: 'both', age: 'neonate_infant', note: 'Around birth', codes: ['KA60'] },
  ],
};

// Twelve months are 365.25 days and thus a child, just outside "neonate_infant", while 364 days
// are still inside. An undetermined sex and a missing age block nothing, but a code that is not in
// the pack is blocked.
test.each([
  ['1A00', { Id10019: 'male', ageInYears: 3 }, 'ok'],
  ['NA00', {}, 'blocked'],
  ['JA01', { Id10019: ' Male ', ageInYears: 3 }, 'blocked'],
  ['JA01', { Id10019: 'female', ageInYears: 11 }, 'age_confirm'],
  ['JA01', { Id10019: 'undetermined' }, 'ok'],
  ['KA60', { ageInDays: 364 }, 'ok'],
  ['KA60', { ageInMonths: 12 }, 'age_confirm'],
])('%s for %j is %s', (code, answers, status) => {
  const context = codingContextFromInterview(answers);
  expect(checkAllowability(createAllowabilityIndex(pack), code, context).status).toBe(status);
});

// Each change breaks one rule: a count that differs from the 3 distinct codes, an unsupported
// schema, and codes given as text instead of a list.
test.each([{ count: 4 }, { schema: 2 }, { groups: [{ codes: '1A00' }] }])('a pack with %j is refused', (change) => {
  expect(() => createAllowabilityIndex({ ...pack, ...change })).toThrow('allowability_pack_invalid');
});

// The expected values are plain products, such as 6 × 30.4375 = 182.625 and 40 × 365.25 = 14610.
test.each([
  [{ age_neonate_hours: '5', ageInYears: 30 }, 0],
  [{ isNeonatal: 1, ageInDays: 3, ageInYears: 0 }, 3],
  [{ isChild: 'True', ageInMonths: 4, ageInYears: 0 }, 121.75],
  [{ isChild: '1', age_child_months: 6, ageInYears2: 0 }, 182.625],
  [{ isAdult: '1.0', finalAgeInYears: '40', ageInDays: 2 }, 14610],
  [{ age_group: ' Child', age_child_unit: 'MONTHS', age_child_months: 3 }, 91.3125],
  [{ age_group: 'child', age_child_unit: 'weeks', age_child_weeks: 3 }, undefined],
  [{ ageInYears: ' ', ageInDays: '0x10' }, undefined],
])('the age of %j is %s days', (answers, days) => {
  expect(normalizedAgeDays(answers)).toBe(days);
});

test('the age groups begin at 28 days, 365 days and twelve years', () => {
  expect([27.9, 28, 365, 4382.5, 4383].map(ageGroupForDays)).toEqual(['neonate', 'infant', 'child', 'child', 'adult']);
});

// A dangling "/" or "&" spoils the whole expression instead of being cut off. A causing condition
// replaces the given code when it comes in a list; as bare text it is ignored.
test('an expression is the first word of a text, whole or not at all', () => {
  const texts = ['  1b12.2&xa0g74 Tuberculosis', '5a23/5a11', '5A23/', '1A00&', 'covid-19', null];
  const none = undefined;
  expect(texts.map(extractIcd11CodeExpression)).toEqual(['1B12.2&XA0G74', '5A23/5A11', none, none, none, none]);
  expect(['1B12.2&XA0G74', '1A36.0YZ', 'J18.9'].map(firstStem)).toEqual(['1B12.2', '1A36.0Y', none]);
  expect(icd11PrimaryStem({ hasCausingCondition: [' 5a11&XT5R'] }, '5A23')).toBe('5A11');
  expect(icd11PrimaryStem({ hasCausingCondition: '5A11' }, '5A23')).toBe('5A23');
});
