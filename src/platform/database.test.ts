import { readFileSync } from 'node:fs';
import * as node from './database.node';

const open = async (name: string, key: string) => {
  const connection = await node.openDatabase(name);
  await connection.execAsync(`PRAGMA key = '${key}'`);
  return connection;
};

test('a file is ciphertext, refuses a wrong key and can be copied under another key', async () => {
  const store = await open('a.db', 'right');
  await store.execAsync('CREATE TABLE note (id TEXT PRIMARY KEY, body BLOB)');
  await store.execAsync('CREATE INDEX by_body ON note (body)');
  await store.runAsync('INSERT INTO note VALUES (?, ?)', ['कृपया', new Uint8Array([1, 2])]);
  expect(readFileSync(node.databasePath('a.db')).includes('CREATE')).toBe(false);

  const wrong = await open('a.db', 'wrong');
  await expect(wrong.getFirstAsync('SELECT count(*) FROM sqlite_master')).rejects.toThrow('file is not a database');
  await wrong.closeAsync();

  await store.runAsync('ATTACH DATABASE ? AS copy KEY ?', [node.databasePath('b.db'), 'other']);
  await node.exportDatabase(store, 'copy');
  await store.closeAsync();
  const copy = await open('b.db', 'other');
  expect(await copy.getAllAsync('SELECT * FROM note')).toEqual([{ id: 'कृपया', body: new Uint8Array([1, 2]) }]);
  expect(
    await copy.getFirstAsync("SELECT name FROM sqlite_master WHERE type = 'index' AND name = 'by_body'"),
  ).not.toBeNull();
  await copy.closeAsync();
});
