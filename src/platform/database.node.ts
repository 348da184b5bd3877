// Real encrypted files in a temporary folder, for everything that vitest runs.
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import type { SqlValue } from '../model/storeHandle';
import { copyIntoAttached, sqlitePath } from './sqliteCopy';
import type { DatabaseConnection, WithDatabaseFile } from './types';

export type { DatabaseConnection } from './types';

const folder = mkdtempSync(join(tmpdir(), 'tamsel-databases-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));

/** Where a database of this name lies, for tests that look at the bytes. */
export const databasePath = (name: string) => join(folder, name);

/** Rounds that make a key from a passphrase: few, or tests would spend their time on it. The phone has 256,000. */
export const keyDerivation = { rounds: 1000 };

/** For tests that look for forgotten connections. */
export const openConnections = new Set<DatabaseConnection>();

const bound = (params: readonly SqlValue[]) =>
  params.map((value) => (value instanceof Uint8Array ? Buffer.from(value) : value));

const plain = (row: unknown): unknown => {
  if (typeof row !== 'object' || row === null) return row;
  return Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, Buffer.isBuffer(value) ? new Uint8Array(value) : value]),
  );
};

export async function openDatabase(name: string): Promise<DatabaseConnection> {
  const database = new Database(databasePath(name));
  database.pragma("cipher='sqlcipher'");
  database.pragma(`kdf_iter=${keyDerivation.rounds}`);
  const connection: DatabaseConnection = {
    async execAsync(sql) {
      database.exec(sql);
    },
    async runAsync(sql, params = []) {
      const { changes, lastInsertRowid } = database.prepare(sql).run(...bound(params));
      return { changes, lastInsertRowId: Number(lastInsertRowid) };
    },
    async getAllAsync<T>(sql: string, params: readonly SqlValue[] = []) {
      return database
        .prepare(sql)
        .all(...bound(params))
        .map(plain) as T[];
    },
    async getFirstAsync<T>(sql: string, params: readonly SqlValue[] = []) {
      return (plain(database.prepare(sql).get(...bound(params))) ?? null) as T | null;
    },
    async closeAsync() {
      database.close();
      openConnections.delete(connection);
    },
  };
  openConnections.add(connection);
  return connection;
}

export async function databaseExists(name: string): Promise<boolean> {
  return existsSync(databasePath(name));
}

export async function deleteDatabase(name: string): Promise<void> {
  for (const suffix of ['', '-journal', '-wal', '-shm']) rmSync(databasePath(name + suffix), { force: true });
}

export const withDatabaseFile: WithDatabaseFile = (uri, _use, work) => work(sqlitePath(uri));

export const exportDatabase = copyIntoAttached;
