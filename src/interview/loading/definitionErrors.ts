import { FormDefinitionHistoryError } from '../../definitions/formDefinitionHistory';
import { FormDefinitionError } from '../../definitions/formDefinitions';
import { PinnedDefinitionError } from '../../model/draft';

/** Why an interview's questionnaire cannot be shown; undefined for failures of another kind. */
export function definitionErrorMessage(error: unknown): string | undefined {
  if (error instanceof FormDefinitionError) {
    return error.code === 'incompatible_engine'
      ? 'Update the app to open this form. Your saved answers remain on this device.'
      : 'The questionnaire form could not be verified. Your answers remain on this device.';
  }
  if (error instanceof PinnedDefinitionError) {
    return error.code === 'current_definition_unavailable'
      ? 'The current form is unavailable. Reconnect and retry before starting an interview.'
      : "This interview's original form could not be verified. Your answers remain on this device.";
  }
  return error instanceof FormDefinitionHistoryError
    ? "This interview's original form is unavailable. Your answers remain on this device."
    : undefined;
}
