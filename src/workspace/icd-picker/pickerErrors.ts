import { NON_LEAF_REFUSAL, NOT_FINAL_REFUSAL } from '../../coding/icd11/expression';
import { t } from '../../language/i18n';
import { ErrorCode } from '../../server/errorCodes';

/** A failed request, as the picker's host answered it. */
export class PickerError extends Error {
  readonly code: string;
  readonly status: number;
  constructor(message: string, code: string, status: number) {
    super(message);
    this.name = 'PickerError';
    this.code = code;
    this.status = status;
  }
}

/** An error whose message is shown as it is. */
export class Notice extends Error {
  override name = 'Notice';
}

export const REQUEST_FAILED = 'The request could not be completed.';
export const WHO_UNAVAILABLE = 'The WHO ICD-11 service is unavailable. Try again shortly.';

const SERVICE_TEXTS = new Map([
  ['CODE_NOT_FOUND', 'Select a valid ICD-11 code.'],
  ['INVALID_INPUT', 'The request was not accepted. Check the text and try again.'],
  ['INVALID_SELECTION', 'The selected code does not match its WHO URI.'],
  ['NOT_AVAILABLE', 'This case is not available here.'],
  ['WHO_API_UNAVAILABLE', WHO_UNAVAILABLE],
]);

export const isCodeNotFound = (error: unknown): boolean =>
  error instanceof PickerError && error.code === 'CODE_NOT_FOUND';

export function errorMessage(error: unknown): string {
  if (error instanceof Notice) return error.message;
  if (!(error instanceof PickerError)) return REQUEST_FAILED;
  if (error.status === 401) return t('serverUnauthorized');
  if (error.code === ErrorCode.TERMS_REQUIRED) return t('termsRequired');
  if (error.code === 'INVALID_SELECTION') {
    const category = NON_LEAF_REFUSAL.exec(error.message)?.[1];
    if (category) return t('icd11NonLeafCategory', { code: category });
    if (NOT_FINAL_REFUSAL.test(error.message)) return error.message;
  }
  return SERVICE_TEXTS.get(error.code) ?? REQUEST_FAILED;
}
