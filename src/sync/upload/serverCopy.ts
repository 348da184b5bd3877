// What the server has of an interview that is about to be sent. An older copy would take the place of what was finished,
// corrected or changed elsewhere since, so that is left to the interviewer.
import { authedRequest } from '../../accounts/authedRequest';
import { parseTime } from '../../lib/dates';
import { isOffsetTimestamp, isRecord, isSha256, isText } from '../../lib/guards';
import type { Answers, CompletedDraft, DraftRow } from '../../model/draft';
import { ApiError, unlessMissing } from '../../model/errors';
import { isKnownVersion } from '../../model/revisionVersions';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { canStartDeathInterview } from '../../store/cases/deathActions';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { getDraftRow } from '../../store/drafts/draftLists';
import { hashInAnyOrder, knownVersions, noteVersions } from '../../store/drafts/knownVersions';
import { getOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { sendableAttachments } from '../../store/media/attachmentStore';
import {
  begunAt,
  hasMore,
  hasMoreGiven,
  isAgreedSince,
  isChangedElsewhere,
  isConsentNew,
  isTakenBack,
  mayBeRefusal,
  type OpenCopy,
  withoutOutcome,
} from '../drafts/copyComparison';
import { answersIn, fetchDetail, fetchSubmittedRevisions } from '../drafts/revisions';
import { fetchServerDraft, versionIn } from '../drafts/serverDrafts';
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
      sha256: isSha256(hash) ? hash.toLowerCase() : hashInAnyOrder(answers),
      completedAt: timeOf(isRecord(envelope) && envelope.completedAt),
      changedAt: timeOf(draft.updated_at ?? (isRecord(envelope) && envelope.updatedAt)),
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

/** What the interviewer was told of. Every refusal reads the same, and she may have overruled only an earlier one. */
const toldOf = ({ answers, sha256, changedAt }: FinishedVersion): string =>
  holdsMoreThanRefusal(answers) ? sha256 : `${sha256}@${changedAt}`;

/** The one changed last counts: an earlier refusal or attempt stands beside it, and stays as it was. */
function isOther(versions: readonly FinishedVersion[], answers: Answers, known: readonly string[]): boolean {
  const [last] = [...versions].sort((one, other) => other.changedAt - one.changedAt);
  if (last === undefined || known.includes(toldOf(last))) return false;
  return !isKnownVersion(last, { hashes: known, answers: [withoutOutcome(answers)] });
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

/** Read as it is: a damaged copy must not keep the phone's other interviews from being sent. */
function openCopy(detail: unknown): OpenCopy | undefined {
  if (!isRecord(detail) || !isRecord(detail.draft)) return undefined;
  const { draft, prefill } = detail;
  return {
    draft: { draft_id: String(draft.draft_id), updated_at: String(draft.updated_at) },
    answers: answersIn(detail),
    prefill: isRecord(prefill) ? prefill : {},
    ...versionIn(detail),
  };
}

interface Rivals {
  versions: FinishedVersion[];
  /** The time of the server's open copy, when this one goes on from there. */
  base?: string | undefined;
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
): Promise<Rivals> {
  const { accountId, db } = run;
  const detail = await fetchCase(accountId, row);
  await purgeTerminalAcknowledgement(db, row.project_id, { case: detail });
  const { state, my_draft_id: heldId } = detail;
  const isOpen = isText(state) && canStartDeathInterview(state);
  let base: string | undefined;
  let isBegunThere = false;
  if (isOpen && isText(heldId)) {
    const held = openCopy(
      await unlessMissing(fetchDetail(accountId, { draft_id: heldId, project_id: row.project_id ?? '' })),
    );
    const known = { ...row, base_answers: interview.base_answers };
    if (held && !holdsMoreThanRefusal(sentData)) {
      if (await isAgreedSince(db, known, held)) throw new ApiError(409, ErrorCode.CONFLICT);
    } else if (held) {
      const isChanged = await isChangedElsewhere(db, known, held, sentData);
      if (isChanged ?? (await hasMoreGiven(held.answers, sentData))) throw new ApiError(409, ErrorCode.CONFLICT);
      if (await isTakenBack(db, known, held, interview.draft)) throw new ApiError(409, ErrorCode.CONFLICT);
      const goesOn = isChanged === false && !mayBeRefusal(held);
      if (goesOn && isOffsetTimestamp(held.draft.updated_at)) base = held.draft.updated_at;
      isBegunThere = heldId !== row.server_draft_id;
    }
  }
  // After a refusal somebody may have begun anew.
  if (isOpen && !isBegunThere && !HALF_DONE.includes(state)) return { versions: [], base };
  const versions = await finishedOfCase(accountId, row);
  const begun = begunAt(interview.draft);
  return { versions: isOpen ? versions.filter(({ changedAt }) => !(changedAt < begun)) : versions, base };
}

/** Without a case, only the server's own draft leads from the phone's interview to what became of it. */
async function versionOfInterview({ accountId }: UploadRun, target: SubmissionTarget): Promise<Rivals> {
  const draft_id = await unlessMissing(serverDraftId(accountId, target)).catch((error: unknown) => {
    // It may begin no draft for an interview that it has received: its answer to the interview itself says more.
    if (error instanceof ApiError && error.status === 409) return undefined;
    throw error;
  });
  if (draft_id === undefined) return { versions: [] };
  const detail = await unlessMissing(fetchDetail(accountId, { draft_id, project_id: target.project_id ?? '' }));
  if (detail === undefined) throw new ApiError(409, ErrorCode.CASE_CLOSED);
  return { versions: finishedVersion(detail) };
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
    // When nobody knows what both had, whatever is missing here may have been cleared.
    const begunWith = base_answers === null ? answers : JSON.parse(base_answers);
    if (!finishesIt && !(await hasMore(sentData, answers, begunWith))) return true;
  }
  return false;
}

/**
 * The interview as it is to be sent; undefined when the server has had all of it. Fails when the server has another copy in
 * whose place this one would come, and its interviewer wasn't told of that. Without a case it asks only after an earlier
 * try, and for an interview from a backup.
 */
export async function checkServerCopy(
  run: UploadRun,
  draft: CompletedDraft,
  target: SubmissionTarget,
  answers: SentAnswers,
): Promise<CompletedDraft | undefined> {
  const { db } = run;
  const { id } = draft;
  const row = await getDraftRow(db, id);
  const known = await knownVersions(db, id);
  if (!row || !(row.death_id || known) || (await wasSentWith(run, id, answers.answersHash))) return draft;
  const rivals = row.death_id ? await rivalsOfCase(run, row, draft, answers) : await versionOfInterview(run, target);
  const { versions, base = draft.base_updated_at } = rivals;
  if (!isOther(versions, answers.sentData, [answers.answersHash, ...(known ?? [])])) {
    return { ...draft, base_updated_at: base };
  }
  if (await addsNothing(run, draft, answers, versions)) return undefined;
  await noteVersions(db, id, versions.map(toldOf));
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
