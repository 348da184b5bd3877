/**
 * The calculated answers: every calculation once, in definition order. An interview changes one answer at a time,
 * and then only the calculations that read it, directly or through another calculation, run again.
 */
import { expressionEvaluator, getCompiledExpressionAst, getInstrumentRuntimeIndex } from './definition';
import type { Evaluator } from './expression';
import { dependsOnClock, referencedNames } from './expressionParser';
import type { AnswerMap, AnswerValue, InstrumentDefinition } from './types';

interface Calculation {
  name: string;
  evaluate: Evaluator;
  reads: readonly string[];
  /** Its value can change without a change of what it reads before it in the list. */
  unsettled: boolean;
}

const calculationsOf = new WeakMap<InstrumentDefinition, readonly Calculation[]>();

function listCalculations(instrument: InstrumentDefinition): readonly Calculation[] {
  const known = calculationsOf.get(instrument);
  if (known) return known;
  const questions = getInstrumentRuntimeIndex(instrument).calculatedQuestions;
  const still = new Set(questions.map(({ name }) => name));
  const calculations: Calculation[] = [];
  for (const { name, calculation } of questions) {
    if (!calculation) continue;
    const tree = getCompiledExpressionAst(calculation);
    const reads = [...new Set(referencedNames(tree))];
    // A calculation that reads itself or a later one sees the value of the pass before.
    const unsettled = dependsOnClock(tree) || reads.some((read) => still.has(read));
    calculations.push({ name, evaluate: expressionEvaluator(calculation), reads, unsettled });
    still.delete(name);
  }
  calculationsOf.set(instrument, calculations);
  return calculations;
}

/** A copy of the answers with every calculation applied. */
export function applyCalculations(instrument: InstrumentDefinition, answers: AnswerMap): AnswerMap {
  const calculated = { ...answers };
  for (const { name, evaluate } of listCalculations(instrument)) calculated[name] = evaluate(calculated) as AnswerValue;
  return calculated;
}

/**
 * Brings calculated answers up to date after one answer has changed, in place, and returns the names of all answers
 * that changed. The map must otherwise be as `applyCalculations` or this function left it.
 */
export function updateCalculations(
  instrument: InstrumentDefinition,
  answers: AnswerMap,
  answered: string,
): ReadonlySet<string> {
  const changed = new Set([answered]);
  for (const { name, evaluate, reads, unsettled } of listCalculations(instrument)) {
    if (!unsettled && !changed.has(name) && !reads.some((read) => changed.has(read))) continue;
    const value = evaluate(answers) as AnswerValue;
    if (value === answers[name]) continue;
    answers[name] = value;
    changed.add(name);
  }
  return changed;
}
