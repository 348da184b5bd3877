/** The syntax of ICD-11 code expressions: a stem, "&" before each extension, "/" before each further stem. */
import { isRecord, isText } from '../../lib/guards';

export const CAUSING_CONDITION_MESSAGE = 'Causing condition not known applies to a single ICD-11 stem code only.';
export const INVALID_EXPRESSION_MESSAGE = 'The ICD-11 code expression is not valid.';

const STEM = '[A-Z0-9][A-Z][0-9][A-Z0-9](?:\\.[A-Z0-9]{1,2})?';
const MEMBER = `${STEM}(?:&[A-Z0-9]+(?:\\.[A-Z0-9]+)?)*`;
const EXPRESSION = new RegExp(`^${MEMBER}(?:/${MEMBER})*$`, 'i');
const LEADING_STEM = new RegExp(`^${STEM}`);
const MAX_EXPRESSION_LENGTH = 256;

/** A stem code in capitals and nothing else. */
export const STEM_CODE = new RegExp(`^${STEM}$`);

/** The expression that a text begins with, in capitals; a title may follow it. */
export function extractIcd11CodeExpression(text: string | null | undefined): string | undefined {
  const [word = ''] = (text ?? '').trim().split(/\s+/, 1);
  return word.length <= MAX_EXPRESSION_LENGTH && EXPRESSION.test(word) ? word.toUpperCase() : undefined;
}

export const firstStem = (text: string): string | undefined => LEADING_STEM.exec(text.toUpperCase())?.[0];

export const isCluster = (expression: string): boolean => expression.includes('/');

/** The stem that a cluster is judged by: the causing condition that the engine's code information names. */
export function icd11PrimaryStem<Fallback extends string | undefined>(
  codeInfo: unknown,
  fallback: Fallback,
): string | Fallback {
  const causing = isRecord(codeInfo) && Array.isArray(codeInfo.hasCausingCondition) && codeInfo.hasCausingCondition[0];
  return (isText(causing) ? firstStem(causing.trim()) : undefined) ?? fallback;
}

export const causingConditionUnknownError = (expression: string | null | undefined): string | undefined =>
  expression && !isCluster(expression) ? undefined : CAUSING_CONDITION_MESSAGE;
