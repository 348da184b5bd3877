/** What the app-wide state asks of the sync: one object, made once. */
import type { SyncServices } from '../app-state/services';
import { createNativeSync } from '../sync/nativeNotificationSync';
import { rememberCollectionGate } from '../sync/reference/collectionGate';
import { reconcileReferenceAccess, refreshReferenceData } from '../sync/reference/referenceData';
import { getCachedReferenceData } from '../sync/reference/referencePack';
import { sendQueuedWork, syncDrafts, syncInterviewer } from '../sync/sync';
import { uploadQueuedWork } from '../sync/upload/uploadQueue';

export const syncServices: SyncServices = {
  ...createNativeSync({ syncInterviewer, refreshReferenceData, sendQueuedWork }),
  refreshReferenceData,
  /** On leaving the app: also what is still open, as the interview may go on at another device. */
  async uploadQueuedWork(userId, db) {
    await uploadQueuedWork(userId, db);
    const projects = (await getCachedReferenceData(db))?.projects ?? [];
    const ids = projects.map(({ project }) => project.project_id);
    return syncDrafts(userId, db, ids, { onlyChanged: true });
  },
  reconcileReferenceAccess,
  rememberCollectionGate,
};
