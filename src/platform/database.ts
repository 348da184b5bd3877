// Encrypted SQLite files, one connection per open. A connection is not readable before `PRAGMA key` has been given.
import { File } from 'expo-file-system';
import { defaultDatabaseDirectory, deleteDatabaseAsync, openDatabaseAsync, type SQLiteDatabase } from 'expo-sqlite';
import type { DatabaseConnection } from './types';

export type { DatabaseConnection } from './types';

const connections = new WeakMap<DatabaseConnection, SQLiteDatabase>();

/** Opens the file with a new connection of its own; a missing file is created empty. */
export async function openDatabase(name: string): Promise<DatabaseConnection> {
  const database = await openDatabaseAsync(name, { useNewConnection: true });
  const connection: DatabaseConnection = {
    execAsync: (sql) => database.execAsync(sql),
    runAsync: (sql, params = []) => database.runAsync(sql, [...params]),
    getAllAsync: <T>(sql: string, params = []) => database.getAllAsync<T>(sql, [...params]),
    getFirstAsync: <T>(sql: string, params = []) => database.getFirstAsync<T>(sql, [...params]),
    closeAsync: () => database.closeAsync(),
  };
  connections.set(connection, database);
  return connection;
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

/** Writes everything the connection's store holds into a new file at `uri`, encrypted with another key. */
export async function copyDatabase(connection: DatabaseConnection, uri: string, key: string): Promise<void> {
  await connection.runAsync('ATTACH DATABASE ? AS copy KEY ?', [
    decodeURIComponent(uri.replace(/^file:\/\//, '')),
    key,
  ]);
  try {
    await connection.getFirstAsync("SELECT sqlcipher_export('copy')");
    const version = await connection.getFirstAsync<{ user_version: number }>('PRAGMA main.user_version');
    await connection.execAsync(`PRAGMA copy.user_version = ${Number(version?.user_version ?? 0)}`);
  } finally {
    await connection.execAsync('DETACH DATABASE copy');
  }
}
