/**
 * The answers as conditions see them. A hidden answer stays in the interview and comes back with its question, but
 * decides nothing meanwhile: an injury that was taken back must not switch off the symptom pages.
 */
import { expressionEvaluator, getCompiledExpressionAst, getInstrumentRuntimeIndex } from './definition';
import type { Evaluator } from './expression';
import { referencedNames } from './expressionParser';
import type { AnswerMap, Expression, InstrumentDefinition } from './types';

/** A question that some condition names, with the conditions that can hide it. */
interface Decider {
  name: string;
  conditions: readonly Evaluator[];
}

const namesIn = (expression?: Expression) => (expression ? referencedNames(getCompiledExpressionAst(expression)) : []);

function findDeciders(instrument: InstrumentDefinition): Decider[] {
  const { sectionsByName } = getInstrumentRuntimeIndex(instrument);
  const named = new Set([...instrument.sections, ...instrument.questions].flatMap(({ relevant }) => namesIn(relevant)));
  const ahead = new Set(instrument.questions.map(({ name }) => name));
  const found: Decider[] = [];
  for (const { name, control, calculation, sectionPath, relevant } of instrument.questions) {
    if (named.has(name) && control !== 'system' && !calculation) {
      // The outermost section doesn't count: a missing consent hides a prefilled name, which the visit note asks about.
      const ofSections = sectionPath.slice(1).map((section) => sectionsByName.get(section)?.relevant);
      const conditions = [...ofSections, relevant].flatMap((condition) => condition ?? []);
      // One pass can't judge a question that depends on itself or on a later one: its answer always counts.
      const looksAhead = conditions.flatMap(namesIn).some((read) => ahead.has(read));
      if (conditions.length > 0 && !looksAhead) found.push({ name, conditions: conditions.map(expressionEvaluator) });
    }
    ahead.delete(name);
  }
  return found;
}

const deciders = new WeakMap<InstrumentDefinition, Decider[]>();

/** One pass in definition order; the given map itself when no hidden answer would decide anything. */
export function answersInForce(instrument: InstrumentDefinition, calculated: AnswerMap): AnswerMap {
  const known = deciders.get(instrument) ?? findDeciders(instrument);
  deciders.set(instrument, known);
  let inForce = calculated;
  for (const { name, conditions } of known) {
    if (calculated[name] === undefined || conditions.every((holds) => holds(inForce))) continue;
    if (inForce === calculated) inForce = { ...calculated };
    inForce[name] = undefined;
  }
  return inForce;
}
