/*
 * Loads the access profile of one account, either from the phone alone for a standalone account or
 * from the server with a saved copy as fallback. For a server account the summary is fetched,
 * projected to labels, checked and stored, or else the stored profile is read back and checked
 * against the same identity. Between these waits the account is looked up again, and the access
 * digest found after the fetch must still hold at the end. A result that can't be tied to the
 * present slot, server, user and digest is refused with one common error.
 */
import { refreshAccessSummaryForAction } from '../../accounts/accessRefresh';
import { accessDigest } from '../../accounts/accountAccess';
import { acceptedServerOrigin } from '../../accounts/accountServer';
import { loadAccounts, loadActiveSlot, loadDevice } from '../../accounts/accounts';
import { isSha256 } from '../../lib/guards';
import type { AccessSummary } from '../../model/access';
import type { AccountRecord, Slot } from '../../model/account';
import { malformedReply } from '../../model/errors';
import type { ReferencePack } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { isOutOfReach } from '../../server/network';
import { getOfflineProfile, type OfflineProfile } from '../../standalone/offlineProfile';
import { isUnlocked, openInterviewerDb } from '../../store/db/interviewerDb';
import { getMeta, setMeta } from '../../store/db/meta';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import {
  type ProfileIdentity,
  parseSavedAccessProfile,
  projectAccessProfile,
  type SavedAccessProfile,
} from './savedProfile';

/**
 * One entry in the interviewer's own store, overwritten by each successful save and set to null
 * when the saved profile can't be relied on.
 */
const PROFILE_KEY = 'accessProfile.v1';

export type LoadedProfile =
  | { kind: 'standalone'; userId: string; slot: Slot; name: string; profile: OfflineProfile | null }
  | {
      kind: 'server';
      /** Fetched just now, as opposed to saved on the phone. */
      current: boolean;
      profile: SavedAccessProfile;
      /**
       * Undefined when no reference data is cached or when it belongs to another user; the profile
       * is returned all the same.
       */
      reference: ReferencePack | undefined;
    };

const unavailable = () => new Error('profile_access_unavailable');

/**
 * One flag is enough to refuse the account, and so is a missing record. As a type guard it lets
 * callers use the record afterwards without a further check for undefined.
 */
export const profileAccountAvailable = (account: AccountRecord | undefined): account is AccountRecord =>
  account !== undefined &&
  !(
    account.signed_out ||
    account.needs_sign_in ||
    account.access_removed ||
    account.access_blocked ||
    account.terms_required
  );

/** Asked again after each wait: on a shared phone the slot, the lock or the account may have changed meanwhile. */
async function currentAccount(userId: string, slot: Slot, server: string | undefined): Promise<AccountRecord> {
  if ((await loadActiveSlot()) !== slot || !isUnlocked(userId)) throw unavailable();
  const account = (await loadAccounts(slot)).find(({ user_id }) => user_id === userId);
  // The two sides must agree: a standalone account is refused when a server is given, and a server
  // account when none is.
  if (!profileAccountAvailable(account) || Boolean(account.standalone) !== (server === undefined)) throw unavailable();
  if (server === undefined) return account;
  // The device and the account each record a server, and both must resolve to the one asked for. A
  // profile is thus never shown for a phone that has since been enrolled elsewhere.
  const servers = [(await loadDevice(slot))?.server, account.server];
  if (servers.some((own) => acceptedServerOrigin(own ?? '') !== server)) throw unavailable();
  return account;
}

/** Nothing while the server has no say. Any other failure casts doubt on what was saved. */
async function fetchSummary(db: StoreHandle, userId: string): Promise<AccessSummary | undefined> {
  try {
    const summary = await refreshAccessSummaryForAction(userId);
    // Thrown inside the try on purpose of the flow below: a reply about another user takes the
    // same path as a failed request.
    if (summary.user.user_id !== userId) throw malformedReply();
    return summary;
  } catch (error) {
    if (isOutOfReach(error)) return undefined;
    // Clears the copy before rethrowing, so that a later offline load can't bring back rights the
    // server has just refused to confirm.
    await setMeta(db, PROFILE_KEY, null);
    throw error;
  }
}

async function saveProfile(db: StoreHandle, summary: AccessSummary, identity: ProfileIdentity) {
  // The account record was read after the fetch, so another refresh may have changed it in
  // between. Saving then would file this summary under a digest that belongs to different access.
  if ((await accessDigest(summary)) !== identity.accessDigest) throw unavailable();
  const profile = parseSavedAccessProfile(projectAccessProfile(summary, identity), identity);
  // A projection that breaks the limits is stored as null, which also removes the older profile,
  // and only then reported as malformed.
  await setMeta(db, PROFILE_KEY, profile ?? null);
  if (!profile) throw malformedReply();
  return profile;
}

async function readProfile(db: StoreHandle, identity: ProfileIdentity) {
  const stored = await getMeta(db, PROFILE_KEY).catch((error: unknown) => {
    // Stored text that isn't valid JSON becomes undefined and counts as no saved profile, while
    // other read errors go on to the caller.
    if (!(error instanceof SyntaxError)) throw error;
  });
  return parseSavedAccessProfile(stored, identity);
}

/** A standalone account has no `server`. */
export async function loadAccessProfile(
  userId: string,
  slot: Slot,
  server: string | undefined,
  offline: boolean,
): Promise<LoadedProfile> {
  const check = () => currentAccount(userId, slot, server);
  await check();
  if (server === undefined) {
    const profile = await getOfflineProfile();
    // The name comes from the second check, so the record is the one that held after the wait.
    return { kind: 'standalone', userId, slot, name: (await check()).name, profile };
  }

  const db = await openInterviewerDb(userId);
  const summary = offline ? undefined : await fetchSummary(db, userId);
  // Must be read after the fetch, as a refresh can change the digest on the account. One read
  // earlier could reject a good new summary.
  const digest = (await check()).coding_history_access;
  if (!isSha256(digest)) throw unavailable();
  const identity = { slot, server, userId, accessDigest: digest };
  const profile = summary ? await saveProfile(db, summary, identity) : await readProfile(db, identity);
  if (!profile) throw unavailable();
  const pack = await getCachedReferenceData(db);
  // Saving and reading took time. If the digest moved meanwhile, the profile in hand describes
  // access that is no longer the account's.
  if ((await check()).coding_history_access !== digest) throw unavailable();
  const reference = pack?.bootstrap.user.user_id === userId ? pack : undefined;
  return { kind: 'server', current: summary !== undefined, profile, reference };
}
