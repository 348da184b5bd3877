/*
 * Draws choice questions through drawControl and checks what they answer, show and measure. Each
 * test builds a question, presses or types as an interviewer would, and compares the collected
 * answers or the visible wording. The tests of columns also hand the control a View that catches
 * its layout handler, so that a width can be reported by hand. They share that caught handler
 * through one module variable, so a control has to be drawn with that View before a width is
 * reported.
 */
import { act, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import type { LayoutChangeEvent, ViewProps } from 'react-native';
import { View } from 'react-native';
import { drawControl, enterText, part, press } from '../testing/controls';
import { question } from '../testing/questionnaire';

const names = (role: string) => screen.queryAllByRole(role).map((element) => element.textContent);

// Pressing the choice that is already checked answers "yes" again, so a radio cannot be cleared by
// a second press. Two tabs then bring the focus to "no", where the space bar chooses it.
test('one choice: the last one pressed, by pointer or by keyboard', async () => {
  const q = question('q', { choices: ['yes', 'no'] });
  const { answers } = drawControl(q, { value: 'yes' });
  expect(screen.getByRole('radiogroup', { name: 'q' })).toBeTruthy();
  await press(screen.getByRole('radio', { name: 'yes', checked: true }));
  await userEvent.tab();
  await userEvent.tab();
  await userEvent.keyboard(' ');
  expect(answers).toEqual(['yes', 'no']);
});

// The starting value "b" is not a list and counts as nothing ticked, so the first answer is "c"
// alone. Ticking "c" again later removes it, and unticking the last one leaves an empty list.
test('several choices are answered in the order in which they were ticked', async () => {
  const q = question('q', { control: 'multipleChoice', choices: ['a', 'b', 'c'] });
  const { answers } = drawControl(q, { value: 'b' });
  for (const value of ['c', 'a', 'c', 'a']) await press(part(q, `-choice-${value}`));
  expect(answers).toEqual([['c'], ['c', 'a'], ['a'], []]);
});

// The typed " gO" is trimmed and lowered before it is compared. Delhi is hidden when Goa is
// ticked, yet it stays in the answer, since the toggle works from the whole value.
test('a search hides choices, not answers', async () => {
  const q = question('q', { control: 'multipleChoice', choices: ['Delhi', 'Goa'], appearance: 'search columns' });
  const { answers } = drawControl(q, { value: ['Delhi'] });
  enterText(screen.getByRole('textbox', { name: 'q search' }), ' gO');
  expect(names('checkbox')).toEqual(['Goa']);
  await press(screen.getByRole('checkbox'));
  expect(answers).toEqual([['Delhi', 'Goa']]);
});

/**
 * The last layout handler that a drawn View was given; calling it plays the part of a real layout.
 */
let layout: ViewProps['onLayout'];
/**
 * Views without a handler are drawn as well, so an absent one must not wipe out the one already
 * caught.
 */
const Measured = ({ onLayout, ...props }: ViewProps) => {
  layout = onLayout ?? layout;
  return <View {...props} />;
};

test('few short choices stand in as many columns as fit', () => {
  const resize = (width: number) =>
    act(() => layout?.({ nativeEvent: { layout: { x: 0, y: 0, width, height: 50 } } } as LayoutChangeEvent));
  const q = question('q', { choices: ['Female', 'Male', 'Intersex/Ambiguous'] });
  drawControl(q, { choiceColumns: 3, host: { View: Measured }, themed: true });
  const columns = () => part(q, '-choices').dataset.columns;
  // With no width known yet the choices are stacked: three cells and the two separators between
  // them make five children.
  expect([columns(), part(q, '-choice-group').children]).toMatchObject([undefined, { length: 5 }]);
  resize(700);
  // The longest word has 18 letters and needs 58 + 9 * 18 = 220. Three columns of 700 leave (700 -
  // 16) / 3 = 228 each, which is enough.
  expect([columns(), part(q, '-choice-Male').style.width]).toEqual(['3', '228px']);
  resize(343);
  // Two columns of 343 would be 167.5 wide, below 220, so the grid gives way to a single stack.
  expect(columns()).toBeUndefined();
});

// At a width of 343 two columns are 167.5 wide. The Hindi words fit in that, but the English line
// brings in an 18-letter word that needs 220.
test('an English word below a short label keeps the column as wide as itself', () => {
  const label = { en: 'Intersex/Ambiguous', hi: 'साफ़ नहीं' };
  const choices = [
    { value: 'f', label: { en: 'Female', hi: 'महिला' } },
    { value: 'u', label },
  ];
  const q = { ...question('q'), control: 'singleChoice' as const, choices };
  const columnsWith = (showEnglish: boolean) => {
    const { unmount } = drawControl(q, { locale: 'hi', showEnglish, choiceColumns: 2, host: { View: Measured } });
    act(() => layout?.({ nativeEvent: { layout: { x: 0, y: 0, width: 343, height: 50 } } } as LayoutChangeEvent));
    const { columns } = part(q, '-choices').dataset;
    unmount();
    return columns;
  };
  expect([columnsWith(false), columnsWith(true)]).toEqual(['2', undefined]);
});

// "No" has no Hindi label and falls back to English, so it must not be written twice; neither must
// "Yes" under an English locale such as en-GB.
test('the English wording stands below a translation that differs from it', () => {
  const label = { en: 'Yes', hi: 'हाँ' };
  const q = {
    ...question('q'),
    control: 'singleChoice' as const,
    choices: [
      { value: 'y', label },
      { value: 'n', label: { en: 'No' } },
    ],
  };
  const shown = (locale: string) => {
    const { unmount } = drawControl(q, { locale, showEnglish: true });
    const texts = names('radio');
    unmount();
    return texts;
  };
  expect([shown('hi'), shown('en-GB')]).toEqual([
    ['हाँ\nYes', 'No'],
    ['Yes', 'No'],
  ]);
});

// The own name is sought under the full value first ("hindi"), then under the part before the
// hyphen ("pa-in" finds "pa"), and last the English name is repeated.
test('the language of the interview is found by any of its names', async () => {
  const choices = [
    { value: 'hindi', label: { en: 'Hindi', hindi: 'हिन्दी' } },
    { value: 'pa-in', label: { en: 'Punjabi', pa: 'ਪੰਜਾਬੀ' } },
    { value: 'en', label: { en: 'English' } },
  ];
  const q = { ...question('language'), control: 'singleChoice' as const, choices };
  const { answers } = drawControl(q, { showEnglish: true });
  expect(names('option')).toEqual(['Hindi (हिन्दी)', 'Punjabi (ਪੰਜਾਬੀ)', 'English (English)']);
  const search = screen.getByRole('combobox', { name: 'language' });
  enterText(search, 'ਪੰਜ');
  expect(names('option')).toHaveLength(1);
  await press(screen.getByRole('option'));
  expect(answers).toEqual(['pa-in']);
  // Choosing empties the search field, which brings all three options back.
  expect([(search as HTMLInputElement).value, names('option').length]).toEqual(['', 3]);
  // The query itself is the check: it throws unless the chosen option is marked as selected.
  screen.getByRole('option', { name: 'Punjabi (ਪੰਜਾਬੀ)', selected: true });
});

// A second press sends true again rather than taking the confirmation back, and a read-only
// question sends nothing.
test('a confirmation is given once and for all, unless the question is read-only', async () => {
  const q = question('q', { control: 'confirm' });
  const { answers, unmount } = drawControl(q, { value: false });
  await press('Confirm');
  await press('Confirmed');
  expect(answers).toEqual([true, true]);
  unmount();

  const locked = drawControl(question('q', { control: 'confirm', readOnly: true }));
  await press('Confirm');
  expect(locked.answers).toEqual([]);
});

test('notes and what the form works out have no control', () => {
  // The three are drawn onto one page before the check, so wording from any one of them would fail
  // it.
  for (const control of ['note', 'calculated', 'system'] as const) drawControl(question(control, { control }));
  expect(document.body.textContent).toBe('');
});
