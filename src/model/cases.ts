// Registered deaths as the phone keeps them: cases that the server knows, registrations and contacts waiting to be sent.
import type { DraftBinding, InterviewPrefill, RegisteredDeceased } from './draft';

type Text = string | null | undefined;

/**
 * The server's record of one registered death. Only what `isCaseDetail` tests is certain; the rest is as the server
 * sends it. Cached as received, with members not named here.
 */
export interface CaseDetail {
  death_id: string;
  /** The reference that users see. */
  unique_id: string;
  project_id: string;
  site_id: string;
  state: string;
  org_unit_id?: string | null | undefined;
  site_name?: Text;
  unit_name?: Text;
  org_unit_name?: Text;
  updated_at?: Text;
  last_contact_at?: Text;
  next_visit_at?: Text;
  remarks?: Text;
  father_name?: Text;
  mother_name?: Text;
  abha_number?: Text;
  abha_address?: Text;
  deceased: {
    name?: Text;
    sex?: Text;
    date_of_death?: Text;
    date_of_birth?: Text;
    date_of_birth_partial?: Text;
    age_years?: number | null | undefined;
    place_of_death?: Text;
  };
  household_address: {
    address?: Text;
    house_street?: Text;
    village_ward?: Text;
    landmark?: Text;
    latitude?: number | null | undefined;
    longitude?: number | null | undefined;
    accuracy_m?: number | null | undefined;
  };
  informant: { name?: Text; phone?: Text; phone_2?: Text };
  links: { self: string; attempts: string; visit: string; update?: string | undefined };
  prefill?: InterviewPrefill | undefined;
  /** The user may code the case right away. */
  code_now?: boolean | undefined;
  my_draft_id?: Text;
  other_draft_active?: boolean | undefined;
  other_draft_started_at?: Text;
  other_draft_started_by?: Text;
  other_complete_interview?: boolean | undefined;
  /** The list line that this copy was last compared with; added by the phone. */
  list_sig?: string | undefined;
}

/** What a registration says about a death. Texts are trimmed and never empty. */
export interface RegistrationFields extends RegisteredDeceased {
  place_of_death?: string | undefined;
  address?: string | undefined;
  address_house_street?: string | undefined;
  address_village_ward?: string | undefined;
  address_landmark?: string | undefined;
  informant_name?: string | undefined;
  informant_phone?: string | undefined;
  informant_phone_2?: string | undefined;
  father_name?: string | undefined;
  mother_name?: string | undefined;
  abha_number?: string | undefined;
  abha_address?: string | undefined;
  remarks?: string | undefined;
  /** Identifier code to value. */
  identifiers?: Record<string, string> | undefined;
  latitude?: number | undefined;
  longitude?: number | undefined;
  accuracy_m?: number | null | undefined;
  /** The respondent refused before any details were taken; only the two fields below stand beside it. */
  refusal_only?: true | undefined;
  refusal_age_group?: string | undefined;
  refusal_sex?: string | undefined;
}

/** `needs_edit`: the server refused it, and the interviewer has to correct it. */
export type QueuedState = 'pending' | 'needs_edit';

/** A death registered on the phone that the server has not acknowledged yet. */
export interface RegistrationRecord {
  client_death_id: string;
  project_id: string;
  site_id: string;
  org_unit_id: string | null;
  fields: RegistrationFields;
  state: QueuedState;
  /** UTC, of the first save. */
  created_at: string;
}

export type ContactOutcome = 'reached' | 'no_answer' | 'wrong_number' | 'moved' | 'refused';

interface AttemptBody {
  outcome: ContactOutcome;
  next_visit_at?: string | undefined;
}

interface VisitBody {
  /** UTC; null takes the planned visit back. */
  next_visit_at: string | null;
}

export type ActionContent = { kind: 'attempt'; body: AttemptBody } | { kind: 'visit'; body: VisitBody };

/** A contact attempt or planned visit waiting to be sent. */
export type CaseAction = ActionContent & {
  client_id: string;
  project_id: string | null;
  /** Null while the registration it belongs to is not acknowledged. */
  death_id: string | null;
  client_death_id: string | null;
  state: QueuedState;
  /** UTC */
  created_at: string;
};

/** Where a new or resumed interview belongs. */
export interface DraftHost {
  projectId: string;
  siteId: string;
  orgUnitId?: string | undefined;
  binding: DraftBinding;
  prefill?: InterviewPrefill | null | undefined;
}
