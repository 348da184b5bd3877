/** Who may do what, in words and as pages: read from the user's access summary, for menus, chips and landing pages. */
import { quietly } from '../lib/quietly';
import type { AccessGrant, AccessProject, AccessSite, AccessSummary } from '../model/access';
import type { ClientBootstrap } from '../server/browser/intakeRequests';
import { isInternalPlaceholderUnit } from '../server/orgUnits';

type Translate = (key: string, params?: Readonly<Record<string, unknown>>) => string;
type Params = Readonly<Record<string, string>>;
/** What the rules read of a signed-in user. */
export type Permissions = {
  access: Pick<AccessSummary, 'is_admin' | 'roles' | 'projects' | 'account'>;
  capabilities: Partial<ClientBootstrap['capabilities']>;
};

/** In the order in which roles are listed. */
export const ROLE_LABEL_KEYS = {
  admin: 'role_admin',
  project_pi: 'role_project_pi',
  site_pi: 'role_site_pi',
  data_manager: 'role_data_manager',
  interviewer: 'role_interviewer',
  death_reporter: 'role_death_reporter',
  interview_supervisor: 'role_interview_supervisor',
  coder: 'role_coder',
  coding_tester: 'role_coding_tester',
  reviewer: 'role_reviewer',
  collaborator: 'role_collaborator',
  collaborator_pii: 'role_collaborator_pii',
} as const;

/** Who sees personal data. */
export const PII_ROLES: readonly string[] = [
  'admin',
  'project_pi',
  'site_pi',
  'data_manager',
  'coder',
  'coding_tester',
  'reviewer',
  'interviewer',
  'collaborator_pii',
];
export const STATISTICS_ROLES: readonly string[] = [
  'data_manager',
  'site_pi',
  'project_pi',
  'interview_supervisor',
  'collaborator',
  'collaborator_pii',
  'admin',
];

/** The pages that a role works on, where a visit is remembered. */
export const ROLE_SCREENS: readonly string[] = [
  '/coding',
  '/reviewing',
  '/collection',
  '/death-registration',
  '/mentoring',
  '/statistics',
  '/data',
];

const knownLabelKey = (code: string): string | undefined =>
  Object.hasOwn(ROLE_LABEL_KEYS, code) ? ROLE_LABEL_KEYS[code as keyof typeof ROLE_LABEL_KEYS] : undefined;

export const roleLabelKey = (code: string): string => knownLabelKey(code) ?? ROLE_LABEL_KEYS.collaborator;

/** The code behind a role's name as lists and older records write it. */
export function roleCodeOfLabel(label: string): string | null {
  const name = label.trim().toLowerCase();
  if (name === 'viewer') return 'collaborator';
  if (name === 'viewer (with pii)') return 'collaborator_pii';
  return Object.keys(ROLE_LABEL_KEYS).find((code) => code.replaceAll('_', ' ') === name) ?? null;
}

const hasAny = (roles: readonly string[], wanted: readonly string[]) => wanted.some((role) => roles.includes(role));

// Grants in words

type Sites = readonly Pick<AccessSite, 'site_id' | 'site_name'>[] | null | undefined;

const siteName = ({ site_id = '' }: AccessGrant, sites: Sites) =>
  sites?.find((site) => site.site_id === site_id)?.site_name || site_id;

/** The place that a grant is for; none when it covers the whole project, for which the server has a site of its own. */
function grantArea(grant: AccessGrant, sites: Sites): string | undefined {
  if (grant.scope === 'org_unit') return grant.unit_name || grant.org_unit_id || '';
  if (grant.scope === 'project' || isInternalPlaceholderUnit(grant.site_id)) return undefined;
  const name = siteName(grant, sites);
  return isInternalPlaceholderUnit(name) ? undefined : name;
}

export function grantScope(grant: AccessGrant, sites: Sites, t: Translate): string {
  const area = grantArea(grant, sites);
  if (area === undefined) return t('homeScopeProject');
  return grant.scope === 'org_unit' ? t('homeScopeUnit', { unit: area }) : t('homeScopeSite', { site: area });
}

function grantLine(role: string, scope: string, suffix: string, t: Translate): string {
  const key = knownLabelKey(role);
  return t('homeRoleWithScope', { role: key ? t(key) : role, scope }) + suffix;
}

const inactiveSuffix = ({ active }: AccessGrant, t: Translate) => (active ? '' : t('homeRoleInactiveSuffix'));

export const describeProjectGrant = (grant: AccessGrant, sites: Sites, t: Translate): string =>
  grantLine(grant.role, grantScope(grant, sites, t), inactiveSuffix(grant, t), t);

interface GrantRow {
  role: string;
  scope: string;
  suffix: string;
  line: string;
}

/** One row for each role, and one more for its grants that are not in force yet. */
export function describeProjectGrantRows(
  grants: readonly AccessGrant[] | null | undefined,
  sites: Sites,
  t: Translate,
): GrantRow[] {
  const rows = new Map<string, [AccessGrant, ...AccessGrant[]]>();
  for (const grant of grants ?? []) {
    const key = `${grant.role}:${grant.active ? 1 : 0}`;
    const row = rows.get(key);
    if (row) row.push(grant);
    else rows.set(key, [grant]);
  }
  return [...rows.values()].map((row) => {
    const [first] = row;
    const areas = row.map((grant) => grantArea(grant, sites));
    const named = new Set(areas.filter(Boolean));
    const scope = areas.includes(undefined)
      ? t('homeScopeProject')
      : named.size > 1
        ? t('homeScopeUnit', { unit: [...named].join(', ') })
        : grantScope(first, sites, t);
    const suffix = inactiveSuffix(first, t);
    return { role: first.role, scope, suffix, line: grantLine(first.role, scope, suffix, t) };
  });
}

export const describeProjectGrants = (
  grants: readonly AccessGrant[] | null | undefined,
  sites: Sites,
  t: Translate,
): string[] => describeProjectGrantRows(grants, sites, t).map(({ line }) => line);

// Where a user may go

interface ProjectAction {
  key: string;
  labelKey: string;
  pathname: string;
  params?: Params;
}

export function projectActionItems(
  { project_id, has_tree, actions, grants }: Pick<AccessProject, 'project_id' | 'has_tree' | 'actions' | 'grants'>,
  roles: readonly string[],
): ProjectAction[] {
  const interviews = actions.interview.length > 0;
  const registers = actions.register_death.length > 0;
  const active = grants.filter((grant) => grant.active);
  const codesAs = (...wanted: string[]) => active.some(({ role, codes }) => wanted.includes(role) && codes !== false);
  const supervises = active.some(
    ({ role, scope }) =>
      ['interview_supervisor', 'data_manager', 'project_pi'].includes(role) ||
      (role === 'site_pi' && scope === 'org_unit'),
  );
  const project = { project: project_id };
  const items: [boolean, ProjectAction][] = [
    [registers, { key: 'registerDeath', labelKey: 'registerDeath', pathname: '/death-registration' }],
    [
      registers && !interviews,
      {
        key: 'myRegisteredDeaths',
        labelKey: 'myRegisteredDeaths',
        pathname: '/death-registration',
        params: { view: 'mine' },
      },
    ],
    [interviews, { key: 'collection', labelKey: 'navCollection', pathname: '/collection' }],
    [codesAs('coder', 'coding_tester'), { key: 'coding', labelKey: 'navCoding', pathname: '/coding', params: project }],
    [codesAs('reviewer'), { key: 'reviewing', labelKey: 'navReview', pathname: '/reviewing', params: project }],
    [
      supervises && hasAny(roles, ['interview_supervisor', 'data_manager']),
      {
        key: 'supervision',
        labelKey: 'homeCtaNeedsDecision',
        pathname: '/death-registration',
        params: { view: 'mine', preset: 'supervision' },
      },
    ],
    [has_tree, { key: 'organization', labelKey: 'navOrganization', pathname: '/organization' }],
  ];
  return items.filter(([offered]) => offered).map(([, item]) => item);
}

export function isMentoring({ access, capabilities }: Permissions): boolean {
  const mentor = access.account?.mentor;
  return capabilities.mentoring === true || mentor?.member === true || (mentor?.admin_of.length ?? 0) > 0;
}

/** The role pages that the user may open, the first being the one to start on. */
export function roleScreens(user: Permissions): string[] {
  const { access, capabilities } = user;
  const screens: [boolean | undefined, string][] = [
    [hasAny(access.roles, ['coder', 'coding_tester']), '/coding'],
    [access.roles.includes('reviewer'), '/reviewing'],
    [capabilities.intake, '/collection'],
    [capabilities.registerDeath || capabilities.registeredDeaths || capabilities.supervision, '/death-registration'],
    [isMentoring(user), '/mentoring'],
  ];
  return screens.filter(([allowed]) => allowed).map(([, path]) => path);
}

export const hasAnyRoleOrProject = (user: Permissions): boolean =>
  user.access.is_admin || isMentoring(user) || user.access.roles.length > 0 || user.access.projects.length > 0;

export const statisticsAllowed = ({ access }: Pick<Permissions, 'access'>): boolean =>
  access.is_admin || hasAny(access.roles, STATISTICS_ROLES);

interface DataAccess {
  allowed: boolean;
  manage: boolean;
  /** Personal data is left out. */
  redacted: boolean;
}

export function dataAccess({ access: { is_admin, roles } }: Pick<Permissions, 'access'>): DataAccess {
  const manage = is_admin || hasAny(roles, ['admin', 'data_manager']);
  return {
    allowed: manage || hasAny(roles, ['collaborator', 'collaborator_pii']),
    manage,
    redacted: !is_admin && !hasAny(roles, PII_ROLES),
  };
}

/** A page of the server, not of the app. */
export const caseViewPath = ({ manage }: Pick<DataAccess, 'manage'>, id: string): string =>
  `${manage ? '/data-management/view' : '/coding/area'}/${encodeURIComponent(id)}`;

const SERVER_PAGES: Readonly<Record<string, string>> = { '/area/': '/statistics', '/data-management/': '/data' };

/** Where the user starts: on the page visited last, as long as it is still theirs. */
export function homeLanding(user: Permissions, lastPath?: string): string | undefined {
  const pages = roleScreens(user);
  if (statisticsAllowed(user)) pages.push('/statistics');
  if (dataAccess(user).allowed) pages.push('/data');
  const last = lastPath && (SERVER_PAGES[lastPath] ?? lastPath);
  return pages.find((page) => page === last) ?? pages[0];
}

// What the browser remembers. Where it has no storage, or on the phone, every visit is the first.

const LAST_VISIT = 'tamsel.lastVisit.';
const HOME_LANDED = 'tamsel.homeLanded.';

export const rememberVisit = (userId: string, path: string): void =>
  quietly(() => localStorage.setItem(LAST_VISIT + userId, path));

export const readLastVisit = (userId: string): string | undefined =>
  quietly(() => localStorage.getItem(LAST_VISIT + userId)) ?? undefined;

/** True the first time that the user comes home in this browser session. */
export const claimFirstHomeLoad = (userId: string): boolean =>
  quietly(() => {
    if (sessionStorage.getItem(HOME_LANDED + userId) !== null) return false;
    sessionStorage.setItem(HOME_LANDED + userId, '1');
    return true;
  }) ?? true;

export const resetFirstHomeLoad = (): void =>
  quietly(() => {
    const keys = Array.from({ length: sessionStorage.length }, (_, index) => sessionStorage.key(index));
    for (const key of keys) if (key?.startsWith(HOME_LANDED)) sessionStorage.removeItem(key);
  });

/** Leaves the app for a page of the server, such as its admin console. */
export function openServerPage(userId: string, path: string): void {
  rememberVisit(userId, path);
  window.location.assign(path);
}
