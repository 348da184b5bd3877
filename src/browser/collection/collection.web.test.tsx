import { screen } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { t } from '../../language/i18n';
import { openBrowserApp, press } from '../../testing/testBrowserApp';

test('interviews that failed to load do not pass for none', async () => {
  const { misbehave } = openBrowserApp('/collection?tab=interviews', PRACTICE.interviewer, undefined, { deaths: 3 });
  misbehave({ path: '/api/v1/intake/drafts', status: 503 });
  await screen.findByRole('tab', { name: t('myInterviews') });
  expect(screen.queryByText(t('noInterviewsYet'))).toBeNull();
  await press('Refresh');
  await screen.findByRole('tab', { name: /^My interviews \([1-9]/ });
});
