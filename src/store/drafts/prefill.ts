// What is known before an interview starts, as answers. Shared with the browser front end.
import {
  createWhoVaInitialDataFromPrefill,
  defaultAnswer,
  type InstrumentDefinition,
  reduceNationalIdData,
  type WhoVaPrefill,
} from '@corvelle/quellform/surface';
import type { Answers, AnswerValue, InterviewPrefill } from '../../model/draft';
import { holdsMoreThanRefusal, refusalAnswers } from '../consent/consentAnswers';
import { RECALL_NAMES, withInterviewerRecall } from './interviewerRecall';

function mappedAnswers({ interviewer, deceased }: InterviewPrefill): Answers {
  try {
    return createWhoVaInitialDataFromPrefill({ interviewer, deceased } as WhoVaPrefill);
  } catch {
    // biome-ignore lint/suspicious/noConsole: the interview starts without them; the error may hold names
    console.warn('prefill mapping failed');
    return {};
  }
}

/** The prefill's own answers win over those made from the interviewer's and the deceased's details. */
export const initialDataFromPrefill = (prefill: InterviewPrefill | null | undefined): Answers | undefined =>
  prefill ? { ...mappedAnswers(prefill), ...prefill.answers } : undefined;

/** The same as the questionnaire takes it: an interviewer's name in another script is left out. */
const acceptedAnswers = (prefill: InterviewPrefill | null | undefined): Answers =>
  withInterviewerRecall(initialDataFromPrefill(prefill));

/** A name that the questionnaire does not take is typed by the interviewer, who may correct it later. */
export function lockedNames(prefill: InterviewPrefill | null | undefined): string[] {
  const given = initialDataFromPrefill(prefill) ?? {};
  const accepted = acceptedAnswers(prefill);
  const isLeftOut = (name: string) => Object.hasOwn(given, name) && !Object.hasOwn(accepted, name);
  return (prefill?.lockedQuestionNames ?? []).filter((name) => !isLeftOut(name));
}

/** What the questionnaire answers by itself until somebody changes it. */
export const defaultAnswers = ({ questions }: Pick<InstrumentDefinition, 'questions'>): Answers =>
  Object.fromEntries(
    questions.flatMap((question) => {
      const answer = defaultAnswer(question);
      return answer === undefined ? [] : [[question.name, answer]];
    }),
  );

const text = (value: AnswerValue) => JSON.stringify(value ?? '');

/** The questions that the form answers by itself. */
export const automaticNames = ({ questions }: Pick<InstrumentDefinition, 'questions'>): Set<string> =>
  new Set(questions.filter(({ control }) => control === 'calculated' || control === 'system').map(({ name }) => name));

const isEmpty = (answer: AnswerValue) => ['', []].map(text).includes(text(answer));

/** Of these answers what nobody has given: the prefill, the questionnaire's own values and the interviewer's particulars. */
export function filledIn(
  { questions }: Pick<InstrumentDefinition, 'questions'>,
  answers: Answers,
  prefill: InterviewPrefill | null | undefined,
): Answers {
  const known = reduceNationalIdData(initialDataFromPrefill(prefill) ?? {});
  const defaults = defaultAnswers({ questions });
  const isFilledIn = ([name, answer]: [string, AnswerValue]) =>
    RECALL_NAMES.some((recalled) => recalled === name) ||
    (!isEmpty(answer) && [known[name], defaults[name]].map(text).includes(text(answer)));
  return Object.fromEntries(Object.entries(answers).filter(isFilledIn));
}

/** Whether a refusal would take answers that somebody has given. */
export function hasGivenAnswers(
  instrument: Pick<InstrumentDefinition, 'questions'>,
  answers: Answers,
  prefill: InterviewPrefill | null | undefined,
): boolean {
  const others = { ...refusalAnswers(answers), ...filledIn(instrument, answers, prefill) };
  const automatic = automaticNames(instrument);
  return Object.entries(answers).some(
    ([name, answer]) => !isEmpty(answer) && !Object.hasOwn(others, name) && !automatic.has(name),
  );
}

/**
 * What an interview that is opened again takes of its prefill. One with answers has had its prefill already, and what is
 * missing there was cleared; only what nobody can clear is filled in. A refusal removed everything, so it begins anew.
 */
export function missingPrefill(prefill: InterviewPrefill | null | undefined, answers: Answers): Answers {
  const known = acceptedAnswers(prefill);
  // The server adds the outcome to what was sent.
  const { interview_outcome: outcome, ...given } = answers;
  if (!holdsMoreThanRefusal(outcome === 'refused' ? given : answers)) return known;
  const locked = prefill?.lockedQuestionNames ?? [];
  return Object.fromEntries(Object.entries(known).filter(([name]) => locked.includes(name)));
}

/** Null when the prefill has no name. */
export function nameFromPrefill(prefill: InterviewPrefill | null | undefined): string | null {
  const { givenNames, surname } = prefill?.deceased ?? {};
  return [givenNames, surname].filter((part) => typeof part === 'string' && part !== '').join(' ') || null;
}

/** Whom a submitted interview is about. */
export function revisionName(row: {
  deceased_name?: string | null | undefined;
  prefill?: InterviewPrefill | null | undefined;
}): string | null {
  return row.deceased_name || nameFromPrefill(row.prefill);
}
