// What supervisors keep about a registered death, beside its registration.

export const CHANNELS = ['contact_form', 'phone', 'in_person', 'email', 'other'] as const;

export interface Withdrawal {
  withdrawal_id: string;
  requested_by: string;
  requested_on: string;
  channel: (typeof CHANNELS)[number];
  contact_reference: string | null;
  note: string | null;
  recorded_by: string;
  recorded_at: string;
  undone: boolean;
}

export interface Oversight {
  /** What waits for a supervisor's decision. */
  flag?: 'duplicate' | 'cancel' | null;
  /** The case that stays. */
  duplicate_of?: string | null;
  /** Left by an interviewer who found nobody to interview. */
  visit_note?: { date: string; address: string; remarks: string };
  edited?: { user_id: string; at: string };
  /** The oldest first; all but the last are undone. */
  withdrawals?: Withdrawal[];
  /** The oldest first. */
  decisions?: { decision: string; reason: string; user_id: string; at: string }[];
}

/** The withdrawal of consent that seals the case. */
export const withdrawalOf = (death: { oversight?: Oversight }): Withdrawal | undefined =>
  death.oversight?.withdrawals?.find(({ undone }) => !undone);
