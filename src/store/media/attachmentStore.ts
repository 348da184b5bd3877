// Photos, scans, PDF files and recordings of interviews. Their bytes lie in the encrypted store; an answer holds only a
// reference.

import { isUuid } from '../../lib/guards';
import type { Answers } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { storeOf } from '../db/dbTransaction';
import { deleteMeta, getMeta, setMeta } from '../db/meta';
import { META } from '../db/metaKeys';
import { clearSendError } from '../sendErrors';

export const REFERENCE_PREFIX = 'vir-ur-attachment:';

/** A stored attachment without its bytes. Times in UTC. */
export interface AttachmentRecord {
  id: string;
  draft_id: string;
  project_id: string | null;
  question: string;
  kind: 'image' | 'document' | 'audio';
  mime_type: string;
  ext: string;
  size_bytes: number;
  duration_ms: number | null;
  created_at: string;
  /** Null until the server has accepted the bytes. */
  uploaded_at: string | null;
}

export interface NewAttachment {
  id: string;
  draftId: string;
  projectId: string | null;
  question: string;
  kind: AttachmentRecord['kind'];
  mimeType: string;
  ext: string;
  bytes: Uint8Array;
  durationMs?: number | null | undefined;
}

const COLUMNS =
  'id, draft_id, project_id, question, kind, mime_type, ext, size_bytes, duration_ms, created_at, uploaded_at';

export async function saveAttachment(handle: StoreHandle, attachment: NewAttachment): Promise<void> {
  const { id, draftId, projectId, question, kind, mimeType, ext, bytes, durationMs } = attachment;
  await handle.runAsync(`INSERT INTO attachments (${COLUMNS}, data) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, NULL, ?)`, [
    id,
    draftId,
    projectId,
    question,
    kind,
    mimeType,
    ext,
    bytes.byteLength,
    durationMs ?? null,
    new Date().toISOString(),
    bytes,
  ]);
}

export const getAttachmentMeta = (handle: StoreHandle, id: string): Promise<AttachmentRecord | null> =>
  handle.getFirstAsync(`SELECT ${COLUMNS} FROM attachments WHERE id = ?`, [id]);

export async function getAttachmentBytes(handle: StoreHandle, id: string): Promise<Uint8Array | null> {
  const row = await handle.getFirstAsync<{ data: Uint8Array }>('SELECT data FROM attachments WHERE id = ?', [id]);
  return row && new Uint8Array(row.data);
}

export async function deleteAttachment(handle: StoreHandle, id: string): Promise<void> {
  await handle.runAsync('DELETE FROM attachments WHERE id = ?', [id]);
  await clearSendError(handle, id);
}

/** By store: what the user has removed, with its interview, until that is stored without it. */
const removed = new WeakMap<StoreHandle, Map<string, string>>();

/**
 * An app that ends before the next save must find no answer whose file is gone: a file that the stored interview names
 * goes with the save that no longer does.
 */
export async function removeAttachment(handle: StoreHandle, draftId: string, id: string): Promise<void> {
  const waiting = removed.get(storeOf(handle)) ?? new Map<string, string>();
  removed.set(storeOf(handle), waiting);
  waiting.set(id, draftId);
  const isNamed = await handle.getFirstAsync('SELECT 1 FROM drafts WHERE id = ? AND instr(lower(envelope), ?) > 0', [
    draftId,
    id,
  ]);
  if (isNamed) return;
  waiting.delete(id);
  await deleteAttachment(handle, id);
}

/** After the interview was stored with these answers. */
export async function deleteRemovedAttachments(handle: StoreHandle, draftId: string, answers: Answers): Promise<void> {
  const waiting = removed.get(storeOf(handle));
  if (!waiting?.size) return;
  const referenced = referencedIds(answers);
  for (const [id, owner] of [...waiting]) {
    if (owner !== draftId || referenced.has(id)) continue;
    waiting.delete(id);
    await deleteAttachment(handle, id);
  }
}

export const draftAttachments = (handle: StoreHandle, draftId: string): Promise<AttachmentRecord[]> =>
  handle.getAllAsync(`SELECT ${COLUMNS} FROM attachments WHERE draft_id = ? ORDER BY created_at, id`, [draftId]);

async function deleteWhere(handle: StoreHandle, draftId: string, goes: (row: AttachmentRecord) => boolean) {
  for (const row of await draftAttachments(handle, draftId)) if (goes(row)) await deleteAttachment(handle, row.id);
}

/** Deletes what answers these questions. */
export async function deleteCoveredAttachments(
  handle: StoreHandle,
  draftId: string,
  questions: readonly string[],
): Promise<void> {
  if (questions.length > 0) await deleteWhere(handle, draftId, ({ question }) => questions.includes(question));
}

/** Deletes what the answers no longer refer to; without answers nothing is known, and nothing goes. */
export async function pruneUnreferencedAttachments(
  handle: StoreHandle,
  draftId: string,
  answers: Answers | null | undefined,
): Promise<void> {
  if (!answers) return;
  const referenced = referencedIds(answers);
  await deleteWhere(handle, draftId, ({ id }) => !referenced.has(id.toLowerCase()));
}

export async function markUploaded(handle: StoreHandle, id: string): Promise<void> {
  await handle.runAsync('UPDATE attachments SET uploaded_at = ? WHERE id = ?', [new Date().toISOString(), id]);
}

/** All of the draft's files will be sent again. */
export async function markDraftUnconfirmed(handle: StoreHandle, draftId: string): Promise<void> {
  await handle.runAsync('UPDATE attachments SET uploaded_at = NULL WHERE draft_id = ?', [draftId]);
}

/** The draft's files that its answers refer to, and the ids that they refer to in vain. */
export async function sendableAttachments(
  handle: StoreHandle,
  draftId: string,
  answers: Answers,
): Promise<{ files: AttachmentRecord[]; missing: string[] }> {
  const referenced = referencedIds(answers);
  const stored = await draftAttachments(handle, draftId);
  const ids = new Set(stored.map(({ id }) => id.toLowerCase()));
  return {
    files: stored.filter(({ id }) => referenced.has(id.toLowerCase())),
    missing: [...referenced].filter((id) => !ids.has(id)),
  };
}

/** Remembers which of the draft's attachments the server holds already. */
export const setServerAttachments = (handle: StoreHandle, draftId: string, ids: readonly string[]): Promise<void> =>
  ids.length > 0
    ? setMeta(handle, META.serverAttachments + draftId, ids)
    : deleteMeta(handle, [META.serverAttachments + draftId]);

export async function getServerAttachments(handle: StoreHandle, draftId: string): Promise<string[]> {
  const ids = await getMeta(handle, META.serverAttachments + draftId);
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string').map((id) => id.toLowerCase()) : [];
}

/** The attachment that a reference names: the prefixed or bare id as a text, or in an answer's `id` or `uri`. */
export function referenceId(value: unknown): string | undefined {
  if (!value || Array.isArray(value)) return undefined;
  const { id, uri } = (typeof value === 'object' ? value : { id: value }) as { id?: unknown; uri?: unknown };
  const text = id ?? uri;
  if (typeof text !== 'string') return undefined;
  const bare = text.startsWith(REFERENCE_PREFIX) ? text.slice(REFERENCE_PREFIX.length) : text;
  return isUuid(bare) ? bare.toLowerCase() : undefined;
}

/** Looks only at the answers themselves, not into lists; a bare id as a text answer is not a reference. */
export function referencedIds(answers: Answers): Set<string> {
  const ids = Object.values(answers)
    .filter((value) => (typeof value === 'string' ? value.startsWith(REFERENCE_PREFIX) : typeof value === 'object'))
    .map(referenceId);
  return new Set(ids.filter((id) => id !== undefined));
}
