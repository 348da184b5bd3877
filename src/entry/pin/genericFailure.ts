import { t } from '../../language/i18n';
import { describeError, recordError } from '../../server/errorLog';

/** Around PINs the user learns only that it failed; the error log gets the rest. */
export function genericFailure(error: unknown): string {
  recordError(describeError(error));
  return t('errGeneric');
}
