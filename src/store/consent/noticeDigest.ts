// Which consent notice is shown, proven by the digest of its text, and what a respondent agrees to with it.
import type { ConsentConfig, NoticePurpose, NoticeVersion, PurposeChoice } from '../../model/consent';
import { sha256HexSync } from '../../platform/crypto';

export { sha256Hex as computeUtf8Sha256Hex, sha256HexSync as computeUtf8Sha256HexSync } from '../../platform/crypto';

/** Registration fields that identify the informant or lead to them. */
export const INFORMANT_PII_FIELDS = [
  'informant_name',
  'informant_phone',
  'informant_phone_2',
  'address',
  'address_house_street',
  'address_village_ward',
  'address_landmark',
] as const;

/** Consent panels ask for the same few notices at every rendering. */
const REMEMBERED_DIGESTS = 64;
const digests = new Map<string, string>();

function digestOf(text: string): string {
  const known = digests.get(text);
  if (known) return known;
  const digest = sha256HexSync(text);
  if (digests.size >= REMEMBERED_DIGESTS) digests.clear();
  digests.set(text, digest);
  return digest;
}

export function verifyNoticeTextSha256(notice: { text?: unknown; text_sha256?: unknown }): boolean {
  const { text, text_sha256: claimed } = notice;
  return typeof text === 'string' && typeof claimed === 'string' && claimed.trim().toLowerCase() === digestOf(text);
}

export const compareNoticeVersions = (a: NoticeVersion, b: NoticeVersion): number =>
  Number(a.version) - Number(b.version);

/** The newest sound notice in the language, or in any language when there is none in that one. */
export function selectActiveNoticeVersion(
  config: Pick<ConsentConfig, 'notice_versions'> | null | undefined,
  language?: string | null,
): NoticeVersion | null {
  const sound = (config?.notice_versions ?? []).filter(
    (notice) => Number.isInteger(Number(notice.version)) && verifyNoticeTextSha256(notice),
  );
  const wanted = language?.trim().toLowerCase();
  const inLanguage = sound.filter((notice) => notice.language.toLowerCase() === wanted);
  const candidates = inLanguage.length > 0 ? inLanguage : sound;
  return candidates.sort((a, b) => compareNoticeVersions(b, a))[0] ?? null;
}

/** A notice, or a configuration, which stands for its active notice. */
type NoticeSource = Pick<NoticeVersion, 'purposes'> | Pick<ConsentConfig, 'notice_versions'>;

/** Purpose code to whether it was granted, as a map or as a list in which later entries win. */
export type Grants = readonly { code?: unknown; granted?: unknown }[] | Readonly<Record<string, unknown>>;

const purposesOf = (source: NoticeSource): NoticePurpose[] =>
  'purposes' in source ? source.purposes : (selectActiveNoticeVersion(source)?.purposes ?? []);

const isList = (grants: Grants): grants is readonly { code?: unknown; granted?: unknown }[] => Array.isArray(grants);

const grantsByCode = (grants: Grants = {}): Map<unknown, boolean> =>
  new Map(
    isList(grants)
      ? grants.map(({ code, granted }) => [code, !!granted])
      : Object.entries(grants).map(([code, granted]) => [code, !!granted]),
  );

export const createDefaultPurposeMap = (source: NoticeSource): Record<string, boolean> =>
  Object.fromEntries(purposesOf(source).map(({ code, required }) => [code, required]));

/** The purposes as a decision lists them. One that no grant names is granted when it is required. */
export function buildSortedPurposeChoices(source: NoticeSource, grants?: Grants): PurposeChoice[] {
  const given = grantsByCode(grants);
  return purposesOf(source)
    .map(({ code, required }) => ({ code, granted: given.get(code) ?? required }))
    .sort((a, b) => a.code.localeCompare(b.code));
}

export function allRequiredPurposesGranted(source: NoticeSource, grants: Grants): boolean {
  const given = grantsByCode(grants);
  return purposesOf(source).every(({ code, required }) => !required || given.get(code));
}
