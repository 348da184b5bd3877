/*
 * Runs the browser app against the practice server with a single death and checks what the
 * interviewer sees when the server's state and the open page part ways. The pages load first; only
 * then is the server changed.
 */
import { screen } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { openBrowserApp, press } from '../../testing/testBrowserApp';

test('a contact that was recorded says so, although the case could not be loaded again', async () => {
  const { misbehave } = openBrowserApp(
    ({ deaths }) => `/case?deathId=${[...deaths.keys()][0]}`,
    PRACTICE.interviewer,
    undefined,
    { deaths: 1 },
  );
  await press('Log contact attempt');
  await press('No answer');
  // Set after the page has loaded, and for GET only, so the attempt itself is stored and just the
  // reload fails.
  misbehave({ method: 'GET', path: '/api/v1/intake/cases/*', status: 503 });
  await press('Save');
  await screen.findByText(/^The server is unavailable/);
  screen.getByText('Saved.');
});

test.each([
  ['case', '/case'],
  ['list of deaths', '/collection'],
])('a %s that is still open starts no second interview beside the one of a colleague', async (_, page) => {
  const { state } = openBrowserApp(
    ({ deaths }) => `${page}?tab=deaths&deathId=${[...deaths.keys()][0]}`,
    PRACTICE.interviewer,
    undefined,
    { deaths: 1 },
  );
  await screen.findByRole('button', { name: 'Start interview' });
  const [death_id] = state.deaths.keys();
  const [draft] = state.drafts.values();
  const { userId: user_id } = PRACTICE.severalProjects;
  // The page already offers the start when the draft passes to a colleague, so only the server can
  // know of it.
  Object.assign(draft ?? {}, { death_id, user_id, status: 'draft', saved_at: new Date().toISOString() });
  const { size } = state.drafts;
  await press('Start interview');
  await screen.findAllByText(/started this interview/);
  expect(state.drafts.size).toBe(size);
});
