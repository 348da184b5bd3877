// What the app-wide state needs of the modules beside it.
import type { AccessSummary } from '../model/access';
import type { ReferencePack } from '../model/referenceData';
import type { StoreHandle } from '../model/storeHandle';
import type { NativeSyncHandlers } from '../sync/nativeNotificationSync';
import type { ReferenceRefresh } from '../sync/reference/referenceData';
import type { InterviewerSyncResult } from '../sync/sync';

/** What a full sync came to. */
export interface SyncReport {
  sync: InterviewerSyncResult;
  /** The projects as the server gave them at the end. */
  reference?: ReferencePack | undefined;
}

export interface SyncServices {
  /** True when it ran a full sync. */
  refreshNativeNotifications(userId: string, db?: StoreHandle): Promise<boolean>;
  runNativeSync(userId: string, db: StoreHandle, handlers?: NativeSyncHandlers): Promise<SyncReport>;
  refreshReferenceData(userId: string, db: StoreHandle, options: ReferenceRefresh): Promise<unknown>;
  uploadQueuedWork(userId: string, db: StoreHandle): Promise<unknown>;
  reconcileReferenceAccess(db: StoreHandle, access: AccessSummary): Promise<unknown>;
  rememberCollectionGate(db: StoreHandle, access: AccessSummary, receivedAt: number): Promise<unknown>;
}
