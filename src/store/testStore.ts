// A fresh account store for tests: every table, no key.
import type { StoreHandle } from '../model/storeHandle';
import { deleteDatabase, openDatabase } from '../platform/database';
import { guardHandle } from './dbTransaction';
import { migrate } from './schema';

const NAME = 'test-store.db';
let count = 0;

export async function openTestStore(): Promise<StoreHandle> {
  const name = `${count++}-${NAME}`;
  await deleteDatabase(name);
  const connection = await openDatabase(name);
  await connection.execAsync('PRAGMA synchronous = OFF; PRAGMA journal_mode = MEMORY');
  await migrate(connection);
  return guardHandle(connection);
}
