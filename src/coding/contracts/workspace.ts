// The record from which the case workspace renders everything but the answers of a category.
import type { Check, Checked, JsonValue } from '../../lib/check';
import { isText } from '../../lib/guards';
import type { WorkflowEvent, WorkflowTimelineEvent } from '../../model/draft';
import { workflowTimeline } from '../../store/drafts/workflowTimeline';
import { checks, optionalBoolean, optionalNullableString, optionalString } from './checks';
import { type NarrativeQa, narrative, type SocialAutopsy, social } from './quality';
import { type SmartvaRunState, smartvaState } from './smartva';

const { boolean, fail, json, jsonRecord, lenient, listOf, mapOf, nonNegativeInteger, nullable, number } = checks;
const { oneOf, optional, record, shape, string, stringArray, where } = checks;

export type WorkspaceMode = 'coding' | 'reviewing' | 'view';

/** The case and mode of an open workspace. */
export interface WorkspaceIdentity {
  vaSid: string;
  mode: WorkspaceMode;
}

/**
 * Lets text and null through at once and leaves every other value to the given check. It serves
 * fields that come in two forms, such as an age as text or number, or conditions as one string or
 * a list.
 */
const textOr =
  <Value>(other: Check<Value>): Check<string | null | Value> =>
  (value, path) =>
    value === null || isText(value) ? value : other(value, path);

/**
 * The part before the underscore matters below: parseWorkspace reads "masked_" from the start of
 * the mode to decide what a coder may see in the first step.
 */
const projectMode = oneOf('masked_simple', 'masked_doris', 'unmasked_simple', 'unmasked_doris');
const icdClassification = oneOf('icd10', 'icd11');
const workspaceStep = oneOf('initial', 'final', 'done', 'view');

const workspaceCase = shape({
  va_sid: string,
  doris_draft_context: optionalNullableString,
  payload_version_id: optionalNullableString,
  instance_name: string,
  deceased_name: optionalNullableString,
  form_type_code: string,
  project_code: optionalNullableString,
  site_code: optionalNullableString,
  age: optional(textOr(number)),
  gender: optionalNullableString,
  survey_district: optionalNullableString,
  survey_state: optionalNullableString,
  is_demo_project: optionalBoolean,
  project_mode: projectMode,
  icd_classification: icdClassification,
  workflow_state: string,
  narrative_qa_enabled: boolean,
  social_autopsy_enabled: boolean,
  history_available: optionalBoolean,
  is_org_project: optionalBoolean,
  reported_date_of_death: optionalNullableString,
  certificate_available: optionalBoolean,
});

/**
 * An icon name must be a single lower-case class such as "fa-heart-pulse". A space, a capital or a
 * second class makes the whole workspace fail, whereas null or no icon is accepted.
 */
const category = shape({
  icon_name: optional(nullable(where(string, (name) => /^fa-[a-z0-9-]+$/.test(name)))),
  count: optional(nonNegativeInteger),
  code: string,
  label: string,
  nav_label: string,
  render_mode: string,
  attachment_count: optional(nonNegativeInteger),
});

const codAssessment = shape({
  id: optionalString,
  created_at: optionalString,
  immediate_cod: optionalNullableString,
  antecedent_cod: optionalNullableString,
  antecedent_cod_label: optionalNullableString,
  conclusive_cod: optionalNullableString,
  remark: optionalNullableString,
  reason: optionalNullableString,
  other: optionalNullableString,
  doris_status: optionalNullableString,
  doris_code: optionalNullableString,
  /** As a string, the conditions are separated by "|". */
  other_conditions: optional(textOr(stringArray)),
});
const assessment = nullable(codAssessment);
/**
 * The first four must be in the reply, with null where there is no assessment. The last three may
 * be left out altogether, so a reader has to expect undefined there as well as null.
 */
const assessments = shape({
  initial: assessment,
  initial_prefill: assessment,
  final: assessment,
  not_codeable: assessment,
  coder_initial: optional(assessment),
  reviewer_initial: optional(assessment),
  reviewer_final: optional(assessment),
});

/**
 * The starting certificate and its provenance are required whenever the state is not null. The
 * certificates are checked as JSON records but not for the fields of a certificate, so they have
 * to be read defensively.
 */
const dorisState = shape({
  initial_certificate: jsonRecord,
  reset_certificate: optional(jsonRecord),
  reset_prefill_provenance: optional(json),
  prefill_provenance: json,
  saved_processing: optional(nullable(jsonRecord)),
  saved_remark: lenient(string),
  step1_certificate: optional(nullable(jsonRecord)),
  step1_processing: optional(nullable(jsonRecord)),
});

export type IcdClassification = Checked<typeof icdClassification>;
type WorkspaceStep = Checked<typeof workspaceStep>;
export type WorkspaceCase = Checked<typeof workspaceCase>;
/** An entry of the navigation; its content is a `CategoryDetail`. */
export type WorkspaceCategory = Checked<typeof category>;
export type CodAssessment = Checked<typeof codAssessment>;
export type WorkspaceAssessments = Checked<typeof assessments>;
export type DorisWorkspaceState = Checked<typeof dorisState>;

export interface WorkspaceRecord {
  case: WorkspaceCase;
  categories: WorkspaceCategory[];
  default_category: string;
  code_titles?: Record<string, string>;
  step: WorkspaceStep;
  /** Required in a reply; left out of the record in mode "view". */
  blocked_by?: string[];
  assessments: WorkspaceAssessments;
  /**
   * Any JSON value; it must be null while a coder is in the first step of a masked project.
   */
  smartva: JsonValue;
  smartva_status?: SmartvaRunState;
  smartva_can_run?: boolean;
  /**
   * Null in a read-only workspace, where even an empty list is refused.
   */
  other_conditions_options: string[] | null;
  doris: DorisWorkspaceState | null;
  narrative_qa: NarrativeQa | null;
  social_autopsy: SocialAutopsy | null;
  codingTimelineV1?: WorkflowTimelineEvent[];
}

/**
 * The coding timeline may hold these events and no others; a single different one refuses the
 * reply.
 */
const CODING_EVENTS: readonly WorkflowEvent[] = [
  'coding_allocated',
  'coding_opened',
  'doris_processed',
  'initial_saved',
  'final_saved',
];

// The reply is checked in two passes, so that what decides the kind of workspace fails before any detail does.
const outline = shape({
  case: shape({ project_mode: projectMode, icd_classification: icdClassification }),
  step: workspaceStep,
  blocked_by: stringArray,
  smartva_status: optional(smartvaState),
  smartva_can_run: optionalBoolean,
  assessments: record,
  codingTimelineV1: optional(
    where(workflowTimeline, (events) => events.every(({ event }) => CODING_EVENTS.includes(event))),
  ),
  doris: nullable(dorisState),
});
/**
 * The second pass. It checks `case` and `assessments` again, now in full, and its results replace
 * the thin ones of the outline.
 */
const details = shape({
  case: workspaceCase,
  categories: listOf(category),
  default_category: string,
  code_titles: optional(mapOf(string)),
  assessments,
  smartva: json,
  other_conditions_options: nullable(stringArray),
  narrative_qa: narrative,
  social_autopsy: social,
});

/**
 * Tells whether a record holds nothing that could be edited: the step is "view", both panels are
 * off, and all six parts that belong to coding are null. The comparison is strict, so an empty
 * list or an empty record in one of them makes the answer false.
 */
const isReadOnly = (workspace: WorkspaceRecord) =>
  workspace.step === 'view' &&
  !workspace.case.narrative_qa_enabled &&
  !workspace.case.social_autopsy_enabled &&
  [
    workspace.doris,
    workspace.narrative_qa,
    workspace.social_autopsy,
    workspace.other_conditions_options,
    workspace.assessments.initial,
    workspace.assessments.initial_prefill,
  ].every((value) => value === null);

/**
 * Joins both passes into one record and then applies the rules that span several fields and depend
 * on the requested mode. A reply that breaks one of them is refused as a whole; nothing is removed
 * from it to make it fit.
 */
export function parseWorkspace(reply: unknown, mode: WorkspaceMode): WorkspaceRecord {
  // The outline is evaluated first, which gives its failures precedence, and the details are
  // spread last so that the full case wins. `blocked_by` is taken out here because a record in
  // mode "view" must not have it.
  const { blocked_by, ...workspace } = { ...outline(reply, 'workspace'), ...details(reply, 'workspace') };
  // A view must have no blocking reasons and pass isReadOnly, so a reply meant for editing can't
  // be opened as a view.
  if (mode === 'view') return blocked_by.length === 0 && isReadOnly(workspace) ? workspace : fail('workspace.view');
  // The reverse rule: coding and reviewing need a real step, so a read-only reply is refused
  // there.
  if (workspace.step === 'view') fail('workspace.step');
  // All three conditions are needed. A coder at step "initial" of a "masked_doris" project is
  // masked; a reviewer of the same case, or the same coder at step "final", is not.
  const masked = mode === 'coding' && workspace.step === 'initial' && workspace.case.project_mode.startsWith('masked_');
  // Guards the masking: the coder's first judgement must not be influenced by a final assessment
  // or the SmartVA result, so a reply that reveals either is refused.
  if (masked && (workspace.assessments.final !== null || workspace.smartva !== null)) fail('workspace.masked_step1');
  // Puts the reasons back, since they belong to the record in the two editing modes.
  return { ...workspace, blocked_by };
}
