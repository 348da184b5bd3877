/** Reads the server's refusals of a processing or a save. */
import { type DorisProcessReply, parseDorisProcess } from '../../coding/contracts/doris';
import { recordOf } from '../../coding/icd11/certificate';
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { isFilledText, isText, listOrEmpty } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { isOutOfReach } from '../../server/network';
import { WHO_UNAVAILABLE } from '../icd-picker/pickerErrors';
import type { AgeQuestion } from './editorState';

const payloadOf = (error: unknown, status: number, code: string) =>
  error instanceof ApiError && error.status === status && error.code === code ? recordOf(error.payload) : undefined;

const referenceOf = (error: unknown): string[] => errorText(error).split('\n').slice(1);

export function makeSaveError(error: unknown): string {
  if (!(error instanceof ApiError) || !error.payload) return errorText(error);
  const { messages, blocked_by } = error.payload;
  const reasons = [...listOrEmpty(messages), ...listOrEmpty(blocked_by)].filter(isText);
  if (reasons.length > 0) return reasons.join(' ');
  const { code, message, fields } = recordOf(error.payload.error);
  if (code === 'WHO_API_UNAVAILABLE') return [WHO_UNAVAILABLE, ...referenceOf(error)].join('\n');
  if (error.status !== 422 || !isFilledText(message)) return errorText(error);
  const named = listOrEmpty(fields)
    .map(recordOf)
    .map((field) => `${field.path} — ${field.message}`);
  return [named.length > 0 ? `${message} Check: ${named.join('; ')}` : message, ...referenceOf(error)].join('\n');
}

export function ageQuestionOf(error: unknown, chosenCode: string): AgeQuestion | undefined {
  const payload = payloadOf(error, 422, 'AGE_RESTRICTION_CONFIRMATION_REQUIRED');
  if (!payload) return undefined;
  const { code, age_group_selectable, restriction_note } = recordOf(payload.age_restriction);
  return {
    code: isFilledText(code) ? code : chosenCode,
    group: isText(age_group_selectable) ? age_group_selectable : '',
    note: isText(restriction_note) ? restriction_note : '',
  };
}

const AGE_GROUPS = ['neonate', 'infant', 'neonate_infant', 'child', 'adult'];

export function ageQuestionText({ code, group, note }: AgeQuestion): string {
  const words = AGE_GROUPS.includes(group) ? t(`ageGroup_${group}`) : group || 'certain age groups';
  return [t('ageRestrictionMessage', { code, group: words }), note].filter(Boolean).join('\n\n');
}

/** The results with which the server answers a save of a certificate that it no longer recognises. */
export function freshProcessingOf(error: unknown): DorisProcessReply | undefined {
  try {
    return parseDorisProcess(payloadOf(error, 409, 'DORIS_CERTIFICATE_CHANGED')?.processing);
  } catch {
    return undefined;
  }
}

/** The reason may show in the workspace, as a quality panel that is still open. */
export const needsReload = (error: unknown): boolean =>
  error instanceof ApiError && (error.status === 422 || error.code === ErrorCode.FINAL_BLOCKED);

/** The user has to sign in or accept something first, or the server was too slow or too busy. */
const NO_VERDICT = [401, 403, 408, 429];

/** The service looked at the code and said no, as opposed to not having answered. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof ApiError && error.status >= 400 && !NO_VERDICT.includes(error.status) && !isOutOfReach(error);
