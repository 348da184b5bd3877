// Corrections to interviews that the server has already received: fetched, edited on the phone, and frozen with a reason
// until they are sent.
import { reduceNationalIdData } from '@corvelle/quellform/surface';
import { trainingProjectFor } from '../../accounts/accountAccess';
import { authedRequest } from '../../accounts/authedRequest';
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isCount, isFilledText, isLocale, isRecord, isSha256, isText, type JsonObject } from '../../lib/guards';
import {
  type Answers,
  type DraftCompletion,
  type DraftEnvelope,
  readDefinitionPin,
  withDefinitionPin,
} from '../../model/draft';
import { ApiError, malformedReply } from '../../model/errors';
import type { RevisionConfig, RevisionReason, RevisionRow, SubmittedDraftSummary } from '../../model/revision';
import { changesBetween, isKnownVersion } from '../../model/revisionVersions';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256Hex } from '../../platform/crypto';
import { INTAKE_API } from '../../server/api';
import { getMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { createProjectStoreGuard } from '../../store/db/projectStoreGuard';
import type { DraftStore } from '../../store/drafts/drafts';
import { hashInAnyOrder } from '../../store/drafts/knownVersions';
import { clearSendError } from '../../store/sendErrors';
import {
  hasSoundPin,
  insertRevision,
  isCompletion,
  REVISION_REASON_CODES,
  readRevision,
  replaceRevision,
} from './revisionRows';

export { getRevisionRow, listLocalRevisions } from './revisionRows';

const MAX_SUBMITTED = 200;
/** Looser than elsewhere: browsers have submitted times without seconds or zone. */
const LOOSE_TIMESTAMP = /^\d{4}-\d{2}-\d{2}[T ]\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?$/;
/** Outcomes after which an interview may still be finished. */
const UNFINISHED = [null, 'partially_completed', 'respondent_unavailable'];

const isAbsentOr = (value: unknown, holds: (value: unknown) => boolean) => value === undefined || holds(value);
const isTextOrNull = (value: unknown) => value === null || isText(value);
const isTimestamp = (value: unknown) => isText(value) && LOOSE_TIMESTAMP.test(value);

function wellFormed(holds: boolean): asserts holds {
  if (!holds) throw malformedReply();
}

function submittedSummary(entry: unknown): SubmittedDraftSummary {
  wellFormed(isRecord(entry) && entry.status === 'submitted');
  const { draft_id, project_id, site_id, va_sid, death_id, unique_id, deceased_name, updated_at, current_section } =
    entry;
  wellFormed(isFilledText(draft_id) && isFilledText(project_id) && isFilledText(site_id) && isFilledText(va_sid));
  wellFormed(death_id === null || isFilledText(death_id));
  wellFormed(isAbsentOr(unique_id, isTextOrNull) && isAbsentOr(deceased_name, isTextOrNull));
  wellFormed(isAbsentOr(updated_at, isText) && isAbsentOr(current_section, isTextOrNull));
  const { instrument_code, instrument_version } = entry;
  return {
    draft_id,
    project_id,
    site_id,
    va_sid,
    death_id,
    status: 'submitted',
    ...(isText(unique_id) && { unique_id }),
    ...(isFilledText(deceased_name) && { deceased_name }),
    ...(current_section !== undefined && { current_section: current_section as string | null }),
    ...(isText(updated_at) && { updated_at }),
    ...(isText(instrument_code) && { instrument_code }),
    ...(isText(instrument_version) && { instrument_version }),
  };
}

async function fetchSubmitted(accountId: string, projectId?: string): Promise<SubmittedDraftSummary[]> {
  const { body } = await authedRequest(accountId, `${INTAKE_API}/drafts?status=submitted`, { projectId });
  const drafts = body?.drafts;
  wellFormed(Array.isArray(drafts));
  return drafts.slice(0, MAX_SUBMITTED).map(submittedSummary);
}

/** What the account has submitted and may revise, its training interviews last. */
export async function fetchSubmittedRevisions(accountId: string): Promise<SubmittedDraftSummary[]> {
  const submitted = await fetchSubmitted(accountId);
  const trainingProject = trainingProjectFor(accountId);
  if (!trainingProject) return submitted;
  const training = await fetchSubmitted(accountId, trainingProject).catch((error) => {
    // Training may be over; the real work is listed all the same.
    if (error instanceof ApiError && error.status >= 400 && error.status < 500 && error.status !== 401) return [];
    throw error;
  });
  const known = new Set(submitted.map(({ draft_id }) => draft_id));
  return [...submitted, ...training.filter(({ draft_id }) => !known.has(draft_id))];
}

const isConfigFor = (config: unknown, projectId: string): config is RevisionConfig =>
  isRecord(config) &&
  isAbsentOr(config.projectId, (value) => value === projectId) &&
  isAbsentOr(config.locale, isText) &&
  isAbsentOr(config.instrumentCode, isText) &&
  isAbsentOr(config.translationVersion, isCount) &&
  isAbsentOr(config.enabledExtensions, (value) => Array.isArray(value) && value.every(isText));

function checkedEnvelope(envelope: unknown, draftId: string): DraftEnvelope {
  wellFormed(isRecord(envelope) && envelope.id === draftId && envelope.schemaVersion === 1 && isRecord(envelope.data));
  const { formVersion, instrumentId, instrumentVersion, currentSection, createdAt, updatedAt } = envelope;
  wellFormed(isFilledText(formVersion) && isFilledText(instrumentId));
  wellFormed(isText(instrumentVersion) && isText(currentSection) && isTimestamp(createdAt) && isTimestamp(updatedAt));
  return envelope as unknown as DraftEnvelope;
}

/** An interview on a served definition names it itself; only one on a built-in questionnaire depends on this phone's. */
async function checkInstrument(
  { instrumentId, instrumentVersion, ...envelope }: DraftEnvelope,
  extensions: string[],
): Promise<void> {
  const { id, version } = await builtInQuestionnaire(extensions);
  const isOther = (named: string, own: string) => named !== '' && named !== own;
  const isPinned = envelope.definitionSha256 !== undefined;
  if (!isPinned && (isOther(instrumentId, id) || isOther(instrumentVersion, version))) {
    throw new ApiError(200, 'instrument_incompatible');
  }
}

/** The revision that begins with the server's copy of a submitted interview. */
export async function validateDetail(
  summary: SubmittedDraftSummary,
  detail: unknown,
  config?: RevisionConfig | undefined,
): Promise<RevisionRow> {
  wellFormed(isRecord(detail) && isRecord(detail.draft) && detail.draft.status === 'submitted');
  const { draft, prefill, answers_sha256: hash } = detail;
  const identity = ['draft_id', 'project_id', 'site_id', 'death_id', 'va_sid'] as const;
  wellFormed(identity.every((name) => (draft as Record<string, unknown>)[name] === summary[name]));
  const envelope = checkedEnvelope(detail.envelope, summary.draft_id);
  wellFormed(isRecord(prefill) && (hash === null || isSha256(hash)));
  if (config?.enabledExtensions) await checkInstrument(envelope, config.enabledExtensions);
  wellFormed(isAbsentOr(envelope.startedAt, isTimestamp) && isAbsentOr(envelope.completedAt, isTimestamp));
  wellFormed(isAbsentOr(envelope.locale, isLocale));
  wellFormed(isAbsentOr(envelope.translation_version, isCount));
  const isSound = hasSoundPin(envelope);
  const outcome = envelope.data.interview_outcome;
  const data = reduceNationalIdData(envelope.data);
  return {
    ...summary,
    envelope: { ...envelope, data },
    prefill,
    ...(config && { config }),
    original_answers_sha256: hash,
    original_outcome: isText(outcome) ? outcome : null,
    original_answers: data,
    reason_code: null,
    completion: null,
    frozen_json: null,
    answers_sha256: null,
    state: isSound ? 'editing' : 'attention',
    refusal_code: isSound ? null : 'invalid_definition_pin',
    updated_at: summary.updated_at ?? envelope.updatedAt,
  };
}

/** How the interview was set up, when it was made on this phone: kept under the case's reference since it was sent. */
async function storedConfig(
  db: StoreHandle,
  { draft_id, unique_id = '', project_id }: SubmittedDraftSummary,
): Promise<RevisionConfig | undefined> {
  for (const id of [draft_id, unique_id]) {
    const config = await getMeta(db, META.draftConfig + id).catch(() => undefined);
    if (isConfigFor(config, project_id)) return config;
  }
  return undefined;
}

export async function fetchDetail(
  accountId: string,
  { draft_id, project_id }: Pick<SubmittedDraftSummary, 'draft_id' | 'project_id'>,
  options: { timeoutMs?: number } = {},
): Promise<unknown> {
  const path = `${INTAKE_API}/drafts/${encodeURIComponent(draft_id)}`;
  return (await authedRequest(accountId, path, { projectId: project_id, ...options })).body;
}

export async function beginRevision(accountId: string, db: StoreHandle, draftId: string): Promise<RevisionRow> {
  const begun = await readRevision(db, draftId);
  if (begun) return begun.row;
  const summary = (await fetchSubmittedRevisions(accountId)).find(({ draft_id }) => draft_id === draftId);
  if (!summary) throw new ApiError(404, 'not_found');
  const row = await validateDetail(summary, await fetchDetail(accountId, summary), await storedConfig(db, summary));
  if (!(await insertRevision(db, row))) throw new Error('revision_conflict');
  return (await readRevision(db, draftId))?.row ?? row;
}

function revisedEnvelope(draft: DraftEnvelope, stored: DraftEnvelope): DraftEnvelope {
  const isSame = (['instrumentId', 'instrumentVersion', 'formVersion'] as const).every(
    (name) => draft[name] === stored[name],
  );
  const pin = readDefinitionPin(stored);
  if (!isSame || (pin && pin.instrumentVersion !== draft.instrumentVersion)) throw new Error('instrument_incompatible');
  const { startedAt, completedAt } = stored;
  const locale = isText(draft.locale) ? draft.locale : stored.locale;
  const version =
    typeof draft.translation_version === 'number' ? draft.translation_version : stored.translation_version;
  const envelope: DraftEnvelope = {
    ...draft,
    data: reduceNationalIdData(draft.data),
    ...(startedAt && { startedAt }),
    ...(completedAt && { completedAt }),
    ...(locale !== undefined && { locale }),
    ...(version !== undefined && { translation_version: version }),
  };
  return withDefinitionPin(envelope, pin);
}

const unfrozen = (row: RevisionRow): RevisionRow => ({
  ...row,
  ...(row.answers_sha256 && {
    sent_hashes: [...(row.sent_hashes ?? []), row.answers_sha256, hashInAnyOrder(row.envelope.data)],
  }),
  frozen_json: null,
  answers_sha256: null,
  state: 'editing',
  refusal_code: null,
});

/** What was changed on this phone; nothing is known of that in a row of an earlier version. */
export const ownChanges = ({ original_answers, envelope }: RevisionRow): Answers | undefined =>
  original_answers && changesBetween(original_answers, envelope.data);

/**
 * Whether somebody has corrected the interview since the revision began. A revision carries every answer, so it would
 * undo that.
 */
export function isOvertaken(row: RevisionRow, detail: unknown): boolean {
  const { original_answers: original, original_answers_sha256: begun } = row;
  if (!original || !isRecord(detail)) return false;
  const { sent_hashes: sent = [] } = unfrozen(row);
  const answers = answersIn(detail);
  const inAnyOrder = hashInAnyOrder(answers);
  // What this phone sent may have arrived without a reply, and the server may tell another hash of it. This one leaves out
  // the outcome, which may be all that somebody has corrected.
  if (sent.includes(inAnyOrder) && inAnyOrder !== hashInAnyOrder(original)) return false;
  const sha256 = isSha256(detail.answers_sha256) ? detail.answers_sha256 : inAnyOrder;
  const known = [original, row.envelope.data];
  const hashes = [begun, ...sent, ...known.map(hashInAnyOrder)];
  return !isKnownVersion({ answers, sha256 }, { hashes, answers: known });
}

export function answersIn({ envelope }: JsonObject): Answers {
  return reduceNationalIdData(isRecord(envelope) && isRecord(envelope.data) ? (envelope.data as Answers) : {});
}

/** The interviewer went on revising while this version was sent: it is what the later one differs from. */
export async function noteReceived(db: StoreHandle, sent: RevisionRow, outcome: string): Promise<void> {
  const stored = await readRevision(db, sent.draft_id);
  if (!stored || !sent.frozen_json) return;
  await replaceRevision(db, stored.text, {
    ...stored.row,
    original_answers: JSON.parse(sent.frozen_json),
    original_answers_sha256: sent.answers_sha256,
    original_outcome: outcome,
  });
}

/** Begins the revision again where somebody has corrected the interview: with the server's answers below the own changes. */
export async function renewRevision(
  accountId: string,
  db: StoreHandle,
  draftId: string,
  options?: { timeoutMs: number },
): Promise<RevisionRow> {
  const stored = await readRevision(db, draftId);
  if (!stored) throw new Error('revision_not_found');
  const { text, row } = stored;
  const detail = await fetchDetail(accountId, row, options);
  if (!isOvertaken(row, detail)) return row;
  const fresh = await validateDetail(row, detail, row.config);
  // Fails when it is damaged.
  readDefinitionPin(fresh.envelope);
  const renewed: RevisionRow = {
    ...fresh,
    envelope: { ...fresh.envelope, data: { ...fresh.envelope.data, ...ownChanges(row) } },
    sent_hashes: unfrozen(row).sent_hashes,
    reason_code: row.reason_code,
    updated_at: localDateTimeWithOffset(),
  };
  if (!(await replaceRevision(db, text, renewed))) throw new Error('revision_conflict');
  return (await readRevision(db, draftId))?.row ?? renewed;
}

/** Where the questionnaire form keeps this one revision. */
export function createRevisionDraftStore(db: StoreHandle, draftId: string, projectId: string): DraftStore {
  const guard = createProjectStoreGuard(db, projectId);
  let lastSave: Promise<unknown> = Promise.resolve();

  async function save(draft: DraftEnvelope): Promise<void> {
    if (draft.id !== draftId) throw new Error('revision_id_mismatch');
    const stored = await readRevision(db, draftId);
    if (!stored) throw new Error('revision_not_found');
    const { text, row } = stored;
    if (row.project_id !== projectId) throw new Error('project_mismatch');
    if (row.state === 'attention') throw new Error('revision_attention_required');
    const envelope = revisedEnvelope(draft, row.envelope);
    guard.assertCurrent();
    const changed = { ...unfrozen(row), envelope, completion: null, updated_at: draft.updatedAt };
    if (!(await replaceRevision(db, text, changed))) throw new Error('revision_conflict');
  }

  return {
    save(draft) {
      const saving = lastSave.then(() => guard.runWrite(() => save(draft)));
      lastSave = saving.catch(() => {});
      return saving;
    },
    load: async (id) => (id === draftId ? (await readRevision(db, draftId))?.row.envelope : undefined),
    remove: async (id) => {
      if (id === draftId) await guard.runWrite(() => discardRevision(db, draftId));
    },
  };
}

/** What the revised interview will count as; null while that is open. */
export function effectiveRevisionOutcome(answers: Answers, completion: Pick<DraftCompletion, 'valid'>): string | null {
  const { Id10013, interview_outcome: outcome } = answers;
  const consent = isText(Id10013) ? Id10013.trim().toLowerCase() : '';
  if (consent === 'no') return 'refused';
  if (completion.valid) return consent === '' ? null : 'completed';
  return isText(outcome) ? outcome : null;
}

/** Freezes the answers as they will be sent. A save that comes later opens the revision again. */
export async function queueRevision(
  db: StoreHandle,
  draftId: string,
  reason: RevisionReason,
  completion: DraftCompletion,
): Promise<RevisionRow> {
  if (!REVISION_REASON_CODES.includes(reason) || !isCompletion(completion)) throw new Error('invalid_revision_input');
  const stored = await readRevision(db, draftId);
  if (!stored) throw new Error('revision_not_found');
  const { text, row } = stored;
  if (row.state === 'attention') throw new Error('revision_attention_required');
  const { valid, issues } = completion;
  const outcome = effectiveRevisionOutcome(row.envelope.data, completion);
  if (valid && outcome === null) throw new Error('consent_required');
  if (outcome === 'completed' && UNFINISHED.includes(row.original_outcome) && reason !== 'finish_partial') {
    throw new Error('finish_partial_required');
  }

  const now = localDateTimeWithOffset();
  const data = reduceNationalIdData(row.envelope.data);
  const frozen: RevisionRow = {
    ...unfrozen(row),
    envelope: { ...row.envelope, data, updatedAt: now, completedAt: now },
    reason_code: reason,
    completion: { valid, issues },
    frozen_json: JSON.stringify(data),
    updated_at: now,
  };
  const written = await replaceRevision(db, text, frozen);
  if (!written) throw new Error('revision_conflict');
  const ready: RevisionRow = { ...frozen, answers_sha256: await sha256Hex(frozen.frozen_json ?? ''), state: 'ready' };
  if (!(await replaceRevision(db, written, ready))) throw new Error('revision_conflict');
  await clearSendError(db, draftId); // what the server had against it may be mended now
  return ready;
}

/** Reason and completion stay, to be offered again. */
export async function reopenRevision(db: StoreHandle, draftId: string): Promise<void> {
  const stored = await readRevision(db, draftId);
  if (!stored) return;
  const reopened = { ...unfrozen(stored.row), updated_at: localDateTimeWithOffset() };
  if (!(await replaceRevision(db, stored.text, reopened))) throw new Error('revision_conflict');
}

export async function discardRevision(db: StoreHandle, draftId: string): Promise<void> {
  await db.runAsync('DELETE FROM revision_drafts WHERE draft_id = ?', [draftId]);
  await clearSendError(db, draftId); // or it would be told of the next revision of the interview
}
