// What a project asks respondents to consent to, and what they decided.

export type ConsentMode = 'spoken' | 'tap' | 'signed';
export type ConsentDecision = 'granted' | 'refused';

export interface NoticePurpose {
  code: string;
  label: string;
  /** Without this purpose the decision can only be a refusal. */
  required: boolean;
}

export interface PurposeChoice {
  code: string;
  granted: boolean;
}

/** One consent notice, in one language. */
export interface NoticeVersion {
  notice_version_id: string;
  version: number;
  language: string;
  text: string;
  text_sha256: string;
  purposes: NoticePurpose[];
  /** Registration fields and questions that may only be filled after consent. */
  covered_fields: string[];
  allowed_modes: ConsentMode[];
  witness_allowed: boolean;
  /** Only on notices that are built into the app. */
  bundle_version?: string | undefined;
  bundle_sha256?: string | undefined;
}

interface Contact {
  email: string;
  phone: string;
}

interface NamedContact {
  name?: string | undefined;
  email?: string | undefined;
  phone?: string | undefined;
}

export interface ConsentConfig {
  project_id: string;
  consent_required: boolean;
  /** Highest version first. */
  notice_versions: NoticeVersion[];
  contacts: {
    deletion: Contact;
    mentor_institution: NamedContact;
    central_team: Contact;
    dpo: NamedContact | null;
    districts: Record<string, { name: string; email: string; phone: string }>;
  };
  retention: { period_days: number | null; expiry_action: 'erase' | 'lock' };
  refusal_behaviour: string;
}

/** One decision, as it is sent to the server. */
export interface ConsentEnvelope {
  client_id: string;
  /** Null when it was taken with a registration. */
  client_draft_id: string | null;
  notice_version_id: string;
  notice_language: string;
  notice_sha256: string;
  decision: ConsentDecision;
  purposes: PurposeChoice[];
  mode: ConsentMode;
  witness_present: boolean;
  supersedes_client_id: string | null;
  /** UTC */
  recorded_at: string;
}

/** A decision with what it means for the phone. */
export interface ConsentRecord {
  envelope: ConsentEnvelope;
  project_id: string;
  covered_fields: string[];
  /** User id. */
  recorded_by: string;
}

/** May consent be asked, and must it be? */
export type ConsentGate =
  | { state: 'off' }
  | { state: 'ask'; config: ConsentConfig }
  /** `covered` stays closed, since nobody can be asked. */
  | { state: 'unavailable'; covered?: string[] | undefined };

/** A decision of an interview without a server, with the very notice that was shown. */
export interface StandaloneConsentRecord {
  envelope: ConsentEnvelope;
  notice_text: string;
  bundle_version: string;
  bundle_sha256: string;
}
