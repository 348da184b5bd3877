// An interview as the phone keeps it: the stored envelope, its row, and the pin that names the questionnaire
// definition the interview was started on.
import type { UploadIssue } from './draftHolds';

export type AnswerValue = string | number | boolean | string[] | { [member: string]: unknown } | null | undefined;

/** Question name to answer. */
export type Answers = Record<string, AnswerValue>;

/** Names the exact text of a served questionnaire definition. Its members stand at the top level of an envelope. */
export interface DefinitionPin {
  readonly instrumentVersion: string;
  readonly definitionSha256: string;
  readonly definitionExtensions: readonly string[];
}

export type PinnedDefinitionCode =
  'partial_definition_pin' | 'invalid_definition_pin' | 'current_definition_unavailable' | 'unknown_saved_definition';

export class PinnedDefinitionError extends Error {
  readonly code: PinnedDefinitionCode;
  constructor(code: PinnedDefinitionCode) {
    super(code);
    this.name = 'PinnedDefinitionError';
    this.code = code;
  }
}

const MAX_EXTENSIONS = 16;
const EXTENSION_NAME = /^[a-z][a-z0-9_]{0,31}$/;

/** The SHA-256 that names a definition: in small letters, as everybody compares it. */
export const isDefinitionHash = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** Distinct names of instrument extensions, as a pin and a definition list them. */
export const isExtensionList = (names: unknown): names is string[] =>
  Array.isArray(names) &&
  names.length <= MAX_EXTENSIONS &&
  names.every((name) => typeof name === 'string' && EXTENSION_NAME.test(name)) &&
  new Set(names).size === names.length;

function checkedPin(record: Record<string, unknown>): DefinitionPin {
  const { instrumentVersion, definitionSha256, definitionExtensions: names } = record;
  if (typeof instrumentVersion !== 'string' || instrumentVersion.trim() === '') {
    throw new PinnedDefinitionError('partial_definition_pin');
  }
  if (!isDefinitionHash(definitionSha256) || !isExtensionList(names)) {
    throw new PinnedDefinitionError('invalid_definition_pin');
  }
  return Object.freeze({
    instrumentVersion,
    definitionSha256,
    definitionExtensions: Object.freeze([...names].sort()),
  });
}

/** The pin that a record carries, or null; a partial or malformed pin is an error wherever it is read. */
export function readDefinitionPin(value: unknown): DefinitionPin | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null;
  const hash = Object.hasOwn(value, 'definitionSha256');
  const extensions = Object.hasOwn(value, 'definitionExtensions');
  if (!hash && !extensions) return null;
  if (!hash || !extensions) throw new PinnedDefinitionError('partial_definition_pin');
  return checkedPin(value as Record<string, unknown>);
}

/** A copy of the envelope that carries the pin; without a pin a plain copy. */
export function withDefinitionPin<T extends object>(envelope: T, pin?: DefinitionPin | null): T {
  if (!pin) return { ...envelope };
  const { instrumentVersion, definitionSha256, definitionExtensions } = checkedPin({ ...pin });
  return { ...envelope, instrumentVersion, definitionSha256, definitionExtensions: [...definitionExtensions] };
}

export type WorkflowEvent =
  | 'interview_started'
  | 'identity_saved'
  | 'questionnaire_midpoint'
  | 'review_opened'
  | 'submit_started'
  | 'submitted'
  | 'coding_allocated'
  | 'coding_opened'
  | 'doris_processed'
  | 'initial_saved'
  | 'final_saved';

export interface WorkflowTimelineEvent {
  event: WorkflowEvent;
  /** A time with its offset. */
  at: string;
  elapsed_ms?: number;
}

/** The form engine's draft with what the phone adds to it. Times with an offset unless said otherwise. */
export interface DraftEnvelope {
  schemaVersion: number;
  formVersion: string;
  id: string;
  instrumentId: string;
  instrumentVersion: string;
  currentSection: string;
  /** UTC */
  createdAt: string;
  /** UTC when the phone wrote it, as the server gave it when it came from there. */
  updatedAt: string;
  data: Answers;
  startedAt?: string;
  completedAt?: string;
  deviceClockAt?: string;
  locale?: string;
  translation_version?: number;
  workflowTimelineV1?: WorkflowTimelineEvent[];
  codingTimelineV1?: WorkflowTimelineEvent[];
  reopenedAtV1?: string[];
  definitionSha256?: string;
  definitionExtensions?: string[];
}

export const ONLY_TURNED = 2;

/** A row of `drafts` without its envelope, completion and prefill. */
export interface DraftRow {
  id: string;
  project_id: string | null;
  site_id: string;
  org_unit_id: string | null;
  completed: number;
  updated_at: string;
  death_id: string | null;
  unique_id: string | null;
  client_death_id: string | null;
  upload_issue: UploadIssue | null;
  upload_issue_unique_id: string | null;
  server_draft_id: string | null;
  base_updated_at: string | null;
  /** 1 when the server lacks something of it, `ONLY_TURNED` when that is no more than the page that was turned to. */
  draft_sync_dirty: number;
  /** 1 when the server takes no more changes of it before it is sent. */
  draft_sync_blocked: number;
  /** 1 when it was sent and stayed for its on-phone coding. */
  is_sent?: number;
  /** 1 when the server no longer lists its case: the death was cancelled or counted twice, or its interview is finished. */
  is_case_gone?: number;
}

/** The form's verdict when the interview was completed. */
export interface DraftCompletion {
  valid: boolean;
  issues: { question: string; code: string; message: string }[];
}

export interface CompletedDraft {
  id: string;
  project_id: string | null;
  site_id: string;
  org_unit_id: string | null;
  death_id: string | null;
  client_death_id: string | null;
  base_updated_at: string | null;
  /** JSON of the answers that phone and server had in common then; null when that isn't known. */
  base_answers: string | null;
  draft: DraftEnvelope;
  completion: DraftCompletion | null;
  /** The stored text, for deleting exactly what was sent. */
  envelope: string;
}

/** What a registration says of the deceased. Texts are trimmed and never empty. */
export interface RegisteredDeceased {
  deceased_name?: string | undefined;
  deceased_sex?: string | undefined;
  date_of_death?: string | undefined;
  date_of_birth?: string | undefined;
  /** A year, or year and month. */
  date_of_birth_partial?: string | undefined;
  age_years?: string | undefined;
}

/** What is known before an interview starts: from a case, a registration, the project or the standalone profile. */
export interface InterviewPrefill {
  interviewer?: { name?: string; id?: string; age?: number; sex?: string };
  deceased?: {
    givenNames?: string;
    surname?: string;
    sex?: string;
    dateOfDeath?: string;
    dateOfBirth?: string;
    ageInYears?: number;
  };
  answers?: Answers;
  lockedQuestionNames?: string[];
  /** Added by the phone, so that the interview can follow a correction. */
  registered?: RegisteredDeceased;
}

/** The case or queued registration that a new draft hangs on. */
export interface DraftBinding {
  projectId: string;
  deathId?: string | null | undefined;
  uniqueId?: string | null | undefined;
  clientDeathId?: string | null | undefined;
  prefill?: InterviewPrefill | null | undefined;
}
