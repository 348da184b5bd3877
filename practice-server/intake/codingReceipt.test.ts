/*
 * Pins the exact text that codingReceipt hashes, so a change in tagging, number bytes, escaping or
 * key order shows up here.
 */
import { createHash } from 'node:crypto';
import { codingReceipt } from './codingReceipt';

// In the last row U+FF5E sorts before U+1F600 by code point; comparing UTF-16 units would put the
// emoji first, as it begins with D83D.
test.each([
  [null, '["null"]'],
  [0.1, '["number","3fb999999999999a"]'],
  [-0, '["number","0000000000000000"]'],
  ['é', '["string","\\u00e9"]'],
  [{ b: 1, a: 'x' }, '["object",[["a",["string","x"]],["b",["number","3ff0000000000000"]]]]'],
  [{ '😀': true, '～': [null] }, '["object",[["\\uff5e",["array",[["null"]]]],["\\ud83d\\ude00",["boolean",true]]]]'],
])('a coding is hashed as %j', (coding, text) => {
  expect(codingReceipt(coding)).toBe(createHash('sha256').update(text).digest('hex'));
});
