// Why the last attempt to send an item failed.

import { isRecord, isText } from '../lib/guards';
import { ApiError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { describeError, recordError } from '../server/errorLog';
import { deleteMeta, metaByPrefix, setMeta } from './db/meta';
import { META } from './db/metaKeys';

const MAX_MESSAGE = 500;
const MAX_FIELDS = 20;
/** Refusals that say in words what is wrong with the item. */
const EXPLAINED_STATUSES = [409, 422];

export interface SendErrorNote {
  /** The error in short. */
  ref: string;
  /** UTC; empty on notes of earlier versions. */
  at: string;
  status?: number;
  code?: string;
  message?: string;
  fields?: string[];
}

export function refusalOf(error: unknown, now: Date = new Date()): SendErrorNote {
  const note: SendErrorNote = { ref: typeof error === 'string' ? error : describeError(error), at: now.toISOString() };
  if (!(error instanceof ApiError)) return note;
  note.status = error.status;
  if (error.code) note.code = error.code;
  if (EXPLAINED_STATUSES.includes(error.status)) {
    const { error: message, fields } = error.payload ?? {};
    if (typeof message === 'string' && message.trim()) note.message = message.trim().slice(0, MAX_MESSAGE);
    if (Array.isArray(fields)) {
      note.fields = fields.filter((field) => typeof field === 'string').slice(0, MAX_FIELDS);
    }
  }
  return note;
}

/** Never fails: a store that cannot be written must not turn one error into two. */
export async function noteSendError(db: StoreHandle, itemId: string, error: unknown): Promise<void> {
  const note = refusalOf(error);
  recordError(`send ${note.ref}`);
  await setMeta(db, META.sendError + itemId, note).catch(() => {});
}

export const clearSendError = (db: StoreHandle, itemId: string): Promise<void> =>
  deleteMeta(db, [META.sendError + itemId]);

function readNote(text: string): SendErrorNote | undefined {
  try {
    const value: unknown = JSON.parse(text);
    if (typeof value === 'string') return { ref: value, at: '' };
    if (isRecord(value) && isText(value.ref)) return value as unknown as SendErrorNote;
  } catch {
    // An unreadable note counts as none.
  }
  return undefined;
}

export async function sendRefusals(db: StoreHandle): Promise<Map<string, SendErrorNote>> {
  const notes = new Map<string, SendErrorNote>();
  for (const { key, value } of await metaByPrefix(db, META.sendError)) {
    const note = readNote(value);
    if (note) notes.set(key.slice(META.sendError.length), note);
  }
  return notes;
}

export const sendRefusal = async (db: StoreHandle, itemId: string): Promise<SendErrorNote | undefined> =>
  (await sendRefusals(db)).get(itemId);
