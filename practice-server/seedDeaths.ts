import { PRACTICE } from './accounts';
import { noWork } from './coding/caseWork';
import { stateOnArrival } from './coding/workflow';
import { type Practice, sha256 } from './practice';
import type { Death, DeathState, Draft, Interview } from './state';

// The made-up deaths, one or more in every state, and the interviews that go with them.

/** The questionnaire of every project. */
export const INSTRUMENT_VERSION = '2026081401';

const WOMEN = ['Kamala', 'Mary', 'Zubeida', 'Rukmini', 'Devi', 'Sarla'];
const MEN = ['Suresh', 'Hari', 'Mohan', 'Thomas', 'Iqbal'];
const given = (number: number) => pick(number % 2 ? MEN : WOMEN, number >> 1);
const FAMILY = ['Namuna', 'Misal', 'Udaharan', 'Nidarshan'];
const PLACES = ['Mango Lane', 'Well Street', 'School Road', 'Lower Bank', 'Temple Steps'];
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
const DAY_MS = 86_400_000;
const { flat, tree, demo } = PRACTICE.projects;

/** The same id in every run. */
const seededId = (kind: string, number: number): string => {
  const hex = sha256(`${kind} ${number}`);
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
};

const pick = <T>(from: readonly T[], number: number): T => from[number % from.length] as T;

function place(number: number) {
  if (number % 20 === 18) return { project_id: demo.projectId, site_id: demo.siteId, org_unit_id: null };
  if (number % 5 === 4) return { project_id: tree.projectId, site_id: tree.siteId, org_unit_id: tree.orgUnitId };
  return { project_id: flat.projectId, site_id: number % 3 ? flat.siteId : flat.otherSiteId, org_unit_id: null };
}

function death(practice: Practice, number: number, sequence: number): Death {
  const daysAgo = (days: number) => new Date(practice.now() - days * DAY_MS).toISOString();
  const state = pick(STATES, number);
  const where = place(number);
  const age = (number * 37) % 94;
  const sex = number % 2 ? 'male' : 'female';
  const fields: Record<string, string> = {
    deceased_name: `${given(number)} ${pick(FAMILY, number >> 2)}`,
    deceased_sex: sex,
    date_of_death: daysAgo(10 + (number % 60)).slice(0, 10),
    age_years: String(age),
    place_of_death: number % 3 ? 'Home' : 'On the way to hospital',
    address_house_street: `${number + 1} ${pick(PLACES, number)}`,
    address_village_ward: number % 3 ? 'Riverside' : 'Old ferry',
    informant_name: `${given(number + 3)} ${pick(FAMILY, number >> 2)}`,
    informant_phone: `90000${String(10_000 + number).slice(-5)}`,
  };
  return {
    death_id: seededId('death', number),
    client_death_id: null,
    unique_id: `${where.project_id}-${String(sequence).padStart(4, '0')}`,
    ...where,
    state,
    registered_by: pick(REGISTRARS[where.project_id] ?? [], number).userId,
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
const REGISTRARS: Record<string, { userId: string }[]> = {
  [flat.projectId]: [PRACTICE.interviewer, PRACTICE.reporter, PRACTICE.colleague],
  [tree.projectId]: [PRACTICE.severalProjects],
  [demo.projectId]: [PRACTICE.demo],
};

/** An interview of a seeded death, begun by one of the two interviewers of the flat project. */
function draft(record: Death, userId: string, number: number): Draft {
  const [givenNames, surname] = (record.fields.deceased_name ?? '').split(' ');
  const finished = record.state !== 'in_progress';
  const refused = record.state === 'refused';
  const answers = refused
    ? { Id10013: 'no', refusal_sex: 'female' }
    : {
        Id10013: 'yes',
        Id10017: givenNames,
        Id10018: surname,
        Id10019: record.fields.deceased_sex,
        ...(finished && { interview_outcome: record.state === 'paused' ? 'partially_completed' : 'completed' }),
      };
  const answers_json = JSON.stringify(answers);
  return {
    draft_id: seededId('draft', number),
    client_draft_id: seededId('phone draft', number),
    project_id: record.project_id,
    site_id: record.site_id,
    org_unit_id: record.org_unit_id,
    death_id: record.death_id,
    unique_id: record.unique_id,
    user_id: userId,
    status: finished ? 'submitted' : 'draft',
    created_at: record.updated_at,
    updated_at: record.updated_at,
    saved_at: record.updated_at,
    saved_by: null,
    form: {
      schemaVersion: 1,
      formVersion: '2022',
      instrumentId: 'va_who_2022',
      instrumentVersion: INSTRUMENT_VERSION,
      createdAt: record.updated_at,
      updatedAt: record.updated_at,
      currentSection: 'info_on_deceased',
    },
    answers_json,
    answers_sha256: sha256(answers_json),
    consent: null,
  };
}

function interview(begun: Draft, state: DeathState, number: number): Interview {
  const { draft_id, user_id, project_id, death_id, unique_id, updated_at, answers_json } = begun;
  const outcome = state === 'refused' ? 'refused' : state === 'paused' ? 'partially_completed' : 'completed';
  const answers_sha256 = begun.answers_sha256 ?? '';
  return {
    va_sid: `${project_id}/${String(number + 1).padStart(6, '0')}`,
    draft_id,
    client_draft_id: begun.client_draft_id ?? draft_id,
    user_id,
    project_id,
    death_id,
    unique_id,
    completed_at: updated_at,
    answers_json,
    answers_sha256,
    completion: { valid: state !== 'paused', issues: [] },
    outcome,
    workflow_state: ['completed', 'closed'].includes(state) ? 'reviewer_eligible' : stateOnArrival(outcome),
    work: noWork(),
    superseded: false,
    versions: [{ payload_version_id: seededId('version', number), answers_sha256, reason_code: null, at: updated_at }],
    coding: null,
    standalone: null,
  };
}

const INTERVIEWED: DeathState[] = ['in_progress', 'paused', 'refused', 'submitted', 'completed', 'closed'];

export function seedDeaths(practice: Practice, count: number): void {
  const { deaths, drafts, interviews } = practice.state;
  const sequence: Record<string, number> = {};
  for (let number = 0; number < count; number += 1) {
    const { project_id } = place(number);
    sequence[project_id] = (sequence[project_id] ?? 0) + 1;
    const record = death(practice, number, sequence[project_id]);
    deaths.set(record.death_id, record);
    if (project_id !== flat.projectId || !INTERVIEWED.includes(record.state)) continue;
    const begun = draft(record, number % 2 ? PRACTICE.colleague.userId : PRACTICE.interviewer.userId, number);
    drafts.set(begun.draft_id, begun);
    if (begun.status === 'draft') continue;
    const sent = interview(begun, record.state, interviews.size);
    interviews.set(sent.va_sid, sent);
  }
}
