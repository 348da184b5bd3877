/*
 * Pins down which digit patterns are refused as phone or 12-digit numbers, in free text and in
 * nested data, and which near misses pass.
 */
import { assertNoPii, assertNoPiiInText } from './piiBoundary';

test.each([
  ['call 9876543210', 'phone'],
  ['+919876543210x', 'phone'],
  ['+91 9876543210', 'phone'],
  ['९८७६५४३२१०', 'phone'],
  ['919876543210', '12-digit'],
  ['1234-5678 9012', '12-digit'],
  ['http://id.who.int/icd/entity/1&9876543210', 'phone'],
])('"%s" is refused', (text, reason) => {
  expect(() => assertNoPiiInText(text, 'query')).toThrow(reason);
});

// A space after five digits, a first digit below 6, an eleventh digit, a double space and a WHO
// entity URI each keep a text from matching.
test.each(['98765 43210', '5876543210', '98765432101', '1234  5678 9012', 'https://id.who.int/icd/entity/9876543210'])(
  '"%s" passes',
  (text) => expect(() => assertNoPiiInText(text, 'query')).not.toThrow(),
);

test('in structured data names count, and of texts only phone numbers', () => {
  expect(() => assertNoPii({ a: [{ ' Phone ': null }] }, 'certificate')).toThrow(
    "at certificate.a[0]. Phone : Field ' Phone '",
  );
  expect(() => assertNoPii(['', '9876543210'], '')).toThrow('at [1]: ');
  expect(() => assertNoPii([9876543210, '1234 5678 9012'], '')).not.toThrow();
});
