import { newId } from '../practice';
import type { Interview, PracticeState } from '../state';
import { type Assessment, type CodingRole, noRoleWork, type WorkflowState } from './caseWork';

// The life of a case: submitted, in coding, coded or not codeable, in review, reviewed. Queues, histories, events and
// statistics are all read from the state that these functions keep.

/** Who does something to a case, and when. Without a user it is the server itself. */
export interface Act {
  at: string;
  user_id?: string;
  role?: string;
  reason?: string;
}

const CODED: readonly WorkflowState[] = [
  'coder_finalized',
  'reviewer_eligible',
  'reviewer_coding_in_progress',
  'reviewer_finalized',
  'finalized_upstream_changed',
];
export const isCoded = (interview: Interview): boolean => CODED.includes(interview.workflow_state);

/** Coding has come to an end: the interviewer can no longer change the answers. */
export const isLocked = (interview: Interview): boolean =>
  isCoded(interview) || interview.workflow_state.startsWith('not_codeable');

/** Whether the interview counts: it is the one of its case, which is not cancelled, a duplicate or withdrawn. */
export function counts(state: PracticeState, interview: Interview): boolean {
  const death = state.deaths.get(interview.death_id ?? '');
  const isClosed = death?.state === 'cancelled' || death?.state === 'duplicate';
  return interview.workflow_state !== 'history' && !interview.work.withdrawn && !isClosed;
}

export const countingCases = (state: PracticeState): Interview[] =>
  [...state.interviews.values()].filter((interview) => counts(state, interview));

/** The cases that wait for a coder or a reviewer, the oldest first. */
export function queueOf(state: PracticeState, role: CodingRole): Interview[] {
  const waiting: WorkflowState = role === 'coder' ? 'ready_for_coding' : 'reviewer_eligible';
  return countingCases(state)
    .filter((interview) => interview.workflow_state === waiting)
    .sort((a, b) => submittedAt(a).localeCompare(submittedAt(b)));
}

export const submittedAt = (interview: Interview): string => interview.versions[0]?.at ?? interview.completed_at;

/** The assessment that names the cause of a coded case: the reviewer's, else the coder's. */
export const finalAssessment = ({ work }: Interview): Assessment | null => work.reviewer.final ?? work.coder.final;

export const codeOf = (cause: string): string => cause.trim().split(/\s/)[0] ?? '';

/** The ICD code of the underlying cause. */
export function finalCause(interview: Interview): string | null {
  const cause = finalAssessment(interview)?.conclusive_cod;
  return cause ? codeOf(cause) : null;
}

export function reviewOutcome({ work: { coder, reviewer } }: Interview): 'not_reviewed' | 'agreed' | 'changed' {
  if (!reviewer.final) return 'not_reviewed';
  return codeOf(reviewer.final.conclusive_cod ?? '') === codeOf(coder.final?.conclusive_cod ?? '')
    ? 'agreed'
    : 'changed';
}

/** Moves a case to a state, which may be the one that it has, and records the event. */
export function move(interview: Interview, transition: string, to: WorkflowState, act: Act): void {
  const { events } = interview.work;
  events.push({
    transition_id: transition,
    previous_state: events.length > 0 ? interview.workflow_state : null,
    current_state: to,
    user_id: act.user_id ?? null,
    role: act.role ?? null,
    reason: act.reason ?? null,
    at: act.at,
  });
  interview.workflow_state = to;
}

export function stateOnArrival(outcome: string): WorkflowState {
  if (outcome === 'completed') return 'ready_for_coding';
  return outcome === 'refused' ? 'consent_refused' : 'screening_pending';
}

export interface UserAct extends Act {
  user_id: string;
  role: CodingRole;
}

export function allocate(interview: Interview, act: UserAct): void {
  const { user_id, role, at } = act;
  const { work } = interview;
  const isRecode = role === 'coder' && isLocked(interview);
  work.allocation = { user_id, role, at, before: { state: interview.workflow_state, coder: { ...work.coder } } };
  if (work.reviewer.initial?.user_id !== user_id) work.reviewer = noRoleWork();
  if (role === 'reviewer') move(interview, 'reviewer_coding_started', 'reviewer_coding_in_progress', act);
  else move(interview, isRecode ? 'recode_started' : 'coding_started', 'coding_in_progress', act);
}

/** Gives a held case back. What its holder began is dropped, except for a reviewer's first step. */
export function release(interview: Interview, act: Act): void {
  const { work } = interview;
  if (!work.allocation) return;
  const { before } = work.allocation;
  work.coder = before.coder;
  work.reviewer = { ...noRoleWork(), initial: work.reviewer.initial };
  work.allocation = null;
  move(interview, 'allocation_released', before.state, act);
}

export const assessment = (act: UserAct, causes: Partial<Assessment>): Assessment => ({
  id: newId(),
  user_id: act.user_id,
  created_at: act.at,
  immediate_cod: null,
  antecedent_cod: null,
  conclusive_cod: null,
  other_conditions: [],
  remark: null,
  doris: null,
  ...causes,
});

export function saveInitial(interview: Interview, act: UserAct, causes: Partial<Assessment>): Assessment {
  const saved = assessment(act, causes);
  interview.work[act.role].initial = saved;
  if (act.role === 'coder') move(interview, 'coder_step1_saved', 'coder_step1_saved', act);
  else move(interview, 'reviewer_step1_saved', interview.workflow_state, act);
  return saved;
}

const hasReviewer = ({ users }: PracticeState, projectId: string): boolean =>
  [...users.values()].some(({ grants }) =>
    grants.some((grant) => grant.project_id === projectId && grant.role === 'reviewer'),
  );

export function saveFinal(
  state: PracticeState,
  interview: Interview,
  act: UserAct,
  causes: Partial<Assessment>,
): Assessment {
  const { work } = interview;
  const saved = assessment(act, causes);
  const earlier = work[act.role].final;
  if (earlier) work.replaced.push({ assessment: earlier, why: 'recoded' });
  work[act.role].final = saved;
  work.allocation = null;
  if (act.role === 'reviewer') {
    move(interview, 'reviewer_finalized', 'reviewer_finalized', act);
  } else {
    work.not_codeable = null;
    work.reviewer = noRoleWork();
    work.smartva ??= { requested_at: act.at, failed: false };
    const next = hasReviewer(state, interview.project_id) ? 'reviewer_eligible' : 'coder_finalized';
    move(interview, 'coder_finalized', next, act);
  }
  return saved;
}

/** Takes the causes off a case. */
function dropCoding({ work }: Interview, why: 'recoded' | 'revised'): void {
  for (const { final } of [work.coder, work.reviewer]) if (final) work.replaced.push({ assessment: final, why });
  Object.assign(work, { allocation: null, coder: noRoleWork(), reviewer: noRoleWork(), not_codeable: null });
}

export function reportNotCodeable(interview: Interview, act: UserAct, reason: string, other: string | null): void {
  dropCoding(interview, 'recoded');
  interview.work.not_codeable = { id: newId(), user_id: act.user_id, created_at: act.at, reason, other };
  move(interview, 'coder_not_codeable', 'not_codeable_by_coder', { ...act, reason });
}

/**
 * Call it after the answers and `outcome` changed. Whoever holds the case loses it, and it waits for a coder again:
 * causes that were found in other answers no longer count.
 */
export function answersRevised(interview: Interview, act: Act): void {
  dropCoding(interview, 'revised');
  interview.work.smartva = null;
  move(interview, 'answers_revised', stateOnArrival(interview.outcome), act);
}

/** Another interview of the case counts from now on. */
export function setAside(interview: Interview, act: Act): void {
  release(interview, act);
  move(interview, 'interview_replaced', 'history', act);
}

/**
 * Call it when a death is cancelled or marked as a duplicate, or its consent withdrawn. `counts` keeps its interviews
 * out of every queue for as long as that lasts; this takes them from whoever holds one.
 */
export function releaseDeath(state: PracticeState, deathId: string, act: Act): void {
  for (const interview of state.interviews.values()) if (interview.death_id === deathId) release(interview, act);
}
