/** What the enrolment screens say when a server or a code is refused. */
import { EnrolmentError } from '../../accounts/accountServer';
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { ApiError, isMissing } from '../../model/errors';

export const enrolmentErrorText = (error: unknown): string =>
  error instanceof EnrolmentError ? t(error.key) : errorText(error);

/** For a server that was typed by hand: an old one does not know the request. */
export const passwordErrorText = (error: unknown): string =>
  error instanceof ApiError && error.status === 404 ? t('errPasswordEnrolUnsupported') : enrolmentErrorText(error);

/** A repeat has found the token good before, so a refusal then means something else. */
export function signInQrErrorText(error: unknown, replaceDeviceId: string | undefined): string {
  const status = error instanceof ApiError ? error.status : undefined;
  if (isMissing(error) || (status === 400 && !replaceDeviceId)) return t('errSignInQrInvalid');
  return status === 429 ? t('errSignInQrRateLimited') : errorText(error);
}
