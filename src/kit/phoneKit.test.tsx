import { fireEvent, render, renderHook, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { shown } from '../platform/dialogs.node';
import { pressBack } from '../platform/input.node';
import { ConfirmDialog } from './ConfirmDialog';
import { Checkbox, MenuChoiceRow, RemovableChip } from './choices';
import { Icon, icons, sectionIcon } from './icons';
import { Button, ChoiceRow, PasswordInput, SegmentedControl, TextField } from './phone/phoneControls';
import { Card, DetailsChip, ListRow, Notice } from './phone/phoneLists';
import { Screen, stateLabel } from './phone/ui';
import { ShellContext, type ShellContextValue, useShell } from './shellContext';

// Disabled controls take no pointer, which is what the tests try.
const user = userEvent.setup({ pointerEventsCheck: 0 });

test('a busy button keeps its name and takes no presses', async () => {
  const onPress = vi.fn();
  const { rerender } = render(<Button label="Send" onPress={onPress} loading />);
  // The name is still "Send" while the button is busy, so the loading state must not replace the
  // label for screen readers.
  const button = screen.getByRole('button', { name: 'Send', busy: true });
  await user.click(button);
  expect(onPress).not.toHaveBeenCalled();

  rerender(<Button label="Send" onPress={onPress} />);
  await user.click(screen.getByRole('button', { busy: false }));
  expect(onPress).toHaveBeenCalledTimes(1);

  // Giving `selected`, even as false, turns the button into a tab.
  rerender(<Button label="Send" selected={false} />);
  screen.getByRole('tab', { name: 'Send', selected: false });
});

test('a field goes on being filled in while its screen scrolls', () => {
  render(
    <SafeAreaProvider>
      <Screen title="Register">
        <TextField accessibilityLabel="Name" />
      </Screen>
    </SafeAreaProvider>,
  );
  const field = screen.getByRole('textbox', { name: 'Name' });
  field.focus();
  // Scrolls every ancestor in turn, so the test does not depend on which of them is the scroll
  // view. If a scroll dismissed the keyboard by taking the focus, the last line would fail.
  for (let node = field.parentElement; node; node = node.parentElement) fireEvent.scroll(node);
  expect(document.activeElement).toBe(field);
});

test('choices tell their state and are made by touch and by keyboard, once each', async () => {
  const choose = vi.fn();
  const { rerender } = render(<Checkbox label="I agree" checked={false} onChange={choose} />);
  await user.click(screen.getByRole('checkbox', { name: 'I agree', checked: false }));
  // The click has left the focus on the checkbox, so the space key reaches it. The `checked` prop
  // is still false, since nothing rerendered, which is why both calls report true.
  await user.keyboard(' ');
  expect(choose.mock.calls).toEqual([[true], [true]]);

  rerender(<Checkbox label="I agree" hideLabel checked disabled onChange={choose} />);
  await user.click(screen.getByRole('checkbox', { name: 'I agree', checked: true }));
  // Still the two calls from before: the disabled box added none. Its name is found although the
  // label is hidden.
  expect(choose).toHaveBeenCalledTimes(2);

  const options = [
    { value: 'en', label: 'English' },
    { value: 'hi', label: 'हिन्दी', language: 'hi-IN' },
  ];
  rerender(<SegmentedControl options={options} value="hi" onChange={choose} accessibilityLabel="Language" />);
  const chosen = screen.getByRole('radio', { name: 'हिन्दी', checked: true });
  expect(chosen.lang).toBe('hi-IN');
  // Pressing the option that is already chosen reports it again, so callers have to cope with an
  // unchanged value.
  await user.click(chosen);
  expect(choose).toHaveBeenLastCalledWith('hi');

  rerender(<ChoiceRow role="checkbox" label="Female" secondaryLabel="महिला" selected onPress={choose} />);
  // The second label is part of the name, joined with a comma.
  screen.getByRole('checkbox', { name: 'Female, महिला', checked: true });

  rerender(<MenuChoiceRow role="menuitem" label="English" detail="Reviewed" selected onPress={choose} />);
  expect(screen.getByRole('menuitem', { name: 'English', current: true })).toHaveProperty('tagName', 'DIV');

  rerender(<RemovableChip label="Mine" removeLabel="Remove Mine" onRemove={choose} />);
  screen.getByRole('button', { name: 'Remove Mine' });
});

test('a password is hidden until the user asks to see it', async () => {
  render(<PasswordInput accessibilityLabel="Password" defaultValue="secret" />);
  const field = screen.getByLabelText('Password');
  expect(field).toHaveProperty('type', 'password');
  await user.click(screen.getByRole('button', { name: 'Show password' }));
  expect(field).toHaveProperty('type', 'text');
  await user.click(screen.getByRole('button', { name: 'Hide password' }));
  expect(field).toHaveProperty('type', 'password');
});

test('list rows read out everything they show', async () => {
  const open = vi.fn();
  // Three rows for three cases: one that opens something, one with an empty value and no handler,
  // and one that is disabled.
  render(
    <Card grouped label="Work" footer="Synced today">
      <ListRow label="Unsent" secondary="Interviews" value="0" onPress={open} />
      <ListRow label="Server" value="" />
      <ListRow disabled label="Security" onPress={open} />
    </Card>,
  );
  screen.getByRole('heading', { name: 'Work' });
  screen.getByText('Synced today');
  // The value "0" has to be in the name; a check for truthy numbers instead of strings would lose
  // it.
  await user.click(screen.getByRole('button', { name: 'Unsent, Interviews, 0' }));
  await user.click(screen.getByRole('button', { name: 'Security' }));
  expect(open).toHaveBeenCalledTimes(1);
  // The disabled row still counts as a button, while the row without `onPress` does not.
  expect(screen.getAllByRole('button')).toHaveLength(2);
});

test('urgent notices interrupt, and a server code can be passed on', async () => {
  render(
    <>
      <Notice tone="error">Not saved</Notice>
      <Notice>Saved {3} answers</Notice>
      <DetailsChip code="" />
      <DetailsChip code="E-47" />
    </>,
  );
  // Finding exactly one alert also proves that the notice with the default tone is not one.
  expect(screen.getByRole('alert').textContent).toBe('Not saved');
  // The message comes as three children, two strings and a number, and has to end up in a single
  // text element to be found like this.
  screen.getByText('Saved 3 answers');
  // The empty code draws no chip.
  await user.click(screen.getByRole('button', { name: 'Details E-47: tap to copy or share' }));
  expect(shown.at(-1)).toEqual({ kind: 'share', what: 'E-47' });
});

test('a dialog is left by its buttons and by the back key, and never closes itself', async () => {
  const [confirm, cancel] = [vi.fn(), vi.fn()];
  // Later props override the defaults, so each step names just what differs.
  const dialog = (props: object) => (
    <ConfirmDialog title="Delete?" confirmLabel="Delete" onConfirm={confirm} onCancel={cancel} {...props} />
  );
  const { rerender } = render(dialog({ confirmDisabled: true }));
  await user.click(screen.getByRole('button', { name: 'Delete' }));
  expect(confirm).not.toHaveBeenCalled();
  await user.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(cancel).toHaveBeenCalledTimes(1);

  rerender(dialog({ cancelLabel: null }));
  // A null label removes the cancel button, but the back key below still has to cancel, which
  // brings the count from 1 to 2.
  expect(screen.getAllByRole('button')).toHaveLength(1);
  pressBack();
  expect(cancel).toHaveBeenCalledTimes(2);
  // The button is still there after cancelling by key: closing is up to the caller, who has not
  // rerendered the dialog without it.
  await user.click(screen.getByRole('button', { name: 'Delete' }));
  expect(confirm).toHaveBeenCalledTimes(1);
  screen.getByRole('heading', { name: 'Delete?' });
});

test('a screen publishes its title and renders it only where the shell does not', () => {
  const titles = new Map<object, string>();
  // Read outside any provider, this is the context's default value; the shells below change only
  // what the test is about.
  const alone = renderHook(() => useShell()).result.current;
  const shell = (titleInBar: boolean): ShellContextValue => ({
    ...alone,
    titleInBar,
    publishTitle: publish,
  });
  // Acts as the shell's register of titles, one for each key. It is the same function in every
  // render, so Screen's effects run again only when the title changes.
  const publish = (key: object, title: string | null | undefined) => {
    if (title) titles.set(key, title);
    else titles.delete(key);
  };
  const draw = (value: ShellContextValue, children: ReactNode) => (
    <SafeAreaProvider>
      <ShellContext value={value}>{children}</ShellContext>
    </SafeAreaProvider>
  );
  const lead = <Text>lead</Text>;
  const { rerender, unmount } = render(draw(shell(false), <Screen title="Deaths" lead={lead} />));
  screen.getByRole('heading', { name: 'Deaths' });
  screen.getByText('lead');

  // A screen that does not scroll leaves out its lead. The title row is still drawn without its
  // title, because the header action needs it.
  rerender(draw(shell(true), <Screen title="My deaths" lead={lead} scroll={false} headerAction={<Text>Add</Text>} />));
  expect(screen.queryByRole('heading')).toBeNull();
  expect(screen.queryByText('lead')).toBeNull();
  screen.getByText('Add');
  // The rerendered screen keeps its key, so the new title replaces "Deaths" instead of standing
  // beside it.
  expect([...titles.values()]).toEqual(['My deaths']);

  // The immersive variant draws neither title nor lead, even though this shell leaves the title to
  // the screen, yet it still publishes the title and keeps the footer.
  rerender(draw(shell(false), <Screen title="Photo" variant="immersive" footer={<Text>Done</Text>} />));
  expect(screen.queryByRole('heading')).toBeNull();
  screen.getByText('Done');
  expect([...titles.values()]).toEqual(['Photo']);
  unmount();
  // On unmounting, the screen publishes null under its key, which removes the entry.
  expect(titles.size).toBe(0);
});

test('names without a picture or a text of their own', () => {
  expect(sectionIcon('fa-lungs').android).toBe('pulmonology');
  // A missing, empty or unknown name gets the folder, and so does a known one in capitals, since
  // the lookup is case-sensitive.
  for (const name of [undefined, '', 'fa-stethoscope', 'FA-LUNGS']) {
    expect(sectionIcon(name).android).toBe('folder_open');
  }
  render(<Icon name={icons.lock} color="red" accessibilityLabel="Locked" />);
  screen.getByRole('img', { name: 'Locked' });
  // A state without a translation is shown as it came, so a state unknown to the app never appears
  // as a raw translation key.
  expect([stateLabel('in_progress'), stateLabel('teleported')]).toEqual(['In progress', 'teleported']);
});

test('a field still tells its caller about focus', async () => {
  const [focus, blur] = [vi.fn(), vi.fn()];
  render(<TextField accessibilityLabel="Name" onFocus={focus} onBlur={blur} />);
  await user.click(screen.getByLabelText('Name'));
  // Tabbing away takes the focus off the field and so causes the blur.
  await user.tab();
  expect([focus.mock.calls.length, blur.mock.calls.length]).toEqual([1, 1]);
});
