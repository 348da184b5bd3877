// The whole browser front end, signed in to a practice server of its own, for tests that go from page to page.
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { ExpoRoot } from 'expo-router';
import { startSession } from '../../practice-server/auth';
import { type Practice, SESSION_COOKIE } from '../../practice-server/practice';
import { createPracticeServer } from '../../practice-server/server';
import { routes } from '../boot/routes';
import { setUiLocalePreference } from '../kit/theme/displayPreferences';

type State = ReturnType<typeof createPracticeServer>['state'];

/** `prepare` may change what the server holds before the first request. */
export function openBrowserApp(
  location: string | ((state: State) => string),
  { userId }: { userId: string },
  prepare?: (state: State) => void,
  { deaths = 0 } = {},
) {
  const server = createPracticeServer({ deaths });
  const { state } = server;
  // The app remembers a language that an earlier test has chosen.
  void setUiLocalePreference('en');
  prepare?.(state);
  const user = state.users.get(userId);
  if (!user) throw new Error(`no account ${userId}`);
  // Not through the sign-in page: a test environment hides the cookie of a reply, as a browser does.
  const { tokens } = startSession({ state, now: Date.now } as Practice, user, null);
  const asked: string[] = [];
  vi.stubGlobal('fetch', (path: string, init?: RequestInit) => {
    asked.push(path);
    const request = new Request(new URL(path, 'http://practice.test'), init);
    request.headers.set('cookie', `${SESSION_COOKIE}=${tokens.access_token}`);
    return server.fetch(request);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  function load(address: string): void {
    cleanup();
    render(<ExpoRoot context={routes} location={address} />);
  }
  load(typeof location === 'string' ? location : location(state));
  return {
    state,
    misbehave: server.misbehave,
    /** The paths of all requests. */
    asked,
    /** Loads another page, or the same again. */
    load,
  };
}

const click = async (role: string, name: string | RegExp) => {
  const found = await screen.findByRole(role, { name });
  await act(async () => void fireEvent.click(found));
};
export const press = (button: string | RegExp) => click('button', button);
export const choose = (option: string | RegExp) => click('radio', option);

/** On the registration page: everything but a place and the press on a save button. */
export async function fillRegistration(name: string): Promise<void> {
  const fill = async (label: string | RegExp, value: string) =>
    fireEvent.change(await screen.findByLabelText(label, { selector: 'input' }), { target: { value } });
  await fill('Name of the deceased', name);
  await fill('Date of death', '2026-01-05');
  await press('Not known');
  await fill(/^Estimated age/, '61');
  for (const button of ['Male', 'Select all', 'Respondent agrees']) await press(button);
}
