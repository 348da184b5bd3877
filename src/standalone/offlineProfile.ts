// Who interviews on this phone and how common HIV and malaria are around it. No server tells a standalone interview any of
// this, so the user enters it once per phone.
import { t } from '../language/i18n';
import { isFilledText, isRecord } from '../lib/guards';
import type { Answers, InterviewPrefill } from '../model/draft';
import { getSecureItem, setSecureItem } from '../platform/secureStore';
import { isOrvoPhone } from '../server/variant';
import { interviewerNameFromAccount } from '../store/drafts/interviewerRecall';

export type ProfileSex = 'male' | 'female' | 'other';
export type MortalityLevel = 'none' | 'low' | 'high';

export interface OfflineProfile {
  name: string;
  age_years: number | null;
  sex: ProfileSex | null;
  designation: string;
  facility_name: string;
  country: string;
  state: string;
  /** Code of the district, block or facility. */
  org_code: string;
  hiv_mortality: MortalityLevel | null;
  malaria_mortality: MortalityLevel | null;
  /** UTC */
  updated_at: string;
}

/** As a form hands it in: nothing is checked yet. */
export type OfflineProfileInput = { [Field in keyof OfflineProfile]?: unknown };

type OfflineProfileErrorCode =
  | 'offline_profile_orvo_only'
  | 'offline_profile_name_required'
  | 'offline_profile_country_required'
  | 'offline_profile_age_invalid';

export class OfflineProfileError extends Error {
  readonly code: OfflineProfileErrorCode;
  constructor(code: OfflineProfileErrorCode) {
    super(code);
    this.name = 'OfflineProfileError';
    this.code = code;
  }
}

const PROBLEMS: ReadonlyMap<string, string> = new Map([
  ['offline_profile_name_required', 'offlineProfileNeedName'],
  ['offline_profile_country_required', 'offlineProfileNeedCountry'],
  ['offline_profile_age_invalid', 'offlineProfileNeedAge'],
]);

/** The text for an entry that cannot be saved; undefined for any other failure. */
export const profileProblemKey = (failure: unknown): string | undefined =>
  failure instanceof Error ? PROBLEMS.get(failure.message) : undefined;

const STORED_PROFILE = 'offline_profile';
const MAX_AGE = 130;
/** The questionnaire takes interviewers of these ages, and one value for an age that is not stated. */
const INTERVIEWER_AGE = { min: 18, max: 89, notStated: 99 };

const SEXES: readonly unknown[] = ['male', 'female', 'other'] satisfies ProfileSex[];
const LEVELS: readonly unknown[] = ['none', 'low', 'high'] satisfies MortalityLevel[];

const INTERVIEWER_SEX = { male: 'male', female: 'female', other: 'undetermined' } as const;
const PRESET_LEVEL = { none: 'veryl', low: 'low', high: 'high' } as const;
const LOCKED_QUESTIONS = ['Id10010', 'Id10010a', 'Id10010b', 'Id10002', 'Id10003'];

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

export const isOfflineProfile = (value: unknown): value is OfflineProfile =>
  isRecord(value) &&
  isFilledText(value.name) &&
  isFilledText(value.country) &&
  typeof value.updated_at === 'string' &&
  (value.age_years === null || typeof value.age_years === 'number');

export async function getOfflineProfile(): Promise<OfflineProfile | null> {
  const stored = await getSecureItem(STORED_PROFILE);
  if (stored === null) return null;
  try {
    const value: unknown = JSON.parse(stored);
    return isOfflineProfile(value) ? value : null;
  } catch {
    return null;
  }
}

/** For whoever goes on without a profile, also when it cannot be read. */
export const profileOrNone = (): Promise<OfflineProfile | null> => getOfflineProfile().catch(() => null);

/** Undefined when the input is no age. */
function nullableAgeYears(input: unknown): number | null | undefined {
  if (input === undefined || input === null || input === '') return null;
  const age = typeof input === 'string' && /^-?\d+$/.test(input.trim()) ? Number(input) : input;
  return typeof age === 'number' && Number.isInteger(age) && age >= 0 && age <= MAX_AGE ? age : undefined;
}

export async function saveOfflineProfile(input: OfflineProfileInput): Promise<void> {
  if (!isOrvoPhone()) throw new OfflineProfileError('offline_profile_orvo_only');
  const name = trimmed(input.name);
  if (!name) throw new OfflineProfileError('offline_profile_name_required');
  const country = trimmed(input.country);
  if (!country) throw new OfflineProfileError('offline_profile_country_required');
  const age_years = nullableAgeYears(input.age_years);
  if (age_years === undefined) throw new OfflineProfileError('offline_profile_age_invalid');
  const oneOf = <T>(choices: readonly unknown[], value: unknown) => (choices.includes(value) ? (value as T) : null);
  const profile: OfflineProfile = {
    name,
    age_years,
    sex: oneOf<ProfileSex>(SEXES, input.sex),
    designation: trimmed(input.designation),
    facility_name: trimmed(input.facility_name),
    country,
    state: trimmed(input.state),
    org_code: trimmed(input.org_code),
    hiv_mortality: oneOf<MortalityLevel>(LEVELS, input.hiv_mortality),
    malaria_mortality: oneOf<MortalityLevel>(LEVELS, input.malaria_mortality),
    updated_at: new Date().toISOString(),
  };
  await setSecureItem(STORED_PROFILE, JSON.stringify(profile));
}

type MaybeProfile = OfflineProfile | null | undefined;

const interviewerAge = (profile: MaybeProfile): number | undefined => {
  const age = profile?.age_years;
  const { min, max, notStated } = INTERVIEWER_AGE;
  const accepted =
    typeof age === 'number' && Number.isInteger(age) && ((age >= min && age <= max) || age === notStated);
  return accepted ? age : undefined;
};

const MISSING_FIELD_LABELS = {
  name: 'standaloneProfileNameField',
  age_years: 'standaloneProfileAgeField',
  sex: 'offlineProfileSex',
  country: 'offlineProfileCountry',
  hiv_mortality: 'offlineProfileHiv',
  malaria_mortality: 'offlineProfileMalaria',
} as const;

export type RequiredProfileField = keyof typeof MISSING_FIELD_LABELS;

/** What keeps a standalone interview from starting. */
export function standaloneProfileMissing(profile: MaybeProfile): RequiredProfileField[] {
  const present: Record<RequiredProfileField, boolean> = {
    name: interviewerNameFromAccount(profile?.name) !== '',
    age_years: interviewerAge(profile) !== undefined,
    sex: Boolean(profile?.sex),
    country: trimmed(profile?.country) !== '',
    hiv_mortality: Boolean(profile?.hiv_mortality),
    malaria_mortality: Boolean(profile?.malaria_mortality),
  };
  return (Object.keys(present) as RequiredProfileField[]).filter((field) => !present[field]);
}

export const standaloneProfileMissingText = (missing: readonly RequiredProfileField[]): string =>
  t('standaloneProfileIncomplete', { fields: missing.map((field) => t(MISSING_FIELD_LABELS[field])).join(', ') });

/** Start values of a standalone interview, for a profile with nothing missing. */
export function standalonePrefill(profile: OfflineProfile): InterviewPrefill {
  const name = interviewerNameFromAccount(profile.name);
  const age = interviewerAge(profile);
  const { sex, hiv_mortality: hiv, malaria_mortality: malaria } = profile;
  return {
    interviewer: {
      ...(name && { name }),
      ...(age !== undefined && { age }),
      ...(sex && { sex: INTERVIEWER_SEX[sex] }),
    },
    answers: {
      ...(hiv && { Id10002: PRESET_LEVEL[hiv] }),
      ...(malaria && { Id10003: PRESET_LEVEL[malaria] }),
    },
    lockedQuestionNames: [...LOCKED_QUESTIONS],
  };
}

/**
 * The interviewer's own answers, for interviews of a project that does not fill them itself. The phone has one profile for
 * all its accounts: a colleague's says nothing about this one's user.
 */
export function profileInterviewerAnswers(profile: MaybeProfile, accountName?: string): Answers {
  const name = interviewerNameFromAccount(profile?.name);
  const user = interviewerNameFromAccount(accountName);
  if (name && user && name.toLowerCase() !== user.toLowerCase()) return {};
  const age = interviewerAge(profile);
  const sex = profile?.sex;
  return {
    ...(name && { Id10010: name }),
    ...(age !== undefined && { Id10010a: age }),
    ...(sex && { Id10010b: INTERVIEWER_SEX[sex] }),
  };
}
