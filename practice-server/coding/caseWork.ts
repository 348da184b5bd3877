import type { Json } from '../checks';

// What coders and reviewers have done with an interview. Only the functions of workflow.ts change its state.

export type ProjectMode = 'masked_simple' | 'masked_doris' | 'unmasked_simple' | 'unmasked_doris';

export interface CodingSettings {
  /** "masked": the coder names a cause before seeing SmartVA's. "doris": on a certificate, not in a plain search. */
  project_mode: ProjectMode;
  icd_classification: 'icd10' | 'icd11';
  /** Whether coders choose their cases from a list or get a random one. */
  queue: 'pick' | 'random';
  narrative_qa: boolean;
  social_autopsy: boolean;
}

export type WorkflowState =
  /** Stored, but another interview of the case is the one that counts. */
  | 'history'
  | 'consent_refused'
  /** Broken off, or the respondent was away. */
  | 'screening_pending'
  /** Only seeded, as is the next: on the way from the outside form server to the coders' queue. */
  | 'attachment_sync_pending'
  | 'smartva_pending'
  | 'ready_for_coding'
  | 'coding_in_progress'
  | 'coder_step1_saved'
  | 'not_codeable_by_coder'
  | 'not_codeable_by_data_manager'
  /** Coded, in a project that has no reviewer. */
  | 'coder_finalized'
  | 'reviewer_eligible'
  | 'reviewer_coding_in_progress'
  | 'reviewer_finalized'
  | 'finalized_upstream_changed'
  | 'sent_back_for_revision';

export type CodingRole = 'coder' | 'reviewer';

export interface Signed {
  id: string;
  user_id: string;
  created_at: string;
}

/** Causes are ICD codes or expressions. */
export interface Assessment extends Signed {
  immediate_cod: string | null;
  antecedent_cod: string | null;
  conclusive_cod: string | null;
  other_conditions: string[];
  remark: string | null;
  /** In the DORIS modes: the certificate and what processing made of it. */
  doris: { certificate: Json; result: Json | null; codedit: Json | null; result_digest: string | null } | null;
}

export interface RoleWork {
  initial: Assessment | null;
  final: Assessment | null;
  narrative_qa: { cannot_grade: boolean; values: Record<string, number> } | null;
  social_autopsy: { selected_options: { delay_level: string; option_code: string }[]; remark: string | null } | null;
}

interface WorkflowEvent {
  transition_id: string;
  previous_state: WorkflowState | null;
  current_state: WorkflowState;
  /** null: the server itself. */
  user_id: string | null;
  role: string | null;
  reason: string | null;
  at: string;
}

interface Allocation {
  user_id: string;
  role: CodingRole;
  at: string;
  /** What a release brings back. */
  before: { state: WorkflowState; coder: RoleWork };
}

export interface CaseWork extends Record<CodingRole, RoleWork> {
  allocation: Allocation | null;
  not_codeable: (Signed & { reason: string; other: string | null }) | null;
  /** Final assessments that no longer count, the oldest first. */
  replaced: { assessment: Assessment; why: 'recoded' | 'revised' }[];
  /** Private notes by user id. */
  notes: Record<string, { content: string; updated_at: string }>;
  /** The result is computed from the answers whenever it is read. */
  smartva: { requested_at: string; failed: boolean } | null;
  /** The respondent took the consent back. */
  withdrawn: boolean;
  /** The oldest first. */
  events: WorkflowEvent[];
}

export const noRoleWork = (): RoleWork => ({ initial: null, final: null, narrative_qa: null, social_autopsy: null });

export const noWork = (): CaseWork => ({
  allocation: null,
  coder: noRoleWork(),
  reviewer: noRoleWork(),
  not_codeable: null,
  replaced: [],
  notes: {},
  smartva: null,
  withdrawn: false,
  events: [],
});
