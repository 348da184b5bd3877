// Interviews of which the server counts another version than this phone's. The phone mostly synchronises while nobody
// looks, so its store remembers them until the interviewer has seen it.
import type { StoreHandle } from '../../model/storeHandle';
import { runInTransaction } from '../../store/db/dbTransaction';
import { deleteMeta, getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { getDraftRow } from '../../store/drafts/draftLists';
import type { ServerKeptUpload } from './uploadRun';

export interface HistoryNotice extends ServerKeptUpload {
  /** Another interview of the case took its place. */
  superseded: boolean;
  /** It was changed on two devices, and the newer answers took the place of the others. */
  replaced?: true;
}

const NOTICES = 'history-notices';
const MAX_NOTICES = 50;

/** Newest first. */
export const historyNotices = async (db: StoreHandle): Promise<HistoryNotice[]> =>
  (await getMeta<HistoryNotice[]>(db, NOTICES)) ?? [];

export const dismissHistoryNotices = (db: StoreHandle): Promise<void> => deleteMeta(db, [NOTICES]);

export const recordHistoryNotice = (db: StoreHandle, notice: HistoryNotice): Promise<void> =>
  runInTransaction(db, async (tx) => {
    const others = (await historyNotices(tx)).filter(({ uniqueId }) => uniqueId !== notice.uniqueId);
    await setMeta(tx, NOTICES, [notice, ...others].slice(0, MAX_NOTICES));
  });

/** For an interview that leaves the phone before it was opened again, which would have told of it. */
export async function tellOfReplaced(db: StoreHandle, draftId: string): Promise<void> {
  if ((await getMeta(db, META.replacedByNewer + draftId)) !== true) return;
  const uniqueId = (await getDraftRow(db, draftId))?.unique_id ?? '';
  if ((await historyNotices(db)).some((notice) => notice.uniqueId === uniqueId)) return;
  await recordHistoryNotice(db, { uniqueId, locked: false, superseded: false, replaced: true });
}
