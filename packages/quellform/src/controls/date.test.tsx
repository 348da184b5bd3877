/*
 * Checks how dates are entered, limited and shown in each form of the date control. The host
 * elements passed to drawControl decide which form appears: separate parts, lists, a stepper,
 * plain text or the device's calendar. Each test changes fields and then compares the collected
 * answers with the draft issue, which tells of an entry that could not become an answer. The two
 * often move apart, since a refused entry may leave the earlier answer standing.
 */
import { screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { useImperativeHandle } from 'react';
import { drawControl, enterText, part, press, Select, shownText } from '../testing/controls';
import { question } from '../testing/questionnaire';
import { formatDateAnswer } from './dateText';
import type { DateInputElementProps } from './types';

/**
 * Has no appearance and no constraint, so the host alone decides how it is drawn.
 */
const born = question('born', { control: 'date' });

// Follows one date through entry, correction, clearing and an answer from elsewhere.
test('day, month and year make a date once they are one', async () => {
  const { answers, draftIssue, answerElsewhere } = drawControl(born);
  enterText(part(born, '-day'), '5');
  // A day alone answers undefined but raises no issue, because the entry is not complete yet.
  expect([answers, draftIssue()]).toEqual([[undefined], undefined]);
  // The Devanagari digits become "31". Two digits fill the day and move the focus on, so the next
  // keys land in the month and then in the year without a tab.
  await userEvent.type(part(born, '-day'), '{Backspace}३१');
  await userEvent.keyboard('022023');
  // All parts are full, but 31 February is no date, so there is an issue and no answer.
  expect(answers.at(-1)).toBeUndefined();
  expect(draftIssue()).toMatchObject({
    code: 'type',
    message: 'Enter the date as DD-MMM-YYYY, for example 16-Jul-1986',
  });
  enterText(part(born, '-day'), '28');
  expect([answers.at(-1), draftIssue()]).toEqual(['2023-02-28', undefined]);

  enterText(part(born, '-day'), '');
  // Emptying the day withdraws the answer and leaves the other parts as they were typed.
  expect([answers.at(-1), shownText(born, '-year')]).toEqual([undefined, '2023']);
  // An answer set from outside replaces the typed parts, and an undefined one empties them.
  answerElsewhere('2020-01-02');
  expect(['-day', '-month', '-year'].map((suffix) => shownText(born, suffix))).toEqual(['02', '01', '2020']);
  answerElsewhere(undefined);
  expect(shownText(born, '-year')).toBe('');
});

/**
 * The handle that the date field below exposes; its mocks count how often the calendar was opened
 * or focused.
 */
const calendar = { showPicker: vi.fn(), focus: vi.fn() };
const DateInput = ({ ref, value, onChangeText, min, max, testID }: DateInputElementProps) => {
  useImperativeHandle(ref, () => calendar);
  return <input {...{ value, min, max }} data-testid={testID} onChange={(event) => onChangeText(event.target.value)} />;
};

test('a browser’s calendar answers too, or takes the focus where it cannot open', async () => {
  // Only the first opening fails, so two presses make two attempts and one fall back to focus.
  calendar.showPicker.mockImplementationOnce(() => {
    throw new Error('not allowed');
  });
  const q = question('born', { control: 'date', constraint: ". >= date('1915-01-01')" });
  const { answers } = drawControl(q, { host: { DateInput, Select } });
  const open = screen.getByRole('button', { name: 'Open calendar' });
  await press(open);
  await press(open);
  expect([calendar.showPicker.mock.calls.length, calendar.focus.mock.calls.length]).toEqual([2, 1]);
  expect((part(q) as HTMLInputElement).min).toBe('1915-01-01');
  enterText(part(q), '2024-02-29');
  // Changing the month keeps the day and year that the calendar filled in, so 29 February becomes
  // 29 March. Choosing a month also moves the focus to the year.
  enterText(screen.getByRole('combobox', { name: 'Month' }), '03');
  expect(answers).toEqual(['2024-02-29', '2024-03-29']);
  expect(document.activeElement).toBe(part(q, '-year'));
});

// June 2024 lies after the bound of 15 March 2024, so choosing 2024 empties the month and raises
// an issue, while the old answer of June 2023 is not replaced.
test('month and year stay within the constraint', async () => {
  const q = question('died', { control: 'date', appearance: 'month-year', constraint: ". <= date('2024-03-15')" });
  const { answers, draftIssue, unmount } = drawControl(q, { value: '2023-06-01', host: { PartialSelect: Select } });
  const year = screen.getByRole('combobox', { name: 'Year' });
  const month = screen.getByRole('combobox', { name: 'Month' });
  enterText(year, '2024');
  expect([answers, shownText(q, '-month'), draftIssue()?.code]).toEqual([[], '', 'constraint']);
  // For 2024 the list ends at March, the last month whose first day the constraint allows.
  expect([...(month as HTMLSelectElement).options].map(({ text }) => text)).toEqual([
    'Select date',
    'Jan',
    'Feb',
    'Mar',
  ]);
  enterText(month, '02');
  expect([answers, draftIssue()]).toEqual([['2024-02-01'], undefined]);
  enterText(month, '');
  // Emptying the month withdraws the answer but keeps the year.
  expect([answers.at(-1), shownText(q, '-year')]).toEqual([undefined, '2024']);
  unmount();
});

// A year is answered as its first of January, so 2000 becomes 2000-01-01, which lies before the
// bound of 1 May.
test('the old year can be chosen again after another one was refused', () => {
  const q = question('died', { control: 'date', appearance: 'year', constraint: ". >= date('2000-05-01')" });
  const { answers, draftIssue } = drawControl(q, { value: '2020-01-01', host: { PartialSelect: Select, Select } });
  enterText(part(q, '-year'), '2000');
  // A browser's list tells of no choice of what it shows already.
  expect([answers, draftIssue()?.code, shownText(q, '-year')]).toEqual([[], 'constraint', '']);
  // The list was left blank after the refusal, so picking the old year counts as a change and
  // clears the issue.
  enterText(part(q, '-year'), '2020');
  expect([answers, draftIssue()]).toEqual([['2020-01-01'], undefined]);
});

test('a phone steps through the years, from the newest', async () => {
  // The bounds leave 2023 and 2024 as years to step through; the last condition then refuses 2023
  // by itself.
  const constraint = ". <= date('2024-03-15') and . >= date('2023-01-01') and . != date('2023-01-01')";
  const q = question('year', { control: 'date', appearance: 'year', constraint });
  const { answers, draftIssue, unmount } = drawControl(q, { host: { PartialSelect: Select } });
  // With no answer yet, the first step down lands on 2024, the newest year allowed.
  await press('Decrease');
  expect(answers).toEqual(['2024-01-01']);
  await press('Increase');
  await press('Decrease');
  // Stepping up from the newest year changes nothing. Stepping down reaches 2023, which is
  // refused, so the answer stays and only the issue appears.
  expect([answers, draftIssue()?.code]).toEqual([['2024-01-01'], 'constraint']);
  unmount();
  // A control that leaves the page takes its issue with it.
  expect(draftIssue()).toBeUndefined();
});

// Each row gives the appearance, an unfinished entry, the finished one and the date it answers; a
// missing day or month counts as the first.
test.each([
  ['year', '202', '2024', '2024-01-01'],
  ['month-year', '2024-1', '2024-11', '2024-11-01'],
])('without drop-downs, "%s" is typed', (appearance, half, whole, date) => {
  const q = question('q', { control: 'date', appearance });
  const { answers, draftIssue } = drawControl(q);
  enterText(part(q), half);
  expect([answers, shownText(q), draftIssue()?.code]).toEqual([[undefined], half, 'type']);
  enterText(part(q), whole);
  // The extra letter is dropped from the text and brings no further answer.
  enterText(part(q), `${whole}x`);
  expect([answers, shownText(q), draftIssue()]).toEqual([[undefined, date], whole, undefined]);
});

test('the device’s calendar answers, and a failure or a dismissal changes nothing', async () => {
  // The first call fails, the second is dismissed without a date, and those after them return one.
  const pickDate = vi
    .fn(async () => '2024-02-29' as string | undefined)
    .mockRejectedValueOnce(new Error('no dialog'))
    .mockResolvedValueOnce(undefined);
  const { answers } = drawControl(born, {
    value: '2024-01-02',
    host: { platform: { pickDate } },
    platform: {},
    themed: true,
  });
  const button = screen.getByRole('button', { name: 'born, 02-Jan-2024' });
  // Three presses meet the three outcomes in turn, and only the last one answers. The button has
  // to become usable again after each of them.
  for (let turn = 0; turn < 3; turn += 1) await press(button);
  expect(answers).toEqual(['2024-02-29']);
  expect(pickDate).toHaveBeenCalledWith(born, {}, '2024-01-02');
  // The answer has come back as the value, so the same button now reads the new date.
  expect(button.textContent).toContain('29-Feb-2024');
});

// The stored answer is a whole date in all three cases; the appearance only decides how much of it
// is read out.
test.each([
  ['no-calendar', '01-Mar-2024'],
  ['month-year', 'Mar-2024'],
  ['year', '2024'],
])('an answer to a "%s" question reads %s', (appearance, expected) => {
  expect(formatDateAnswer(question('died', { control: 'date', appearance }), '2024-03-01', 'en')).toBe(expected);
});
