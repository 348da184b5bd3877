/*
 * Checks what `normalizeCertificate` refuses, what it trims and which answers it drops. Each case
 * lays its own fields over a minimal valid certificate, so that only these fields can cause the
 * outcome. Refusals are compared as text made of path and message, accepted certificates by their
 * normal form.
 */
import { canonicalJson } from './canonicalJson';
import type { DorisCertificateError } from './certificateFields';
import { normalizeCertificate } from './normalCertificate';

/**
 * All entries of the list are the same object, which is enough as long as the normalizing leaves
 * its input alone.
 */
const line = (count = 1, fields: object = {}) => ({ Conditions: Array(count).fill({ Text: 'Fever', ...fields }) });
/**
 * The case's fields come last, so they can also replace the version or Part I.
 */
const normal = (fields: object) => normalizeCertificate({ ICDVersion: 'ICD11', Part1: [line()], ...fields });
const FIRST = '.Part1[0].Conditions[0]';

function refusal(fields: object): string | undefined {
  try {
    normal(fields);
    return undefined;
  } catch (error) {
    // Several refusals would be joined by commas, so an exact match also shows that there was just
    // one. An error without `fields` fails here and isn't mistaken for a refusal.
    return (error as DorisCertificateError).fields.map(({ path, message }) => `${path}: ${message}`).join();
  }
}

// Some rows sit just past one limit while keeping the others. Five lines of 4 conditions are the
// 20 allowed, and Part II adds the 21st. With 500 emoji each, the same 20 conditions break no
// limit but that of total size. 500 letters and a space are refused, so length is measured before
// trimming. `constructor` is a name that every object inherits, and must still count as
// unsupported. An empty `Code` counts as supplied, and an empty `Interval` differs from a missing
// one.
test.each([
  [{ ICDVersion: 'icd11' }, '.ICDVersion: Must be ICD11.'],
  [{ ICDMinorVersion: '2025-01' }, '.ICDMinorVersion: Must match the configured release.'],
  [{ Notes: '' }, ': Contains unsupported fields.'],
  [{ Surgery: null }, '.Surgery: Must be an object.'],
  [{ Surgery: { constructor: 1 } }, '.Surgery: Contains unsupported fields.'],
  [{ Surgery: { WasPerformed: 0, Date: 'May' } }, '.Surgery.Date: Must be a valid date.'],
  [{ AdministrativeData: { Sex: 3 } }, '.AdministrativeData.Sex: Contains an unsupported value.'],
  [{ FetalOrInfantDeath: { BirthWeight: '2500' } }, '.FetalOrInfantDeath.BirthWeight: Must be an integer.'],
  [{ FetalOrInfantDeath: { BirthWeight: 0 } }, '.FetalOrInfantDeath.BirthWeight: Must be at least 1.'],
  [{ Part1: Array(6).fill(null) }, '.Part1: Part I may contain at most 5 lines.'],
  [{ Part1: [line(9)] }, '.Part1[0].Conditions: A line may contain at most 8 conditions.'],
  [{ Part1: Array(5).fill(line(4)), Part2: line() }, ': A certificate may contain at most 20 conditions.'],
  [{ Part1: Array(5).fill(line(4, { Text: '😀'.repeat(500) })) }, ': The certificate is too large.'],
  [{ Part1: [line(1, { Text: `${'a'.repeat(500)} ` })] }, `${FIRST}.Text: Must be 500 characters or fewer.`],
  [{ Part1: [line(1, { Code: '' })] }, `${FIRST}: Code and LinearizationURI must be supplied together.`],
  [{ Part1: [line(1, { Code: '', LinearizationURI: '' })] }, `${FIRST}.Code: Must be a valid ICD-11 expression.`],
  [{ Part1: [line(1, { Interval: 'P1W2D' })] }, `${FIRST}.Interval: Must be a valid ISO 8601 duration.`],
  [
    { Part2: { Conditions: [{ Text: 'a', Interval: '' }, { Text: 'b' }] } },
    '.Part2.Conditions: All conditions on a line must use the same interval.',
  ],
])('refusal %#', (fields, text) => {
  expect(refusal(fields)).toBe(`certificate${text}`);
});

test('dates keep their precision, and must exist', () => {
  const passes = (DateBirth: string) => refusal({ AdministrativeData: { DateBirth } }) === undefined;
  // 2000 was a leap year and 1900 wasn't, since a full century needs to be divisible by 400.
  // Spaces around a date are allowed.
  expect(['2000-02-29', ' 1950 ', '1950-12', '2024-01-31T23:59:59.5+05:30'].filter(passes)).toHaveLength(4);
  // A time needs a full date before it, and 24:00 is accepted neither as a time nor as an offset.
  expect(
    [
      '1900-02-29',
      '0000',
      '2024-13',
      '2024-01-00',
      '2024-01T10:00',
      '2024-01-01T24:00',
      '2024-01-01T10:00+24:00',
    ].filter(passes),
  ).toEqual([]);
});

test('the normal form is trimmed and keeps nulls; its text is the same in any order', () => {
  // An explicit null stays in the normal form, for a whole section as for a single field. The
  // empty `AgeMother` disappears, whereas the 0 of `Stillborn` is an answer and stays. The minor
  // version, not given here, is filled in.
  const given = { Part2: null, Part1: [line(1, { Text: ' Fièvre ', Interval: ' PT ', Code: null })] };
  expect(canonicalJson(normal({ ...given, FetalOrInfantDeath: { AgeMother: '', Stillborn: 0 } }))).toBe(
    '{"FetalOrInfantDeath":{"Stillborn":0},"ICDMinorVersion":"2026-01","ICDVersion":"ICD11",' +
      '"Part1":[{"Conditions":[{"Code":null,"Interval":"PT","Text":"Fièvre"}]}],"Part2":null}',
  );
  // The caller's object still has its spaces: the normal form is built apart from it.
  expect(given.Part1[0]?.Conditions[0].Text).toBe(' Fièvre ');
});

// At P1Y the whole section goes; at P52W only `DeathWithin24h` does.
test.each([
  ['P1Y', undefined],
  ['P52W', { Stillborn: 0 }],
  ['P1DT12H', { Stillborn: 0, DeathWithin24h: 5 }],
  ['P1Y6M', { Stillborn: 0, DeathWithin24h: 5 }],
])('at the age %s the infant section is %o', (EstimatedAge, kept) => {
  const sections = { AdministrativeData: { EstimatedAge }, FetalOrInfantDeath: { Stillborn: 0, DeathWithin24h: 5 } };
  expect(normal(sections).FetalOrInfantDeath).toEqual(kept);
});

test('answers that depend on another one go with it', () => {
  const MaternalDeath = { WasPregnant: 9, TimeFromPregnancy: 0 };
  const others = { Autopsy: { Findings: 1 }, MannerOfDeath: { MannerOfDeath: 0, PlaceOfOccuranceExternalCause: 0 } };
  const {
    Autopsy,
    MannerOfDeath,
    MaternalDeath: kept,
  } = normal({ AdministrativeData: { Sex: 2 }, MaternalDeath, ...others });
  // `Autopsy` loses its only answer and disappears as a section, while the other two keep the
  // answer that stands by itself.
  expect([Autopsy, MannerOfDeath, kept]).toEqual([undefined, { MannerOfDeath: 0 }, { WasPregnant: 9 }]);
  // The same answers without the `Sex` of 2 drop the whole section, and its key with it.
  expect(normal({ MaternalDeath })).not.toHaveProperty('MaternalDeath');
});
