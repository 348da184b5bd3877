// What SmartVA has to know of the place of death. Frozen with each interview, so that a result computed later still refers
// to the options under which the interview was made. Snapshots are compared and hashed as JSON text: the order of their
// members is part of them.

import { isRecord } from '../lib/guards';
import type { SmartVaTarget } from '../model/access';
import type { Answers } from '../model/draft';
import { sha256Hex } from '../platform/crypto';
import type { OfflineProfile } from './offlineProfile';
import { STANDALONE_SMARTVA_DEFAULTS } from './project';

export interface SmartVaOptions {
  country: string;
  /** High mortality from HIV/AIDS. */
  hiv: boolean;
  /** High mortality from malaria. */
  malaria: boolean;
  /** Use the questions on health care. */
  hce: boolean;
  /** Use the words of the narrative. */
  freetext: boolean;
}

export interface SmartVaOptionsSnapshot {
  schemaVersion: 1;
  /** The server's form, or the instrument code of an interview without a server. */
  formId: string;
  /** The server's time of the form, or the instrument's version. */
  formUpdatedAt: string;
  options: SmartVaOptions;
  optionsDigest: string;
  /** Built from the interview's own answers. */
  source?: 'interview';
}

const DIGEST = /^sha256:[0-9a-f]{64}$/i;

const isDigest = (value: unknown): value is string => typeof value === 'string' && DIGEST.test(value);
const isNotBlank = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export const isSmartVaOptions = (value: unknown): value is SmartVaOptions =>
  isRecord(value) &&
  isNotBlank(value.country) &&
  [value.hiv, value.malaria, value.hce, value.freetext].every((flag) => typeof flag === 'boolean');

export const isSmartVaOptionsSnapshot = (value: unknown): value is SmartVaOptionsSnapshot =>
  isRecord(value) &&
  value.schemaVersion === 1 &&
  isNotBlank(value.formId) &&
  isNotBlank(value.formUpdatedAt) &&
  isSmartVaOptions(value.options) &&
  isDigest(value.optionsDigest);

export const digestSmartVaOptions = async (options: SmartVaOptions): Promise<string> =>
  `sha256:${await sha256Hex(JSON.stringify(options))}`;

/** Where the interview takes place. */
interface SmartVaPlace {
  siteId: string;
  orgUnitId?: string | null | undefined;
}

/** The first target of the place decides, also when it is unusable. Its digest is the server's and is only copied. */
export function projectSmartVaSnapshot(
  targets: readonly SmartVaTarget[] | null | undefined,
  { siteId, orgUnitId }: SmartVaPlace,
): SmartVaOptionsSnapshot | null {
  const target = targets?.find(
    ({ schema_version, site_id, org_unit_id }) =>
      schema_version === 1 && site_id === siteId && org_unit_id === (orgUnitId ?? null),
  );
  if (!target?.form_id || !target.form_updated_at) return null;
  if (!isSmartVaOptions(target.options) || !isDigest(target.options_digest)) return null;
  return {
    schemaVersion: 1,
    formId: target.form_id,
    formUpdatedAt: target.form_updated_at,
    options: { ...target.options },
    optionsDigest: target.options_digest,
  };
}

type CountryOf = Pick<OfflineProfile, 'country'> | null | undefined;

async function standaloneSnapshot(
  profile: CountryOf,
  hiv: boolean | null,
  malaria: boolean | null,
  formId: string,
  formUpdatedAt: string,
): Promise<SmartVaOptionsSnapshot | null> {
  const country = profile?.country.trim();
  if (!country || hiv === null || malaria === null) return null;
  const options = { country, hiv, malaria, ...STANDALONE_SMARTVA_DEFAULTS };
  return { schemaVersion: 1, formId, formUpdatedAt, options, optionsDigest: await digestSmartVaOptions(options) };
}

const isHigh = (level: string | null | undefined) => (level ? level === 'high' : null);

/** Null while the profile lacks the country or a mortality level. */
export const standaloneSmartVaSnapshot = (
  profile: OfflineProfile | null | undefined,
  formId: string,
  formUpdatedAt: string,
): Promise<SmartVaOptionsSnapshot | null> =>
  standaloneSnapshot(
    profile,
    isHigh(profile?.hiv_mortality),
    isHigh(profile?.malaria_mortality),
    formId,
    formUpdatedAt,
  );

const HIGH_BY_ANSWER: Record<string, boolean> = { high: true, low: false, veryl: false };

const highFromAnswer = (answer: unknown): boolean | null =>
  typeof answer === 'string' && Object.hasOwn(HIGH_BY_ANSWER, answer) ? (HIGH_BY_ANSWER[answer] ?? null) : null;

/** From the interview's answers on HIV/AIDS and malaria; only the country comes from the profile. */
export async function standaloneSmartVaSnapshotFromAnswers(
  profile: CountryOf,
  answers: Answers,
  formId: string,
  formUpdatedAt: string,
): Promise<SmartVaOptionsSnapshot | null> {
  const [hiv, malaria] = [highFromAnswer(answers.Id10002), highFromAnswer(answers.Id10003)];
  const snapshot = await standaloneSnapshot(profile, hiv, malaria, formId, formUpdatedAt);
  return snapshot && { ...snapshot, source: 'interview' };
}
