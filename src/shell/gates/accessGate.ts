/** Whether an account may open a page now, and what stands in its place if not. */
import type { AccountRecord } from '../../model/account';
import type { ClockLevel } from '../../server/phoneClock';
import { canUseOfflineCoding, canUseOnlineCoding } from '../../server/variant';
import { SUPERVISION_ROUTE, SUPERVISOR_EDIT, SUPERVISOR_REVISION_ROUTE } from '../navigation';

const COLLECTION_ROUTES: readonly string[] = ['/case', '/collection', '/form', '/interview', '/revision'];
const REGISTRATION_ROUTES: readonly string[] = ['/death-registration', '/register'];
const OFFLINE_CODING_ROUTES: readonly string[] = ['/offline-coding', '/engine-check'];
const SUPERVISION_ROUTES: readonly string[] = [SUPERVISION_ROUTE, SUPERVISOR_REVISION_ROUTE];
/** Here the phone's time goes into records. */
const CLOCK_BLOCK_ROUTES: readonly string[] = ['/death-registration', '/register', '/form', '/interview', '/revision'];

/** A page's path from its file's name, such as "training/coding/index" or "(group)/case". */
export const pathOfRouteFile = (name: string): string =>
  `/${name
    .split('/')
    .filter((segment) => segment !== '' && !/^\(.*\)$/.test(segment))
    .join('/')}`;

interface Page {
  path: string;
  mode?: string | undefined;
  by?: string | undefined;
}

const isReviewing = ({ path, mode }: Page) => path === '/reviewing' || (path === '/workspace' && mode === 'reviewing');
const isCoding = ({ path, mode }: Page) => path === '/coding' || (path === '/workspace' && mode !== 'reviewing');

const isSupervisorEdit = ({ path, by }: Page) => path === '/register' && by === SUPERVISOR_EDIT;

/** Here nothing can be done without the server, so its maintenance closes these pages and no others. */
export function needsServer(page: Page, { collection_access, registration_access }: AccountRecord): boolean {
  if (page.path === '/worklist') return !collection_access && !registration_access;
  return isCoding(page) || isReviewing(page) || SUPERVISION_ROUTES.includes(page.path) || isSupervisorEdit(page);
}

/** Work that waits until the user has signed in again, accepted the terms or is let in by the server. */
export const isPending = ({ needs_sign_in, terms_required, access_blocked }: AccountRecord): boolean =>
  Boolean(needs_sign_in || terms_required || access_blocked);

export interface GateSituation extends Page {
  view?: string | undefined;
  ready: boolean;
  standaloneAvailable: boolean;
  /** The account that the page is for. */
  account: AccountRecord | undefined;
  unlocked: boolean;
  clockLevel: ClockLevel;
  orvo: boolean;
}

type GateDecision =
  | { show: 'screen'; clockBlock: boolean }
  | { show: 'loading' | 'sign out first' | 'home' | 'pending work' | 'access check' }
  | { show: 'redirect'; pathname: string; params: Record<string, string> };

/** The first rule that fits decides. Access that no summary has told yet is unknown, not refused. */
export function gateDecision(situation: GateSituation): GateDecision {
  const { path, account, ready, standaloneAvailable, clockLevel } = situation;
  if (!ready) return { show: 'loading' };
  if (!standaloneAvailable && (path === '/standalone-setup' || account?.standalone)) return { show: 'sign out first' };

  const coding = isCoding(situation);
  const reviewing = isReviewing(situation);
  const collection = COLLECTION_ROUTES.includes(path);
  const registration = REGISTRATION_ROUTES.includes(path);
  const offlineCoding = OFFLINE_CODING_ROUTES.includes(path);
  const supervision = SUPERVISION_ROUTES.includes(path);
  const worklist = path === '/worklist';
  if (!(coding || reviewing || collection || registration || offlineCoding || supervision || worklist)) {
    return { show: 'screen', clockBlock: false };
  }
  if (!account) return { show: 'home' };

  const userId = account.user_id;
  const redirect = (pathname: string, params = {}): GateDecision => ({
    show: 'redirect',
    pathname,
    params: { userId, ...params },
  });
  const whenUnlocked = (then: GateDecision) => (situation.unlocked ? then : redirect('/unlock'));
  const clockBlock = !account.standalone && clockLevel === 'block' && CLOCK_BLOCK_ROUTES.includes(path);
  const screen = whenUnlocked({ show: 'screen', clockBlock });
  const orHome = (allowed: boolean): GateDecision => (allowed ? screen : { show: 'home' });

  if (worklist && account.standalone) {
    return redirect('/standalone', situation.view === 'interviews' ? { view: 'interviews' } : {});
  }
  if (offlineCoding) return orHome(situation.orvo && canUseOfflineCoding(account));
  // A supervisor's correction exists only on its screen; during maintenance it waits there, under the page that says so.
  const waits = path === SUPERVISOR_REVISION_ROUTE || isSupervisorEdit(situation);
  const isInMaintenance = Boolean(account.access_blocked) && needsServer(situation, account) && !waits;
  if (account.needs_sign_in || account.terms_required || isInMaintenance) return { show: 'pending work' };
  // The review queue opens reviewed cases read-only too.
  const isReadByReviewer = path === '/workspace' && situation.mode === 'view' && account.reviewing_access === true;
  if (coding) return orHome(canUseOnlineCoding(account) || isReadByReviewer);
  if (reviewing) return orHome(account.reviewing_access === true);

  const collects = account.collection_access;
  const registers = account.registration_access;
  const supervises = account.supervision_access === true;
  const codes = account.coding_access === true || account.reviewing_access === true;
  if (supervision || isSupervisorEdit(situation)) return orHome(supervises);
  if (worklist && !collects && !registers) {
    if (codes) return { show: 'pending work' };
    if (supervises) return whenUnlocked(redirect(SUPERVISION_ROUTE));
  }
  if (collection ? collects : registration ? registers : collects || registers) return screen;
  if (collects === false && (collection || registers === false)) return { show: 'pending work' };
  return { show: 'access check' };
}

/** Whether the server has to be asked before this page can be decided on. */
export function needsAccessRefresh({ path, mode }: Page, account: AccountRecord | undefined): boolean {
  if (!account || account.standalone) return false;
  const worklist = path === '/worklist';
  const needed: [boolean, boolean | undefined][] = [
    [worklist || COLLECTION_ROUTES.includes(path), account.collection_access],
    [worklist || REGISTRATION_ROUTES.includes(path), account.registration_access],
    [worklist || isCoding({ path, mode }), account.coding_access],
    [worklist || isReviewing({ path, mode }), account.reviewing_access],
    [worklist || SUPERVISION_ROUTES.includes(path), account.supervision_access],
  ];
  return needed.some(([needs, flag]) => needs && flag === undefined);
}
