/*
 * Renders the desk controls and the menu select and finds them by role, name and state, as a
 * screen reader would. Menu placement and chart colours are plain functions, tested by numbers
 * alone. A bare getByRole serves as an assertion, since it throws when nothing matches.
 */
import { render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { ui } from '../theme/theme';
import { Alert, Button, chartFor, RadioRow } from './formKit';
import { MenuSelect, menuTop } from './MenuSelect';

// Disabled controls take no pointer, which is what the tests try.
const user = userEvent.setup({ pointerEventsCheck: 0 });

test('a menu opens below its field, else above, else as low as it can', () => {
  const field = (y: number) => ({ x: 0, y, width: 100, height: 40 });
  // The field's bottom edge at 140 plus a space of 4 gives 144. From 700 a menu of 300 would pass
  // the window's 800, so it goes above: 700 - 4 - 300 = 396.
  expect(menuTop(field(100), 300, 800)).toBe(144);
  expect(menuTop(field(700), 300, 800)).toBe(396);
  expect(menuTop(field(400), 500, 800, 24, 48)).toBe(244);
  expect(menuTop(field(400), 900, 800, 24, 48)).toBe(32);
});

test('choosing closes the menu and tells the value; turning back tells nothing', async () => {
  const select = vi.fn();
  const options = ['1976', '1977', '1978'].map((value) => ({ value, label: value }));
  render(
    <SafeAreaProvider>
      <MenuSelect triggerLabel="Year" valueText="1977" options={options} selected="1977" onSelect={select} />
    </SafeAreaProvider>,
  );
  const field = screen.getByRole('button', { name: 'Year', expanded: false });
  await user.click(field);
  expect(screen.getAllByRole('menuitem')).toHaveLength(3);
  screen.getByRole('menuitem', { name: '1977', current: true });
  await user.click(screen.getByRole('button', { name: 'Close menu' }));
  expect(screen.queryByRole('menu')).toBeNull();
  expect(select).not.toHaveBeenCalled();

  // The field found before the first round is still the mounted one, so it can be pressed again.
  await user.click(field);
  await user.click(screen.getByRole('menuitem', { name: '1978' }));
  expect(screen.queryByRole('menu')).toBeNull();
  expect(select.mock.calls).toEqual([['1978']]);
});

test('desk controls tell their state', async () => {
  const press = vi.fn();
  render(
    <>
      <Button loading label="Save" onPress={press} accessibilityState={{ expanded: true }} />
      <RadioRow selected label="Female" onPress={press} />
      <Alert variant="destructive">Lost</Alert>
      <Alert variant="outline">Fine</Alert>
    </>,
  );
  await user.click(screen.getByRole('button', { name: 'Save', busy: true, expanded: true }));
  expect(press).not.toHaveBeenCalled();
  screen.getByRole('radio', { name: 'Female', checked: true });
  // Only the destructive alert takes the role by itself; the outline one has none and isn't found.
  expect(screen.getAllByRole('alert').map((alert) => alert.textContent)).toEqual(['Lost']);
});

test('chart colours go round', () => {
  const { chart, chartPart2 } = ui.light;
  // With five colours -1 wraps to 4 and 7 to 2. For the second part the index doesn't count.
  expect([chartFor(ui.light, -1, false), chartFor(ui.light, 7, false), chartFor(ui.light, 1, true)]).toEqual([
    chart[4],
    chart[2],
    chartPart2,
  ]);
});
