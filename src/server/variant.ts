/** Which build this is, and who may code on the phone or online. */
import type { AccessProject, AccessSummary } from '../model/access';
import type { AccountRecord, OfflineCodingQuality } from '../model/account';
import { buildExtras, nativeModule, platformName } from '../platform/build';
import { offlineEnginePlatform } from './platformFamily';

type Extras = Record<string, unknown>;

const hasIcd11Engine = (): boolean => nativeModule('TamselIcd11') !== null;

/** The experimental variant, with standalone mode and coding engines on the phone. */
export const isOrvoVariant = (extra: Extras = buildExtras(), hasEngine: () => boolean = hasIcd11Engine): boolean =>
  extra.appVariant === 'orvo' || hasEngine();

/** Whether both the build and the device can run the coding engines. */
export const isOrvoPhone = (extra?: Extras, hasEngine?: () => boolean): boolean =>
  offlineEnginePlatform(platformName()) && isOrvoVariant(extra, hasEngine);

/** The store updates such a build; the app must not. */
export const isPlayDistribution = (extra: Extras = buildExtras()): boolean => extra.tamselDistribution === 'play';

function allowsOfflineCoding({ self_coding, grants }: AccessProject): boolean {
  const offline = self_coding?.offline_coding;
  return (
    self_coding?.enabled === true &&
    offline?.enabled === true &&
    offline.project_mode === 'unmasked_doris' &&
    offline.icd_classification === 'icd11' &&
    grants.some(({ active, codes, role }) => active && codes === true && role === 'coder')
  );
}

export const offlineCodingProjectIds = ({ projects }: Pick<AccessSummary, 'projects'>): string[] =>
  projects.filter(allowsOfflineCoding).map(({ project_id }) => project_id);

export function offlineCodingQuality({ projects }: Pick<AccessSummary, 'projects'>): OfflineCodingQuality {
  const entries = projects.filter(allowsOfflineCoding).map(({ project_id, self_coding }) => {
    const { narrative_qa_enabled, social_autopsy_enabled } = self_coding?.offline_coding ?? {};
    const quality = { narrative_qa: narrative_qa_enabled === true, social_autopsy: social_autopsy_enabled === true };
    return [project_id, quality] as const;
  });
  return Object.fromEntries(entries.filter(([, quality]) => quality.narrative_qa || quality.social_autopsy));
}

/** What is begun can be finished after the session has ended, or before new terms are accepted. */
export function mayFinishOfflineCoding(account: AccountRecord, projectId?: string | null): boolean {
  if (account.access_removed || account.signed_out) return false;
  if (account.standalone) return true;
  const projects = account.offline_coding_access ?? [];
  return projectId ? projects.includes(projectId) : projects.length > 0;
}

/** For one project, or with none given, for any. */
export const canUseOfflineCoding = (account: AccountRecord, projectId?: string | null): boolean =>
  !account.needs_sign_in && !account.terms_required && mayFinishOfflineCoding(account, projectId);

export const canUseOnlineCoding = ({ coding_access }: AccountRecord): boolean => coding_access === true;

/** Access data as text without the server's clock, so that only a change of access changes it. */
export const stableAccessJson = (value: unknown): string =>
  JSON.stringify(value, (key, part) => (key === 'server_time' ? undefined : part));
