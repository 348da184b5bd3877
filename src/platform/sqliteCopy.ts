import type { StoreHandle } from '../model/storeHandle';

/** The plain path of a file, as SQLite's ATTACH takes it. */
export const sqlitePath = (uri: string): string => decodeURIComponent(uri.replace(/^file:\/\//, ''));

export const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`;

/** Copies tables, rows and indexes from the main database into an attached one, as SQLCipher's export does. */
export async function copyIntoAttached(connection: StoreHandle, schema: string): Promise<void> {
  const objects = await connection.getAllAsync<{ type: string; name: string; sql: string }>(
    "SELECT type, name, sql FROM main.sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY type = 'table' DESC, rowid",
  );
  for (const { type, name, sql } of objects) {
    await connection.execAsync(sql.replace(/^(CREATE (?:UNIQUE )?[A-Z]+ )/i, `$1${schema}.`));
    if (type === 'table')
      await connection.execAsync(`INSERT INTO ${schema}.${quoted(name)} SELECT * FROM main.${quoted(name)}`);
  }
}
