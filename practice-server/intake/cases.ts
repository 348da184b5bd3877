/*
 * Finds the death a request names, decides whether the user may see it, and shapes it for the
 * replies. deathOf and caseOf are the gates: they turn an id into the user, the death and its
 * project, or refuse. The builders take those three as given, so a caller that lists deaths must
 * filter them by access first. caseDetail, caseItem and registeredDeath share the same base and
 * add what the drafts and interviews in the state say about the death. pageOf cuts a list of
 * deaths into pages.
 */
import type { Context } from 'hono';
import { WrongRequest } from '../checks';
import { counts, isCoded, isLocked } from '../coding/workflow';
import { ACTIVE_STATES, atWork, mayAct, type Practice, projectOf, Refused, type Who } from '../practice';
import type { Death, Interview, Place, Project, Role, User } from '../state';
import { withdrawalOf } from '../supervision/oversight';

// A registered death as the phone and the browser read it: as a case to visit, as a row of a list, as a form to correct.

export const OVERSEES: Role[] = ['interview_supervisor', 'data_manager'];

/**
 * Asks only for a site and a unit, so it serves a registered death as well as a place where one is
 * about to be registered.
 */
export const may = (user: User, project: Project, place: Pick<Place, 'site_id' | 'org_unit_id'>, ...roles: Role[]) =>
  mayAct(user, project, roles, place.site_id, place.org_unit_id);

/** The death of the path, with its project, for somebody who may see it. */
export function deathOf(c: Context, practice: Practice, id: string | undefined) {
  const who = atWork(c, practice);
  const death = practice.state.deaths.get(id ?? '');
  // A withdrawn death is answered exactly like an unknown one, before its project is looked at.
  if (!death || withdrawalOf(death)) throw new Refused(404, 'not_found');
  const project = projectOf(c, practice, who, death.project_id);
  // Whoever registered a death keeps sight of it here even without one of these roles at its
  // place.
  const sees =
    may(who.user, project, death, 'interviewer', 'death_reporter', ...OVERSEES) ||
    death.registered_by === who.user.user_id;
  if (!sees) throw new Refused(403, 'project_forbidden');
  return { who, death, project };
}

/** The death of the path, for somebody who follows its family up until the interview. */
export function caseOf(c: Context, practice: Practice, id: string | undefined) {
  // Passing deathOf is not enough: someone who sees the death as its registrar, reporter or
  // overseer is still refused without the interviewer role at its place.
  const found = deathOf(c, practice, id);
  if (!may(found.who.user, found.project, found.death, 'interviewer')) throw new Refused(403, 'project_forbidden');
  return found;
}

function split(name: string): { givenNames: string; surname?: string } {
  // The first word becomes the given name and the remaining words the surname: ' Anna Maria Silva
  // ' gives 'Anna' and 'Maria Silva'. A single word has no surname member, and an empty name gives
  // an empty givenNames.
  const [givenNames = '', ...rest] = name.trim().split(/\s+/);
  return { givenNames, ...(rest.length > 0 && { surname: rest.join(' ') }) };
}

function ageAnswers(age: number): Record<string, unknown> {
  // From 12 years on the age is an adult's; 11 still gives a child aged in years. An age of 0
  // falls through both tests and prefills no age answer.
  if (age >= 12) return { age_group: 'adult', age_adult: age };
  if (age >= 1) return { Id10020: 'no', age_group: 'child', age_child_unit: 'years', age_child_years: age };
  return {};
}

/** The mortality levels of the area: the questionnaire tells the interviewer that the supervisor supplies them. */
export const AREA_ANSWERS = { Id10002: 'veryl', Id10003: 'low' };
/**
 * Built from the keys of AREA_ANSWERS, so an answer added there is locked as well as prefilled.
 */
export const LOCKED_QUESTIONS = ['Id10010', 'Id10010c', ...Object.keys(AREA_ANSWERS)];

/** What the interview of a registered death already knows, when this user holds it. */
export function prefillOf({ fields }: Death, { name, user_id }: User) {
  // A full date of birth wins over a stated age, which is then ignored. The age is stored as text,
  // so '0' counts as given and becomes the number 0, while a missing or empty one stays undefined.
  const age = fields.date_of_birth || !fields.age_years ? undefined : Number(fields.age_years);
  // Missing parts vanish through the empty array, so no stray commas appear between the parts that
  // exist.
  const residence = ['address_house_street', 'address_village_ward', 'address_landmark', 'address']
    .flatMap((field) => fields[field] ?? [])
    .join(', ');
  // A sex other than male or female, such as the 'unknown' that registration accepts, goes out as
  // 'undetermined'. ageInYears is set only from 12 years on; a younger age travels in the answers
  // alone.
  return {
    interviewer: { name, id: user_id },
    deceased: {
      ...split(fields.deceased_name ?? ''),
      sex: ['male', 'female'].includes(fields.deceased_sex ?? '') ? fields.deceased_sex : 'undetermined',
      dateOfDeath: fields.date_of_death,
      ...(fields.date_of_birth && { dateOfBirth: fields.date_of_birth }),
      ...(age !== undefined && age >= 12 && { ageInYears: age }),
    },
    answers: {
      ...AREA_ANSWERS,
      ...(age !== undefined && ageAnswers(age)),
      ...(residence && { Id10055: residence }),
      ...(fields.informant_name && { Id10007: fields.informant_name }),
      ...(fields.father_name && { Id10061: fields.father_name }),
      ...(fields.mother_name && { Id10062: fields.mother_name }),
    },
    lockedQuestionNames: LOCKED_QUESTIONS,
  };
}

/** Where the interview of a death stands, as this user may know it. */
function interviewState(practice: Practice, { user }: Who, death: Death) {
  const { drafts, interviews, users, projects } = practice.state;
  const open = [...drafts.values()].filter((draft) => draft.death_id === death.death_id && draft.status === 'draft');
  const mine = open.find((draft) => draft.user_id === user.user_id);
  // Somebody else's draft counts only once it has been saved, whereas the user's own counts as
  // soon as it exists.
  const other = open.find((draft) => draft.user_id !== user.user_id && draft.saved_at);
  const complete = [...interviews.values()].filter(
    (interview) => interview.death_id === death.death_id && interview.outcome === 'completed',
  );
  const codes = user.grants.some((grant) => grant.project_id === death.project_id && grant.role === 'coder');
  // Coding straight away needs four things together: a coder grant in the project, a submitted
  // death, the project's code_now setting, and a completed interview by this same user that is
  // ready for coding.
  const codeNow =
    codes &&
    death.state === 'submitted' &&
    projects.get(death.project_id)?.self_coding?.code_now === true &&
    complete.some((interview) => interview.user_id === user.user_id && interview.workflow_state === 'ready_for_coding');
  return {
    my_draft_id: mine?.draft_id ?? null,
    other_draft_active: !!other,
    other_draft_started_at: other?.created_at ?? null,
    other_draft_started_by: users.get(other?.user_id ?? '')?.name ?? null,
    other_complete_interview: complete.some((interview) => interview.user_id !== user.user_id),
    code_now: codeNow,
  };
}

/**
 * A site without an entry in the project is shown by its id, but a unit without one becomes null.
 * The unit's name goes out under two member names.
 */
const placeNames = (project: Project, death: Death) => {
  const unit_name = project.units.find((unit) => unit.org_unit_id === death.org_unit_id)?.unit_name ?? null;
  return {
    site_name: project.sites.find((site) => site.site_id === death.site_id)?.site_name ?? death.site_id,
    unit_name,
    org_unit_name: unit_name,
  };
};

const identifiersOf = (project: Project, death: Death) =>
  project.identifier_types.map(({ code, label }) => ({ code, label, value: death.identifiers[code] ?? '' }));

/**
 * An age of '0' gives 0; only a missing or empty age gives null.
 */
const age = (death: Death) => (death.fields.age_years ? Number(death.fields.age_years) : null);

const base = (project: Project, death: Death) => ({
  death_id: death.death_id,
  unique_id: death.unique_id,
  project_id: death.project_id,
  site_id: death.site_id,
  org_unit_id: death.org_unit_id,
  ...placeNames(project, death),
  state: death.state,
  status: death.state,
  last_contact_at: death.last_contact_at,
  next_visit_at: death.next_visit_at,
  updated_at: death.updated_at,
});

/** The submitted interview that counts for a death, and what this user may do with it. */
function submissionOf({ state }: Practice, { user }: Who, project: Project, death: Death) {
  // Takes the last match in the order the interviews were first put into the map, passing over
  // those moved to history.
  const sent = [...state.interviews.values()].findLast(
    (interview) => interview.death_id === death.death_id && interview.workflow_state !== 'history',
  );
  if (!sent) return {};
  // Overseers may read the answers, but the draft id and the right to revise stay with the
  // interview's own user, the latter only until the interview is locked.
  const isOwn = sent.user_id === user.user_id;
  return {
    va_sid: sent.va_sid,
    submission: { va_sid: sent.va_sid, draft_id: isOwn ? sent.draft_id : null, submitted_at: sent.versions[0]?.at },
    can_view_answers: isOwn || may(user, project, death, ...OVERSEES),
    can_revise: isOwn && !isLocked(sent),
  };
}

/** One case in full; somebody who only registers deaths gets no more than is needed to correct one. */
export function caseDetail(practice: Practice, who: Who, project: Project, death: Death) {
  const { fields, fix } = death;
  const value = (name: string) => fields[name] ?? null;
  const update = `/api/v1/intake/deaths/${death.death_id}`;
  const self = `/api/v1/intake/cases/${death.death_id}`;
  // This one answer decides both the prefill and the links. The registration route tests whether
  // the prefill member is present to choose between a full and a short reply, so it must stay
  // absent, not null, for other users.
  const interviews = may(who.user, project, death, 'interviewer');
  // Spreading the fix adds its coordinates to the address; a death without a fix adds no such
  // members.
  return {
    ...base(project, death),
    deceased: {
      name: value('deceased_name'),
      sex: value('deceased_sex'),
      date_of_death: value('date_of_death'),
      date_of_birth: value('date_of_birth'),
      date_of_birth_partial: value('date_of_birth_partial'),
      age_years: age(death),
      place_of_death: value('place_of_death'),
    },
    household_address: {
      address: value('address'),
      house_street: value('address_house_street'),
      village_ward: value('address_village_ward'),
      landmark: value('address_landmark'),
      ...fix,
    },
    informant: { name: value('informant_name'), phone: value('informant_phone'), phone_2: value('informant_phone_2') },
    father_name: value('father_name'),
    mother_name: value('mother_name'),
    abha_number: value('abha_number'),
    abha_address: value('abha_address'),
    remarks: value('remarks'),
    identifiers: identifiersOf(project, death),
    can_edit_identifiers: ACTIVE_STATES.includes(death.state),
    details_pending: false,
    ...interviewState(practice, who, death),
    ...(who.via === 'browser' && submissionOf(practice, who, project, death)),
    ...(interviews && { prefill: prefillOf(death, who.user) }),
    links: interviews
      ? { self, attempts: `${self}/attempts`, visit: `${self}/visit`, update, start_interview: '/api/v1/intake/drafts' }
      : { update },
  };
}

function codingStatus(interview: Interview): string {
  // The order matters: an interview that is coded is reported as such even when it is locked too.
  // Only an uncoded, locked one is not codeable.
  if (isCoded(interview)) return 'coded';
  if (isLocked(interview)) return 'not_codeable';
  return interview.workflow_state === 'ready_for_coding' ? 'awaiting_coding' : 'in_coding';
}

function codingState({ state }: Practice, { death_id }: Death) {
  // Without a completed interview that counts, the result is undefined; spread into the row, it
  // adds neither va_sid nor coding_status.
  const interview = [...state.interviews.values()].find(
    (other) => other.death_id === death_id && other.outcome === 'completed' && counts(state, other),
  );
  return interview && { va_sid: interview.va_sid, coding_status: codingStatus(interview) };
}

/** One line of the list of cases. It changes whenever the case in full does. */
export const caseItem = (practice: Practice, who: Who, project: Project, death: Death) => ({
  ...base(project, death),
  deceased_name: death.fields.deceased_name ?? null,
  deceased_sex: death.fields.deceased_sex ?? null,
  age_years: age(death),
  date_of_death: death.fields.date_of_death ?? null,
  village: death.fields.address_village_ward ?? null,
  created_at: death.registered_at,
  ...(death.fix && { latitude: death.fix.latitude, longitude: death.fix.longitude }),
  registered_by_me: death.registered_by === who.user.user_id,
  can_interview: may(who.user, project, death, 'interviewer'),
  identifiers: identifiersOf(project, death),
  can_edit_identifiers: ACTIVE_STATES.includes(death.state),
  details_pending: false,
  ...codingState(practice, death),
  ...interviewState(practice, who, death),
});

/** One line of the registered deaths, which is also the form of its correction. */
export const registeredDeath = (
  practice: Practice,
  who: Who,
  project: Project,
  death: Death,
  names: readonly string[],
) => ({
  ...base(project, death),
  ...Object.fromEntries(names.map((name) => [name, death.fields[name] ?? null])),
  age_years: age(death),
  ...death.fix,
  identifiers: identifiersOf(project, death),
  can_edit_identifiers: ACTIVE_STATES.includes(death.state),
  details_pending: false,
  other_complete_interview: interviewState(practice, who, death).other_complete_interview,
});

/** Newest first; the cursor is the last death of the page before. */
export function pageOf(
  deaths: Death[],
  cursor: string | undefined,
  limit: number,
  isWanted: (death: Death) => boolean,
) {
  // Works on a reversed copy, so the caller's array keeps its order. Newest first holds only if
  // the deaths come in the order they were registered.
  const newest = deaths.toReversed();
  // The page starts one after the cursor: found at index 4, it starts at 5. An unknown cursor
  // gives -1 + 1 = 0, which no found cursor can give, so 0 together with a cursor means it names
  // nothing.
  const from = cursor ? newest.findIndex((death) => death.death_id === cursor) + 1 : 0;
  if (cursor && from === 0) throw new WrongRequest('cursor names no page');
  // Filtered only after the cursor was found, so a death that has stopped matching isWanted since
  // the last page still marks its place.
  const rest = newest.slice(from).filter(isWanted);
  const page = rest.slice(0, limit);
  // With a limit of 50, 51 remaining deaths give the id of the 50th as cursor, while exactly 50
  // give null, so no empty last page is offered.
  return { page, next_cursor: rest.length > limit ? (page.at(-1)?.death_id ?? null) : null };
}
