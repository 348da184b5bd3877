/*
 * Checks the PIN editing rules as plain functions, without rendering a box. A table covers typing,
 * replacing, pasting and deleting, and the backspace in an empty box is checked on its own.
 */
import { applyPinInput, backspaceFromEmpty } from './pinInput';

test('what a box receives changes the PIN and moves the focus', () => {
  // The index counts from 0. In the second row, box 3 lies behind the end of '12', so the 9 lands
  // at position 2 and the focus moves to 3.
  const cases: [what: string, value: string, index: number, text: string, next: string, focus: number][] = [
    ['the first digit', '', 0, '7', '7', 1],
    ['a digit behind the end goes to the end', '12', 3, '9', '129', 3],
    ['over an old digit, the new one behind it', '123456', 2, '39', '129456', 3],
    ['over an old digit, the new one before it', '123456', 2, '93', '129456', 3],
    ['the same digit again', '123456', 2, '33', '123456', 3],
    ['the last digit', '12345', 5, '6', '123456', 5],
    ['a paste keeps six digits', '', 0, '1234-5678', '123456', 5],
    ['a paste over a full PIN', '999999', 2, '123', '123', 3],
    ['two digits into an empty box', '123', 3, '45', '45', 2],
    ['an emptied box', '123456', 2, '', '12456', 2],
    ['the emptied last box', '123456', 5, '', '12345', 4],
    ['the only digit', '1', 0, '', '', 0],
    ['no digit at all', '123', 1, 'x', '13', 1],
  ];
  for (const [what, value, index, text, next, focus] of cases) {
    // The description is passed as the message, so a failure names its row.
    expect(applyPinInput(value, index, text), what).toEqual({ value: next, focus });
  }
  expect(backspaceFromEmpty('123')).toEqual({ value: '12', focus: 2 });
});
