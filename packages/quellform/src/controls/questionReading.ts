/** What the controls read out of a question: its name for screen readers, how it wants to look, and its limits. */
import { formatLocalDate } from '../engine/expression';
import type { UiMessages } from '../engine/messages';
import { localizeText } from '../engine/translations';
import type { AnswerValue, ChoiceRecord, QuestionRecord } from '../engine/types';
import { isEmpty } from '../engine/values';
import { plainText } from '../form/richText';

/** The distinct words of an appearance, in lower case. */
export const appearanceTokens = (appearance: string | undefined): string[] => [
  ...new Set((appearance ?? '').trim().toLowerCase().split(/\s+/).filter(Boolean)),
];

export const hasAppearance = (question: QuestionRecord, token: string): boolean =>
  appearanceTokens(question.appearance).includes(token);

/** An answer as it stands in a text field. */
export const shownAnswer = (value: AnswerValue): string => (isEmpty(value) ? '' : String(value));

const CODE_AND_BRACKETS = /^(\([^\s)]+\))\s*\[([^\]]+)\]([\s\S]*)$/;

/** "(Id10121) [How old]?" to "(Id10121) How old?": the brackets only mark what is an instruction. */
export const unwrapCode = (label: string): string => label.replace(CODE_AND_BRACKETS, '$1 $2$3');

/** The question's label as the name of its control. */
export const controlLabel = (question: QuestionRecord, locale: string): string =>
  unwrapCode(plainText(localizeText(question.label, locale, question.name)));

export const choiceText = ({ label, value }: ChoiceRecord, locale: string): string =>
  plainText(localizeText(label, locale, value));

/** How a chosen answer reads in the form's language; one that is no choice of the question reads as it is. */
export const chosenText = (question: QuestionRecord | undefined, answer: string, locale: string): string => {
  const choice = question?.choices?.find(({ value }) => value === answer);
  return choice ? choiceText(choice, locale) : answer;
};

const NUMBER_COMPARISON = /\.\s*([<>]=?)\s*(-?\d+(?:\.\d+)?)/g;

export interface NumberBounds {
  min?: number;
  max?: number;
}

/** The limits that the constraint sets for the answer itself; limits by other answers are not seen. */
export const constraintBounds = (question: QuestionRecord): NumberBounds => {
  const bounds: NumberBounds = {};
  for (const [, operator, literal] of (question.constraint?.source ?? '').matchAll(NUMBER_COMPARISON)) {
    const limit = Number(literal);
    if (operator === '>=' || operator === '>') bounds.min ??= operator === '>' ? limit + 1 : limit;
    else bounds.max ??= operator === '<' ? limit - 1 : limit;
  }
  return bounds;
};

const UNIT_WORDS = [
  [/\bdays?\b/i, 'unitDays'],
  [/\bmonths?\b/i, 'unitMonths'],
  [/\byears?\b/i, 'unitYears'],
  [/\bhours?\b/i, 'unitHours'],
  [/\bminutes?\b/i, 'unitMinutes'],
  [/\bweeks?\b/i, 'unitWeeks'],
  [/\bgram(?:me)?s?\b/i, 'unitGrams'],
] as const;

/** The unit that the English label and hint speak of, in the form's language; nothing where they name several. */
export const numericUnit = (question: QuestionRecord, messages: UiMessages): string => {
  const english = `${plainText(question.label.en)} ${plainText(question.hint?.en)}`;
  const [unit, ...others] = UNIT_WORDS.filter(([pattern]) => pattern.test(english));
  return unit && others.length === 0 ? messages[unit[1]] : '';
};

interface RangeParameters {
  start: number;
  end: number;
  step: number;
}

export const rangeParameters = (question: QuestionRecord): RangeParameters => {
  const settings = new Map<string, number>();
  for (const token of (question.parameters ?? '').split(/\s+/)) {
    const [name, value] = token.split('=');
    if (name && value !== undefined && Number.isFinite(Number(value))) settings.set(name, Number(value));
  }
  return { start: settings.get('start') ?? 0, end: settings.get('end') ?? 10, step: settings.get('step') || 1 };
};

const MOST_RANGE_OPTIONS = 1000;

/** Every value from start to end. The sum is kept unrounded, so that small steps don't drift. */
export const rangeOptions = ({ start, end, step }: RangeParameters): number[] => {
  const size = end >= start ? Math.abs(step) : -Math.abs(step);
  const options: number[] = [];
  for (let value = start; options.length < MOST_RANGE_OPTIONS; value += size) {
    const option = Number(value.toFixed(6));
    if (size > 0 ? option > end : option < end) break;
    options.push(option);
  }
  return options;
};

const DATE_COMPARISON =
  /\.\s*([<>])=?\s*(?:today\(\)|date\(\s*(?:date\(\s*)?(?:'(\d{4}-\d{2}-\d{2})'|"(\d{4}-\d{2}-\d{2})")\s*\))/g;

export interface DateBounds {
  min?: string;
  max?: string;
}

/** The dates between which the constraint wants the answer; "today" is the day on which they are read. */
export const dateBounds = (question: QuestionRecord): DateBounds => {
  const bounds: DateBounds = {};
  for (const [, operator, single, double] of (question.constraint?.source ?? '').matchAll(DATE_COMPARISON)) {
    const limit = single ?? double ?? formatLocalDate(Date.now());
    if (operator === '>') bounds.min ??= limit;
    else bounds.max ??= limit;
  }
  return bounds;
};
