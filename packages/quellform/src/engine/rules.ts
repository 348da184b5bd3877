/**
 * The answer rules of a questionnaire, as functions over a definition and an answer map:
 * which questions are relevant, what is wrong with an answer, and the verdict on a whole submission.
 */
import { answersInForce } from './answersInForce';
import { applyCalculations } from './calculations';
import { expressionEvaluator, getInstrumentRuntimeIndex } from './definition';
import { ENGLISH_UI_MESSAGES, type UiMessages } from './messages';
import { localizeText } from './translations';
import type {
  AnswerMap,
  AnswerValue,
  Expression,
  InstrumentDefinition,
  QuestionDataType,
  QuestionRecord,
  SectionRecord,
  ValidationIssue,
  ValidationIssueCode,
  ValidationResult,
} from './types';
import { isBlank, isEmpty, isRecord } from './values';

export { applyCalculations } from './calculations';

/** The form version of every engine draft and submission. */
export const WHO_VA_FORM_VERSION = '2022';

export function getQuestion(instrument: InstrumentDefinition, name: string): QuestionRecord {
  const question = getInstrumentRuntimeIndex(instrument).questionsByName.get(name);
  if (!question) throw new Error(`Unknown question '${name}'`);
  return question;
}

/** Whether a relevance expression lets its question or section show; without one it always does. */
export const holds = (expression: Expression | null | undefined, answers: AnswerMap) =>
  !expression || Boolean(expressionEvaluator(expression)(answers));

/** The relevance test of one moment: each section on the way is looked at once for all its questions. */
export function relevanceTest(
  instrument: InstrumentDefinition,
  calculated: AnswerMap,
  inForce = answersInForce(instrument, calculated),
) {
  const { sectionsByName } = getInstrumentRuntimeIndex(instrument);
  const sectionHolds = new Map<string, boolean>();
  const testSection = (name: string) => {
    let result = sectionHolds.get(name);
    if (result === undefined) {
      result = holds(sectionsByName.get(name)?.relevant, inForce);
      sectionHolds.set(name, result);
    }
    return result;
  };
  return (question: QuestionRecord) => question.sectionPath.every(testSection) && holds(question.relevant, inForce);
}

export const isQuestionRelevantWithCalculatedData = (
  instrument: InstrumentDefinition,
  question: QuestionRecord,
  calculated: AnswerMap,
): boolean => relevanceTest(instrument, calculated)(question);

export const isQuestionRelevant = (
  instrument: InstrumentDefinition,
  question: QuestionRecord,
  answers: AnswerMap,
): boolean => isQuestionRelevantWithCalculatedData(instrument, question, applyCalculations(instrument, answers));

/** The relevance expressions that stand between a question and the page, outermost first. */
export function relevanceExpressions(
  question: QuestionRecord,
  sectionsByName: ReadonlyMap<string, SectionRecord>,
): Expression[] {
  const ofSections = question.sectionPath.map((name) => sectionsByName.get(name)?.relevant);
  return [...ofSections, question.relevant].filter((expression) => expression !== undefined);
}

const ISO_DATE = /^([0-9]{4})-([0-9]{2})-([0-9]{2})$/;
const TIME = /^(?:[01][0-9]|2[0-3]):[0-5][0-9](?::[0-5][0-9])?$/;
const INSTANT = /^([0-9]{4}-[0-9]{2}-[0-9]{2})(?:[T ]([0-9:]+)(?:[.,][0-9]+)?(?:Z|[+-][0-9]{2}(?::?[0-9]{2})?)?)?$/i;
const DAYS_OF_MONTH = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

export function isValidIsoDate(value: unknown): boolean {
  const match = typeof value === 'string' ? ISO_DATE.exec(value) : null;
  if (!match) return false;
  const [year, month, day] = match.slice(1).map(Number) as [number, number, number];
  const leapDay = month === 2 && year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0) ? 1 : 0;
  return day >= 1 && day <= (DAYS_OF_MONTH[month - 1] ?? 0) + leapDay;
}

/** Whether a text is an ISO 8601 date, with or without a time. */
export function readsAsInstant(value: unknown): boolean {
  const [, date, time] = (typeof value === 'string' && INSTANT.exec(value)) || [];
  return isValidIsoDate(date) && (time === undefined || TIME.test(time));
}

function isGeopoint(value: unknown): boolean {
  if (isBlank(value)) return false;
  const numbers = String(value).trim().split(/\s+/).map(Number);
  const [latitude, longitude] = numbers as [number, number?];
  return (
    numbers.length <= 4 &&
    numbers.every(Number.isFinite) &&
    Math.abs(latitude) <= 90 &&
    longitude !== undefined &&
    Math.abs(longitude) <= 180
  );
}

const FITS: Readonly<Record<QuestionDataType, (value: unknown) => boolean>> = {
  string: (value) => typeof value === 'string',
  number: Number.isInteger,
  decimal: Number.isFinite,
  boolean: (value) => typeof value === 'boolean',
  date: isValidIsoDate,
  time: (value) => typeof value === 'string' && TIME.test(value),
  geopoint: isGeopoint,
  dateTime: readsAsInstant,
  'string[]': (value) => Array.isArray(value) && value.every((entry) => typeof entry === 'string'),
  attachment: (value) => !isBlank(isRecord(value) ? value.uri : value),
  audit: (value) =>
    isRecord(value) && /^[0-9]{4}-[0-9]{2}-[0-9]{2}T/.test(String(value.startedAt)) && readsAsInstant(value.startedAt),
  calculated: () => true,
  none: () => true,
};

export function typeIsValid(question: QuestionRecord, value: unknown): boolean {
  return Object.hasOwn(FITS, question.dataType) && FITS[question.dataType](value);
}

/** The answer with which a question begins. A questionnaire writes every default as text, also for numbers and lists. */
export function defaultAnswer(question: QuestionRecord): AnswerValue {
  const { dataType, defaultValue } = question;
  // "${last-saved#…}" asks for an earlier interview.
  if (!defaultValue || defaultValue.includes('${')) return undefined;
  const isNumber = dataType === 'number' || dataType === 'decimal';
  const value = isNumber ? Number(defaultValue) : dataType === 'string[]' ? defaultValue.split(/\s+/) : defaultValue;
  return typeIsValid(question, value) ? value : undefined;
}

function hasForeignChoice(question: QuestionRecord, value: unknown, allowed: ReadonlySet<string> | undefined): boolean {
  const values: unknown[] = Array.isArray(value) ? value : [value];
  const isAllowed = (entry: unknown) =>
    typeof entry === 'string' &&
    (allowed ? allowed.has(entry) : question.choices?.some((choice) => choice.value === entry));
  return !values.every(isAllowed) || new Set(values).size < values.length;
}

/** The label as it stands in problem texts: "[…]" marks what is read out and is dropped, its content stays. */
function validationLabel(question: QuestionRecord, locale: string): string {
  return localizeText(question.label, locale, question.name).replace(/\[([^[\]]*)\]/g, '$1');
}

/** What is wrong with one answer: the first rule that it breaks, or nothing. */
export function validateAnswer(
  question: QuestionRecord,
  value: AnswerValue,
  answers: AnswerMap,
  locale = 'en',
  messages: UiMessages = ENGLISH_UI_MESSAGES,
  allowedChoices?: ReadonlySet<string>,
): ValidationIssue[] {
  const { name, control, constraint } = question;
  const issue = (code: ValidationIssueCode, message: string) => [{ question: name, code, message }];
  if (control === 'note' || control === 'calculated') return [];
  if (isEmpty(value)) {
    return question.required ? issue('required', messages.required(validationLabel(question, locale))) : [];
  }
  if (!typeIsValid(question, value)) return issue('type', messages.invalidType(name, question.dataType));
  if (question.choices && hasForeignChoice(question, value, allowedChoices)) {
    return issue('choice', messages.invalidChoice(name));
  }
  if (!constraint) return [];
  try {
    const context = { currentValue: value };
    const fails = (expression: Expression) => !expressionEvaluator(expression)(answers, context);
    if (!fails(constraint)) return [];
    const reason = question.constraintReasons?.find((candidate) => fails(candidate.constraint));
    const message = reason ? reason.message : question.constraintMessage;
    return issue('constraint', localizeText(message, locale, messages.invalidConstraint(name)));
  } catch (error) {
    return issue('unsupported-expression', error instanceof Error ? error.message : String(error));
  }
}

/** Whether a change that would raise this issue is refused; the others are recorded and shown. */
export const blocksDraftMutation = ({ code }: ValidationIssue) =>
  code === 'type' || code === 'choice' || code === 'unsupported-expression';

/**
 * What a questionnaire takes of answers that others gave before the interview: a session refuses to begin with a value
 * of another type or outside the choices, so such a question is left to be asked.
 */
export function withoutRefusedAnswers(instrument: InstrumentDefinition, answers: AnswerMap): AnswerMap {
  const { questionsByName } = getInstrumentRuntimeIndex(instrument);
  const isTaken = ([name, value]: [string, AnswerValue]) => {
    const question = questionsByName.get(name);
    return !question || !validateAnswer(question, value, answers).some(blocksDraftMutation);
  };
  return Object.fromEntries(Object.entries(answers).filter(isTaken));
}

/** The verdict on all answers together. */
export function validateSubmission(
  instrument: InstrumentDefinition,
  answers: AnswerMap,
  locale = 'en',
  messages: UiMessages = ENGLISH_UI_MESSAGES,
): ValidationResult {
  const { choiceValuesByQuestionName } = getInstrumentRuntimeIndex(instrument);
  const calculated = applyCalculations(instrument, answers);
  const isRelevant = relevanceTest(instrument, calculated);
  const data: AnswerMap = {};
  const issues: ValidationIssue[] = [];
  for (const question of instrument.questions) {
    const { name } = question;
    const relevant = isRelevant(question);
    if ((relevant || question.control === 'system') && Object.hasOwn(calculated, name)) data[name] = calculated[name];
    if (!relevant) continue;
    const choices = choiceValuesByQuestionName.get(name);
    issues.push(...validateAnswer(question, calculated[name], calculated, locale, messages, choices));
  }
  return {
    valid: issues.length === 0,
    formVersion: WHO_VA_FORM_VERSION,
    instrumentId: instrument.id,
    instrumentVersion: instrument.version,
    data,
    issues,
  };
}
