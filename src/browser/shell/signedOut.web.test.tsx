import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { t } from '../../language/i18n';
import { isOffline } from '../../server/network';
import { openBrowserApp, press } from '../../testing/testBrowserApp';

test.each(['/collection', '/death-registration?view=mine'])(
  'on %s a new sign-in brings the lists without a press on "Refresh"',
  async (page) => {
    const { state } = openBrowserApp(page, PRACTICE.interviewer);
    const refresh = await screen.findByRole('button', { name: 'Refresh' });
    await waitFor(() => expect(refresh.getAttribute('aria-disabled')).not.toBe('true'));
    const sessions = [...state.sessions];
    state.sessions.clear();
    await press('Refresh');
    await screen.findAllByText(t('serverUnauthorized'));

    for (const [token, session] of sessions) state.sessions.set(token, session);
    fireEvent.focus(window);
    await waitFor(() => expect(screen.queryAllByText(t('serverUnauthorized'))).toEqual([]));
  },
);

test('new terms are accepted in another tab, and then the page goes on', async () => {
  const { state } = openBrowserApp('/coding', PRACTICE.coder);
  const setTerms = (terms_required: boolean) =>
    Object.assign(state.users.get(PRACTICE.coder.userId) ?? {}, { terms_required });
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => open.mockRestore());
  await press('Home');
  setTerms(true);
  await press('VA Code');
  await press(t('termsTitle'));
  expect(open.mock.lastCall?.[0]).toBe('/profile/force-password-change');
  expect(screen.queryByText(t('serverUnauthorized'))).toBeNull();
  setTerms(false);
  fireEvent.focus(window);
  await screen.findByText('Coding queue');
  expect(screen.queryByText(t('termsTitle'))).toBeNull();
});

test('a page restored by "Back" stays covered until the server has said whose it is', async () => {
  openBrowserApp('/collection', PRACTICE.interviewer);
  await screen.findByRole('tablist');
  const online = fetch;
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')));
  await act(async () => void fireEvent(window, Object.assign(new Event('pageshow'), { persisted: true })));
  screen.getByTestId('restored-page-cover');
  await screen.findByText(t('errNetwork'));
  vi.stubGlobal('fetch', online);
  await press(t('retry'));
  await waitFor(() => expect(screen.queryByTestId('restored-page-cover')).toBeNull());
  screen.getByRole('tablist');
});

test('whoever signs out while the server is away learns that they are still signed in', async () => {
  const { misbehave } = openBrowserApp('/collection', PRACTICE.interviewer);
  await press('More');
  misbehave({ path: '/api/v1/me/access', status: 503 });
  await press('Sign out');
  await screen.findByText(/^You are still signed in\./);
});

test('a local station works while its computer has no network', async () => {
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  onTestFinished(() => {
    onLine.mockRestore();
    vi.unstubAllGlobals();
  });
  vi.stubGlobal('__TAMSEL_LAUNCH_TOKEN__', 'station');
  openBrowserApp('/collection', PRACTICE.interviewer);
  const refresh = await screen.findByRole('button', { name: 'Refresh' });
  await waitFor(() => expect(refresh.getAttribute('aria-disabled')).not.toBe('true'));
  expect([isOffline(), screen.queryAllByText(t('errNetwork')).length]).toEqual([false, 0]);
});

test('submissions restored by "Back" are loaded again, for what was done with one meanwhile', async () => {
  const { asked } = openBrowserApp('/data', PRACTICE.dataManager);
  const lists = () => asked.filter((path) => path.includes('/submissions?')).length;
  await screen.findByText(/submissions · page/);
  fireEvent(window, Object.assign(new Event('pageshow'), { persisted: true }));
  await waitFor(() => expect(lists()).toBe(2));
});
