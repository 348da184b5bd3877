// What the server allows a user, as it says so in one record with every sign-in, refresh and access request.

export type WebIntakeMode = 'off' | 'direct' | 'death_register' | 'both';
export type IntakeAction = 'interview' | 'register_death';

export interface AccessGrant {
  role: string;
  scope: 'project' | 'project_site' | 'org_unit';
  active: boolean;
  source: 'assigned' | 'self_coding';
  site_id?: string | undefined;
  org_unit_id?: string | undefined;
  unit_name?: string | undefined;
  /** Present for coders, coding testers and reviewers. */
  codes?: boolean | undefined;
}

export interface AccessSite {
  site_id: string;
  site_name: string;
  roles: string[];
}

/** A unit where an action is allowed. */
export interface AccessActionUnit {
  org_unit_id: string;
  unit_code: string;
  unit_name: string;
  /** Dotted; a unit lies below another whose path is the beginning of its own. */
  path: string;
}

/** One site where an action is allowed; without units, the whole site. */
export interface AccessActionContext {
  site_id: string;
  site_name: string;
  web_intake_mode: Exclude<WebIntakeMode, 'off'>;
  org_units: AccessActionUnit[];
}

export interface AccessUnit extends AccessActionUnit {
  level_code: string;
  roles: string[];
  selectable: boolean;
  can_code: boolean;
  is_active: boolean;
}

export interface AccessLevel {
  level_code: string;
  level_name: string;
  depth: number;
}

/** The SmartVA settings of one site, or of one unit of it. */
export interface SmartVaTarget {
  schema_version: 1;
  site_id: string;
  org_unit_id: string | null;
  form_id: string;
  form_updated_at: string;
  options: { country: string; hiv: boolean; malaria: boolean; hce: boolean; freetext: boolean };
  options_digest: string;
}

interface OfflineCodingSettings {
  enabled: boolean;
  project_mode: string;
  icd_classification: string;
  narrative_qa_enabled?: boolean | undefined;
  social_autopsy_enabled?: boolean | undefined;
}

export interface AccessProject {
  project_id: string;
  project_name: string;
  /** The project has a tree of organisation units. */
  has_tree: boolean;
  grants: AccessGrant[];
  sites: AccessSite[];
  actions: Record<IntakeAction, AccessActionContext[]>;
  settings?:
    | { web_intake_mode: WebIntakeMode; coding_scope: { level_code: string; above_mode: string } | null }
    | undefined;
  self_coding?:
    | { enabled: boolean; code_now?: boolean | undefined; offline_coding?: OfflineCodingSettings | undefined }
    | undefined;
  smartva_targets?: SmartVaTarget[] | undefined;
  /** Present when the project has a tree. */
  units?: AccessUnit[] | undefined;
  levels?: AccessLevel[] | undefined;
  supervises_deaths?: unknown;
  // Passed through unchecked; the collection gate reads them.
  collection_gate?: unknown;
  project_today?: unknown;
  server_time?: unknown;
  timezone?: unknown;
}

export interface AccessTraining {
  areas: string[];
  pending: boolean;
  project_id: string | null;
  /** Checked only to be an object. */
  project?: Partial<AccessProject> | null | undefined;
  session_types?: unknown;
}

export interface AccessSummary {
  user: { user_id: string; name: string; coding_languages?: string[] | undefined };
  is_admin: boolean;
  roles: string[];
  demo_coding: { available: boolean; project_ids: string[] };
  projects: AccessProject[];
  training?: AccessTraining | null | undefined;
  account?:
    | { mentor?: { member: boolean; admin_of: { institute_code: string; institute_name: string }[] } | undefined }
    | undefined;
}

/** What the user may do anywhere. */
export interface AccessCapabilities {
  intake: boolean;
  registerDeath: boolean;
  registeredDeaths: boolean;
  coding: boolean;
  reviewing: boolean;
  supervision: boolean;
  mentoring?: true | undefined;
}

/** A unit offered at intake; one that is not selectable is shown only as a parent. */
interface IntakeUnit extends AccessActionUnit {
  selectable: boolean;
}

/** One place where the user may act. */
export interface IntakeContext {
  project_id: string;
  project_name: string;
  site_id: string;
  site_name: string;
  web_intake_mode: Exclude<WebIntakeMode, 'off'>;
  org_units: IntakeUnit[];
}

export interface RegisteredDeath {
  death_id: string;
  unique_id: string;
  status?: string | undefined;
  state?: string | undefined;
  project_id?: string | undefined;
  site_id?: string | undefined;
  deceased_name?: string | null | undefined;
  deceased_sex?: string | null | undefined;
  date_of_death?: string | null | undefined;
  site_name?: string | null | undefined;
  unit_name?: string | null | undefined;
  org_unit_name?: string | null | undefined;
  org_unit_id?: string | null | undefined;
  last_contact_at?: string | null | undefined;
  next_visit_at?: string | null | undefined;
  updated_at?: string | null | undefined;
  age_years?: number | null | undefined;
}

export interface RegisteredDeathPage {
  deaths: RegisteredDeath[];
  /** Null on the last page. */
  next_cursor: string | null;
}

/** Who last changed a draft on the server. */
export interface LastChange {
  at: string;
  via: 'phone' | 'browser' | null;
  by_you: boolean | null;
  name: string | null;
  refusal: boolean;
}
