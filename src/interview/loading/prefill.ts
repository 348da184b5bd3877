// What is known before an interview starts, as answers. Shared with the browser front end.
import { createWhoVaInitialDataFromPrefill, type WhoVaPrefill } from '@corvelle/quellform/surface';
import type { Answers, InterviewPrefill } from '../../model/draft';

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
