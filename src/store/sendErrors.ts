// Why the last attempt to send an item failed, and what a refused interview keeps.
import type { Answers, AnswerValue } from '../model/draft';
import { ApiError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { describeError, recordError } from '../server/errorLog';
import { isRecord, isText } from '../server/records';
import { deleteMeta, metaByPrefix, setMeta } from './meta';
import { META } from './metaKeys';

const MAX_MESSAGE = 500;
const MAX_FIELDS = 20;
/** Refusals that say in words what is wrong with the item. */
const EXPLAINED_STATUSES = [409, 422];

export interface SendErrorNote {
  /** The error in short. */
  ref: string;
  /** UTC; empty on notes of earlier versions. */
  at: string;
  status?: number;
  code?: string;
  message?: string;
  fields?: string[];
}

export function refusalOf(error: unknown, now: Date = new Date()): SendErrorNote {
  const note: SendErrorNote = { ref: typeof error === 'string' ? error : describeError(error), at: now.toISOString() };
  if (!(error instanceof ApiError)) return note;
  note.status = error.status;
  if (error.code) note.code = error.code;
  if (EXPLAINED_STATUSES.includes(error.status)) {
    const { error: message, fields } = error.payload ?? {};
    if (typeof message === 'string' && message.trim()) note.message = message.trim().slice(0, MAX_MESSAGE);
    if (Array.isArray(fields)) {
      note.fields = fields.filter((field) => typeof field === 'string').slice(0, MAX_FIELDS);
    }
  }
  return note;
}

/** Never fails: a store that cannot be written must not turn one error into two. */
export async function noteSendError(db: StoreHandle, itemId: string, error: unknown): Promise<void> {
  const note = refusalOf(error);
  recordError(`send ${note.ref}`);
  await setMeta(db, META.sendError + itemId, note).catch(() => {});
}

export const clearSendError = (db: StoreHandle, itemId: string): Promise<void> =>
  deleteMeta(db, [META.sendError + itemId]);

function readNote(text: string): SendErrorNote | undefined {
  try {
    const value: unknown = JSON.parse(text);
    if (typeof value === 'string') return { ref: value, at: '' };
    if (isRecord(value) && isText(value.ref)) return value as unknown as SendErrorNote;
  } catch {
    // An unreadable note counts as none.
  }
  return undefined;
}

export async function sendRefusals(db: StoreHandle): Promise<Map<string, SendErrorNote>> {
  const notes = new Map<string, SendErrorNote>();
  for (const { key, value } of await metaByPrefix(db, META.sendError)) {
    const note = readNote(value);
    if (note) notes.set(key.slice(META.sendError.length), note);
  }
  return notes;
}

export const sendRefusal = async (db: StoreHandle, itemId: string): Promise<SendErrorNote | undefined> =>
  (await sendRefusals(db)).get(itemId);

/** The questionnaire's own consent question. */
export const CONSENT_QUESTION = 'Id10013';

const REFUSAL_ANSWERS: Record<string, readonly string[]> = {
  [CONSENT_QUESTION]: ['yes', 'no'],
  refusal_age_group: ['neonate', 'child', '15_49y', '50_64y', '65_plus', 'unknown'],
  refusal_sex: ['male', 'female', 'unknown'],
};

export const isRefused = (answers: Answers, decision?: string | null): boolean =>
  answers[CONSENT_QUESTION] === 'no' || decision === 'refused';

/** All that is kept and sent of a refused interview. */
export function refusalAnswers(answers: Answers): Answers {
  return Object.fromEntries(
    Object.entries(REFUSAL_ANSWERS)
      .filter(([name, allowed]) => allowed.includes(String(answers[name])))
      .map(([name]) => [name, answers[name]]),
  );
}

const isUnanswered = (value: AnswerValue) =>
  value === undefined || value === null || (typeof value === 'string' && value.trim() === '');

/** Consent given on the consent screen answers the questionnaire's own question, unless it has an answer. */
export function withConsentAgreed<T extends Answers>(answers: T, decision?: string | null): T {
  return decision === 'granted' && isUnanswered(answers[CONSENT_QUESTION])
    ? { ...answers, [CONSENT_QUESTION]: 'yes' }
    : answers;
}

/** What this module needs of the running questionnaire. */
interface RunningForm {
  getSnapshot(): { data: Answers; questions: readonly { name: string }[] };
  setAnswer(name: string, value: string): unknown;
}

/** The same on a running form, once it shows the question. */
export function agreeConsentOnPage(form: RunningForm | null | undefined, decision?: string | null): void {
  if (!form || decision !== 'granted') return;
  const { data, questions } = form.getSnapshot();
  if (questions.some(({ name }) => name === CONSENT_QUESTION) && isUnanswered(data[CONSENT_QUESTION])) {
    form.setAnswer(CONSENT_QUESTION, 'yes');
  }
}
