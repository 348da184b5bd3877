/*
 * Checks the age, visibility and warning rules together with the interval and date helpers they
 * rest on. Small builders assemble partial certificates, and most tests are tables whose rows sit
 * on either side of a limit, so moving a limit by one unit breaks a row. Inputs run from interval
 * text and dates, through the derived age, to the sections that stay and the warnings raised. Time
 * zone and today's date are passed in where the result depends on them.
 */
import type { DorisCertificate } from './certificate';
import {
  ageFromDates,
  applyVisibility,
  deriveEstimatedAge,
  MSG,
  recomputeEstimatedAge,
  reportedAge,
  visibility,
  warnings,
} from './certificateRules';
import { convertPrecision, precisionOf, todayIso } from './datePrecision';
import { INTERVAL_UNITS, parseInterval, serializeInterval, UNKNOWN_UNIT } from './interval';

/**
 * `rest` is merged one level deep: its AdministrativeData fields join the age instead of replacing
 * it, so a case can add Sex or dates.
 */
const aged = (EstimatedAge: string, rest: DorisCertificate = {}): DorisCertificate => ({
  ...rest,
  AdministrativeData: { EstimatedAge, ...rest.AdministrativeData },
});
/**
 * One line with one condition per interval. An empty string leaves the Interval key out
 * altogether, which stands for a line where no duration was given.
 */
const lines = (...intervals: string[]) => ({
  Part1: intervals.map((Interval) => ({ Conditions: [{ Text: 'x', ...(Interval && { Interval }) }] })),
});

test('an interval reads back as it was entered; months and minutes stay apart', () => {
  // Only the "T" separates 1.5 minutes (PT1.5M) from 1.5 months (P1.5M), so a lost "T" would
  // change the meaning without an error.
  const written = INTERVAL_UNITS.map(({ value }) => serializeInterval('1.5', value).value);
  expect(written).toEqual(['P1.5Y', 'P1.5M', 'P1.5W', 'P1.5D', 'PT1.5H', 'PT1.5M', 'PT1.5S']);
  expect(written.map((text) => parseInterval(text).unit)).toEqual(INTERVAL_UNITS.map(({ value }) => value));
  expect(parseInterval(serializeInterval('', UNKNOWN_UNIT).value)).toMatchObject({ value: '', unit: UNKNOWN_UNIT });
  expect(serializeInterval('', 'D')).toEqual({ value: '', error: '' });
  expect(serializeInterval('2,5', 'D').value).toBe('P2.5D');
  // A number needs a known unit and plain digits: a sign or an exponent is refused, although
  // Number() would accept both.
  for (const [number, unit] of [
    ['3', ''],
    ['3', UNKNOWN_UNIT],
    ['-1', 'D'],
    ['1e3', 'D'],
  ] as const)
    expect(serializeInterval(number, unit).error).not.toBe('');
  // Not representable means one number and one unit cannot hold it: two components, hours without
  // the "T", days after it, or no text at all.
  for (const text of ['P1Y2M', 'P1H', 'PT1D', 7]) expect(parseInterval(text).representable).toBe(false);
});

test('a date narrows but never widens', () => {
  expect(['2024-02-29', '2023-02-29', '2024-12', '2024-13', '2024', ''].map(precisionOf)).toEqual([
    'date',
    null,
    'month',
    null,
    'year',
    null,
  ]);
  expect(convertPrecision('2024-05-17', 'month')).toBe('2024-05');
  // Going from month to day would mean inventing the day, so the result is empty rather than the
  // first of the month.
  expect(convertPrecision('2024-05', 'date')).toBe('');
  const now = new Date('2026-01-01T20:00:00Z');
  // 20:00 UTC is already 01:30 on the next day in India (UTC+5:30). An unknown zone gives the same
  // day as passing no zone.
  expect(todayIso(now, 'Asia/Kolkata')).toBe('2026-01-02');
  expect(todayIso(now, 'Nowhere/Known')).toBe(todayIso(now));
});

// Completed units only: 1990-02-28 to 2024-02-27 is 407 full months, hence 33 years. From 31
// January to 29 February no month is complete, so days are counted. A birth known only to the year
// gives no age below one month, since a count of days would be made up.
test.each([
  ['1990-02-28', '2024-02-27', 'P33Y'],
  ['2024-01-31', '2024-02-29', 'P29D'],
  ['2023-03-01', '2024-02-29', 'P11M'],
  ['2024-01-20', '2024-01-20', 'P0D'],
  ['2024-01', '2024-01-20', 'P19D'],
  ['1960', '2024-01-20', 'P64Y'],
  ['2024', '2024-01-20', undefined],
  ['2020-13', '2024-01-20', undefined],
  ['2020-01-01', '2024-01', undefined],
  ['2024-01-21', '2024-01-20', undefined],
])('born %s, died %s: %s', (birth, death, age) => {
  expect(ageFromDates(birth, death)).toBe(age);
});

test('an entered age stands at load, and yields to a changed date that gives one', () => {
  // The year 1983 counts from 1 January, so the dates give 41 years against the typed 40.
  const AdministrativeData = { DateBirth: '1983', DateDeath: '2024-06-01' };
  const typed = aged('P40Y', { AdministrativeData });
  expect(deriveEstimatedAge(typed)).toEqual({ certificate: typed, derived: undefined });
  expect(deriveEstimatedAge({ AdministrativeData }).certificate.AdministrativeData?.EstimatedAge).toBe('P41Y');
  expect(recomputeEstimatedAge(typed).AdministrativeData?.EstimatedAge).toBe('P41Y');
  // Without dates there is nothing to derive, and the typed age must survive.
  expect(recomputeEstimatedAge(aged('P40Y'))).toEqual(aged('P40Y'));
});

// The limits are exclusive: 7 days ends the hours question and 365 days ends the section, while 52
// weeks (364 days) still keeps it. No age keeps both.
test.each([
  ['', true, true],
  ['P6D', true, true],
  ['P1W', true, false],
  ['P52W', true, false],
  ['P365D', false, false],
])('at the age "%s" the infant section applies: %s, the hours survived: %s', (age, fetalOrInfant, hoursSurvived) => {
  expect(visibility(aged(age), reportedAge(aged(age)))).toMatchObject({ fetalOrInfant, hoursSurvived });
});

test('answers that no longer apply are removed, and 0 is an answer', () => {
  // TimeFromPregnancy goes although its 0 is a valid answer, because WasPregnant is not 1. Autopsy
  // has only Findings, so dropping that field empties the section and removes it.
  const certificate = aged('P30Y', {
    AdministrativeData: { Sex: 2 },
    FetalOrInfantDeath: { BirthWeight: 3000 },
    MaternalDeath: { WasPregnant: 0, TimeFromPregnancy: 0 },
    Surgery: { WasPerformed: 0, Date: '2024' },
    Autopsy: { Findings: 1 },
    MannerOfDeath: { MannerOfDeath: 1, PlaceOfOccuranceExternalCause: 0 },
  });
  const before = structuredClone(certificate);
  // The strict comparison also fails on a key left behind with the value undefined.
  expect(applyVisibility(certificate)).toStrictEqual({
    AdministrativeData: { EstimatedAge: 'P30Y', Sex: 2 },
    MaternalDeath: { WasPregnant: 0 },
    Surgery: { WasPerformed: 0 },
    MannerOfDeath: { MannerOfDeath: 1, PlaceOfOccuranceExternalCause: 0 },
  });
  expect(certificate).toEqual(before);
});

const died = (DateDeath: string, DateBirth = '1950') => ({ AdministrativeData: { DateBirth, DateDeath } });
const pregnant = { AdministrativeData: { Sex: 2 }, MaternalDeath: { WasPregnant: 1 } };
/**
 * Death is on 29 May, so 1 May is exactly 28 days before and still within range.
 */
const operated = (day: string) => ({ ...died('2024-05-29'), Surgery: { WasPerformed: 1, Date: day } });
const injured = (day: string) => ({
  ...died('2024-05-01'),
  MannerOfDeath: { MannerOfDeath: 1, DateOfExternalCauseOrPoisoning: day },
});

// A blank line is skipped, so PT12H is compared with P2D two lines above. An age of 3 months
// allows intervals below 4 months, one more of its own unit. A death date without a day is too
// vague for any date warning, and a number held as text ('9') is not range checked.
test.each<[unknown, Record<string, string>]>([
  [lines('P2D', '', 'PT12H'), { 'Part1.2': MSG.shorterThanAbove }],
  [aged('P3M', lines('P1Y', 'P2M')), { 'Part1.0': MSG.intervalLonger, 'Part1.1': MSG.shorterThanAbove }],
  [aged('P3M', lines('P1D', 'PT')), {}],
  [aged('P0D', lines('PT3H')), {}],
  [aged('P1Y', lines('P18M')), {}],
  [aged('P23Y', died('2024-01-01', '2000-01-01')), {}],
  [aged('P22Y', died('2024-01-01', '2000-01-01')), { 'AdministrativeData.EstimatedAge': MSG.ageMismatch }],
  [died('2024-01-01', '2025'), { 'AdministrativeData.DateBirth': MSG.birthAfterDeath }],
  [died('2026-01-02'), { 'AdministrativeData.DateDeath': MSG.deathFuture }],
  [died('2030', '2031'), {}],
  [operated('2024-05-01'), {}],
  [operated('2024-04-30'), { 'Surgery.Date': MSG.surgeryRange }],
  [operated('2024-05-30'), { 'Surgery.Date': MSG.surgeryRange }],
  [injured('2024'), {}],
  [injured('2024-06'), { 'MannerOfDeath.DateOfExternalCauseOrPoisoning': MSG.injuryRange }],
  [aged('P54.9Y', pregnant), {}],
  [aged('P55Y', pregnant), { 'MaternalDeath.WasPregnant': MSG.pregnancyAge }],
  [
    { FetalOrInfantDeath: { BirthWeight: 199, PregnancyWeeks: 45, AgeMother: '9' } },
    { 'FetalOrInfantDeath.BirthWeight': MSG.birthWeight },
  ],
  [{ AdministrativeData: [], Part1: [null, { Conditions: 3 }], Part2: 'x', Surgery: null }, {}],
])('the warnings of %j', (certificate, expected) => {
  expect(warnings(certificate as DorisCertificate, '2026-01-01')).toEqual(expected);
});
