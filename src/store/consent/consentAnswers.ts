// The questionnaire has a consent question of its own: what a refusal leaves of the answers, and how a decision that was
// made on the consent screen answers it.
import type { Answers, AnswerValue } from '../../model/draft';

/** The questionnaire's own consent question. */
export const CONSENT_QUESTION = 'Id10013';

const REFUSAL_ANSWERS: Record<string, readonly string[]> = {
  [CONSENT_QUESTION]: ['yes', 'no'],
  refusal_age_group: ['neonate', 'child', '15_49y', '50_64y', '65_plus', 'unknown'],
  refusal_sex: ['male', 'female', 'unknown'],
};

/** The questions that a refused interview may have answered. */
export const REFUSAL_QUESTIONS: readonly string[] = Object.keys(REFUSAL_ANSWERS);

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

/** Whether an interview holds more than a refusal leaves of it. One that doesn't starts with all that is known beforehand. */
export const holdsMoreThanRefusal = (answers: Answers): boolean =>
  Object.keys(answers).some((name) => !Object.hasOwn(REFUSAL_ANSWERS, name));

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
