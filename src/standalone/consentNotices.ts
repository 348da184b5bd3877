// Consent in standalone interviews: the built-in notice, whose text the user may replace. The text is one for the whole
// phone.

import { isRecord } from '../lib/guards';
import type { ConsentConfig } from '../model/consent';
import { getSecureItem, setSecureItem } from '../platform/secureStore';
import { WITHOUT_INFORMANT } from '../store/consent/consentConfig';
import { computeUtf8Sha256HexSync } from '../store/consent/noticeDigest';
import { fillPlaceholders, getStandaloneConsentNotice, type NoticeNames } from '../store/consent/standaloneConsent';
import { consentNoticeBundle } from '../store/consent/standaloneNotice';

/**
 * The settings type takes its keys from this list, but the functions below name `en` and `hi` one
 * by one, so another language has to be added there too.
 */
export const STANDALONE_NOTICE_LANGUAGES = ['en', 'hi'] as const;
export const MAX_STANDALONE_NOTICE_LENGTH = 20_000;

export type StandaloneNoticeSettings = Record<(typeof STANDALONE_NOTICE_LANGUAGES)[number], string>;

const STORED_NOTICES = 'tamsel.standalone-consent-notices.v1';
/**
 * Texts stored under another number are ignored on loading, so raising it puts every phone back on
 * the built-in notices.
 */
const SCHEMA = 1;

/** With the placeholders still in the texts. */
export function defaultStandaloneNoticeSettings(): StandaloneNoticeSettings {
  const { text } = consentNoticeBundle();
  return { en: text.en ?? '', hi: text.hi ?? '' };
}

/**
 * Length is counted in UTF-16 units and includes outer spaces: 20,000 units pass, 20,001 do not.
 * Text of spaces alone is refused.
 */
export const validStandaloneNoticeText = (text: unknown): text is string =>
  typeof text === 'string' && text.trim() !== '' && text.length <= MAX_STANDALONE_NOTICE_LENGTH;

/**
 * Nothing stored, broken JSON and an unexpected shape all give an empty object, so the caller
 * falls back to the defaults instead of failing.
 */
function storedNotices(stored: string | null): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(stored ?? 'null');
    return isRecord(value) && value.schema === SCHEMA && isRecord(value.notices) ? value.notices : {};
  } catch {
    return {};
  }
}

export async function loadStandaloneNoticeSettings(): Promise<StandaloneNoticeSettings> {
  const notices = storedNotices(await getSecureItem(STORED_NOTICES));
  const defaults = defaultStandaloneNoticeSettings();
  // Each language falls back by itself: a valid English text is kept even when the Hindi one is
  // blank or too long.
  return {
    en: validStandaloneNoticeText(notices.en) ? notices.en : defaults.en,
    hi: validStandaloneNoticeText(notices.hi) ? notices.hi : defaults.hi,
  };
}

export async function saveStandaloneNoticeSettings({ en, hi }: StandaloneNoticeSettings): Promise<void> {
  // Both texts must be valid, or neither is stored. A built-in text that is saved unchanged counts
  // as the user's own from then on.
  if (![en, hi].every(validStandaloneNoticeText)) throw new Error('standalone_notice_invalid');
  await setSecureItem(STORED_NOTICES, JSON.stringify({ schema: SCHEMA, notices: { en, hi } }));
}

/** Null for a language in which the app has no notice. */
export function standaloneConsentConfig(
  projectId: string,
  language: string,
  names: NoticeNames = {},
): ConsentConfig | null {
  const notice = getStandaloneConsentNotice(language, names);
  return (
    notice && {
      project_id: projectId,
      consent_required: true,
      notice_versions: [notice],
      contacts: {
        deletion: { email: '', phone: '' },
        mentor_institution: {},
        central_team: { email: '', phone: '' },
        dpo: null,
        districts: {},
      },
      retention: { period_days: null, expiry_action: 'lock' },
      refusal_behaviour: WITHOUT_INFORMANT,
    }
  );
}

/** The same with the user's own text. Its id follows the text as it is read out, with the names filled in. */
export async function standaloneConsentConfigWithSavedNotice(
  projectId: string,
  language: string,
  names: NoticeNames = {},
): Promise<ConsentConfig | null> {
  // The built-in notice is built first because it decides whether the language is supported and
  // supplies the fields that the saved text does not replace.
  const config = standaloneConsentConfig(projectId, language, names);
  const notice = config?.notice_versions[0];
  if (!config || !notice) return null;
  const saved = await loadStandaloneNoticeSettings();
  // The choice follows the language of the notice found, not the one asked for, so text and notice
  // cannot differ in language.
  const text = fillPlaceholders(notice.language === 'hi' ? saved.hi : saved.en, notice.language, names);
  // Hashed after the names are filled in, so the same saved text with another interviewer's name
  // gets another hash, and with it another id.
  const text_sha256 = computeUtf8Sha256HexSync(text);
  const ownNotice = { ...notice, text, text_sha256, notice_version_id: `standalone-${text_sha256}` };
  return { ...config, notice_versions: [ownNotice] };
}
