// What a project's consent configuration may hold, and whether a decision allows a registration to be saved with the
// informant's details.

import { isRecord } from '../../lib/guards';
import type {
  ConsentConfig,
  ConsentDecision,
  ConsentEnvelope,
  ConsentMode,
  NoticePurpose,
  NoticeVersion,
} from '../../model/consent';
import type { StoreHandle } from '../../model/storeHandle';
import {
  allRequiredPurposesGranted,
  compareNoticeVersions,
  INFORMANT_PII_FIELDS,
  selectActiveNoticeVersion,
  verifyNoticeTextSha256,
} from './noticeDigest';
import { getStandaloneConsentNotice } from './standaloneConsent';

/** The training project; its configuration is built into the app. */
export const SANDBOX_PROJECT_ID = '1';

/** After a refusal the death is still registered, without the informant. The phone knows no other behaviour. */
export const WITHOUT_INFORMANT = 'interview_without_informant_data';

const DEFAULT_MODES: readonly ConsentMode[] = ['spoken', 'tap', 'signed'];
const SANDBOX_RETENTION_DAYS = 1825;
const SANDBOX_CONTACT = { name: 'Tamsel training office', email: 'training@tamsel.example', phone: '+910000000000' };

type Values = Readonly<Record<string, unknown>>;

/**
 * Null and undefined become '', so later checks need no null case. A number or boolean is turned
 * into its text: project 1 becomes '1'.
 */
const asText = (value: unknown): string => (value === undefined || value === null ? '' : String(value));
const word = (value: unknown): string => asText(value).trim().toLowerCase();

/**
 * Unknown or missing modes end as 'spoken': ' Tapped ' gives 'tap', 'signed' stays, and '' or
 * 'video' gives 'spoken'. Notices and decisions both pass through here, so their modes can be
 * compared directly.
 */
export function normaliseConsentMode(value: unknown): ConsentMode {
  const mode = word(value);
  if (mode === 'tap' || mode === 'tapped') return 'tap';
  return mode === 'signed' ? 'signed' : 'spoken';
}

/**
 * For showing stored decisions. Anything unknown counts as granted, so whoever acts on a decision compares it with
 * exactly "granted" instead.
 */
export function normaliseConsentDecision(value: unknown): ConsentDecision {
  const decision = word(value);
  return decision === 'refused' || decision === 'refusal' ? 'refused' : 'granted';
}

/** Can this phone do what the project wants after a refusal? */
export const isSupportedRefusal = (behaviour: string | null | undefined): boolean =>
  !behaviour || behaviour === WITHOUT_INFORMANT;

/**
 * Compares text, so the number 1 and ' 1 ' match too, while null and undefined become '' and do
 * not.
 */
export const isSandboxProject = (projectId: unknown): boolean => asText(projectId).trim() === SANDBOX_PROJECT_ID;

/**
 * Builds new contact and list objects at each call, so a caller that changes its copy leaves
 * SANDBOX_CONTACT as it was. A language without a standalone notice adds no entry.
 */
export function sandboxProjectConsentConfig(): ConsentConfig {
  const { email, phone } = SANDBOX_CONTACT;
  return {
    project_id: SANDBOX_PROJECT_ID,
    consent_required: true,
    notice_versions: ['en', 'hi'].flatMap((language) => getStandaloneConsentNotice(language) ?? []),
    contacts: {
      deletion: { email, phone },
      mentor_institution: { ...SANDBOX_CONTACT },
      central_team: { email, phone },
      dpo: { ...SANDBOX_CONTACT },
      districts: {},
    },
    retention: { period_days: SANDBOX_RETENTION_DAYS, expiry_action: 'erase' },
    refusal_behaviour: WITHOUT_INFORMANT,
  };
}

/**
 * The parameter's default applies to undefined alone. An explicit null is no sandbox project and
 * gives null, which validateConsentBeforeRegistrationSave relies on when it knows no project.
 */
export const defaultProjectConsentConfig = (projectId: unknown = SANDBOX_PROJECT_ID): ConsentConfig | null =>
  isSandboxProject(projectId) ? sandboxProjectConsentConfig() : null;

/**
 * The given fields extend the informant fields and never replace them. For fields ['father_name']
 * and values holding address, father_name and age, the result is address and father_name. The set
 * drops names that occur in both lists, and keys that the values lack are left out.
 */
const presentFields = (values: Values, fields: readonly string[]) =>
  [...new Set([...INFORMANT_PII_FIELDS, ...fields])].filter((field) => Object.hasOwn(values, field));

export const hasNonEmptyInformantPii = (values: Values, fields: readonly string[] = INFORMANT_PII_FIELDS): boolean =>
  presentFields(values, fields).some((field) => {
    const value = values[field];
    // The type check comes first because trim exists only on strings. '  ' counts as empty.
    return typeof value === 'string' && value.trim() !== '';
  });

/**
 * Returns a shallow copy in which the covered keys that are present become ''. Keys stay in place
 * and absent ones are not added, unlike withoutCovered in the consent store, which removes them.
 */
export const stripInformantPiiOnRefusal = <T extends Values>(
  values: T,
  fields: readonly string[] = INFORMANT_PII_FIELDS,
): T => ({ ...values, ...Object.fromEntries(presentFields(values, fields).map((field) => [field, ''])) });

/**
 * An entry without a code is dropped, since grants are matched by code. The label falls back to
 * default_label and then to the code, but only from null or undefined: an empty label stays empty.
 */
function readPurposes(value: unknown): NoticePurpose[] {
  if (!Array.isArray(value)) return [];
  return value
    .filter(isRecord)
    .map(({ code, label, default_label, required }) => ({
      code: asText(code),
      label: asText(label ?? default_label ?? code),
      required: !!required,
    }))
    .filter(({ code }) => code);
}

/** Null when the notice cannot be used; its text has to match its digest. */
function readNotice(value: Record<string, unknown>): NoticeVersion | null {
  const { notice_version_id, language, text, text_sha256, covered_fields, allowed_modes } = value;
  // A version may arrive as text: '3' becomes 3. A missing one becomes NaN and fails the integer
  // check below, as does 1.5.
  const version = Number(value.version);
  if (
    typeof notice_version_id !== 'string' ||
    !Number.isInteger(version) ||
    typeof language !== 'string' ||
    typeof text !== 'string' ||
    typeof text_sha256 !== 'string'
  ) {
    return null;
  }
  // The digest is lower-cased because decisionProblem compares it with the envelope's by strict
  // equality. Missing covered_fields fall back to the informant fields, while an empty list stays
  // empty; presentFields adds the informant fields in either case. Missing or empty allowed_modes
  // permit all three modes. The defaults are copied, so notices do not share the constants.
  const notice: NoticeVersion = {
    notice_version_id,
    version,
    language,
    text,
    text_sha256: text_sha256.toLowerCase(),
    purposes: readPurposes(value.purposes),
    covered_fields: Array.isArray(covered_fields) ? covered_fields.map(asText) : [...INFORMANT_PII_FIELDS],
    allowed_modes:
      Array.isArray(allowed_modes) && allowed_modes.length > 0
        ? allowed_modes.map(normaliseConsentMode)
        : [...DEFAULT_MODES],
    witness_allowed: !!value.witness_allowed,
  };
  return verifyNoticeTextSha256(notice) ? notice : null;
}

/**
 * Contacts never make a reply fail: a part of the wrong shape is blanked or left out. The two
 * helpers differ: for { phone: 5 }, contact gives an empty email and the phone '5', whereas named
 * leaves out both, as it keeps nothing but strings.
 */
function readContacts(value: unknown): ConsentConfig['contacts'] {
  const contacts = isRecord(value) ? value : {};
  const contact = (of: unknown) => ({
    email: asText(isRecord(of) ? of.email : ''),
    phone: asText(isRecord(of) ? of.phone : ''),
  });
  const named = (of: unknown) =>
    Object.fromEntries(
      ['name', 'email', 'phone'].flatMap((name) => {
        const part = isRecord(of) ? of[name] : undefined;
        // An empty list makes flatMap skip the key, so the result has no key with an undefined
        // value.
        return typeof part === 'string' ? [[name, part]] : [];
      }),
    );
  const districts = isRecord(contacts.districts) ? contacts.districts : {};
  return {
    deletion: contact(contacts.deletion),
    mentor_institution: named(contacts.mentor_institution),
    central_team: contact(contacts.central_team),
    dpo: isRecord(contacts.dpo) ? named(contacts.dpo) : null,
    districts: Object.fromEntries(
      Object.entries(districts).flatMap(([district, of]) =>
        isRecord(of) ? [[district, { name: asText(of.name), ...contact(of) }]] : [],
      ),
    ),
  };
}

/** Null as soon as one notice is unsound: the phone then keeps the configuration it had. */
export function normaliseProjectConsentConfig(reply: unknown): ConsentConfig | null {
  // The flag has to be a real boolean. A missing one must not be read as "not required", so the
  // whole reply is turned down.
  if (!isRecord(reply) || typeof reply.consent_required !== 'boolean') return null;
  // Entries that are not records are dropped before counting, so they do not fail the reply; a
  // record that readNotice rejects does. With three records and one bad digest, 2 < 3 gives null.
  // A reply without notices passes with an empty list.
  const notices = (Array.isArray(reply.notice_versions) ? reply.notice_versions : []).filter(isRecord).map(readNotice);
  const sound = notices.filter((notice) => notice !== null);
  if (sound.length < notices.length) return null;
  const retention = isRecord(reply.retention) ? reply.retention : {};
  // Notices are ordered newest first; sorting in place is harmless, as filter made a new array. An
  // expiry action other than 'lock' becomes 'erase'. A refusal behaviour that the phone does not
  // know is kept as it came, so that isSupportedRefusal can turn it down later; replacing it here
  // would hide it.
  return {
    project_id: asText(reply.project_id),
    consent_required: reply.consent_required,
    notice_versions: sound.sort((a, b) => compareNoticeVersions(b, a)),
    contacts: readContacts(reply.contacts),
    retention: {
      period_days: typeof retention.period_days === 'number' ? retention.period_days : null,
      expiry_action: retention.expiry_action === 'lock' ? 'lock' : 'erase',
    },
    refusal_behaviour: typeof reply.refusal_behaviour === 'string' ? reply.refusal_behaviour : WITHOUT_INFORMANT,
  };
}

/**
 * The error exists only on the invalid form, so callers have to test valid before they can read
 * it.
 */
export type ConsentCheck = { valid: true } | { valid: false; error: string };

const VALID: ConsentCheck = { valid: true };
const invalid = (error: string): ConsentCheck => ({ valid: false, error });

/** Why a decision does not allow what it is used for; undefined when it does. */
function decisionProblem(
  notice: NoticeVersion,
  envelope: ConsentEnvelope,
  hasCoveredData: boolean,
): string | undefined {
  // Two conditions: the notice's text still matches its own digest, and the decision was made on
  // that very text. The first is cheap to repeat, because noticeDigest remembers digests.
  if (!verifyNoticeTextSha256(notice) || envelope.notice_sha256 !== notice.text_sha256) {
    return 'Consent notice text hash (notice_sha256) failed verification.';
  }
  if (envelope.notice_language !== notice.language) {
    return 'Consent notice language does not match the selected notice version.';
  }
  // The mode is normalised like the notice's list, so 'tapped' passes where 'tap' is allowed. An
  // unknown mode is treated as 'spoken' and passes only where that is allowed.
  const mode = normaliseConsentMode(envelope.mode);
  if (!notice.allowed_modes.includes(mode)) return `Consent mode '${mode}' is not allowed for this notice version.`;
  if (!notice.witness_allowed && envelope.witness_present) {
    return 'Witness is not allowed for this consent notice version.';
  }
  // Compares the raw decision. A refusal is settled before purposes are looked at, so it needs
  // none granted, but it holds only while the covered fields are blank.
  if (envelope.decision === 'refused') {
    return hasCoveredData
      ? 'Respondent refused consent; informant name, phone, and address must be left blank.'
      : undefined;
  }
  // Needs the exact word: 'Granted' or 'refusal' ends here, although normaliseConsentDecision
  // would accept both.
  if (envelope.decision !== 'granted') return 'Invalid respondent consent decision.';
  return allRequiredPurposesGranted(notice, envelope.purposes)
    ? undefined
    : "All required respondent consent purposes must be granted, or record the decision as 'refused' and leave informant details blank.";
}

export function validateConsentBeforeRegistrationSave(
  given: ConsentConfig | null | undefined,
  envelope: ConsentEnvelope | null | undefined,
  values: Values,
  projectId?: string | null,
): ConsentCheck {
  // The final null matters: undefined would trigger the parameter's default and give an unknown
  // project the sandbox configuration.
  const config = given ?? defaultProjectConsentConfig(projectId ?? values.project_id ?? null);
  if (!config) {
    return hasNonEmptyInformantPii(values)
      ? invalid(
          'Station consent configuration is not loaded for this project. Import a signed station config before saving informant personal data.',
        )
      : VALID;
  }
  // Stands before the consent_required check, so a refusal behaviour that the phone cannot follow
  // blocks saving even where consent is optional.
  if (!isSupportedRefusal(config.refusal_behaviour)) return invalid('Consent settings need an app update.');
  if (!config.consent_required) return VALID;
  // The notice that the decision names comes first, so a decision on an older notice is judged by
  // that notice while the configuration still lists it. Otherwise the active one is used, and the
  // decision must then match its digest and language.
  const notice =
    config.notice_versions.find((version) => version.notice_version_id === envelope?.notice_version_id) ??
    selectActiveNoticeVersion(config);
  // Without a notice the second argument is undefined, which selects the default informant fields.
  const hasCoveredData = hasNonEmptyInformantPii(values, notice?.covered_fields);
  if (!envelope) {
    return hasCoveredData
      ? invalid('Respondent consent must be recorded before saving informant name, phone, or address.')
      : VALID;
  }
  // Checked after the missing envelope: with no notice, a registration without decision and
  // informant details can still be saved, but a recorded decision cannot be judged.
  if (!notice) return invalid('Selected consent notice version is missing or retired.');
  const problem = decisionProblem(notice, envelope, hasCoveredData);
  return problem ? invalid(problem) : VALID;
}

/** Tables for consent in columns of its own. Nothing calls this: stores keep consent among their small records. */
export const initConsentTables = (db: StoreHandle): Promise<void> =>
  db.execAsync(`
CREATE TABLE IF NOT EXISTS consent_configs (
  project_id TEXT PRIMARY KEY,
  consent_required INTEGER NOT NULL DEFAULT 1,
  config_json TEXT NOT NULL,
  synced_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS consent_records (
  client_id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL,
  client_death_id TEXT,
  death_id TEXT,
  client_draft_id TEXT,
  notice_version_id TEXT NOT NULL,
  notice_language TEXT NOT NULL,
  notice_sha256 TEXT NOT NULL,
  decision TEXT NOT NULL,
  purposes_json TEXT NOT NULL,
  mode TEXT NOT NULL,
  witness_present INTEGER NOT NULL DEFAULT 0,
  supersedes_client_id TEXT,
  recorded_by TEXT NOT NULL,
  recorded_at TEXT NOT NULL,
  sync_state TEXT NOT NULL DEFAULT 'pending'
);`);
