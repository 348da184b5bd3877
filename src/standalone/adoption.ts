// Handing records that were made without a server over to one: what would be sent, through whom and where to. Also the
// words for a server's refusals. No screen offers the handover yet.
import { loadDevice } from '../accounts/accounts';
import { getOrCreateOrvoDeviceIdentity } from '../accounts/offlineIdentity';
import { t } from '../language/i18n';
import type { AccessSummary } from '../model/access';
import type { AccountRecord, DeviceRecord } from '../model/account';
import type { StoreHandle } from '../model/storeHandle';
import { loadConsents } from '../store/consent/consentStore';
import { getMeta, metaByPrefix, setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { completedDrafts } from '../store/drafts/draftLists';
import type { OfflineCodingRecord } from '../store/drafts/offlineCodingRows';
import { isCodingStale, offlineCodingBody } from '../sync/upload/sentCoding';
import { isUploadable, sentAnswers } from '../sync/upload/submission';
import { uploadQueuedWork } from '../sync/upload/uploadQueue';
import type { UploadRunResult } from '../sync/upload/uploadRun';
import { getOfflineProfile, type OfflineProfile } from './offlineProfile';

export interface AdoptionRecord {
  /** Origin of the server that takes the records. */
  server: string;
  /** The online account through which they are sent. */
  userId: string;
  projectId: string;
  siteId: string;
}

export interface StandaloneCounts {
  /** Completed interviews that are still to be sent. */
  interviews: number;
  /** Codings that go with them. */
  codings: number;
  /** Interviews whose answers changed after they were coded. */
  staleDraftIds: string[];
  /** Interviews that are held back from sending. */
  held: number;
}

const ADOPTION = 'standalone:adoption';
const MAX_PROFILE_TEXT = 200;

export const getAdoption = async (db: StoreHandle): Promise<AdoptionRecord | null> =>
  (await getMeta<AdoptionRecord>(db, ADOPTION)) ?? null;

export const saveAdoption = (db: StoreHandle, record: AdoptionRecord): Promise<void> => setMeta(db, ADOPTION, record);

/** A coding that cannot be read goes with no interview, but keeps none from being counted. */
function isSendable(coding: OfflineCodingRecord, answersHash: string, deviceUuid: string): boolean {
  try {
    return offlineCodingBody(coding, answersHash, deviceUuid) !== null;
  } catch {
    return false;
  }
}

export async function standaloneCounts(db: StoreHandle, deviceUuid: string): Promise<StandaloneCounts> {
  const [drafts, consents, codingRows, heldRow, leftRows] = await Promise.all([
    completedDrafts(db),
    loadConsents(db),
    db.getAllAsync<OfflineCodingRecord>('SELECT * FROM offline_coding'),
    db.getFirstAsync<{ held: number }>('SELECT COUNT(*) AS held FROM drafts WHERE upload_issue IS NOT NULL'),
    metaByPrefix(db, META.codingLeft),
  ]);
  const codings = new Map(codingRows.map((coding) => [coding.client_draft_id, coding]));
  const sentWith = new Map(leftRows.map(({ key, value }) => [key.slice(META.codingLeft.length), JSON.parse(value)]));

  const counts: StandaloneCounts = { interviews: 0, codings: 0, staleDraftIds: [], held: heldRow?.held ?? 0 };
  for (const draft of drafts) {
    if (!isUploadable(draft.draft.data, draft.completion)) continue;
    const coding = codings.get(draft.id);
    if (!coding) {
      counts.interviews += 1;
      continue;
    }
    const { answersHash } = sentAnswers(draft, consents);
    const sendable = isSendable(coding, answersHash, deviceUuid);
    const stale = !sendable && Boolean(coding.ucod_code) && isCodingStale(coding, answersHash);
    if (stale) counts.staleDraftIds.push(draft.id);
    if (stale && sentWith.get(draft.id) === answersHash) continue;
    counts.interviews += 1;
    if (sendable) counts.codings += 1;
  }
  return counts;
}

/** The accounts that may receive the records. */
export const adoptionTargets = (accounts: readonly AccountRecord[]): AccountRecord[] =>
  accounts.filter(
    ({ standalone, needs_sign_in, access_removed, terms_required, access_blocked, collection_access }) =>
      !standalone &&
      !needs_sign_in &&
      !access_removed &&
      !terms_required &&
      !access_blocked &&
      collection_access !== false,
  );

interface AdoptionSituation {
  device: DeviceRecord | null | undefined;
  counts: StandaloneCounts | null | undefined;
  adoption: AdoptionRecord | null | undefined;
  accounts: readonly AccountRecord[];
}

export function adoptionOffer({
  device,
  counts,
  adoption,
  accounts,
}: AdoptionSituation): { host: string; targets: AccountRecord[] } | null {
  if (!device || !counts?.interviews || adoption) return null;
  const targets = adoptionTargets(accounts);
  return targets.length > 0 ? { host: new URL(device.server).host, targets } : null;
}

/** Where the account may interview without a registered death. */
export const adoptionSites = ({
  projects,
}: Pick<AccessSummary, 'projects'>): { projectId: string; siteId: string; siteName: string }[] =>
  projects.flatMap(({ project_id, project_name, actions }) =>
    actions.interview
      .filter(({ web_intake_mode }) => web_intake_mode === 'direct' || web_intake_mode === 'both')
      .map(({ site_id, site_name }) => ({
        projectId: project_id,
        siteId: site_id,
        siteName: `${project_name} · ${site_name}`,
      })),
  );

/** The organisation that the interviewer claims to belong to, when it is a possible code. */
export function orgCodeClaim(text: string | null | undefined): string | null {
  const code = text?.trim() ?? '';
  return /^[A-Za-z0-9_-]{1,64}$/.test(code) ? code : null;
}

interface ProfileSnapshot {
  name: string | null;
  designation: string | null;
  facility: string | null;
  country: string | null;
}

export function profileSnapshot(profile: OfflineProfile | null | undefined): ProfileSnapshot {
  const part = (text: string | undefined) =>
    Array.from(text?.trim() ?? '')
      .slice(0, MAX_PROFILE_TEXT)
      .join('') || null;
  return {
    name: part(profile?.name),
    designation: part(profile?.designation),
    facility: part(profile?.facility_name),
    country: part(profile?.country),
  };
}

export async function pushStandaloneRecords(db: StoreHandle): Promise<UploadRunResult> {
  const adoption = await getAdoption(db);
  if (!adoption) throw new Error('standalone_not_adopted');
  const device = await loadDevice();
  if (device?.server !== adoption.server) throw new Error('standalone_server_changed');
  const identity = await getOrCreateOrvoDeviceIdentity();
  if (!identity) throw new Error('standalone_orvo_only');
  const profile = await getOfflineProfile();
  return uploadQueuedWork(adoption.userId, db, {
    standalone: {
      projectId: adoption.projectId,
      siteId: adoption.siteId,
      clientDeviceUuid: identity.uuid,
      profileSnapshot: profileSnapshot(profile),
      orgCode: orgCodeClaim(profile?.org_code),
    },
  });
}

const CODING_REFUSALS: ReadonlyMap<string | null | undefined, string> = new Map([
  ['coding_grant_required', 'standaloneCodingRefusedGrant'],
  ['coding_mode_mismatch', 'standaloneCodingRefusedMode'],
  ['coded_version_superseded', 'standaloneCodingRefusedStale'],
  ['not_available', 'standaloneCodingRefusedNotAvailable'],
  ['narrative_qa_required', 'codingRefused_narrative_qa_required'],
]);

/** Why the server did not take a coding. The text follows a colon. */
export const codingNoticeText = (code: string | null | undefined): string =>
  t(CODING_REFUSALS.get(code) ?? 'standaloneCodingRefusedAllocation');

const HELD_BACK: ReadonlyMap<string | null | undefined, string> = new Map([
  ['device_mismatch', 'standaloneHeldDeviceMismatch'],
  ['conflict', 'standaloneHeldConflict'],
  ['consent_invalid', 'standaloneHeldConsent'],
  ['consent_required', 'standaloneHeldConsent'],
  ['consent_conflict', 'standaloneHeldConsent'],
  ['standalone_invalid', 'standaloneHeldInvalid'],
  ['offline_coding_invalid', 'standaloneHeldInvalid'],
]);

/** Why an interview is held back from sending, by the server's refusal. */
export const heldText = (code: string | null | undefined): string => t(HELD_BACK.get(code) ?? 'standaloneHeldOther');
