/*
 * Computes the numbers of the home page on each request and stores none of them. One route builds
 * a block for every role that the user holds, the other a line of progress for each of their
 * projects. Both start from projectsOf, which keeps to the projects with a grant in the current
 * mode, training or not. The queue and office modules supply the lists that are counted, so that
 * the home page agrees with the pages it leads to.
 */
import type { Context } from 'hono';
import { deskOf, historyRow } from './coding/queues';
import { countingCases, isCoded } from './coding/workflow';
import { may, OVERSEES } from './intake/cases';
import { MANAGES_DATA, readerOf } from './office/caseFacts';
import { narrowed, visibleSubmissions } from './office/submissionRows';
import { ACTIVE_STATES, atWork, isTraining, type Practice, type Routes } from './practice';
import type { Death, Role, User } from './state';
import { withdrawalOf } from './supervision/oversight';
import { scopeOf, stateOf, tileTests } from './supervision/supervisedCases';

// The counts on the browser's home page: what waits for the user in each role, and how far each project has come.

const TO_VISIT: Death['state'][] = ['registered', 'scheduled', 'not_reachable', 'paused'];

/**
 * The test may return anything, and only truthiness matters: a flag that is missing or null is not
 * counted.
 */
const countOf = <Item>(items: Item[], isCounted: (item: Item) => unknown) => items.filter(isCounted).length;
/**
 * Null stands for “no share yet”, where a division by zero would give NaN. 3 of 8 gives 38, as
 * 37.5 is rounded up.
 */
const percent = (part: number, whole: number) => (whole > 0 ? Math.round((part / whole) * 100) : null);
const isOpen = (death: Death) => ACTIVE_STATES.includes(death.state);

/**
 * Training and real projects never mix: the request decides which of the two kinds is listed.
 */
const projectsOf = (c: Context, { state }: Practice, user: User) =>
  [...state.projects.values()].filter(
    ({ project_id, training }) =>
      training === isTraining(c) && user.grants.some((grant) => grant.project_id === project_id),
  );

/**
 * Withdrawn deaths are left out here, and so from every count that builds on this list.
 */
const deathsOf = ({ state }: Practice, projectId: string) =>
  [...state.deaths.values()].filter((death) => death.project_id === projectId && !withdrawalOf(death));

function homeBlocks(c: Context, practice: Practice, user: User) {
  const projects = projectsOf(c, practice, user);
  const isOwn = ({ project_id }: { project_id: string }) =>
    projects.some((project) => project.project_id === project_id);
  // A grant counts only in a project of the current mode. Someone who is a coder in a training
  // project alone gets no coder block outside training.
  const has = (...roles: Role[]) => user.grants.some((grant) => isOwn(grant) && roles.includes(grant.role));
  // Asks may for each death, as holding the role in a project need not open all of its deaths.
  const deathsAs = (role: Role) =>
    projects.flatMap((project) =>
      deathsOf(practice, project.project_id).filter((death) => may(user, project, death, role)),
    );

  const interviewer = () => ({
    drafts_in_progress: countOf(
      [...practice.state.drafts.values()],
      (draft) => draft.user_id === user.user_id && draft.status === 'draft' && isOwn(draft),
    ),
    needing_visit: countOf(deathsAs('interviewer'), (death) => TO_VISIT.includes(death.state)),
  });
  // The default parameter serves as a local variable: it is computed when the block is called for,
  // so nobody without the role pays for it. The counts overlap, since a flagged death can also be
  // open.
  const supervisor = (deaths = scopeOf(c, practice, user)) => ({
    needs_decision: countOf(deaths, tileTests(practice).needs_decision),
    flagged: countOf(deaths, (death) => death.oversight?.flag),
    open: countOf(deaths, isOpen),
    submitted: countOf(deaths, (death) => stateOf(death) === 'submitted'),
  });
  // The desk gives ready as a function and cases as a list. Completed means that the final cause
  // is this user's own, not merely that the case has one.
  const coder = ({ ready, cases } = deskOf(c, practice, 'coder')) => ({
    ready: ready().length,
    completed: countOf(cases, ({ work }) => work.coder.final?.user_id === user.user_id),
    recodeable: countOf(cases, (interview) => historyRow(practice, user, interview)?.recodeable),
  });
  const reviewer = ({ ready, cases } = deskOf(c, practice, 'reviewer')) => ({
    available: ready().length,
    completed: countOf(cases, ({ work }) => work.reviewer.final?.user_id === user.user_id),
  });
  /** The cases that the data-management page lists under these states. */
  const manager = (submissions = visibleSubmissions(practice, readerOf(c, practice, MANAGES_DATA))) => {
    // The same filter as for the page, including the sync state; without it the two would show
    // different numbers.
    const listed = (workflow: string) => narrowed(submissions, { workflow, odk_sync: 'in_sync' }).length;
    return {
      screening_pending: listed('screening_pending'),
      ready_for_coding: listed('ready_for_coding'),
      not_codeable: listed('not_codeable_by_coder') + listed('not_codeable_by_data_manager'),
    };
  };
  // Starts from the deaths that the role may see and keeps those this user registered. Awaiting an
  // interview is a part of registered, not an addition to it.
  const reporter = (own = deathsAs('death_reporter').filter((death) => death.registered_by === user.user_id)) => ({
    registered: own.length,
    awaiting_interview: countOf(own, (death) => TO_VISIT.includes(death.state)),
  });

  // Where has returns false, the spread adds nothing and the key is missing from the reply, so a
  // missing block means “not your role” and a zero means “nothing waiting”. The && also keeps the
  // block's function from running.
  return {
    ...(has('interviewer') && { interviewer: interviewer() }),
    ...(has(...OVERSEES) && { interview_supervisor: supervisor() }),
    ...(has('coder', 'coding_tester') && { coder: coder() }),
    ...(has('reviewer') && { reviewer: reviewer() }),
    ...(has('data_manager') && { data_manager: manager() }),
    ...(has('death_reporter') && { death_reporter: reporter() }),
    ...(projects.length > 0 && { progress: { projects: projects.length } }),
  };
}

export const addHome: Routes = (app, practice) => {
  app.get('/api/v1/me/home', (c) => c.json({ blocks: homeBlocks(c, practice, atWork(c, practice).user) }));

  app.get('/api/v1/me/kpis', (c) => {
    // Filtered once for all projects, since the list does not depend on the project.
    const cases = countingCases(practice.state).filter(({ outcome }) => outcome === 'completed');
    const projects = projectsOf(c, practice, atWork(c, practice).user).map(({ project_id, project_name }) => {
      const interviews = cases.filter((interview) => interview.project_id === project_id);
      const registered = countOf(
        deathsOf(practice, project_id),
        ({ state }) => state !== 'cancelled' && state !== 'duplicate',
      );
      // A direct interview is the only report of its death.
      const deaths_reported = registered + countOf(interviews, ({ death_id }) => !death_id);
      // The two shares have different bases. With 4 registered deaths and 3 interviews, one of
      // them direct, 5 deaths are reported and 60 percent interviewed; if 2 of the interviews are
      // coded, that is 67 percent.
      const coded = countOf(interviews, isCoded);
      return {
        project_id,
        project_name,
        deaths_reported,
        interviews_done: interviews.length,
        interviews_pct: percent(interviews.length, deaths_reported),
        coded,
        coded_pct: percent(coded, interviews.length),
      };
    });
    return c.json({ projects });
  });
};
