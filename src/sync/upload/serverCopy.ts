// What the server has of an interview that is about to be sent. An older copy would take the place of what was finished,
// corrected or changed elsewhere since, so that is left to the interviewer.
import { authedRequest } from '../../accounts/authedRequest';
import { parseTime } from '../../lib/dates';
import { isRecord, isSha256, isText } from '../../lib/guards';
import type { Answers, CompletedDraft, DraftRow } from '../../model/draft';
import { ApiError, unlessMissing } from '../../model/errors';
import { isKnownVersion } from '../../model/revisionVersions';
import { sha256HexSync } from '../../platform/crypto';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { canStartDeathInterview } from '../../store/cases/deathActions';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { getDraftRow } from '../../store/drafts/draftLists';
import { knownVersions, noteVersions } from '../../store/drafts/knownVersions';
import { getOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { sendableAttachments } from '../../store/media/attachmentStore';
import { hasMore, isChangedElsewhere, isConsentNew, withoutOutcome } from '../drafts/ownAnswers';
import { answersIn, fetchDetail, fetchSubmittedRevisions } from '../drafts/revisions';
import { fetchServerDraft } from '../drafts/serverDrafts';
import { serverDraftId } from './attachmentUpload';
import { hasBegunCoding, wasSentWith } from './sentCoding';
import type { SentAnswers, SubmissionTarget } from './submission';
import { purgeTerminalAcknowledgement, type UploadRun } from './uploadRun';

/** The phone's own refusal to send an interview. */
export const OVERTAKEN = 'overtaken';

/** Cases of which something was sent already, while an interview may still be held. */
const HALF_DONE: readonly unknown[] = ['paused', 'refused'];

/** A finished interview as the server has it, without the outcome that it adds to the answers. */
interface FinishedVersion {
  answers: Answers;
  isPartial: boolean;
  sha256: string;
  completedAt: number;
  changedAt: number;
}

const timeOf = (value: unknown) => (isText(value) ? parseTime(value) : Number.NaN);

function finishedVersion(detail: unknown): FinishedVersion[] {
  if (!isRecord(detail) || !isRecord(detail.draft) || detail.draft.status !== 'submitted') return [];
  const { interview_outcome: outcome, ...answers } = answersIn(detail);
  const { answers_sha256: hash, envelope, draft } = detail;
  return [
    {
      answers,
      isPartial: outcome !== 'completed',
      sha256: isSha256(hash) ? hash.toLowerCase() : sha256HexSync(JSON.stringify(answers)),
      completedAt: timeOf(isRecord(envelope) && envelope.completedAt),
      changedAt: timeOf(draft.updated_at),
    },
  ];
}

/** The interviews that this account has finished of a case. */
export async function finishedOfCase(
  accountId: string,
  { death_id, unique_id }: Pick<DraftRow, 'death_id' | 'unique_id'>,
): Promise<FinishedVersion[]> {
  const submitted = (await fetchSubmittedRevisions(accountId)).filter(
    (held) => (death_id && held.death_id === death_id) || (unique_id && held.unique_id === unique_id),
  );
  const details = await Promise.all(submitted.map((summary) => fetchDetail(accountId, summary)));
  return details.flatMap(finishedVersion);
}

/** The one changed last counts: an earlier refusal or attempt stands beside it, and stays as it was. */
function isOther(versions: readonly FinishedVersion[], answers: Answers, hashes: readonly string[]): boolean {
  const [last] = [...versions].sort((one, other) => other.changedAt - one.changedAt);
  return last !== undefined && !isKnownVersion(last, { hashes, answers: [withoutOutcome(answers)] });
}

/** Whether an interview that stayed for its coding was corrected since it was sent: sending it again would undo that. */
export async function isCorrectedSince({ accountId, db }: UploadRun, draftId: string, answers: SentAnswers) {
  const row = await getDraftRow(db, draftId);
  return isOther(row ? await finishedOfCase(accountId, row) : [], answers.sentData, [answers.answersHash]);
}

/** As the server has it now; fails when it has none. */
export async function fetchCase(
  accountId: string,
  { death_id, project_id }: Pick<CompletedDraft, 'death_id' | 'project_id'>,
) {
  const path = `${INTAKE_API}/cases/${encodeURIComponent(death_id ?? '')}`;
  const reply = await unlessMissing(authedRequest(accountId, path, { projectId: project_id ?? undefined }));
  const detail = reply?.body?.case;
  if (!isRecord(detail)) throw new ApiError(409, ErrorCode.CASE_CLOSED);
  return detail;
}

/**
 * The finished interviews of a case in whose place this one would come. One of a case that is still open stands beside what
 * was sent before it began. Fails when the server has it open with answers that it lacks.
 */
async function rivalsOfCase(
  run: UploadRun,
  row: DraftRow,
  interview: CompletedDraft,
  { sentData }: SentAnswers,
): Promise<FinishedVersion[]> {
  const { accountId, db } = run;
  const detail = await fetchCase(accountId, row);
  await purgeTerminalAcknowledgement(db, row.project_id, { case: detail });
  const { state, my_draft_id: heldId } = detail;
  const isOpen = isText(state) && canStartDeathInterview(state);
  if (isOpen && isText(heldId) && holdsMoreThanRefusal(sentData)) {
    const held = await unlessMissing(fetchDetail(accountId, { draft_id: heldId, project_id: row.project_id ?? '' }));
    // After a refusal it may be another one than the phone knows.
    const base_answers = heldId === row.server_draft_id ? interview.base_answers : null;
    if (await wentOnElsewhere(run, { ...interview, base_answers }, held, sentData))
      throw new ApiError(409, ErrorCode.CONFLICT);
  }
  if (isOpen && !HALF_DONE.includes(state)) return [];
  const versions = await finishedOfCase(accountId, row);
  const begun = timeOf(interview.draft.startedAt ?? interview.draft.createdAt);
  return isOpen ? versions.filter(({ changedAt }) => !(changedAt < begun)) : versions;
}

/** Whether answers of the server's copy have changed since the phone last agreed with it, otherwise than here. */
async function wentOnElsewhere(
  { db }: UploadRun,
  { id, base_updated_at, base_answers }: CompletedDraft,
  held: unknown,
  answers: Answers,
): Promise<boolean> {
  if (!isRecord(held) || !isRecord(held.draft) || held.draft.updated_at === base_updated_at) return false;
  const now = answersIn(held);
  if (base_answers === null) {
    // It may be what the phone sent when it got no reply.
    const known = await knownVersions(db, id);
    if (isText(held.answers_sha256) && known?.includes(held.answers_sha256.toLowerCase())) return false;
    return hasMore(now, answers);
  }
  return isChangedElsewhere(JSON.parse(base_answers), now, answers);
}

/** Without a case, only the server's own draft leads from the phone's interview to what became of it. */
async function versionOfInterview({ accountId }: UploadRun, target: SubmissionTarget): Promise<FinishedVersion[]> {
  const draft_id = await serverDraftId(accountId, target);
  const detail = await unlessMissing(fetchDetail(accountId, { draft_id, project_id: target.project_id ?? '' }));
  if (detail === undefined) throw new ApiError(409, ErrorCode.CASE_CLOSED);
  return finishedVersion(detail);
}

/** Whether the server has had all of the interview: it arrived before it was corrected, or its answers are all in there. */
async function addsNothing(
  run: UploadRun,
  { id, draft, completion, base_answers }: CompletedDraft,
  { sentData }: SentAnswers,
  versions: readonly FinishedVersion[],
): Promise<boolean> {
  const { db } = run;
  const isCoded = (await getOfflineCoding(db, id)) || (await hasBegunCoding(db, id));
  if (isCoded || !holdsMoreThanRefusal(sentData) || (await isConsentNew(db, id))) return false;
  const { files } = await sendableAttachments(db, id, sentData);
  if (files.some(({ uploaded_at }) => uploaded_at === null)) return false;
  for (const { answers, isPartial, completedAt } of versions) {
    if (completedAt === timeOf(draft.completedAt)) return true;
    const finishesIt = isPartial && completion?.valid === true;
    if (!finishesIt && !(await hasMore(sentData, answers, JSON.parse(base_answers ?? '{}')))) return true;
  }
  return false;
}

/**
 * Fails when the server has another copy in whose place this one would come, and its interviewer wasn't told of that. False
 * when there is nothing to send, because the server has had all of it. Without a case it asks only after an earlier try,
 * and for an interview from a backup.
 */
export async function checkServerCopy(
  run: UploadRun,
  draft: CompletedDraft,
  target: SubmissionTarget,
  answers: SentAnswers,
): Promise<boolean> {
  const { db } = run;
  const { id } = draft;
  const row = await getDraftRow(db, id);
  const known = await knownVersions(db, id);
  if (!row || !(row.death_id || known) || (await wasSentWith(run, id, answers.answersHash))) return true;
  const versions = row.death_id ? await rivalsOfCase(run, row, draft, answers) : await versionOfInterview(run, target);
  if (!isOther(versions, answers.sentData, [answers.answersHash, ...(known ?? [])])) return true;
  if (await addsNothing(run, draft, answers, versions)) return false;
  await noteVersions(
    db,
    id,
    versions.map(({ sha256 }) => sha256),
  );
  throw new ApiError(409, OVERTAKEN);
}

/** The interview was changed elsewhere, but not finished: when it is sent again, this copy goes on from that one. */
export async function goOnFromServerCopy({ accountId, db }: UploadRun, draft: CompletedDraft): Promise<void> {
  const { my_draft_id: heldId } = await fetchCase(accountId, draft);
  if (!isText(heldId)) throw new ApiError(409, ErrorCode.CONFLICT);
  const { draft: held } = await fetchServerDraft(accountId, heldId, draft.project_id ?? '');
  await db.runAsync('UPDATE drafts SET server_draft_id = ?, base_updated_at = ?, base_answers = NULL WHERE id = ?', [
    held.draft_id,
    held.updated_at,
    draft.id,
  ]);
}
