/*
 * Runs the collection page in the test app against lists that answer 503, and checks that a
 * failure shows no count or empty note until a refresh succeeds; the last test follows the way
 * back from a case.
 */
import { screen } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { t } from '../../language/i18n';
import { openBrowserApp, press } from '../../testing/testBrowserApp';

test('interviews that failed to load do not pass for none', async () => {
  const { misbehave } = openBrowserApp('/collection?tab=interviews', PRACTICE.interviewer, undefined, { deaths: 3 });
  misbehave({ path: '/api/v1/intake/drafts', status: 503 });
  // The exact name, without a number, shows that no count is claimed after the failure.
  await screen.findByRole('tab', { name: t('myInterviews') });
  expect(screen.queryByText(t('noInterviewsYet'))).toBeNull();
  await press('Refresh');
  // The pattern wants a count from 1 up, so an empty list would fail here.
  await screen.findByRole('tab', { name: /^My interviews \([1-9]/ });
});

test('reported deaths that failed to load are not counted as none', async () => {
  const { misbehave } = openBrowserApp('/collection?tab=interviews', PRACTICE.interviewer, undefined, { deaths: 3 });
  misbehave({ path: '/api/v1/intake/cases', status: 503 });
  await screen.findByRole('tab', { name: t('reportedDeaths') });
  await press('Refresh');
  await screen.findByRole('tab', { name: /^Reported deaths \([1-9]/ });
});

test('a case leads back to the deaths, also while an interview is under way', async () => {
  openBrowserApp(({ deaths }) => `/case?deathId=${[...deaths.keys()][0]}`, PRACTICE.interviewer, undefined, {
    deaths: 6,
  });
  await press('Back to deaths');
  await screen.findByRole('tab', { name: /^Reported deaths/, selected: true });
});
