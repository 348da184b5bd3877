// What the steps of one upload run share: what it was asked to do, what it has achieved, and what happens when the server
// refuses an item.
import { loadAccounts } from '../../accounts/accounts';
import { getOrCreateOrvoDeviceIdentity } from '../../accounts/offlineIdentity';
import { isRecord } from '../../lib/guards';
import type { OfflineCodingQuality } from '../../model/account';
import type { ApiError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { deleteCase } from '../../store/cases/cases';
import { isActiveCaseState } from '../../store/cases/deathActions';
import { noteSendError } from '../../store/sendErrors';
import { notePausedProject } from '../reference/pausedProjects';
import type { CodingOutcome } from './codingReceipt';
import { isFatalUploadError, warnRefused } from './uploadErrors';

/** The server kept its own copy of the interview; nobody can change it any more when it is locked. */
export interface ServerKeptUpload {
  uniqueId: string;
  locked: boolean;
}

/** Sends interviews that were made without a server into a project, with who made them. */
export interface StandaloneUpload {
  projectId: string;
  siteId: string;
  clientDeviceUuid: string;
  profileSnapshot: object;
  orgCode: string | null;
}

export interface UploadOptions {
  onSuperseded?: ((uniqueId: string) => void) | undefined;
  onServerKept?: ((upload: ServerKeptUpload) => void) | undefined;
  onCanCodeNow?: ((uniqueId: string) => void) | undefined;
  standalone?: StandaloneUpload | undefined;
}

export interface UploadRunResult {
  sent: number;
  /** Refused or held back in this run. */
  failed: number;
  supersededUniqueIds: string[];
  serverKeptUploads: ServerKeptUpload[];
  canCodeNowUniqueIds: string[];
  codingOutcomes: CodingOutcome[];
}

export interface UploadRun {
  accountId: string;
  db: StoreHandle;
  options: UploadOptions;
  result: UploadRunResult;
  /** This phone's identity for codings made on it. */
  deviceUuid(): Promise<string | undefined>;
  codingQuality(): Promise<OfflineCodingQuality | undefined>;
}

function once<T>(read: () => Promise<T>): () => Promise<T | undefined> {
  let reading: Promise<T | undefined> | undefined;
  return () => {
    reading ??= read().catch(() => undefined);
    return reading;
  };
}

export const startRun = (accountId: string, db: StoreHandle, options: UploadOptions): UploadRun => ({
  accountId,
  db,
  options,
  result: {
    sent: 0,
    failed: 0,
    supersededUniqueIds: [],
    serverKeptUploads: [],
    canCodeNowUniqueIds: [],
    codingOutcomes: [],
  },
  deviceUuid: once(async () => (await getOrCreateOrvoDeviceIdentity())?.uuid),
  codingQuality: once(async () => {
    const account = (await loadAccounts()).find(({ user_id }) => user_id === accountId);
    return account?.offline_coding_quality;
  }),
});

/** The interviewer no longer takes part in the project: the list of interviews says so while its work waits here. */
export async function noteProjectRefusal(
  db: StoreHandle,
  projectId: string | null,
  { status, code }: ApiError,
): Promise<void> {
  if (status !== 403 || !projectId) return;
  await notePausedProject(db, projectId, { refusal: { status, ...(code !== undefined && { code }) } });
}

/** Notes why the item was not sent. What concerns more than this item is thrown on and ends the run. */
export async function recordRefusal(
  { db, result }: UploadRun,
  item: { id: string; projectId: string | null; label: 'id' | 'draft' },
  what: string,
  error: unknown,
): Promise<ApiError> {
  await noteSendError(db, item.id, error);
  if (isFatalUploadError(error)) throw error;
  const refusal = error as ApiError;
  warnRefused(what, `${item.label}=${item.id}`, refusal);
  await noteProjectRefusal(db, item.projectId, refusal);
  result.failed += 1;
  return refusal;
}

/** A case that the reply says is finished leaves the phone's list. */
export async function purgeTerminalAcknowledgement(
  db: StoreHandle,
  projectId: string | null,
  reply: unknown,
): Promise<void> {
  const acknowledged = isRecord(reply) && isRecord(reply.case) ? reply.case : {};
  const { death_id, state } = acknowledged;
  if (!projectId || typeof death_id !== 'string' || death_id === '') return;
  if (typeof state === 'string' && !isActiveCaseState(state)) await deleteCase(db, projectId, death_id);
}
