/*
 * Drives the encrypted stores through their whole life: create, lock, unlock, new PIN, loss of the
 * file, deletion and schema upgrade. Most tests call the exported functions and then look
 * underneath, at file bytes, secure items, cached files and open connections. Open stores, grants
 * and secure items outlive a single test, so each one starts by deleting both users' stores and
 * listing the accounts again. The last two tests leave the store functions aside and run the
 * migration on plain database files.
 */
import { readFileSync } from 'node:fs';
import { AccountStoreCollisionError, StoreLockedError } from '../../model/errors';
import { databasePath, deleteDatabase, openConnections, openDatabase } from '../../platform/database.node';
import { cacheFolder, fileExists, writeFile } from '../../platform/files';
import {
  deleteSecureItem,
  resetSecureStore,
  secureItems,
  secureStoreFault,
  setSecureItem,
} from '../../platform/secureStore.node';
import { cacheFile } from '../media/mediaFiles';
import { allowPinReset, allowProfileDelete, hasProfileDeleteGrant } from './grants';
import * as stores from './interviewerDb';
import { getMeta, setMeta } from './meta';
import { migrate } from './schema';
import { buildPassphrase, createStoreSecret, pinUnlockState, storeHash } from './storeKeys';
import { biometricEnabled, enableBiometric } from './unlockAids';

const PIN = '135790';
const WRONG = '246801';
const USERS = ['asha', 'ravi'];

beforeEach(async () => {
  // Deleting also closes a handle that an earlier test left open, so no user starts out unlocked.
  for (const user of USERS) await stores.deleteInterviewerDb(user);
  resetSecureStore();
  await setSecureItem('accounts', JSON.stringify(USERS.map((user_id) => ({ user_id, name: user_id }))));
});
afterEach(() => {
  // A fault left in place would also strike the next test's setup, which deletes secure items.
  secureStoreFault.beforeDelete = undefined;
  vi.useRealTimers();
});

/**
 * Repeats the naming rule that the store module keeps to itself; the two must change together, or
 * these tests touch the wrong file.
 */
const fileOf = async (userId: string) => `iv_${await storeHash(userId)}.db`;

test('what a store holds survives a lock, opens with the PIN only, and is ciphertext on disk', async () => {
  await stores.createInterviewerDb('asha', PIN);
  await setMeta(await stores.openInterviewerDb('asha'), 'note', 'a private matter');
  const capture = `${cacheFolder()}ImagePicker/photo.jpg`;
  await writeFile(capture, 'face');
  allowProfileDelete('asha');

  await stores.lockAll();
  expect(stores.anyUnlocked()).toBe(false);
  expect(await fileExists(capture)).toBe(false);
  expect(hasProfileDeleteGrant('asha')).toBe(false);
  await expect(stores.openInterviewerDb('asha')).rejects.toThrow(StoreLockedError);
  // Undefined rather than 0, because a locked store cannot be counted; the same call gives 0 after
  // the unlock below.
  expect(await stores.unsentWorkCount('asha')).toBeUndefined();
  const bytes = readFileSync(databasePath(await fileOf('asha')));
  // The file header, a table name and the stored value would all be readable in a plain SQLite
  // file. The filter keeps those it finds, so a failure names what leaked.
  expect(['SQLite format', 'drafts', 'a private matter'].filter((text) => bytes.includes(text))).toEqual([]);
  expect(JSON.stringify(secureItems())).not.toContain(PIN);

  // The attempt is counted before the PIN is tried; the right PIN on the next line sets the count
  // back to 0.
  expect(await stores.unlockInterviewerDb('asha', WRONG)).toEqual({ ok: false, failures: 1, wipe: false });
  expect(await stores.unlockInterviewerDb('asha', PIN)).toEqual({ ok: true });
  expect(await getMeta(await stores.openInterviewerDb('asha'), 'note')).toBe('a private matter');
  expect(await stores.unsentWorkCount('asha')).toBe(0);
  expect(await pinUnlockState('asha')).toEqual({ failures: 0, lockedMs: 0, canReset: true });
  await expect(stores.createInterviewerDb('asha', WRONG)).rejects.toThrow('store_exists');
});

test('a record export that a killed app left behind goes with the store, but not at a lock', async () => {
  await stores.createInterviewerDb('asha', PIN);
  const left = cacheFile('tamsel-records-2026-03-04.csv');
  await writeFile(left, 'Kamala,0987');
  await stores.lockAll();
  // A lock wipes the media cache, but only the deletion of a store sweeps export leftovers.
  expect(await fileExists(left)).toBe(true);
  await stores.deleteInterviewerDb('asha');
  expect(await fileExists(left)).toBe(false);
});

test('wrong PINs in a row lock the account out for longer and longer, and a right one does not help', async () => {
  // Only the date is faked, so real timers still run for whatever the database and file calls wait
  // on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-01T08:00:00Z') });
  await stores.createInterviewerDb('asha', PIN);
  await stores.lockAll();
  // Four misses cost nothing, the fifth locks for one minute, and from the eighth on it stays at
  // an hour. In the fifth round the clock moves 30000 ms, the right PIN is refused with 30000
  // left, and another 30000 ends the lock before the sixth miss.
  for (const lockedMs of [undefined, undefined, undefined, undefined, 60_000, 300_000, 900_000, 3_600_000, 3_600_000]) {
    const result = await stores.unlockInterviewerDb('asha', WRONG);
    expect(result).toMatchObject({ ok: false, ...(lockedMs && { lockedMs }) });
    vi.setSystemTime(Date.now() + (lockedMs ?? 0) / 2);
    if (lockedMs) {
      const tooEarly = await stores.unlockInterviewerDb('asha', PIN);
      // Spreading the earlier result also checks that the refused attempt did not raise the
      // failure count.
      expect(tooEarly).toEqual({ ...result, lockedMs: lockedMs / 2 });
    }
    vi.setSystemTime(Date.now() + (lockedMs ?? 0) / 2);
  }
  expect(await stores.unlockInterviewerDb('asha', PIN)).toEqual({ ok: true });
});

test('unlocks of one user wait for each other, and a lock waits for them', async () => {
  await stores.createInterviewerDb('asha', PIN);
  await stores.lockAll();
  const both = Promise.all([stores.unlockInterviewerDb('asha', PIN), stores.unlockInterviewerDb('asha', WRONG)]);
  // Nothing has been awaited yet: an operation counts as open from the moment it is queued.
  expect(stores.anyUnlocked()).toBe(true);
  await stores.lockAll();
  // The wrong PIN succeeds too, because its turn comes when the store is already open, and then no
  // PIN is tried. The lock waited for both before closing the store.
  expect(await both).toEqual([{ ok: true }, { ok: true }]);
  expect(stores.isUnlocked('asha')).toBe(false);
});

test('a store that is asked for twice is made once', async () => {
  const both = await Promise.allSettled([
    stores.createInterviewerDb('asha', PIN),
    stores.createInterviewerDb('asha', WRONG),
  ]);
  // The second call runs after the first has finished, finds the store's secret and stops with
  // store_exists.
  expect(both.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  await setMeta(await stores.openInterviewerDb('asha'), 'note', 1);
  await stores.lockAll();
  // The first PIN still opens the store, so the refused call did not replace the wrapped key.
  expect(await stores.unlockInterviewerDb('asha', PIN)).toEqual({ ok: true });
});

test('a new PIN needs a grant, keeps the data and ends the quick unlock with the old one', async () => {
  await stores.createInterviewerDb('asha', PIN);
  await setMeta(await stores.openInterviewerDb('asha'), 'note', 1);
  await enableBiometric('asha', PIN);
  await stores.lockAll();
  await expect(stores.resetInterviewerPin('asha', WRONG)).rejects.toThrow('pin_reset_not_allowed');
  allowPinReset('asha');
  // The PIN is checked before the grant is used up, so the same grant still serves the next call.
  await expect(stores.resetInterviewerPin('asha', '12345')).rejects.toThrow('bad_pin');
  // The store is locked here: the reset opens it with the reset copy of the key and leaves it
  // open, which is why the next line needs no unlock.
  await stores.resetInterviewerPin('asha', WRONG);
  expect(await getMeta(await stores.openInterviewerDb('asha'), 'note')).toBe(1);
  expect(await biometricEnabled('asha')).toBe(false);
  await stores.lockAll();
  expect(await stores.unlockInterviewerDb('asha', PIN)).toMatchObject({ ok: false });
  expect(await stores.unlockInterviewerDb('asha', WRONG)).toEqual({ ok: true });
});

test('a store whose file is gone says so without counting, and can then be made anew', async () => {
  await stores.createInterviewerDb('asha', PIN);
  await expect(stores.resetMissingStore('asha')).rejects.toThrow('store_present');
  await stores.lockAll();
  // Only the file goes; the keys stay in the secure store, so the account still counts as having a
  // store until the reset below.
  await deleteDatabase(await fileOf('asha'));
  // Failures stay at 0 even for a wrong PIN, because the missing file is noticed before the
  // attempt is recorded.
  const missing = { ok: false, failures: 0, wipe: false, storeMissing: true };
  expect(await stores.unlockInterviewerDb('asha', WRONG)).toEqual(missing);
  await stores.resetMissingStore('asha');
  expect(await stores.hasInterviewerStore('asha')).toBe(false);
  await stores.createInterviewerDb('asha', WRONG);
});

test('an older store, keyed by secret and PIN, gets its wrapped key and its columns at the first unlock', async () => {
  // Builds the older form by hand: a secret but no wrapped key, and a file keyed directly with the
  // passphrase made from secret and PIN.
  const secret = await createStoreSecret('ravi');
  const old = await openDatabase(await fileOf('ravi'));
  await old.execAsync(`PRAGMA key = '${buildPassphrase(secret, PIN)}'`);
  await old.execAsync('CREATE TABLE error_log (id INTEGER PRIMARY KEY, at TEXT)');
  await old.closeAsync();
  expect(await stores.unlockInterviewerDb('ravi', WRONG)).toMatchObject({ ok: false, failures: 1 });
  // The first round derives the passphrase and then saves it wrapped, as the data key; the second
  // has to open the same file through that wrap.
  for (const _ of ['without a wrap', 'with the new wrap']) {
    expect(await stores.unlockInterviewerDb('ravi', PIN)).toEqual({ ok: true });
    await stores.lockAll();
  }
  expect((await pinUnlockState('ravi')).canReset).toBe(true);
});

test('a failure that is not a wrong PIN gives the attempt back and leaves nothing open or half-made', async () => {
  await expect(stores.createInterviewerDb('asha', 'letters')).rejects.toThrow('bad_pin');
  expect(await stores.hasInterviewerStore('asha')).toBe(false);
  await stores.createInterviewerDb('asha', PIN);
  // A view in place of the table makes the migration fail after the key was accepted, with an
  // error that does not read as a wrong key.
  await (await stores.openInterviewerDb('asha')).execAsync('DROP TABLE cases; CREATE VIEW cases AS SELECT 1');
  await stores.lockAll();
  await expect(stores.unlockInterviewerDb('asha', PIN)).rejects.toThrow();
  // The attempt was recorded as 1 before the open, and the failure path writes back 1 - 1 = 0.
  expect(await pinUnlockState('asha')).toMatchObject({ failures: 0 });
  expect(stores.anyUnlocked()).toBe(false);
});

test('a store that opened but could not be made ready is closed again', async () => {
  const before = openConnections.size;
  // Strikes only once the store's connection is open, which is when the failure count is cleared.
  // Deletions during the cleanup before that pass, so the failure lands after the open and not
  // earlier.
  secureStoreFault.beforeDelete = (key) => {
    if (key.startsWith('pin_failures') && openConnections.size > before) throw new Error('secure store is gone');
  };
  await expect(stores.createInterviewerDb('asha', PIN)).rejects.toThrow('secure store is gone');
  expect(openConnections.size).toBe(before);
  await expect(stores.unlockInterviewerDb('asha', PIN)).rejects.toThrow('secure store is gone');
  expect([openConnections.size, stores.anyUnlocked()]).toEqual([before, false]);
  secureStoreFault.beforeDelete = undefined;
  // The failed creation closed the connection but kept the file and its keys, so the store opens
  // as soon as the fault is gone.
  expect(await stores.unlockInterviewerDb('asha', PIN)).toEqual({ ok: true });
});

test('only an account of the selected slot gets its store, while an open one stays known', async () => {
  await stores.createInterviewerDb('asha', PIN);
  await setSecureItem('active_slot', 'demo');
  await expect(stores.openInterviewerDb('asha')).rejects.toThrow(AccountStoreCollisionError);
  await expect(stores.unlockInterviewerDb('asha', PIN)).rejects.toThrow(AccountStoreCollisionError);
  // These two lookups do not ask for the slot, so a store opened earlier can still be found after
  // the switch.
  expect(stores.unlockedDb('asha')).toBe(stores.firstUnlockedDb());
  await deleteSecureItem('active_slot');
});

test('an early store is brought to the current shape, and a second time changes nothing', async () => {
  const db = await openDatabase('early.db');
  await db.execAsync(`
    CREATE TABLE drafts (id TEXT PRIMARY KEY NOT NULL, site_id TEXT NOT NULL, org_unit_id TEXT,
      completed INTEGER NOT NULL DEFAULT 0, updated_at TEXT NOT NULL, envelope TEXT NOT NULL, upload_issue TEXT);
    INSERT INTO drafts VALUES ('open', 's', NULL, 0, 't', '{}', NULL), ('done', 's', NULL, 1, 't', '{}', 'hash_mismatch');
    CREATE TABLE cases (death_id TEXT PRIMARY KEY NOT NULL, position INTEGER NOT NULL, row TEXT NOT NULL);
    INSERT INTO cases VALUES ('without a project', 0, '{}')`);
  await migrate(db);
  // The completed draft gains a valid completion and loses its upload issue, the open one keeps
  // null, and both are marked for sync.
  expect(await db.getAllAsync('SELECT id, completion, upload_issue, draft_sync_dirty FROM drafts ORDER BY id')).toEqual(
    [
      { id: 'done', completion: '{"valid":true,"issues":[]}', upload_issue: null, draft_sync_dirty: 1 },
      { id: 'open', completion: null, upload_issue: null, draft_sync_dirty: 1 },
    ],
  );
  expect(await db.getAllAsync('SELECT * FROM cases')).toEqual([]);
  // Compares the SQL text of the whole schema, so a column or index added twice or rewritten by
  // the second run would show.
  const schema = () => db.getAllAsync('SELECT name, sql FROM sqlite_master ORDER BY name');
  const first = await schema();
  await migrate(db);
  expect(await schema()).toEqual(first);
  await db.closeAsync();
});

test('an upgrade that is cut off at any statement is completed by the next one', async () => {
  // Runs the migration on a fresh old-style file, lets killedAt statements through, stops at the
  // next one, then reopens the file and migrates again in full.
  const upgrade = async (killedAt: number) => {
    const name = 'cut-off.db';
    await deleteDatabase(name);
    const open = async () => {
      const db = await openDatabase(name);
      // The cut is an exception and not a real crash, so durable writes are given up for speed
      // over the many runs.
      await db.execAsync('PRAGMA synchronous = OFF; PRAGMA journal_mode = MEMORY');
      return db;
    };
    const db = await open();
    await db.execAsync(`
      CREATE TABLE drafts (id TEXT PRIMARY KEY NOT NULL, site_id TEXT NOT NULL, org_unit_id TEXT,
        completed INTEGER NOT NULL DEFAULT 0, updated_at TEXT NOT NULL, envelope TEXT NOT NULL);
      INSERT INTO drafts VALUES ('done', 's', NULL, 1, 't', '{}')`);
    let left = killedAt;
    const execAsync = async (script: string) => {
      // Scripts are split so that a cut can fall between two statements of one call. This holds
      // only while no migration statement contains a semicolon of its own.
      for (const statement of script.split(';').filter((text) => text.trim())) {
        if (left-- === 0) throw new Error('killed');
        await db.execAsync(statement);
      }
    };
    const end = await migrate({ ...db, execAsync }).catch(() => 'killed');
    // Closing rolls back a transaction that was still open, as the end of the process would.
    await db.closeAsync();
    const next = await open();
    await migrate(next);
    const columns = await next.getAllAsync('PRAGMA table_info(drafts)');
    const rows = await next.getAllAsync('SELECT * FROM drafts');
    await next.closeAsync();
    return { end, result: { columns, rows } };
  };
  // Infinity never counts down to 0, so this run is uncut and gives the result that the others
  // must match.
  const whole = await upgrade(Number.POSITIVE_INFINITY);
  // Moves the cut one statement further each time until the migration gets through. With three
  // statements, the cuts at 0, 1 and 2 are killed and the run with 3 ends the loop.
  for (let statements = 0, end: unknown = 'killed'; end === 'killed'; statements++) {
    const cut = await upgrade(statements);
    expect(cut.result, `after ${statements} statements`).toEqual(whole.result);
    end = cut.end;
  }
});
