/*
 * Pins down what the WHO 2022 questionnaire looks like once its sheets have become records. Counts
 * and row order are checked on the source alone, expressions on both the source and the built
 * instrument, and visible texts on the instrument alone. A deliberate change to the questionnaire
 * therefore needs new numbers here.
 */
import { parseExpression, referencedNames } from '../engine/expressionParser';
import { whoVa2022Instrument } from './index';
import { whoVa2022Source } from './source';

const { sections, questions } = whoVa2022Source;
/** The first breathing question is the last one whose facts are fixed row by row. */
const opening = questions.slice(0, questions.findIndex(({ name }) => name === 'Id10161_0') + 1);

/**
 * Null and undefined are counted together: 'N', null and undefined give { N: 1, none: 2 }.
 */
function tally(values: (string | null | undefined)[]) {
  const counts: Record<string, number> = {};
  for (const value of values) counts[value ?? 'none'] = (counts[value ?? 'none'] ?? 0) + 1;
  return counts;
}

test('the questionnaire is complete', () => {
  expect(sections).toHaveLength(30);
  expect(sections.filter(({ relevant }) => relevant)).toHaveLength(19);
  expect(tally(sections.map(({ ageGroup }) => ageGroup))).toEqual({ ALL: 16, N: 4, A: 4, C_A: 3, N_C: 3 });
  expect(questions).toHaveLength(449);
  expect(opening).toHaveLength(169);
  // Only the first word of a type counts, so that select questions over different lists fall
  // together. The counts add up to the 169 questions of the opening.
  expect(tally(opening.map(({ sourceType }) => sourceType?.split(' ')[0]))).toEqual({
    select_one: 94,
    calculate: 22,
    integer: 20,
    text: 13,
    note: 8,
    date: 4,
    select_multiple: 3,
    audit: 1,
    today: 1,
    start: 1,
    audio: 1,
    trigger: 1,
  });
  expect(tally(opening.map(({ ageGroup }) => ageGroup))).toEqual({
    ALL: 87,
    C_A: 40,
    N: 22,
    A: 8,
    C: 6,
    N_C: 5,
    none: 1,
  });
  // Counts truthy members, so a question with `required: false` is not among the required ones.
  const having = (member: 'relevant' | 'constraint' | 'calculation' | 'required') =>
    opening.filter((question) => question[member]).length;
  expect([having('relevant'), having('constraint'), having('calculation'), having('required')]).toEqual([
    93, 30, 22, 127,
  ]);
});

test('rows follow the sheet, and the note on injuries opens their section', () => {
  const orders = questions.map(({ order = -1 }) => order);
  // Equal orders would pass; a missing one becomes -1 and fails unless it stands at the very
  // start.
  expect(orders).toEqual([...orders].sort((a, b) => a - b));
  // The order is the sheet row less 2, here 136 - 2 = 134.
  expect(questions.find(({ name }) => name === 'nmh')).toMatchObject({
    order: 134,
    sourceRow: 136,
    sectionPath: ['consented', 'injuries_accidents'],
  });
});

test.each([whoVa2022Source, whoVa2022Instrument])(
  'every expression can be read and names only questions that exist',
  ({ sections, questions }) => {
    const names = new Set(questions.map(({ name }) => name));
    const expressions = [
      ...sections.map(({ relevant }) => relevant),
      ...questions.flatMap(({ relevant, constraint, calculation }) => [relevant, constraint, calculation]),
    ].filter((expression) => expression !== undefined);
    // Parses the source text again, because the records made from the sheet carry no syntax tree.
    // The names left over are listed, so a failure shows which ones are unknown.
    const strangers = expressions.flatMap(({ source }) =>
      referencedNames(parseExpression(source)).filter((name) => !names.has(name)),
    );
    expect(strangers).toEqual([]);
  },
);

test('whatever an interviewer sees has a text', () => {
  const { sections: allSections, questions: allQuestions } = whoVa2022Instrument;
  // Calculated and system questions never reach the interviewer and may go without a label.
  const seen = allQuestions.filter(({ control }) => control !== 'calculated' && control !== 'system');
  const silent = [...allSections, ...seen, ...seen.flatMap(({ choices = [] }) => choices)].filter(
    ({ label }) => !label.en?.trim(),
  );
  expect(silent).toEqual([]);
  // A constraint without a message would show the interviewer the question's technical name.
  const mute = allQuestions.filter(({ constraint, constraintMessage }) => constraint && !constraintMessage?.en);
  expect(mute.map(({ name }) => name)).toEqual([]);
});
