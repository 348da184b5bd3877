/** Keeps in an account's record what the server last said that its user may do, and tells those who need to know. */
import type { AccessSummary } from '../model/access';
import type { AccountRecord, OfflineCodingQuality } from '../model/account';
import { sha256Hex } from '../platform/crypto';
import { accessCapabilities, parseAccessSummary } from '../server/accessSummary';
import { hasTypedTrainingSession, trainingAreas, withTrainingCollection } from '../server/training';
import { offlineCodingProjectIds, offlineCodingQuality, stableAccessJson } from '../server/variant';
import { notifyAccessChange, notifyAccountChange, notifyTermsChange, updateAccount } from './accounts';

/** The access fields of an account record. */
interface AccountAccess {
  collection: boolean;
  registration: boolean;
  registeredDeaths: boolean;
  coding: boolean;
  reviewing: boolean;
  supervision: boolean;
  offlineCodingProjects: string[];
  /** Digest of roles and projects; absent when they are not known. */
  digest?: string | undefined;
  training: { coding: boolean; pending: boolean };
  offlineCodingQuality: OfflineCodingQuality;
}

const NO_ACCESS: AccountAccess = {
  collection: false,
  registration: false,
  registeredDeaths: false,
  coding: false,
  reviewing: false,
  supervision: false,
  offlineCodingProjects: [],
  training: { coding: false, pending: false },
  offlineCodingQuality: {},
};

const trainingProjects = new Map<string, string>();

/** The project whose requests are marked as training; known from the last access summary or the account's store. */
export function rememberTrainingProject(userId: string, projectId: string | null | undefined): void {
  if (projectId) trainingProjects.set(userId, projectId);
}

export const trainingProjectFor = (userId: string): string | undefined => trainingProjects.get(userId);

async function changeAccount(
  userId: string,
  change: (account: AccountRecord) => AccountRecord | undefined,
  notify = notifyAccountChange,
): Promise<void> {
  if (await updateAccount(userId, change)) notify();
}

function isSameRecord(one: AccountRecord, other: AccountRecord): boolean {
  const names = new Set([...Object.keys(one), ...Object.keys(other)]) as Set<keyof AccountRecord>;
  return [...names].every((name) => JSON.stringify(one[name]) === JSON.stringify(other[name]));
}

export const setAccountAccess = (userId: string, access: AccountAccess): Promise<void> =>
  changeAccount(userId, (account) => {
    const { training_coding_access: _, training_pending: __, offline_coding_quality: ___, ...rest } = account;
    const { training, offlineCodingQuality: quality } = access;
    const next: AccountRecord = {
      ...rest,
      collection_access: access.collection,
      registration_access: access.registration,
      registered_deaths_access: access.registeredDeaths,
      coding_access: access.coding,
      reviewing_access: access.reviewing,
      supervision_access: access.supervision,
      coding_history_access: access.digest,
      offline_coding_access: access.offlineCodingProjects,
      ...(Object.keys(quality).length > 0 && { offline_coding_quality: quality }),
      ...(training.coding && { training_coding_access: true }),
      ...(training.pending && { training_pending: true }),
    };
    // Records of earlier versions lack the list.
    return isSameRecord({ offline_coding_access: [], ...account }, next) ? undefined : next;
  });

export const setTermsRequired = (userId: string, required: boolean): Promise<void> =>
  changeAccount(
    userId,
    ({ terms_required, ...rest }) => {
      if ((terms_required === true) === required) return undefined;
      return required ? { ...rest, terms_required: true } : rest;
    },
    () => {
      notifyTermsChange();
      notifyAccountChange();
    },
  );

/** Without a code the block is lifted. */
export const setAccessBlocked = (userId: string, code?: string): Promise<void> =>
  changeAccount(userId, ({ access_blocked, ...rest }) => {
    if (access_blocked === code) return undefined;
    return code === undefined ? rest : { ...rest, access_blocked: code };
  });

async function accountAccessOf(access: AccessSummary): Promise<AccountAccess> {
  const withTraining = withTrainingCollection(access);
  const capabilities = accessCapabilities(withTraining);
  const typed = hasTypedTrainingSession(access);
  return {
    collection: capabilities.intake,
    registration: capabilities.registerDeath,
    registeredDeaths: capabilities.registeredDeaths,
    // The public demo coding alone makes nobody a coder.
    coding: access.roles.includes('coder') || access.roles.includes('coding_tester'),
    reviewing: capabilities.reviewing,
    supervision: capabilities.supervision,
    offlineCodingProjects: offlineCodingProjectIds(access),
    digest: await accessDigest(access),
    training: {
      coding: typed && trainingAreas(access).includes('coding'),
      pending: typed && access.training?.pending === true,
    },
    offlineCodingQuality: offlineCodingQuality(access),
  };
}

/** Takes over an access summary; an unreadable one leaves the account without any access until the next. */
export async function publishAccessSummary(userId: string, value: unknown): Promise<AccessSummary> {
  let access: AccessSummary;
  try {
    access = parseAccessSummary(value);
  } catch (error) {
    await setAccountAccess(userId, NO_ACCESS);
    throw error;
  }
  await setAccessBlocked(userId);
  rememberTrainingProject(userId, access.training?.project_id);
  await setAccountAccess(userId, await accountAccessOf(access));
  await notifyAccessChange(userId, access);
  return access;
}

/** Changes exactly when the user's roles or projects do, the training project included. */
export function accessDigest(access: AccessSummary): Promise<string> {
  return sha256Hex(stableAccessJson({ roles: access.roles, projects: withTrainingCollection(access).projects }));
}
