// What the app-wide state needs of the rooms beside it.
import type { AccessSummary } from '../model/access';
import type { StoreHandle } from '../model/storeHandle';

export interface SyncCallbacks {
  onSuperseded?: ((uniqueId: string) => void) | undefined;
  onDraftConflict?: ((uniqueId: string) => void) | undefined;
  onServerKept?: ((uniqueId: string) => void) | undefined;
  onCanCodeNow?: ((uniqueId: string) => void) | undefined;
}

export interface SyncServices {
  /** True when it ran a full sync. */
  refreshNativeNotifications(userId: string, db?: StoreHandle): Promise<boolean>;
  runNativeSync(userId: string, db: StoreHandle, callbacks?: SyncCallbacks): Promise<unknown>;
  refreshReferenceData(userId: string, db: StoreHandle, options: { force: boolean }): Promise<unknown>;
  uploadQueuedWork(userId: string, db: StoreHandle): Promise<unknown>;
  reconcileReferenceAccess(db: StoreHandle, access: AccessSummary): Promise<unknown>;
  rememberCollectionGate(db: StoreHandle, access: AccessSummary, receivedAt: number): Promise<unknown>;
}
