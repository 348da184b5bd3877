// Runs in a worker of the preview's page: SQLite with encryption, on the browser's origin-private file system.
import initSqlite, { type Database, type Sqlite3Static } from '@evolu/sqlite-wasm';
import type { SqlValue } from '../../model/storeHandle';
import type { DatabaseReply, DatabaseRequest } from './databaseProtocol';

const POOL = 'phone';
const POOL_FILES = 40;
/** After a reload the page before may hold its files for a moment. */
const RETRY_MS = 100;
const RETRIES = 40;

type Pool = Awaited<ReturnType<Sqlite3Static['installOpfsSAHPoolVfs']>>;

async function start(): Promise<{ sqlite: Sqlite3Static; pool: Pool }> {
  const sqlite = await initSqlite({ print: () => {}, printErr: () => {} });
  for (let attempt = 0; ; attempt++) {
    try {
      const pool = await sqlite.installOpfsSAHPoolVfs({ name: POOL, initialCapacity: POOL_FILES });
      return { sqlite, pool };
    } catch (error) {
      if (attempt === RETRIES) throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}

const started = start();
const open = new Map<number, Database>();
let nextHandle = 1;

const fileOf = (name: string) => `file:/${name}?vfs=multipleciphers-${POOL}`;

function rows(database: Database, sql: string, params: readonly SqlValue[], first: boolean): unknown[] {
  const statement = database.prepare(sql);
  try {
    if (params.length > 0) statement.bind([...params]);
    const found: unknown[] = [];
    while (statement.step()) {
      found.push(statement.get({}));
      if (first) break;
    }
    return found;
  } finally {
    statement.finalize();
  }
}

function run(database: Database, sql: string, params: readonly SqlValue[]) {
  const before = Number(database.selectValue('SELECT total_changes()'));
  rows(database, sql, params, false);
  return {
    changes: Number(database.selectValue('SELECT total_changes()')) - before,
    lastInsertRowId: Number(database.selectValue('SELECT last_insert_rowid()')),
  };
}

async function answer(request: DatabaseRequest): Promise<unknown> {
  const { sqlite, pool } = await started;
  if (request.op === 'open') {
    const database = new sqlite.oo1.DB({ filename: fileOf(request.name), flags: 'c' });
    database.exec("PRAGMA cipher='sqlcipher'");
    open.set(nextHandle, database);
    return nextHandle++;
  }
  if (request.op === 'exists') return pool.getFileNames().includes(`/${request.name}`);
  if (request.op === 'lend') {
    // Deprecated, and it says so in the console; but the pool's own import takes only unencrypted databases.
    const { name, bytes } = request;
    if (bytes) sqlite.capi.sqlite3_js_vfs_create_file(POOL, `/${name}`, bytes, bytes.length);
    return fileOf(name);
  }
  if (request.op === 'bytes') return pool.exportFile(`/${request.name}`);
  if (request.op === 'delete') {
    for (const suffix of ['', '-journal', '-wal', '-shm']) pool.unlink(`/${request.name}${suffix}`);
    return null;
  }
  const database = open.get(request.handle);
  if (!database) throw new Error('Access to closed resource');
  switch (request.op) {
    case 'exec':
      database.exec(request.sql);
      return null;
    case 'run':
      return run(database, request.sql, request.params);
    case 'all':
      return rows(database, request.sql, request.params, false);
    case 'first':
      return rows(database, request.sql, request.params, true)[0] ?? null;
    case 'close':
      database.close();
      open.delete(request.handle);
      return null;
  }
}

// One request after another, as a phone's connection does.
let last: Promise<unknown> = Promise.resolve();
self.addEventListener('message', ({ data }: MessageEvent<{ id: number; request: DatabaseRequest }>) => {
  last = last
    .then(() => answer(data.request))
    .then(
      (value): DatabaseReply => ({ id: data.id, value }),
      (error): DatabaseReply => ({ id: data.id, error: error instanceof Error ? error.message : String(error) }),
    )
    .then((reply) => self.postMessage(reply));
});
