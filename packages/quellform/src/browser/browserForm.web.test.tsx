/** The form as a browser page renders it: the page's own fields, and its history. */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { WhoVaForm } from '../browser';
import type { DateInputHandle } from '../controls/types';
import { drawForm, heading, press, testStore, type } from '../testing/form';
import { questionnaire } from '../testing/questionnaire';
import { DateInput } from './fields';
import { navigation } from './navigation';

/**
 * Two sections with a date in each: a full one limited to today or earlier, and one of month and
 * year.
 */
const interview = questionnaire({
  first: { name: {}, born: { control: 'date', constraint: '. <= today()' } },
  second: { when: { control: 'date', appearance: 'month-year' } },
});

const value = (testID: string) => (screen.getByTestId(testID) as HTMLInputElement).value;

// The state of a foreign router lies in the history entry before each test, so a test can see
// whether the form keeps it.
beforeEach(() => history.replaceState({ router: 7 }, ''));

// The lists and the typed fields feed one answer: 5, 03 and 2020 become 2020-03-05, and the day
// picked later replaces it and is written back into the fields as 05.
test('a date is typed, chosen from lists, or picked in a calendar', async () => {
  const { session } = await drawForm(interview, {}, WhoVaForm);
  type('born-day', '5');
  type('born-month', '03');
  type('born-year', '2020');
  expect(session.data.born).toBe('2020-03-05');
  await press('question-born-calendar');
  const calendar = within(screen.getByRole('dialog', { name: 'born' }));
  // Months count from 0 in the list, so 6 is July.
  fireEvent.change(calendar.getByRole('combobox', { name: 'Month' }), { target: { value: '6' } });
  fireEvent.click(calendar.getByRole('button', { name: 'Sunday, July 5, 2020' }));
  expect([session.data.born, value('question-born-day'), screen.queryByRole('dialog')]).toEqual([
    '2020-07-05',
    '05',
    null,
  ]);
});

// The part that is lacking differs, and so does the pattern in the message: one asks for a day,
// the other for month and year alone.
test.each([
  ['no-calendar', 'day', 'Enter the date as DD-MMM-YYYY, for example 16-Jul-1986'],
  ['month-year', 'month', 'Enter the date as MMM-YYYY, for example Jul-1986'],
])('nobody goes on from a "%s" date that lacks its %s', async (appearance, part, message) => {
  const dates = questionnaire({ first: { born: { control: 'date', appearance } }, second: { name: {} } });
  await drawForm(dates, { initialData: { born: '2020-07-01' } }, WhoVaForm);
  type(`born-${part}`, '');
  // Emptying a part brings no message by itself; it appears when the person tries to go on.
  expect(screen.queryByRole('alert')).toBeNull();
  await press('Next');
  expect([heading(), screen.getByRole('alert').textContent]).toEqual(['first', message]);
  type(`born-${part}`, '02');
  await press('Next');
  expect(heading()).toBe('second');
});

test('the page has its own fields for times', async () => {
  const times = questionnaire({ first: { at: { control: 'time', dataType: 'time' } } });
  const { session } = await drawForm(times, {}, WhoVaForm);
  type('at', '07:30');
  expect([(screen.getByTestId('question-at') as HTMLInputElement).type, session.data.at]).toEqual(['time', '07:30']);
});

// The numbers are the days that can be pressed and the days marked as chosen. From 10 to 20
// February, both included, are 11 days; 30 February marks none, and the limit of the 29th leaves
// the whole leap month open.
test.each<[string, object, open: number, chosen: number]>([
  ['a read-only field opens no calendar', { readOnly: true }, 0, 0],
  ['no day outside the limits can be picked', { min: '2020-02-10', max: '2020-02-20' }, 11, 1],
  ['a day that does not exist is no choice', { value: '2020-02-30', max: '2020-02-29' }, 29, 0],
])('%s', (_, props, open, chosen) => {
  let picker = null as DateInputHandle | null;
  render(
    <DateInput
      accessibilityLabel="Born"
      value="2020-02-15"
      onChangeText={() => {}}
      ref={(handle) => {
        picker = handle;
      }}
      {...props}
    />,
  );
  // The calendar is opened through the handle, as there is no button outside the field in this
  // test.
  act(() => picker?.showPicker());
  // The day number in the pattern keeps out the buttons that change the month, whose labels have
  // only month and year.
  const days = screen.queryAllByRole('button', { name: /February \d+, 2020/ }) as HTMLButtonElement[];
  expect(days.filter(({ disabled }) => !disabled)).toHaveLength(open);
  expect(days.filter((day) => day.getAttribute('aria-pressed') === 'true')).toHaveLength(chosen);
});

// The answers come back from the draft store, which both renderings share; the history entry tells
// only which section to open.
test('the history entry holds the place and no answers, and a reload returns there', async () => {
  const store = testStore();
  const { unmount } = await drawForm(interview, { draftStore: store }, WhoVaForm);
  type('name', 'Asha');
  await press('Next');
  const place = { instrumentId: 'test', draftId: 'draft', currentSection: 'second', view: 'form' };
  // The router's own key must survive beside the form's, and the exact comparison would fail if
  // the name typed above had got in.
  expect(history.state).toEqual({ router: 7, __whoVaFormNavigation: place });
  unmount();
  const { session } = await drawForm(interview, { draftStore: store }, WhoVaForm);
  expect([heading(), session.data.name]).toEqual(['second', 'Asha']);
});

test('the browser is not asked to write its history with every keystroke', async () => {
  await drawForm(interview, {}, WhoVaForm);
  // Watching starts after the form is drawn, so whatever it writes while opening does not count.
  const written = vi.spyOn(history, 'replaceState');
  onTestFinished(() => written.mockRestore());
  for (const text of ['A', 'As', 'Ash', 'Asha']) type('name', text);
  expect(written).not.toHaveBeenCalled();
});

// The last entry has the right key and text in every field, but its view is not one the form
// knows.
test.each([
  null,
  'text',
  { __whoVaFormNavigation: { instrumentId: 'a', draftId: 'b', currentSection: 'c', view: 'x' } },
])('a foreign history entry %j names no place', (state) => {
  history.replaceState(state, '');
  expect(navigation.read()).toBeUndefined();
});
