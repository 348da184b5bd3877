/*
 * Makes the requested number of deaths and, where the state calls for it, a draft or interview for
 * each. Nearly everything about a death is worked out from its running number: state, place, sex,
 * age, dates and the people involved. The helpers can therefore be called separately and still
 * agree with each other. seedDeaths walks through the numbers, stores each death and then seeds
 * its interview, and direct interviews follow at the end.
 */
import { type AnswerMap, createWhoVaInitialDataFromPrefill, type WhoVaPrefill } from '@corvelle/quellform/surface';
import { DAY_MS } from '../src/lib/dates';
import { PRACTICE } from './accounts';
import { prefillOf } from './intake/cases';
import type { Practice } from './practice';
import { type Fate, seedDirectInterviews, seedLife } from './seeds/coding';
import {
  ageIn,
  blockOf,
  familyName,
  givenName,
  pick,
  pickByShare,
  scatter,
  seedDraft,
  seededId,
  seedInterview,
  seedWholeInterview,
} from './seeds/interviews';
import { STORIES } from './seeds/stories';
import type { Death, DeathState, Place, User } from './state';

// The made-up deaths, one or more in every state, and the interviews that go with them.

const PLACES = ['Mango Lane', 'Well Street', 'School Road', 'Lower Bank', 'Temple Steps'];
/**
 * 'registered' fills three of the 13 places, so that an even pick gives it more deaths than any
 * other state.
 */
const STATES: DeathState[] = [
  'registered',
  'scheduled',
  'in_progress',
  'registered',
  'paused',
  'not_reachable',
  'refused',
  'submitted',
  'completed',
  'registered',
  'closed',
  'duplicate',
  'cancelled',
];
/** Those with a complete interview. */
const WHOLE: DeathState[] = ['submitted', 'completed', 'closed'];
const OPEN: DeathState[] = ['registered', 'in_progress', 'paused', 'not_reachable', 'submitted'];
/** Deaths from this number on are the past year's work, most of it done. */
const RECENT = 200;
const { flat, tree, demo } = PRACTICE.projects;

/**
 * From 200 on, five of every seven numbers are completed and the rest pick from STATES. For
 * example, 205 leaves 2 when divided by 7 and is completed, while 203 leaves 0 and picks.
 */
const stateOf = (number: number) => (number >= RECENT && number % 7 > 1 ? 'completed' : pick(STATES, number));

/** In days. What is still open is mostly from the last weeks; a little was left lying. */
function backdated(number: number): number {
  const state = stateOf(number);
  // A scheduled death must not be moved back, because its next visit is set two days ahead and
  // would otherwise land in the past.
  if (number < RECENT || state === 'scheduled') return 0;
  // An open death draws from 12 days unless its 'left lying' draw is 0; then it draws from 350
  // days like the finished ones.
  const days = OPEN.includes(state) && scatter('left lying', number, 6) > 0 ? 12 : 350;
  // The second draw is in minutes and 1440 make a day, so it adds at most a quarter of a day and
  // spreads the times.
  return scatter('day', number, days) + scatter('minute', number, 360) / 1440;
}

/**
 * Odd numbers get stories about men, in step with the sex that death() gives the same number.
 */
function storyOf(number: number) {
  const stories = STORIES.filter(({ sex }) => (sex === 'male') === (number % 2 === 1));
  // Numbers of one sex are two apart, so halving them steps through the list one story at a time:
  // 0, 2 and 4 become 0, 1 and 2.
  return number < RECENT ? pick(stories, number >> 1) : pickByShare(stories, number);
}

/**
 * Of every 20 numbers, one goes to the demo project (18), four to the tree project (4, 9, 14 and
 * 19) and fifteen to the flat one.
 */
function place(number: number) {
  if (number % 20 === 18) return { project_id: demo.projectId, site_id: demo.siteId, org_unit_id: null };
  if (number % 5 === 4) {
    const org_unit_id = number < RECENT ? tree.orgUnitId : blockOf(number);
    return { project_id: tree.projectId, site_id: tree.siteId, org_unit_id };
  }
  return { project_id: flat.projectId, site_id: number % 3 ? flat.siteId : flat.otherSiteId, org_unit_id: null };
}

function death(practice: Practice, number: number, sequence: number): Death {
  const state = stateOf(number);
  // All dates of a death shift back by the same amount, which keeps them in order. Number 60, not
  // shifted, died 20 days ago, was registered 12 days ago, was last contacted 3 days ago and was
  // updated 2 days ago.
  const daysAgo = (days: number) => new Date(practice.now() - (days + backdated(number)) * DAY_MS).toISOString();
  const where = place(number);
  // With a whole interview the age must come from its story, or the record and the answers would
  // disagree. Other deaths get an age from 0 to 93.
  const age = WHOLE.includes(state) ? ageIn(storyOf(number), number) : (number * 37) % 94;
  const sex = number % 2 ? 'male' : 'female';
  const fields: Record<string, string> = {
    deceased_name: `${givenName(sex === 'male', number)} ${familyName(number)}`,
    deceased_sex: sex,
    date_of_death: daysAgo(15 + (number % 55)).slice(0, 10),
    age_years: String(age),
    place_of_death: number % 3 ? 'Home' : 'On the way to hospital',
    address_house_street: `${number + 1} ${pick(PLACES, number)}`,
    address_village_ward: number % 3 ? 'Riverside' : 'Old ferry',
    informant_name: `${givenName(sex !== 'male', number + 3)} ${familyName(number)}`,
    informant_phone: `90000${String(10_000 + number).slice(-5)}`,
  };
  return {
    death_id: seededId('death', number),
    client_death_id: null,
    unique_id: `${where.project_id}-${String(sequence).padStart(4, '0')}`,
    ...where,
    state,
    registered_by: registrarOf(where, number),
    registered_at: daysAgo(8 + (number % 7)),
    updated_at: daysAgo(2),
    fields,
    identifiers: {},
    fix: number % 4 ? null : { latitude: 12.5 + number / 1000, longitude: 77.5, accuracy_m: 12 },
    consent: null,
    last_contact_at: ['registered', 'duplicate'].includes(state) ? null : daysAgo(3),
    next_visit_at: state === 'scheduled' ? daysAgo(-2) : null,
    received: '',
  };
}
/**
 * Has an entry for each project that place() can return; a further project there needs one here
 * too.
 */
const REGISTRARS: Record<string, { userId: string }[]> = {
  [flat.projectId]: [PRACTICE.interviewer, PRACTICE.reporter, PRACTICE.colleague],
  [tree.projectId]: [PRACTICE.severalProjects],
  [demo.projectId]: [PRACTICE.demo],
};

function registrarOf({ project_id, org_unit_id }: Place, number: number): string {
  // The project's own registrar works in the north only.
  if (org_unit_id === tree.supervisedUnitId) return PRACTICE.surveyor.userId;
  return pick(REGISTRARS[project_id] ?? [], number).userId;
}

const FATES: Fate[] = ['coded', 'agreed', 'agreed', 'coded', 'changed'];

function interviewerOf({ project_id, registered_by }: Death, number: number): string {
  // In the flat project the registrar may be the reporter, who has no interviewer role there, so
  // the interviewer is chosen separately: the colleague for odd numbers, the other interviewer for
  // even ones.
  if (project_id !== flat.projectId) return registered_by;
  return (number % 2 ? PRACTICE.colleague : PRACTICE.interviewer).userId;
}

/** As far as the page about the deceased, with all that the interview knew from the start. */
function firstAnswers(record: Death, interviewer: User, number: number): AnswerMap {
  // The prefilled answers go over the initial data, and the fixed ones below go over both.
  const { answers, lockedQuestionNames: _, ...known } = prefillOf(record, interviewer);
  return {
    ...createWhoVaInitialDataFromPrefill(known as WhoVaPrefill),
    ...answers,
    Id10010a: 34,
    Id10010b: 'female',
    language: 'en',
    Id10004: 'dry',
    Id10007a: number % 2 ? 'female' : 'male',
    Id10008: 'family_member',
    Id10009: 'yes',
    Id10013: 'yes',
  };
}

function seedInterviewOf(practice: Practice, record: Death, number: number): void {
  const { state, fields, project_id, site_id, org_unit_id, death_id, unique_id, updated_at: at } = record;
  const user_id = interviewerOf(record, number);
  const visit = { number, project_id, site_id, org_unit_id, death_id, unique_id, user_id, at };
  // A function, so that the first answers are worked out only for the two states that use them.
  const begun = () => firstAnswers(record, practice.state.users.get(user_id) as User, number);
  const partial = 'partially_completed';
  if (state === 'in_progress') seedDraft(practice, visit, begun());
  if (state === 'paused') seedInterview(practice, visit, { ...begun(), interview_outcome: partial }, partial);
  if (state === 'refused')
    seedInterview(practice, visit, { Id10013: 'no', refusal_sex: fields.deceased_sex }, 'refused');
  // Deaths that are registered, scheduled, not reachable, duplicate or cancelled end here without
  // any interview.
  if (!WHOLE.includes(state)) return;
  const story = storyOf(number);
  const interview = seedWholeInterview(practice, visit, story, { diedOn: fields.date_of_death, withFiles: false });
  // Submitted deaths and those of the demo project stay uncoded in the queue; the others pick how
  // their coding went.
  const fate = state === 'submitted' || project_id === demo.projectId ? 'waiting' : pick(FATES, number >> 2);
  const coder = number % 3 === 1 ? PRACTICE.secondCoder : PRACTICE.coder;
  seedLife(practice, interview, story, { fate, coderId: coder.userId });
}

export function seedDeaths(practice: Practice, count: number): void {
  const sequence: Record<string, number> = {};
  for (let number = 0; number < count; number += 1) {
    const { project_id } = place(number);
    // Case numbers run within each project: deaths 0 to 3 are 0001 to 0004 of the flat project,
    // and death 4 is 0001 of the tree project.
    sequence[project_id] = (sequence[project_id] ?? 0) + 1;
    const record = death(practice, number, sequence[project_id]);
    practice.state.deaths.set(record.death_id, record);
    seedInterviewOf(practice, record, number);
  }
  seedDirectInterviews(practice, count);
}
