// The IndexedDB database of the upload buffer. Every operation is one transaction.

type StoreName = 'keys' | 'files';

export interface Backing {
  get<Value>(store: StoreName, key: string): Promise<Value | undefined>;
  put(store: StoreName, key: string, value: unknown): Promise<void>;
  /** Stores the value unless the key has one, and gives what is stored afterwards. Atomic across tabs. */
  putIfAbsent<Value>(store: StoreName, key: string, value: Value): Promise<Value>;
  del(store: StoreName, key: string): Promise<void>;
  /** In key order. */
  all<Value>(store: StoreName): Promise<Value[]>;
  allKeys(store: StoreName): Promise<string[]>;
}

const STORES: readonly StoreName[] = ['keys', 'files'];

export function createIdbBacking(factory: IDBFactory, name = 'tamsel-intake-attachments'): Backing {
  let opening: Promise<IDBDatabase> | undefined;
  function open(): Promise<IDBDatabase> {
    opening ??= new Promise((resolve, reject) => {
      const request = factory.open(name, 1);
      request.onupgradeneeded = () => {
        for (const store of STORES) request.result.createObjectStore(store);
      };
      // On a full disk it can't be opened, and a browser may lose it later, as when its storage is cleared. What waits to
      // be stored, such as a recording, is tried again.
      const forget = () => {
        opening = undefined;
      };
      request.onsuccess = () => {
        request.result.onclose = forget;
        resolve(request.result);
      };
      request.onerror = () => {
        forget();
        reject(request.error);
      };
    });
    return opening;
  }

  /** Settles with the transaction, not the request: a full disk shows only at the commit. */
  async function transact<Result>(
    store: StoreName,
    mode: IDBTransactionMode,
    work: (objects: IDBObjectStore) => IDBRequest,
  ): Promise<Result> {
    const transaction = (await open()).transaction(store, mode);
    const request = work(transaction.objectStore(store));
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result);
      transaction.onabort = () => reject(transaction.error);
    });
  }

  return {
    get: (store, key) => transact(store, 'readonly', (objects) => objects.get(key)),
    put: (store, key, value) => transact(store, 'readwrite', (objects) => objects.put(value, key)),
    async putIfAbsent<Value>(store: StoreName, key: string, value: Value) {
      const stored = await transact<Value | undefined>(store, 'readwrite', (objects) => {
        const request = objects.get(key);
        request.onsuccess = () => {
          if (request.result === undefined) objects.put(value, key);
        };
        return request;
      });
      return stored ?? value;
    },
    del: (store, key) => transact(store, 'readwrite', (objects) => objects.delete(key)),
    all: (store) => transact(store, 'readonly', (objects) => objects.getAll()),
    allKeys: (store) => transact(store, 'readonly', (objects) => objects.getAllKeys()),
  };
}

/** Nothing in a browser that can't keep files encrypted, as on a page that is not served securely. */
export const pageBacking = (): Backing | undefined =>
  globalThis.indexedDB && globalThis.crypto?.subtle ? createIdbBacking(globalThis.indexedDB) : undefined;
