// The files of a finished interview go to the server before the interview itself, one by one, each with its digest. What
// the server has confirmed is never sent again.
import { authedRequest } from '../../accounts/authedRequest';
import { isRecord } from '../../lib/guards';
import type { Answers } from '../../model/draft';
import { ApiError, isMissing } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256Hex } from '../../platform/crypto';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { reopenDraft, setDraftUploadIssue } from '../../store/drafts/draftLifecycle';
import { getAttachmentBytes, markUploaded, sendableAttachments } from '../../store/media/attachmentStore';
import { clearSendError, noteSendError, refusalOf, type SendErrorNote, sendRefusals } from '../../store/sendErrors';
import type { SubmissionTarget } from './submission';

export type AttachmentUploadResult =
  | { state: 'done' }
  /** `held`: the interviewer must act; `retry`: a later run tries again. The error, or the stored note of an earlier one. */
  | { state: 'held' | 'retry'; error: unknown };

const FILE_TIMEOUT_MS = 180_000;
/** Of a connection that still works: a long recording that is given up and begun anew never arrives, and costs each time. */
const SLOWEST_BYTES_PER_MS = 8;
const CASE_CONFLICTS = [404, 409];

/** The server will never take this file, so sending it again is useless. A proxy's page says nothing about that. */
function isFileRefusal(status: number, code: string | undefined): boolean {
  if (code === ErrorCode.REDIRECTED_RESPONSE) return false;
  if (status === 400) return code !== ErrorCode.CHECKSUM_MISMATCH && code !== ErrorCode.INVALID_REQUEST;
  if (status === 413) return code === ErrorCode.PAYLOAD_TOO_LARGE;
  return status === 415 || status === 422;
}

const isTooManyFiles = (error: unknown) =>
  error instanceof ApiError && error.status === 422 && error.code === ErrorCode.ATTACHMENT_LIMIT;

/** `question`: where the refused file stands. The interview's form shows it there. */
async function hold(
  db: StoreHandle,
  draftId: string,
  status: number,
  error: ApiError | SendErrorNote,
  question?: string,
): Promise<AttachmentUploadResult> {
  if (CASE_CONFLICTS.includes(status)) await setDraftUploadIssue(db, draftId, 'case_conflict');
  else await reopenDraft(db, draftId);
  if (question) {
    // Noted anew each time: completing the interview clears its note.
    const note = error instanceof ApiError ? refusalOf(error) : error;
    await setMeta(db, META.sendError + draftId, { ...note, fields: [question] });
  }
  return { state: 'held', error };
}

/** The server's own draft of the interview, to which the files belong. */
export async function serverDraftId(accountId: string, target: SubmissionTarget): Promise<string> {
  const { id, project_id, site_id, org_unit_id, death_id } = target;
  const { body } = await authedRequest(accountId, `${INTAKE_API}/drafts`, {
    method: 'POST',
    projectId: project_id ?? undefined,
    body: {
      project_id,
      site_id,
      ...(org_unit_id && { org_unit_id }),
      ...(death_id ? { death_id } : { client_draft_id: id }),
    },
  });
  const draftId = isRecord(body?.draft) ? body.draft.draft_id : undefined;
  if (typeof draftId !== 'string' || draftId === '') throw new Error('invalid_draft_ack');
  return draftId;
}

/** Sends the stored files that the answers refer to. The caller holds the interview's upload lease. */
export async function uploadDraftAttachments(
  accountId: string,
  db: StoreHandle,
  draft: SubmissionTarget,
  answers: Answers,
): Promise<AttachmentUploadResult> {
  const { files } = await sendableAttachments(db, draft.id, answers);
  const unsent = files.filter(({ uploaded_at }) => uploaded_at === null);
  if (unsent.length === 0) return { state: 'done' };

  const notes = await sendRefusals(db);
  for (const { id, question } of unsent) {
    const note = notes.get(id);
    if (note?.status && isFileRefusal(note.status, note.code)) return hold(db, draft.id, note.status, note, question);
  }

  let inProgress: string | undefined;
  try {
    const folder = `${INTAKE_API}/drafts/${encodeURIComponent(await serverDraftId(accountId, draft))}/attachments`;
    for (const { id } of unsent) {
      inProgress = id;
      const bytes = await getAttachmentBytes(db, id);
      if (!bytes) continue;
      await authedRequest(accountId, `${folder}/${id}`, {
        method: 'PUT',
        projectId: draft.project_id ?? undefined,
        rawBody: { bytes, sha256: await sha256Hex(bytes) },
        timeoutMs: Math.max(FILE_TIMEOUT_MS, bytes.length / SLOWEST_BYTES_PER_MS),
      });
      await markUploaded(db, id);
      await clearSendError(db, id);
    }
    return { state: 'done' };
  } catch (error) {
    // Too many files is not the fault of this one: a note on it would hold the interview even after others are gone.
    const file = isTooManyFiles(error) ? undefined : unsent.find(({ id }) => id === inProgress);
    if (file) await noteSendError(db, file.id, error);
    await noteSendError(db, draft.id, error);
    if (error instanceof ApiError) {
      const { status, code } = error;
      if (isFileRefusal(status, code)) return hold(db, draft.id, status, error, file?.question);
      if (status === 409 || isMissing(error)) return hold(db, draft.id, status, error);
    }
    return { state: 'retry', error };
  }
}
