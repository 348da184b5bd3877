// Encrypted SQLite in a worker of the page.
import type { RunResult, SqlValue } from '../model/storeHandle';
import { writeFile } from './files.preview';
import { previewBase } from './preview/base';
import type { DatabaseReply, DatabaseRequest } from './preview/databaseProtocol';
import type { DatabaseConnection } from './types';

export type { DatabaseConnection } from './types';

let worker: Worker | undefined;
let nextId = 1;
const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
const handles = new WeakMap<DatabaseConnection, number>();
/** What is open now, by name: a journey compares it with what the screen shows. */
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
  handles.set(connection, handle);
  openDatabases.set(name, connection);
  return connection;
}

export const databaseExists = (name: string): Promise<boolean> => ask<boolean>({ op: 'exists', name });
export const deleteDatabase = (name: string): Promise<void> => ask<void>({ op: 'delete', name });

export async function copyDatabase(connection: DatabaseConnection, uri: string, key: string): Promise<void> {
  const handle = handles.get(connection);
  if (handle === undefined) throw new Error('not a connection of this page');
  await writeFile(uri, await ask<Uint8Array>({ op: 'copy', handle, key }));
}
