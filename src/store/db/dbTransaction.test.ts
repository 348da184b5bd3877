/*
 * Runs the guarded store against real databases and checks the order in which flows get their
 * turn. Writes are slowed down so that statements overlap as they would on a phone, and the tests
 * then read the table to see what was kept. The first three cover transactions: rollback, late
 * statements and nesting. The others cover closing, while work is waiting, when the close itself
 * fails, and when a statement never ends.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { StoreLockedError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { openDatabase } from '../../platform/database';
import { guardHandle, runInTransaction, storeOf } from './dbTransaction';

/**
 * Gives each test a database name of its own, so no notes carry over.
 */
let count = 0;
async function openNotes() {
  const connection = await openDatabase(`turns-${count++}.db`);
  await connection.execAsync('CREATE TABLE note (text TEXT PRIMARY KEY)');
  /** As on the phone, where a statement takes several steps: it reaches the database a little after it was asked. */
  const slow: StoreHandle = {
    ...connection,
    runAsync: async (sql, params) => {
      await wait(2);
      return connection.runAsync(sql, params);
    },
  };
  return { store: guardHandle(slow), connection };
}

const add = (db: StoreHandle, text: string) => db.runAsync('INSERT INTO note VALUES (?)', [text]);
/**
 * Sorted by rowid, the notes come in the order in which they were written.
 */
const notes = async (db: StoreHandle) =>
  (await db.getAllAsync<{ text: string }>('SELECT text FROM note ORDER BY rowid')).map(({ text }) => text);

test("a failing transaction never undoes another flow's finished write", async () => {
  const { store } = await openNotes();
  const before = add(store, 'asked before');
  const failing = runInTransaction(store, async (tx) => {
    await add(tx, 'undone');
    // Leaves time for the write asked meanwhile to land inside the transaction, if it didn't wait
    // its turn.
    await wait(5);
    throw new Error('changed my mind');
  });
  const during = add(store, 'asked meanwhile');
  const next = runInTransaction(store, (tx) => add(tx, 'next transaction'));
  await expect(failing).rejects.toThrow('changed my mind');
  await Promise.all([before, during, next]);
  expect(await notes(store)).toEqual(['asked before', 'asked meanwhile', 'next transaction']);
});

test('a statement that the work did not wait for is undone with it, and comes too late after it', async () => {
  const { store } = await openNotes();
  await add(store, 'there');
  let late: StoreHandle | undefined;
  const failing = runInTransaction(store, (tx) => {
    late = tx;
    // The bad statement rejects at once while the insert is still in its 2 ms delay. The rollback
    // has to wait for that insert, or the row would be written after it and stay.
    return Promise.all([tx.execAsync('nonsense'), add(tx, 'still running when the work fails')]);
  });
  await expect(failing).rejects.toThrow('nonsense');
  await expect(add(late as StoreHandle, 'late')).rejects.toThrow('transaction_ended');
  expect(await notes(store)).toEqual(['there']);
});

test('a transaction inside a transaction fails at once, and its handle stands for the same store', async () => {
  const { store } = await openNotes();
  await runInTransaction(store, async (tx) => {
    expect(storeOf(tx)).toBe(store);
    // Waiting for a turn here would never end, since the outer transaction holds it until this
    // work returns.
    await expect(runInTransaction(tx, async () => {})).rejects.toThrow('nested_transaction');
    await add(tx, 'kept');
  });
  expect(await notes(store)).toEqual(['kept']);
});

test('closing refuses what waits and what a transaction still wants, and commits nothing of it', async () => {
  const { store } = await openNotes();
  let closed: Promise<void> | undefined;
  const open = runInTransaction(store, async (tx) => {
    await add(tx, 'half');
    // The work itself still succeeds; it is the COMMIT that is refused, because closing has begun.
    closed = store.closeAsync();
  });
  const waiting = add(store, 'waiting');
  await expect(open).rejects.toThrow(StoreLockedError);
  await expect(waiting).rejects.toThrow(StoreLockedError);
  await closed;
  await expect(notes(store)).rejects.toThrow(StoreLockedError);
});

test('a failed close leaves a usable store, without the transaction that it interrupted', async () => {
  const { connection } = await openNotes();
  const store = guardHandle({
    ...connection,
    // The delay lets the transaction meet the refusal first, so the failed close knows that it has
    // to roll back.
    closeAsync: async () => {
      await wait(5);
      throw new Error('busy');
    },
  });
  let closed: Promise<void> | undefined;
  const open = runInTransaction(store, async (tx) => {
    await add(tx, 'half');
    closed = store.closeAsync();
    // Keeps the rejection from counting as unhandled before the test awaits it below.
    closed.catch(() => {});
  });
  await expect(open).rejects.toThrow(StoreLockedError);
  await expect(closed).rejects.toThrow('busy');
  await runInTransaction(store, (tx) => add(tx, 'afterwards'));
  expect(await notes(store)).toEqual(['afterwards']);
});

test('a close waits for running statements, at most five seconds', async () => {
  vi.useFakeTimers();
  try {
    const { connection } = await openNotes();
    const store = guardHandle({ ...connection, execAsync: () => new Promise(() => {}) });
    void store.execAsync('never ends');
    // Lets the statement take its turn and start; a close before that would refuse it instead of
    // waiting.
    await vi.advanceTimersByTimeAsync(0);
    let closed = false;
    void store.closeAsync().then(() => {
      closed = true;
    });
    await vi.advanceTimersByTimeAsync(4999);
    expect(closed).toBe(false);
    await vi.advanceTimersByTimeAsync(1);
    expect(closed).toBe(true);
  } finally {
    vi.useRealTimers();
  }
});
