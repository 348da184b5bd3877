/*
 * Draws one control at a time, works its field and buttons as a person would, and checks what
 * comes out. The list of answers grows through a whole test, so comparing it also proves which
 * actions gave no answer, and undefined in it stands for a cleared one. Besides the answers, the
 * tests read the text left in the field and the reported draft issue, since an unfinished entry
 * can differ from the answer. Entries held back until later are handed over with
 * flushPendingAnswers.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { NATIONAL_ID_FIELD } from '../engine/nationalId';
import { drawControl, enterText, part, press, shownText } from '../testing/controls';
import { question } from '../testing/questionnaire';
import { flushPendingAnswers } from './pendingAnswers';

test('text is answered as it is typed, and an empty field is no answer', async () => {
  const name = question('name');
  const { answers } = drawControl(name, { value: 'A' });
  await userEvent.type(screen.getByRole('textbox', { name: 'name' }), 'b');
  enterText(part(name), '');
  expect(answers).toEqual(['Ab', undefined]);
});

test('a read-only question takes nothing and says so', async () => {
  const age = question('age', { control: 'integer', readOnly: true });
  const { answers } = drawControl(age, { value: 5, issues: [{ question: 'age', code: 'type', message: '' }] });
  const field = screen.getByRole('textbox', { name: 'age' });
  enterText(field, '6');
  await press('Increase');
  expect(answers).toEqual([]);
  expect(['readonly', 'aria-readonly', 'aria-invalid'].map((name) => field.getAttribute(name))).toEqual([
    '',
    'true',
    'true',
  ]);
});

// Eight actions give four answers. On the empty field, Decrease does nothing and Increase gives 0.
// The Devanagari digits give 12; the text with a trailing minus and the far too large number are
// refused, which the next Decrease proves by giving 11. At the limit of 120, Increase adds
// nothing.
test('whole numbers', async () => {
  const days = question('days', { control: 'integer', constraint: '.>=0 and .<=120', label: { en: 'How many days?' } });
  const { answers } = drawControl(days);
  const [less, more] = ['Decrease', 'Increase'].map((name) => screen.getByRole('button', { name }));
  expect(part(days, '-unit').textContent).toBe('days');
  await press(less as HTMLElement);
  await press(more as HTMLElement);
  enterText(part(days), '१२');
  enterText(part(days), '12٣-');
  enterText(part(days), '99999999999999999999');
  await press(less as HTMLElement);
  enterText(part(days), '120');
  await press(more as HTMLElement);
  expect(answers).toEqual([0, 12, 11, 120]);
  expect(shownText(days)).toBe('120');
});

test('a held step button goes on ever faster, up to the limit', () => {
  vi.useFakeTimers();
  const q = question('q', { control: 'integer', constraint: '. <= 6' });
  const { answers } = drawControl(q);
  const more = part(q, '-increase');
  fireEvent.mouseDown(more, { button: 0, buttons: 1 });
  act(() => vi.advanceTimersByTime(600));
  expect(answers).toEqual([0]);
  // The wait between steps shrinks, here from 320 to 272 milliseconds. Each advance has its own
  // act, so that React renders the new answer before the next step.
  act(() => vi.advanceTimersByTime(320));
  act(() => vi.advanceTimersByTime(272));
  expect(answers).toEqual([0, 1, 2]);
  for (let tick = 0; tick < 50; tick += 1) act(() => vi.advanceTimersByTime(60));
  expect(answers.at(-1)).toBe(6);
  // Seven answers are 0 to 6 once each: holding the button on at the limit repeats nothing.
  expect(answers).toHaveLength(7);
});

test('half a number stays in its field until the field is left', () => {
  const weight = question('weight', { control: 'decimal' });
  const { answers } = drawControl(weight);
  const seen = ['-', '-1', '-1.', '-1.5', '-1.5x'].map((text) => {
    enterText(part(weight), text);
    return shownText(weight);
  });
  // A lone minus gives no answer, "-1" and "-1." both give -1, and the text with an x is refused,
  // so five entries make three answers.
  expect([seen, answers]).toEqual([
    ['-', '-1', '-1.', '-1.5', '-1.5'],
    [-1, -1, -1.5],
  ]);
  // The lone minus is only a draft, so leaving the field brings back the last answer.
  enterText(part(weight), '-');
  fireEvent.blur(part(weight));
  expect(shownText(weight)).toBe('-1.5');
});

// The comma is the decimal sign in French but groups digits in English. Whole-number fields drop
// the fraction, so "2.5" gives 2 and not 25.
test.each([
  ['fr', 'decimal', '2,5', 2.5],
  ['en', 'decimal', '1,234', 1234],
  ['fr', 'integer', '2,5', 2],
  ['en', 'integer', '2.5', 2],
  ['en', 'integer', '1,234', 1234],
  ['en', 'integer', '-99', -99],
  ['en', 'range', '2.5', 2],
] as const)('in "%s" and for a field of type %s, a typed %s is %d', async (locale, control, typed, number) => {
  const weight = question('weight', { control, dataType: 'number' });
  const { answers } = drawControl(weight, { locale });
  await userEvent.type(part(weight), typed);
  // Typing goes key by key and answers on the way, so only the last answer counts.
  expect(answers.at(-1)).toBe(number);
});

test('steps keep the decimals of the step', async () => {
  const dose = question('dose', { control: 'range', dataType: 'decimal', parameters: 'start=0 end=1 step=0.25' });
  const { answers } = drawControl(dose);
  const more = part(dose, '-increase');
  for (let step = 0; step < 3; step += 1) await press(more);
  enterText(part(dose), '0.');
  // The first press gives the start value. The typed "0." answers 0, yet its point stays in the
  // field so that decimals can follow.
  expect([answers, shownText(dose)]).toEqual([[0, 0.25, 0.5, 0], '0.']);
});

// Focus swaps the grouped text for the plain one, so the added 2 extends the number itself:
// 1234567.5 becomes 1234567.52. The text row stays a string throughout.
test.each([
  ['decimal', 1234567.5, '1.234.567,5', '1234567.5', 1234567.52],
  ['integer', 1234567, '1.234.567', '1234567', 12345672],
  ['text', '1234567', '1.234.567', '1234567', '12345672'],
] as const)('a grouped %s is typed without its separators', async (control, value, grouped, plain, longer) => {
  const money = question('money', { control, appearance: 'thousands-sep' });
  const { answers } = drawControl(money, { value, locale: 'de' });
  expect(shownText(money)).toBe(grouped);
  fireEvent.focus(part(money));
  expect(shownText(money)).toBe(plain);
  enterText(part(money), `${plain}2`);
  expect(answers).toEqual([longer]);
});

test('the national identifier is answered when its field is left, on request, or with the field', () => {
  const id = question(NATIONAL_ID_FIELD, { appearance: 'numbers' });
  const { answers, answerElsewhere, unmount } = drawControl(id);
  enterText(part(id), '12a');
  enterText(part(id), '१23');
  expect([answers, shownText(id)]).toEqual([[], '123']);
  // Typing goes on before the form is rendered again.
  act(() => {
    // The second flush finds nothing left to hand over, so "123" is answered once. The longer text
    // typed right after it must still count as new when the field is left.
    flushPendingAnswers();
    flushPendingAnswers();
    enterText(part(id), '1234');
  });
  fireEvent.blur(part(id));
  expect(answers).toEqual(['123', '1234']);

  // The answer from elsewhere replaces the waiting "5", which is never answered. The emptied field
  // is answered on unmounting, and the flush after that must not repeat it.
  enterText(part(id), '5');
  answerElsewhere('XX34');
  expect(shownText(id)).toBe('XX34');
  enterText(part(id), '');
  unmount();
  expect(answers).toEqual(['123', '1234', undefined]);
  flushPendingAnswers();
  expect(answers).toHaveLength(3);
});

test.each([
  ['time', 'time', '9:3', '09:30'],
  ['datetime', 'dateTime', '2026-07-04T', '2026-07-04T09:30'],
  ['geopoint', 'geopoint', '12.5', '12.5 77.25'],
] as const)('an unfinished %s is reported and is no answer', (control, dataType, half, whole) => {
  const q = question('q', { control, dataType });
  const { answers, draftIssue, unmount } = drawControl(q, { value: whole });
  enterText(part(q), half);
  // The half entry clears the earlier answer but stays in the field, so that it can be finished.
  expect([answers, shownText(q), draftIssue()?.code]).toEqual([[undefined], half, 'type']);
  enterText(part(q), whole);
  expect([answers.at(-1), shownText(q), draftIssue()]).toEqual([whole, whole, undefined]);
  enterText(part(q), half);
  // The report must not outlive its control, or a problem would remain with no field to mend it
  // in.
  unmount();
  expect(draftIssue()).toBeUndefined();
});

test('the phone’s position ends an entry that was begun by hand', async () => {
  const place = question('place', { control: 'geopoint', dataType: 'geopoint' });
  const captureLocation = async () => '12.5 77.25';
  const { answers, draftIssue } = drawControl(place, { platform: { captureLocation } });
  enterText(part(place), '12');
  expect(draftIssue()?.code).toBe('type');
  await press('Get location');
  expect([answers.at(-1), draftIssue()]).toEqual(['12.5 77.25', undefined]);
});

test('a time can be typed on a phone’s number pad, which has no colon', () => {
  const time = question('time', { control: 'time', dataType: 'time' });
  const { answers, draftIssue } = drawControl(time);
  for (const text of ['093', '0930']) enterText(part(time), text);
  expect([answers, shownText(time), draftIssue()]).toEqual([[undefined, '09:30'], '09:30', undefined]);
});

// The three presses meet a failure, an empty result and "A7" in turn. Only the last is answered,
// and the button works again after the other two.
test('a device answers for the field; when it fails, it can be asked again', async () => {
  const code = question('code', { control: 'barcode' });
  const scanBarcode = vi
    .fn(async () => 'A7')
    .mockRejectedValueOnce(new Error('no camera'))
    .mockResolvedValueOnce('');
  const { answers, unmount } = drawControl(code, { platform: { scanBarcode } });
  for (let turn = 0; turn < 3; turn += 1) await press('Scan');
  expect(answers).toEqual(['A7']);
  unmount();

  // With scanBarcode given only through the host and an empty platform beside it, no button is
  // drawn.
  drawControl(code, { host: { platform: { scanBarcode } }, platform: {} });
  expect(screen.queryByRole('button')).toBeNull();
});

test('a rating fills the stars up to the answer', async () => {
  const pain = question('pain', {
    control: 'range',
    dataType: 'number',
    appearance: 'rating',
    parameters: 'start=5 end=1',
  });
  const { answers } = drawControl(pain, { value: 1 });
  await press(screen.getByRole('radio', { name: '3', checked: false }));
  expect(answers).toEqual([3]);
  // The scale runs from 5 down to 1, so stars fill by value and not by position: for the answer 3,
  // the stars 3, 2 and 1 are filled.
  expect(screen.getAllByRole('radio').map((star) => star.textContent)).toEqual(['☆', '☆', '★', '★', '★']);
});
