/** What the list of reported deaths makes of a row and of the user's rights. */
import type { IdentifierFact } from '../../cases/identifiers/IdentifierFacts';
import { stateLabel } from '../../kit/phone/ui';
import type { SelectOption } from '../../kit/Select';
import { t } from '../../language/i18n';
import type { IntakeContext } from '../../model/access';
import { intakeContextFromAccess } from '../../server/accessSummary';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { canStartDeathInterview, LOCKED_STATES } from '../../store/cases/deathActions';

/**
 * Each named field may be missing, null or undefined, which is why the code below compares flags
 * with true or false outright.
 */
type Fields<Name extends string, Value> = { [Key in Name]?: Value | null | undefined };

/** As the server lists it, unchecked. */
export type CaseListRow = { death_id: string; identifiers?: IdentifierFact[] | undefined } & Fields<
  | ('state' | 'status' | 'unique_id' | 'deceased_name' | 'deceased_sex' | 'date_of_death')
  | ('project_id' | 'site_id' | 'site_name' | 'org_unit_id' | 'unit_name' | 'org_unit_name')
  | ('created_at' | 'updated_at' | 'last_contact_at' | 'next_visit_at')
  | ('va_sid' | 'coding_status' | 'my_draft_id' | 'other_draft_started_at' | 'other_draft_started_by'),
  string
> &
  Fields<'age_years' | 'latitude' | 'longitude', number> &
  Fields<
    | ('code_now' | 'can_interview' | 'other_draft_active' | 'other_complete_interview')
    | ('details_pending' | 'registered_by_me' | 'can_edit_identifiers'),
    boolean
  >;

export type DeathStatus = 'all' | 'to_visit' | 'in_progress' | 'submitted' | 'ready_to_code';

/**
 * 'refused' is not among them, so a refused case counts as submitted in the filter but its draft
 * can still be resumed.
 */
const FINISHED_CASE_STATES = ['completed', 'submitted', 'cancelled', 'closed', 'duplicate', 'not_codeable'];
const WAITING_CASE_STATES = ['registered', 'scheduled', 'not_reachable', 'paused', 'pending'];
const UNDER_WAY_CASE_STATES = ['in_progress', 'draft_identity', 'active'];
const ATTENTION_CASE_STATES = ['not_reachable', 'paused', 'refused'];

const CODING_STATUS_LABELS: ReadonlyMap<unknown, string> = new Map([
  ['awaiting_coding', 'caseStatus_submitted_awaiting_coding'],
  ['in_coding', 'caseStatus_in_coding'],
  ['coded', 'caseStatus_coded'],
  ['not_codeable', 'caseStatus_not_codeable'],
]);

/**
 * An empty state does not fall back to status; null or undefined does.
 */
const stateOf = (row: CaseListRow) => row.state ?? row.status ?? '';
/**
 * Lowers the case of the row's state, so the lists must be in lower case.
 */
const isIn = (states: readonly unknown[], row: CaseListRow) => states.includes(stateOf(row).toLowerCase());

export const unitNameOf = (row: CaseListRow): string => row.unit_name ?? row.org_unit_name ?? '';

/** "To visit" and "In progress" overlap: a waiting case with the user's draft is both. */
export function hasStatus(row: CaseListRow, status: DeathStatus): boolean {
  const submitted = isIn([...FINISHED_CASE_STATES, 'refused'], row) || row.other_complete_interview === true;
  // The user's own draft puts a case under way whatever its state; a colleague's counts for
  // in_progress alone.
  const underWay = isIn(UNDER_WAY_CASE_STATES, row) || Boolean(row.my_draft_id);
  switch (status) {
    case 'all':
      return true;
    case 'ready_to_code':
      return row.code_now === true;
    case 'submitted':
      return submitted;
    case 'in_progress':
      return underWay || row.other_draft_active === true;
    case 'to_visit':
      // A 'paused' case with the user's draft passes as waiting; an 'active' one without a draft
      // does not. An unknown or empty state passes as long as the user has no draft.
      return !submitted && (isIn(WAITING_CASE_STATES, row) || !underWay);
  }
}

/**
 * Gives the state first, then the coding status if it is a known one, then the user's draft. A
 * 'paused' case with a draft gets a warning badge and an accent one, while 'in_progress' gets no
 * draft badge, since its state already says so.
 */
export function deathBadges(row: CaseListRow): { label: string; tone: 'warning' | 'accent' | 'neutral' }[] {
  const underWay = isIn(UNDER_WAY_CASE_STATES, row);
  const tone = isIn(ATTENTION_CASE_STATES, row) ? 'warning' : underWay ? 'accent' : 'neutral';
  const badges: ReturnType<typeof deathBadges> = [{ label: stateLabel(stateOf(row) || 'registered'), tone }];
  const coding = CODING_STATUS_LABELS.get(row.coding_status);
  if (coding) badges.push({ label: t(coding), tone: row.coding_status === 'not_codeable' ? 'warning' : 'neutral' });
  if (row.my_draft_id && !underWay && !isIn(FINISHED_CASE_STATES, row)) {
    badges.push({ label: t('draftInProgress'), tone: 'accent' });
  }
  return badges;
}

export interface DeathRights {
  coder: boolean;
  interviewer: boolean;
  /**
   * Ids of the projects in which the user may register deaths; an id may occur more than once
   * where several sites allow it.
   */
  registerProjects: readonly string[];
}

export type DeathAction = 'code' | 'resume' | 'start' | 'edit' | 'view';

/** In the order shown; the first is the primary one. */
export function deathActions(row: CaseListRow, { coder, interviewer, registerProjects }: DeathRights): DeathAction[] {
  // A missing can_interview counts as permission; false alone takes it away.
  const interviews = interviewer && row.can_interview !== false;
  // A complete interview or pending details close the row to starting and editing, but not to
  // resuming one's own draft.
  const isOpen = row.other_complete_interview !== true && row.details_pending !== true;
  const isFree = isOpen && !row.my_draft_id && row.other_draft_active !== true;
  // For an interviewer without coding or registration rights, a free 'registered' case gives start
  // and view if canStartDeathInterview agrees; with a draft of their own it gives resume and view,
  // as isFree is then false.
  const offered: [DeathAction, boolean][] = [
    ['code', coder && row.code_now === true && typeof row.va_sid === 'string'],
    ['resume', interviews && Boolean(row.my_draft_id) && !isIn(FINISHED_CASE_STATES, row)],
    ['start', interviews && isFree && canStartDeathInterview(stateOf(row))],
    ['edit', isOpen && !isIn(LOCKED_STATES, row) && registerProjects.some((id) => id === row.project_id)],
    ['view', interviews],
  ];
  return offered.filter(([, shown]) => shown).map(([action]) => action);
}

const hasRole = (bootstrap: ClientBootstrap | undefined, ...roles: string[]) =>
  roles.some((role) => bootstrap?.access.roles.includes(role));

export const isCoder = (bootstrap: ClientBootstrap | undefined): boolean =>
  hasRole(bootstrap, 'coder', 'coding_tester');

export const allowsRegistration = ({ web_intake_mode: mode }: IntakeContext): boolean =>
  mode === 'death_register' || mode === 'both';

export const deathRightsOf = (bootstrap: ClientBootstrap | undefined): DeathRights => ({
  coder: isCoder(bootstrap),
  interviewer: bootstrap?.capabilities.intake === true,
  registerProjects: (bootstrap ? intakeContextFromAccess(bootstrap.access, 'register_death') : [])
    .filter(allowsRegistration)
    .map(({ project_id }) => project_id),
});

/**
 * One of the wider roles or is_admin makes this false, as does a missing bootstrap.
 */
export const reporterOnly = (bootstrap: ClientBootstrap | undefined): boolean =>
  hasRole(bootstrap, 'death_reporter') &&
  !bootstrap?.access.is_admin &&
  !hasRole(bootstrap, 'admin', 'interviewer', 'interview_supervisor', 'data_manager');

/**
 * The same project may come from both calls; projectOptionsOf merges the repeats.
 */
export const deathListContext = (bootstrap: ClientBootstrap | undefined): IntakeContext[] =>
  bootstrap
    ? [...intakeContextFromAccess(bootstrap.access), ...intakeContextFromAccess(bootstrap.access, 'register_death')]
    : [];

export function projectOptionsOf(
  contexts: readonly Pick<IntakeContext, 'project_id' | 'project_name'>[],
): SelectOption[] {
  // A repeated id keeps its first position and takes the last name: P 'P1', Q 'South', P 'North'
  // becomes P 'North', Q 'South'.
  const names = new Map(contexts.map(({ project_id, project_name }) => [project_id, project_name || project_id]));
  return [...names].map(([value, label]) => ({ value, label }));
}
