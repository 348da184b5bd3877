import { t } from '../language/i18n';
import { ApiError } from '../model/errors';
import { type ErrorKey, errorKeyFor, errorReference } from './errorText';

function keyOf(error: unknown): ErrorKey {
  if (error instanceof ApiError) return errorKeyFor({ code: error.code, status: error.status, platform: 'web' });
  return error instanceof TypeError ? { key: 'errNetwork', ref: false } : { key: 'serverError', ref: true };
}

/** The browser front end's message for anything thrown. */
export function browserErrorText(error: unknown): string {
  const { key, ref } = keyOf(error);
  return ref ? `${t(key)}\n${errorReference(error)}` : t(key);
}
