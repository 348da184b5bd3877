// Encrypted SQLite files, one connection per open. A connection is not readable before `PRAGMA key` has been given.
import { File } from 'expo-file-system';
import { defaultDatabaseDirectory, deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { sqlitePath } from './sqliteCopy';
import type { DatabaseConnection, WithDatabaseFile } from './types';

export type { DatabaseConnection } from './types';

/** Opens the file with a new connection of its own; a missing file is created empty. */
export async function openDatabase(name: string): Promise<DatabaseConnection> {
  const database = await openDatabaseAsync(name, { useNewConnection: true });
  // The module reads the count of changes after SQLite has let the next statement in: of two writes at once, each could
  // be told the other's.
  let lastWrite: Promise<unknown> = Promise.resolve();
  const inTurn = <T>(write: () => Promise<T>): Promise<T> => {
    const result = lastWrite.then(write, write);
    lastWrite = result;
    return result;
  };
  return {
    execAsync: (sql) => inTurn(() => database.execAsync(sql)),
    runAsync: (sql, params = []) => inTurn(() => database.runAsync(sql, [...params])),
    getAllAsync: <T>(sql: string, params = []) => database.getAllAsync<T>(sql, [...params]),
    getFirstAsync: <T>(sql: string, params = []) => database.getFirstAsync<T>(sql, [...params]),
    closeAsync: () => database.closeAsync(),
  };
}

function fileOf(name: string): File {
  const folder: unknown = defaultDatabaseDirectory;
  // Without this an unknown folder would look like a store whose file is gone.
  if (typeof folder !== 'string' || folder === '') throw new Error('no database folder');
  return new File(`${folder.startsWith('file://') ? '' : 'file://'}${folder}/${name}`);
}

export async function databaseExists(name: string): Promise<boolean> {
  return fileOf(name).exists;
}

/** Deletes the file and what the database keeps beside it. */
export async function deleteDatabase(name: string): Promise<void> {
  if (fileOf(name).exists) await deleteDatabaseAsync(name);
  for (const suffix of ['-journal', '-wal', '-shm']) {
    const side = fileOf(name + suffix);
    if (side.exists) side.delete();
  }
}

export const withDatabaseFile: WithDatabaseFile = (uri, _use, work) => work(sqlitePath(uri));

/** Copies everything that the main database holds into an attached, empty one. */
export async function exportDatabase(connection: DatabaseConnection, schema: string): Promise<void> {
  await connection.getFirstAsync(`SELECT sqlcipher_export('${schema}')`);
}
