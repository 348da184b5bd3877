// An interview in progress as it is synchronised: its row as it was read, and what can come of it.
import type { CompletedDraft, DraftRow } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';

/** A draft's row with its stored text. */
export type SyncItem = DraftRow & Pick<CompletedDraft, 'base_answers'> & { envelope: string };

export interface DraftSyncResult {
  /** The phone and the server now agree. */
  applied: boolean;
  conflict: boolean;
  message: string | null;
  draftId: string;
}

const NEWER_KEPT = 'This interview was also edited on another device; the newer version was kept.';
const LOCAL_KEPT = 'This interview changed on this device while it was syncing; the local version was kept.';

export const nothingDone = (draftId: string): DraftSyncResult => ({
  applied: false,
  conflict: false,
  message: null,
  draftId,
});
export const agreed = (draftId: string, conflict: boolean): DraftSyncResult => ({
  applied: true,
  conflict,
  message: conflict ? NEWER_KEPT : null,
  draftId,
});
export const localKept = (draftId: string): DraftSyncResult => ({
  applied: false,
  conflict: true,
  message: LOCAL_KEPT,
  draftId,
});

/** Conditions of every write: the row is still what was read (`asRead`), and is still shared with the server. */
export const UNCHANGED = 'id = ? AND envelope = ? AND updated_at = ?';
export const OPEN = 'completed = 0 AND draft_sync_blocked = 0';

export const asRead = ({ id, envelope, updated_at }: SyncItem) => [id, envelope, updated_at];
export const isLater = (time: string, than: string) => Date.parse(time) > Date.parse(than);

type CaseIdentity = Pick<DraftRow, 'project_id' | 'site_id' | 'death_id'> & { org_unit_id?: string | null | undefined };
export const isSameCase = (a: CaseIdentity, b: CaseIdentity) =>
  a.project_id === b.project_id &&
  a.site_id === b.site_id &&
  a.death_id === b.death_id &&
  (a.org_unit_id ?? null) === (b.org_unit_id ?? null);

/** Neither completed nor held back, and still shared with the server. */
export const isSynchronised = ({ completed, upload_issue, draft_sync_blocked }: DraftRow): boolean =>
  !completed && !upload_issue && !draft_sync_blocked;

/** Null for an interview that belongs to no case of the server. */
export async function readSyncItem(db: StoreHandle, draftId: string): Promise<SyncItem | null> {
  const item = await db.getFirstAsync<SyncItem>('SELECT * FROM drafts WHERE id = ?', [draftId]);
  return item?.project_id && item.death_id ? item : null;
}

/** From now on the interview stays between the phone and its final submission. */
export async function blockSync(db: StoreHandle, item: SyncItem): Promise<void> {
  await db.runAsync(`UPDATE drafts SET draft_sync_blocked = 1 WHERE ${UNCHANGED} AND ${OPEN}`, asRead(item));
}
