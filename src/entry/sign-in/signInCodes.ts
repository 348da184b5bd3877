/** The short codes that a data manager hands out for a password, and mobile numbers as account names. */
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';

/** Room to paste a number with its country code and spaces. */
export const MOBILE_MAX_CHARS = 16;

const MOBILE_DIGITS = 10;
const COUNTRY_CODE = '91';
const CODE_CHARS = 8;
const CODE = /^([A-HJKMNP-Z2-9]{8}|[0-9]{6})$/;

/** The digits alone, without the country code or the leading zero. */
export function mobileDigitsFromInput(text: string): string {
  const digits = text.replace(/\D/g, '');
  if (digits.length === MOBILE_DIGITS + 2 && digits.startsWith(COUNTRY_CODE)) return digits.slice(2);
  return digits.length === MOBILE_DIGITS + 1 && digits.startsWith('0') ? digits.slice(1) : digits;
}

/** What the field holds after a change; it refuses one that would make the number too long. */
export function nextMobileDigits(previous: string, typed: string): string {
  const digits = mobileDigitsFromInput(typed);
  return digits.length > MOBILE_DIGITS ? previous : digits;
}

export function normalizeMobileIdentifier(text: string): string | undefined {
  const digits = mobileDigitsFromInput(text);
  return /^[6-9]\d{9}$/.test(digits) ? `+${COUNTRY_CODE}${digits}` : undefined;
}

const bareCode = (text: string) => text.replace(/[\s-]/g, '').toUpperCase();

export const looksLikeSignInCode = (text: string): boolean => CODE.test(bareCode(text));

/** As the field shows a code and the server takes it: XXXX-XXXX. */
export function formatSignInCode(text: string): string {
  const code = bareCode(text).slice(0, CODE_CHARS);
  return code.length > 4 ? `${code.slice(0, 4)}-${code.slice(4)}` : code;
}

export function signInCodeErrorText(error: unknown, fallback: (error: unknown) => string): string {
  if (error instanceof ApiError && error.code === ErrorCode.INVALID_CODE) return t('errSignInCodeInvalid');
  if (error instanceof ApiError && error.status === 404) return t('errSignInCodeUnsupported');
  return fallback(error);
}
