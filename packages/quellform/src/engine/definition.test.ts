/*
 * Compiling is tested from both sides: contradictory questionnaires must be refused with a telling
 * message, and a valid one must yield an index, a frozen record and a signature that ignores
 * texts. The refusal cases start from a small questionnaire and alter just enough of it for one
 * check to fail. Every test builds its own definitions, because a successful compile freezes the
 * record it is given and remembers the result for it.
 */
import { question, questionnaire } from '../testing/questionnaire';
import { compileInstrumentDefinition, semanticSignature } from './definition';
import { parseExpression } from './expression';
import type { InstrumentDefinition, QuestionRecord } from './types';

/**
 * The changes overwrite members of the only question. That base question leaves `required`
 * undefined, so a case whose `validation` has no `required` gets past the first mirror comparison
 * and reaches the one it is meant for.
 */
const withQuestion = (changes: Partial<QuestionRecord>): InstrumentDefinition => {
  const definition = questionnaire({ first: { a: {} } });
  const [original] = definition.questions;
  return { ...definition, questions: [{ ...original, ...changes } as QuestionRecord] };
};
/**
 * A section without a parent gets null and so is a root. Sections are checked before questions, so
 * the section error is the one that comes out, whatever the question refers to.
 */
const withSections = (...sections: [name: string, parent?: string][]): InstrumentDefinition => ({
  ...questionnaire({ first: { a: {} } }),
  sections: sections.map(([name, parent = null]) => ({ name, label: {}, parent })),
});
const choices = (...values: string[]) => values.map((value) => ({ value, label: {} }));

test.each<[string, InstrumentDefinition]>([
  ['Instrument id and version are required', { ...questionnaire({ first: { a: {} } }), version: ' ' }],
  ["Duplicate section 'first'", withSections(['first'], ['first'])],
  ["Section 'first' references unknown parent 'x'", withSections(['first', 'x'])],
  ["Circular section hierarchy at 'first'", withSections(['first', 'first'])],
  ["Circular section hierarchy at 'first'", withSections(['first', 'b'], ['b', 'first'])],
  ['Instrument must contain at least one question', questionnaire({ first: {} })],
  ["Duplicate question 'a'", { ...questionnaire({ s: {} }), questions: [question('a'), question('a')], sections: [] }],
  ["Question 'a' uses text control; expected string data, received number", withQuestion({ dataType: 'number' })],
  [
    "Question 'a' uses range control; expected number or decimal data, received string",
    withQuestion({ control: 'range' }),
  ],
  ["Question 'a' must belong to at least one section", withQuestion({ sectionPath: [] })],
  ["Question 'a' references unknown section 'x'", withQuestion({ sectionPath: ['first', 'x'] })],
  ["Choice question 'a' requires at least one choice", withQuestion({ control: 'singleChoice', choices: [] })],
  ["Non-choice question 'a' cannot declare choices", withQuestion({ choices: [] })],
  [
    "Question 'a' contains duplicate choice 'x'",
    withQuestion({ control: 'singleChoice', choices: choices('x', 'y', 'x') }),
  ],
  [
    "Question 'a' relevance expression source and AST differ",
    withQuestion({ relevant: { source: "${b} = '1'", ast: parseExpression('${b} = 1') } }),
  ],
  ['Expected ")"', withQuestion({ constraint: { source: '(1' } })],
  [
    "Question 'a' validation.required must match required",
    withQuestion({ validation: { dataType: 'string', required: false } }),
  ],
  ["Question 'a' validation.dataType must match dataType", withQuestion({ validation: { dataType: 'number' } })],
  [
    "Question 'a' validation.choiceValues must match choices",
    withQuestion({
      control: 'singleChoice',
      choices: choices('a', 'b'),
      validation: { dataType: 'string', choiceValues: ['b', 'a'] },
    }),
  ],
  [
    "Question 'a' validation.constraint must match constraint",
    withQuestion({
      constraint: { source: '.>1 ' },
      validation: { dataType: 'string', constraint: { source: '.>1' } },
    }),
  ],
  [
    "Question 'a' validation.constraintMessage must match constraintMessage",
    withQuestion({
      constraintMessage: { en: 'No', hi: null },
      validation: { dataType: 'string', constraintMessage: { en: 'No', fr: '' } },
    }),
  ],
])('refuses a definition: %s', (problem, definition) => {
  // A text given to `toThrow` needs to be only a part of the error's message.
  expect(() => compileInstrumentDefinition(definition)).toThrow(problem);
  // Freezing comes after all checks, so a refused definition stays writable.
  expect(Object.isFrozen(definition)).toBe(false);
});

test('the runtime index finds questions and places sections by their first question', () => {
  // Question 'a' is the first of 'late' and has order 9, so 'late' stands at 9 and 'early' at 5
  // through 'sum'. If the smallest order counted, 'b' with order 1 would put 'late' first.
  const definition = questionnaire({
    late: { a: { order: 9 }, b: { order: 1 } },
    outer: {},
    early: { sum: { order: 5, control: 'integer', calculation: '1 + 1' }, pick: { choices: ['x', 'y'] } },
  });
  // A system question may do without a section: it is found by name but adds nothing to the lists
  // by section.
  definition.questions.push(question('device', { control: 'system' }));
  const compiled = compileInstrumentDefinition(definition);
  const index = compiled.runtimeIndex;
  expect(index.sectionsWithQuestions.map(({ name }) => name)).toEqual(['early', 'late']);
  expect(index.questionsBySection.get('late')?.map(({ name }) => name)).toEqual(['a', 'b']);
  expect(index.calculatedQuestions.map(({ name }) => name)).toEqual(['sum']);
  expect(index.choiceValuesByQuestionName).toEqual(new Map([['pick', new Set(['x', 'y'])]]));
  // The index holds the definition's own records, not copies.
  expect(index.questionsByName.get('device')).toBe(definition.questions.at(-1));
  expect(compileInstrumentDefinition(definition)).toBe(compiled);
  // Object.assign throws a TypeError on a frozen target, so this shows that freezing reaches the
  // labels inside the questions.
  expect(() => Object.assign(definition.questions[0]?.label ?? {}, { en: 'changed' })).toThrow(TypeError);
});

test('the semantic signature ignores texts and changes with the logic', () => {
  // Each call signs a fresh definition without compiling it, so that the change can still write to
  // the record.
  const signature = (change: (definition: InstrumentDefinition) => void) => {
    const definition = questionnaire({ s: { a: { choices: ['x', 'y'], relevant: '1 = 1' } } }, { s: '2 = 2' });
    change(definition);
    return semanticSignature(definition);
  };
  const original = signature(() => {});
  const first = ({ questions: [first] }: InstrumentDefinition) => first as QuestionRecord;
  const texts = signature((definition) => {
    definition.title = 'Titel';
    // Spreading first keeps the members in their places, which matters because the signature is
    // plain JSON in member order. The blanks around '2 = 2' are trimmed away.
    definition.sections[0] = {
      ...definition.sections[0],
      name: 's',
      label: { hi: 'भाग' },
      relevant: { source: ' 2 = 2 ' },
    };
    Object.assign(first(definition), {
      label: { hi: 'सवाल' },
      hint: { en: 'Ask' },
      validation: { dataType: 'string' },
    });
    first(definition).choices = [
      { value: 'x', label: { hi: 'क' } },
      { value: 'y', label: {} },
    ];
  });
  expect(texts).toBe(original);
  // Blanks inside a source do count, so '1  = 1' differs from '1 = 1'. An explicit `required:
  // false` differs from a missing one, and so does another order of choices.
  const logic = [
    signature((definition) => Object.assign(first(definition), { relevant: { source: '1  = 1' } })),
    signature((definition) => Object.assign(first(definition), { required: false })),
    signature((definition) => first(definition).choices?.reverse()),
  ];
  expect(logic).not.toContain(original);
});
