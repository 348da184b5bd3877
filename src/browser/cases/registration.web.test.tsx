import { fireEvent, screen } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { choose, openBrowserApp, press } from '../../testing/testBrowserApp';
import { DeathRegistrationScreen } from './DeathRegistrationScreen';

const { projectId, siteId, orgUnitId } = PRACTICE.projects.tree;
const IN_CEDAR_BLOCK = { project_id: projectId, site_id: siteId, org_unit_id: orgUnitId };

/** In a project with organisation units; the unit is still to be chosen. */
async function openForm() {
  const pages = { 'death-registration': DeathRegistrationScreen, collection: () => 'Collection' };
  const { state } = openBrowserApp(pages, '/death-registration', PRACTICE.severalProjects);
  await press('Hill districts · Hills');
  return state;
}

/** The server wants a unit, and the page says which field that is. */
async function chooseMissingUnit(): Promise<void> {
  await screen.findByText('Required.');
  await press('Choose the unit');
  await choose('Cedar block, North district < Hill state');
}

test('a death is registered in a unit of its project', async () => {
  const { deaths } = await openForm();
  const fill = (label: string | RegExp, value: string) =>
    fireEvent.change(screen.getByLabelText(label, { selector: 'input' }), { target: { value } });
  fill('Name of the deceased', 'Ramesh Misal');
  fill('Date of death', '2026-01-05');
  await press('Not known');
  fill(/^Estimated age/, '61');
  for (const button of ['Male', 'Select all', 'Respondent agrees', 'Save']) await press(button);
  await chooseMissingUnit();
  await press('Save');
  await screen.findByText('Collection');
  expect([...deaths.values()]).toMatchObject([{ ...IN_CEDAR_BLOCK, fields: { deceased_name: 'Ramesh Misal' } }]);
});

test('a refusal can be taken back before it is saved, and is saved for its unit', async () => {
  const { deaths, refusals } = await openForm();
  await press('Respondent refuses');
  await press('Change consent');
  await press('Respondent refuses');
  await choose('65+');
  await press('Save refusal');
  await chooseMissingUnit();
  await press('Save refusal');
  await screen.findByText('Collection');
  const answers = { refusal_age_group: '65_plus' };
  expect([deaths.size, [...refusals.values()]]).toMatchObject([0, [{ ...IN_CEDAR_BLOCK, answers }]]);
});
