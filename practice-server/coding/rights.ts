import type { Context } from 'hono';
import { OVERSEES } from '../intake/cases';
import { atWork, isTraining, mayAct, type Practice, projectOf, Refused, type Who } from '../practice';
import type { Draft, Interview, PracticeState, Project, Role, User } from '../state';
import type { CodingRole } from './caseWork';
import { counts, isLocked, type UserAct } from './workflow';

// Who may take, hold and read a case.

export const ROLES: Record<CodingRole, Role[]> = { coder: ['coder', 'coding_tester'], reviewer: ['reviewer'] };
export const ROLE_OF_MODE = { coding: 'coder', reviewing: 'reviewer' } as const;

export const placeOf = (state: PracticeState, interview: Interview) => state.drafts.get(interview.draft_id) as Draft;
export const projectOfCase = (state: PracticeState, interview: Interview) =>
  state.projects.get(interview.project_id) as Project;

export function hasRole(state: PracticeState, user: User, interview: Interview, roles: Role[]): boolean {
  const { site_id, org_unit_id } = placeOf(state, interview);
  return mayAct(user, projectOfCase(state, interview), roles, site_id, org_unit_id);
}

/** Nobody reviews their own coding, and only some projects let an interviewer code their own interview. */
export function mayTake(state: PracticeState, user: User, interview: Interview, role: CodingRole): boolean {
  const project = projectOfCase(state, interview);
  const isOwn =
    role === 'reviewer'
      ? interview.work.coder.final?.user_id === user.user_id
      : interview.user_id === user.user_id && !project.self_coding && !project.training;
  return !isOwn && counts(state, interview) && hasRole(state, user, interview, ROLES[role]);
}

/** Coders and reviewers work on masked ids; the family's names are for its interviewer and for those who oversee. */
export const seesNames = (state: PracticeState, user: User, interview: Interview): boolean =>
  interview.user_id === user.user_id || hasRole(state, user, interview, OVERSEES);

export const holds = (user: User, { work: { allocation } }: Interview, role: CodingRole): boolean =>
  allocation?.user_id === user.user_id && allocation.role === role;

/** A user holds one case in each role, and one more in training. */
export const heldBy = (c: Context, { state }: Practice, user: User, role: CodingRole): Interview | undefined =>
  [...state.interviews.values()].find(
    (interview) =>
      holds(user, interview, role) &&
      counts(state, interview) &&
      projectOfCase(state, interview).training === isTraining(c),
  );

export interface OpenCase {
  who: Who;
  interview: Interview;
  project: Project;
}

/** The case of the path, for somebody with a part in its project. */
export function caseOfPath(c: Context, practice: Practice): OpenCase {
  const who = atWork(c, practice);
  const interview = practice.state.interviews.get(c.req.param('sid') ?? '');
  if (!interview) throw new Refused(404, 'not_found');
  const looksOn = who.user.is_admin || who.user.mentor_institute !== null;
  const project = looksOn
    ? projectOfCase(practice.state, interview)
    : projectOf(c, practice, who, interview.project_id);
  if (project.host !== who.user.host) throw new Refused(404, 'not_found');
  return { who, interview, project };
}

export interface HeldCase extends OpenCase {
  role: CodingRole;
  act(): UserAct;
}

/** The case of the path, for its holder: in the given role, or in either. */
export function heldCase(c: Context, practice: Practice, wanted?: CodingRole): HeldCase {
  const open = caseOfPath(c, practice);
  const { who, interview } = open;
  const role = wanted ?? interview.work.allocation?.role ?? 'coder';
  if (!holds(who.user, interview, role) || !mayTake(practice.state, who.user, interview, role)) {
    throw new Refused(403, 'forbidden');
  }
  return { ...open, role, act: () => ({ at: practice.stamp(), user_id: who.user.user_id, role }) };
}

/**
 * The case of the path, for reading. Its interviewer always may. A coder reads an uncoded case only by taking it, unless they
 * have coded it before.
 */
export function viewedCase(c: Context, practice: Practice): OpenCase {
  const open = caseOfPath(c, practice);
  const { state } = practice;
  const { interview, who } = open;
  const { user } = who;
  const isOwn = interview.user_id === user.user_id;
  const oversees = user.is_admin || hasRole(state, user, interview, OVERSEES);
  const codes = !!user.mentor_institute || hasRole(state, user, interview, [...ROLES.coder, ...ROLES.reviewer]);
  const hasCoded = [interview.work.coder.final, ...interview.work.replaced.map((old) => old.assessment)].some(
    (assessment) => assessment?.user_id === user.user_id,
  );
  const reads = codes && counts(state, interview) && (isLocked(interview) || hasCoded);
  if (interview.work.withdrawn || !(isOwn || oversees || reads)) throw new Refused(403, 'forbidden');
  return open;
}
