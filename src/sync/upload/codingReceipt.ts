// Phone and server name a cause of death that was coded on the phone by the same hash, and the interviewer learns which of
// these codings the server refused. The hash is part of the protocol: it depends on neither the order of members nor the
// way numbers are written.
import type { StoreHandle } from '../../model/storeHandle';
import { hexOf } from '../../platform/bytes';
import { computeUtf8Sha256HexSync } from '../../store/consent/noticeDigest';
import { runInTransaction } from '../../store/db/dbTransaction';
import { deleteMeta, getMeta, setMeta } from '../../store/db/meta';

/** What became of a coding that was sent with its interview. */
export interface CodingOutcome {
  draftId: string;
  status: 'pending' | 'applied' | 'refused';
  code: string | null;
  codingSha256: string;
}

/** A refused coding, as the interviewer is told of it. */
export interface CodingNotice {
  draftId: string;
  /** The server's reason. */
  code: string;
  /** UTC */
  at: string;
  codingSha256: string;
}

/** The phone's own reason for a notice. */
export const CODING_NOT_SENT = 'coding_not_sent';

const NOTICES = 'standalone:coding_notices';
const MAX_NOTICES = 50;

function numberText(value: number): string {
  if (!Number.isFinite(value)) throw new Error('invalid_offline_coding_number');
  const view = new DataView(new ArrayBuffer(8));
  view.setFloat64(0, value === 0 ? 0 : value); // no negative zero
  return hexOf(new Uint8Array(view.buffer));
}

/** By code points; a plain comparison of texts would put characters beyond U+FFFF before some below it. */
function compareKeys(a: string, b: string): number {
  const left = Array.from(a, (character) => character.codePointAt(0) ?? 0);
  const right = Array.from(b, (character) => character.codePointAt(0) ?? 0);
  const at = left.findIndex((point, index) => point !== right[index]);
  return at < 0 ? left.length - right.length : (left[at] ?? 0) - (right[at] ?? -1);
}

const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  Object.prototype.toString.call(value) === '[object Object]';

/** Every value with its kind, so that 1 and "1" differ. */
function tagged(value: unknown): unknown[] {
  if (value === null) return ['null'];
  if (typeof value === 'string' || typeof value === 'boolean') return [typeof value, value];
  if (typeof value === 'number') return ['number', numberText(value)];
  if (Array.isArray(value)) return ['array', Array.from(value, tagged)];
  if (!isPlainRecord(value)) throw new Error('invalid_offline_coding_value');
  const keys = Object.keys(value).sort(compareKeys);
  return ['object', keys.map((key) => [key, tagged(value[key])])];
}

export function codingReceiptSha256(coding: unknown): string {
  const ascii = JSON.stringify(tagged(coding)).replace(
    /[\u007f-\uffff]/g,
    (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  return computeUtf8Sha256HexSync(ascii);
}

/** Newest first. */
export const codingNotices = async (db: StoreHandle): Promise<CodingNotice[]> =>
  (await getMeta<CodingNotice[]>(db, NOTICES)) ?? [];

export const dismissCodingNotices = (db: StoreHandle): Promise<void> => deleteMeta(db, [NOTICES]);

/** A refusal becomes a notice; any other outcome takes back what was said about the interview before. */
export const recordCodingOutcome = (
  db: StoreHandle,
  { draftId, status, code, codingSha256 }: CodingOutcome,
): Promise<void> =>
  runInTransaction(db, async (tx) => {
    const notices = await codingNotices(tx);
    if (status === 'refused') {
      const others = notices.filter((notice) => notice.draftId !== draftId || notice.codingSha256 !== codingSha256);
      const notice: CodingNotice = {
        draftId,
        code: code ?? 'not_available',
        at: new Date().toISOString(),
        codingSha256,
      };
      await setMeta(tx, NOTICES, [notice, ...others].slice(0, MAX_NOTICES));
      return;
    }
    const others = notices.filter((notice) => notice.draftId !== draftId);
    if (others.length < notices.length) await setMeta(tx, NOTICES, others);
  });
