/*
 * Covers how sign-in codes and mobile numbers are cleaned and judged, and which text a refused
 * code gets.
 */
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import {
  formatSignInCode,
  looksLikeSignInCode,
  nextMobileDigits,
  normalizeMobileIdentifier,
  signInCodeErrorText,
} from './signInCodes';

test('codes are shown in two groups and recognised however they were typed', () => {
  const cases: [typed: string, shown: string, isCode: boolean][] = [
    ['abcd efgh', 'ABCD-EFGH', true],
    ['ABCD-2345-X', 'ABCD-2345', true],
    ['abcd', 'ABCD', false],
    ['123456', '1234-56', true],
    ['12345', '1234-5', false],
    ['abcd-efg1', 'ABCD-EFG1', false],
    ['ABCDEFGO', 'ABCD-EFGO', false],
    ['ABCDEFGI', 'ABCD-EFGI', false],
    ['ABCDEFGL', 'ABCD-EFGL', false],
  ];
  for (const [typed, shown, isCode] of cases) {
    expect([formatSignInCode(typed), looksLikeSignInCode(formatSignInCode(typed))], typed).toEqual([shown, isCode]);
  }
  // Nine characters fail when `formatSignInCode` has not cut them first.
  expect(looksLikeSignInCode('ABCDEFGHJ')).toBe(false);
});

test('mobile numbers lose what is not theirs, and the field refuses an eleventh digit', () => {
  expect(nextMobileDigits('', '+91 90000 00017')).toBe('9000000017');
  expect(nextMobileDigits('', '09000000017')).toBe('9000000017');
  expect(nextMobileDigits('9000000017', '90000000171')).toBe('9000000017');
  expect(nextMobileDigits('900', '900x')).toBe('900');
  expect(normalizeMobileIdentifier('90000 00017')).toBe('+919000000017');
  // Ten digits are not enough: a number that begins with 5 is refused.
  expect(normalizeMobileIdentifier('5000000017')).toBeUndefined();
  expect(normalizeMobileIdentifier('900000001')).toBeUndefined();
});

// Both refusals are a 404, so the error code decides between them; a 500 takes the fallback text.
test('a refused code is told from a server that takes none', () => {
  const text = (status: number, code: string | undefined) =>
    signInCodeErrorText(new ApiError(status, code), () => 'other');
  expect(text(404, 'invalid_code')).toBe(t('errSignInCodeInvalid'));
  expect(text(404, undefined)).toBe(t('errSignInCodeUnsupported'));
  expect(text(500, undefined)).toBe('other');
});
