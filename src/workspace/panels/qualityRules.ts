// The grading of a narrative, and the choices of a social autopsy.
import type { NarrativeQa, NarrativeQaSaved, SocialAutopsy } from '../../coding/contracts/quality';

const GOOD_FROM = 7;
const FAIR_FROM = 5;
const NONE = 'none';

export type NarrativeAnswers = Pick<NarrativeQaSaved, 'values' | 'cannot_grade'>;

/** The score is undefined until the narrative is graded, or found impossible to grade. */
export function gradeNarrative(
  fields: NarrativeQa['fields'],
  { values, cannot_grade }: NarrativeAnswers,
): { score: number | undefined; grade: NarrativeQaSaved['rating'] | 'Not Assessed' } {
  if (cannot_grade) return { score: 0, grade: 'Cannot Grade' };
  if (fields.some(({ key }) => values[key] === undefined)) return { score: undefined, grade: 'Not Assessed' };
  const score = fields.reduce((sum, { key }) => sum + (values[key] ?? 0), 0);
  return { score, grade: score >= GOOD_FROM ? 'Good' : score >= FAIR_FROM ? 'Fair' : 'Poor' };
}

export const narrativeBody = ({ values, cannot_grade }: NarrativeAnswers): object =>
  cannot_grade ? { cannot_grade } : { cannot_grade, ...values };

/** The chosen option codes by delay level. */
export type DelayChoices = ReadonlyMap<string, string[]>;

/** Without options that are no longer offered: nobody could see them, or take them back. */
export function selectedMap({ questions, saved }: SocialAutopsy): DelayChoices {
  const chosen = new Map<string, string[]>();
  for (const { delay_level, option_code } of saved?.selected_options ?? []) {
    const question = questions.find((one) => one.delay_level === delay_level);
    if (!question?.options.some((option) => option.option_code === option_code)) continue;
    chosen.set(delay_level, [...(chosen.get(delay_level) ?? []), option_code]);
  }
  return chosen;
}

/** Choosing "none" clears the other options, and choosing another clears "none". */
export const withExclusiveNone = (before: readonly string[], answer: readonly string[]): string[] =>
  answer.includes(NONE) && !before.includes(NONE) ? [NONE] : answer.filter((code) => code !== NONE);

export const selectedOptions = (questions: SocialAutopsy['questions'], chosen: DelayChoices) =>
  questions.flatMap(({ delay_level }) =>
    (chosen.get(delay_level) ?? []).map((option_code) => ({ delay_level, option_code })),
  );
