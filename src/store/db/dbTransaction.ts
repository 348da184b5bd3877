// One open account store as everybody uses it: who may talk to the database when. Plain statements run side by side,
// a transaction runs alone, so that no flow's finished write can be undone by another flow's rollback.
import { StoreLockedError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';

/** How long a close waits for statements that are still running. */
const CLOSE_WAIT_MS = 5000;

type Work = (tx: StoreHandle) => Promise<unknown>;

interface Turn {
  alone: boolean;
  begin(): void;
  refuse(): void;
}

const exclusiveTurns = new WeakMap<StoreHandle, (work: Work, parent: StoreHandle, atomic: boolean) => Promise<void>>();
const parents = new WeakMap<StoreHandle, StoreHandle>();

/** The store that a handle stands for: inside a transaction that of its parent. Key by this, never by the handle. */
export const storeOf = (handle: StoreHandle): StoreHandle => parents.get(handle) ?? handle;

/**
 * Runs the work in one transaction, after everything asked of the store before. The work uses only the handle it is
 * given: a statement on the ordinary handle would wait for this transaction to end.
 */
export const runInTransaction = (handle: StoreHandle, work: Work): Promise<void> => runExclusive(handle, work, true);

/**
 * Like a transaction, but without BEGIN, for ATTACH and VACUUM: nobody else reads or writes meanwhile, and nothing is
 * rolled back. The work can't start a transaction.
 */
export const runAlone = (handle: StoreHandle, work: Work): Promise<void> => runExclusive(handle, work, false);

async function runExclusive(handle: StoreHandle, work: Work, atomic: boolean): Promise<void> {
  if (parents.has(handle)) throw new Error('nested_transaction');
  if (!exclusiveTurns.has(handle)) guardHandle(handle); // a bare connection: its transactions at least take turns
  await exclusiveTurns.get(handle)?.(work, handle, atomic);
}

/** First come, first served; turns that are not `alone` share. */
function createTurns() {
  const waiting: Turn[] = [];
  let shared = 0;
  let alone = false;

  const next = () => {
    for (let turn = waiting[0]; turn && !alone && !(turn.alone && shared > 0); turn = waiting[0]) {
      waiting.shift();
      if (turn.alone) alone = true;
      else shared += 1;
      turn.begin();
    }
  };

  return {
    /** Resolves with the function that ends the turn. */
    take(wantsAlone: boolean): Promise<() => void> {
      return new Promise((resolve, reject) => {
        const end = () => {
          if (wantsAlone) alone = false;
          else shared -= 1;
          next();
        };
        waiting.push({ alone: wantsAlone, begin: () => resolve(end), refuse: () => reject(new StoreLockedError()) });
        next();
      });
    },
    refuseWaiting() {
      for (const turn of waiting.splice(0)) turn.refuse();
    },
  };
}

/** Keeps a running statement in the set until it settles. */
function remembered<T>(running: Set<Promise<unknown>>, pending: Promise<T>): Promise<T> {
  running.add(pending);
  const done = () => running.delete(pending);
  void pending.then(done, done);
  return pending;
}

/** Wraps an open, keyed connection into the handle that everybody shares. Call it once per connection. */
export function guardHandle(connection: StoreHandle): StoreHandle {
  const turns = createTurns();
  const inFlight = new Set<Promise<unknown>>();
  let closing: Promise<void> | undefined;
  /** A transaction that could not be rolled back because the store was closing. */
  let abandoned = false;

  const send = <T>(ask: () => Promise<T>): Promise<T> =>
    closing !== undefined ? Promise.reject(new StoreLockedError()) : remembered(inFlight, ask());

  const inTurn = async <T>(ask: () => Promise<T>): Promise<T> => {
    if (closing !== undefined) throw new StoreLockedError();
    const end = await turns.take(false);
    try {
      return await send(ask);
    } finally {
      end();
    }
  };

  const statements = (through: <T>(ask: () => Promise<T>) => Promise<T>): StoreHandle => ({
    execAsync: (sql) => through(() => connection.execAsync(sql)),
    runAsync: (sql, params) => through(() => connection.runAsync(sql, params)),
    getAllAsync: <T>(sql: string, params?: Parameters<StoreHandle['getAllAsync']>[1]) =>
      through(() => connection.getAllAsync<T>(sql, params)),
    getFirstAsync: <T>(sql: string, params?: Parameters<StoreHandle['getFirstAsync']>[1]) =>
      through(() => connection.getFirstAsync<T>(sql, params)),
    closeAsync: close,
  });

  async function finishClosing(): Promise<void> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const patience = new Promise<void>((resolve) => {
      timer = setTimeout(resolve, CLOSE_WAIT_MS);
    });
    await Promise.race([Promise.allSettled(inFlight), patience]);
    clearTimeout(timer);
    try {
      await connection.closeAsync();
    } catch (error) {
      if (abandoned) await connection.execAsync('ROLLBACK').catch(() => {});
      abandoned = false;
      closing = undefined;
      throw error;
    }
  }

  function close(): Promise<void> {
    if (closing === undefined) {
      closing = finishClosing();
      turns.refuseWaiting();
    }
    return closing;
  }

  async function exclusiveTurn(work: Work, parent: StoreHandle, atomic: boolean): Promise<void> {
    if (closing !== undefined) throw new StoreLockedError();
    const end = await turns.take(true);
    const own = new Set<Promise<unknown>>();
    let open = true;
    let refused = false;

    const tx = statements((ask) => {
      refused ||= closing !== undefined;
      if (refused) return Promise.reject(new StoreLockedError());
      if (!open) return Promise.reject(new Error('transaction_ended'));
      return remembered(own, send(ask));
    });
    parents.set(tx, parent);

    // A statement still running when the work is over would otherwise land behind the COMMIT or ROLLBACK.
    const finish = async () => {
      open = false;
      await Promise.allSettled(own);
    };

    try {
      if (atomic) await send(() => connection.execAsync('BEGIN IMMEDIATE'));
      try {
        await work(tx);
        await finish();
        if (refused) throw new StoreLockedError();
        if (atomic) await send(() => connection.execAsync('COMMIT'));
      } catch (error) {
        await finish();
        if (!atomic) throw error;
        if (closing !== undefined) abandoned = true;
        else await send(() => connection.execAsync('ROLLBACK')).catch(() => {});
        throw error;
      }
    } finally {
      end();
    }
  }

  const handle = statements(inTurn);
  exclusiveTurns.set(handle, exclusiveTurn);
  exclusiveTurns.set(connection, exclusiveTurn);
  return handle;
}
