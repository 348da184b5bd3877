// The last steps of a browser interview: save, wait for the files, submit.
import type { ValidationResult } from '@corvelle/quellform/browser';
import type { Answers } from '../../model/draft';
import { ApiError } from '../../model/errors';
import { type ClientBootstrap, type SubmitDraftReply, submitDraft } from '../../server/browser/intakeRequests';
import { ErrorCode } from '../../server/errorCodes';
import { attachmentIdOf } from '../attachments/attachmentPlatform';
import { readDraft } from './draftOpening';
import type { ServerDraftStore } from './serverDraftStore';

interface Submission {
  bootstrap: Pick<ClientBootstrap, 'csrf' | 'links'>;
  draftId: string;
  server: ServerDraftStore;
  /** Fails unless the server has the form's answers. */
  save(): Promise<void>;
  /** Gives the number of files that still wait. */
  sendAttachments(): Promise<number>;
}

/** Nothing is submitted while files wait. */
export async function submitInterview(
  { bootstrap: { csrf, links }, draftId, server, save, sendAttachments }: Submission,
  { valid, issues, data }: Pick<ValidationResult, 'valid' | 'issues' | 'data'>,
): Promise<{ waiting: number } | { reply: SubmitDraftReply }> {
  /** Gives what was submitted meanwhile: such a draft takes no save, and the submission's reply says what counts. */
  const saved = (write: Promise<void>) =>
    write.then(
      () => undefined,
      async (error: unknown) => {
        if (!(error instanceof ApiError) || error.status !== 409) throw error;
        const detail = await readDraft(links.intakeDrafts, draftId, csrf).catch(() => undefined);
        if (detail?.draft.status !== 'submitted') throw error;
        return detail.envelope.data ?? {};
      },
    );
  let submitted = await saved(save());
  const waiting = await sendAttachments();
  if (waiting > 0) return { waiting };
  submitted ??= await saved(server.recordTimelineEvent('submit_started'));
  if (submitted && server.isOvertakenBy(submitted)) throw new ApiError(409, ErrorCode.DRAFT_SUBMITTED);
  const reply = await server.submit(data, (updatedAt) =>
    submitDraft(links.intakeDrafts, draftId, { valid, issues, data }, csrf, updatedAt),
  );
  // The submission has replaced whatever the store still held or kept.
  server.keepNewerVersion();
  return { reply };
}

/** The questions whose file the server lacks, for a submission that it refused because of them. */
export async function questionsWithoutFile(
  { csrf, links }: Submission['bootstrap'],
  draftId: string,
  answers: Answers,
): Promise<string[]> {
  const { server_attachments: held } = await readDraft(links.intakeDrafts, draftId, csrf);
  if (!Array.isArray(held)) return [];
  return Object.entries(answers).flatMap(([name, answer]) => {
    const id = attachmentIdOf(answer)?.toLowerCase();
    return id && !held.includes(id) ? name : [];
  });
}

/** What the list of interviews is told about the submission. */
export function submittedParams(reply: SubmitDraftReply): Record<string, string> {
  const { unique_id: uniqueId } = reply.draft as { unique_id?: string | null };
  const submitted = { submitted: '1', ...(uniqueId && { submittedId: uniqueId }) };
  if (reply.superseded) return { ...submitted, superseded: '1' };
  return {
    ...submitted,
    ...(reply.kept === 'server' && { submissionHistory: '1', submissionLocked: reply.locked ? '1' : '0' }),
    ...(reply.can_code_now && {
      canCodeNow: '1',
      ...(uniqueId && { readyUniqueId: uniqueId }),
      readyVaSid: reply.va_sid,
    }),
  };
}
