/*
 * Checks the pure helpers behind the question controls: limits, names and units read out of a
 * question, number and date texts, and the layout of choices. Questions are built by the
 * `question` helper with just the fields a case needs, and the results are compared as plain
 * values. The expected values also fix what happens to input that cannot be used, which mostly
 * falls back to a default or comes back as it was. Date cases run against a frozen clock.
 */
import { ENGLISH_UI_MESSAGES, resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../engine/messages';
import { question } from '../testing/questionnaire';
import { columnLayout, gridOf, suitsGrid } from './choiceLayout';
import { dateOrderExample, formatDdMmmYyyy, yearOptions, yearSpan } from './dateText';
import { decimalsOf, foldDigits, formatGrouped } from './numberText';
import {
  appearanceTokens,
  constraintBounds,
  controlLabel,
  dateBounds,
  numericUnit,
  rangeOptions,
  rangeParameters,
} from './questionReading';

// A strict limit moves by one, so `.<90` gives 89, and the first limit on each side wins: `. > 5`
// gives 6 and the later 3 is ignored. Comparisons with `${age}`, or of `${weight}`, don't count.
test.each([
  ['(.>=18 and .<90) or .=99', { min: 18, max: 89 }],
  ['. > 5 and . >= 3', { min: 6 }],
  ['. >= -2.5 and .<= 120', { min: -2.5, max: 120 }],
  ['.>=1 and .<=${age} and ${weight} < 5', { min: 1 }],
  [undefined, {}],
])('number bounds of %s', (constraint, bounds) => {
  expect(constraintBounds(question('q', { ...(constraint && { constraint }) }))).toEqual(bounds);
});

test('date bounds are dates and today, not other answers', () => {
  // Months count from 0, so this is 5 May, late in the evening local time. West of Greenwich it is
  // already 6 May in UTC, so a date taken from UTC would fail there.
  vi.useFakeTimers({ now: new Date(2024, 4, 5, 23, 30) });
  const bounds = (constraint: string) => dateBounds(question('q', { constraint }));
  expect(bounds(". <= today() and .>= date(date('1915-01-01'))")).toEqual({ min: '1915-01-01', max: '2024-05-05' });
  expect(bounds('.>=${birth} and . < today()')).toEqual({ max: '2024-05-05' });
  expect(yearOptions(yearSpan({ min: '2022-06-01' })).map(({ value }) => value)).toEqual(['2024', '2023', '2022']);
  expect(yearSpan({})).toEqual({ first: 2024, last: 1873 });
  // Years are listed downwards, so a span whose first year lies before its last is empty.
  expect(yearOptions({ first: 2000, last: 2001 })).toEqual([]);
});

test('a label names its control without markup, and without the brackets of an instruction', () => {
  const label = (en: string) => controlLabel(question('q', { label: { en } }), 'en');
  expect(label('(Id1) [Enter <b>days</b>]:<br>now')).toBe('(Id1) Enter days:\nnow');
  // The brackets go only when a code in parentheses stands before them.
  expect(label('[Enter days]')).toBe('[Enter days]');
});

test('the unit is the only one that the English texts speak of', () => {
  const hindi = resolveUiMessages('hi', WHO_VA_BUILT_IN_UI_TRANSLATIONS);
  // Label and hint are searched together. "Days or weeks?" names two units and so gives none, and
  // the "day" in "Today" is not a word of its own.
  const unit = (en: string, hint = '') => numericUnit(question('q', { label: { en }, hint: { en: hint } }), hindi);
  expect([unit('Age in YEARS'), unit('How many today?', 'In weeks'), unit('Days or weeks?'), unit('Today')]).toEqual([
    hindi.unitYears,
    hindi.unitWeeks,
    '',
    '',
  ]);
  // If the Hindi word equalled the English one, the check above could not tell the languages
  // apart.
  expect(hindi.unitYears).not.toBe(ENGLISH_UI_MESSAGES.unitYears);
});

test('ranges', () => {
  const range = (parameters?: string) => rangeParameters(question('q', { ...(parameters && { parameters }) }));
  // A step of 0 becomes 1, `x` has no value, `=3` has no name, and `a` is no number, so its end
  // stays 10.
  expect([range(), range('start=1 end=5 step=0 x =3'), range('step=-2 end=a')]).toEqual([
    { start: 0, end: 10, step: 1 },
    { start: 1, end: 5, step: 1 },
    { start: 0, end: 10, step: -2 },
  ]);
  // The direction comes from start and end, not from the sign of the step.
  expect(rangeOptions({ start: 5, end: 1, step: 2 })).toEqual([5, 3, 1]);
  // Three steps of 0.1 add up to slightly more than 0.3; without rounding, the last option would
  // be lost.
  expect(rangeOptions({ start: 0, end: 0.3, step: 0.1 })).toEqual([0, 0.1, 0.2, 0.3]);
  expect(rangeOptions({ start: 0, end: 1e6, step: 1 })).toHaveLength(1000);
});

test('typed and shown numbers', () => {
  expect(foldDigits('१२ ৩ ੪ ૫ ୬ ௭ ౮ ೯ ൦ ٣')).toBe('12 3 4 5 6 7 8 9 0 ٣');
  expect([formatGrouped('1234567.25', 'en'), formatGrouped(1234567, 'hi'), formatGrouped('a', 'en')]).toEqual([
    '1,234,567.25',
    '12,34,567',
    'a',
  ]);
  expect(formatGrouped(1234, 'not a locale')).toBe('1234');
  expect([1, 0.25, 1e-7, 2.5e-3].map(decimalsOf)).toEqual([0, 2, 7, 4]);
});

test('dates are written with the month in the form’s language', () => {
  expect(['1986-07-16', '2024-13-01', 'x'].map((date) => formatDdMmmYyyy(date, 'en'))).toEqual([
    '16-Jul-1986',
    '2024-13-01',
    'x',
  ]);
  expect(formatDdMmmYyyy('2026-01-02', 'hi')).toMatch(/^02-जन.*-2026$/);
  expect(dateOrderExample('en')).toEqual({ format: 'DD-MMM-YYYY', example: '17-Jul-2026' });
  expect(dateOrderExample('en-US')).toEqual({ format: 'MMM-DD-YYYY', example: 'Jul-17-2026' });
});

test.each([
  ['columns-pack columns-3', { mode: 'pack' }],
  ['Columns-0 columns-4 columns-2 columns', { mode: 'fixed', count: 4 }],
  ['columns-0 columns', { mode: 'responsive' }],
  ['columns-0 horizontal-compact', undefined],
])('columns of the appearance "%s"', (appearance, layout) => {
  expect(columnLayout(question('q', { appearance }))).toEqual(layout);
});

test('a grid has the columns in which its longest word fits', () => {
  const grid = (labels: string[], width: number, mostColumns: number) => gridOf(labels, { width, mostColumns });
  const answers = ['Yes', 'No', 'Don’t know', 'Refused to answer'];
  const sexes = ['Female', 'Male', 'Intersex/Ambiguous'];
  // Both widths agree with a gap of 8: (343 − 8) / 2 is 167.5, cut to 167, and (700 − 16) / 3 is
  // 228.
  expect(grid(answers, 343, 2)).toEqual({ columns: 2, cellWidth: 167 });
  expect(grid(sexes, 700, 3)).toEqual({ columns: 3, cellWidth: 228 });
  expect(grid(sexes, 343, 2).columns).toBe(1);
  expect(gridOf(answers, { width: 343, mostColumns: 2, fontScale: 2 }).columns).toBe(1);
  // The Hindi answer is 24 UTF-16 units long and still suits a grid; 25 letters don't.
  expect([suitsGrid(answers), suitsGrid(['हाँ'.repeat(8), 'no']), suitsGrid(['x'.repeat(25), 'no'])]).toEqual([
    true,
    true,
    false,
  ]);
  expect(suitsGrid(Array(7).fill('a'))).toBe(false);
  expect(appearanceTokens(' Search  columns search ')).toEqual(['search', 'columns']);
});
