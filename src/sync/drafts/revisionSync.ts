// Sends the frozen revisions. An accepted one leaves the phone, a refused one waits for the interviewer with a code that
// says why, and one that met bad luck stays ready.
import { authedRequest } from '../../accounts/authedRequest';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isFilledText, isRecord, isSha256, isText } from '../../lib/guards';
import { readDefinitionPin } from '../../model/draft';
import { ApiError, isMissing, isSessionEnd, unlessMissing } from '../../model/errors';
import { REVISION_OVERTAKEN, type RevisionRow } from '../../model/revision';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256Hex } from '../../platform/crypto';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { clockOffsetField } from '../../server/phoneClock';
import { clearSendError, noteSendError } from '../../store/sendErrors';
import { isAccountGate, isRefusal, warnRefused } from '../upload/uploadErrors';
import { readRevision, replaceRevision, type StoredRevision } from './revisionRows';
import { answersIn, fetchDetail, isOvertaken, noteReceived } from './revisions';

export interface RevisionSyncResult {
  sent: number;
  failed: number;
  /** Revisions that now wait for the interviewer. */
  attentionIds: string[];
}

const PAGE = 100;
const TIMEOUT_MS = 120_000;
/** Refusals that the revision screen explains each in its own words. */
const EXPLAINED_CODES: readonly string[] = [
  ErrorCode.REVISION_LOCKED,
  ErrorCode.CASE_ALREADY_SUBMITTED,
  ErrorCode.CASE_CLOSED,
  ErrorCode.CASE_STATE_CONFLICT,
  'invalid_reason',
  ErrorCode.REQUIRED_FINISH_PARTIAL,
  'answers_hash_required',
  'invalid_interview',
];

/** What is wrong lies in the revision or in the server's reply; the message is the code under which it waits. */
class NeedsAttention extends Error {}

/** Revisions that would have made a complete interview incomplete are tried again: the server may take them by now. */
async function releaseRegressions(db: StoreHandle): Promise<void> {
  await db.runAsync(
    `UPDATE revision_drafts
    SET state = 'ready', row_json = json_set(row_json, '$.state', 'ready', '$.refusal_code', json('null'))
    WHERE state = 'attention'
      AND CASE WHEN json_valid(row_json) THEN json_extract(row_json, '$.refusal_code') END = 'outcome_regression'`,
  );
}

const setAside = async (db: StoreHandle, { text, row }: StoredRevision, code: string): Promise<boolean> =>
  (await replaceRevision(db, text, {
    ...row,
    state: 'attention',
    refusal_code: code,
    updated_at: localDateTimeWithOffset(),
  })) !== null;

function revisionForm({ envelope, config }: RevisionRow) {
  const pin = readDefinitionPin(envelope);
  const { instrumentVersion, startedAt, completedAt } = envelope;
  const extensions = pin?.definitionExtensions ?? config?.enabledExtensions;
  return {
    instrumentVersion: pin?.instrumentVersion ?? instrumentVersion,
    ...(startedAt && { startedAt }),
    ...(completedAt && { completedAt }),
    ...(pin && { definitionSha256: pin.definitionSha256 }),
    ...(extensions && { definitionExtensions: [...extensions] }),
    deviceClockAt: localDateTimeWithOffset(),
    ...clockOffsetField(),
  };
}

async function send(accountId: string, row: RevisionRow): Promise<unknown> {
  const { va_sid, project_id: projectId, reason_code, frozen_json, answers_sha256, completion } = row;
  const path = `${INTAKE_API}/submissions/${encodeURIComponent(va_sid)}/revisions`;
  const { body } = await authedRequest(accountId, path, {
    method: 'POST',
    projectId,
    timeoutMs: TIMEOUT_MS,
    bodyFactory: () => ({
      reason_code,
      answers_json: frozen_json,
      answers_sha256,
      completion,
      draft: revisionForm(row),
    }),
  });
  return body;
}

const isHashRefusal = (error: unknown) => isRefusal(error, 422, ErrorCode.ANSWERS_HASH_INVALID);

/** When the server finds another hash than the phone, either the answers were damaged here or on the way. */
async function sendTwice(accountId: string, row: RevisionRow): Promise<unknown> {
  try {
    return await send(accountId, row);
  } catch (error) {
    if (!isHashRefusal(error)) throw error;
    if ((await sha256Hex(row.frozen_json ?? '')) !== row.answers_sha256)
      throw new NeedsAttention('local_hash_mismatch');
  }
  try {
    return await send(accountId, row);
  } catch (error) {
    throw isHashRefusal(error) ? new NeedsAttention(ErrorCode.ANSWERS_HASH_INVALID) : error;
  }
}

const isValidAck = (reply: unknown, { va_sid, answers_sha256 }: RevisionRow): reply is { outcome: string } =>
  isRecord(reply) &&
  typeof reply.changed === 'boolean' &&
  reply.va_sid === va_sid &&
  [reply.payload_version_id, reply.outcome, reply.workflow_state].every(isFilledText) &&
  isSha256(reply.answers_sha256) &&
  reply.answers_sha256.toLowerCase() === answers_sha256?.toLowerCase();

function attentionCode(error: unknown): string | undefined {
  if (!(error instanceof ApiError)) return undefined;
  const { status, code } = error;
  if (code && EXPLAINED_CODES.includes(code)) return code;
  if (isMissing(error)) return code ?? ErrorCode.NOT_FOUND;
  return status === 409 || status === 422 ? 'revision_rejected' : undefined;
}

/** Sends one revision; true when it has left the phone. */
async function sendRevision(accountId: string, db: StoreHandle, { text, row }: StoredRevision): Promise<boolean> {
  if (!row.reason_code || !row.frozen_json || !row.answers_sha256 || !row.completion) {
    throw new NeedsAttention('invalid_revision_snapshot');
  }
  if (row.original_answers) {
    // A missing interview is left for the revision's own request, whose refusal says more.
    const detail = await unlessMissing(fetchDetail(accountId, row));
    if (isOvertaken(row, detail)) throw new NeedsAttention(REVISION_OVERTAKEN);
    // An earlier version may have arrived without a reply. A refused reason is then chosen anew by that one's outcome.
    const outcome = isRecord(detail) && answersIn(detail).interview_outcome;
    if (isText(outcome)) row.original_outcome = outcome;
  }
  const reply = await sendTwice(accountId, row);
  if (!isValidAck(reply, row)) throw new NeedsAttention('invalid_revision_ack');
  const { changes } = await db.runAsync('DELETE FROM revision_drafts WHERE draft_id = ? AND row_json = ?', [
    row.draft_id,
    text,
  ]);
  await clearSendError(db, row.draft_id);
  if (changes === 0) await noteReceived(db, row, reply.outcome);
  return changes > 0;
}

/** `projects`: those in which the account may work now; revisions of others wait. */
export async function syncQueuedRevisions(
  accountId: string,
  db: StoreHandle,
  projects: ReadonlySet<string>,
): Promise<RevisionSyncResult> {
  await releaseRegressions(db);
  const result: RevisionSyncResult = { sent: 0, failed: 0, attentionIds: [] };

  async function handle(draftId: string): Promise<void> {
    const stored = await readRevision(db, draftId);
    if (!stored) return;
    const { row } = stored;
    try {
      if (row.refusal_code === 'invalid_definition_pin') throw new NeedsAttention(row.refusal_code);
      if (row.state !== 'ready' || !projects.has(row.project_id)) return;
      if (await sendRevision(accountId, db, stored)) result.sent += 1;
    } catch (error) {
      result.failed += 1;
      if (error instanceof NeedsAttention) {
        await setAside(db, stored, error.message);
        await clearSendError(db, draftId); // an earlier failure would be shown instead of the reason
        result.attentionIds.push(draftId);
        return;
      }
      await noteSendError(db, draftId, error);
      if (isSessionEnd(error) || isAccountGate(error)) throw error;
      const code = attentionCode(error);
      if (code && (await setAside(db, stored, code))) result.attentionIds.push(draftId);
      const refusal = error instanceof ApiError ? error : { status: 0, code: 'network' };
      warnRefused('revision sync refused', `draft=${draftId}`, refusal);
    }
  }

  let last = '';
  for (;;) {
    const page = await db.getAllAsync<{ draft_id: string }>(
      `SELECT draft_id FROM revision_drafts WHERE state = 'ready' AND draft_id > ? ORDER BY draft_id LIMIT ${PAGE}`,
      [last],
    );
    for (const { draft_id } of page) await handle(draft_id);
    last = page.at(-1)?.draft_id ?? last;
    if (page.length < PAGE) return result;
  }
}
