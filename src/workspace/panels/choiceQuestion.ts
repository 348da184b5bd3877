import type { QuestionRecord } from '@corvelle/quellform/surface';

export interface Choice {
  value: string;
  label: string;
}

/** A question with which the questionnaire's choice controls can be used outside a questionnaire. */
export const choiceQuestion = (
  name: string,
  label: string,
  control: 'singleChoice' | 'multipleChoice',
  choices: readonly Choice[],
  readOnly = false,
): QuestionRecord => ({
  name,
  order: 0,
  sourceRow: 0,
  sourceType: 'coding_quality',
  dataType: control === 'multipleChoice' ? 'string[]' : 'string',
  control,
  label: { en: label },
  hint: {},
  guidance: {},
  constraintMessage: {},
  required: true,
  readOnly,
  sectionPath: [],
  choices: choices.map(({ value, label }, sourceRow) => ({ value, label: { en: label }, sourceRow })),
});
