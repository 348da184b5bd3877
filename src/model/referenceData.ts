// What the phone takes along of each project: places, questionnaire settings and start values. Mostly as the server sent
// it, so whatever is optional here may be missing or ill-shaped.
import type { AccessLevel, AccessSummary, AccessUnit, SmartVaTarget, WebIntakeMode } from './access';
import type { InterviewPrefill } from './draft';

/** A questionnaire language or a language of the narrative. */
interface ProjectLanguage {
  code: string;
  label: string;
  under_review?: boolean | undefined;
}

/** How a project asks: questionnaire, languages and extensions. */
export interface FormOptions {
  web_intake_mode?: WebIntakeMode | undefined;
  instrument_version?: string | null | undefined;
  definition_sha256?: string | null | undefined;
  enabled_extensions?: string[] | undefined;
  form_types?: { instrument_code?: string | undefined; is_default?: boolean | undefined }[] | undefined;
  available_locales?: ProjectLanguage[] | undefined;
  default_locale?: string | undefined;
  /** Version of the translation by locale. */
  translation_versions?: Record<string, number> | undefined;
  narration_languages?: ProjectLanguage[] | undefined;
  intake_note?: string | null | undefined;
}

/** Start values that a project gives every interview, or those of one organisation unit. */
export interface PrefillPolicy {
  direct?: InterviewPrefill | undefined;
  /** By unit id. */
  units?: Record<string, InterviewPrefill> | undefined;
  answer_fields?: Record<string, unknown> | undefined;
  locked_fields?: unknown[] | undefined;
}

export interface ReferenceSite {
  project_id: string;
  site_id: string;
  site_name?: string | undefined;
  web_intake_mode?: WebIntakeMode | undefined;
}

export interface ReferenceProject {
  project_id: string;
  project_name: string;
  web_intake_mode: WebIntakeMode;
  smartva_targets?: SmartVaTarget[] | undefined;
  /** Where the account may interview. */
  sites: ReferenceSite[];
  form_options: FormOptions;
  prefill_policy: PrefillPolicy;
}

export interface ProjectUnits {
  /** The project has a tree of organisation units. */
  scoped: boolean;
  levels: AccessLevel[];
  units: AccessUnit[];
}

export interface ReferenceEntry {
  project: ReferenceProject;
  units: ProjectUnits;
}

export interface ReferencePack {
  bootstrap: { user: AccessSummary['user']; instrument_version: string; projects: ReferenceProject[] };
  projects: ReferenceEntry[];
}
