// Photos, documents and recordings on their way to the server. They wait encrypted, with a key that scripts can use
// but not read.
import { DAY_MS } from '../../lib/dates';
import { utf8 } from '../../platform/bytes';
import { type Backing, pageBacking } from './idbBacking';

export const MAX_BYTES = 50 * 1024 * 1024;
export const AMR_MAX_BYTES = 5 * 1024 * 1024;
export const MAX_AGE_MS = 7 * DAY_MS;
export const WARN_BEFORE_MS = DAY_MS;

export const TOO_LARGE = 'This file is larger than 50 MB.';
const HEADER_BYTES = 64;
const IV_BYTES = 12;

export interface BufferEntry {
  id: string;
  draftId: string;
  type: string;
  size: number;
  createdAt: number;
  /** It belongs to a practice interview. */
  training?: true | undefined;
}

interface FileRecord extends BufferEntry {
  userId: string;
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

export class BufferError extends Error {
  readonly code: 'too_large' | 'empty' | 'bad_type';
  constructor(code: BufferError['code'], message: string) {
    super(message);
    this.name = 'BufferError';
    this.code = code;
  }
}

const MP4_BRANDS = ['M4A ', 'M4B ', 'mp42', 'mp41', 'isom', 'iso2', 'iso5', 'iso6', 'dash'];

/** The type that a file's first bytes show; its name and declared type count for nothing. */
export function detectType(bytes: Uint8Array): string | undefined {
  const head = String.fromCharCode(...bytes.subarray(0, HEADER_BYTES));
  if (head.startsWith('\xff\xd8\xff')) return 'image/jpeg';
  if (head.startsWith('\x89PNG\r\n\x1a\n')) return 'image/png';
  if (head.startsWith('%PDF-')) return 'application/pdf';
  if (head.startsWith('#!AMR')) return 'audio/amr';
  if (head.startsWith('RIFF') && head.startsWith('WAVE', 8)) return 'audio/wav';
  if (head.startsWith('\x1a\x45\xdf\xa3') && head.includes('webm')) return 'audio/webm';
  if (head.startsWith('ftyp', 4) && MP4_BRANDS.includes(head.slice(8, 12))) return 'audio/mp4';
  const [first, second = 0] = bytes;
  const isMpegFrame = first === 0xff && (second & 0xe0) === 0xe0 && (second & 0x06) !== 0;
  return head.startsWith('ID3') || isMpegFrame ? 'audio/mpeg' : undefined;
}

async function validate(file: Blob): Promise<string> {
  if (file.size > MAX_BYTES) throw new BufferError('too_large', TOO_LARGE);
  if (file.size === 0) throw new BufferError('empty', 'This file is empty.');
  const type = detectType(new Uint8Array(await file.slice(0, HEADER_BYTES).arrayBuffer()));
  if (!type) throw new BufferError('bad_type', 'Only audio, JPEG or PNG images, and PDF files can be attached.');
  if (type === 'audio/amr' && file.size > AMR_MAX_BYTES) {
    throw new BufferError('too_large', 'An AMR recording may be at most 5 MB.');
  }
  return type;
}

interface BufferOptions {
  userId: string;
  /** The draft that new files belong to. */
  draftId: string;
  training?: true | undefined;
  backing: Backing;
  crypto?: Crypto;
  now?: () => number;
}

export type UploadBuffer = ReturnType<typeof createBuffer>;

export function createBuffer(options: BufferOptions) {
  const { userId, draftId, training, backing, crypto = globalThis.crypto, now = Date.now } = options;
  /** Read anew for every file: another tab may have made the key at the same moment, or wiped it since. */
  async function userKey(): Promise<CryptoKey> {
    const stored = await backing.get<CryptoKey>('keys', userId);
    if (stored) return stored;
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
    return backing.putIfAbsent('keys', userId, made);
  }

  /** A record that was moved to another user, draft, id or type fails to decrypt. */
  const cipher = (id: string, record: Pick<FileRecord, 'draftId' | 'type' | 'iv'>): AesGcmParams => ({
    name: 'AES-GCM',
    iv: record.iv,
    additionalData: new Uint8Array(utf8([userId, record.draftId, id, record.type].join('|'))),
  });

  const entries = async (): Promise<BufferEntry[]> =>
    (await backing.all<FileRecord>('files'))
      .filter((record) => record.userId === userId)
      .map(({ id, draftId: ofDraft, type, size, createdAt, training: stored }) => {
        // A file that an older version has saved doesn't say it.
        const isPractice = ofDraft === draftId ? training : stored;
        return { id, draftId: ofDraft, type, size, createdAt, ...(isPractice && { training: isPractice }) };
      });

  return {
    validate,
    entries,
    async save(id: string, file: Blob, toDraft: string = draftId): Promise<void> {
      const type = await validate(file);
      const head = { draftId: toDraft, type, iv: crypto.getRandomValues(new Uint8Array(IV_BYTES)) };
      const data = await crypto.subtle.encrypt(cipher(id, head), await userKey(), await file.arrayBuffer());
      const record: FileRecord = { id, userId, ...head, data, size: file.size, createdAt: now(), training };
      await backing.put('files', id, record);
    },
    async load(id: string): Promise<Blob | undefined> {
      const record = await backing.get<FileRecord>('files', id);
      if (record?.userId !== userId) return undefined;
      const bytes = await crypto.subtle.decrypt(cipher(id, record), await userKey(), record.data);
      return new Blob([bytes], { type: record.type });
    },
    remove: (id: string): Promise<void> => backing.del('files', id),
    listIds: async (): Promise<string[]> => (await entries()).map(({ id }) => id),
    /** Deletes nothing. */
    async sweep(): Promise<{ expired: BufferEntry[]; expiring: BufferEntry[] }> {
      const all = await entries();
      const at = now();
      const old = all.filter(({ createdAt }) => at - createdAt > MAX_AGE_MS - WARN_BEFORE_MS);
      const expired = old.filter(({ createdAt }) => at - createdAt > MAX_AGE_MS);
      return { expired, expiring: old.filter((entry) => !expired.includes(entry)) };
    },
    async wipe(): Promise<void> {
      for (const store of ['files', 'keys'] as const) {
        for (const key of await backing.allKeys(store)) await backing.del(store, key);
      }
    },
    async wipeOthers(): Promise<void> {
      for (const record of await backing.all<FileRecord>('files')) {
        if (record.userId !== userId) await backing.del('files', record.id);
      }
      for (const owner of await backing.allKeys('keys')) if (owner !== userId) await backing.del('keys', owner);
    },
  };
}

/** The page's buffer outside an interview, as for signing out; nothing where the browser keeps no files. */
export function pageBuffer(userId: string): Pick<UploadBuffer, 'entries' | 'wipe'> | undefined {
  const backing = pageBacking();
  return backing && createBuffer({ userId, draftId: '', backing });
}
