/** How the builder makes the questions that it adds to the WHO questionnaire. */
import { parseExpression } from '../engine/expressionParser';
import type { ChoiceRecord, Expression, LocalizedText, QuestionRecord } from '../engine/types';
import { validationOf } from './survey';

/** A choice as the lists below write it: its value, its English and, where there is one, its Hindi label. */
export type Choice = readonly [value: string, english: string, hindi?: string];

export interface ChoiceList {
  name: string;
  choices: readonly Choice[];
}

export const expression = (source: string): Expression => ({ source, ast: parseExpression(source) });

/** Gives the next free number in the order of the interview. */
export type NextOrder = () => number;

export function orderAfter(last: number): NextOrder {
  let order = last;
  return () => ++order;
}

/** A text question that nobody must answer, with `overrides` laid over it. */
export function base(
  name: string,
  order: number,
  sectionPath: readonly string[],
  label: string,
  overrides: Partial<QuestionRecord> = {},
): QuestionRecord {
  const question: QuestionRecord = {
    name,
    order,
    sourceRow: 0,
    sourceType: 'tamsel-extension',
    dataType: 'string',
    control: 'text',
    label: { en: label },
    hint: {},
    guidance: {},
    required: false,
    readOnly: false,
    constraintMessage: {},
    sectionPath: [...sectionPath],
    ageGroup: 'ALL',
    ...overrides,
  };
  return { ...question, validation: validationOf(question) };
}

export const choiceRecords = (choices: readonly Choice[]): ChoiceRecord[] =>
  choices.map(([value, en, hi]) => ({ value, label: hi === undefined ? { en } : { en, hi }, sourceRow: 0 }));

export const selectOne = (
  name: string,
  order: number,
  sectionPath: readonly string[],
  label: string,
  list: ChoiceList,
  extra: Partial<QuestionRecord> = {},
): QuestionRecord =>
  base(name, order, sectionPath, label, {
    sourceType: `select_one ${list.name}`,
    control: 'singleChoice',
    listName: list.name,
    choices: choiceRecords(list.choices),
    ...extra,
  });

/** A whole number from 0 to `maximum`. */
export const integer = (
  name: string,
  order: number,
  sectionPath: readonly string[],
  label: string,
  maximum: number,
  extra: Partial<QuestionRecord> = {},
): QuestionRecord =>
  base(name, order, sectionPath, label, {
    sourceType: 'integer',
    dataType: 'number',
    control: 'integer',
    hint: { en: `0 to ${maximum}` },
    constraint: expression(`. >= 0 and . <= ${maximum}`),
    constraintMessage: { en: `Enter a number from 0 to ${maximum}` },
    ...extra,
  });

/** A date or whole number with a check of its own. */
export const checked = (
  name: string,
  order: number,
  sectionPath: readonly string[],
  label: string,
  kind: 'date' | 'integer',
  constraint: string,
  message: string,
  extra: Partial<QuestionRecord> = {},
): QuestionRecord =>
  base(name, order, sectionPath, label, {
    sourceType: kind,
    dataType: kind === 'integer' ? 'number' : 'date',
    control: kind,
    constraint: expression(constraint),
    constraintMessage: { en: message },
    ...extra,
  });

/** A range, or the questionnaire's codes for an answer that was refused (88) or is not known (99). */
export const coded = (minimum: number, maximum: number) => `(. >= ${minimum} and . <= ${maximum}) or . = 88 or . = 99`;

/** A changed copy whose `validation` still repeats the question. */
export function changed(question: QuestionRecord, changes: Partial<QuestionRecord>): QuestionRecord {
  const copy = { ...question, ...changes };
  return { ...copy, validation: validationOf(copy) };
}

/**
 * Collects the questions to insert after others, the anchors. `pathOf` gives an anchor's section path, or fails: a
 * questionnaire that lacks one is refused before anything is built.
 */
export function insertionsAt<Anchor extends string>(anchors: readonly Anchor[], pathOf: (anchor: string) => string[]) {
  const paths = Object.fromEntries(anchors.map((anchor) => [anchor, pathOf(anchor)])) as Record<Anchor, string[]>;
  const insertions = new Map<string, QuestionRecord[]>();
  const after = (anchor: Anchor, build: (path: string[]) => QuestionRecord[]) => {
    insertions.set(anchor, build(paths[anchor]));
  };
  return { insertions, after };
}

/** `text` before what the questionnaire already says in that language. */
export const before = (text: string, existing: string | null | undefined) => (existing ? `${text} ${existing}` : text);

export type BilingualText = LocalizedText & { en: string; hi: string };
