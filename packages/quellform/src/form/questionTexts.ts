/**
 * The text rules of questions: what is code, instruction and prompt in a label, how a question is called in a list,
 * and how a problem reads under its question.
 */
import { unwrapCode } from '../controls/questionReading';
import { getInstrumentRuntimeIndex } from '../engine/definition';
import type { UiMessages } from '../engine/messages';
import { englishBeside, localizeText } from '../engine/translations';
import type { AnswerMap, InstrumentDefinition, LocalizedText, QuestionRecord, ValidationIssue } from '../engine/types';
import { plainText } from './richText';

interface Prompt {
  code: string;
  label: string;
  /** Written for the interviewer, not to be read out. */
  instruction: boolean;
}

const LIST_LABEL_LENGTH = 90;

const CODE = /^\(([^\s)]+)\)\s*/;
const INSTRUCTION = /^\s*\[([\s\S]*)\]\s*$/;

/** How a text speaks of a chosen answer. */
export type ChoiceWords = (question: string, choice: string) => string;

const asStored: ChoiceWords = (_, choice) => choice;

/** English texts are written around the stored values ("in days"); any other language needs its own word for them. */
export const choiceWordsIn =
  (instrument: InstrumentDefinition, locale: string): ChoiceWords =>
  (question, value) => {
    const { choices } = getInstrumentRuntimeIndex(instrument).questionsByName.get(question) ?? {};
    const label = choices?.find((choice) => choice.value === value)?.label;
    const word = localizeText(label, locale);
    return word === (label?.en ?? '') ? value : plainText(word);
  };

/** Puts the current answers in the place of their placeholders, "${Id10017}". */
export const fillAnswerReferences = (text: string, data: AnswerMap, wordFor = asStored): string =>
  text.replace(/\$\{([^}]+)\}/g, (_, name: string) => {
    const answer = Object.hasOwn(data, name) ? data[name] : undefined;
    if (Array.isArray(answer)) return answer.map((choice) => wordFor(name, choice)).join(' ');
    return typeof answer === 'string' ? wordFor(name, answer) : String(answer ?? '');
  });

const namingAnswers = new WeakMap<QuestionRecord, boolean>();

/** Whether the question's texts change with the answers. */
export const textsNameAnswers = (question: QuestionRecord): boolean => {
  let names = namingAnswers.get(question);
  if (names === undefined) {
    const { label, hint, guidance } = question;
    names = [label, hint, guidance].some((texts) => Object.values(texts ?? {}).some((text) => text?.includes('${')));
    namingAnswers.set(question, names);
  }
  return names;
};

/** Takes the question's code off a label whose placeholders are filled. */
export const splitCode = (filled: string): { code: string; text: string } => {
  const text = unwrapCode(filled);
  const [whole = '', code = ''] = CODE.exec(text) ?? [];
  return { code, text: text.slice(whole.length) };
};

const splitPrompt = (filled: string): Prompt => {
  const { code, text } = splitCode(filled);
  const instruction = INSTRUCTION.exec(text)?.[1];
  return { code, label: instruction?.trim() ?? text, instruction: instruction !== undefined };
};

const promptOf = (question: QuestionRecord, locale: string, data: AnswerMap, wordFor: ChoiceWords): Prompt =>
  splitPrompt(fillAnswerReferences(localizeText(question.label, locale, question.name), data, wordFor));

/** The question in one short line of plain text, for lists and notices. */
export const plainLabelOf = (
  question: QuestionRecord,
  locale: string,
  data: AnswerMap = {},
  wordFor?: ChoiceWords,
): string => {
  const label = plainText(localizeText(question.label, locale, question.name));
  const line = splitPrompt(fillAnswerReferences(label, data, wordFor))
    .label.replace(/\s+/g, ' ')
    .trim();
  return line.length > LIST_LABEL_LENGTH ? `${line.slice(0, LIST_LABEL_LENGTH - 1)}…` : line;
};

export interface CardTexts extends Prompt {
  /** The question before it has just shown this prompt. */
  repeatedPrompt: boolean;
  labelEnglish: string;
  hint: string;
  hintEnglish: string;
  guidance: string;
}

interface CardTextOptions {
  locale: string;
  data: AnswerMap;
  choiceWords: ChoiceWords;
  condensePrompts: boolean;
  showEnglish: boolean;
  showSourceGuidance: boolean;
}

export const cardTexts = (
  question: QuestionRecord,
  previous: QuestionRecord | undefined,
  { locale, data, choiceWords, condensePrompts, showEnglish, showSourceGuidance }: CardTextOptions,
): CardTexts => {
  const prompt = promptOf(question, locale, data, choiceWords);
  const plain = condensePrompts && previous ? plainText(prompt.label) : '';
  const filled = (texts: LocalizedText | undefined) =>
    fillAnswerReferences(localizeText(texts, locale), data, choiceWords);
  const english = (texts: LocalizedText | undefined) =>
    showEnglish ? fillAnswerReferences(englishBeside(texts, locale), data) : '';
  return {
    ...prompt,
    repeatedPrompt:
      plain !== '' &&
      previous !== undefined &&
      plainText(promptOf(previous, locale, data, choiceWords).label) === plain,
    labelEnglish: splitPrompt(english(question.label)).label,
    hint: filled(question.hint),
    hintEnglish: english(question.hint),
    guidance: showSourceGuidance ? filled(question.guidance) : '',
  };
};

/** The problem as it reads under its question, whose label and code it need not repeat. */
export const inlineIssueMessage = (
  { code, message }: Pick<ValidationIssue, 'code' | 'message'>,
  label: string,
  messages: UiMessages,
): string => {
  if (code === 'required') return messages.requiredShort;
  const text = message.replace(CODE, '');
  const plain = plainText(label);
  const rest = plain !== '' && text.startsWith(plain) ? text.slice(plain.length).trim() : '';
  return rest === '' ? text : rest.charAt(0).toUpperCase() + rest.slice(1);
};
