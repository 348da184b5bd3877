import { question, questionnaire } from '../testing/questionnaire';
import { updateCalculations } from './calculations';
import { reduceNationalId, reduceNationalIdAnswer, reduceNationalIdData } from './nationalId';
import { applyCalculations, typeIsValid, validateAnswer, validateSubmission } from './rules';
import type { AnswerMap, QuestionDataType } from './types';

test.each<[QuestionDataType, unknown[], unknown[]]>([
  ['number', [0, -3, 99], [2.5, Number.NaN, Number.POSITIVE_INFINITY, '3']],
  ['decimal', [2.5], [Number.POSITIVE_INFINITY, '2.5']],
  ['date', ['2024-02-29', '2000-02-29'], ['2023-02-29', '1900-02-29', '2023-13-01', '2023-1-1', '2023-01-00', 5]],
  ['time', ['23:59', '23:59:59', '00:00'], ['24:00', '7:05', '12:60', '12:00:60']],
  ['dateTime', ['2024-05-01T10:00:00.000Z', '2024-05-01T10:00'], ['yesterday', '2024-02-30T10:00:00Z', '1']],
  ['geopoint', ['-12.5 130.1 20 5', ' 0  0 '], ['91 10', '10', '1 181', '1 2 3 4 5', '1 x', '']],
  ['string[]', [['a', 'b']], [['a', 1], 'a']],
  ['attachment', ['a.jpg', { uri: 'a' }], [' ', { uri: ' ' }, ['a'], 5]],
  [
    'audit',
    [{ startedAt: '2024-05-01T10:00:00.000Z' }],
    [{ startedAt: '2024-05-01' }, { startedAt: 5 }, '2024-05-01T10:00:00.000Z'],
  ],
  ['boolean', [false], ['false', 0]],
])('%s answers', (dataType, fitting, others) => {
  const asked = question('a', { dataType });
  expect(fitting.filter((value) => !typeIsValid(asked, value))).toEqual([]);
  expect(others.filter((value) => typeIsValid(asked, value))).toEqual([]);
});

test('one answer: the first rule that it breaks', () => {
  const age = question('age', {
    control: 'integer',
    constraint: '. <= 120 and . != ${limit}',
    constraintReasons: [
      { constraint: { source: '. < 1000' }, message: { en: 'Much too old' } },
      { constraint: { source: '. != ${limit}' }, message: { en: 'Not the limit' } },
    ],
    constraintMessage: { en: 'Too old' },
    required: true,
    label: { en: '(Id1) [How old was (s)he?]' },
  });
  const problem = (value: unknown, asked = age) =>
    validateAnswer(asked, value as AnswerMap[string], { limit: 7 }).map(({ code, message }) => `${code}: ${message}`);
  expect(problem([])).toEqual(['required: (Id1) How old was (s)he? is required']);
  expect(problem(1.5)).toEqual(['type: age must be a valid number value']);
  expect(problem(2000)).toEqual(['constraint: Much too old']);
  expect(problem(7)).toEqual(['constraint: Not the limit']);
  expect(problem(121)).toEqual(['constraint: Too old']);
  expect(problem(3)).toEqual([]);
  expect(problem(3, question('a', { control: 'integer', constraint: '. > 5' }))).toEqual([
    'constraint: a does not satisfy its WHO constraint',
  ]);
  expect(problem('x', question('a', { constraint: "regex(., '(')" }))).toEqual([
    expect.stringMatching(/^unsupported-expression: Invalid regular expression/),
  ]);
  const signs = question('signs', { control: 'multipleChoice', choices: ['a', 'b'] });
  const outside = ['choice: signs contains a value outside its WHO choice list'];
  expect([['a', 'a'], ['c'], ['b', 'a']].map((value) => problem(value, signs))).toEqual([outside, outside, []]);
  expect(problem(undefined, question('a', { constraint: '1 = 2' }))).toEqual([]);
  expect(problem('', question('a', { control: 'note', required: true }))).toEqual([]);
});

test('calculations run once, in order, and a single change gives the same as a whole pass', () => {
  const definition = questionnaire({
    s: {
      a: { control: 'integer' },
      b: { control: 'integer' },
      ahead: { calculation: '${sum} + 1' },
      sum: { calculation: '${a} + ${b}' },
      double: { calculation: '${sum} * 2', relevant: '1 = 2' },
      other: { calculation: "if(${b} > 2, 'many', 'few')" },
      entered: { control: 'integer', calculation: '${a}' },
    },
  });
  const first = applyCalculations(definition, { a: 1, b: 2 });
  expect(first).toEqual({ a: 1, b: 2, ahead: '', sum: 3, double: 6, other: 'few', entered: 1 });
  const changes: [string, number | string][] = [
    ['a', 5],
    ['b', 9],
    ['b', 9],
    ['entered', 77],
    ['a', ''],
  ];
  let stepwise = first;
  for (const [name, answer] of changes) {
    const whole = applyCalculations(definition, { ...stepwise, [name]: answer });
    stepwise = { ...stepwise, [name]: answer };
    updateCalculations(definition, stepwise, name);
    expect(stepwise).toEqual(whole);
  }
});

test('a calculation that is shown gives an answer that its question takes', () => {
  const shown = questionnaire({
    s: {
      days: { control: 'integer' },
      note: { calculation: '${days} + 1', control: 'text' },
      weeks: { calculation: '${days} div 7', control: 'integer' },
      long: { calculation: "if(${days} > 14, '1', '')", control: 'decimal' },
    },
  });
  expect(validateSubmission(shown, { days: 17 })).toMatchObject({
    valid: true,
    data: { note: '18', weeks: 2, long: 1 },
  });
  expect(applyCalculations(shown, {})).toEqual({ note: '', weeks: '', long: '' });
});

test('a submission leaves out what is not relevant, and a hidden answer asks for nothing', () => {
  const definition = questionnaire(
    {
      open: {
        consent: { choices: ['yes', 'no'] },
        hidden: { relevant: "${consent} = 'no'" },
        follows: { relevant: "${hidden} = 'x'", required: true },
      },
      closed: { inside: { required: true }, device: { control: 'system' } },
    },
    { closed: "${consent} = 'no'" },
  );
  const answers = { stranger: 1, device: 'd', inside: 'i', hidden: 'x', consent: 'yes' };
  const result = validateSubmission(definition, answers);
  expect(result).toMatchObject({ valid: true, formVersion: '2022', instrumentId: 'test', instrumentVersion: '1' });
  expect(Object.entries(result.data)).toEqual([
    ['consent', 'yes'],
    ['device', 'd'],
  ]);
  const { issues } = validateSubmission(definition, { ...answers, consent: 'no' });
  expect(issues.map(({ question, code }) => [question, code])).toEqual([['follows', 'required']]);
});

test.each([
  ['  1234567890 ', 'XXXXXXXXX890'],
  [9876543210, 'XXXXXXXXX210'],
  ['१२३४', 'XXXXXXXXX234'],
  ['𝟗𝟖𝟕', 'XXXXXXXXX987'],
  ['12', 'XXXXXXXXXXXX'],
  ['ABC', 'XXXXXXXXXXXX'],
  ['XXXXXXXXX123', 'XXXXXXXXX123'],
  ['XXXXXXXXXXXX', 'XXXXXXXXXXXX'],
  ['N/A', undefined],
  ['\u0085 \u3000', undefined],
  ['--', undefined],
  [true, undefined],
])('the identity number %j is kept as %j', (number, masked) => {
  expect(reduceNationalId(number)).toBe(masked);
  expect(reduceNationalIdAnswer(number)).toBe(masked ?? number);
});

test('answers are copied only when there is a number to mask', () => {
  for (const kept of [{}, { Id10073: 1234567890 }, { Id10073: 'XXXXXXXXX123' }, { Id10073: 'none' }]) {
    expect(reduceNationalIdData(kept)).toBe(kept);
  }
  const answers = { a: 1, Id10073: '1234567890' };
  expect(reduceNationalIdData(answers)).toEqual({ a: 1, Id10073: 'XXXXXXXXX890' });
  expect(answers.Id10073).toBe('1234567890');
});
