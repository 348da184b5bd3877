// What the interview page says about failures, saves, and changes made elsewhere.
import type { InstrumentDefinition, ServerProblem } from '@corvelle/quellform/browser';
import { FormDefinitionError } from '../../definitions/definitionIdentity';
import { FormDefinitionHistoryError } from '../../definitions/formDefinitionHistory';
import { refusalFieldsText, refusalProblems } from '../../interview/saving/refusalTexts';
import { browserErrorText } from '../../kit/browserErrorText';
import { errorReference } from '../../kit/errorText';
import { formatDisplayTimestamp } from '../../language/dateText';
import { t } from '../../language/i18n';
import { parseTime } from '../../lib/dates';
import { isText } from '../../lib/guards';
import { joined } from '../../lib/joined';
import type { AccessSummary, IntakeContext, LastChange } from '../../model/access';
import { PinnedDefinitionError } from '../../model/draft';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import type { DraftDetail } from './draftOpening';
import type { SavedStatus } from './serverDraftStore';

const MAX_SERVER_TEXT = 500;

const REVISION_ERRORS = new Map([
  ['not_found', 'revisionUnavailable'],
  ['revision_locked', 'revisionLocked'],
  ['case_state_conflict', 'revisionCaseConflict'],
  ['case_closed', 'revisionCaseClosed'],
  ['case_already_submitted', 'revisionAlreadySubmitted'],
  ['invalid_reason', 'revisionInvalidReason'],
  ['answers_hash_required', 'serverValidation'],
  ['answers_hash_invalid', 'serverValidation'],
  ['invalid_interview', 'serverValidation'],
]);

const serverText = ({ payload }: ApiError) =>
  isText(payload?.error) ? payload.error.trim().slice(0, MAX_SERVER_TEXT) : '';

export function definitionErrorText(error: unknown): string | undefined {
  if (error instanceof FormDefinitionError) {
    return t(error.code === 'incompatible_engine' ? 'formDefinitionUpdateApp' : 'formDefinitionUnverified');
  }
  if (error instanceof PinnedDefinitionError && error.code === 'current_definition_unavailable') {
    return t('formDefinitionCurrentUnavailable');
  }
  const isOfSavedForm = error instanceof PinnedDefinitionError || error instanceof FormDefinitionHistoryError;
  return isOfSavedForm ? t('formDefinitionSavedUnavailable') : undefined;
}

export function interviewErrorText(error: unknown, instrument?: InstrumentDefinition, locale = 'en'): string {
  if (!(error instanceof ApiError)) return definitionErrorText(error) ?? browserErrorText(error);
  if (error.code === ErrorCode.ATTACHMENTS_PENDING) return t('webAttachmentsPendingServer');
  if (error.code === ErrorCode.CONSENT_NOTICE_UNAVAILABLE) return t('consentNoticeChanged');
  if (error.code === ErrorCode.DRAFT_SUBMITTED) return t('interviewAlreadySubmitted');
  if (error.code === ErrorCode.CASE_CLOSED) return t('interviewCaseClosed');
  if (error.code === 'other_draft_active') return t('otherDraftLive');
  const text = serverText(error);
  if (text && error.code === ErrorCode.DRAFT_STALE) return text;
  if (!text || error.status !== 422) return browserErrorText(error);
  const fields = refusalFieldsText(error.payload?.fields, instrument, locale);
  return joined([text, fields && `${t('fixFields')} ${fields}`, errorReference(error)], '\n');
}

export function revisionErrorText(error: unknown): string {
  const key = error instanceof ApiError && REVISION_ERRORS.get(error.code ?? '');
  return definitionErrorText(error) ?? (key ? t(key) : browserErrorText(error));
}

/** A revision has no draft: only its completion saves anything. */
export const unsavedRevisionText = (): string => `${t('revisionUnsavedWarning')} ${t('revisionSaveHint')}`;

/** The server's refusal of a submission, as the form lists it. */
export function submissionProblems(error: ApiError): ServerProblem[] | undefined {
  const fallback = t('refusalNotAcceptedNoReason');
  const message = joined([serverText(error) || fallback, errorReference(error)], ' · ');
  return refusalProblems({ message, fields: error.payload?.fields as string[] }, fallback);
}

export function draftChangeText({ at, via, by_you, name, refusal }: LastChange): string {
  const time = formatDisplayTimestamp(at);
  if (refusal) return t('staleRefusal', { time });
  if (via && by_you) return t(via === 'phone' ? 'staleByYouPhone' : 'staleByYouBrowser', { time });
  if (via && by_you === false && name) {
    return t(via === 'phone' ? 'staleByOtherPhone' : 'staleByOtherBrowser', { name, time });
  }
  return t('staleElsewhere', { time });
}

export function savedStatusText({ savedSections: count, updatedAt }: SavedStatus): string {
  if (!updatedAt || count <= 0) return t('interviewNotSavedYet');
  const at = parseTime(updatedAt);
  const time = Number.isNaN(at) ? updatedAt : new Date(at).toTimeString().slice(0, 8);
  return count === 1 ? t('interviewSavedSectionOne', { time }) : t('interviewSavedSections', { time, count });
}

export function locationLabel({ draft }: DraftDetail, intake: readonly IntakeContext[], access: AccessSummary): string {
  const entry = intake.find(({ project_id, site_id }) => project_id === draft.project_id && site_id === draft.site_id);
  const unit = entry?.org_units.find(({ org_unit_id }) => org_unit_id === draft.org_unit_id);
  const { level_name, level_code } = (unit ?? {}) as { level_name?: string; level_code?: string };
  const project = [...access.projects, access.training?.project].find((one) => one?.project_id === draft.project_id);
  const level = level_name || project?.levels?.find((one) => one.level_code === level_code)?.level_name;
  const site = [entry?.project_name || draft.project_id, (entry ? entry.site_name : draft.site_name) || draft.site_id];
  return joined([level, unit?.unit_name], ' ') || draft.org_unit_name || joined(site, ' / ');
}
