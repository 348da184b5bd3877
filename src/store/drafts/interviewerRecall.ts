// The interviewer's own particulars, remembered from one interview to the next so that they are typed once.

import { quietly } from '../../lib/quietly';
import type { Answers, AnswerValue } from '../../model/draft';

/** Name, age, sex and id of the interviewer. */
export const RECALL_NAMES = ['Id10010', 'Id10010a', 'Id10010b', 'Id10010c'] as const;

/** Where the phone keeps them, among the store's small records. */
export const RECALL_META_KEY = 'interviewer_recall';

export type InterviewerRecall = Partial<Record<(typeof RECALL_NAMES)[number], string | number>>;

const BROWSER_KEY = 'tamsel.interviewerRecall.';

const isFilled = (value: AnswerValue): value is string | number =>
  typeof value === 'string' ? value.trim() !== '' : typeof value === 'number' && Number.isFinite(value);

export function recallFromData(answers: Answers): InterviewerRecall | undefined {
  const recall: InterviewerRecall = {};
  for (const name of RECALL_NAMES) {
    const value = answers[name];
    if (isFilled(value)) recall[name] = value;
  }
  return Object.keys(recall).length > 0 ? recall : undefined;
}

export const recallChanged = (
  a: InterviewerRecall | null | undefined,
  b: InterviewerRecall | null | undefined,
): boolean => JSON.stringify(a ?? null) !== JSON.stringify(b ?? null);

/** The questionnaire takes Latin letters and spaces only. */
export const interviewerNameFromAccount = (name: string | null | undefined): string =>
  (name ?? '')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[^A-Za-z ]/g, '')
    .replace(/ +/g, ' ')
    .trim();

/** Start answers of a new interview. What they already say about the interviewer stays. */
export function withInterviewerRecall(
  answers?: Answers | null,
  recall?: InterviewerRecall | null,
  accountName?: string | null,
  overrides?: Answers | null,
): Answers {
  const filled: Answers = { ...answers };
  if (typeof filled.Id10010 === 'string') {
    const name = interviewerNameFromAccount(filled.Id10010);
    if (name) filled.Id10010 = name;
    else delete filled.Id10010;
  }
  const nameOfAccount = interviewerNameFromAccount(accountName);
  const source: Answers = { ...(recall ?? (nameOfAccount && { Id10010: nameOfAccount })), ...overrides };
  for (const name of RECALL_NAMES) {
    if (!isFilled(filled[name]) && isFilled(source[name])) filled[name] = source[name];
  }
  return filled;
}

/** Local storage may be missing, full or refused: the particulars are then typed again. */
const tryStorage = <Result>(use: (storage: Storage) => Result) => quietly(() => use(localStorage));

export const readWebRecall = (userId: string): InterviewerRecall | undefined =>
  tryStorage((storage) => {
    const text = storage.getItem(BROWSER_KEY + userId);
    return text === null ? undefined : ((JSON.parse(text) as InterviewerRecall | null) ?? undefined);
  });

export function writeWebRecall(userId: string, recall: InterviewerRecall | null | undefined): void {
  if (recall) tryStorage((storage) => storage.setItem(BROWSER_KEY + userId, JSON.stringify(recall)));
}

/** For signing out: whoever uses the browser next must not find them. */
export function clearWebRecall(): void {
  tryStorage((storage) => {
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index));
    for (const key of keys) if (key?.startsWith(BROWSER_KEY)) storage.removeItem(key);
  });
}
