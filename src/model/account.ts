// The phone's enrolments and accounts, as they are kept in the secure store and as the server announces them.

/** `active` holds the enrolment with a project server, `demo` the one with the public demo server. */
export type Slot = 'active' | 'demo';

/** The enrolled device of a slot; its secret is stored apart. */
export interface DeviceRecord {
  device_id: string;
  /** Origin of the server that enrolled the phone; every request of the slot's accounts goes there. */
  server: string;
  /** The phone's home project. */
  project_id: string;
  project_name: string;
}

/** Which quality steps a project asks for when a case is coded on the phone. */
export type OfflineCodingQuality = Record<string, { narrative_qa: boolean; social_autopsy: boolean }>;

/** One account of a slot. Flags of type `true` are left out of the record when they do not hold. */
export interface AccountRecord {
  /** Unique across both slots. */
  user_id: string;
  name: string;
  /** Absent on standalone accounts and on records older than this field. */
  server?: string | undefined;
  /** Lives only on the phone and never talks to a server. */
  standalone?: true | undefined;
  /** No usable session and no tokens. */
  needs_sign_in?: true | undefined;
  /** The user signed out, as opposed to being asked to sign in again. */
  signed_out?: true | undefined;
  terms_required?: true | undefined;
  /** The server's error code that blocks all access. */
  access_blocked?: string | undefined;
  /** The server ended the session while unsent work might be on the phone. */
  access_removed?: true | undefined;
  collection_access?: boolean | undefined;
  registration_access?: boolean | undefined;
  registered_deaths_access?: boolean | undefined;
  coding_access?: boolean | undefined;
  reviewing_access?: boolean | undefined;
  supervision_access?: boolean | undefined;
  /** Ids of the projects whose cases the user may code on the phone. */
  offline_coding_access?: string[] | undefined;
  /** Digest of the user's roles and projects; keys the coding history cache. */
  coding_history_access?: string | undefined;
  offline_coding_quality?: OfflineCodingQuality | undefined;
  training_coding_access?: true | undefined;
  training_pending?: true | undefined;
}

export interface TokenSet {
  access_token: string;
  access_expires_at: string;
  refresh_token: string;
  refresh_expires_at: string;
}

/** What the server answers when it opens or renews a session. */
export interface SessionReply extends TokenSet {
  user: { user_id: string; name: string };
  terms_required?: boolean | undefined;
  /** Checked when it is published. */
  access: unknown;
}

/** What the server answers when it enrols a device. */
export interface EnrolmentReply {
  device_id: string;
  device_secret: string;
  project: { project_id: string; name: string };
  projects?: unknown;
}

/** The selected slot and its generation, read before a network step and checked again before each write. */
export interface SlotSnapshot {
  slot: Slot;
  generation: number;
}

/** One of a user's enrolled phones, as the server lists it. */
export interface DeviceEntry {
  device_id: string;
  /** The phone that asks. */
  current?: boolean | undefined;
  name?: string | null | undefined;
  platform?: string | null | undefined;
  app_version?: string | null | undefined;
}
