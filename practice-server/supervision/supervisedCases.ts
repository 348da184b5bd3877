import type { Context } from 'hono';
import { DAY_MS } from '../../src/lib/dates';
import { count, oneOf, optional, text, WrongRequest } from '../checks';
import { may, OVERSEES, pageOf } from '../intake/cases';
import {
  ACTIVE_STATES,
  atWork,
  isTraining,
  type Practice,
  projectOf,
  queryOf,
  Refused,
  type Routes,
} from '../practice';
import type { Death, Interview, Project, User } from '../state';
import { withdrawalOf } from './oversight';

// The cases of a supervisor's scope: the list with its tiles, one case in full, and the cases that resemble it.

export const SUPERVISION = '/api/v1/intake/supervision';

const PAGE = 20;
const MAX_PAGE = 200;
const STUCK_DAYS = 30;
const NEAR_DAYS = 3;
const STATES = ['draft_identity', ...ACTIVE_STATES, 'submitted', 'duplicate', 'cancelled'] as const;

/** What became of an interview in coding is no state of its case here. */
export const stateOf = ({ state }: Death) => (state === 'completed' || state === 'closed' ? 'submitted' : state);

const isActive = (death: Death) => ACTIVE_STATES.includes(death.state);

/** The death of the path, withdrawn or not, for somebody who supervises its place. */
export function supervisedDeath(c: Context, practice: Practice, id: string | null | undefined) {
  const who = atWork(c, practice);
  const death = practice.state.deaths.get(id ?? '');
  if (!death) throw new Refused(404, 'not_found');
  const project = projectOf(c, practice, who, death.project_id);
  if (!may(who.user, project, death, ...OVERSEES)) throw new Refused(403, 'forbidden');
  return { who, death, project };
}

export const interviewsOf = ({ state }: Practice, death: Death): Interview[] =>
  [...state.interviews.values()].filter(({ death_id }) => death_id === death.death_id);

/** The one that counts: a complete interview before any that was broken off. */
export function currentOf(interviews: Interview[]): Interview | undefined {
  const standing = interviews.filter(({ workflow_state }) => workflow_state !== 'history');
  return standing.findLast(({ outcome }) => outcome === 'completed') ?? standing.at(-1);
}

export const candidatesOf = (interviews: Interview[]): Interview[] =>
  interviews.filter(({ workflow_state, outcome }) => workflow_state === 'history' && outcome === 'completed');

export function supervisionCase(practice: Practice, project: Project, death: Death) {
  const { users, drafts } = practice.state;
  const { fields, oversight = {} } = death;
  const nameOf = (userId: string | undefined) => users.get(userId ?? '')?.name ?? null;
  const interview = currentOf(interviewsOf(practice, death));
  const started = interview ?? [...drafts.values()].find(({ death_id }) => death_id === death.death_id);
  const withdrawal = withdrawalOf(death);
  return {
    death_id: death.death_id,
    unique_id: death.unique_id,
    project_id: death.project_id,
    state: stateOf(death),
    details_pending: false,
    deceased_name: fields.deceased_name ?? null,
    deceased_sex: fields.deceased_sex ?? null,
    age_years: fields.age_years ? Number(fields.age_years) : null,
    date_of_death: fields.date_of_death ?? null,
    created_at: death.registered_at,
    unit_name: project.units.find(({ org_unit_id }) => org_unit_id === death.org_unit_id)?.unit_name ?? null,
    village_ward: fields.address_village_ward ?? null,
    identifiers: project.identifier_types.map(({ code, label }) => ({
      code,
      label,
      value: death.identifiers[code] ?? '',
    })),
    registered_by_name: nameOf(death.registered_by),
    started_by_name: nameOf(started?.user_id),
    updated_at: death.updated_at,
    last_edited_by_name: nameOf(oversight.edited?.user_id),
    last_edited_at: oversight.edited?.at ?? null,
    pending_flag: oversight.flag ?? null,
    consent_withdrawn: !!withdrawal,
    consent_withdrawal: withdrawal
      ? {
          requested_by: withdrawal.requested_by,
          requested_on: withdrawal.requested_on,
          channel: withdrawal.channel,
          note: withdrawal.note,
        }
      : null,
    can_record_consent_withdrawal: stateOf(death) === 'submitted' && !withdrawal,
    va_sid: interview?.va_sid ?? null,
    source: 'web',
    can_edit_death: isActive(death),
    can_edit_identifiers: isActive(death),
  };
}

export function scopeOf(c: Context, { state }: Practice, user: User): Death[] {
  return [...state.deaths.values()].filter((death) => {
    const project = state.projects.get(death.project_id);
    return project?.training === isTraining(c) && may(user, project, death, ...OVERSEES);
  });
}

export function tileTests(practice: Practice) {
  const now = practice.now();
  const withCandidates = new Set(candidatesOf([...practice.state.interviews.values()]).map(({ death_id }) => death_id));
  const isUndecided = (death: Death) =>
    stateOf(death) === 'submitted' &&
    withCandidates.has(death.death_id) &&
    !death.oversight?.decisions?.some(({ decision }) => decision === 'interview_chosen');
  return {
    needs_decision: (death: Death) => !withdrawalOf(death) && (!!death.oversight?.flag || isUndecided(death)),
    overdue: (death: Death) => isActive(death) && Date.parse(death.next_visit_at ?? '') < now,
    stuck: (death: Death) =>
      isActive(death) && death.state !== 'refused' && Date.parse(death.updated_at) < now - STUCK_DAYS * DAY_MS,
  };
}

/** The same name and about the same day, or the same registration number. */
function resembles(death: Death, other: Death): boolean {
  const name = ({ fields }: Death) => fields.deceased_name?.trim().toLowerCase();
  const day = ({ fields }: Death) => Date.parse(fields.date_of_death ?? '');
  return (
    (name(death) === name(other) && Math.abs(day(death) - day(other)) <= NEAR_DAYS * DAY_MS) ||
    Object.entries(death.identifiers).some(([code, value]) => other.identifiers[code] === value)
  );
}

export const addSupervisedCases: Routes = (app, practice) => {
  app.get(`${SUPERVISION}/cases`, (c) => {
    const { user } = atWork(c, practice);
    const yes = optional(oneOf('true'));
    const asked = queryOf(c, {
      needs_decision: yes,
      overdue: yes,
      stuck: yes,
      state: optional(oneOf(...STATES)),
      visit_note: optional(oneOf('1')),
      sort: optional(oneOf('oldest')),
      limit: optional(text()),
      cursor: optional(text()),
    });
    if (!user.grants.some(({ role }) => OVERSEES.includes(role))) throw new Refused(403, 'forbidden');
    const limit = count(Number(asked.limit ?? PAGE), 'limit');
    if (limit < 1 || limit > MAX_PAGE) throw new WrongRequest(`limit must be from 1 to ${MAX_PAGE}`);

    const scope = scopeOf(c, practice, user).sort((a, b) => a.registered_at.localeCompare(b.registered_at));
    const tests = tileTests(practice);
    const tiles = Object.keys(tests) as (keyof typeof tests)[];
    const isWanted = (death: Death) =>
      tiles.every((tile) => !asked[tile] || tests[tile](death)) &&
      (!asked.state || stateOf(death) === asked.state) &&
      (!asked.visit_note || !!death.oversight?.visit_note);
    const { page, next_cursor } = pageOf(asked.sort ? scope.toReversed() : scope, asked.cursor, limit, isWanted);
    return c.json({
      cases: page.map((death) =>
        supervisionCase(practice, practice.state.projects.get(death.project_id) as Project, death),
      ),
      counts: Object.fromEntries([...Map.groupBy(scope, stateOf)].map(([state, group]) => [state, group.length])),
      tiles: {
        ...Object.fromEntries(tiles.map((tile) => [tile, scope.filter(tests[tile]).length])),
        total: scope.length,
      },
      next_cursor,
    });
  });

  app.get(`${SUPERVISION}/cases/:id`, (c) => {
    const { who, death, project } = supervisedDeath(c, practice, c.req.param('id'));
    const isOpen = stateOf(death) === 'submitted' && !withdrawalOf(death);
    const interviews = isOpen ? interviewsOf(practice, death) : [];
    const current = currentOf(interviews);
    const note = death.oversight?.visit_note;
    // Where a family lives is for those who send interviewers there.
    const redacted = !may(who.user, project, death, 'interview_supervisor') || !!withdrawalOf(death);
    return c.json({
      case: supervisionCase(practice, project, death),
      candidates: candidatesOf(interviews).map(({ draft_id, user_id, completed_at }) => ({
        draft_id,
        interviewer_name: practice.state.users.get(user_id)?.name ?? null,
        completed_at,
      })),
      visit_note: note ? { ...note, redacted, ...(redacted && { address: null, remarks: null }) } : null,
      edit_interview: current
        ? { draft_id: current.draft_id, va_sid: current.va_sid, project_id: death.project_id, site_id: death.site_id }
        : null,
    });
  });

  app.get(`${SUPERVISION}/cases/:id/possible-duplicates`, (c) => {
    const { who, death } = supervisedDeath(c, practice, c.req.param('id'));
    const others = scopeOf(c, practice, who.user).filter(
      (other) =>
        other !== death && other.project_id === death.project_id && !withdrawalOf(other) && resembles(death, other),
    );
    return c.json({
      possible_duplicates: others.map((other) => ({
        death_id: other.death_id,
        unique_id: other.unique_id,
        deceased_name: other.fields.deceased_name ?? null,
        date_of_death: other.fields.date_of_death ?? null,
        state: stateOf(other),
      })),
    });
  });
};
