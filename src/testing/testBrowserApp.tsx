// Opens pages of the browser front end as a user who is signed in to a practice server of their own.
import { act, fireEvent, screen } from '@testing-library/react';
import { Stack } from 'expo-router';
import { startSession } from '../../practice-server/auth';
import { type Practice, SESSION_COOKIE } from '../../practice-server/practice';
import { createPracticeServer } from '../../practice-server/server';
import { AppStateProvider } from '../browser/session/AppStateProvider';
import { openPages, type TestPages } from './testPages';

const Layout = () => (
  <AppStateProvider>
    <Stack screenOptions={{ headerShown: false, animation: 'none' }} />
  </AppStateProvider>
);

export function openBrowserApp(pages: TestPages, location: string, { userId }: { userId: string }) {
  const server = createPracticeServer({ deaths: 0 });
  const user = server.state.users.get(userId);
  if (!user) throw new Error(`no account ${userId}`);
  // The page cannot read the cookie of a reply, nor this test.
  const { tokens } = startSession({ state: server.state, now: Date.now } as Practice, user, null);
  vi.stubGlobal('fetch', (path: string, init?: RequestInit) => {
    const request = new Request(new URL(path, 'http://practice.test'), init);
    request.headers.set('cookie', `${SESSION_COOKIE}=${tokens.access_token}`);
    return server.fetch(request);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  openPages({ _layout: Layout, ...pages }, location);
  return server;
}

const click = async (role: string, name: string | RegExp) => {
  const found = await screen.findByRole(role, { name });
  await act(async () => void fireEvent.click(found));
};
export const press = (button: string | RegExp) => click('button', button);
export const choose = (option: string | RegExp) => click('radio', option);
