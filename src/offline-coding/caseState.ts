// What the screen of a local case holds, and what follows from it.
import { isLocalSmartVaCurrent, type LocalSmartVaResult } from '../engines/smartva/resultStore';
import type { AccountRecord } from '../model/account';
import { canUseOfflineCoding } from '../server/variant';
import type { OpenedOfflineCase } from './openedCase';

export interface CaseState {
  opened?: OpenedOfflineCase | undefined;
  /** While it stands, the case is closed and free to be sent. */
  error: string;
  /** An upload holds the draft. */
  beingSent: boolean;
  /** "blocked": the engine has failed so often that only the coder may start it again. */
  doris: 'idle' | 'starting' | 'ready' | 'blocked';
  /** The coder chose to change a standalone case that is coded already. */
  revising: boolean;
  smartvaRow: LocalSmartVaResult | null;
  /** The answers against which the row is judged. */
  smartvaHash: string | null;
  /** Unknown until probed; "failed": it is installed but didn't start. */
  smartvaEngine?: { version: string } | 'unavailable' | 'failed' | undefined;
  smartvaBusy: boolean;
  smartvaMessage: string;
}

export type ChangeState = (changes: Partial<CaseState>) => void;

export const CLOSED: CaseState = {
  error: '',
  beingSent: false,
  doris: 'idle',
  revising: false,
  smartvaRow: null,
  smartvaHash: null,
  smartvaBusy: false,
  smartvaMessage: '',
};

export const hasOfflineAccess = ({ opened }: CaseState, account: AccountRecord): boolean =>
  opened !== undefined && canUseOfflineCoding(account, opened.projectId);

export const isViewing = ({ opened, revising }: CaseState, account: AccountRecord): boolean =>
  account.standalone === true && opened?.coding?.status === 'coded' && !revising;

export const requiresNarrativeQuality = ({ opened }: CaseState, account: AccountRecord): boolean =>
  opened !== undefined &&
  !account.standalone &&
  account.offline_coding_quality?.[opened.projectId]?.narrative_qa === true;

export const smartVaVersion = ({ smartvaEngine }: CaseState): string | undefined =>
  typeof smartvaEngine === 'object' ? smartvaEngine.version : undefined;

/** The stored result, if this engine computed it from these answers and options. */
export function currentSmartVa(state: CaseState): LocalSmartVaResult | undefined {
  const { opened, smartvaRow: row, smartvaHash } = state;
  const isCurrent = isLocalSmartVaCurrent(
    row,
    smartvaHash,
    opened?.smartvaOptions?.optionsDigest,
    smartVaVersion(state),
  );
  return isCurrent && row?.status === 'ready' ? row : undefined;
}
