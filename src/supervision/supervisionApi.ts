// The supervision endpoints, for the phone and the browser. Replies are not validated; a list that is missing or null
// counts as empty.
import type { WorkspaceTransport } from '../coding/workspaceApi';
import { withoutNulls } from '../lib/guards';
import { queryString } from '../lib/queryString';
import type { CaseIdentifierEntry } from '../model/identifiers';
import { INTAKE_API } from '../server/api';

export const WITHDRAWAL_CHANNELS = ['contact_form', 'phone', 'in_person', 'email', 'other'] as const;
export const SUPERVISION_STATES = [
  'draft_identity',
  'registered',
  'scheduled',
  'in_progress',
  'paused',
  'not_reachable',
  'refused',
  'submitted',
  'duplicate',
  'cancelled',
] as const;
export const CHOOSE_INTERVIEW_REASONS = [
  'better_quality',
  'more_complete',
  'original_incorrect',
  'switch_back',
] as const;
export const REVISION_REASONS = ['cod_review_requested', 'new_information', 'data_correction'] as const;

export type WithdrawalChannel = (typeof WITHDRAWAL_CHANNELS)[number];
export type ChooseInterviewReason = (typeof CHOOSE_INTERVIEW_REASONS)[number];
export type ReopenReason = (typeof REVISION_REASONS)[number];

export interface PossibleDuplicate {
  death_id: string;
  unique_id: string;
  state: string;
  deceased_name?: string | null;
  date_of_death?: string | null;
}

export interface SupervisionCase extends PossibleDuplicate {
  project_id: string;
  /** A new interview whose registration details are still missing. */
  details_pending?: boolean;
  deceased_sex?: string | null;
  age_years?: number | null;
  created_at?: string | null;
  unit_name?: string | null;
  village_ward?: string | null;
  identifiers?: CaseIdentifierEntry[];
  registered_by_name?: string | null;
  started_by_name?: string | null;
  updated_at?: string | null;
  last_edited_by_name?: string | null;
  last_edited_at?: string | null;
  /** "duplicate"; any other text is a cancel flag. */
  pending_flag?: string | null;
  consent_withdrawn?: boolean;
  consent_withdrawal?: { requested_by: string; requested_on: string; channel: string; note?: string | null } | null;
  can_record_consent_withdrawal?: boolean;
  va_sid?: string | null;
  /** "odk": the interview came from the outside form server, and is revised there. */
  source?: string;
  can_edit_death?: boolean;
  can_edit_identifiers?: boolean;
}

export type Tile = 'needs_decision' | 'overdue' | 'stuck' | 'total';

export interface SupervisionCasePage {
  cases?: SupervisionCase[];
  /** By state. */
  counts?: Record<string, number>;
  tiles?: Record<Tile, number>;
  next_cursor?: string | null;
}

export type EditableInterview = Record<'draft_id' | 'va_sid' | 'project_id' | 'site_id', string>;

export interface SupervisionDetailReply {
  case: SupervisionCase;
  /** Other complete interviews of the death. */
  candidates?: { draft_id: string; interviewer_name: string | null; completed_at: string | null }[];
  visit_note?: { date?: string | null; redacted?: boolean; address?: string | null; remarks?: string | null } | null;
  edit_interview?: EditableInterview | null;
}

export interface CaseAcknowledgement {
  case?: SupervisionCase;
}

export interface ConsentWithdrawalBody {
  requested_by: string;
  /** "YYYY-MM-DD" */
  requested_on: string;
  channel: WithdrawalChannel;
  contact_reference?: string;
  note?: string;
}

export interface ConsentWithdrawal {
  withdrawal_id: string;
  death_id: string;
  unique_id: string;
  project_name: string;
  requested_on: string;
  recorded_at: string;
  channel: string;
  recorded_by_name: string;
  undone: boolean;
}

export interface ConsentWithdrawalPage {
  withdrawals?: ConsentWithdrawal[];
  next_cursor?: string | null;
}

export interface CaseQuery {
  needsDecision?: boolean;
  overdue?: boolean;
  stuck?: boolean;
  /** Empty: any. */
  state?: string;
  visitNotesOnly?: boolean;
  sort?: 'oldest' | 'newest';
  limit?: number;
  cursor?: string | undefined;
}

type Request = WorkspaceTransport;

const BASE = `${INTAKE_API}/supervision`;
const WITHDRAWALS_PER_PAGE = '100';

const casePath = (deathId: string, suffix = '') => `${BASE}/cases/${encodeURIComponent(deathId)}${suffix}`;

/** Null: an identifier that is not issued yet. Missing: the user may not see it. */
const MEANT_NULLS = ['value'];

const read = async <Reply>(request: Request, path: string) => withoutNulls(await request(path), MEANT_NULLS) as Reply;

const act = (request: Request, deathId: string, suffix: string, json: object) =>
  request(casePath(deathId, suffix), { method: 'POST', json }) as Promise<CaseAcknowledgement | undefined>;

export function listCasesPath(query: CaseQuery): string {
  const parameters = queryString({
    needs_decision: query.needsDecision && 'true',
    overdue: query.overdue && 'true',
    stuck: query.stuck && 'true',
    state: query.state,
    visit_note: query.visitNotesOnly && '1',
    sort: query.sort === 'oldest' && 'oldest',
    limit: !!query.limit && String(query.limit),
    cursor: query.cursor,
  });
  return `${BASE}/cases${parameters || '?'}`;
}

export const listCases = (request: Request, query: CaseQuery) =>
  read<SupervisionCasePage>(request, listCasesPath(query));

export const getCaseDetail = (request: Request, deathId: string) =>
  read<SupervisionDetailReply>(request, casePath(deathId));

export async function getPossibleDuplicates(request: Request, deathId: string): Promise<PossibleDuplicate[]> {
  type Reply = { possible_duplicates?: PossibleDuplicate[] };
  return (await read<Reply>(request, casePath(deathId, '/possible-duplicates'))).possible_duplicates ?? [];
}

export const resolveFlag = (request: Request, deathId: string, confirm: boolean, reason: string) =>
  act(request, deathId, '/resolve-flag', { confirm, reason });

export const markDuplicate = (request: Request, deathId: string, keptDeathId: string, reason: string) =>
  act(request, deathId, '/duplicate', { duplicate_of: keptDeathId, reason });

export const cancelCase = (request: Request, deathId: string, reason: string) =>
  act(request, deathId, '/cancel', { reason });

export const reopenCase = (request: Request, deathId: string, reason: string) =>
  act(request, deathId, '/reopen', { reason });

export const recordConsentWithdrawal = (request: Request, deathId: string, withdrawal: ConsentWithdrawalBody) =>
  act(request, deathId, '/consent-withdrawal', { ...withdrawal });

export const undoConsentWithdrawal = (request: Request, deathId: string, reason: string) =>
  act(request, deathId, '/consent-withdrawal/undo', { reason });

export const chooseInterview = (request: Request, deathId: string, draftId: string, reason: ChooseInterviewReason) =>
  act(request, deathId, '/choose-interview', { draft_id: draftId, reason_code: reason });

export const reopenForRevision = (request: Request, vaSid: string, reason: ReopenReason) =>
  request(`${BASE}/submissions/${encodeURIComponent(vaSid)}/reopen-for-revision`, {
    method: 'POST',
    json: { reason_code: reason },
  });

export function listConsentWithdrawals(
  request: Request,
  filter: { projectId?: string; includeUndone?: boolean; cursor?: string | undefined } = {},
) {
  const query = queryString({
    limit: WITHDRAWALS_PER_PAGE,
    project_id: filter.projectId,
    include_undone: filter.includeUndone && '1',
    cursor: filter.cursor,
  });
  return read<ConsentWithdrawalPage>(request, `/api/v1/admin/consent-withdrawals${query}`);
}
