// Sends the buffered files to their drafts one by one, and tries again with a growing delay.
import { isRecord, isText } from '../../lib/guards';
import { ApiError, type CsrfContext } from '../../model/errors';
import { sha256Hex } from '../../platform/crypto';
import { requestJson, trainingScopedPath } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { isOffline } from '../../server/network';
import type { BufferEntry, UploadBuffer } from './uploadBuffer';

const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 300_000;
const UPLOAD_TIMEOUT_MS = 180_000;

const STORED = [200, 201];
const REJECTED = [413, 415, 422];
const HELD = [404, 409];

export interface UploadEvent {
  /** A confirmed or rejected file has left the buffer; a held one stays and is sent with every later pass. */
  type: 'confirmed' | 'rejected' | 'held';
  id: string;
  draftId: string;
  fileType: string;
  createdAt: number;
  status?: number;
  code?: string | undefined;
  message?: string | undefined;
}

export type Fetch = (url: string, init: RequestInit) => Promise<Response>;
type Timer = ReturnType<typeof setTimeout>;

interface UploaderOptions {
  buffer: Pick<UploadBuffer, 'entries' | 'load' | 'remove'>;
  /** A draft's URL. */
  apiBase(draftId: string): string;
  csrf(): string;
  fetchImpl?: Fetch;
  isOnline?(): boolean;
  setTimer?(run: () => void, ms: number): Timer;
  clearTimer?(timer: Timer | undefined): void;
  onEvent?(event: UploadEvent): void;
}

export const attachmentPath = (draftUrl: string, id: string): string =>
  `${draftUrl}/attachments/${encodeURIComponent(id)}`;

async function refusalOf(reply: Response) {
  const body: unknown = await reply.json().catch(() => undefined);
  const { code, error } = isRecord(body) ? body : {};
  return { status: reply.status, code: isText(code) ? code : undefined, message: isText(error) ? error : undefined };
}

export type Uploader = ReturnType<typeof createUploader>;

export function createUploader({
  buffer,
  apiBase,
  csrf,
  fetchImpl = (url, init) => fetch(url, init),
  isOnline = () => !isOffline(),
  setTimer = (run, ms) => setTimeout(run, ms),
  clearTimer = (timer) => clearTimeout(timer),
  onEvent,
}: UploaderOptions) {
  let failures = 0;
  let timer: Timer | undefined;
  let stopped = false;
  let running: Promise<void> | undefined;
  let again = false;

  async function put({ id, draftId, training }: BufferEntry, file: Blob): Promise<Response> {
    const hash = await sha256Hex(new Uint8Array(await file.arrayBuffer()));
    return fetchImpl(trainingScopedPath(attachmentPath(apiBase(draftId), id), training === true), {
      method: 'PUT',
      credentials: 'same-origin',
      headers: { 'X-CSRFToken': csrf(), 'Content-Type': 'application/octet-stream', 'X-Content-SHA256': hash },
      body: file,
    });
  }

  async function sendOne(entry: BufferEntry): Promise<'gone' | 'sent' | 'rejected' | 'held' | 'retry'> {
    const { id, draftId, type: fileType, createdAt } = entry;
    const file = await buffer.load(id);
    if (!file) {
      await buffer.remove(id);
      return 'gone';
    }
    const reply = await put(entry, file).catch(() => undefined);
    if (!reply) return 'retry';
    const about = { id, draftId, fileType, createdAt };
    if (STORED.includes(reply.status)) {
      await buffer.remove(id);
      onEvent?.({ type: 'confirmed', ...about });
      return 'sent';
    }
    const type = REJECTED.includes(reply.status) ? 'rejected' : HELD.includes(reply.status) ? 'held' : undefined;
    if (!type) return 'retry';
    const refusal = await refusalOf(reply);
    // A proxy's page, while the server restarts, doesn't tell that the interview is gone.
    if (type === 'held' && refusal.code === ErrorCode.REDIRECTED_RESPONSE) return 'retry';
    if (type === 'rejected') await buffer.remove(id);
    onEvent?.({ type, ...about, ...refusal });
    return type;
  }

  function scheduleRetry(): void {
    failures += 1;
    if (timer !== undefined || stopped) return;
    const retry = () => {
      timer = undefined;
      flush().catch(() => {});
    };
    timer = setTimer(retry, Math.min(FIRST_RETRY_MS * 2 ** (failures - 1), LONGEST_RETRY_MS));
  }

  /** A file that can't be read goes into `errors` and holds up none of the others. */
  async function pass(errors: unknown[]): Promise<void> {
    let needsRetry = false;
    for (const entry of await buffer.entries()) {
      if (!isOnline()) return scheduleRetry();
      const result = await sendOne(entry).catch((error: unknown) => void errors.push(error));
      if (result === 'retry') needsRetry = true;
    }
    if (needsRetry) scheduleRetry();
    else failures = 0;
  }

  async function drain(): Promise<void> {
    const errors: unknown[] = [];
    try {
      do {
        again = false;
        await pass(errors);
      } while (again);
    } finally {
      running = undefined;
    }
    if (errors.length > 0) throw errors[0];
  }

  /** Asked while it runs, it makes one more pass, so that a file saved meanwhile is sent too. */
  function flush(): Promise<void> {
    again = true;
    running ??= drain();
    return running;
  }

  return {
    flush,
    pending: async (draftId: string): Promise<number> =>
      (await buffer.entries()).filter((entry) => entry.draftId === draftId).length,
    stop(): void {
      stopped = true;
      clearTimer(timer);
      timer = undefined;
    },
  };
}

/** The uploader's requests through the common request layer, with its CSRF refresh and training mark. */
export const clientUploadFetch =
  (csrf: CsrfContext): Fetch =>
  async (url, { body, headers }) => {
    if (!(body instanceof Blob)) throw new TypeError('upload_body_not_blob');
    const sha256 = new Headers(headers).get('X-Content-SHA256') ?? undefined;
    const rawBody = { bytes: new Uint8Array(await body.arrayBuffer()), sha256 };
    try {
      const reply = await requestJson('', url, { method: 'PUT', csrf, rawBody, timeoutMs: UPLOAD_TIMEOUT_MS });
      return Response.json(reply.body ?? {}, { status: reply.status });
    } catch (error) {
      if (!(error instanceof ApiError) || error.status < 400) throw error;
      return Response.json({ code: error.code, error: error.payload?.error }, { status: error.status });
    }
  };
