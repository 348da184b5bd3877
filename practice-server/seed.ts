/*
 * Fills the practice state with made-up projects, accounts, phones and work. Small builders supply
 * defaults, and each caller states only what differs. The ids come from PRACTICE, which ties
 * grants, phones and deaths to the same projects and people. Projects and users go into the state
 * first, because the deaths seeded later look up their interviewers there.
 */
import { PRACTICE } from './accounts';
import type { CodingSettings, ProjectMode } from './coding/caseWork';
import { hashPassword, type Practice, sha256 } from './practice';
import { seedDeaths } from './seedDeaths';
import { INSTRUMENT_VERSION } from './seeds/interviews';
import { seedOdk } from './seeds/odk';
import type { Gate, Grant, IdentifierType, Project, Role, Site, Unit, User } from './state';
import { seedSupervision } from './supervision/seed';

// The made-up projects and people with which the practice server begins.

const open: Gate = { enabled: true, start_date: null, end_date: null, daily_interviewer_limit: null };
/**
 * The gate is spread over the open one, so { enabled: false } pauses a site and leaves its dates
 * and daily limit at null.
 */
const site = (site_id: string, site_name: string, gate: Partial<Gate> = {}): Site => ({
  site_id,
  site_name,
  ...open,
  ...gate,
});

/**
 * Everything about a unit follows from its dotted path: 'h.north.1' gives the id 'H-NORTH-1',
 * level 'block' and a selectable unit, while 'h.north' gives 'H-NORTH', a district that cannot be
 * selected. The path must start with the parent's path and a dot, since covers() compares paths to
 * decide what lies below a unit.
 */
const unit = (path: string, unit_name: string): Unit => {
  const steps = path.split('.');
  // Only the third level takes cases and coding; states and districts just group the blocks.
  const leaf = steps.length === 3;
  return {
    org_unit_id: steps.join('-').toUpperCase(),
    unit_code: path,
    unit_name,
    level_code: ['state', 'district', 'block'][steps.length - 1] ?? 'block',
    path,
    selectable: leaf,
    can_code: leaf,
    is_active: true,
  };
};

/**
 * Used by the flat project alone; the others keep the empty default. Neither number is required
 * when a death is reported.
 */
const identifiers: IdentifierType[] = [
  {
    code: 'CRS',
    label: 'Death registration number',
    sort_order: 1,
    min_length: 4,
    max_length: 12,
    char_type: 'letters_digits_hyphen_slash',
    pattern: null,
    example: 'D/2026/0042',
    required_at_report: false,
  },
  {
    code: 'HH',
    label: 'Household number',
    sort_order: 2,
    min_length: 3,
    max_length: 5,
    char_type: 'digits',
    pattern: '[1-9]\\d+',
    example: '1204',
    required_at_report: false,
  },
];

/**
 * Returns a new object on each call, so no two projects share their coding settings.
 */
const coding = (project_mode: ProjectMode, more: Partial<CodingSettings> = {}): CodingSettings => ({
  project_mode,
  icd_classification: 'icd11',
  queue: 'pick',
  narrative_qa: false,
  social_autopsy: false,
  ...more,
});

/**
 * What is passed in `more` replaces a default field as a whole and is not merged into it. A
 * project with other coding settings therefore calls coding() itself, or it would lose the
 * remaining ones.
 */
const project = (id: { projectId: string; name: string }, more: Partial<Project>): Project => ({
  project_id: id.projectId,
  project_name: id.name,
  host: 'project',
  training: false,
  web_intake_mode: 'both',
  sites: [],
  levels: [],
  units: [],
  extensions: [],
  definition_versions: [INSTRUMENT_VERSION],
  consent_required: true,
  identifier_types: [],
  self_coding: null,
  coding: coding('unmasked_doris'),
  ...more,
});

const { flat, tree, gated, imported, training, demo } = PRACTICE.projects;

/**
 * A function, so that each seeding gets new project objects. The identifiers array is the
 * exception: it is the same one every time.
 */
const projects = (): Project[] => [
  project(flat, {
    sites: [site(flat.siteId, 'Riverside'), site(flat.otherSiteId, 'Old ferry')],
    extensions: ['death_summary', 'medical_records', 'narration_language'],
    identifier_types: identifiers,
    self_coding: { code_now: true, narrative_qa: false, social_autopsy: false },
  }),
  project(tree, {
    web_intake_mode: 'death_register',
    sites: [site(tree.siteId, 'Hills')],
    levels: ['State', 'District', 'Block'].map((level_name, depth) => ({
      level_code: level_name.toLowerCase(),
      level_name,
      depth,
    })),
    units: [
      unit('h', 'Hill state'),
      unit('h.north', 'North district'),
      unit('h.north.1', 'Cedar block'),
      unit('h.north.2', 'Pine block'),
      unit('h.south', 'South district'),
      unit('h.south.1', 'Fern block'),
    ],
    extensions: ['narration_language', 'social_autopsy'],
    coding: coding('masked_doris', { narrative_qa: true, social_autopsy: true }),
  }),
  project(gated, {
    web_intake_mode: 'direct',
    sites: [
      site(gated.pausedSiteId, 'Lighthouse', { enabled: false }),
      site(gated.limitedSiteId, 'Harbour', { daily_interviewer_limit: 2 }),
      site(gated.endedSiteId, 'Salt pans', { end_date: '2025-12-31' }),
      site(gated.siteId, 'Long beach'),
    ],
    consent_required: false,
    coding: coding('unmasked_simple', { icd_classification: 'icd10', queue: 'random' }),
  }),
  project(imported, {
    web_intake_mode: 'off',
    sites: [site(imported.siteId, 'Market town')],
    extensions: ['narration_language'],
    coding: coding('masked_simple', { narrative_qa: true }),
  }),
  project(training, { training: true, sites: [site(training.siteId, 'Classroom')] }),
  project(demo, { host: 'demo', sites: [site(demo.siteId, 'Demo village')], consent_required: false }),
];

/**
 * Makes one grant for each role. Without an orgUnitId the key is left out altogether, which mayAct
 * reads as the whole project; no site is ever set, so the grants hold at all sites of the project.
 */
const grants = (place: { projectId: string; orgUnitId?: string }, ...roles: Role[]): Grant[] =>
  roles.map((role) => ({
    project_id: place.projectId,
    role,
    ...(place.orgUnitId && { org_unit_id: place.orgUnitId }),
  }));

type Person = { userId: string; name: string; email?: string; phone?: string; username?: string; signInCode?: string };

/**
 * A username puts the account on the demo host, and signedIn accepts a user only on their own
 * host. The identifiers are whichever of email, phone and username the person has. `more` comes
 * last and can override any field.
 */
export function newUser(person: Person, password: string | null, given: Grant[], more: Partial<User> = {}): User {
  return {
    user_id: person.userId,
    host: person.username ? 'demo' : 'project',
    name: person.name,
    identifiers: [person.email, person.phone, person.username].filter((text) => text !== undefined),
    password,
    sign_in_code: person.signInCode ?? null,
    grants: given,
    is_admin: false,
    terms_required: false,
    password_change_required: false,
    email_unverified: false,
    access_blocked: false,
    revoked: false,
    training_pending: false,
    mentor_institute: null,
    coding_languages: ['english', 'hindi'],
    last_project_id: null,
    ...more,
  };
}

/**
 * Hashing with scrypt is slow on purpose, so the hash is made once per process and shared by all
 * accounts that have a password.
 */
let seededPassword: string | undefined;

function users(): User[] {
  seededPassword ??= hashPassword(PRACTICE.password);
  // People with a sign-in code get no password. isPassword answers false for null, so no password
  // can let them in.
  const user = (person: Person, given: Grant[], more: Partial<User> = {}) =>
    newUser(person, person.signInCode ? null : (seededPassword ?? null), given, more);
  const collects = grants(flat, 'interviewer', 'death_reporter');
  // Only projectId is passed on here and in `everywhere`. The tree project also has an orgUnitId,
  // and handing over the whole object would narrow the grant to that one unit.
  const manages = [flat, tree].flatMap(({ projectId }) => grants({ projectId }, 'data_manager'));
  const everywhere = (role: Role) =>
    [flat, tree, gated, imported].flatMap(({ projectId }) => grants({ projectId }, role));
  // Where a unit is named after `...tree`, it replaces the tree project's own orgUnitId. With
  // 'H-NORTH' the user of several projects covers Cedar and Pine block but not Fern block, which
  // lies under 'H-SOUTH'. The mentor's grant passes `tree` as it is and so keeps that project's
  // own unit.
  return [
    user(PRACTICE.interviewer, collects),
    user(PRACTICE.severalProjects, [
      ...collects,
      ...grants({ ...tree, orgUnitId: 'H-NORTH' }, 'interviewer', 'death_reporter'),
      ...grants(gated, 'interviewer'),
    ]),
    user(PRACTICE.deviceLimit, collects),
    user(PRACTICE.termsToAccept, collects, { terms_required: true }),
    user(PRACTICE.accessBlocked, collects, { access_blocked: true }),
    user(PRACTICE.coder, everywhere('coder')),
    user(PRACTICE.secondCoder, everywhere('coder')),
    user(PRACTICE.busyCoder, grants(flat, 'coder', 'reviewer')),
    user(PRACTICE.surveyor, everywhere('interviewer')),
    user(PRACTICE.reviewer, everywhere('reviewer')),
    user(PRACTICE.supervisor, [
      ...grants(flat, 'interview_supervisor'),
      ...grants({ ...tree, orgUnitId: tree.supervisedUnitId }, 'interview_supervisor'),
    ]),
    user(PRACTICE.trainingPending, [...collects, ...grants(training, 'interviewer', 'death_reporter', 'coder')], {
      training_pending: true,
    }),
    user(PRACTICE.reporter, grants(flat, 'death_reporter')),
    user(PRACTICE.interviewerAndCoder, [...collects, ...grants(flat, 'coder')]),
    user(PRACTICE.colleague, collects),
    user(PRACTICE.mentor, grants(tree, 'reviewer'), {
      mentor_institute: PRACTICE.mentorInstitute.code,
      mentor_admin: true,
      job_title: 'Professor of Community Medicine',
    }),
    user(PRACTICE.administrator, manages, { is_admin: true }),
    user(PRACTICE.dataManager, everywhere('data_manager')),
    user(PRACTICE.viewer, grants(flat, 'collaborator')),
    user(PRACTICE.emailUnverified, collects, { email_unverified: true }),
    user(PRACTICE.withoutGrant, []),
    user(PRACTICE.newcomer, collects, { terms_required: true }),
    user(PRACTICE.mobileOnly, collects, { terms_required: true }),
    user(PRACTICE.demo, grants(demo, 'interviewer', 'death_reporter')),
  ];
}

/** The three phones of the account that has no room for a fourth. */
function seedPhones({ state, now }: Practice): void {
  // Counts days back from now; a negative number gives a time in the future.
  const at = (days: number) => new Date(now() - days * 86_400_000).toISOString();
  ['Blue phone', 'Office phone', 'Old phone'].forEach((name, index) => {
    const device_id = `practice-phone-${index + 1}`;
    state.devices.set(device_id, {
      device_id,
      host: 'project',
      secret_sha256: sha256(device_id + Math.random()),
      name,
      platform: 'android',
      app_version: '0.3.30',
      client_device_uuid: null,
      project_id: flat.projectId,
      unsent_count: index === 2 ? 4 : 0,
      revoked: false,
    });
    // Access ran out now, one day ago and two days ago, so signedIn refuses all three sessions,
    // while their refresh time is still 20 days ahead. The phones were last seen 1, 11 and 21 days
    // ago, which makes the last one, with its 4 unsent items, the longest silent.
    state.sessions.set(`${device_id}-session`, {
      session_id: `${device_id}-session`,
      user_id: PRACTICE.deviceLimit.userId,
      device_id,
      access_sha256: '',
      access_expires_at: at(index),
      refresh_sha256: '',
      refresh_expires_at: at(-20),
      spent_sha256: null,
      csrf: null,
      last_seen_at: at(index * 10 + 1),
      ended: false,
    });
  });
}

/**
 * The order matters: seedDeaths reads interviewers from state.users without checking that they are
 * there. `deaths` is the number of deaths to make, and the later seeders receive the same number.
 */
export function seed(practice: Practice, deaths: number): void {
  const { state } = practice;
  for (const record of projects()) state.projects.set(record.project_id, record);
  for (const record of users()) {
    // A day apart, and before the first of their work.
    const created_at = new Date(practice.now() - (450 - state.users.size) * 86_400_000).toISOString();
    // The size is read before this account is added. Starting from an empty map, the first account
    // is 450 days old, the second 449, and so on.
    state.users.set(record.user_id, { ...record, created_at });
  }
  state.signInTokens.set(PRACTICE.signInToken, { token: PRACTICE.signInToken, user_id: PRACTICE.interviewer.userId });
  seedPhones(practice);
  seedDeaths(practice, deaths);
  seedSupervision(practice, deaths);
  seedOdk(practice, deaths);
}
