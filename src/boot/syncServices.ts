/** What the app-wide state asks of the sync: one object, made once. */
import type { SyncServices } from '../app-state/services';
import { createNativeSync } from '../sync/nativeNotificationSync';
import { rememberCollectionGate } from '../sync/reference/collectionGate';
import { reconcileReferenceAccess, refreshReferenceData } from '../sync/reference/referenceData';
import { sendQueuedWork, syncInterviewer } from '../sync/sync';
import { uploadQueuedWork } from '../sync/upload/uploadQueue';

export const syncServices: SyncServices = {
  ...createNativeSync({ syncInterviewer, refreshReferenceData, sendQueuedWork }),
  refreshReferenceData,
  uploadQueuedWork,
  reconcileReferenceAccess,
  rememberCollectionGate,
};
