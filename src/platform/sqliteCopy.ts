import type { StoreHandle } from '../model/storeHandle';

const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`;

/** Copies tables, rows, indexes and the schema version from the main database into one attached as "copy". */
export async function copyIntoAttached(connection: StoreHandle): Promise<void> {
  const objects = await connection.getAllAsync<{ type: string; name: string; sql: string }>(
    "SELECT type, name, sql FROM main.sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY type = 'table' DESC, rowid",
  );
  for (const { type, name, sql } of objects) {
    await connection.execAsync(sql.replace(/^(CREATE (?:UNIQUE )?[A-Z]+ )/i, '$1copy.'));
    if (type === 'table')
      await connection.execAsync(`INSERT INTO copy.${quoted(name)} SELECT * FROM main.${quoted(name)}`);
  }
  const version = await connection.getFirstAsync<{ user_version: number }>('PRAGMA main.user_version');
  await connection.execAsync(`PRAGMA copy.user_version = ${Number(version?.user_version ?? 0)}`);
}
