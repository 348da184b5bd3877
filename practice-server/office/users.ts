/*
 * Serves the office's list of accounts, the grid of roles in one project, the saving of a row of
 * that grid, and an account's placement and activity. Each handler first settles the office of the
 * signed-in user, whose projects bound what it looks up and shows. List and grid differ in their
 * filters and share `pageOf` for searching, sorting and paging. A save checks everything it was
 * sent before it changes the account, replaces the roles at one place with `grantRoles`, and then
 * ends the sessions and codes that the new state rules out.
 */
import { endSessions } from '../auth';
import { anyText, fields, flag, list, oneOf, optional, text } from '../checks';
import { countingCases } from '../coding/workflow';
import { bodyOf, covers, type Practice, queryOf, Refused, type Routes } from '../practice';
import type { Grant, Project, Role, User } from '../state';
import {
  accountOfPath,
  accountReply,
  adminOffice,
  emailOf,
  enrolmentOf,
  grantsIn,
  isVerified,
  latest,
  mayScanToSignIn,
  type Office,
  officeOf,
  ownerOf,
  phoneOf,
  placeKey,
  readPhone,
  sees,
  sessionsOf,
} from './accountRecords';
import { revokeValid } from './issuedCodes';
import { levelName, placementOf } from './organization';

// The users list, and the grid in which an administrator grants roles.

const GRID_ROLES = [
  'death_reporter',
  'interviewer',
  'interview_supervisor',
  'coder',
  'reviewer',
  'data_manager',
] as const;
/**
 * A project without units cannot newly grant these roles; `grantRoles` leaves them out and adds a
 * warning instead of refusing the save.
 */
const NEED_A_UNIT: Role[] = ['death_reporter', 'interview_supervisor'];
/**
 * A missing cadre does not stop a grant at a unit, it only leads to a warning.
 */
const NEED_A_CADRE: Role[] = [...NEED_A_UNIT, 'coder'];
const CADRES = [
  { cadre_id: 'health-worker', cadre_name: 'Health worker' },
  { cadre_id: 'nurse', cadre_name: 'Nurse' },
  { cadre_id: 'medical-officer', cadre_name: 'Medical officer' },
];

const word = optional(text());
/**
 * Query values stay text. Digits alone are accepted, so `Number()` in `pageOf` cannot give NaN or
 * a negative value.
 */
const number = text(/^\d+$/, 'a whole number');
const day = optional(text(/^\d{4}-\d{2}-\d{2}$/, 'a date'));
const yesOrNo = optional(oneOf('yes', 'no'));
const listing = {
  q: word,
  role: word,
  status: optional(oneOf('active', 'inactive')),
  limit: number,
  offset: optional(number),
};

interface Listing extends Partial<Record<'q' | 'status' | 'from' | 'to' | 'offset', string | undefined>> {
  limit: string;
}

/** One page of the accounts that pass the filters which list and grid share, and `keeps`. */
function pageOf(practice: Practice, office: Office, shown: Project[], query: Listing, keeps: (user: User) => boolean) {
  const { q = '', status, from, to } = query;
  const found = [...practice.state.users.values()]
    .filter((user) => {
      // The first ten characters of the stamp are the date, and dates written as YYYY-MM-DD
      // compare correctly as strings. An account without a creation date fails as soon as either
      // bound is set.
      const created = user.created_at?.slice(0, 10);
      // An empty search text is contained in any name, so leaving out `q` filters nothing. For
      // `status`, "active" makes the left side false and thus keeps the accounts that are not
      // deactivated.
      return (
        sees(office, user) &&
        [user.name, ...user.identifiers].some((known) => known.toLowerCase().includes(q.toLowerCase())) &&
        (!status || (status === 'inactive') === !!user.deactivated) &&
        (!from || (!!created && created >= from)) &&
        (!to || (!!created && created <= to)) &&
        keeps(user)
      );
    })
    .sort((a, b) => a.name.localeCompare(b.name));
  const offset = Number(query.offset ?? 0);
  const users = found.slice(offset, offset + Number(query.limit)).map((user) => accountReply(practice, user, shown));
  // `total` counts the matches before the page is cut: with 120 matches, offset 100 and limit 50,
  // the page has 20 users and the total is 120.
  return { users, total: found.length };
}

/**
 * A project outside the office gets the same 404 as one that does not exist.
 */
function projectIn({ projects }: Office, id: string): Project {
  const project = projects.find(({ project_id }) => project_id === id);
  if (!project) throw new Refused(404, 'not_found');
  return project;
}

/** Where in a project a role can be granted, apart from the whole of it. */
const placesOf = (project: Project): { at: Pick<Grant, 'site_id' | 'org_unit_id'>; label: string }[] =>
  project.units.length > 0
    ? project.units.map(({ org_unit_id, unit_name }) => ({ at: { org_unit_id }, label: unit_name }))
    : project.sites.map(({ site_id, site_name }) => ({ at: { site_id }, label: site_name }));

/** Replaces the grid's roles at one place, and returns what the administrator should know about it. */
function grantRoles(user: User, project: Project, key: string, wanted: Role[], cadreId: string | undefined): string[] {
  const { project_id } = project;
  // The empty place stands for the whole project. Matching the key against the project's own
  // places means that a grant can never point to a unit or site that the project lacks.
  const at = [{}, ...placesOf(project).map((place) => place.at)].find((place) => placeKey(place) === key);
  const atUnit = key.startsWith('unit:');
  // Thrown before the grants are touched, so a wrong place or a cadre without a unit leaves the
  // account as it was.
  if (!at || (cadreId && !atUnit)) throw new Refused(422, 'invalid_unit');

  // Only what the grid can show at this very place is up for replacement. Roles outside
  // `GRID_ROLES` and grants at other places survive the save.
  const held = user.grants.filter(
    (grant) =>
      grant.project_id === project_id && placeKey(grant) === key && GRID_ROLES.some((role) => role === grant.role),
  );
  // A cadre that was sent wins; otherwise the one recorded at this place is carried over, since
  // the grants that hold it are about to be dropped.
  const cadre = CADRES.find(({ cadre_id }) => cadre_id === cadreId)?.cadre_name ?? held.find((one) => one.cadre)?.cadre;
  // A role that is already held here may stay even in a project without units. `held` was
  // collected before the replacement, so the warning below still judges by the old grants.
  const refused = (role: Role) =>
    project.units.length === 0 && NEED_A_UNIT.includes(role) && !held.some((grant) => grant.role === role);
  // Sending a role twice grants it once.
  const granted = [...new Set(wanted)].filter((role) => !refused(role));
  user.grants = [
    ...user.grants.filter((grant) => !held.includes(grant)),
    ...granted.map((role) => ({ project_id, role, ...at, ...(cadre && { cadre }) })),
  ];
  const lacksCadre = atUnit && !cadre && granted.some((role) => NEED_A_CADRE.includes(role));
  return [
    ...(wanted.some(refused) ? ['Report and supervise were not granted: this project has no units.'] : []),
    ...(lacksCadre ? ['No cadre is recorded for this unit yet.'] : []),
  ];
}

export const addUsers: Routes = (app, practice) => {
  const path = (end = '') => `/api/v1/users${end}`;

  app.get(path(), (c) => {
    const office = officeOf(c, practice);
    const query = queryOf(c, {
      ...listing,
      project: word,
      unit: word,
      enrolment: optional(oneOf('enrolled', 'revoked', 'none')),
      created: optional(oneOf('today', 'yesterday')),
      created_from: day,
      created_to: day,
      email_verified: yesOrNo,
      password_set: yesOrNo,
      passkey: yesOrNo,
    });
    const { project, unit, role, enrolment, created } = query;
    // A project outside the office leaves this list empty rather than being refused, and the unit
    // options below are then empty too.
    const projects = office.projects.filter(({ project_id }) => !project || project_id === project);
    const units = projects.flatMap((one) => one.units.map((own) => ({ ...own, level_name: levelName(one, own) })));
    const unitOf = (id: string | undefined) => units.find(({ org_unit_id }) => org_unit_id === id);
    // One and the same grant must fit both role and unit. The unit filter also takes grants at
    // units that the chosen one covers, but not a grant for a whole project, which has no unit to
    // compare.
    const isWanted = (grant: Grant) => {
      const [above, own] = [unitOf(unit), unitOf(grant.org_unit_id)];
      return (!role || grant.role === role) && (!unit || (!!above && !!own && covers(above, own)));
    };
    // Without an answer the filter lets everybody pass; "no" keeps those for whom the fact is
    // false.
    const is = (answer: string | undefined, fact: boolean) => !answer || (answer === 'yes') === fact;
    // The day is counted in UTC. At 2024-03-01T02:00Z, "yesterday" gives 2024-02-29.
    const preset = created && new Date(practice.now() - (created === 'today' ? 0 : 86_400_000)).toISOString();
    // A preset fills both bounds with the same day and takes precedence over dates that were sent.
    const days = { from: preset?.slice(0, 10) ?? query.created_from, to: preset?.slice(0, 10) ?? query.created_to };
    // Accounts without any grant are listed as long as project, unit and role are all left out.
    // The replies cover all projects of the office, even when the filter names one. No account
    // counts as having a passkey, so "yes" finds nobody.
    const page = pageOf(
      practice,
      office,
      office.projects,
      { ...query, ...days },
      (user) =>
        (!(project || unit || role) || grantsIn(projects, user).some(isWanted)) &&
        (!enrolment || enrolmentOf(practice, user).status === enrolment) &&
        is(query.email_verified, isVerified(user)) &&
        is(query.password_set, !!user.password) &&
        is(query.passkey, false),
    );
    const options = {
      projects: office.projects.map(({ project_id, project_name }) => ({ project_id, project_name })),
      units: units.map(({ org_unit_id, unit_name, level_name }) => ({ org_unit_id, unit_name, level_name })),
    };
    return c.json({ ...page, options });
  });

  app.get(path('/grid'), (c) => {
    // The grid is for administrators: a data manager, who may use the list above, gets 403 here.
    const office = adminOffice(c, practice);
    const query = queryOf(c, { ...listing, project: text(), from: day, to: day });
    const project = projectIn(office, query.project);
    // Without a role filter, people with no role in the project appear as well, so that they can
    // be given one.
    const holdsRole = (user: User) => !query.role || grantsIn([project], user).some(({ role }) => role === query.role);
    const options = {
      mode: project.units.length > 0 ? 'organization' : 'sites',
      units: placesOf(project).map(({ at, label }) => ({ key: placeKey(at), label })),
      cadres: project.units.length > 0 ? CADRES : [],
    };
    return c.json({ ...pageOf(practice, office, [project], query, holdsRole), options });
  });

  app.post(path('/:id/grants'), async (c) => {
    // `adminOffice` is an argument and so runs first: others are refused before the account is
    // looked up.
    const { office, account } = accountOfPath(c, practice, adminOffice(c, practice));
    const sent = await bodyOf(
      c,
      fields({
        project_id: text(),
        unit: text(),
        roles: list(oneOf(...GRID_ROLES)),
        name: optional(anyText),
        phone: optional(anyText),
        active: optional(flag),
        cadre_id: optional(oneOf(...CADRES.map(({ cadre_id }) => cadre_id))),
      }),
    );
    const project = projectIn(office, sent.project_id);
    const email = emailOf(account);
    // A phone that is left out keeps the present number, an empty one removes it, and other text
    // must be readable as a number.
    const phone = sent.phone === undefined ? phoneOf(account) : sent.phone && readPhone(sent.phone);
    // An account has to keep an address or a number, so the phone cannot be removed where there is
    // no e-mail address.
    if (sent.name?.trim() === '' || phone === undefined || !(email || phone)) throw new Refused(422, 'invalid_account');
    // A number without an owner falls back to this account, so both a free number and the
    // account's own pass.
    if (phone && (ownerOf(practice, phone) ?? account) !== account) throw new Refused(409, 'phone_taken');
    if (sent.active === false && account === office.user) throw new Refused(409, 'own_account');

    // Has to be read before `grantRoles`, which may add the first grant.
    const wasNew = account.grants.length === 0 && !account.password;
    // The last step that can refuse the save, which is why name, identifiers and state are changed
    // after it.
    const warnings = grantRoles(account, project, sent.unit, sent.roles, sent.cadre_id);
    account.name = sent.name ?? account.name;
    account.identifiers = [email, phone].filter((identifier): identifier is string => !!identifier);
    if (sent.active !== undefined) account.deactivated = !sent.active;
    // Tests the account and not what was sent, so saving roles for an account that is already
    // inactive does this again.
    if (account.deactivated) {
      endSessions(practice, (session) => session.user_id === account.user_id);
      revokeValid(practice, account, 'enrolment');
    }
    // A code that was issued for a field worker must not open the account that it has become.
    if (!mayScanToSignIn(account)) revokeValid(practice, account, 'sign_in');

    // Holds for the save that gives an account without a password its first role. The next save
    // finds a grant and does not invite again.
    const invited = wasNew && !!email && !account.deactivated && account.grants.length > 0;
    if (invited) account.invited_at = practice.stamp();
    return c.json({ user: accountReply(practice, account, [project]), invited, enrolment_email: 'none', warnings });
  });

  app.get(path('/:id/placement'), (c) => {
    const { office, account } = accountOfPath(c, practice);
    return c.json({ projects: placementOf(practice, account, office.projects) });
  });

  app.get(path('/:id/activity'), (c) => {
    const { office, account } = accountOfPath(c, practice);
    const { state } = practice;
    // `by` names the user to whom an item is credited. It may return undefined or false, as for a
    // draft that is no longer one; neither equals a user id, so the item is not counted.
    const countOf = <Item extends { project_id: string }>(items: Iterable<Item>, by: (item: Item) => unknown) =>
      [...items].filter(
        (item) => by(item) === account.user_id && office.projects.some((one) => one.project_id === item.project_id),
      ).length;
    const cases = countingCases(state);
    const totals = {
      interviews_submitted: countOf(state.interviews.values(), ({ user_id }) => user_id),
      deaths_reported: countOf(state.deaths.values(), ({ registered_by }) => registered_by),
      drafts_in_progress: countOf(state.drafts.values(), ({ status, user_id }) => status === 'draft' && user_id),
      coded: countOf(cases, ({ work }) => work.coder.final?.user_id),
      not_codeable: countOf(cases, ({ work }) => work.not_codeable?.user_id),
      reviewed: countOf(cases, ({ work }) => work.reviewer.final?.user_id),
    };
    // Returning an empty array from `flatMap` drops the item, which filters and maps in one pass.
    const times = [
      ...sessionsOf(practice, account).map((session) => session.last_seen_at),
      ...[...state.deaths.values()].flatMap((one) => (one.registered_by === account.user_id ? one.registered_at : [])),
      ...[...state.drafts.values()].flatMap((one) => (one.user_id === account.user_id ? one.updated_at : [])),
      ...cases.flatMap(({ work }) => work.events).flatMap((one) => (one.user_id === account.user_id ? one.at : [])),
    ];
    return c.json({ totals, last_active_at: latest(times) });
  });
};
