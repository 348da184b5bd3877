// The on-phone DORIS editor of one case, joined to the account's store.
import { getOrCreateOrvoDeviceIdentity } from '../accounts/offlineIdentity';
import {
  type AllowabilityIndex,
  codingContextFromInterview,
  createAllowabilityIndex,
} from '../coding/icd11/allowability';
import { allowabilityPack } from '../coding/packs/allowabilityPack';
import { offlineEngine } from '../engines/appEngines';
import { createOfflineDorisEditor, type OfflineDorisEditor } from '../engines/icd11/offlineDorisEditor';
import { isRecord } from '../lib/guards';
import { quietly } from '../lib/quietly';
import { getOfflineProfile } from '../standalone/offlineProfile';
import { runInTransaction } from '../store/db/dbTransaction';
import { getOfflineCoding, type OfflineCodingRecord, saveOfflineCoding } from '../store/drafts/offlineCodingRows';
import { assertAllowed, type LocalCase } from './caseAccess';
import { recordEvent, storedTimeline } from './caseTimeline';
import type { OpenedOfflineCase } from './openedCase';

/**
 * Built with the first editor and then shared by the editors of all cases, since it depends on the
 * pack alone.
 */
let allowabilityIndex: AllowabilityIndex | undefined;

/** The draft's timeline and the record are committed together or not at all. */
async function saveWithTimeline(local: LocalCase, record: OfflineCodingRecord): Promise<void> {
  // A check just before the write, because rights or consent may have changed since the operation
  // began.
  await assertAllowed(local);
  await runInTransaction(local.db, async (db) => {
    // Recorded before the timeline is read, so that the copy in the record includes this event.
    // Both calls get the transaction's `db` in place of the one in `local`.
    await recordEvent({ ...local, db }, 'initial_saved', record.updated_at);
    const codingTimelineV1 = await storedTimeline({ ...local, db });
    // A missing provenance counts as an empty object. One that isn't a JSON object throws below,
    // which also rolls back the event just recorded.
    const provenance: unknown = quietly(() => JSON.parse(record.provenance ?? '{}'));
    if (!isRecord(provenance)) throw new Error('offline_save_invalid');
    await saveOfflineCoding(db, { ...record, provenance: JSON.stringify({ ...provenance, codingTimelineV1 }) });
  });
}

/**
 * The allowability context is taken from the answers at opening, so an editor must be created anew
 * for changed answers.
 */
export function createCaseEditor(local: LocalCase, { draft }: OpenedOfflineCase): OfflineDorisEditor {
  allowabilityIndex ??= createAllowabilityIndex(allowabilityPack);
  return createOfflineDorisEditor(
    offlineEngine(),
    { get: (draftId) => getOfflineCoding(local.db, draftId), save: (record) => saveWithTimeline(local, record) },
    { index: allowabilityIndex, context: codingContextFromInterview(draft.data ?? {}), confirmedBy: local.userId },
  );
}

/**
 * Without a device identity there is nothing to save under, so it throws. A missing profile is
 * acceptable and gives null.
 */
export async function resolveOfflineSaveContext() {
  const identity = await getOrCreateOrvoDeviceIdentity();
  if (!identity) throw new Error('offline_device_identity_unavailable');
  return { deviceUuid: identity.uuid, coderProfileUpdatedAt: (await getOfflineProfile())?.updated_at ?? null };
}
