// Why an interviewer may revise a submitted interview, and which outcome a revision may claim. Shared with the browser
// front end.
import type { Answers } from '../../model/draft';
import type { InterviewOutcome, RevisionReason } from '../../model/revision';

export interface ReasonEntry {
  code: RevisionReason;
  /** UI text keys. */
  label: string;
  message: string;
}

export const REASONS: readonly ReasonEntry[] = [
  {
    code: 'interviewer_correction',
    label: 'revisionReasonInterviewerCorrection',
    message: 'revisionReasonMessageInterviewerCorrection',
  },
  {
    code: 'respondent_correction',
    label: 'revisionReasonRespondentCorrection',
    message: 'revisionReasonMessageRespondentCorrection',
  },
  { code: 'more_information', label: 'revisionReasonMoreInformation', message: 'revisionReasonMessageMoreInformation' },
  { code: 'finish_partial', label: 'revisionReasonFinishPartial', message: 'revisionReasonMessageFinishPartial' },
];

export const isPartialOutcome = (value: unknown): value is 'partially_completed' | 'respondent_unavailable' =>
  value === 'partially_completed' || value === 'respondent_unavailable';

export const isIncompleteOutcome = (value: unknown): boolean => isPartialOutcome(value) || value === 'refused';

/** An interview submitted without an outcome counts as partial. */
const isPartialSubmission = (originalOutcome: string | null): boolean =>
  originalOutcome === null || isPartialOutcome(originalOutcome);

export const reasonsFor = (originalOutcome: string | null): readonly ReasonEntry[] =>
  REASONS.filter(({ code }) => code !== 'finish_partial' || isPartialSubmission(originalOutcome));

/** Finishing a partial interview is always reported as "finish_partial", and nothing else is. */
export const reasonFits = (reason: RevisionReason, originalOutcome: string | null, outcome: string | null): boolean =>
  (isPartialSubmission(originalOutcome) && outcome === 'completed') === (reason === 'finish_partial');

export const finishesInterview = (originalOutcome: string | null, outcome: string | null | undefined): boolean =>
  outcome === 'completed' && originalOutcome !== 'completed';

/** Undefined: the revision cannot be sent as it is. */
export function revisionOutcome(data: Answers, valid: boolean): InterviewOutcome | undefined {
  const consent = String(data.Id10013 ?? '')
    .trim()
    .toLowerCase();
  if (consent === 'no') return 'refused';
  if (valid) return consent ? 'completed' : undefined;
  return isPartialOutcome(data.interview_outcome) ? data.interview_outcome : undefined;
}
