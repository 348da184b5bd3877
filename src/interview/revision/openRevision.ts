// Opens the local revision of a submitted interview, beginning it with the server's copy when the phone has none.
import type { InstrumentDefinition } from '@corvelle/quellform/surface';
import type { IsCurrent } from '../../lib/useLatest';
import { REVISION_OVERTAKEN, type RevisionRow } from '../../model/revision';
import type { StoreHandle } from '../../model/storeHandle';
import { isOffline } from '../../server/network';
import { openInterviewerDb } from '../../store/db/interviewerDb';
import { sendRefusal } from '../../store/sendErrors';
import {
  beginRevision,
  fetchSubmittedRevisions,
  getRevisionRow,
  ownChanges,
  renewRevision,
  reopenRevision,
} from '../../sync/drafts/revisions';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import { resolveRevisionInstrument } from './revisionInstrument';
import {
  configForRevision,
  isPrefill,
  normalizeEnvelope,
  type RevisionConfig,
  type RevisionProject,
} from './revisionRules';

export interface RevisionTarget {
  userId: string;
  draftId: string;
  projectId: string;
  siteId?: string | undefined;
  vaSid?: string | undefined;
}

interface Opened {
  db: StoreHandle;
  row: RevisionRow;
  project: RevisionProject;
  /** Why the server refused it, in its own words. */
  reason?: string | undefined;
}

export interface EditableRevision extends Opened {
  config: RevisionConfig;
  instrument: InstrumentDefinition;
}

/** A refused revision has no instrument: it is not edited before the interviewer has read why. */
export type OpenRevision = EditableRevision | (Opened & { instrument?: undefined });

/** Refusals that another try can mend. */
const REVISABLE_CODES: readonly unknown[] = [
  'invalid_reason',
  'required_finish_partial',
  'answers_hash_invalid',
  'local_hash_mismatch',
  'invalid_revision_snapshot',
  'invalid_revision_ack',
  'invalid_interview',
  'revision_locked',
  'case_closed',
  'revision_rejected',
  REVISION_OVERTAKEN,
];
/** On a slow network the copy on the phone has to do. */
const RENEWAL_MS = 10_000;

export const canReviseAgain = ({ refusal_code }: RevisionRow): boolean => REVISABLE_CODES.includes(refusal_code);

const unavailable = () => new Error('revision_project_unavailable');

async function revisionProject(db: StoreHandle, projectId: string): Promise<RevisionProject> {
  const reference = await getCachedReferenceData(db);
  const entry = reference?.projects.find(({ project }) => project.project_id === projectId);
  if (!entry) throw unavailable();
  return entry.project;
}

/** Nobody waits for a stale load, and it must not write. */
function assertCurrent(isCurrent: IsCurrent): void {
  if (!isCurrent()) throw new Error('revision_access_changed');
}

async function begin(db: StoreHandle, target: RevisionTarget, isCurrent: IsCurrent): Promise<RevisionRow> {
  const { userId, draftId, projectId, siteId, vaSid } = target;
  const submitted = (await fetchSubmittedRevisions(userId)).find(({ draft_id }) => draft_id === draftId);
  const isMeant =
    submitted?.project_id === projectId &&
    (!siteId || submitted.site_id === siteId) &&
    (!vaSid || submitted.va_sid === vaSid);
  if (!isMeant) throw unavailable();
  assertCurrent(isCurrent);
  return beginRevision(userId, db, draftId);
}

/**
 * A queued or refused revision returns to editing only once its questionnaire is at hand: one that can't be opened
 * stays as it was.
 */
export async function makeEditable(userId: string, opened: Opened, isCurrent: IsCurrent): Promise<EditableRevision> {
  const { db, project } = opened;
  const isCorrected = opened.row.refusal_code === REVISION_OVERTAKEN;
  let row = isCorrected ? await renewRevision(userId, db, opened.row.draft_id) : opened.row;
  if (!isPrefill(row.prefill)) throw new Error('revision_prefill_invalid');
  const config = configForRevision(row, project);
  const { instrument } = await resolveRevisionInstrument(userId, db, row, project);
  const envelope = normalizeEnvelope(row.envelope, instrument);
  if (row.state !== 'editing') {
    assertCurrent(isCurrent);
    await reopenRevision(db, row.draft_id);
    const reopened = await getRevisionRow(db, row.draft_id);
    // A sync has sent it meanwhile; the next try begins with the server's copy.
    if (!reopened) throw new Error('revision_not_found');
    row = reopened;
  }
  return { db, project, config, instrument, row: { ...row, envelope } };
}

/** Whether it was only looked at. What the form works out by itself is no change. */
function isUntouched({ row, instrument }: EditableRevision): boolean {
  const changes = ownChanges(row);
  const isGiven = (control: string) => control !== 'calculated' && control !== 'system';
  return !!changes && !instrument.questions.some(({ name, control }) => name in changes && isGiven(control));
}

export async function openRevision(target: RevisionTarget, isCurrent: IsCurrent): Promise<OpenRevision> {
  const { userId, draftId, projectId } = target;
  const db = await openInterviewerDb(userId);
  const project = await revisionProject(db, projectId);
  const kept = await getRevisionRow(db, draftId);
  const row = kept ?? (await begin(db, target, isCurrent));
  if (row.project_id !== projectId) throw new Error('revision_project_mismatch');
  const opened = { db, row, project };
  if (row.state === 'attention') return { ...opened, reason: (await sendRefusal(db, draftId))?.message };
  const editable = await makeEditable(userId, opened, isCurrent);
  if (!kept || isOffline() || !isUntouched(editable)) return editable;
  const renewed = await renewRevision(userId, db, draftId, { timeoutMs: RENEWAL_MS }).catch(() => undefined);
  if (!renewed || JSON.stringify(renewed.original_answers) === JSON.stringify(row.original_answers)) return editable;
  return makeEditable(userId, { ...opened, row: renewed }, isCurrent);
}
