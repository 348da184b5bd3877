/*
 * Lists the cases that a coder or reviewer can take, shows what they have done, and hands cases
 * out. Most list routes start with `deskOf`, which narrows the stored cases by role, project,
 * training and queue, and then cut the rows with `page`. Every way of taking a case ends in
 * `take`, which checks rights and conflicts before it allocates. The routes differ in how they
 * decide that a case is free, and pass that to `take` as `isFree`. Nothing is cached between
 * requests, so a change to a case or a user's languages shows in the next list.
 */
import { randomInt } from 'node:crypto';
import type { Context } from 'hono';
import { ageInYears } from '../../src/coding/case-view/localCaseView';
import { DAY_MS } from '../../src/lib/dates';
import { type Check, fields, type Json, list, oneOf, optional, text, WrongRequest } from '../checks';
import { atWork, bodyOf, isTraining, type Practice, queryOf, Refused, type Routes } from '../practice';
import type { Interview, PracticeState, Project, User } from '../state';
import { answersOfCase, deceasedName, maskedId } from './casePages';
import type { CodingRole } from './caseWork';
import {
  caseOfPath,
  hasRole,
  heldBy,
  holds,
  mayTake,
  placeOf,
  projectOfCase,
  ROLE_OF_MODE,
  ROLES,
  seesNames,
} from './rights';
import { allocate, countingCases, isLocked, queueOf, release, submittedAt } from './workflow';

// The coder's and the reviewer's lists, and taking a case from them.

const RECODE_DAYS = 7;
/**
 * These codes are what a profile may hold, and the display name is the code with a capital first
 * letter. `understands` compares them with the interview's `narr_language`, so the spelling must
 * match it.
 */
const LANGUAGES = ['english', 'hindi', 'marathi', 'kannada', 'malayalam', 'bangla'];

/**
 * Query values arrive as text. The pattern admits digits alone, so "-1" and "2.5" fail before the
 * range is looked at. With `whole(1, 200)`, "200" gives 200 and "201" is refused.
 */
const whole =
  (least: number, most: number): Check<number> =>
  (value, name) => {
    const number = Number(text(/^\d+$/, 'a whole number')(value, name));
    if (number < least || number > most) throw new WrongRequest(`${name} must be from ${least} to ${most}`);
    return number;
  };
/**
 * `deskOf` and `page` both check the query against these two together, so a bad `limit` is refused
 * in `deskOf`, before any row is built.
 */
const SCOPE = { project_id: optional(text()), queue: optional(oneOf('standard', 'own')) };
const PAGING = { limit: optional(whole(1, 200)), offset: optional(whole(0, 1_000_000)) };

const languageOf = (interview: Interview) => answersOfCase(interview).narr_language as string | undefined;
/**
 * A case without a recorded language is open to every coder, since nobody could be matched to it.
 */
const understands = (user: User, interview: Interview) => {
  const language = languageOf(interview);
  return !language || user.coding_languages.includes(language);
};

function row(state: PracticeState, interview: Interview) {
  const answers = answersOfCase(interview);
  const { site_id } = placeOf(state, interview);
  return {
    va_sid: interview.va_sid,
    va_uniqueid_masked: maskedId(interview),
    va_form_id: `${interview.project_id}-${site_id}-VA`,
    project_id: interview.project_id,
    site_id,
    va_submission_date: submittedAt(interview),
    va_deceased_age: ageInYears(answers),
    va_deceased_gender: answers.Id10019 ?? null,
    va_data_collector: state.users.get(interview.user_id)?.name ?? null,
  };
}

/** The user's last word on a case, also where it no longer counts because the answers changed. */
function codingBy(user: User, { work, coding, user_id, versions }: Interview) {
  // The order of the checks decides which word counts: the user's standing code, then their "not
  // codeable", then a coding that a revision replaced, then a refused coding from the phone.
  const isMine = (signed: { user_id: string } | null) => signed?.user_id === user.user_id;
  const { coder, not_codeable } = work;
  if (coder.final && isMine(coder.final)) return { at: coder.final.created_at, status: 'Coded' };
  if (not_codeable && isMine(not_codeable)) return { at: not_codeable.created_at, status: 'Not codeable' };
  // `findLast` takes the newest replaced assessment. It counts as outdated only while nobody has
  // coded the revised answers, because after that the case no longer waits for a new coding.
  const stale = work.replaced.findLast(({ assessment, why }) => why === 'revised' && isMine(assessment));
  if (stale && !coder.final && !not_codeable) return { at: stale.assessment.created_at, status: 'Outdated', stale };
  // A refusal is shown to the interviewer who sent the case, dated by its latest version.
  if (coding?.status !== 'refused' || user_id !== user.user_id) return undefined;
  return { at: versions.at(-1)?.at ?? '', status: 'Not accepted', refusal: coding.code };
}

/**
 * The workflow states in which a standing coding may still be redone, if its time has not run out.
 */
const RECODABLE = ['reviewer_eligible', 'coder_finalized', 'not_codeable_by_coder'];

/**
 * Gives undefined when the user has no word on the case, which the callers use to drop the row or
 * to refuse a recode.
 */
export function historyRow(practice: Practice, user: User, interview: Interview) {
  const coding = codingBy(user, interview);
  if (!coding) return undefined;
  const counted = !coding.stale && coding.refusal === undefined;
  // A case coded on a Monday at 10:00 UTC can be recoded until just before 10:00 UTC on the next
  // Monday, because the comparison with `until` is strict.
  const until = Date.parse(coding.at) + RECODE_DAYS * DAY_MS;
  const isOpen = counted && RECODABLE.includes(interview.workflow_state);
  // An outdated coding has no deadline and can be redone whenever the case is ready for coding.
  // For a standing one, `recode_until` depends on the state alone, so it still shows the end after
  // that has passed, while `recodeable` is then false.
  return {
    ...row(practice.state, interview),
    va_coding_date: coding.at,
    va_code_status: counted && interview.work.reviewer.final ? 'Reviewed' : coding.status,
    recodeable: coding.stale ? interview.workflow_state === 'ready_for_coding' : isOpen && practice.now() < until,
    recode_until: isOpen ? new Date(until).toISOString() : null,
    ...(coding.stale && { needs_recode: true }),
    ...(coding.refusal !== undefined && { server_status: 'refused', server_code: coding.refusal }),
  };
}

/**
 * `count` is the size of this page, not of the whole list. With 120 rows, a limit of 50 and an
 * offset of 100, it shows 20 rows, and `has_more` is false because 120 is not above 150.
 */
function page(c: Context, name: string, rows: Json[]) {
  const { limit = 50, offset = 0 } = queryOf(c, { ...SCOPE, ...PAGING });
  const shown = rows.slice(offset, offset + limit);
  return c.json({ [name]: shown, count: shown.length, limit, offset, has_more: rows.length > offset + limit });
}

/** What a request for a list is about: a user in a role, some of their projects, and in training one of two queues. */
export function deskOf(c: Context, practice: Practice, role: CodingRole, projectId = c.req.query('project_id')) {
  const { state } = practice;
  const { user } = atWork(c, practice);
  const { queue } = queryOf(c, { ...SCOPE, ...PAGING });
  const isGranted = (project: Project, roles: string[]) =>
    user.grants.some((grant) => grant.project_id === project.project_id && roles.includes(grant.role));
  // `all` ignores the chosen project, so whether the user has an own queue doesn't change with the
  // project filter.
  const all = [...state.projects.values()].filter(
    (project) => project.training === isTraining(c) && isGranted(project, ROLES[role]),
  );
  const projects = all.filter((project) => !projectId || project.project_id === projectId);
  const hasOwnQueue = isTraining(c) && all.some((project) => isGranted(project, ['interviewer']));
  // A project that is unknown, not granted or on the other side of the training divide leaves the
  // list empty, and so gets the same refusal.
  if (projects.length === 0 || (queue === 'own' && !hasOwnQueue)) throw new Refused(403, 'forbidden');
  // The grant on the project is not enough: `hasRole` is asked again for each case. `includes`
  // compares objects, so `projectOfCase` must return the very object held in the state.
  const isInScope = (interview: Interview) =>
    projects.includes(projectOfCase(state, interview)) && hasRole(state, user, interview, ROLES[role]);
  // Queues divide a coder's cases in training and nothing else. There, `own` holds the cases that
  // the user interviewed, and `standard` or no queue holds those of others. `wanted` lets the
  // stats ask about a queue other than the requested one.
  const isInQueue = (interview: Interview, wanted = queue) =>
    !isTraining(c) || role === 'reviewer' || (interview.user_id === user.user_id) === (wanted === 'own');
  const waiting = queueOf(state, role).filter(
    (interview) => isInScope(interview) && isInQueue(interview) && mayTake(state, user, interview, role),
  );
  // `waiting` keeps the cases in languages that the coder doesn't read, so that the stats can
  // count them. `ready` leaves them out, and reviewers are not filtered by language.
  const ready = role === 'coder' ? waiting.filter((interview) => understands(user, interview)) : waiting;
  return {
    user,
    projects,
    hasOwnQueue,
    isInQueue,
    cases: countingCases(state).filter(isInScope),
    waiting,
    // Without a mode, cases of both pick and random projects are returned.
    ready: (mode?: Project['coding']['queue']) =>
      ready.filter((interview) => !mode || projectOfCase(state, interview).coding.queue === mode),
  };
}

export const addQueues: Routes = (app, practice) => {
  const api = '/api/v1';

  /** Taking the case that one holds already is no error: the first reply may have been lost. */
  function take(c: Context, user: User, interview: Interview, role: CodingRole, isFree: boolean) {
    // Rights are checked even for a case that the user already holds, so a resume fails once they
    // are gone.
    if (!mayTake(practice.state, user, interview, role)) throw new Refused(403, 'forbidden');
    const isResumed = holds(user, interview, role);
    if (!isResumed) {
      // Asked before `isFree`, because a case held by someone else may also be out of the free
      // list, and the user should learn the real reason.
      if (interview.work.allocation) throw new Refused(409, 'held_by_another');
      if (!isFree) throw new Refused(409, 'wrong_state');
      // A user holds at most one case per role, so an older one has to be finished or released
      // first.
      if (heldBy(c, practice, user, role)) throw new Refused(409, 'allocation_exists');
      allocate(interview, { at: practice.stamp(), user_id: user.user_id, role });
      // Remembered for the `projects` route, which offers it as the preset. Training leaves the
      // preset for real work alone.
      if (!isTraining(c)) user.last_project_id = interview.project_id;
    }
    // Gives for example `vastartcoding` or `varesumereviewing`. The quality panels accept the
    // resume forms alone.
    const actiontype = `va${isResumed ? 'resume' : 'start'}${role === 'coder' ? 'coding' : 'reviewing'}`;
    return c.json({ va_sid: interview.va_sid, actiontype, workflow_state: interview.workflow_state });
  }

  // Each mode gets the same three routes, with its role fixed when the route is added.
  for (const [mode, role] of Object.entries(ROLE_OF_MODE)) {
    app.get(`${api}/${mode}/projects`, (c) => {
      const { user, projects } = deskOf(c, practice, role);
      const ids = projects.map(({ project_id }) => project_id);
      // A phone keeps the history only of a chosen project, so a coder always gets one.
      const fallback = role === 'coder' || ids.length === 1 ? ids[0] : null;
      return c.json({
        projects: ids,
        project_options: projects.map(({ project_id, project_name }) => ({ project_id, project_name })),
        last_project_id: ids.find((id) => id === user.last_project_id) ?? fallback,
      });
    });

    app.get(`${api}/${mode}/allocation`, (c) => {
      const held = heldBy(c, practice, atWork(c, practice).user, role);
      return c.json({ allocation: held ? { va_sid: held.va_sid, va_uniqueid_masked: maskedId(held) } : null });
    });

    app.post(`${api}/${mode}/allocation/release`, (c) => {
      const { user } = atWork(c, practice);
      const held = heldBy(c, practice, user, role);
      // Releasing with nothing held is refused, so a client that repeats a release must expect
      // this answer.
      if (!held) throw new Refused(409, 'wrong_state');
      release(held, { at: practice.stamp(), user_id: user.user_id, role });
      return c.json({ va_sid: held.va_sid, workflow_state: held.workflow_state });
    });
  }

  app.get(`${api}/coding/stats`, (c) => {
    const { user, projects, cases, waiting, ready, isInQueue, hasOwnQueue } = deskOf(c, practice, 'coder');
    // A case outside the queue gives false, and one without the user's word gives undefined.
    // Neither equals a status, so the counts below pass over both.
    const statuses = cases.map((interview) => isInQueue(interview) && codingBy(user, interview)?.status);
    const languages = waiting.map((interview) => languageOf(interview) ?? 'unrecorded');
    // Names the queue explicitly, so both training queues are measured whichever one the request
    // asked for.
    const progress = (queue: 'standard' | 'own') => {
      const set = cases.filter((interview) => interview.outcome === 'completed' && isInQueue(interview, queue));
      return { coded: set.filter(isLocked).length, total: set.length };
    };
    return c.json({
      has_pick_mode: projects.some(({ coding }) => coding.queue === 'pick'),
      has_random_mode: projects.some(({ coding }) => coding.queue === 'random'),
      pick_ready: ready('pick').length,
      random_ready: ready('random').length,
      completed: statuses.filter((status) => status === 'Coded').length,
      not_codeable: statuses.filter((status) => status === 'Not codeable').length,
      languages: {
        mine: user.coding_languages,
        pending: [...new Set(languages)].sort().map((language) => ({
          language,
          count: languages.filter((other) => other === language).length,
        })),
      },
      ...(isTraining(c) && {
        training_queues: { standard: progress('standard'), ...(hasOwnQueue && { own: progress('own') }) },
      }),
    });
  });

  app.get(`${api}/coding/available`, (c) => {
    const { state } = practice;
    const { user, ready } = deskOf(c, practice, 'coder');
    // Cases of random projects are left out, since a coder may not choose among them. The name is
    // sent as null unless the user may see names on that very case.
    const rows = ready('pick').map((interview) => ({
      ...row(state, interview),
      deceased_name: seesNames(state, user, interview) ? deceasedName(interview) : null,
    }));
    return page(c, 'forms', rows);
  });

  app.get(`${api}/coding/history`, (c) => {
    const { user, cases, isInQueue } = deskOf(c, practice, 'coder');
    // The empty array makes `flatMap` drop cases of the other queue and cases on which the user
    // has no word.
    const rows = cases.flatMap((interview) => (isInQueue(interview) && historyRow(practice, user, interview)) || []);
    return page(
      c,
      'history',
      rows.sort((a, b) => b.va_coding_date.localeCompare(a.va_coding_date)),
    );
  });

  app.post(`${api}/coding/allocation`, async (c) => {
    const { sid, project_id } = await bodyOf(c, fields({ sid: optional(text()), project_id: optional(text()) }));
    // The project in the body comes first. If it is missing, the default parameter of `deskOf`
    // falls back to the one in the query.
    const { user, ready } = deskOf(c, practice, 'coder', project_id);
    if (sid) {
      const interview = practice.state.interviews.get(sid);
      if (!interview) throw new Refused(404, 'not_found');
      // A case that is not in the pick list is refused as `wrong_state`, unless the user holds it
      // already and so resumes it.
      return take(c, user, interview, 'coder', ready('pick').includes(interview));
    }
    const pool = ready('random');
    // A case in hand comes before the draw, so a repeated request returns it instead of failing as
    // a second allocation. `randomInt` throws on 0, hence the 1 for an empty pool: index 0 then
    // finds nothing, and the reply is 404.
    const interview = heldBy(c, practice, user, 'coder') ?? pool[randomInt(pool.length || 1)];
    if (!interview) throw new Refused(404, 'not_found');
    return take(c, user, interview, 'coder', true);
  });

  app.post(`${api}/coding/recode/:sid`, (c) => {
    const { who, interview } = caseOfPath(c, practice);
    // The history row decides, so the button that a coder sees and this check follow the same
    // rule. Without a row the result is not true, and the case counts as not free.
    return take(c, who.user, interview, 'coder', historyRow(practice, who.user, interview)?.recodeable === true);
  });

  app.post(`${api}/coding/submissions/:sid/code-now`, (c) => {
    const { who, interview, project } = caseOfPath(c, practice);
    // Open to the interviewer of the case alone, and only where the project allows coding right
    // away. The pick or random mode is not asked here.
    if (!project.self_coding?.code_now || interview.user_id !== who.user.user_id) throw new Refused(403, 'forbidden');
    return take(c, who.user, interview, 'coder', interview.workflow_state === 'ready_for_coding');
  });

  // Looks at the final review that stands now, so a review that was replaced by another user's is
  // not counted.
  const reviewedBy = (user: User, cases: Interview[]) =>
    cases.filter(({ work }) => work.reviewer.final?.user_id === user.user_id);
  const reviewRow = (interview: Interview) => ({
    ...row(practice.state, interview),
    va_narration_language: languageOf(interview) ?? null,
    va_reviewed_at: interview.work.reviewer.final?.created_at,
  });

  app.get(`${api}/reviewing/stats`, (c) => {
    const { user, cases, ready } = deskOf(c, practice, 'reviewer');
    const held = heldBy(c, practice, user, 'reviewer');
    return c.json({
      allocation: held ? { va_sid: held.va_sid } : null,
      in_scope: cases.filter(({ outcome }) => outcome === 'completed').length,
      completed: reviewedBy(user, cases).length,
      available: ready().length,
    });
  });

  app.get(`${api}/reviewing/available`, (c) =>
    page(c, 'cases', deskOf(c, practice, 'reviewer').ready().map(reviewRow)),
  );

  app.get(`${api}/reviewing/history`, (c) => {
    const { user, cases } = deskOf(c, practice, 'reviewer');
    const rows = reviewedBy(user, cases).map(reviewRow);
    // Sorted newest first before `page` cuts its slice, or each page would be ordered by itself.
    return page(
      c,
      'history',
      rows.sort((a, b) => (b.va_reviewed_at ?? '').localeCompare(a.va_reviewed_at ?? '')),
    );
  });

  app.post(`${api}/reviewing/allocation/:sid`, (c) => {
    const { who, interview } = caseOfPath(c, practice);
    // `isFree` rests on the state alone, so a reviewer can open a case by its id without going
    // through the list.
    return take(c, who.user, interview, 'reviewer', interview.workflow_state === 'reviewer_eligible');
  });

  app.get(`${api}/profile/`, (c) =>
    c.json({
      languages: atWork(c, practice).user.coding_languages,
      available_languages: LANGUAGES.map((code) => ({ code, name: code.charAt(0).toUpperCase() + code.slice(1) })),
    }),
  );

  app.patch(`${api}/profile/languages`, async (c) => {
    const { user } = atWork(c, practice);
    const { languages } = await bodyOf(c, fields({ languages: list(oneOf(...LANGUAGES)) }));
    // An empty list would leave the coder with just the cases that have no recorded language.
    if (languages.length === 0) throw new WrongRequest('languages must name at least one');
    // The set drops repeated languages and keeps the order in which they were sent.
    user.coding_languages = [...new Set(languages)];
    return c.json({ languages: user.coding_languages });
  });
};
