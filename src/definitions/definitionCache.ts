// Keeps every served definition that an account has used in its encrypted store, so that interviews start and reopen
// without the network. A stored text is trusted again only after it verifies again.
import type { StoreHandle } from '../model/storeHandle';
import { runInTransaction, storeOf } from '../store/db/dbTransaction';
import {
  assertIdentity,
  type DefinitionIdentity,
  FormDefinitionError,
  filled,
  identityKey,
  isDamaged,
} from './definitionIdentity';
import { type VerifiedDefinition, verifyAgain, verifyAndCompileDefinition } from './formDefinitions';

/**
 * The whole identity is the key, so several versions and texts of one questionnaire can stand side
 * by side. Only the text and its etag can change under a key.
 */
const TABLE = `CREATE TABLE IF NOT EXISTS form_definitions (
  account_id TEXT NOT NULL,
  project_id TEXT NOT NULL,
  instrument_code TEXT NOT NULL,
  composed_version TEXT NOT NULL,
  sha256 TEXT NOT NULL,
  raw_json TEXT NOT NULL,
  etag TEXT,
  PRIMARY KEY (account_id, project_id, instrument_code, composed_version, sha256)
)`;

/** What overlapped a change of its project must not be remembered: each change raises these numbers. */
interface ProjectState {
  /**
   * Raised by every completed `put`, removal and restoration. A read that finds another number at
   * its end is discarded.
   */
  reads: number;
  /**
   * Raised by removal and restoration only, so two overlapping `put` calls do not cancel each
   * other.
   */
  writes: number;
  removed: boolean;
}

export type DefinitionCache = ReturnType<typeof createCache>;

function createCache(db: StoreHandle, accountId: string) {
  const memo = new Map<string, VerifiedDefinition>();
  // Reads under way, shared by callers who ask for the same definition at the same time.
  const running = new Map<string, { projectId: string; read: Promise<VerifiedDefinition | null> }>();
  const projects = new Map<string, ProjectState>();

  // Hands out the same object each time and it is changed in place. `read` and `put` hold on to it
  // across their awaits, so replacing it would hide a removal from them.
  function stateOf(projectId: string): ProjectState {
    let state = projects.get(projectId);
    if (!state) {
      state = { reads: 0, writes: 0, removed: false };
      projects.set(projectId, state);
    }
    return state;
  }

  function check(identity: DefinitionIdentity): void {
    assertIdentity(identity);
    if (identity.accountId !== accountId) throw new FormDefinitionError('invalid_identity');
  }

  /** Forgets what was read of the project and outdates the reads that still run. */
  function forgetReads(projectId: string): ProjectState {
    for (const [key, { identity }] of memo) if (identity.projectId === projectId) memo.delete(key);
    // This does not stop the read. It makes the next `get` start a new one, while the raised
    // number keeps the old result out of the memo.
    for (const [key, read] of running) if (read.projectId === projectId) running.delete(key);
    const state = stateOf(projectId);
    state.reads++;
    return state;
  }

  function changeProject(projectId: string, removed: boolean): void {
    if (!filled(projectId)) throw new FormDefinitionError('invalid_identity');
    const state = forgetReads(projectId);
    state.writes++;
    state.removed = removed;
  }

  async function read(identity: DefinitionIdentity): Promise<VerifiedDefinition | null> {
    const state = stateOf(identity.projectId);
    // Copied before the first await, to be compared with the live number afterwards.
    const { reads } = state;
    const row = await db.getFirstAsync<{ raw_json: unknown; etag: unknown }>(
      `SELECT raw_json, etag FROM form_definitions
       WHERE account_id = ? AND project_id = ? AND instrument_code = ? AND composed_version = ? AND sha256 = ?`,
      [accountId, identity.projectId, identity.instrumentCode, identity.composedVersion, identity.sha256],
    );
    // A missing row ends here as well, since its text is then undefined.
    if (typeof row?.raw_json !== 'string' || (row.etag !== null && typeof row.etag !== 'string')) return null;
    try {
      const { raw_json: rawJson, etag } = row;
      const value = await verifyAndCompileDefinition({ rawJson, identity, responseSha256: identity.sha256, etag });
      // If the project changed during the awaits, say from 2 to 3, the caller gets null even
      // though the text was verified.
      if (state.removed || state.reads !== reads) return null;
      memo.set(identityKey(identity), value);
      return value;
    } catch (error) {
      // Damage counts as a miss; other failures, such as an engine that is too old, are passed on.
      if (isDamaged(error)) return null;
      throw error;
    }
  }

  return {
    /** Must have run once on the store before `get` and `put`. */
    initialize: (): Promise<void> => db.execAsync(TABLE),

    async get(identity: DefinitionIdentity): Promise<VerifiedDefinition | null> {
      check(identity);
      if (stateOf(identity.projectId).removed) return null;
      const key = identityKey(identity);
      const known = memo.get(key) ?? running.get(key)?.read;
      if (known) return known;
      // No await lies between the lookup and the entry in `running`, so a second caller cannot
      // slip in and start the same read.
      const entry = { projectId: identity.projectId, read: read(identity) };
      running.set(key, entry);
      try {
        return await entry.read;
      } finally {
        // `forgetReads` may have dropped this entry and a later `get` put a new one under the key,
        // which must stay.
        if (running.get(key) === entry) running.delete(key);
      }
    },

    async put(definition: VerifiedDefinition): Promise<void> {
      const identity = { ...definition.identity };
      check(identity);
      const state = stateOf(identity.projectId);
      if (state.removed) return;
      const { writes } = state;
      // Asked again after every wait: after the verification, when the transaction begins, and
      // when it has ended.
      const current = () => !state.removed && state.writes === writes;
      const value = await verifyAgain({ ...definition, identity });
      if (!current()) return;
      await runInTransaction(db, async (tx) => {
        if (!current()) return;
        await tx.runAsync(
          `INSERT INTO form_definitions VALUES (?, ?, ?, ?, ?, ?, ?)
           ON CONFLICT DO UPDATE SET raw_json = excluded.raw_json, etag = excluded.etag`,
          [
            accountId,
            identity.projectId,
            identity.instrumentCode,
            identity.composedVersion,
            identity.sha256,
            value.rawJson,
            value.etag,
          ],
        );
      });
      if (!current()) return;
      // This empties the project's memo, so it has to come before the new value is set. It also
      // keeps reads that began before the write from putting an older row back.
      forgetReads(identity.projectId);
      memo.set(identityKey(identity), value);
    },

    async removeProject(projectId: string): Promise<void> {
      // Marked before the deletion is awaited, so that `get` answers null at once and a running
      // `put` sees the change.
      changeProject(projectId, true);
      await db.runAsync('DELETE FROM form_definitions WHERE account_id = ? AND project_id = ?', [accountId, projectId]);
    },

    // Raises the numbers too, so a `put` begun before the removal stays outdated although the
    // project is open again.
    restoreProject: (projectId: string): void => changeProject(projectId, false),
  };
}

const caches = new WeakMap<StoreHandle, Map<string, DefinitionCache>>();

/** One cache for each open store and account; it goes with the store's handle. */
export function createNativeDefinitionCache(db: StoreHandle, accountId: string): DefinitionCache {
  if (!filled(accountId)) throw new FormDefinitionError('invalid_identity');
  const store = storeOf(db);
  let ofStore = caches.get(store);
  if (!ofStore) {
    ofStore = new Map();
    caches.set(store, ofStore);
  }
  // Callers have to share one cache, because the project states live in it: a second one would not
  // notice a removal made through the first.
  let cache = ofStore.get(accountId);
  if (!cache) {
    cache = createCache(db, accountId);
    ofStore.set(accountId, cache);
  }
  return cache;
}
