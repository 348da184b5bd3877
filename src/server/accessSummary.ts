/** Checks the server's record of what a user may do, and answers from it what the screens ask. */

import { createChecks, passes } from '../lib/check';
import { parseTime } from '../lib/dates';
import { isFilledText, isOffsetTimestamp, isRecord, isText } from '../lib/guards';
import type {
  AccessActionContext,
  AccessActionUnit,
  AccessCapabilities,
  AccessProject,
  AccessSummary,
  AccessUnit,
  IntakeAction,
  IntakeContext,
  LastChange,
  RegisteredDeathPage,
  SmartVaTarget,
} from '../model/access';
import { malformedReply } from '../model/errors';

/** The roles that supervise interviews. */
export const SUPERVISION_ROLES: readonly string[] = ['interview_supervisor', 'data_manager'];

const MAX_CHANGER_NAME = 128;

const checks = createChecks(malformedReply);
const { string: text, boolean: flag, number, record, oneOf, listOf, optional, nullable: orNull, where, guard } = checks;
// The summary is stored as it came, with members that only later versions read.
const shape = checks.openShape;
const filled = guard(isFilledText);

const actionUnit = shape({ org_unit_id: text, unit_code: text, unit_name: text, path: text });
const actionContext = shape({
  site_id: text,
  site_name: text,
  web_intake_mode: oneOf('direct', 'death_register', 'both'),
  org_units: listOf(actionUnit),
});
const unit = shape({
  org_unit_id: text,
  unit_code: text,
  unit_name: text,
  level_code: text,
  path: text,
  roles: listOf(text),
  selectable: flag,
  can_code: flag,
  is_active: flag,
});
const smartVaTarget = shape({
  schema_version: oneOf(1),
  site_id: filled,
  org_unit_id: orNull(filled),
  form_id: filled,
  form_updated_at: guard(isOffsetTimestamp),
  options: shape({ country: filled, hiv: flag, malaria: flag, hce: flag, freetext: flag }),
  options_digest: where(text, (digest) => /^sha256:[0-9a-f]{64}$/.test(digest)),
});

export const isAccessActionContext = (value: unknown): value is AccessActionContext => passes(actionContext, value);
export const isSmartVaTarget = (value: unknown): value is SmartVaTarget => passes(smartVaTarget, value);

const grantFields = shape({
  role: text,
  scope: oneOf('project', 'project_site', 'org_unit'),
  active: flag,
  source: oneOf('assigned', 'self_coding'),
});
const grant = where(grantFields, ({ role, scope, site_id, org_unit_id, unit_name, codes }) => {
  if (scope === 'project_site' && !isText(site_id)) return false;
  if (scope === 'org_unit' && !(isText(org_unit_id) && isText(unit_name))) return false;
  return !['coder', 'coding_tester', 'reviewer'].includes(role) || typeof codes === 'boolean';
});

const projectFields = shape({
  project_id: text,
  project_name: text,
  has_tree: flag,
  grants: listOf(grant),
  sites: listOf(shape({ site_id: text, site_name: text, roles: listOf(text) })),
  actions: shape({ interview: listOf(actionContext), register_death: listOf(actionContext) }),
  settings: optional(
    shape({
      web_intake_mode: oneOf('off', 'direct', 'death_register', 'both'),
      coding_scope: orNull(shape({ level_code: text, above_mode: text })),
    }),
  ),
  self_coding: optional(
    shape({
      enabled: flag,
      code_now: optional(flag),
      offline_coding: optional(
        shape({
          enabled: flag,
          project_mode: text,
          icd_classification: text,
          narrative_qa_enabled: optional(flag),
          social_autopsy_enabled: optional(flag),
        }),
      ),
    }),
  ),
  smartva_targets: optional(listOf(smartVaTarget)),
  units: optional(listOf(unit)),
  levels: optional(listOf(shape({ level_code: text, level_name: text, depth: number }))),
});

const covers = (above: { path: string }, below: { path: string }) =>
  below.path === above.path || below.path.startsWith(`${above.path}.`);

/** Each target belongs to a place of the project where the user may interview, and none is given twice. */
function smartVaTargetsFit(project: AccessProject): boolean {
  const seen = new Set<string>();
  return (project.smartva_targets ?? []).every((target) => {
    const contexts = project.actions.interview.filter((context) => context.site_id === target.site_id);
    const key = `${target.site_id}:${target.org_unit_id ?? '-'}`;
    if (contexts.length === 0 || seen.has(key)) return false;
    seen.add(key);
    if (!project.has_tree) return target.org_unit_id === null;
    const place = project.units?.find(({ org_unit_id }) => org_unit_id === target.org_unit_id);
    if (!place?.selectable || !place.roles.includes('interviewer')) return false;
    return contexts.some(({ org_units }) => org_units.length === 0 || org_units.some((above) => covers(above, place)));
  });
}

const project = where(projectFields, (value) => {
  if (value.has_tree && !(value.units && value.levels)) return false;
  return smartVaTargetsFit(value as unknown as AccessProject);
});

const accessSummary = shape({
  user: shape({ user_id: text, name: text, coding_languages: optional(listOf(text)) }),
  is_admin: flag,
  roles: listOf(text),
  demo_coding: shape({ available: flag, project_ids: listOf(text) }),
  projects: listOf(project),
  training: optional(
    orNull(shape({ areas: listOf(text), pending: flag, project_id: orNull(text), project: optional(orNull(record)) })),
  ),
  account: optional(
    shape({
      mentor: optional(
        shape({ member: flag, admin_of: listOf(shape({ institute_code: text, institute_name: text })) }),
      ),
    }),
  ),
});

/** The value itself when all of it is as agreed; one broken rule refuses the whole summary. */
export function parseAccessSummary(value: unknown): AccessSummary {
  accessSummary(value, 'access');
  return value as AccessSummary;
}

// A training project arrives unchecked: what has not the shape of a project's part counts as absent.
const contextsOf = (place: Partial<AccessProject>, action: IntakeAction): AccessActionContext[] => {
  const contexts: unknown = place.actions?.[action];
  return Array.isArray(contexts) ? contexts.filter(isAccessActionContext) : [];
};
const unitsOf = (place: Partial<AccessProject>): AccessUnit[] | undefined =>
  Array.isArray(place.units) ? place.units.filter((value) => passes(unit, value)) : undefined;

export function accessCapabilities(access: AccessSummary): AccessCapabilities {
  const somewhere = (action: IntakeAction) => access.projects.some((place) => contextsOf(place, action).length > 0);
  const { member = false, admin_of = [] } = access.account?.mentor ?? {};
  return {
    intake: somewhere('interview'),
    registerDeath: somewhere('register_death'),
    registeredDeaths: access.roles.includes('death_reporter'),
    coding: access.roles.includes('coder') || access.roles.includes('coding_tester') || access.demo_coding.available,
    reviewing: access.roles.includes('reviewer'),
    supervision: access.projects.some((place) => place.supervises_deaths === true),
    ...((member || admin_of.length > 0) && { mentoring: true }),
  };
}

const projectsAndTraining = ({ projects, training }: AccessSummary): Partial<AccessProject>[] =>
  training?.project ? [...projects, training.project] : projects;

/** Parents of the allowed units are offered too, so that a unit can be found in its place, but can't be chosen. */
function offeredUnits(units: AccessUnit[] | undefined, allowed: AccessActionUnit[]) {
  if (!units) return allowed.map((place) => ({ ...place, selectable: true }));
  if (allowed.length === 0) return units;
  return units.flatMap((place) => {
    const covered = allowed.some((above) => covers(above, place));
    if (!covered && !allowed.some((below) => covers(place, below))) return [];
    return [{ ...place, selectable: place.selectable && covered }];
  });
}

/** The places where the user may interview or register deaths. */
export function intakeContextFromAccess(
  access: AccessSummary,
  action: IntakeAction = 'interview',
  scope: 'normal' | 'training' | 'all' = 'normal',
): IntakeContext[] {
  const training = access.training?.project;
  const chosen =
    scope === 'all' ? projectsAndTraining(access) : scope === 'normal' ? access.projects : training ? [training] : [];
  return chosen.flatMap((place) =>
    contextsOf(place, action).map(({ site_id, site_name, web_intake_mode, org_units }) => ({
      project_id: place.project_id ?? '',
      project_name: place.project_name ?? '',
      site_id,
      site_name,
      web_intake_mode,
      org_units: offeredUnits(unitsOf(place), org_units),
    })),
  );
}

export function hasInterviewRegistrationAccess(
  access: AccessSummary,
  projectId: string,
  siteId: string,
  orgUnitId?: string | null,
): boolean {
  const place = projectsAndTraining(access).find(({ project_id }) => project_id === projectId);
  if (!place) return false;
  const asked = orgUnitId ? unitsOf(place)?.find(({ org_unit_id }) => org_unit_id === orgUnitId) : undefined;
  return contextsOf(place, 'interview').some(
    ({ site_id, org_units }) =>
      site_id === siteId &&
      (!orgUnitId || org_units.length === 0 || (asked && org_units.some((above) => covers(above, asked)))),
  );
}

const present = where(text, (value) => value.trim() !== '');
const textOrNull = optional(orNull(text));
const registeredDeath = shape({
  death_id: present,
  unique_id: present,
  status: optional(text),
  state: optional(text),
  project_id: optional(text),
  site_id: optional(text),
  deceased_name: textOrNull,
  deceased_sex: textOrNull,
  date_of_death: textOrNull,
  site_name: textOrNull,
  unit_name: textOrNull,
  org_unit_name: textOrNull,
  org_unit_id: textOrNull,
  last_contact_at: textOrNull,
  next_visit_at: textOrNull,
  updated_at: textOrNull,
  age_years: optional(orNull(number)),
});

const registeredDeathPage = shape({
  deaths: where(listOf(registeredDeath), (rows) => new Set(rows.map((row) => row.death_id)).size === rows.length),
  next_cursor: orNull(text),
});

export function parseRegisteredDeathPage(value: unknown): RegisteredDeathPage {
  const { deaths, next_cursor } = registeredDeathPage(value, 'page');
  return { deaths, next_cursor };
}

/** Who last changed a draft on the server; nothing when the note has no readable time. */
export function readLastChange(value: unknown): LastChange | undefined {
  if (!isRecord(value) || typeof value.at !== 'string' || Number.isNaN(parseTime(value.at))) return undefined;
  const { at, via, by_you, name, refusal } = value;
  return {
    at,
    via: via === 'phone' || via === 'browser' ? via : null,
    by_you: typeof by_you === 'boolean' ? by_you : null,
    name: typeof name === 'string' ? name.trim().slice(0, MAX_CHANGER_NAME) || null : null,
    refusal: refusal === true,
  };
}
