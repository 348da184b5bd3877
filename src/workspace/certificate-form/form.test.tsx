/*
 * Tests the form's pure helpers directly and its fields through the rendered page. The helper
 * tests cover column counts, shared intervals and the estimated age. The date tests need an owner
 * that stores each report and hands it back, which `showDate` plays, while `choose` works the
 * menus. The text and search tests just record the calls they get.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { appendCondition, setField, withInterval } from './certificateEdits';
import { choiceColumns } from './choiceColumns';
import { DateField } from './DateField';
import { bindField, TextField } from './fields';
import { SearchBox } from './SearchBox';

/**
 * The longest label has 10 characters, so a row needs 10 × 8.5 + 62 = 147 pixels.
 */
const YES_NO = ['Not stated', 'Yes', 'No', 'Unknown'];

// At 600 four columns are too narrow, and three would leave one option alone, hence 2. At 200 two
// columns get at most 100 each, too little even for the single word "Unknown", hence 1. The long
// label doesn't fit half of 900 whole, but its longest word does, so it may wrap in 2 columns.
test.each([
  [1280, YES_NO, 0, 4],
  [1280, YES_NO, 800, 4],
  [1280, YES_NO, 600, 2],
  [1280, [...YES_NO, 'More'], 0, 3],
  [1280, ['School, other institution, public administration area', 'Farm'], 900, 2],
  [360, YES_NO, 340, 2],
  [360, YES_NO, 200, 1],
])('in a window of %i, %j within %i get %i columns', (width, labels, measured, columns) => {
  expect(choiceColumns(width, labels, measured)).toBe(columns);
});

test('the conditions of a line share its interval', () => {
  const line = appendCondition(withInterval({ Conditions: [{ Text: 'a' }] }, 'P2D'), { Text: 'b' });
  expect(line.Conditions.map(({ Interval }) => Interval)).toEqual(['P2D', 'P2D']);
  // The strict comparison also fails on an `Interval` key that is present but undefined.
  expect(withInterval(line, '')).toStrictEqual({ Conditions: [{ Text: 'a' }, { Text: 'b' }] });
});

test('a changed date gives the age, and an emptied section goes', () => {
  const died = { AdministrativeData: { DateDeath: '2024-05-01', EstimatedAge: 'P3D' } };
  // A bare year of birth is enough: 1980 to 2024 gives 44 years, which replaces the stored three
  // days.
  expect(setField(died, 'AdministrativeData', 'DateBirth', '1980').AdministrativeData?.EstimatedAge).toBe('P44Y');
  expect(setField({ Surgery: { Reason: 'a' } }, 'Surgery', 'Reason', '')).toStrictEqual({});
});

test('a newborn keeps its age when the date of birth is cut to the month or the year', () => {
  const AdministrativeData = { DateBirth: '2023-12-30', DateDeath: '2024-01-02', EstimatedAge: 'P3D' };
  // The stored "2023-12-30" begins with "2023-12-" and with "2023-", so `setField` takes both as
  // cuts and leaves the age alone.
  for (const cut of ['2023-12', '2023'])
    expect(setField({ AdministrativeData }, 'AdministrativeData', 'DateBirth', cut)).toStrictEqual({
      AdministrativeData: { ...AdministrativeData, DateBirth: cut },
    });
});

test('a line break alone is no text', () => {
  const onChange = vi.fn();
  const sections = { certificate: {}, provenance: null, warns: {}, onChange };
  render(<TextField {...bindField(sections, 'Surgery', 'Reason')} label="Reason" multiline />);
  // The mock stores nothing, so the field is still empty at the second change. That text keeps its
  // leading line break, because trimming decides whether there is text but isn't applied to it.
  for (const value of ['\n', '\nFall']) fireEvent.change(screen.getByLabelText('Reason'), { target: { value } });
  expect(onChange.mock.calls.map(([, , value]) => value)).toEqual([undefined, '\nFall']);
});

/**
 * The returned array is filled later, as `store` runs, so tests read it after their last action.
 * `store` renders the field again with what it reported; without that, the value would stay at
 * `initial`.
 */
function showDate(initial: string, precision: boolean) {
  const reported: string[] = [];
  const field = (value: string) => (
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <DateField label="Born" value={value} precision={precision} onChange={store} />
    </SafeAreaInsetsContext>
  );
  const { rerender } = render(field(initial));
  function store(value: string) {
    reported.push(value);
    rerender(field(value));
  }
  return reported;
}

/**
 * The option is awaited because the menu's content may appear after the click.
 */
async function choose(menu: string, option: string) {
  fireEvent.click(screen.getByLabelText(menu));
  fireEvent.click(await screen.findByLabelText(`${menu}: ${option}`));
}

test('a date narrows to its year; a month chosen before its year stays shown', async () => {
  // The menu counts back from the current year, so a fixed year would drop out of the list some
  // day.
  const year = String(new Date().getFullYear());
  const reported = showDate('1890-04-17', true);
  await choose('Born precision', 'Year');
  await choose('Born precision', 'Year-Month');
  await choose('Born month', 'Feb');
  screen.getByText('Feb');
  await choose('Born year', year);
  // In order: the cut to the year, the switch to a month that "1890" can't supply, February
  // without a year, and the complete month.
  expect(reported).toEqual(['1890', '', '', `${year}-02`]);
});

test('a stored partial date is replaced only by a full one', () => {
  const reported = showDate('2019-06', false);
  fireEvent.change(screen.getByLabelText('Born'), { target: { value: '2019-06-3' } });
  screen.getByText('Enter a full date as YYYY-MM-DD.');
  fireEvent.change(screen.getByLabelText('Born'), { target: { value: '2019-06-30' } });
  expect(reported).toEqual(['2019-06-30']);
  // The editor of full dates has taken the place of the text input, and it shows as a button.
  screen.getByRole('button', { name: 'Born' });
});

test('a search that opens between two words hands on the blank after the first', () => {
  // Just the two timer functions are faked; everything else keeps running on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const onOpen = vi.fn();
  render(<SearchBox label="Search" iconLabel="Open" onOpen={onOpen} />);
  // The first text opens the picker after the pause and empties the box. Three blanks trim to
  // nothing, which is below the minimum, so no timer starts and the second call comes from the
  // click on the icon.
  for (const text of [' head ', '   ']) {
    fireEvent.change(screen.getByLabelText('Search'), { target: { value: text } });
    act(() => void vi.advanceTimersByTime(500));
  }
  fireEvent.click(screen.getByLabelText('Open'));
  expect(onOpen.mock.calls).toEqual([['head '], ['']]);
});
