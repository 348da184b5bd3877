/** What an account store still has to send, as the sync sheet lists it. */
export type UnsentKind = 'interview' | 'attachment' | 'registration' | 'attempt' | 'visit' | 'revision';
export type UnsentState = 'ready' | 'waiting' | 'attention';

export interface UnsentItem {
  /** One key space for all kinds: a prefix for the kind, then the record's id. */
  key: string;
  kind: UnsentKind;
  title: string;
  state: UnsentState;
  /** The reference or code of what went wrong. */
  error?: string | undefined;
  /** The server's own words for a refusal. */
  reason?: string | undefined;
  /** Where a refused contact or visit is corrected or discarded; its case may have left every list. */
  deathId?: string | undefined;
}

export interface UnsentWorkSummary {
  unsent: number;
  unsentFiles: number;
  attention: number;
  /** Interviews and revisions that are still being worked on. */
  inProgress: number;
  /** Not necessarily all of them; those that need attention come first. */
  items: UnsentItem[];
}
