/*
 * Works out what a user may do and shapes it as the reply with which a session begins.
 * sessionReply joins the tokens to the result of accessOf, which picks the projects where the user
 * holds a grant. For each of them projectEntry turns the grants into roles, places to interview or
 * register deaths, and daily limits. It is all computed from the practice state and the practice
 * clock at the time of the call, and the state is only read.
 */
import { PRACTICE } from './accounts';
import { covers, mayAct, type Practice, SMARTVA_OPTIONS, sha256 } from './practice';
import type { Project, Role, Session, Site, User } from './state';

// What a user may do, as the server tells the phone and the browser with every sign-in.

const today = (practice: Practice) => new Date(practice.now()).toISOString().slice(0, 10);

/** New interviews and registrations of this user today: what the daily limit counts. */
function startedToday(practice: Practice, user: User, siteId: string, orgUnitId: string | null): number {
  const { deaths, drafts } = practice.state;
  // Without a unit the whole site counts, including records that belong to one of its units.
  const here = (record: { site_id: string; org_unit_id: string | null }) =>
    record.site_id === siteId && (orgUnitId === null || record.org_unit_id === orgUnitId);
  // Compares the start of the timestamp with today's date in UTC, so a death registered at 23:59
  // UTC no longer counts two minutes later.
  const registered = [...deaths.values()].filter(
    (death) => death.registered_by === user.user_id && death.registered_at.startsWith(today(practice)) && here(death),
  );
  // Drafts that belong to a registered death are left out, so that a death registered and
  // interviewed on one day counts once. Two registrations, one of them with a draft, and one draft
  // without a death make 3.
  const direct = [...drafts.values()].filter(
    (draft) =>
      draft.user_id === user.user_id && !draft.death_id && draft.created_at.startsWith(today(practice)) && here(draft),
  );
  return registered.length + direct.length;
}

/**
 * The dates, the limit and the switch come from the site even when a unit is given; only the count
 * and the name are the unit's own.
 */
const gate = (practice: Practice, user: User, site: Site, orgUnitId: string | null, name: string) => ({
  enabled: site.enabled,
  start_date: site.start_date,
  end_date: site.end_date,
  daily_interviewer_limit: site.daily_interviewer_limit,
  today_count: startedToday(practice, user, site.site_id, orgUnitId),
  display_name: name,
});

/**
 * Grants with one of these roles are marked `codes: true` in the project entry.
 */
const CODING_ROLES: Role[] = ['coder', 'coding_tester', 'reviewer'];

/** The options with which a phone runs SmartVA on the interviews of a site. Only for projects without units. */
const smartVaTarget = ({ site_id }: { site_id: string }) => ({
  schema_version: 1,
  site_id,
  org_unit_id: null,
  form_id: `WHO_2022_VA-${site_id}`,
  form_updated_at: '2026-01-01T00:00:00+00:00',
  options: SMARTVA_OPTIONS,
  options_digest: `sha256:${sha256(JSON.stringify(SMARTVA_OPTIONS))}`,
});

/**
 * Describes one project to one user. The same shape serves real projects and the training project.
 */
function projectEntry(practice: Practice, user: User, project: Project) {
  const grants = user.grants.filter((grant) => grant.project_id === project.project_id);
  // A role can come from several grants, for example one for each of two sites, and is listed
  // once.
  const roles = [...new Set(grants.map((grant) => grant.role))];
  const mode = project.web_intake_mode;
  // Lists the sites where the user may act in one of the allowed roles. A grant that names no site
  // holds for all sites of the project.
  const places = (allowed: Role[]) =>
    project.sites.flatMap((site) => {
      const here = grants.filter(
        (grant) => allowed.includes(grant.role) && (!grant.site_id || grant.site_id === site.site_id),
      );
      if (mode === 'off' || here.length === 0) return [];
      // Units are listed only if each matching grant names one. Grants for units A and B give
      // both, but one further grant for the whole site gives an empty list, which then means that
      // nothing is narrowed down to units.
      const units = here.every((grant) => grant.org_unit_id)
        ? project.units.filter((unit) => here.some((grant) => grant.org_unit_id === unit.org_unit_id))
        : [];
      return {
        site_id: site.site_id,
        site_name: site.site_name,
        web_intake_mode: mode,
        org_units: units.map(({ org_unit_id, unit_code, unit_name, path }) => ({
          org_unit_id,
          unit_code,
          unit_name,
          path,
        })),
      };
    });
  // Interviews are offered in any mode but 'off', which `places` sees to; registering a death
  // needs one of these two modes.
  const registers = mode === 'death_register' || mode === 'both';
  const unitRoles = (unit: Project['units'][number]) =>
    roles.filter((role) =>
      grants.some((grant) => {
        // A grant without a unit finds nothing here and so gives its role on every unit. One with
        // a unit gives it wherever `covers` accepts the pair, which may be more than the unit
        // itself.
        const granted = project.units.find((candidate) => candidate.org_unit_id === grant.org_unit_id);
        return grant.role === role && (!granted || covers(granted, unit));
      }),
    );
  const units = project.units.map((unit) => ({ ...unit, roles: unitRoles(unit) }));
  return {
    project_id: project.project_id,
    project_name: project.project_name,
    has_tree: project.units.length > 0,
    grants: grants.map(({ role, site_id, org_unit_id }) => ({
      role,
      scope: org_unit_id ? 'org_unit' : site_id ? 'project_site' : 'project',
      active: true,
      source: 'assigned',
      ...(site_id && { site_id }),
      ...(org_unit_id && {
        org_unit_id,
        unit_name: project.units.find((unit) => unit.org_unit_id === org_unit_id)?.unit_name ?? org_unit_id,
      }),
      ...(CODING_ROLES.includes(role) && { codes: true }),
    })),
    sites: project.sites.map((site) => ({
      site_id: site.site_id,
      site_name: site.site_name,
      roles: roles.filter((role) =>
        grants.some((grant) => grant.role === role && (!grant.site_id || grant.site_id === site.site_id)),
      ),
    })),
    ...(units.length > 0 && { levels: project.levels, units }),
    actions: {
      interview: places(['interviewer']),
      register_death: registers ? places(['interviewer', 'death_reporter']) : [],
    },
    settings: { web_intake_mode: mode, coding_scope: null },
    ...(project.self_coding &&
      roles.includes('coder') && {
        self_coding: {
          enabled: true,
          code_now: project.self_coding.code_now,
          offline_coding: {
            enabled: true,
            project_mode: 'unmasked_doris',
            icd_classification: 'icd11',
            narrative_qa_enabled: project.self_coding.narrative_qa,
            social_autopsy_enabled: project.self_coding.social_autopsy,
          },
        },
        ...(units.length === 0 && { smartva_targets: places(['interviewer']).map(smartVaTarget) }),
      }),
    supervises_deaths: roles.includes('interview_supervisor') || roles.includes('data_manager'),
    project_today: today(practice),
    server_time: new Date(practice.now()).toISOString(),
    timezone: 'Etc/UTC',
    collection_gate: {
      sites: project.sites.map((site) => ({
        site_id: site.site_id,
        ...gate(practice, user, site, null, site.site_name),
      })),
      units: project.sites.flatMap((site) =>
        project.units
          .filter((unit) => unit.selectable && mayAct(user, project, ['interviewer'], site.site_id, unit.org_unit_id))
          .map((unit) => ({
            site_id: site.site_id,
            org_unit_id: unit.org_unit_id,
            ...gate(practice, user, site, unit.org_unit_id, unit.unit_name),
          })),
      ),
    },
  };
}

/**
 * Roles without an entry add no training area: the empty array that replaces them vanishes in
 * flatMap.
 */
const AREAS: Partial<Record<Role, string>> = { interviewer: 'interview', coder: 'coding', reviewer: 'review' };

/**
 * Keeps training apart from real work. The training project appears only under `training`, and a
 * role held only there is missing from the top-level `roles`, so it does not look like a right in
 * a real project.
 */
export function accessOf(practice: Practice, user: User) {
  const mine = [...practice.state.projects.values()].filter((project) =>
    user.grants.some((grant) => grant.project_id === project.project_id),
  );
  const training = mine.find((project) => project.training);
  // Without a training project the right side is undefined, so every project counts as real and
  // `trainingRoles` stays empty.
  const isReal = (projectId: string) => projectId !== training?.project_id;
  const trainingRoles = user.grants.filter((grant) => !isReal(grant.project_id)).map((grant) => grant.role);
  return {
    user: { user_id: user.user_id, name: user.name, coding_languages: user.coding_languages },
    is_admin: user.is_admin,
    roles: [
      ...(user.is_admin ? ['admin'] : []),
      ...new Set(user.grants.filter((grant) => isReal(grant.project_id)).map((grant) => grant.role)),
    ],
    demo_coding: { available: false, project_ids: [] },
    projects: mine.filter((project) => !project.training).map((project) => projectEntry(practice, user, project)),
    training: training
      ? {
          areas: [...new Set(trainingRoles.flatMap((role) => AREAS[role] ?? []))],
          pending: user.training_pending,
          project_id: training.project_id,
          project: projectEntry(practice, user, training),
          session_types: trainingRoles.includes('coder') ? ['interviewer', 'coder'] : ['interviewer'],
        }
      : null,
    ...(user.mentor_institute && {
      account: {
        mentor: {
          member: true,
          admin_of: user.mentor_admin
            ? [{ institute_code: user.mentor_institute, institute_name: PRACTICE.mentorInstitute.name }]
            : [],
        },
      },
    }),
  };
}

/** Everything a fresh session needs to begin. */
export const sessionReply = (
  practice: Practice,
  user: User,
  session: Session,
  tokens: { access_token: string; refresh_token: string },
) => ({
  user: { user_id: user.user_id, name: user.name },
  ...tokens,
  access_expires_at: session.access_expires_at,
  refresh_expires_at: session.refresh_expires_at,
  ...(user.terms_required && { terms_required: true }),
  access: accessOf(practice, user),
});
