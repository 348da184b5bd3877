// Consent without a project server: the built-in notice in a language, and the decision with the text that was shown.
import type {
  ConsentDecision,
  ConsentMode,
  NoticeVersion,
  PurposeChoice,
  StandaloneConsentRecord,
} from '../../model/consent';
import type { StoreHandle } from '../../model/storeHandle';
import { getMeta, setMeta } from '../db/meta';
import { META } from '../db/metaKeys';
import {
  buildSortedPurposeChoices,
  computeUtf8Sha256HexSync,
  createDefaultPurposeMap,
  INFORMANT_PII_FIELDS,
} from './noticeDigest';
import { consentNoticeBundle } from './standaloneNotice';

export interface NoticeNames {
  projectName?: string | null | undefined;
  organisation?: string | null | undefined;
}

/** A notice that is built into the app. */
export type StandaloneNotice = NoticeVersion & { bundle_version: string; bundle_sha256: string };

const RESPONDENT_NAME = 'Id10007';
const STUDY_TEAM = { en: 'the study team', hi: 'अध्ययन दल' };

/** Puts the names into the notice; whatever else stands in square brackets becomes "the study team". */
export function fillPlaceholders(text: string, language: string, names: NoticeNames = {}): string {
  const studyTeam = language === 'hi' ? STUDY_TEAM.hi : STUDY_TEAM.en;
  const projectName = names.projectName?.trim() || studyTeam;
  const organisation = names.organisation?.trim() || studyTeam;
  // Functions, because a "$&" in a name would mean something to a replacement text.
  const filled = text
    .replaceAll('[PROJECT NAME]', () => projectName)
    .replaceAll('[ORGANISATION]', () => organisation)
    .replace(/\[[^\]]*\]/g, () => studyTeam);
  // A project's own name may begin in lower case.
  const beginsWithStudyTeam = text.startsWith('[') && filled.startsWith(studyTeam);
  return beginsWithStudyTeam ? `${filled.charAt(0).toUpperCase()}${filled.slice(1)}` : filled;
}

/** Null when the app has no notice in the language. */
export function getStandaloneConsentNotice(language: string, names: NoticeNames = {}): StandaloneNotice | null {
  const bundle = consentNoticeBundle();
  const code = language.trim().toLowerCase();
  if (!Object.hasOwn(bundle.text, code)) return null;
  const text = fillPlaceholders(bundle.text[code] ?? '', code, names);
  const text_sha256 = computeUtf8Sha256HexSync(text);
  return {
    notice_version_id: `standalone-${text_sha256}`,
    version: 1,
    language: code,
    text,
    text_sha256,
    purposes: (bundle.purposes[code] ?? []).map((purpose) => ({
      ...purpose,
      label: fillPlaceholders(purpose.label, code, names),
    })),
    covered_fields: [...INFORMANT_PII_FIELDS, RESPONDENT_NAME],
    allowed_modes: [...bundle.allowed_modes],
    witness_allowed: true,
    bundle_version: bundle.version,
    bundle_sha256: bundle.sha256,
  };
}

export const standaloneDefaultPurposes = (notice: NoticeVersion): Record<string, boolean> =>
  createDefaultPurposeMap(notice);

export interface StandaloneDecision {
  /** Purpose code to whether the respondent agreed; what is missing is granted when it is required. */
  choices: Record<string, boolean>;
  clientId: string;
  clientDraftId: string | null;
  decision: ConsentDecision;
  mode: ConsentMode;
  witnessPresent: boolean;
  recordedAt?: string | undefined;
}

export function buildStandaloneConsentRecord(
  notice: StandaloneNotice,
  { choices, clientId, clientDraftId, decision, mode, witnessPresent, recordedAt }: StandaloneDecision,
): StandaloneConsentRecord {
  const purposes: PurposeChoice[] = buildSortedPurposeChoices(notice, choices);
  return {
    envelope: {
      client_id: clientId,
      client_draft_id: clientDraftId,
      notice_version_id: notice.notice_version_id,
      notice_language: notice.language,
      notice_sha256: notice.text_sha256,
      decision,
      purposes,
      mode,
      witness_present: witnessPresent,
      supersedes_client_id: null,
      recorded_at: recordedAt ?? new Date().toISOString(),
    },
    notice_text: notice.text,
    bundle_version: notice.bundle_version,
    bundle_sha256: notice.bundle_sha256,
  };
}

export const saveStandaloneConsent = (
  db: StoreHandle,
  draftId: string,
  record: StandaloneConsentRecord,
): Promise<void> => setMeta(db, META.standaloneConsent + draftId, record);

export const getStandaloneConsent = (db: StoreHandle, draftId: string): Promise<StandaloneConsentRecord | undefined> =>
  getMeta(db, META.standaloneConsent + draftId);
