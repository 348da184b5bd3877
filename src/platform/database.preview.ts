// Encrypted SQLite in a worker of the page.
import type { RunResult, SqlValue } from '../model/storeHandle';
import { readFileBytes, writeFile } from './files.preview';
import { previewBase } from './preview/base';
import type { DatabaseReply, DatabaseRequest } from './preview/databaseProtocol';
import { copyIntoAttached } from './sqliteCopy';
import type { DatabaseConnection, WithDatabaseFile } from './types';

export type { DatabaseConnection } from './types';

let worker: Worker | undefined;
let nextId = 1;
const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
/** What is open now, by name: the monkey test compares it with what the screen shows. */
export const openDatabases = new Map<string, DatabaseConnection>();

function start(): Worker {
  const started = new Worker(`${previewBase}/app/database-worker.js`, { type: 'module' });
  started.addEventListener('message', ({ data }: MessageEvent<DatabaseReply>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if (data.error === undefined) caller?.resolve(data.value);
    else caller?.reject(new Error(data.error));
  });
  return started;
}

function ask<T>(request: DatabaseRequest): Promise<T> {
  worker ??= start();
  const id = nextId++;
  return new Promise<T>((resolve, reject) => {
    waiting.set(id, { resolve: (value) => resolve(value as T), reject });
    worker?.postMessage({ id, request });
  });
}

export async function openDatabase(name: string): Promise<DatabaseConnection> {
  const handle = await ask<number>({ op: 'open', name });
  const connection: DatabaseConnection = {
    execAsync: (sql) => ask<void>({ op: 'exec', handle, sql }),
    runAsync: (sql, params: readonly SqlValue[] = []) => ask<RunResult>({ op: 'run', handle, sql, params }),
    getAllAsync: <T>(sql: string, params: readonly SqlValue[] = []) => ask<T[]>({ op: 'all', handle, sql, params }),
    getFirstAsync: <T>(sql: string, params: readonly SqlValue[] = []) =>
      ask<T | null>({ op: 'first', handle, sql, params }),
    closeAsync() {
      openDatabases.delete(name);
      return ask<void>({ op: 'close', handle });
    },
  };
  openDatabases.set(name, connection);
  return connection;
}

export const databaseExists = (name: string): Promise<boolean> => ask<boolean>({ op: 'exists', name });
export const deleteDatabase = (name: string): Promise<void> => ask<void>({ op: 'delete', name });

/** The worker can't see the preview's files, so their bytes travel to it and back. */
export const withDatabaseFile: WithDatabaseFile = async (uri, use, work) => {
  const name = `attached-${crypto.randomUUID()}`;
  const bytes = use === 'read' ? await readFileBytes(uri) : undefined;
  const path = await ask<string>({ op: 'lend', name, bytes });
  try {
    const result = await work(path);
    if (use === 'create') await writeFile(uri, await ask<Uint8Array>({ op: 'bytes', name }));
    return result;
  } finally {
    await deleteDatabase(name);
  }
};

export const exportDatabase = copyIntoAttached;
