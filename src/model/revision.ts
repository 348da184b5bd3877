// Changes to an interview that the server has already received.
import type { Answers, DraftCompletion, DraftEnvelope, InterviewPrefill } from './draft';

/** One submitted interview as the server lists it for revision. */
export interface SubmittedDraftSummary {
  draft_id: string;
  project_id: string;
  site_id: string;
  /** The submission; revisions are sent there. */
  va_sid: string;
  death_id: string | null;
  status: 'submitted';
  unique_id?: string | undefined;
  deceased_name?: string | undefined;
  current_section?: string | null | undefined;
  updated_at?: string | undefined;
  instrument_code?: string | undefined;
  instrument_version?: string | undefined;
}

export type RevisionReason = 'interviewer_correction' | 'respondent_correction' | 'more_information' | 'finish_partial';

/** What the phone remembers of how the interview was taken; other members pass unchanged. */
export interface RevisionConfig {
  projectId?: string | undefined;
  locale?: string | undefined;
  instrumentCode?: string | undefined;
  translationVersion?: number | undefined;
  enabledExtensions?: string[] | undefined;
  [member: string]: unknown;
}

/** `attention`: refused or damaged; the interviewer reopens or discards it. */
export type RevisionState = 'editing' | 'ready' | 'attention';

/** The refusal code of a revision that would have undone somebody else's correction. */
export const REVISION_OVERTAKEN = 'revision_overtaken';

export interface RevisionRow extends SubmittedDraftSummary {
  envelope: DraftEnvelope;
  prefill: InterviewPrefill;
  config?: RevisionConfig | undefined;
  /** Of the answers that the server has. */
  original_answers_sha256: string | null;
  original_outcome: string | null;
  /** The answers with that hash: what differs is the interviewer's own. Missing in rows of earlier versions. */
  original_answers?: Answers | undefined;
  /** Of earlier versions of this revision: each may have reached the server although no reply came back. */
  sent_hashes?: string[] | undefined;
  reason_code: RevisionReason | null;
  completion: DraftCompletion | null;
  /** The answers as they are sent, with their hash; null while they may still change. */
  frozen_json: string | null;
  answers_sha256: string | null;
  state: RevisionState;
  refusal_code: string | null;
  updated_at: string;
}

export type InterviewOutcome = 'completed' | 'partially_completed' | 'respondent_unavailable' | 'refused';

/** Revised answers, frozen for sending. After a lost reply the very same snapshot can be sent again. */
export interface RevisionSnapshot {
  vaSid: string;
  reasonCode: RevisionReason | 'supervisor_correction';
  /** Sent as text, because the hash is that of exactly these characters. */
  answersJson: string;
  answersSha256: string;
  completion: DraftCompletion;
  draft: {
    startedAt?: string;
    completedAt: string;
    instrumentVersion: string;
    definitionSha256?: string;
    definitionExtensions?: string[];
  };
  /** The caller's count of edits when the snapshot was taken. */
  generation: number;
}

export interface RevisionAcknowledgement {
  /** False: stored, but the answers that coding uses are the same as before. */
  changed: boolean;
  va_sid: string;
  answers_sha256: string;
  payload_version_id: string;
  outcome: InterviewOutcome;
  workflow_state: string;
}
