/**
 * The calculated answers: one pass through the questions in definition order. An answer whose question's own condition
 * fails on what the pass has taken so far counts as empty, so that a corrected date of birth no longer decides the age.
 * Sections' conditions don't count: they hide good values, such as a prefilled age before consent is given.
 */
import { expressionEvaluator, getCompiledExpressionAst, getInstrumentRuntimeIndex } from './definition';
import type { Evaluator } from './expression';
import { dependsOnClock, referencedNames } from './expressionParser';
import type { AnswerMap, AnswerValue, Expression, InstrumentDefinition, QuestionRecord } from './types';
import { isEmpty } from './values';

interface Step {
  name: string;
  kind: 'calculation' | 'condition';
  evaluate: Evaluator;
}

interface Plan {
  steps: readonly Step[];
  /** The calculations and every question that feeds one, directly or through a condition. */
  inputs: ReadonlySet<string>;
  /** A step reads the clock, or a calculation from the pass before: its value can change while no input does. */
  unsettled: boolean;
}

/** System values are submitted whatever their condition says, so they always count. */
const expressionOf = ({ calculation, relevant, control }: QuestionRecord) =>
  calculation ?? (control === 'system' ? undefined : relevant);

/** A question that shows its calculation holds an answer that it would take: "5" in a text field, 5 in a number field. */
function shownAnswer({ dataType }: QuestionRecord, value: unknown): unknown {
  if (dataType === 'string') return [value].flat().join(' ');
  const number = Number(value);
  if (isEmpty(value) || Number.isNaN(number)) return value;
  return dataType === 'number' ? Math.trunc(number) : dataType === 'decimal' ? number : value;
}

function evaluatorFor(question: QuestionRecord, expression: Expression): Evaluator {
  const evaluate = expressionEvaluator(expression);
  const isShown = question.calculation && question.dataType !== 'calculated';
  return isShown ? (answers) => shownAnswer(question, evaluate(answers)) : evaluate;
}

const namesIn = (expression: Expression) => referencedNames(getCompiledExpressionAst(expression));

function buildPlan(instrument: InstrumentDefinition): Plan {
  const { calculatedQuestions, questionsByName } = getInstrumentRuntimeIndex(instrument);
  const pending = new Set(calculatedQuestions.map(({ name }) => name));
  const inputs = new Set(pending);
  // The loop also visits the names that it adds.
  for (const name of inputs) {
    const question = questionsByName.get(name);
    const expression = question && expressionOf(question);
    if (expression) for (const read of namesIn(expression)) inputs.add(read);
  }
  const steps: Step[] = [];
  let unsettled = false;
  for (const question of instrument.questions) {
    const { name, calculation } = question;
    const expression = expressionOf(question);
    if (!expression || !inputs.has(name)) continue;
    unsettled ||=
      dependsOnClock(getCompiledExpressionAst(expression)) || namesIn(expression).some((read) => pending.has(read));
    steps.push({ name, kind: calculation ? 'calculation' : 'condition', evaluate: evaluatorFor(question, expression) });
    pending.delete(name);
  }
  return { steps, inputs, unsettled };
}

const plans = new WeakMap<InstrumentDefinition, Plan>();

function planOf(instrument: InstrumentDefinition): Plan {
  let plan = plans.get(instrument);
  if (!plan) {
    plan = buildPlan(instrument);
    plans.set(instrument, plan);
  }
  return plan;
}

/** Writes the calculated values into `answers` and returns the names of the answers that it took as empty. */
function calculate({ steps }: Plan, answers: AnswerMap): string[] {
  const ignored: string[] = [];
  // Copied only when an answer has to be hidden from the steps that follow.
  let taken = answers;
  for (const { name, kind, evaluate } of steps) {
    if (kind === 'calculation') taken[name] = answers[name] = evaluate(taken) as AnswerValue;
    else if (answers[name] !== undefined && !evaluate(taken)) {
      if (taken === answers) taken = { ...answers };
      taken[name] = undefined;
      ignored.push(name);
    }
  }
  return ignored;
}

/** A copy of the answers with every calculation applied. */
export function applyCalculations(instrument: InstrumentDefinition, answers: AnswerMap): AnswerMap {
  const calculated = { ...answers };
  calculate(planOf(instrument), calculated);
  return calculated;
}

/**
 * Brings calculated answers up to date after one answer has changed, in place. The map must otherwise be as
 * `applyCalculations` or this function left it.
 */
export function updateCalculations(instrument: InstrumentDefinition, answers: AnswerMap, answered: string): void {
  const plan = planOf(instrument);
  if (plan.unsettled || plan.inputs.has(answered)) calculate(plan, answers);
}

/** The names of the hidden answers that the calculations take as empty. */
export const ignoredAnswerNames = (instrument: InstrumentDefinition, answers: AnswerMap): string[] =>
  calculate(planOf(instrument), { ...answers });
