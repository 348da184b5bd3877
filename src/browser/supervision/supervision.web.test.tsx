import { fireEvent, screen, within } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { choose, openBrowserApp, press } from '../../testing/testBrowserApp';

const { supervised } = PRACTICE;

test('a submitted interview is reopened for its interviewer to revise', async () => {
  const { state } = openBrowserApp('/supervision', PRACTICE.supervisor, undefined, { deaths: 3 });
  await press(/^Total in scope/);
  const card = (await screen.findByText(supervised.submitted)).closest('[data-testid^="supervision-case-"]');
  fireEvent.click(within(card as HTMLElement).getByRole('button', { name: 'View details' }));
  await choose('New information');
  await press('Reopen for revision');
  await screen.findByText('Reopened for the interviewer to revise.');
  const death = [...state.deaths.values()].find(({ fields }) => fields.deceased_name === supervised.submitted);
  const interviews = [...state.interviews.values()].filter(({ death_id }) => death_id === death?.death_id);
  expect(interviews).toMatchObject([{ workflow_state: 'sent_back_for_revision' }]);
});
