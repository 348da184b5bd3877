/*
 * Pins down how phone numbers and case identifiers are cleaned, checked, compared and matched to
 * the server's replies. Text goes in as a user or a paste would give it, and the expectation is
 * the value kept, an issue code or a record by identifier code. The functions are called directly
 * with literal input, so no test sets anything up or waits for a reply. HOUSE is the one rule the
 * tests share, and the test that needs a variant spreads it into a new object.
 */
import { ApiError } from '../../model/errors';
import type { IdentifierType } from '../../model/identifiers';
import {
  checkIdentifier,
  cleanIdentifier,
  identifierChanges,
  identifierFieldErrors,
  identifierIssues,
  identifiersToSend,
  identifierValues,
  identifierWarnings,
  isBadgeOnly,
  typedCaret,
  validateIdentifier,
} from './identifiers';
import { formatPhone334, normalisePhone, phoneDigits, phoneDisplay } from './phoneNumbers';

/**
 * Checks run in the order length, characters, pattern and stop at the first failure, so a failing
 * value has to pass the earlier ones: "12-ab" has five permitted characters and breaks only the
 * pattern.
 */
const HOUSE: IdentifierType = {
  code: 'house',
  label: 'House number',
  min_length: 2,
  max_length: 6,
  char_type: 'letters_digits_hyphen_slash',
  pattern: '[A-Z]+-\\d+',
  example: 'AB-12',
  required_at_report: true,
};

// "9187654321" keeps its leading 91 because a prefix counts only when ten digits follow it. U+0085
// and U+001C are stripped as white space, while U+FEFF is not, although `\s` would match it.
test.each([
  ['+91 98765-43210', '9876543210'],
  ['(0) 9876543210', '9876543210'],
  ['9187654321', '9187654321'],
  ['919876543210', '9876543210'],
  ['98765\u0085432\u001c10', '9876543210'],
  ['98765.43210', null],
  ['987654321', null],
  ['98765\ufeff43210', null],
  [9876543210, null],
])('phone number %j is %j', (text, digits) => {
  expect(normalisePhone(text)).toBe(digits);
});

test('the phone field takes keystrokes as they come and recognises a pasted number', () => {
  expect(phoneDigits('987654')).toBe('987654');
  expect(phoneDigits('919')).toBe('919');
  expect(phoneDigits('09876543210')).toBe('9876543210');
  // Eleven digits without a leading 91 are cut after the tenth. In the next case the 91 may still
  // be a prefix, so up to twelve digits are kept and all eleven stay.
  expect(phoneDigits('98765432101')).toBe('9876543210');
  expect(phoneDigits('919 876 54321')).toBe('91987654321');
  expect(phoneDigits('919876543210 5')).toBe('9876543210');
  expect(phoneDigits('+91 98765 43210')).toBe('9876543210');
  expect(phoneDigits('12345678901234')).toBe('1234567890');
  expect(phoneDigits('+44 7911 123-456')).toBe('+44 7911 123456');
  // Unfinished digits are grouped as far as they go, but text with a letter is returned untouched;
  // `formatPhone334` instead gives an empty text for whatever is no full number.
  expect(['9876543210', '98765', '', '98765x'].map(phoneDisplay)).toEqual(['987 654 3210', '987 65', '', '98765x']);
  expect([formatPhone334('0 98765 43210'), formatPhone334('98')]).toEqual(['987 654 3210', '']);
});

test('identifiers are cleaned as the server cleans them, and the caret stays where the user types', () => {
  expect(cleanIdentifier(' \u001cab\u3000 \u0085１２\t')).toBe('AB 12');
  // The caret lands at 1 + 3 - 2 = 2, and the text before it, "Ax", is still two long after
  // cleaning. In the next case two leading spaces vanish, so position 3 becomes 1.
  expect(typedCaret('AB', { start: 1, end: 1 }, 'AxB')).toEqual({ value: 'AXB', caret: 2 });
  expect(typedCaret('', { start: 0, end: 0 }, '  a')).toEqual({ value: 'A', caret: 1 });
  expect(typedCaret('A', { start: 1, end: 1 }, 'A ')).toEqual({ value: 'A ' });
});

test.each([
  ['ab-12', undefined],
  ['', undefined],
  ['ab-12345', 'length'],
  ['ab 12', 'char_type'],
  ['12-ab', 'pattern'],
])('identifier %j has the issue %j', (value, issue) => {
  expect(checkIdentifier(HOUSE, value)).toBe(issue);
});

test('a rule that cannot be read is left out, an unknown class of characters refuses', () => {
  expect(checkIdentifier({ code: 'x', label: 'X', pattern: '(' }, 'a')).toBeUndefined();
  // `\A` is an invalid escape under the `u` flag, so the pattern compiles only on the second try,
  // where it means a plain A.
  expect(checkIdentifier({ code: 'x', label: 'X', pattern: '\\A-1' }, 'A-1')).toBeUndefined();
  // "constructor" exists on every plain object's prototype; the own-property test keeps that
  // inherited function from being taken for a character rule.
  expect(checkIdentifier({ code: 'x', label: 'X', char_type: 'constructor' }, 'a')).toBe('char_type');
  expect(identifierIssues([HOUSE], {}, true)).toEqual({ house: 'required' });
  expect(identifierIssues([HOUSE], {})).toEqual({});
  expect(validateIdentifier('12', HOUSE)).toEqual({ valid: false, error: 'House number must look like AB-12.' });
  expect(validateIdentifier(' ', { ...HOUSE, required_at_report: undefined })).toEqual({ valid: true, value: null });
});

test('only real changes are sent; a cleared identifier as null', () => {
  // `a` differs only in case and spacing, and `f` goes from absent to empty, so neither counts as
  // a change.
  expect(identifierChanges({ a: 'x 1', b: 'B', c: 'c' }, { a: ' X  1 ', c: 'd', d: 'e', f: '' })).toEqual({
    b: null,
    c: 'D',
    d: 'E',
  });
  expect(identifiersToSend({ a: ' ', b: undefined })).toBeUndefined();
  expect(identifiersToSend({ a: ' x', b: '' })).toEqual({ a: 'X' });
  const entries = [
    { code: 'a', label: 'A', value: 'x' },
    { code: 'b', label: 'B', value: '' },
  ];
  expect(identifierValues(entries)).toEqual({ a: 'x' });
  // The empty list needs its own length test, because `every` is true for an empty array.
  expect([isBadgeOnly([]), isBadgeOnly([{ code: 'a', label: 'A', present: true }]), isBadgeOnly(entries)]).toEqual([
    false,
    true,
    false,
  ]);
});

test('the server’s refusals and warnings find their identifier', () => {
  // Fields without the "identifiers." prefix and entries that are not text are skipped, and the
  // one message goes to each identifier that remains.
  const payload = { error: 'Too long.', fields: ['identifiers.house', 'remarks', 7] };
  expect(identifierFieldErrors(new ApiError(422, 'x', undefined, undefined, payload))).toEqual({ house: 'Too long.' });
  expect(identifierFieldErrors(new Error('x'))).toEqual({});
  const warnings = [
    { code: 'identifier_in_use', field: 'identifiers.house', message: 'In use.' },
    { code: 'other', field: 'identifiers.card', message: 'x' },
    null,
  ];
  expect(identifierWarnings({ warnings })).toEqual({ house: 'In use.' });
  expect(identifierWarnings(undefined)).toEqual({});
});
