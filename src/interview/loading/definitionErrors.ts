import { FormDefinitionHistoryError } from '../../definitions/formDefinitionHistory';
import { FormDefinitionError } from '../../definitions/formDefinitions';
import { t } from '../../language/i18n';
import { PinnedDefinitionError } from '../../model/draft';

/** Why an interview's questionnaire cannot be shown; undefined for failures of another kind. */
export function definitionErrorMessage(error: unknown): string | undefined {
  if (error instanceof FormDefinitionError) {
    return error.code === 'incompatible_engine' ? t('formNeedsAppUpdate') : t('formNotVerified');
  }
  if (error instanceof PinnedDefinitionError) {
    return error.code === 'current_definition_unavailable' ? t('currentFormUnavailable') : t('originalFormNotVerified');
  }
  return error instanceof FormDefinitionHistoryError ? t('originalFormUnavailable') : undefined;
}
