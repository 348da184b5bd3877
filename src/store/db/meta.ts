// The store's small records: JSON values by key, each owned by the module that names the key.
import type { StoreHandle } from '../../model/storeHandle';

/** Keys of one project share this form, so that purging the project finds exactly them. */
export const projectMetaKey = (projectId: string, key: string): string => `project:${projectId}:${key}`;

const storedKey = (key: string, projectId: string | null | undefined) =>
  projectId ? projectMetaKey(projectId, key) : key;

/** Undefined when there is no such key; a stored null is null. */
export async function getMeta<T = unknown>(
  db: StoreHandle,
  key: string,
  projectId?: string | null,
): Promise<T | undefined> {
  const row = await db.getFirstAsync<{ value: string }>('SELECT value FROM meta WHERE key = ?', [
    storedKey(key, projectId),
  ]);
  return row ? (JSON.parse(row.value) as T) : undefined;
}

/** SQL for one member of the record under a key, which is its parameter; null when there is none. */
export const metaMember = (member: string): string =>
  `(SELECT json_extract(value, '$.${member}') FROM meta WHERE key = ?)`;

export async function setMeta(db: StoreHandle, key: string, value: unknown, projectId?: string | null): Promise<void> {
  await db.runAsync(
    'INSERT INTO meta (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    [storedKey(key, projectId), JSON.stringify(value)],
  );
}

/** Nothing happens when there is no record under the first key. */
export async function copyMeta(db: StoreHandle, from: string, to: string): Promise<void> {
  await db.runAsync(
    `INSERT INTO meta (key, value) SELECT ?, value FROM meta WHERE key = ?
    ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    [to, from],
  );
}

export async function deleteMeta(db: StoreHandle, keys: readonly string[]): Promise<void> {
  await db.runAsync(`DELETE FROM meta WHERE key IN (${keys.map(() => '?').join(', ')})`, keys);
}

/** Every entry whose key begins with the prefix, as stored text. */
export function metaByPrefix(db: StoreHandle, prefix: string): Promise<{ key: string; value: string }[]> {
  return db.getAllAsync('SELECT key, value FROM meta WHERE substr(key, 1, length(?)) = ? ORDER BY key', [
    prefix,
    prefix,
  ]);
}
