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
  misbehave({ method: 'GET', path: '/api/v1/intake/cases/*', status: 503 });
  await press('Save');
  await screen.findByText(/^The server is unavailable/);
  screen.getByText('Saved.');
});
