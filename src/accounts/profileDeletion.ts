/** Removes accounts: a demo user for good, a server account on request, and a profile from this phone. */
import type { Slot } from '../model/account';
import { ApiError } from '../model/errors';
import { deleteSecureItem } from '../platform/secureStore';
import { ErrorCode } from '../server/errorCodes';
import { clearProfileDeleteGrant, hasProfileDeleteGrant } from '../store/db/grants';
import { copiesForCodingCount, sendableWorkCount } from '../store/db/interviewerDb';
import {
  accountServerChanged,
  forgetDevice,
  loadAccounts,
  loadDevice,
  loadDeviceSecret,
  notifyAccountChange,
  readJson,
  serializeAccountStorage,
  slotHolding,
  wipeInterviewer,
  writeJson,
} from './accounts';
import { authedRequest } from './authedRequest';
import { postAuth } from './enrolment';

/** Tells the server that a profile was deleted from the phone. */
export interface ProfileDeletionReport {
  /** The slot whose enrolment vouches for the report. */
  slot: Slot;
  device_id: string;
  user_id: string;
  /** Unsent records deleted with the profile; null when nobody could count them. */
  unsent_count: number | null;
  /** They could not be counted, and the user accepted that they may be lost. */
  loss_confirmed: boolean;
}

export class ProfileDeleteRefusedError extends Error {
  readonly code: 'not_verified' | 'unsent_work' | 'confirmation_required';
  constructor(code: ProfileDeleteRefusedError['code']) {
    super(code);
    this.name = 'ProfileDeleteRefusedError';
    this.code = code;
  }
}

const QUEUE = 'profile_deletions';

export async function deleteDemoAccount(userId: string, password: string): Promise<void> {
  await authedRequest(userId, '/api/v1/me/account/delete', { method: 'POST', body: { password } });
  await wipeInterviewer(userId);
  if ((await loadAccounts('demo')).length === 0 && (await loadDevice('demo'))) await forgetDevice('demo');
  notifyAccountChange();
}

/** Nothing changes on the phone: the server's staff decide. */
export async function requestAccountDeletion(userId: string): Promise<void> {
  await authedRequest(userId, '/api/v1/me/deletion-request', { method: 'POST', body: {} });
}

export async function loadQueuedDeletions(): Promise<ProfileDeletionReport[]> {
  const queue = await readJson<ProfileDeletionReport[]>(QUEUE);
  return Array.isArray(queue) ? queue : [];
}

export const updateQueuedDeletions = (
  change: (queue: ProfileDeletionReport[]) => ProfileDeletionReport[],
): Promise<void> =>
  serializeAccountStorage(async () => {
    const next = change(await loadQueuedDeletions());
    await (next.length > 0 ? writeJson(QUEUE, next) : deleteSecureItem(QUEUE));
  });

const sameProfile = (one: ProfileDeletionReport, other: ProfileDeletionReport) =>
  one.user_id === other.user_id && one.device_id === other.device_id;

/** "retry" when the server did not take the report yet; throws when it refuses it. */
export async function sendDeletionReport(report: ProfileDeletionReport): Promise<'done' | 'retry'> {
  const { slot, ...fields } = report;
  const device = await loadDevice(slot);
  const device_secret = await loadDeviceSecret(slot);
  // Without the enrolment that it was made under, nobody can vouch for the report.
  if (!device || !device_secret || device.device_id !== report.device_id) return 'done';
  try {
    await postAuth(device.server, '/profile-deletions', { ...fields, device_secret });
    return 'done';
  } catch (error) {
    if (!(error instanceof ApiError)) return 'retry';
    const { status, code } = error;
    // A closed server or a page of some proxy in between: the report never arrived.
    const unheard = code === ErrorCode.MAINTENANCE || code === ErrorCode.REDIRECTED_RESPONSE;
    if (unheard || status === 429 || status >= 500) return 'retry';
    if (status === 400 || status === 409) throw error;
    return 'done';
  }
}

/** Sends what could not be sent when the profiles were deleted. */
export async function sendQueuedProfileDeletions(): Promise<void> {
  const finished: ProfileDeletionReport[] = [];
  for (const report of await serializeAccountStorage(loadQueuedDeletions)) {
    const outcome = await sendDeletionReport(report).catch(() => 'refused');
    if (outcome !== 'retry') finished.push(report);
  }
  if (finished.length === 0) return;
  await updateQueuedDeletions((queue) =>
    queue.filter((report) => !finished.some((other) => sameProfile(report, other))),
  );
}

/** Reports the deletion to the account's server, now or later; a server that refuses it keeps the profile here. */
async function reportDeletion(userId: string, count: number | null, lossConfirmed: boolean): Promise<void> {
  const slot = await slotHolding(userId);
  const account = slot && (await loadAccounts(slot)).find(({ user_id }) => user_id === userId);
  const device = slot && (await loadDevice(slot));
  if (!account || account.standalone || !device || accountServerChanged(account, device)) return;
  const report: ProfileDeletionReport = {
    slot,
    device_id: device.device_id,
    user_id: userId,
    unsent_count: count,
    loss_confirmed: count === null && lossConfirmed,
  };
  if ((await sendDeletionReport(report)) === 'done') return;
  await updateQueuedDeletions((queue) => [...queue.filter((other) => !sameProfile(report, other)), report]);
}

/** What goes with the profile; nothing, rather than none, while its store is locked. */
export async function countDeletionLosses(userId: string): Promise<{ unsent: number; codings: number } | undefined> {
  const [unsent, codings] = await Promise.all([sendableWorkCount(userId), copiesForCodingCount(userId)]);
  return unsent === undefined || codings === undefined ? undefined : { unsent, codings };
}

/** Without a server, nothing that the profile holds can ever be sent. */
const isStandalone = async (userId: string): Promise<boolean> =>
  (await loadAccounts()).some(({ user_id, standalone }) => user_id === userId && standalone);

/** Deletes the profile and all it holds from this phone, when nothing unsent would be lost unknowingly. */
export async function deleteProfile(
  userId: string,
  unsentCount: number | null | undefined,
  lossConfirmed: boolean,
): Promise<void> {
  const stored = (await countDeletionLosses(userId))?.unsent;
  if (stored === undefined && !hasProfileDeleteGrant(userId)) throw new ProfileDeleteRefusedError('not_verified');
  const count = stored ?? unsentCount ?? null;
  const isAccepted = lossConfirmed && (await isStandalone(userId));
  if (count !== null && count > 0 && !isAccepted) throw new ProfileDeleteRefusedError('unsent_work');
  if (count === null && !lossConfirmed) throw new ProfileDeleteRefusedError('confirmation_required');
  await reportDeletion(userId, count, lossConfirmed);
  clearProfileDeleteGrant(userId);
  await wipeInterviewer(userId);
  notifyAccountChange();
}
