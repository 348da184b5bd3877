/** Projects that the account may no longer work in while the phone still holds unsent work of them. */
import type { StoreHandle } from '../../model/storeHandle';
import { deleteMeta, getMeta, setMeta } from '../../store/db/meta';
import { countUnsentWork, projectIds } from '../../store/drafts/draftLists';

export interface PausedProjectNote {
  projectName?: string | undefined;
  /** How the server refused the project's work. */
  refusal?: { status: number; code?: string | undefined } | undefined;
}

const PAUSED = 'paused:';

const getPausedProjectNote = (db: StoreHandle, projectId: string): Promise<PausedProjectNote | undefined> =>
  getMeta(db, PAUSED + projectId);

/** Adds to what is already noted of the project. */
export async function notePausedProject(db: StoreHandle, projectId: string, note: PausedProjectNote): Promise<void> {
  await setMeta(db, PAUSED + projectId, { ...(await getPausedProjectNote(db, projectId)), ...note });
}

/** Notes the projects that are not granted and hold unsent work, and forgets the others. */
export async function recordPausedProjects(
  db: StoreHandle,
  projects: Iterable<string>,
  granted: ReadonlySet<string>,
  names: ReadonlyMap<string, string>,
): Promise<void> {
  for (const projectId of projects) {
    if (granted.has(projectId) || (await countUnsentWork(db, projectId)) === 0) {
      await deleteMeta(db, [PAUSED + projectId]);
    } else {
      const projectName = names.get(projectId);
      await notePausedProject(db, projectId, projectName === undefined ? {} : { projectName });
    }
  }
}

/** For the list of interviews: what could not be sent because its project was withdrawn. */
export async function listPausedProjects(
  db: StoreHandle,
  granted: ReadonlySet<string>,
): Promise<(PausedProjectNote & { projectId: string })[]> {
  const paused = [];
  for (const projectId of await projectIds(db)) {
    if (granted.has(projectId) || (await countUnsentWork(db, projectId)) === 0) continue;
    paused.push({ ...(await getPausedProjectNote(db, projectId)), projectId });
  }
  return paused;
}
