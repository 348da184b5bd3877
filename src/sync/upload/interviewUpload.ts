// Sends the finished interviews: files first, then the answers with consent and on-phone coding. An interview leaves the
// phone only when the server has acknowledged exactly what is stored here.
import { authedRequest } from '../../accounts/authedRequest';
import { type CompletedDraft, PinnedDefinitionError, readDefinitionPin } from '../../model/draft';
import { ApiError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256Hex } from '../../platform/crypto';
import { INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { setCachedCaseState } from '../../store/cases/cases';
import { isActiveCaseState } from '../../store/cases/deathActions';
import { isRefused } from '../../store/consent/consentAnswers';
import {
  consentFor,
  deleteDraftConsent,
  holdServerRefusal,
  loadConsents,
  markInheritedConsentRefused,
} from '../../store/consent/consentStore';
import { getStandaloneConsent } from '../../store/consent/standaloneConsent';
import { copyMeta, getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import {
  clearRefusedDraft,
  deleteDraftSnapshot,
  invalidateCodingHistory,
  keepUniqueId,
  pruneDraftAttachments,
  reopenDraft,
  setDraftUploadIssue,
} from '../../store/drafts/draftLifecycle';
import { completedDraft, completedDrafts, getDraftRow } from '../../store/drafts/draftLists';
import { hashInAnyOrder, noteVersions } from '../../store/drafts/knownVersions';
import { acquireDraftUpload } from '../../store/drafts/localCodingLeases';
import {
  deleteCoveredAttachments,
  getServerAttachments,
  markDraftUnconfirmed,
  sendableAttachments,
  setServerAttachments,
} from '../../store/media/attachmentStore';
import { clearSendError, noteSendError, type SendErrorNote, sendRefusals } from '../../store/sendErrors';
import { keepServerDraftId } from '../drafts/serverDrafts';
import { uploadDraftAttachments } from './attachmentUpload';
import { codingReceiptSha256, recordCodingOutcome } from './codingReceipt';
import { recordHistoryNotice, tellOfReplaced } from './historyNotices';
import {
  type ChosenCoding,
  chooseCoding,
  codingLeftKey,
  codingRefusedKey,
  hasBegunCoding,
  noteCodingNotSent,
  type OfflineCodingBody,
  staysForCoding,
  wasSentWith,
} from './sentCoding';
import { checkServerCopy, goOnFromServerCopy, isCorrectedSince, OVERTAKEN } from './serverCopy';
import { intakeSubmission, isUploadable, type SubmissionParts, sentAnswers, submissionTarget } from './submission';
import { checkSubmissionAck, type SubmissionAck } from './submissionAck';
import { isDemoLimit, isFatalUploadError, isRefusal, warnRefused } from './uploadErrors';
import { noteProjectRefusal, purgeTerminalAcknowledgement, recordRefusal, startRun, type UploadRun } from './uploadRun';

const SUBMISSION_TIMEOUT_MS = 120_000;

/** The server takes the interview, but not with this coding. */
const CODING_REFUSALS: [status: number, code: string][] = [
  [422, 'offline_coding_invalid'],
  [409, 'coding_conflict'],
  [403, 'device_mismatch'],
  [422, 'narrative_qa_required'],
  [422, 'social_autopsy_required'],
];

const STANDALONE_REFUSALS: [status: number, code: string][] = [
  [403, 'device_mismatch'],
  [422, 'consent_invalid'],
  [422, 'consent_required'],
  [422, 'consent_conflict'],
  [422, 'standalone_invalid'],
  [422, 'offline_coding_invalid'],
];

const isOneOf = (refusals: readonly [number, string][], error: unknown): error is ApiError =>
  refusals.some(([status, code]) => isRefusal(error, status, code));

/** Oldest first, after them those at which a run broke off: a file too long for the network would hold up all others. */
async function queuedInterviews(db: StoreHandle): Promise<CompletedDraft[]> {
  const notes = await sendRefusals(db);
  const brokenOffAt = ({ id }: CompletedDraft) => {
    const note = notes.get(id);
    return note?.status === undefined ? (note?.at ?? '') : '';
  };
  return (await completedDrafts(db)).sort((a, b) => brokenOffAt(a).localeCompare(brokenOffAt(b)));
}

/** `waitingCases`: those whose interviews stay until the next run. */
export async function sendInterviews(run: UploadRun, waitingCases: ReadonlySet<string>): Promise<void> {
  for (const { id, project_id, death_id } of await queuedInterviews(run.db)) {
    if (death_id && waitingCases.has(death_id)) continue;
    const release = project_id ? acquireDraftUpload(run.accountId, id) : null;
    if (!release) continue;
    try {
      await sendInterview(run, id);
    } finally {
      release();
    }
  }
}

/** Gives up an interview that stayed only for its coding. One that is in use, or has anything new to send, stays. */
export async function deleteKeptInterview(accountId: string, db: StoreHandle, id: string): Promise<void> {
  const release = acquireDraftUpload(accountId, id);
  if (!release) return;
  try {
    const draft = await completedDraft(db, id);
    if (!draft?.project_id) return;
    const { answersHash } = sentAnswers(draft, await loadConsents(db));
    const { leftBehind, stamp } = await chooseCoding(startRun(accountId, db, {}), id, draft.project_id, answersHash);
    if (leftBehind && (await deleteDraftSnapshot(db, id, draft.envelope, stamp))) await clearSendError(db, id);
  } finally {
    release();
  }
}

/** The interview as it is now; a refusal has first taken out everything else. */
async function readInterview({ db }: UploadRun, id: string) {
  const draft = await completedDraft(db, id);
  // Another run may have held it back since the list was read.
  if (!draft || (await getDraftRow(db, id))?.upload_issue) return undefined;
  const consents = await loadConsents(db);
  if (!isRefused(draft.draft.data, consentFor(consents, draft)?.record.envelope.decision)) return { draft, consents };
  await clearRefusedDraft(db, id);
  const cleared = await completedDraft(db, id);
  return cleared ? { draft: cleared, consents } : undefined;
}

function hasSoundPin(draft: CompletedDraft): boolean {
  try {
    readDefinitionPin(draft.draft);
    return true;
  } catch (error) {
    if (error instanceof PinnedDefinitionError) return false;
    throw error;
  }
}

async function sendInterview(run: UploadRun, id: string): Promise<void> {
  const { db, options, result } = run;
  const read = await readInterview(run, id);
  const projectId = read?.draft.project_id;
  if (!read || !projectId) return;
  const { draft, consents } = read;
  if (!hasSoundPin(draft)) {
    await setDraftUploadIssue(db, id, 'invalid_definition_pin');
    await noteSendError(db, id, 'invalid_definition_pin');
    result.failed += 1;
    return;
  }
  if (!isUploadable(draft.draft.data, draft.completion)) return noteSendError(db, id, 'not_ready');
  if (draft.client_death_id && !draft.death_id) return; // its registration comes first

  const answers = sentAnswers(draft, consents);
  const consent = answers.applied?.record;
  const refused = isRefused(draft.draft.data, consent?.envelope.decision);
  const resumes =
    !refused && draft.base_updated_at !== null && (await getMeta(db, META.resumeAfterConsent + id)) === true;
  if (consent?.envelope.decision === 'refused') await deleteCoveredAttachments(db, id, consent.covered_fields);

  const { standalone } = options;
  const coding: ChosenCoding = refused
    ? { stamp: null, body: null, stale: false, leftBehind: false }
    : await chooseCoding(run, id, projectId, answers.answersHash);
  if (coding.leftBehind) {
    await noteCodingNotSent(run, id); // its notice is the way to be rid of it
    return clearSendError(db, id);
  }

  const target = submissionTarget(draft, standalone);
  const parts: SubmissionParts = {
    draft,
    target,
    answers,
    resumesRefused: resumes,
    standalone: standalone && {
      client_device_uuid: standalone.clientDeviceUuid,
      profile_snapshot: standalone.profileSnapshot,
      org_code: standalone.orgCode,
      consent: (await getStandaloneConsent(db, id)) ?? null,
    },
  };
  if (!standalone) {
    try {
      const checked = await checkServerCopy(run, draft, target, answers);
      if (!checked) return await letGo(run, draft);
      parts.draft = checked;
    } catch (error) {
      return holdBack(run, parts, coding, error);
    }
  }
  if (!refused && !(await sendFiles(run, target, answers.sentData))) return;
  try {
    if (coding.body && !standalone) await checkStillAsSent(run, parts);
    const sent = await submit(run, parts, coding);
    await acknowledge(run, parts, coding, sent);
    await finish(run, parts, coding, sent);
  } catch (error) {
    await holdBack(run, parts, coding, error);
  }
}

/** A coding that comes later takes its interview along once more, which would undo what was corrected in between. */
async function checkStillAsSent(run: UploadRun, { draft: { id }, answers }: SubmissionParts): Promise<void> {
  if (!(await wasSentWith(run, id, answers.answersHash))) return;
  if (await isCorrectedSince(run, id, answers)) throw new ApiError(409, 'coded_version_superseded');
}

/** The server has had all of the interview, and something newer since. */
async function letGo({ db, result }: UploadRun, { id, envelope }: CompletedDraft): Promise<void> {
  await tellOfReplaced(db, id);
  if (!(await deleteDraftSnapshot(db, id, envelope, null))) return;
  await clearSendError(db, id);
  result.sent += 1;
}

/** False when the interview cannot follow now; the notes are written then. */
async function sendFiles(
  { accountId, db, result }: UploadRun,
  target: SubmissionParts['target'],
  answers: SubmissionParts['answers']['sentData'],
): Promise<boolean> {
  const upload = await uploadDraftAttachments(accountId, db, target, answers);
  if (upload.state === 'done') return true;
  const { state, error } = upload;
  if (error instanceof Error) {
    if (isFatalUploadError(error)) throw error;
    if (error instanceof ApiError) await noteProjectRefusal(db, target.project_id, error);
    if (isRefusal(error, 422, ErrorCode.CONSENT_REFUSED)) await holdServerRefusal(db, target.id);
  }
  warnRefused(`attachment upload ${state}`, `draft=${target.id}`, error as ApiError | SendErrorNote);
  result.failed += 1;
  return false;
}

/** What was sent in the attempt that succeeded, and the reply. */
interface Sent {
  reply: unknown;
  answersHash: string;
  coding: OfflineCodingBody | null;
  codingHash: string | null;
  stale: boolean;
  /** The case's reference, from the reply. */
  uniqueId?: string | undefined;
}

/**
 * Tries again without a coding that the server refuses, and once with a new hash in case the first was computed wrongly.
 */
async function submit(run: UploadRun, parts: SubmissionParts, { stamp, body, stale }: ChosenCoding): Promise<Sent> {
  const { accountId, db, options } = run;
  const { draft, target, answers } = parts;
  const sent: Sent = {
    reply: undefined,
    answersHash: answers.answersHash,
    coding: body,
    codingHash: body && codingReceiptSha256(body),
    stale,
  };
  let rehashed = false;
  for (;;) {
    try {
      const { answersHash, coding } = sent;
      // It may arrive although no reply comes back.
      await noteVersions(db, draft.id, [hashInAnyOrder(answers.sentData), answersHash]);
      const { body: reply } = await authedRequest(accountId, `${INTAKE_API}/submissions`, {
        method: 'POST',
        projectId: target.project_id ?? undefined,
        bodyFactory: () => intakeSubmission(parts, answersHash, coding),
        timeoutMs: SUBMISSION_TIMEOUT_MS,
      });
      return { ...sent, reply };
    } catch (error) {
      if (!options.standalone && sent.codingHash && isOneOf(CODING_REFUSALS, error)) {
        const { codingHash: codingSha256 } = sent;
        warnRefused('offline coding refused', `draft=${draft.id}`, error, '; interview sent without it');
        const code = error.code ?? 'offline_coding_invalid';
        await recordCodingOutcome(db, { draftId: draft.id, status: 'refused', code, codingSha256 });
        await leaveCoding(run, draft.id, stamp, sent);
      } else if (!rehashed && isRefusal(error, 422, ErrorCode.ANSWERS_HASH_INVALID)) {
        rehashed = true;
        sent.answersHash = await sha256Hex(answers.answersJson);
      } else {
        throw error;
      }
    }
  }
}

/** The interview goes on as if it had no such coding, which stays here and isn't sent again. */
async function leaveCoding({ db }: UploadRun, draftId: string, stamp: ChosenCoding['stamp'], sent: Sent) {
  await setMeta(db, codingRefusedKey(draftId), stamp?.updated_at);
  Object.assign(sent, { coding: null, codingHash: null, stale: false });
}

async function acknowledge(
  run: UploadRun,
  { draft }: SubmissionParts,
  { stamp }: ChosenCoding,
  sent: Sent,
): Promise<void> {
  const { db, options, result } = run;
  const ack: SubmissionAck = checkSubmissionAck(sent.reply, { ...sent, deathId: draft.death_id });
  const { uniqueId, kept, locked, superseded } = ack;
  sent.uniqueId = uniqueId;
  if (draft.death_id && ack.state && isActiveCaseState(ack.state)) {
    await setCachedCaseState(db, draft.death_id, ack.state);
  }
  if (ack.coding) {
    const outcome = { draftId: draft.id, ...ack.coding };
    await recordCodingOutcome(db, outcome);
    await invalidateCodingHistory(db).catch(() => {}); // only a cache
    result.codingOutcomes.push(outcome);
    // One of older answers would be right again if those came back.
    if (outcome.status === 'refused' && !sent.stale && !options.standalone) {
      await leaveCoding(run, draft.id, stamp, sent);
    }
  }
  if (!uniqueId) return;
  // A revision begins with the server's copy, which knows the case's reference but not the phone's id of the interview.
  await copyMeta(db, META.draftConfig + draft.id, META.draftConfig + uniqueId);
  if (ack.canCodeNow && !superseded) {
    result.canCodeNowUniqueIds.push(uniqueId);
    options.onCanCodeNow?.(uniqueId);
  }
  if (kept === 'server' && !options.standalone) await recordHistoryNotice(db, { uniqueId, locked, superseded });
  if (superseded) {
    result.supersededUniqueIds.push(uniqueId);
    options.onSuperseded?.(uniqueId);
  } else if (kept === 'server') {
    result.serverKeptUploads.push({ uniqueId, locked });
    options.onServerKept?.({ uniqueId, locked });
  }
}

async function finish(run: UploadRun, { draft }: SubmissionParts, { stamp }: ChosenCoding, sent: Sent) {
  const { db, result } = run;
  await purgeTerminalAcknowledgement(db, draft.project_id, sent.reply);
  await tellOfReplaced(db, draft.id);
  // A saved coding may go while its certificate is being changed: what went is settled, the changes stay.
  const isRevised = Boolean(sent.coding && !run.options.standalone && (await getMeta(db, META.codingDraft + draft.id)));
  if (isRevised) await setMeta(db, codingRefusedKey(draft.id), stamp?.updated_at);
  const lacksCoding = staysForCoding(run, sent.coding, sent.stale);
  if (isRevised || (lacksCoding && (stamp || (await hasBegunCoding(db, draft.id))))) {
    await noteCodingNotSent(run, draft.id);
    await setMeta(db, codingLeftKey(draft.id), sent.answersHash);
    await keepUniqueId(db, draft.id, sent.uniqueId);
  } else if (!(await deleteDraftSnapshot(db, draft.id, draft.envelope, stamp))) {
    await pruneDraftAttachments(db, draft.id); // changed while it was being sent: the next run sends it again
  }
  await clearSendError(db, draft.id);
  result.sent += 1;
}

async function holdBack(run: UploadRun, parts: SubmissionParts, coding: ChosenCoding, error: unknown): Promise<void> {
  const { db, options } = run;
  const { draft, answers, target } = parts;
  const { id } = draft;
  const item = { id, projectId: target.project_id, label: 'draft' } as const;
  const refusal = await recordRefusal(run, item, 'submission refused', error);
  const { status, code = '' } = refusal;
  const isFinal = status === 409 || status === 422 || isDemoLimit(refusal);
  const wasSent = await wasSentWith(run, id, answers.answersHash);

  if (status === 409 && code === ErrorCode.REFUSAL_STALE) {
    await keepServerDraftId(db, id, refusal.payload?.draft_id);
    await setDraftUploadIssue(db, id, 'refusal_stale');
  } else if (status === 422 && code === ErrorCode.CONSENT_REFUSED) {
    await holdServerRefusal(db, id);
  } else if (options.standalone && isOneOf(STANDALONE_REFUSALS, refusal)) {
    await setDraftUploadIssue(db, id, 'standalone_refused');
  } else if (isFinal && code !== ErrorCode.ATTACHMENTS_PENDING && !options.standalone && coding.body && wasSent) {
    // The server has the interview: only its new coding is refused.
    await setMeta(db, codingRefusedKey(id), coding.stamp?.updated_at);
    const codingSha256 = codingReceiptSha256(coding.body);
    await recordCodingOutcome(db, { draftId: id, status: 'refused', code: code || null, codingSha256 });
  } else if (status === 422 && code === ErrorCode.ANSWERS_HASH_INVALID) {
    await setDraftUploadIssue(db, id, 'answers_hash_invalid');
  } else if (status === 422) {
    // Reopened first of all: without its consent it would otherwise be sent just so.
    await reopenDraft(db, id);
    if (code.startsWith('consent_')) {
      await (answers.applied?.own ? deleteDraftConsent(db, id) : markInheritedConsentRefused(db, id));
    }
  } else if (status === 409 && code === ErrorCode.ATTACHMENTS_PENDING) {
    await findMissingFiles(db, id, answers.sentData);
  } else if (status === 409 && code === ErrorCode.CONFLICT) {
    const isOpenElsewhere = await goOnFromServerCopy(run, draft).then(
      () => true,
      () => false,
    );
    await setDraftUploadIssue(db, id, isOpenElsewhere ? 'overtaken' : 'case_conflict');
  } else if (status === 409) {
    await setDraftUploadIssue(db, id, code === OVERTAKEN ? 'overtaken' : 'case_conflict');
  } else if (isDemoLimit(refusal)) {
    await setDraftUploadIssue(db, id, 'demo_limit');
  }
}

/** The server lacks files that the answers name: the phone sends them all again, or the interviewer replaces them. */
async function findMissingFiles(
  db: StoreHandle,
  draftId: string,
  answers: SubmissionParts['answers']['sentData'],
): Promise<void> {
  const { missing } = await sendableAttachments(db, draftId, answers);
  if (missing.length === 0) return markDraftUnconfirmed(db, draftId);
  const held = await getServerAttachments(db, draftId);
  await setServerAttachments(
    db,
    draftId,
    held.filter((id) => !missing.includes(id)),
  );
  await setDraftUploadIssue(db, draftId, 'attachment_missing');
}
