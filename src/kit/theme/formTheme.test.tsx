/*
 * Checks the column count of answer lists around the width limits 480 and 900 and the label limits
 * 10 and 18, and the form's shadow colour.
 */
import { choiceColumnsFor, whoFormTheme } from './formTheme';
import { ui } from './theme';

test('answers get as many columns as their longest label allows', () => {
  // Width, labels, expected columns. Ten emoji are 20 UTF-16 units but count as 10 characters.
  const cases: [number, string[], number][] = [
    [479, ['x'.repeat(10)], 2],
    [479, ['x'.repeat(11), 'y'], 1],
    [479, ['😀'.repeat(10)], 2],
    [480, ['x'.repeat(18)], 3],
    [899, ['x'.repeat(19)], 1],
    [900, ['x'.repeat(19)], 2],
    [479, [], 2],
    [480, [], 3],
  ];
  for (const [width, labels, columns] of cases) expect(choiceColumnsFor(width, labels), `${width}`).toBe(columns);
});

test('the form casts no shadow in the dark', () => {
  expect(whoFormTheme({ ui: ui.dark, mode: 'dark' }).shadow).toBe('transparent');
  expect(whoFormTheme({ ui: ui.light })).toMatchObject({ shadow: ui.light.foreground, fontScale: 1 });
});
