// A supervisor's correction of a submitted interview on the phone: loaded from the server and sent back at once.
import { authedRequest } from '../../accounts/authedRequest';
import { loadFailureMessage } from '../../interview/revision/revisionMessages';
import { t } from '../../language/i18n';
import { isRecord, isText } from '../../lib/guards';
import { ApiError, isSessionEnd, malformedReply } from '../../model/errors';
import type { RevisionRow, RevisionSnapshot, SubmittedDraftSummary } from '../../model/revision';
import { INTAKE_API } from '../../server/api';
import { clockOffsetField } from '../../server/phoneClock';
import { acknowledges, REVISION_TIMEOUT_MS, revisionBody, revisionsPath } from '../../server/revisionRequest';
import { validateDetail } from '../../sync/drafts/revisions';
import { isAccountGate } from '../../sync/upload/uploadErrors';

export async function loadSupervisorDraft(
  userId: string,
  interview: Pick<SubmittedDraftSummary, 'draft_id' | 'va_sid' | 'project_id' | 'site_id'>,
): Promise<RevisionRow> {
  const path = `${INTAKE_API}/drafts/${encodeURIComponent(interview.draft_id)}`;
  const { body } = await authedRequest(userId, path, { projectId: interview.project_id });
  if (!isRecord(body?.draft)) throw malformedReply();
  const { death_id } = body.draft;
  // `validateDetail` compares the ids with those of the reply.
  return validateDetail({ ...interview, death_id: isText(death_id) ? death_id : null, status: 'submitted' }, body);
}

export async function sendSupervisorRevision(
  userId: string,
  projectId: string,
  snapshot: RevisionSnapshot,
): Promise<void> {
  const { body } = await authedRequest(userId, revisionsPath(snapshot.vaSid), {
    method: 'POST',
    projectId,
    timeoutMs: REVISION_TIMEOUT_MS,
    // The retry after a token refresh tells its own time.
    bodyFactory: () => revisionBody(snapshot, clockOffsetField()),
  });
  if (!acknowledges(body, snapshot)) throw malformedReply();
}

/** The account can do nothing until its user has dealt with it on the home screen. */
export const leavesScreen = (error: unknown): boolean => isAccountGate(error) || isSessionEnd(error);

export const sendFailureMessage = (error: unknown): string =>
  error instanceof ApiError && error.status === 422 ? t('serverValidation') : loadFailureMessage(error);
