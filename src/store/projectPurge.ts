import type { StoreHandle } from '../model/storeHandle';
import { projectMetaKey } from './db/meta';
import { invalidateProjectStoreGeneration, waitForProjectStoreWrites } from './db/projectStoreGuard';

/** What is needed of the account's cache of questionnaire definitions. */
interface DefinitionCache {
  initialize(): Promise<void>;
  removeProject(projectId: string): Promise<void>;
}

/**
 * Removes what the phone cached of a project that the account may no longer work in. Unsent work stays: it is still
 * counted and sent.
 */
export async function purgeProjectData(
  db: StoreHandle,
  projectId: string,
  definitions?: DefinitionCache | undefined,
): Promise<void> {
  invalidateProjectStoreGeneration(db, projectId);
  await waitForProjectStoreWrites(db, projectId);
  await definitions?.initialize();
  await definitions?.removeProject(projectId);
  const prefix = projectMetaKey(projectId, '');
  await db.runAsync('DELETE FROM meta WHERE substr(key, 1, length(?)) = ?', [prefix, prefix]);
  await db.runAsync('DELETE FROM cases WHERE project_id = ?', [projectId]);
}
