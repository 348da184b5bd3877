// Ties writes to a project's rights: purging a project's data revokes every earlier guard at once and waits for the
// writes still running. Keyed by store, so an unlock starts afresh.
import type { StoreHandle } from '../../model/storeHandle';
import { storeOf } from './dbTransaction';

export interface ProjectStoreGuard {
  /** Fails with "project_access_revoked" once the project was purged since the guard was made. */
  assertCurrent(): void;
  runWrite<T>(task: () => Promise<T>): Promise<T>;
}

interface ProjectState {
  generation: number;
  writes: Set<Promise<unknown>>;
}

const states = new WeakMap<StoreHandle, Map<string, ProjectState>>();

function stateOf(db: StoreHandle, projectId: string): ProjectState {
  const store = storeOf(db);
  const projects = states.get(store) ?? new Map<string, ProjectState>();
  states.set(store, projects);
  const state = projects.get(projectId) ?? { generation: 0, writes: new Set() };
  projects.set(projectId, state);
  return state;
}

export function createProjectStoreGuard(db: StoreHandle, projectId: string): ProjectStoreGuard {
  const state = stateOf(db, projectId);
  const { generation } = state;
  const assertCurrent = () => {
    if (state.generation !== generation) throw new Error('project_access_revoked');
  };
  return {
    assertCurrent,
    async runWrite(task) {
      assertCurrent();
      const write = task();
      state.writes.add(write);
      try {
        return await write;
      } finally {
        state.writes.delete(write);
      }
    },
  };
}

/** From now on every guard made earlier for the project refuses all work. */
export function invalidateProjectStoreGeneration(db: StoreHandle, projectId: string): void {
  stateOf(db, projectId).generation += 1;
}

export async function waitForProjectStoreWrites(db: StoreHandle, projectId: string): Promise<void> {
  const { writes } = stateOf(db, projectId);
  while (writes.size > 0) await Promise.allSettled(writes);
}
