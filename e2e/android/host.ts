// What lies outside the app's JavaScript context: files, encrypted databases, random numbers and the practice server.

import { createHash, randomBytes, randomUUID } from 'node:crypto';
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { runInNewContext } from 'node:vm';
import { gunzipSync } from 'node:zlib';
import { createPracticeIcd11, createPracticeSmartva } from '@corvelle/practice-engines';
import Database from 'better-sqlite3-multiple-ciphers';
import { encode } from 'jpeg-js';
import { version } from '../../package.json';
import { createPracticeServer } from '../../practice-server/server';
import type { StoreHandle } from '../../src/model/storeHandle';
import { practiceRequest } from '../../src/platform/practiceHosts';
import { copyIntoAttached } from '../../src/platform/sqliteCopy';

export type Host = ReturnType<typeof createHost>;

interface NativeRequestInit {
  method: string;
  headers: [string, string][];
  redirect: string;
}

const MAX_FAULT_LENGTH = 2500;

function storage() {
  const root = fs.mkdtempSync(join(tmpdir(), 'tamsel-android-'));
  process.on('exit', () => fs.rmSync(root, { recursive: true, force: true }));
  for (const folder of ['files/SQLite', 'cache']) fs.mkdirSync(join(root, folder), { recursive: true });
  return {
    root,
    rootUri: pathToFileURL(root).href,
    stat: (uri: string) => fs.statSync(fileURLToPath(uri), { throwIfNoEntry: false }),
    read: (uri: string): Uint8Array => fs.readFileSync(fileURLToPath(uri)),
    write: (uri: string, content: string | Uint8Array) => fs.writeFileSync(fileURLToPath(uri), content),
    makeFolder: (uri: string) => void fs.mkdirSync(fileURLToPath(uri), { recursive: true }),
    list: (uri: string) => fs.readdirSync(fileURLToPath(uri)),
    remove: (uri: string) => fs.rmSync(fileURLToPath(uri), { recursive: true }),
  };
}

function openDatabase(path: string) {
  const database = new Database(path);
  database.pragma("cipher='sqlcipher'");
  database.pragma('kdf_iter=1000');
  const connection = {
    execAsync: async (sql: string) => void database.exec(sql),
    getAllAsync: async (sql: string) => database.prepare(sql).all(),
  };
  return {
    /** Only the phone's SQLite has `sqlcipher_export`. */
    exportInto: (schema: string) => copyIntoAttached(connection as StoreHandle, schema),
    close: () => void database.close(),
    exec: (sql: string) => void database.exec(sql),
    run(sql: string, params: unknown[]) {
      const statement = database.prepare(sql);
      const values = params.map((value) => (ArrayBuffer.isView(value) ? Buffer.from(value as Uint8Array) : value));
      if (statement.reader) {
        const rows = statement.raw().all(...values) as unknown[][];
        return { rows, columns: statement.columns().map(({ name }) => name) };
      }
      statement.run(...values);
      return { rows: [], columns: [] };
    },
    counts: () =>
      database.prepare('SELECT changes() AS changes, last_insert_rowid() AS lastInsertRowId').get() as {
        changes: number;
        lastInsertRowId: number;
      },
  };
}

export function createHost() {
  const server = createPracticeServer({ deaths: 3 });
  const faults = new Set<string>();
  return {
    version,
    faults,
    /** Anything that would go wrong on a phone. The scenario goes on, and fails at its end. */
    fault(text: string): void {
      if (!faults.has(text)) console.error(`FAULT ${text.slice(0, MAX_FAULT_LENGTH)}`);
      faults.add(text);
    },
    queueMicrotask,
    createRuntime: () => runInNewContext('globalThis'),
    utf8: (text: string): Uint8Array => Buffer.from(text),
    uuid: () => randomUUID(),
    random: (count: number): Uint8Array => randomBytes(count),
    sha256: (bytes: Uint8Array): Uint8Array => createHash('sha256').update(bytes).digest(),
    jpeg: (): Uint8Array => encode({ width: 80, height: 60, data: randomBytes(80 * 60 * 4) }).data,
    files: storage(),
    openDatabase,
    engines: { TamselIcd11: createPracticeIcd11(), TamselSmartva: createPracticeSmartva() },
    server,
    async fetch(url: string, { method, headers }: NativeRequestInit, body: Uint8Array | null) {
      const init = { method, headers: structuredClone(headers), ...(body && { body: Buffer.from(body) }) };
      const request = practiceRequest(url, init, 'http://practice.test');
      if (!request) throw new Error('java.net.UnknownHostException');
      const reply = await server.fetch(new Request(request.url, request.init));
      const bytes = Buffer.from(await reply.arrayBuffer());
      return {
        status: reply.status,
        // OkHttp unzips by itself and then drops the header.
        headers: [...reply.headers].filter(([name]) => name !== 'content-encoding'),
        bytes: (reply.headers.get('Content-Encoding') === 'gzip' ? gunzipSync(bytes) : bytes) as Uint8Array,
      };
    },
  };
}
