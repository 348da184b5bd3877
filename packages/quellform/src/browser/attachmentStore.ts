/** Attachments as the browser keeps them: one blob under the id of its answer, until somebody removes it. */
import { ATTACHMENT_URI_PREFIX } from '../engine/attachments';
import { createDraftId } from '../engine/drafts';

export interface WebAttachmentStore {
  /** Replaces an earlier blob of the same id. */
  save(id: string, blob: Blob): Promise<void>;
  load(id: string): Promise<Blob | undefined>;
  remove(id: string): Promise<void>;
  listIds?(): Promise<string[]>;
}

export const attachmentUri = (id: string) => ATTACHMENT_URI_PREFIX + id;

/** How a new attachment is called. */
export const newAttachment = (extension: string, createId: () => string = createDraftId) => {
  const id = createId();
  return { id, uri: attachmentUri(id), name: `${id}.${extension}` };
};

/** A blob of exactly these bytes; a view may lie on a much larger buffer. */
export const blobOf = (bytes: Uint8Array, type: string) => new Blob([bytes.slice()], { type });

const DATABASE = 'vir-ur-2022-attachments';
const BLOBS = 'binary';

export const transactionComplete = (transaction: IDBTransaction): Promise<void> =>
  new Promise((resolve, reject) => {
    const fail = (text: string) => () => reject(transaction.error ?? new Error(text));
    transaction.addEventListener('complete', () => resolve(), { once: true });
    transaction.addEventListener('abort', fail('Attachment storage transaction was aborted'), { once: true });
    transaction.addEventListener('error', fail('Attachment storage transaction failed'), { once: true });
  });

const resultOf = <Result>(request: IDBRequest<Result>, failure: string): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result), { once: true });
    request.addEventListener('error', () => reject(request.error ?? new Error(failure)), { once: true });
  });

const openDatabase = (facility: IDBFactory) => {
  const request = facility.open(DATABASE, 1);
  request.addEventListener('upgradeneeded', () => {
    const database = request.result;
    if (!database.objectStoreNames.contains(BLOBS)) database.createObjectStore(BLOBS);
  });
  return resultOf(request, 'Unable to open attachment storage');
};

/** A store over the browser's database. An opening that failed stays failed until the page is loaded again. */
export function createIndexedDbWebAttachmentStore(
  facility: IDBFactory | undefined = globalThis.indexedDB,
): WebAttachmentStore {
  let opening: Promise<IDBDatabase> | undefined;
  const begin = async (mode: IDBTransactionMode) => {
    if (!facility) throw new Error('IndexedDB is unavailable');
    opening ??= openDatabase(facility);
    return (await opening).transaction(BLOBS, mode);
  };
  const write = async (change: (blobs: IDBObjectStore) => void) => {
    const transaction = await begin('readwrite');
    const done = transactionComplete(transaction);
    change(transaction.objectStore(BLOBS));
    await done;
  };
  return {
    save: (id, blob) => write((blobs) => blobs.put(blob, id)),
    remove: (id) => write((blobs) => blobs.delete(id)),
    async load(id) {
      const transaction = await begin('readonly');
      const found: unknown = await resultOf(transaction.objectStore(BLOBS).get(id), 'Unable to load attachment');
      return found instanceof Blob ? found : undefined;
    },
    async listIds() {
      const transaction = await begin('readonly');
      const keys = await resultOf(transaction.objectStore(BLOBS).getAllKeys(), 'Unable to list attachments');
      return keys.filter((key) => typeof key === 'string');
    },
  };
}

export const loadWebAttachmentBlob = (reference: { id: string }, store: WebAttachmentStore) => store.load(reference.id);

/** An address that the page can show or play until it is given up. */
export async function resolveWebAttachmentUri(
  reference: { id: string },
  store: WebAttachmentStore,
  createAddress: (blob: Blob) => string = (blob) => URL.createObjectURL(blob),
): Promise<string | undefined> {
  const blob = await store.load(reference.id);
  return blob && createAddress(blob);
}

/** Adds the ids of all attachments that a value refers to, however deep they lie. */
export function collectReferenceIds(value: unknown, ids: Set<string>, seen: Set<object> = new Set()): void {
  if (typeof value === 'string' && value.startsWith(ATTACHMENT_URI_PREFIX))
    ids.add(value.slice(ATTACHMENT_URI_PREFIX.length));
  if (typeof value !== 'object' || value === null || seen.has(value)) return;
  seen.add(value);
  const { id, uri } = value as { id?: unknown; uri?: unknown };
  if (typeof id === 'string' && typeof uri === 'string' && uri.startsWith(ATTACHMENT_URI_PREFIX)) ids.add(id);
  for (const member of Object.values(value)) collectReferenceIds(member, ids, seen);
}

/** Removes every blob that none of the values refers to, and tells how many. */
export async function cleanupOrphanedWebAttachments(
  values: Iterable<unknown>,
  store: WebAttachmentStore,
): Promise<number> {
  if (!store.listIds) return 0;
  const kept = new Set<string>();
  const seen = new Set<object>();
  for (const value of values) collectReferenceIds(value, kept, seen);
  const orphans = (await store.listIds()).filter((id) => !kept.has(id));
  await Promise.all(orphans.map((id) => store.remove(id)));
  return orphans.length;
}
