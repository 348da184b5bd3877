import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import type { Json } from './checks';
import type { CaseWork, CodingSettings, WorkflowState } from './coding/caseWork';
import type { Oversight } from './supervision/oversight';

// Everything the practice server remembers: one table per kind of record, each by its id.

export type Host = 'project' | 'demo';
export type Role =
  | 'interviewer'
  | 'death_reporter'
  | 'interview_supervisor'
  | 'data_manager'
  | 'coder'
  | 'coding_tester'
  | 'reviewer'
  | 'project_pi'
  | 'site_pi'
  | 'collaborator'
  | 'collaborator_pii';

export interface Gate {
  enabled: boolean;
  start_date: string | null;
  end_date: string | null;
  daily_interviewer_limit: number | null;
}
export interface Site extends Gate {
  site_id: string;
  site_name: string;
}
export interface Unit {
  org_unit_id: string;
  unit_code: string;
  unit_name: string;
  level_code: string;
  path: string;
  selectable: boolean;
  can_code: boolean;
  is_active: boolean;
}
export interface IdentifierType {
  code: string;
  label: string;
  sort_order: number;
  min_length: number;
  max_length: number;
  char_type: 'digits' | 'letters' | 'letters_digits' | 'letters_digits_hyphen_slash';
  pattern: string | null;
  example: string;
  required_at_report: boolean;
}
export interface Project {
  project_id: string;
  project_name: string;
  host: Host;
  training: boolean;
  web_intake_mode: 'off' | 'direct' | 'death_register' | 'both';
  sites: Site[];
  levels: { level_code: string; level_name: string; depth: number }[];
  units: Unit[];
  extensions: string[];
  /** Versions of the questionnaire, the current one last; drafts may still stand on an earlier one. */
  definition_versions: string[];
  consent_required: boolean;
  identifier_types: IdentifierType[];
  /** Coding by the interviewer: at once on the web, and on the phone. */
  self_coding: { code_now: boolean; narrative_qa: boolean; social_autopsy: boolean } | null;
  coding: CodingSettings;
}

export interface Grant {
  project_id: string;
  role: Role;
  site_id?: string;
  org_unit_id?: string;
  /** The holder's profession; only at a unit. */
  cadre?: string;
}
export interface User {
  user_id: string;
  host: Host;
  name: string;
  /** E-mail address, mobile number or demo user name: what the user types to sign in. */
  identifiers: string[];
  password: string | null;
  sign_in_code: string | null;
  grants: Grant[];
  is_admin: boolean;
  terms_required: boolean;
  password_change_required: boolean;
  email_unverified: boolean;
  access_blocked: boolean;
  /** The server ended every session of this user: phones answer by removing the account. */
  revoked: boolean;
  training_pending: boolean;
  mentor_institute: string | null;
  /** Manages the staff of that institute. */
  mentor_admin?: boolean;
  job_title?: string | null;
  /** Switched off by an administrator: cannot sign in. */
  deactivated?: boolean;
  created_at?: string;
  invited_at?: string;
  coding_languages: string[];
  /** The project of the case that the user took last. */
  last_project_id: string | null;
}
export interface Device {
  device_id: string;
  host: Host;
  secret_sha256: string;
  name: string;
  platform: string;
  app_version: string;
  client_device_uuid: string | null;
  project_id: string;
  unsent_count: number | null;
  revoked: boolean;
}
export interface Session {
  session_id: string;
  user_id: string;
  /** null for a session of the browser front end. */
  device_id: string | null;
  access_sha256: string;
  access_expires_at: string;
  refresh_sha256: string;
  refresh_expires_at: string;
  /** The refresh token before the present one. */
  spent_sha256: string | null;
  csrf: string | null;
  last_seen_at: string;
  ended: boolean;
}

export interface Consent {
  client_id: string;
  client_draft_id: string | null;
  notice_version_id: string;
  notice_language: string;
  notice_sha256: string;
  decision: 'granted' | 'refused';
  purposes: { code: string; granted: boolean }[];
  mode: 'spoken' | 'tap' | 'signed';
  witness_present: boolean;
  supersedes_client_id: string | null;
  recorded_at: string;
}
export interface Place {
  project_id: string;
  site_id: string;
  org_unit_id: string | null;
}
export interface Fix {
  latitude: number;
  longitude: number;
  accuracy_m: number | null;
}
export type DeathState =
  | 'registered'
  | 'scheduled'
  | 'in_progress'
  | 'paused'
  | 'not_reachable'
  | 'refused'
  | 'submitted'
  | 'completed'
  | 'closed'
  | 'duplicate'
  | 'cancelled';
export interface Death extends Place {
  death_id: string;
  client_death_id: string | null;
  unique_id: string;
  state: DeathState;
  registered_by: string;
  registered_at: string;
  updated_at: string;
  /** Registration fields by name; empty ones are left out. */
  fields: Record<string, string>;
  identifiers: Record<string, string>;
  fix: Fix | null;
  consent: Consent | null;
  last_contact_at: string | null;
  next_visit_at: string | null;
  /** The registration as last received: the same again changes nothing. */
  received: string;
  oversight?: Oversight;
}
export interface Attempt {
  attempt_id: string;
  death_id: string;
  user_id: string;
  outcome: 'reached' | 'no_answer' | 'wrong_number' | 'moved' | 'refused';
  next_visit_at: string | null;
  at: string;
}
export interface Refusal extends Place {
  client_draft_id: string;
  user_id: string;
  answers: Json;
  consent: Consent;
  at: string;
}
export interface Draft extends Place {
  draft_id: string;
  client_draft_id: string | null;
  death_id: string | null;
  unique_id: string;
  user_id: string;
  status: 'draft' | 'submitted';
  created_at: string;
  updated_at: string;
  /** When the answers were saved where they were typed; null until answers arrived. */
  saved_at: string | null;
  /** Who wrote last: the phone's draft id, or the browser. */
  saved_by: string | null;
  /** Which section of the browser's saves last wrote each answer. */
  answer_sections?: Record<string, string>;
  /** The envelope without its id and answers. */
  form: Json;
  answers_json: string;
  answers_sha256: string | null;
  consent: Consent | null;
}
export interface Interview {
  va_sid: string;
  draft_id: string;
  client_draft_id: string;
  user_id: string;
  project_id: string;
  death_id: string | null;
  unique_id: string;
  completed_at: string;
  answers_json: string;
  answers_sha256: string;
  completion: { valid: boolean; issues: unknown[] };
  outcome: string;
  workflow_state: WorkflowState;
  work: CaseWork;
  superseded: boolean;
  versions: {
    payload_version_id: string;
    answers_sha256: string;
    reason_code: string | null;
    at: string;
    /** When a revision was completed: it tells the same snapshot, sent again, from a new one. */
    completed_at?: string | undefined;
  }[];
  /** A coding that was made on the phone and came with the interview. */
  coding: { body: Json; status: 'applied' | 'refused'; code: string | null; coding_sha256: string } | null;
  standalone: Json | null;
  /** Only for an interview that came through the outside form server. */
  odk?: OdkRecord;
}
export interface OdkRecord {
  review_state: 'hasIssues' | 'approved' | null;
  comments: string[];
  /** It was deleted there. */
  missing: boolean;
  /** The answers that were edited there after coding, until a data manager decides. */
  edited: Json | null;
  revision_requested: boolean;
}
export interface Attachment {
  attachment_id: string;
  draft_id: string;
  user_id: string;
  project_id: string;
  /** The last part of the path under which the server offers the file. */
  file_name: string;
  mime_type: string;
  sha256: string;
  base64: string;
}
export interface Notification {
  id: number;
  user_id: string;
  /** The phone or browser that caused it already knows. */
  session_id: string | null;
  kind: string;
  project_id: string;
  created_at: string;
  death_id: string | null;
  draft_id: string | null;
  va_sid: string | null;
}
export interface MentorNote {
  note_id: string;
  va_sid: string;
  author_id: string;
  body: string;
  created_at: string;
  read: boolean;
}
export interface IssuedCode {
  code_id: string;
  kind: 'sign_in' | 'enrolment';
  sha256: string;
  user_id: string;
  /** The project that an enrolled phone joins. */
  project_id: string | null;
  issued_at: string;
  expires_at: string;
  used_at: string | null;
  revoked: boolean;
}

const tables = {
  projects: new Map<string, Project>(),
  users: new Map<string, User>(),
  devices: new Map<string, Device>(),
  sessions: new Map<string, Session>(),
  deaths: new Map<string, Death>(),
  attempts: new Map<string, Attempt>(),
  refusals: new Map<string, Refusal>(),
  drafts: new Map<string, Draft>(),
  interviews: new Map<string, Interview>(),
  attachments: new Map<string, Attachment>(),
  notifications: new Map<string, Notification>(),
  mentorNotes: new Map<string, MentorNote>(),
  /** What else arrived: outstanding reports, profile deletions, telemetry batches, by a key of their own. */
  reports: new Map<string, Json>(),
  issuedCodes: new Map<string, IssuedCode>(),
  /** Codes and tokens that are good for one use, and whom they sign in. */
  signInTokens: new Map<string, { token: string; user_id: string }>(),
};
export type PracticeState = typeof tables;

export const emptyState = (): PracticeState =>
  Object.fromEntries(Object.keys(tables).map((name) => [name, new Map()])) as never;

export function readState(file: string): PracticeState | null {
  let json: string;
  try {
    json = readFileSync(file, 'utf8');
  } catch {
    return null;
  }
  const stored = JSON.parse(json) as Record<string, [string, unknown][]>;
  const state = emptyState() as Record<string, Map<string, unknown>>;
  for (const name of Object.keys(state)) state[name] = new Map(stored[name] ?? []);
  return state as never;
}

/** The old file stays whole until the new one is written. */
export function writeState(file: string, state: PracticeState): void {
  const lists = Object.fromEntries(Object.entries(state).map(([name, table]) => [name, [...table]]));
  writeFileSync(`${file}.new`, JSON.stringify(lists));
  renameSync(`${file}.new`, file);
}
