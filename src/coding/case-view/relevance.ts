// The answers that the server keeps of a submission: those to questions that became irrelevant are dropped.
import {
  type AnswerMap,
  type Expression,
  type ExpressionNode,
  evaluateExpression,
  type InstrumentDefinition,
  parseExpression,
  type QuestionRecord,
} from '@corvelle/quellform/surface';
import { createWhoVa2022Instrument } from '@corvelle/quellform/who2022';
import { isText, type JsonObject } from '../../lib/guards';

export const SERVER_STRIP_EXTENSIONS = [
  'tamsel_core',
  'social_autopsy',
  'intake_screen',
  'geography',
  'narration_language',
  'death_summary',
  'medical_records',
  'abha',
  'doris_support_whova_2022',
  'equity',
];

/** The version of a questionnaire that a server composed, with its changes to WHO's questions. */
export const SERVER_VERSION_PATTERN = /^\d+-[0-9a-f]{10}$/;

/**
 * Holds at most two instruments, one with WHO's questions overridden and one without. Callers
 * share them, so they must not be changed.
 */
const instruments = new Map<boolean, InstrumentDefinition>();

export function serverStripInstrument(instrumentVersion: unknown): InstrumentDefinition {
  // '12-0a1b2c3d4e' counts as composed by a server, also with spaces around it. A missing version
  // or one of another form gets the instrument without overrides.
  const whoOverrides = isText(instrumentVersion) && SERVER_VERSION_PATTERN.test(instrumentVersion.trim());
  const instrument =
    instruments.get(whoOverrides) ?? createWhoVa2022Instrument(SERVER_STRIP_EXTENSIONS, { whoOverrides });
  instruments.set(whoOverrides, instrument);
  return instrument;
}

/**
 * Works on a shallow copy, so the caller's answers keep all their entries.
 */
export function stripIrrelevantAnswers(
  instrument: InstrumentDefinition,
  answers: JsonObject,
  now: Date | number,
): JsonObject {
  const kept = { ...answers };
  const trees = new Map<string, ExpressionNode>();
  const sections = new Map(instrument.sections.map((section) => [section.name, section]));

  function evaluate({ source }: Expression, values: JsonObject): unknown {
    // Parsed trees are kept by source text for all rounds, so a condition shared by several
    // questions is parsed once.
    const tree = trees.get(source) ?? parseExpression(source);
    trees.set(source, tree);
    return evaluateExpression(tree, values as AnswerMap, { now });
  }

  /** Judges every question on the answers as they stand now. */
  function irrelevantQuestions(): QuestionRecord[] {
    const values = { ...kept };
    // Calculations run in questionnaire order, and a later one sees the results of those before
    // it. The results go into a copy used for judging and do not reach the kept answers.
    for (const { name, calculation } of instrument.questions) {
      try {
        if (calculation) values[name] = evaluate(calculation, values);
      } catch {
        // The stored answer stands in for a calculation that fails.
      }
    }
    const holds = (condition: Expression | undefined) => !condition?.source || Boolean(evaluate(condition, values));
    const verdicts = new Map<string, boolean>();
    const sectionHolds = (name: string) => {
      // A section is judged once per round. One that has no condition, or that the instrument does
      // not list, holds.
      const verdict = verdicts.get(name) ?? holds(sections.get(name)?.relevant);
      verdicts.set(name, verdict);
      return verdict;
    };
    return instrument.questions.filter((question) => {
      // Picking only questions that still have an answer makes every round delete something, which
      // is what ends the loop below.
      if (question.control === 'system' || !Object.hasOwn(kept, question.name)) return false;
      try {
        return !(question.sectionPath.every(sectionHolds) && holds(question.relevant));
      } catch {
        // A condition that can't be evaluated keeps the answer: data is dropped on a clear
        // verdict, not on an error.
        return false;
      }
    });
  }

  // One pass is not enough, because a dropped answer can make others irrelevant. If B depends on A
  // and C on B, the first round may drop B and the second C.
  for (let dropped = irrelevantQuestions(); dropped.length > 0; dropped = irrelevantQuestions()) {
    for (const { name } of dropped) delete kept[name];
  }
  return kept;
}

export const serverKeptAnswers = (
  draft: { instrumentVersion?: unknown; data?: JsonObject | null | undefined },
  now: Date | number,
): JsonObject => stripIrrelevantAnswers(serverStripInstrument(draft.instrumentVersion), draft.data ?? {}, now);
