/**
 * The national identity number is never kept whole: an interview stores its last three digits only.
 */
import type { AnswerMap } from './types';

export const NATIONAL_ID_FIELD = 'Id10073';

// White space as the project servers strip it, so that both sides mask the same text alike.
const SPACE = '[\\t-\\r\\x1c-\\x20\\x85\\xa0\\u1680\\u2000-\\u200a\\u2028\\u2029\\u202f\\u205f\\u3000]+';
const SURROUNDING_SPACE = new RegExp(`^${SPACE}|${SPACE}$`, 'g');
const PLACEHOLDER = /^(?:na|n\/a|none|null)$/;
const MASKED = /^X{9}(?:[0-9]{3}|X{3})$/;
const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;
const DIGIT = /^\p{Nd}$/u;

/** The value 0 to 9 of a decimal digit of any script: every script has its ten digits in one row. */
function digitValue(digit: string): number {
  let distance = 0;
  for (let code = (digit.codePointAt(0) ?? 0) - 1; DIGIT.test(String.fromCodePoint(code)); code--) distance++;
  return distance % 10;
}

/** The masked number, or nothing when the value says that there is no number. */
export function reduceNationalId(value: unknown): string | undefined {
  if (value === null || value === undefined || typeof value === 'boolean') return undefined;
  const text = String(value).replace(SURROUNDING_SPACE, '');
  if (PLACEHOLDER.test(text.toLowerCase()) || !LETTER_OR_NUMBER.test(text)) return undefined;
  if (MASKED.test(text)) return text;
  const digits = [...text.normalize('NFKC')].filter((character) => DIGIT.test(character));
  return `XXXXXXXXX${digits.length < 3 ? 'XXX' : digits.slice(-3).map(digitValue).join('')}`;
}

export function reduceNationalIdAnswer<T>(value: T): T | string {
  return reduceNationalId(value) ?? value;
}

/** Returns the very map that it was given when there is nothing to mask. */
export function reduceNationalIdData<T extends AnswerMap>(answers: T): T {
  const answer = answers[NATIONAL_ID_FIELD];
  if (typeof answer !== 'string') return answers;
  const masked = reduceNationalIdAnswer(answer);
  return masked === answer ? answers : { ...answers, [NATIONAL_ID_FIELD]: masked };
}
