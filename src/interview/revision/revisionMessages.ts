// What the phone says when a revision was refused, or cannot be opened or sent.
import { FormDefinitionError } from '../../definitions/definitionIdentity';
import { errorText, revisionOpenKey, revisionRefusalKey } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { PinnedDefinitionError } from '../../model/draft';
import { ApiError, isSessionEnd } from '../../model/errors';

export const attentionMessage = (code: string | null): string =>
  t(code === 'invalid_definition_pin' ? 'revisionPinInvalid' : (revisionRefusalKey(code) ?? 'revisionRetry'));

/** May write to the error log, so never call it while rendering. */
export function loadFailureMessage(error: unknown): string {
  if (error instanceof FormDefinitionError && error.code === 'incompatible_engine') {
    return t('formNeedsAppUpdate');
  }
  if (error instanceof PinnedDefinitionError && error.code === 'unknown_saved_definition') {
    return t('revisionFormUnavailable');
  }
  if (error instanceof Error && error.message === 'revision_project_unavailable') return t('revisionUnavailable');
  const key = error instanceof ApiError ? revisionOpenKey(error.code, error.status) : undefined;
  if (key) return t(key);
  const text = errorText(error);
  return isSessionEnd(error) ? text : `${t('revisionRetry')}\n${text.slice(text.lastIndexOf('\n') + 1)}`;
}
