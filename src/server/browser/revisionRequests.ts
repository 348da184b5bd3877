/** The browser front end's requests for submitted interviews: the list, one of them, and its revision. */
import { type Checked, createChecks } from '../../lib/check';
import { isSha256, type JsonObject } from '../../lib/guards';
import type { DraftEnvelope, InterviewPrefill } from '../../model/draft';
import { type CsrfContext, malformedReply } from '../../model/errors';
import type { RevisionAcknowledgement, RevisionSnapshot } from '../../model/revision';
import { INTAKE_API, requestClientJson } from '../api';
import { acknowledges, REVISION_TIMEOUT_MS, revisionBody, revisionsPath } from '../revisionRequest';

const MAX_SUBMITTED = 200;
/** A list never carries answers. */
const ANSWER_KEYS = ['envelope', 'prefill', 'answers_json', 'data'];
const IDENTITY = ['draft_id', 'project_id', 'site_id', 'va_sid'] as const;

const is = createChecks(malformedReply);
const filled = is.where(is.string, (text) => text.trim() !== '');

const submittedDraft = is.openShape({
  status: is.oneOf('submitted'),
  draft_id: filled,
  project_id: filled,
  site_id: filled,
  va_sid: filled,
  created_at: is.string,
  updated_at: is.string,
});

const submittedList = is.shape({
  drafts: is.where(
    is.listOf(is.where(submittedDraft, (draft) => !ANSWER_KEYS.some((key) => key in draft))),
    (drafts) => drafts.length <= MAX_SUBMITTED,
  ),
});

const detail = is.openShape({
  draft: submittedDraft,
  envelope: is.openShape({
    id: is.string,
    schemaVersion: is.oneOf(1),
    formVersion: is.string,
    instrumentId: is.string,
    instrumentVersion: is.string,
    currentSection: is.string,
    createdAt: is.string,
    updatedAt: is.string,
    locale: is.optional(is.string),
    translation_version: is.optional(is.nonNegativeInteger),
    startedAt: is.optional(is.string),
    completedAt: is.optional(is.string),
    data: is.record,
  }),
  prefill: is.openShape({ lockedQuestionNames: is.optional(is.stringArray) }),
  answers_sha256: is.nullable(is.guard(isSha256)),
});

const acknowledgement = is.openShape({
  changed: is.boolean,
  va_sid: is.string,
  answers_sha256: is.string,
  payload_version_id: filled,
  outcome: is.oneOf('completed', 'partially_completed', 'respondent_unavailable', 'refused'),
  workflow_state: filled,
});

/** The card fields pass unchecked. */
export type SubmittedRevisionSummary = Checked<typeof submittedDraft> & {
  death_id?: string | null;
  deceased_name?: string | null;
  unique_id?: string | null;
  org_unit_id?: string | null;
  org_unit_name?: string | null;
  site_name?: string | null;
  age_years?: number | null;
  deceased_sex?: string | null;
  date_of_death?: string | null;
};

export type RevisionIdentity = Record<(typeof IDENTITY)[number], string>;

export interface RevisionDetail extends JsonObject {
  draft: SubmittedRevisionSummary;
  envelope: DraftEnvelope;
  prefill: InterviewPrefill;
  /** Of the answers as they were last accepted. */
  answers_sha256: string | null;
}

export async function getSubmittedRevisions(
  csrf?: CsrfContext,
  training = csrf?.training === true,
): Promise<SubmittedRevisionSummary[]> {
  const path = `${INTAKE_API}/drafts?status=submitted${training ? '&training=1' : ''}`;
  return submittedList(await requestClientJson(path, { csrf }), 'reply').drafts;
}

/** `expected`: what the link to the revision said of the interview. */
export async function getRevisionDetail(
  draftsEndpoint: string,
  draftId: string,
  csrf?: CsrfContext,
  expected?: RevisionIdentity,
): Promise<RevisionDetail> {
  const path = `${draftsEndpoint.replace(/\/+$/, '')}/${encodeURIComponent(draftId)}`;
  const reply = detail(await requestClientJson(path, { csrf }), 'reply');
  const { draft, envelope } = reply;
  const isExpected = !expected || IDENTITY.every((name) => draft[name] === expected[name]);
  if (draft.draft_id !== draftId || envelope.id !== draftId || !isExpected) is.fail('reply.draft');
  return reply as RevisionDetail;
}

export async function postRevision(
  csrf: CsrfContext | undefined,
  snapshot: RevisionSnapshot,
): Promise<RevisionAcknowledgement> {
  const reply = await requestClientJson(revisionsPath(snapshot.vaSid), {
    method: 'POST',
    json: revisionBody(snapshot),
    timeoutMs: REVISION_TIMEOUT_MS,
    csrf,
  });
  return acknowledges(reply, snapshot) ? acknowledgement(reply, 'reply') : is.fail('reply');
}
