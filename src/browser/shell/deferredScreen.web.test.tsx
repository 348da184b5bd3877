import { act, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { PRACTICE } from '../../../practice-server/accounts';
import { openBrowserApp } from '../../testing/testBrowserApp';
import { type BrowserAppState, BrowserStateContext } from '../session/appState';
import { deferred } from './DeferredScreen';

const NO_INSETS = { frame: { x: 0, y: 0, width: 360, height: 740 }, insets: { top: 0, right: 0, bottom: 0, left: 0 } };

test('a page keeps what was typed for its user and nothing for the next one', async () => {
  const Page = deferred(async () => () => <input aria-label="Search" />);
  const pageOf = (sessionGeneration: number) => (
    <SafeAreaProvider initialMetrics={NO_INSETS}>
      <BrowserStateContext value={{ sessionGeneration, ready: false } as BrowserAppState}>
        <Page />
      </BrowserStateContext>
    </SafeAreaProvider>
  );
  const { rerender } = await act(async () => render(pageOf(0)));
  const search = () => screen.getByLabelText<HTMLInputElement>('Search');
  await userEvent.type(search(), 'Kamala');
  rerender(pageOf(0));
  expect(search().value).toBe('Kamala');
  rerender(pageOf(1));
  expect(search().value).toBe('');
});

test('a field keeps the focus when the tablet is turned', async () => {
  const width = vi.spyOn(document.documentElement, 'clientWidth', 'get');
  onTestFinished(() => width.mockRestore());
  const turn = (to: number) => {
    width.mockReturnValue(to);
    fireEvent(window, new Event('resize'));
  };
  turn(1100);
  openBrowserApp('/users', PRACTICE.administrator);
  const search = await screen.findByLabelText('Search users');
  search.focus();
  turn(760);
  await screen.findByRole('button', { name: 'Open menu' });
  expect(document.activeElement).toBe(search);
});
