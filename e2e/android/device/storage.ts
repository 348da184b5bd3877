// Files, databases and the secure store.
import { SharedObject } from './expoCore';
import { host, nativeError, nothing, sleep } from './phone';

const { files } = host;
const CACHE = `${files.rootUri}/cache/`;

const parentOf = (uri: string) => uri.slice(0, uri.lastIndexOf('/'));
const isFolder = (uri: string) => files.stat(uri)?.isDirectory() === true;

/** A file as a native module leaves it in the cache. */
export function cacheFile(name: string, content: string | Uint8Array): string {
  files.makeFolder(parentOf(CACHE + name));
  files.write(CACHE + name, content);
  return CACHE + name;
}

class FileSystemPath extends SharedObject {
  readonly address: string;
  constructor(uri: string) {
    super();
    this.address = uri.replace(/\/$/, '');
  }
  validatePath() {}
  delete() {
    files.remove(this.address);
  }
}

class FileSystemFile extends FileSystemPath {
  get uri() {
    return this.address;
  }
  get contentUri() {
    return this.address.replace('file://', 'content://app');
  }
  get exists() {
    return files.stat(this.address)?.isFile() === true;
  }
  get size() {
    return files.stat(this.address)?.size ?? 0;
  }
  create({ intermediates = false, overwrite = false } = {}) {
    if (this.exists && !overwrite) throw nativeError('ERR_UNABLE_TO_CREATE', 'it already exists');
    if (intermediates) files.makeFolder(parentOf(this.address));
    files.write(this.address, '');
  }
  async write(content: string | Uint8Array) {
    files.write(this.address, content);
  }
  async bytes() {
    if (!this.exists) throw nativeError('ERR_UNEXPECTED', 'java.io.FileNotFoundException');
    return new Uint8Array(files.read(this.address));
  }
  async text() {
    return new TextDecoder().decode(await this.bytes());
  }
  async copy(to: FileSystemFile) {
    if (!isFolder(parentOf(to.uri))) throw nativeError('ERR_DESTINATION_DOES_NOT_EXIST', 'no such folder');
    if (to.exists) throw nativeError('ERR_DESTINATION_ALREADY_EXISTS', 'Destination already exists');
    files.write(to.uri, files.read(this.address.replace('content://app', 'file://')));
  }
}

class FileSystemDirectory extends FileSystemPath {
  get uri() {
    return `${this.address}/`;
  }
  get exists() {
    return isFolder(this.address);
  }
  create() {
    files.makeFolder(this.address);
  }
  listAsRecords() {
    return files.list(this.uri).map((name) => ({ uri: this.uri + name, isDirectory: isFolder(this.uri + name) }));
  }
}

async function downloadFileAsync(
  url: string,
  to: FileSystemFile,
  { headers = {} }: { headers?: Record<string, string> },
) {
  if (to.exists) throw nativeError('ERR_DESTINATION_ALREADY_EXISTS', 'Destination already exists');
  const { status, bytes } = await host.fetch(
    url,
    { method: 'GET', headers: Object.entries(headers), redirect: 'follow' },
    null,
  );
  if (status >= 300) throw nativeError('ERR_UNABLE_TO_DOWNLOAD', `response has status: ${status}`);
  files.write(to.uri, bytes);
  return to.uri;
}

class NativeDatabase extends SharedObject {
  readonly connection: ReturnType<typeof host.openDatabase>;
  constructor(path: string) {
    super();
    this.connection = host.openDatabase(path);
  }
  async initAsync() {}
  async closeAsync() {
    await sleep();
    this.connection.close();
  }
  async execAsync(sql: string) {
    await sleep();
    this.connection.exec(sql);
  }
  async prepareAsync(statement: NativeStatement, sql: string) {
    statement.sql = sql;
  }
}

const asBlob = (value: unknown) => (ArrayBuffer.isView(value) ? new Uint8Array(value as Uint8Array).buffer : value);

class NativeStatement extends SharedObject {
  sql = '';
  private rows: unknown[][] = [];
  private columns: string[] = [];
  /** Both kinds of parameters come by their position. */
  async runAsync(database: NativeDatabase, values: object, blobs: object) {
    await sleep();
    const [, exportedTo] = /^SELECT sqlcipher_export\('(\w+)'\)$/.exec(this.sql) ?? [];
    if (exportedTo) await database.connection.exportInto(exportedTo);
    const { rows, columns } = database.connection.run(
      exportedTo ? 'SELECT NULL' : this.sql,
      Object.assign([], values, blobs),
    );
    const { changes } = database.connection.counts();
    await sleep(); // NativeStatement.kt asks for the counts after it has let other statements in
    const result = database.connection.counts();
    if (columns.length === 0 && result.changes !== changes) host.fault(`told another write's changes: ${this.sql}`);
    this.rows = Array.from(rows, (row) => Array.from(row, asBlob));
    this.columns = [...columns];
    return { ...result, firstRowValues: this.rows.shift() ?? [] };
  }
  async stepAsync() {
    return this.rows.shift() ?? null;
  }
  async getAllAsync() {
    return this.rows.splice(0);
  }
  async getColumnNamesAsync() {
    return this.columns;
  }
  async finalizeAsync() {}
}

type SecretOptions = { keychainService?: string };
const secrets = new Map<string, string>();
const secretName = (key: string, options?: SecretOptions) => `${options?.keychainService ?? ''}/${key}`;

export const storageModules = {
  FileSystem: {
    documentDirectory: `${files.rootUri}/files/`,
    cacheDirectory: CACHE,
    availableDiskSpace: 2e9,
    info: (uri: string) => ({ exists: files.stat(uri) !== undefined, isDirectory: isFolder(uri) }),
    downloadFileAsync,
    cancelDownloadAsync: nothing,
    FileSystemFile,
    FileSystemDirectory,
    FileSystemUploadTask: SharedObject,
    FileSystemDownloadTask: SharedObject,
    FileSystemWatcher: SharedObject,
  },
  ExpoSQLite: {
    defaultDatabaseDirectory: `${files.root}/files/SQLite`,
    ensureDatabasePathExistsAsync: async () => {},
    deleteDatabaseAsync: async (path: string) => files.remove(`file://${path}`),
    NativeDatabase,
    NativeStatement,
  },
  ExpoSecureStore: {
    getValueWithKeyAsync: async (key: string, options?: SecretOptions) => secrets.get(secretName(key, options)) ?? null,
    setValueWithKeyAsync: async (value: string, key: string, options?: SecretOptions) =>
      void secrets.set(secretName(key, options), value),
    deleteValueWithKeyAsync: async (key: string, options?: SecretOptions) =>
      void secrets.delete(secretName(key, options)),
  },
};
