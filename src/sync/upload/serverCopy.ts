// What the server has of an interview that is about to be sent. An older copy would take the place of what was finished,
// corrected or changed elsewhere since, so that is left to the interviewer.
import { authedRequest } from '../../accounts/authedRequest';
import { isRecord, isText } from '../../lib/guards';
import type { CompletedDraft } from '../../model/draft';
import { ApiError, unlessMissing } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { canStartDeathInterview } from '../../store/cases/deathActions';
import { getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { getDraftRow } from '../../store/drafts/draftLists';
import { isOtherVersion, submittedVersions } from '../drafts/revisions';
import { fetchServerDraft } from '../drafts/serverDrafts';
import { wasSentWith } from './sentCoding';
import type { SentAnswers } from './submission';
import type { UploadRun } from './uploadRun';

/** The phone's own refusal to send an interview. */
export const OVERTAKEN = 'overtaken';

const versionsKnown = (db: StoreHandle, draftId: string) => getMeta<string[]>(db, META.knownVersions + draftId);

export async function noteVersions(db: StoreHandle, draftId: string, hashes: readonly string[]): Promise<void> {
  const known = (await versionsKnown(db, draftId)) ?? [];
  await setMeta(db, META.knownVersions + draftId, [...new Set([...known, ...hashes])]);
}

async function fetchCase(accountId: string, { death_id, project_id }: Pick<CompletedDraft, 'death_id' | 'project_id'>) {
  const path = `${INTAKE_API}/cases/${encodeURIComponent(death_id ?? '')}`;
  const reply = await unlessMissing(authedRequest(accountId, path, { projectId: project_id ?? undefined }));
  const detail = reply?.body?.case;
  if (!isRecord(detail)) throw new ApiError(409, ErrorCode.CASE_CLOSED);
  return detail;
}

/**
 * Asks only where the server may have the interview: after an earlier try, from a backup, or when it had the draft. Fails
 * when it has a finished one that neither came from here nor was told of before.
 */
export async function checkServerCopy(run: UploadRun, { id }: CompletedDraft, answers: SentAnswers): Promise<void> {
  const { accountId, db } = run;
  const row = await getDraftRow(db, id);
  const known = await versionsKnown(db, id);
  if (!row?.death_id || !(known || row.server_draft_id || row.is_case_gone)) return;
  if (await wasSentWith(run, id, answers.answersHash)) return;
  const { state } = await fetchCase(accountId, row);
  if (isText(state) && canStartDeathInterview(state)) return;
  const versions = await submittedVersions(accountId, row);
  if (!isOtherVersion(versions, answers.sentData, [answers.answersHash, ...(known ?? [])])) return;
  const hashes = versions.map(({ sha256 }) => sha256);
  await noteVersions(db, id, hashes);
  throw new ApiError(409, OVERTAKEN);
}

/** The interview was changed elsewhere, but not finished: when it is sent again, this copy goes on from that one. */
export async function goOnFromServerCopy({ accountId, db }: UploadRun, draft: CompletedDraft): Promise<void> {
  const { my_draft_id: heldId } = await fetchCase(accountId, draft);
  if (!isText(heldId)) throw new ApiError(409, ErrorCode.CONFLICT);
  const { draft: held } = await fetchServerDraft(accountId, heldId, draft.project_id ?? '');
  await db.runAsync('UPDATE drafts SET server_draft_id = ?, base_updated_at = ? WHERE id = ?', [
    held.draft_id,
    held.updated_at,
    draft.id,
  ]);
}
