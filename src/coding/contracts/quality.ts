// The questions and saved answers of the two panels in which a coder judges the interview.
import type { Checked } from '../../lib/check';
import { checks } from './checks';

const { boolean, listOf, mapOf, nullable, nullableString, number, oneOf, shape, string } = checks;

/**
 * An option's value is a number here, whereas the social questions below identify an option by a
 * text code.
 */
const question = shape({ key: string, label: string, options: listOf(shape({ value: number, label: string })) });
const narrativeSaved = shape({
  values: mapOf(number),
  rating: oneOf('Good', 'Fair', 'Poor', 'Cannot Grade'),
  cannot_grade: boolean,
  score: number,
});
/**
 * `saved` is null or a complete set of answers; a partly filled one is refused.
 */
const narrativeQa = shape({ saved: nullable(narrativeSaved), fields: listOf(question), max_score: number });

const socialQuestion = shape({
  delay_level: string,
  title: string,
  options: listOf(shape({ option_code: string, label: string, description: string })),
});
/**
 * A saved choice is a pair of delay level and option code, under the same names as in the
 * question, so that it can be matched to its question and option.
 */
const socialSaved = shape({
  selected_options: listOf(shape({ delay_level: string, option_code: string })),
  remark: nullableString,
});
const socialAutopsy = shape({ saved: nullable(socialSaved), questions: listOf(socialQuestion) });

export type NarrativeQa = Checked<typeof narrativeQa>;
export type NarrativeQaQuestion = Checked<typeof question>;
export type NarrativeQaSaved = Checked<typeof narrativeSaved>;
export type SocialAutopsy = Checked<typeof socialAutopsy>;
export type SocialAutopsyQuestion = Checked<typeof socialQuestion>;
export type SocialAutopsySaved = Checked<typeof socialSaved>;

/**
 * Also used as a field check by the workspace contract. It takes no path from the caller, so a
 * failure is reported under this fixed name. Null is passed on as null.
 */
export const narrative = (value: unknown): NarrativeQa | null => nullable(narrativeQa)(value, 'narrative_qa');
export const social = (value: unknown): SocialAutopsy | null => nullable(socialAutopsy)(value, 'social_autopsy');
