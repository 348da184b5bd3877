// A finished interview as it travels to the server. The hash is always that of the very text that is sent.

import { localDateTimeWithOffset } from '../../lib/deviceTime';
import type { ConsentEnvelope, StandaloneConsentRecord } from '../../model/consent';
import type { Answers, CompletedDraft, DraftCompletion, DraftEnvelope } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256HexSync } from '../../platform/crypto';
import { clockOffsetField } from '../../server/phoneClock';
import { isRefused, refusalAnswers } from '../../store/consent/consentAnswers';
import { consentFor, type FoundConsent, loadConsents } from '../../store/consent/consentStore';
import { completedDraft } from '../../store/drafts/draftLists';
import { isUploadableVerdict } from '../../store/unsentWork';
import type { OfflineCodingBody } from './sentCoding';
import type { StandaloneUpload } from './uploadRun';

export interface SentAnswers {
  applied: FoundConsent | undefined;
  sentData: Answers;
  answersJson: string;
  answersHash: string;
}

/** Of a refused interview only the refusal itself is sent. */
export function sentAnswers(draft: CompletedDraft, consents: ReadonlyMap<string, unknown>): SentAnswers {
  const applied = consentFor(consents, draft);
  const { data } = draft.draft;
  const sentData = isRefused(data, applied?.record.envelope.decision) ? refusalAnswers(data) : data;
  const answersJson = JSON.stringify(sentData);
  return { applied, sentData, answersJson, answersHash: sha256HexSync(answersJson) };
}

/** Null while the interview is not completed. */
export async function draftAnswersSha256(db: StoreHandle, draftId: string): Promise<string | null> {
  const draft = await completedDraft(db, draftId);
  return draft && sentAnswers(draft, await loadConsents(db)).answersHash;
}

export const isUploadable = (answers: Answers, completion: Pick<DraftCompletion, 'valid'> | null): boolean =>
  isUploadableVerdict(completion?.valid === true, answers.interview_outcome);

/** Where the interview goes: its own place, or the project that takes over work done without a server. */
export type SubmissionTarget = Pick<CompletedDraft, 'id' | 'project_id' | 'site_id' | 'org_unit_id' | 'death_id'>;

export function submissionTarget(draft: CompletedDraft, standalone: StandaloneUpload | undefined): SubmissionTarget {
  const { id, death_id } = draft;
  return standalone
    ? { id, death_id, project_id: standalone.projectId, site_id: standalone.siteId, org_unit_id: null }
    : { id, death_id, project_id: draft.project_id, site_id: draft.site_id, org_unit_id: draft.org_unit_id };
}

export interface IntakeSubmission {
  client_draft_id: string;
  project_id: string | null;
  site_id: string;
  org_unit_id?: string;
  death_id?: string;
  draft: Omit<DraftEnvelope, 'reopenedAtV1'> & { deviceClockAt: string; clockOffsetSeconds?: number };
  answers_json: string;
  answers_sha256: string;
  completion: { valid: boolean; issues: DraftCompletion['issues'] };
  base_updated_at?: string;
  resume_refused?: true;
  consent?: ConsentEnvelope;
  offline_coding?: OfflineCodingBody;
  standalone?: {
    client_device_uuid: string;
    profile_snapshot: object;
    org_code: string | null;
    consent: StandaloneConsentRecord | null;
  };
}

export interface SubmissionParts {
  draft: CompletedDraft;
  target: SubmissionTarget;
  answers: SentAnswers;
  resumesRefused: boolean;
  standalone?: IntakeSubmission['standalone'] | undefined;
}

function sentEnvelope(draft: DraftEnvelope, standalone: boolean): Omit<DraftEnvelope, 'reopenedAtV1'> {
  const { reopenedAtV1: _, ...envelope } = draft;
  if (!standalone) return envelope;
  const { definitionSha256: __, definitionExtensions: ___, ...unpinned } = envelope;
  return unpinned;
}

/** Made anew for each attempt: it tells the phone's time. */
export function intakeSubmission(
  { draft, target, answers, resumesRefused, standalone }: SubmissionParts,
  answersHash: string,
  coding: OfflineCodingBody | null,
): IntakeSubmission {
  const consent = !standalone && answers.applied?.own ? answers.applied.record.envelope : undefined;
  return {
    client_draft_id: draft.id,
    project_id: target.project_id,
    site_id: target.site_id,
    ...(target.org_unit_id && { org_unit_id: target.org_unit_id }),
    ...(target.death_id && { death_id: target.death_id }),
    draft: {
      ...sentEnvelope(draft.draft, standalone !== undefined),
      data: answers.sentData,
      deviceClockAt: localDateTimeWithOffset(),
      ...clockOffsetField(),
    },
    answers_json: answers.answersJson,
    answers_sha256: answersHash,
    completion: { valid: draft.completion?.valid === true, issues: draft.completion?.issues ?? [] },
    ...(draft.base_updated_at && { base_updated_at: draft.base_updated_at }),
    ...(resumesRefused && { resume_refused: true }),
    ...(consent && { consent }),
    ...(coding && { offline_coding: coding }),
    ...(standalone && { standalone }),
  };
}
