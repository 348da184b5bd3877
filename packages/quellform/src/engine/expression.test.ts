/*
 * Expressions are parsed from their source and evaluated against one fixed set of answers and a
 * fixed clock, so each case is just a source and its result. Separate tests cover the value under
 * check, the errors of parsing and of evaluating, and the local date.
 */
import { evaluateExpression, formatLocalDate, parseExpression } from './expression';
import type { AnswerMap } from './types';

/**
 * `missing` and `absent` are left out on purpose, as the cases need names without an answer. The
 * two dates lie around 29 February 2020, which makes them two days apart.
 */
const answers: AnswerMap = {
  born: '2020-02-28',
  died: '2020-03-01',
  days: 28,
  none: 0,
  sex: 'female',
  text: '12',
  adult: '1',
  signs: ['fever', 'cough'],
  photo: { uri: 'file:///a.jpg' },
};
/**
 * Months count from 0, so this is 5 May 2024, one minute before local midnight.
 */
const value = (source: string, currentValue?: unknown) =>
  evaluateExpression(parseExpression(source), answers, { currentValue, now: new Date(2024, 4, 5, 23, 59) });

test.each([
  // Written as authors write it: with and without blanks, nested, mixed quotes.
  ['if (${days} != "NaN" and string-length(${days}) > 0, int(${days} div 27), 7)', 1],
  ["if(selected(${adult}, '1'),${days},  0)", 28],
  ['1 + 2 * 3 - 4 div 2', 5],
  ['-(2 + 3) mod 3', -2],
  ['10 - 3 - 2', 5],
  ["${sex} = 'male' or ${days} > 27 and ${none} = 0", true],
  ['int(0 - 0.5)', 0],
  // Dates
  ['${died} - ${born}', 2],
  ["date(date('1915-01-01')) <= ${born}", true],
  ['${died} > ${born}', true],
  ['today()', '2024-05-05'],
  ['${born} + 2', '2020-03-01'],
  ['${died} - 2', '2020-02-28'],
  ['${died} <= today()', true],
  // Texts, numbers and lists
  ["${none} = '0'", true],
  ['${text} >= 9', true],
  ['${text} * 2', 24],
  ["selected(${signs}, 'cough') and not(selected(${signs}, 'cou'))", true],
  ["selected(${sex}, 'female')", true],
  ['count-selected(${signs}) + count-selected(${sex}) + count-selected(${missing})', 3],
  ["regex(${sex}, '^(?!male$)[a-z]+$')", true],
  ["${photo} != ''", true],
  // What is missing stays missing, never NaN.
  ['${died} - ${missing}', ''],
  ['int((${died} - ${missing}) div 365.25) * 12 + 1', ''],
  ['1 div 0', ''],
  ['${sex} * 2', ''],
  ['string-length(${died} - ${missing}) = 0', true],
  ['${missing} <= 27', false],
  ['${missing} > 27', false],
  ['${missing} = ${absent}', false],
  ["${missing} != 'NaN'", true],
  ["${missing} = ''", true],
  ["${sex} != ''", true],
  ["selected(${missing}, '')", false],
  ["if(${none} = 1, 'a', null)", ''],
])('%s', (source, expected) => {
  // `toBe` tells 0 from -0, so int(0 - 0.5) must give a plain 0.
  expect(value(source)).toBe(expected);
});

test('"." is the answer under check', () => {
  const source = '(.>=18 and .<90) or .=99';
  // The lower bound belongs to the range and the upper doesn't: 18 and 89 pass, 17 and 90 fail,
  // and 99 passes through the second condition.
  expect([17, 18, 89, 90, 99].map((age) => value(source, age))).toEqual([false, true, true, false, true]);
  expect(value("regex(., '^[A-Za-z ]+$')", 'Asha Devi')).toBe(true);
});

// A bare name such as `sex` is read as the start of a function call, hence the missing "(".
test.each([
  ['${a} = ', 'Unexpected end'],
  ['(1 + 2', 'Expected ")"'],
  ["'open", 'Unexpected text'],
  ['1 2', 'Unexpected "2"'],
  ['sex = 1', 'Expected "("'],
  ['', 'Unexpected end'],
])('refuses %j', (source, problem) => {
  expect(() => parseExpression(source)).toThrow(problem);
});

test('an unknown function is an error when the expression is evaluated', () => {
  // Parsing accepts any function name; only evaluating finds out that it is unknown.
  const tree = parseExpression('once(${a})');
  expect(() => evaluateExpression(tree, {})).toThrow('Unsupported function "once"');
});

test('the local date does not depend on UTC', () => {
  // Five past midnight on 1 January: in a time zone ahead of UTC, the UTC date would still be 31
  // December.
  expect(formatLocalDate(new Date(2024, 0, 1, 0, 5))).toBe('2024-01-01');
});
