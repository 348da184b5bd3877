// The project in which the account works, as its home remembers it.
import { loadDevice } from '../../accounts/accounts';
import type { ReferencePack } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { getMeta, setMeta } from '../../store/db/meta';
import { preferredProject, projectIdsOf } from './worklistState';

const PROJECT_CHOICE = 'worklist.project.v1';
const ignore = () => {};

export const readProjectChoice = async (db: StoreHandle): Promise<string | undefined> =>
  (await getMeta<string | null>(db, PROJECT_CHOICE).catch(ignore)) ?? undefined;

export const storeProjectChoice = async (db: StoreHandle, projectId: string | undefined): Promise<void> =>
  void (await setMeta(db, PROJECT_CHOICE, projectId ?? null).catch(ignore));

/**
 * The training project while the home works in it and could work in a real one: then new deaths are practice deaths too.
 * Where the home offers nothing else it says nothing about the deaths that the account reports.
 */
export async function practisedProject(
  db: StoreHandle,
  pack: ReferencePack | undefined,
  trainingId: string | undefined,
): Promise<string | undefined> {
  const projectIds = projectIdsOf(pack);
  if (!trainingId || projectIds.length < 2) return undefined;
  const homeProject = (await loadDevice())?.project_id;
  const chosen = preferredProject(projectIds, await readProjectChoice(db), homeProject);
  return chosen === trainingId ? trainingId : undefined;
}
