// Which decisions a case allows, and what the lists ask for.
import type { CaseQuery, PossibleDuplicate, SupervisionCase, Tile } from './supervisionApi';

export type CaseAction = 'confirm' | 'reject' | 'duplicate' | 'cancel' | 'reopen' | 'withdraw';

const CAN_CANCEL = ['draft_identity', 'registered', 'scheduled', 'in_progress', 'paused'];
const CAN_REOPEN = ['submitted', 'duplicate', 'cancelled'];
const CAN_BE_DUPLICATE = ['registered', 'scheduled', 'in_progress', 'paused', 'submitted'];
const CANNOT_BE_KEPT = ['duplicate', 'cancelled', 'draft_identity'];

/** In the order of their buttons. */
export function offeredActions(row: SupervisionCase, recordsWithdrawals: boolean): CaseAction[] {
  const { state } = row;
  const isFlagged = Boolean(row.pending_flag);
  const offered: Record<CaseAction, boolean | undefined> = {
    confirm: isFlagged,
    reject: isFlagged,
    duplicate: !isFlagged && CAN_BE_DUPLICATE.includes(state),
    cancel: CAN_CANCEL.includes(state),
    reopen: CAN_REOPEN.includes(state),
    withdraw: state === 'submitted' && recordsWithdrawals && row.can_record_consent_withdrawal,
  };
  return (Object.keys(offered) as CaseAction[]).filter((action) => offered[action]);
}

/** The cases of which `row` may be a duplicate: the server's suggestions first, then the rest of its project. */
export function keptCaseOptions(
  row: SupervisionCase,
  possible: readonly PossibleDuplicate[],
  listed: readonly SupervisionCase[],
): PossibleDuplicate[] {
  const taken = new Set([row.death_id]);
  const ofProject = listed.filter((other) => other.project_id === row.project_id && !other.consent_withdrawn);
  return [...possible, ...ofProject].filter(
    ({ death_id, state }) => !CANNOT_BE_KEPT.includes(state) && !taken.has(death_id) && taken.add(death_id),
  );
}

/** What has waited longest comes first. */
export const tileQuery = (tile: Tile): CaseQuery => ({
  needsDecision: tile === 'needs_decision',
  overdue: tile === 'overdue',
  stuck: tile === 'stuck',
  sort: tile === 'total' ? 'newest' : 'oldest',
});
