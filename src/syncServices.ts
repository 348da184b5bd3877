/** What the app-wide state asks of the sync: one object, made once. */
import type { SyncServices } from './app-state/services';
import { rememberCollectionGate } from './sync/collectionGate';
import { createNativeSync } from './sync/nativeNotificationSync';
import { reconcileReferenceAccess, refreshReferenceData } from './sync/referenceData';
import { sendQueuedWork, syncInterviewer } from './sync/sync';
import { uploadQueuedWork } from './sync/uploadQueue';

export const syncServices: SyncServices = {
  ...createNativeSync({ syncInterviewer, refreshReferenceData, sendQueuedWork }),
  refreshReferenceData,
  uploadQueuedWork,
  reconcileReferenceAccess,
  rememberCollectionGate,
};
