/** Which bars and tabs a page has and where they lead: on the phone by account, in the browser by the user's roles. */
import type { AccessTraining } from '../model/access';
import type { AccountRecord } from '../model/account';
import { TRAINING_INTERVIEW_HOME, TRAINING_REPORTING_ROUTE, TRAINING_ROUTES, trainingAreas } from '../server/training';
import { canUseOnlineCoding, isOrvoPhone } from '../server/variant';
import { type Permissions, ROLE_SCREENS, roleScreens, statisticsAllowed } from './roles';

export type RouteParams = Readonly<Record<string, string | readonly string[] | undefined>>;
type Params = Readonly<Record<string, string>>;

export const SUPERVISION_ROUTE = '/supervision';
export const SUPERVISOR_REVISION_ROUTE = '/supervisor-revision';
/** The parameter `by` of "/register" when a supervisor corrects a death. */
export const SUPERVISOR_EDIT = 'supervisor';

/** A path as all rules here compare it. */
export const routeOf = (pathname: string): string => pathname.replace(/\/$/, '') || '/';

/** A parameter can come repeated; the first one counts. */
export function routeParam(params: RouteParams, name: string): string | undefined {
  const value = params[name];
  return typeof value === 'string' || value === undefined ? value : value[0];
}

export const canTryDorisDemo = (): boolean => isOrvoPhone();

// The phone

export const NATIVE_HEADERLESS_ROUTES: readonly string[] = ['/sign-in', '/enrol', '/unlock', '/pin-setup'];
export const NATIVE_IMMERSIVE_ROUTES: readonly string[] = ['/form', '/revision'];

export interface NativeTab {
  key: 'home' | 'interviews' | 'register' | 'code' | 'review' | 'sync';
  labelKey: string;
  /** Without one, a press opens the sync sheet. */
  route?: string;
  params?: Params;
}

const INTERVIEWS = { view: 'interviews' };

/** Shows this part of the interviews, also to a user who has turned to another one in their list since the last time. */
export const interviewsParams = (filter: string) => ({ ...INTERVIEWS, filter, asked: String(Date.now()) });

export const homeRoute = (account?: AccountRecord | null): '/standalone' | '/worklist' =>
  account?.standalone ? '/standalone' : '/worklist';

export function nativeTabs(account?: AccountRecord | null): NativeTab[] {
  const route = homeRoute(account);
  const home: NativeTab = { key: 'home', labelKey: 'home', route };
  const interviews: NativeTab = { key: 'interviews', labelKey: 'tabInterviews', route, params: INTERVIEWS };
  if (account?.standalone) return [home, interviews];
  const tabs = [home];
  if (account?.collection_access === true) tabs.push(interviews);
  if (account?.registration_access === true)
    tabs.push({ key: 'register', labelKey: 'tabRegister', route: '/register' });
  if (account && !account.needs_sign_in && !account.access_blocked) {
    if (canUseOnlineCoding(account)) tabs.push({ key: 'code', labelKey: 'tabCode', route: '/coding' });
    if (account.reviewing_access === true) tabs.push({ key: 'review', labelKey: 'tabReview', route: '/reviewing' });
  }
  return [...tabs, { key: 'sync', labelKey: 'tabSync' }];
}

export function activeNativeTab(route: string, params: RouteParams = {}): NativeTab['key'] | undefined {
  switch (route) {
    case '/standalone':
    case '/worklist':
      return routeParam(params, 'view') === 'interviews' ? 'interviews' : 'home';
    case '/case':
      return 'interviews';
    case '/register':
      return 'register';
    case '/coding':
      return 'code';
    case '/reviewing':
      return 'review';
    case '/workspace': {
      const mode = routeParam(params, 'mode');
      return mode === 'coding' ? 'code' : mode === 'reviewing' ? 'review' : undefined;
    }
    default:
      return undefined;
  }
}

/** How the router gets to a tab: back down to a screen that is already there, or on top, or in place of the current one. */
export function tabMove(
  { route = '' }: Pick<NativeTab, 'route'>,
  firstRoute: string | undefined,
  stackRouteNames: readonly string[],
  fromTabRoot: boolean,
): 'dismissTo' | 'push' | 'replace' {
  if (route === firstRoute || stackRouteNames.includes(route.slice(1))) return 'dismissTo';
  return fromTabRoot ? 'push' : 'replace';
}

export const isNativeTabRoot = (route: string, account?: AccountRecord | null): boolean =>
  route === '/' || nativeTabs(account).some((tab) => tab.route === route);

export const isPreLoginRoute = (route: string): boolean => NATIVE_HEADERLESS_ROUTES.includes(route);

/** Before the sign-in the header is rendered too, with fewer things in it. */
export const showNativeHeader = (route: string): boolean =>
  !isPreLoginRoute(route) && !NATIVE_IMMERSIVE_ROUTES.includes(route);

export const showNativeBackTitle = (route: string, account?: AccountRecord | null): boolean =>
  showNativeHeader(route) && !isNativeTabRoot(route, account);

interface TabBarSituation {
  pathname: string;
  userId: string | null | undefined;
  unlocked: boolean;
  keyboardOpen: boolean;
}

export const showNativeTabs = ({ pathname, userId, unlocked, keyboardOpen }: TabBarSituation): boolean =>
  Boolean(userId) && unlocked && !keyboardOpen && pathname !== '/' && showNativeHeader(pathname);

// The browser

export const HEADERLESS_ROUTES: readonly string[] = [...NATIVE_HEADERLESS_ROUTES, '/register'];

export interface NavEntry {
  key: string;
  labelKey: string;
  route?: string;
  params?: Params;
  children?: NavEntry[];
  /** A page of the server, outside the app. */
  serverPath?: string;
}

export type NavigationUser = Permissions & { access: { training?: AccessTraining | null | undefined } };

const entry = (route: string, labelKey: string, more: Partial<NavEntry> = {}): NavEntry => ({
  key: route,
  labelKey,
  route,
  ...more,
});

const TRAINING_LABELS: Readonly<Record<string, string>> = {
  interview: 'trainingInterview',
  coding: 'trainingCoding',
  review: 'trainingReview',
};

const trainingEntries = (areas: readonly string[]): NavEntry[] =>
  areas.flatMap((area) => {
    const labelKey = TRAINING_LABELS[area];
    return labelKey ? [entry(TRAINING_ROUTES[area as keyof typeof TRAINING_ROUTES], labelKey)] : [];
  });

function deathsParams({ capabilities }: Permissions): Pick<NavEntry, 'params'> {
  if (capabilities.registeredDeaths || capabilities.intake) return { params: { view: 'mine' } };
  return capabilities.supervision ? { params: { view: 'mine', preset: 'supervision' } } : {};
}

export function navEntries(user: NavigationUser): { primary: NavEntry[]; more: NavEntry[] } {
  const { access } = user;
  const screens = roleScreens(user);
  const areas = trainingAreas(access);
  const isAdmin = access.is_admin || access.roles.includes('admin');
  const hasRole = (...roles: string[]) => roles.some((role) => access.roles.includes(role));
  const offered = (entries: [boolean, NavEntry][]) => entries.filter(([shown]) => shown).map(([, item]) => item);
  return {
    primary: offered([
      [true, entry('/', 'home')],
      [screens.includes('/death-registration'), entry('/death-registration', 'navDeaths', deathsParams(user))],
      [screens.includes('/collection'), entry('/collection', 'navVaInterview')],
      [screens.includes('/coding'), entry('/coding', 'navVaCode')],
      [screens.includes('/reviewing'), entry('/reviewing', 'navVaReview')],
      [statisticsAllowed(user), entry('/statistics', 'navStatistics')],
      [areas.length > 0, entry('/training', 'navTraining', { children: trainingEntries(areas) })],
    ]),
    more: offered([
      [true, entry('/organization', 'navOrg')],
      [isAdmin || hasRole('project_pi', 'data_manager'), entry('/users', 'navUsers')],
      [true, entry('/settings', 'navSettings')],
      [screens.includes('/mentoring'), entry('/mentoring', 'navMentoring')],
      [screens.includes('/mentoring') || isAdmin || hasRole('data_manager'), entry('/mentor-view', 'navMentorView')],
      [isAdmin, entry('/withdrawn-cases', 'navWithdrawnCases')],
      [isAdmin, { key: '/admin/', labelKey: 'homeAdminConsole', serverPath: '/admin/' }],
    ]),
  };
}

const isAtOrBelow = (route: string, page: string) => route === page || route.startsWith(`${page}/`);

const PAGES_WITH_ENTRY = [...ROLE_SCREENS, '/organization', '/users', '/settings', '/withdrawn-cases'];

function workspaceTab(params: RouteParams): string | undefined {
  const training = routeParam(params, 'training')?.trim() === '1';
  switch (routeParam(params, 'mode')?.trim()) {
    case 'coding':
      return training ? TRAINING_ROUTES.coding : '/coding';
    case 'reviewing':
      return training ? TRAINING_ROUTES.review : '/reviewing';
    default:
      return undefined;
  }
}

/** The menu entry that a page belongs to. */
export function activeTab(route: string, params: RouteParams = {}): string | undefined {
  if (route === '/') return route;
  if (route === '/workspace') return workspaceTab(params);
  if (isAtOrBelow(route, '/training')) {
    if (route === TRAINING_REPORTING_ROUTE) return TRAINING_INTERVIEW_HOME;
    return Object.values(TRAINING_ROUTES).find((page) => isAtOrBelow(route, page)) ?? '/training';
  }
  if (['/worklist', '/interview', '/case', '/form'].includes(route)) return '/collection';
  return PAGES_WITH_ENTRY.find((page) => isAtOrBelow(route, page));
}

export const showBottomTabs = (route: string, params: RouteParams = {}): boolean =>
  !HEADERLESS_ROUTES.includes(route) &&
  route !== '/interview' &&
  !(route === '/workspace' && routeParam(params, 'vaSid')?.trim());
