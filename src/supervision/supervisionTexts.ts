import { formatWhen } from '../language/dateText';
import { t } from '../language/i18n';
import { ApiError } from '../model/errors';
import type { PossibleDuplicate } from './supervisionApi';

const ERROR_KEYS: ReadonlyMap<string | undefined, string> = new Map([
  ['wrong_state', 'supervisionErrWrongState'],
  ['not_a_candidate', 'supervisionErrNotCandidate'],
  ['case_not_submitted', 'supervisionErrNotSubmitted'],
  ['form_mismatch', 'supervisionErrFormMismatch'],
  ['not_web_submission', 'supervisionErrNotWeb'],
  ['invalid_reason', 'supervisionErrInvalidReason'],
  ['conflict', 'supervisionErrConflict'],
  ['invalid_request', 'supervisionErrInvalid'],
]);

export function supervisionErrorText(error: unknown, fallback: (error: unknown) => string): string {
  const key = error instanceof ApiError ? ERROR_KEYS.get(error.code) : undefined;
  return key ? t(key) : fallback(error);
}

export const orDash = (text: string | null | undefined): string => text || t('emptyDash');

export const whenText = (time: string | null | undefined): string => orDash(formatWhen(time));

export const caseLine = ({ unique_id, deceased_name, date_of_death }: PossibleDuplicate, separator: string): string =>
  [unique_id, orDash(deceased_name), orDash(date_of_death)].join(separator);

export const channelLabel = (channel: string): string => t(`supervisionWithdrawalChannel_${channel}`);
