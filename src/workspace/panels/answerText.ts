// How answers, question labels and the server's keys are worded and coloured.
import type { JsonValue } from '../../lib/check';
import { isText } from '../../lib/guards';

/** Red marks a finding, green its absence. */
export type AnswerTone = 'red' | 'green' | 'info';

const MEDIA_REFERENCE = /^(?:\/api\/v1\/attachments\/(?:legacy\/[^/?#]+\/)?[^/?#]+|tamsel-local-attachment:\w+)$/;

export const isMediaReference = (value: JsonValue): value is string => isText(value) && MEDIA_REFERENCE.test(value);

export function answerText(value: JsonValue): string {
  if (value === null || value === '') return '—';
  if (typeof value !== 'object') return String(value);
  if (Array.isArray(value)) return value.map(answerText).filter(Boolean).join(', ');
  return Object.entries(value)
    .map(([key, member]) => `${key.replaceAll('_', ' ')}: ${answerText(member)}`)
    .join(' · ');
}

export function answerTone(value: JsonValue, flip: boolean, info: boolean): AnswerTone | undefined {
  if (info) return 'info';
  const answer = answerText(value).trim().toLowerCase();
  if (answer !== 'yes' && answer !== 'no') return undefined;
  return (answer === 'yes') === flip ? 'green' : 'red';
}

/** "(Id10147) Fever?" is the question "Fever?" of the field Id10147. */
export function splitFieldId(label: string): { id: string | undefined; text: string } {
  const [, id, text = label] = /^\(([A-Za-z]\w*)\)\s*([\s\S]+)$/.exec(label) ?? [];
  return { id, text };
}

export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

const WORDS = new Map([
  ['va', 'VA'],
  ['cod', 'COD'],
  ['smartva', 'SmartVA'],
  ['icd', 'ICD'],
  ['nqa', 'NQA'],
  ['odk', 'ODK'],
  ['vasystem', 'system'],
  ['vacoder', 'coder'],
  ['vareviewer', 'reviewer'],
  ['vaadmin', 'admin'],
]);

/** A snake_case key as words; any other text is taken to be readable already. */
export function humanizeKey(key: string): string {
  if (!/^[a-z0-9]+(?:_[a-z0-9]+)*$/.test(key)) return key;
  const words = key.split('_').map((word) => WORDS.get(word) ?? word);
  return capitalised(words.join(' '));
}

/** The keys of a SmartVA result that title case would get wrong. */
const KEY_LABELS = new Map([
  ['key_symptoms', 'Key symptoms'],
  ['causes', 'Predicted causes'],
  ['icd10', 'ICD-10'],
  ['icd11', 'ICD-11'],
]);

/** The label of a property inside an answer. */
export const keyLabel = (key: string): string =>
  KEY_LABELS.get(key) ?? key.replaceAll('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase());

export const subcategoryHeading = (label: string): string | undefined =>
  label.trim().toLowerCase() === 'default' ? undefined : humanizeKey(label);
