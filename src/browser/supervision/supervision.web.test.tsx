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

test('a registration number that was added in the details stands in the list too', async () => {
  openBrowserApp('/supervision', PRACTICE.supervisor, undefined, { deaths: 1 });
  await press(/^Total in scope/);
  const card = () => screen.findByTestId('supervision-case-RIVER-0001');
  fireEvent.click(within(await card()).getByRole('button', { name: 'View details' }));
  await press('Add registration number');
  fireEvent.change(await screen.findByLabelText('Death registration number'), { target: { value: 'D/2026/7' } });
  await press('Save');
  await screen.findByText(/D\/2026\/7/);
  await press('Back to cases');
  await within(await card()).findByText(/D\/2026\/7/);
});

test('a correction of a death that waits for no decision is confirmed by name', async () => {
  openBrowserApp('/supervision', PRACTICE.supervisor, undefined, { deaths: 3 });
  await press(/^Total in scope/);
  const card = (await screen.findByText(supervised.overdue)).closest('[data-testid^="supervision-case-"]');
  fireEvent.click(within(card as HTMLElement).getByRole('button', { name: 'View details' }));
  await press('Edit death report');
  fireEvent.change(await screen.findByLabelText('Name of the deceased'), { target: { value: 'Nathu Misal' } });
  await press('Save');
  await screen.findByText('Saved Nathu Misal.');
});
