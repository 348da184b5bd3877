// Where an interview's SmartVA options come from: its project, the offline profile or its own answers.

import {
  isOptionsDigest,
  isSmartVaOptions,
  type SmartVaOptions,
  type SmartVaOptionsSnapshot,
} from '../coding/smartvaOptions';
import type { SmartVaTarget } from '../model/access';
import type { Answers } from '../model/draft';
import { sha256Hex } from '../platform/crypto';
import type { OfflineProfile } from './offlineProfile';
import { STANDALONE_SMARTVA_DEFAULTS } from './project';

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
  if (!isSmartVaOptions(target.options) || !isOptionsDigest(target.options_digest)) return null;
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
