/*
 * Drives the registration page through the whole browser app, by labels and button texts as a user
 * would, and then looks at what the practice server holds. Most tests open the page, fill it in
 * and change the server's state or make a request fail before saving, so that page and server
 * disagree. They check that the form keeps its entries, says what is wrong and can be saved
 * afterwards. The cache of identifier types outlives a single test, so tests that depend on
 * loading them clear it first.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { useState } from 'react';
import { PRACTICE } from '../../../practice-server/accounts';
import { clearIdentifierTypeCache } from '../../server/browser/identifierRequests';
import { choose, fillRegistration, openBrowserApp, press } from '../../testing/testBrowserApp';
import { RegistrationFieldControl } from './RegistrationFieldControl';

const { projectId, siteId, orgUnitId } = PRACTICE.projects.tree;
/**
 * What the server must hold for a death or a refusal once `chooseMissingUnit` has run.
 */
const IN_CEDAR_BLOCK = { project_id: projectId, site_id: siteId, org_unit_id: orgUnitId };

/** In a project with organisation units; the unit is still to be chosen. */
async function openForm() {
  // This account has several projects, so a place has to be picked before anything else.
  const { state } = openBrowserApp('/death-registration', PRACTICE.severalProjects);
  await press('Hill districts · Hills');
  return state;
}

/** The server wants a unit, and the page says which field that is. */
async function chooseMissingUnit(): Promise<void> {
  // Waiting for this text makes sure that the first save was turned down before the unit is
  // chosen.
  await screen.findByText('Required.');
  await press('Choose the unit');
  await choose('Cedar block, North district < Hill state');
}

/** Of a death that the interviewer has registered. */
const openCorrection = () =>
  openBrowserApp(
    ({ deaths }) => {
      // The sample deaths come from different hands, so the one to correct is looked up by who
      // registered it.
      const own = [...deaths.values()].find((death) => death.registered_by === PRACTICE.interviewer.userId);
      return `/death-registration?deathId=${own?.death_id}`;
    },
    PRACTICE.interviewer,
    undefined,
    { deaths: 3 },
  );

// The first save is refused for want of a unit and the second goes through. The comparison with a
// list of one also proves that the refused attempt left no record.
test('a death is registered in a unit of its project', async () => {
  const { deaths } = await openForm();
  await fillRegistration('Ramesh Misal');
  await press('Save');
  await chooseMissingUnit();
  await press('Save');
  await waitFor(() => expect(location.pathname).toBe('/collection'));
  expect([...deaths.values()]).toMatchObject([{ ...IN_CEDAR_BLOCK, fields: { deceased_name: 'Ramesh Misal' } }]);
});

test('the respondent is asked again when the project has a new notice since the page was opened', async () => {
  const { state, misbehave } = openBrowserApp('/death-registration', PRACTICE.interviewer);
  await fillRegistration('Ramesh Misal');
  // Set only after the form is filled, so that the notice goes out of date between opening and
  // saving.
  misbehave({ method: 'POST', path: '*/deaths', status: 422, code: 'consent_notice_unavailable' });
  await press('Save');
  await screen.findByText(/^This project has a new consent notice/);
  for (const button of ['Select all', 'Respondent agrees']) await press(button);
  // Recording the new decision must also take away the message of the refused save.
  expect(screen.queryByRole('alert')).toBeNull();
  await press('Save');
  await waitFor(() => expect(state.deaths.size).toBe(1));
});

test('consent can be recorded when the project asks for it since the page was opened', async () => {
  const { state, asked } = openCorrection();
  const project = state.projects.get(PRACTICE.projects.flat.projectId);
  Object.assign(project ?? {}, { consent_required: false });
  // The page has to ask for the consent settings while consent is still optional; switching
  // earlier would show the panel from the start.
  await waitFor(() => expect(asked.join()).toContain('consent-config'));
  fireEvent.change(await screen.findByLabelText('Informant name'), { target: { value: 'Hari Misal' } });
  await press('Undetermined');
  Object.assign(project ?? {}, { consent_required: true });
  // The first save is refused and brings up the panel, the next two presses record the consent,
  // and the last save succeeds.
  for (const button of ['Save', 'Select all', 'Respondent agrees', 'Save']) await press(button);
  await screen.findByText(/^Saved/);
});

test('numbers that could not be loaded are asked for again, and the form stays', async () => {
  // With the types still cached from an earlier test, the request that is meant to fail might
  // never be sent.
  clearIdentifierTypeCache();
  const { misbehave } = openBrowserApp('/death-registration', PRACTICE.interviewer);
  misbehave({ path: '*/identifier-types', status: 503 });
  await fillRegistration('Ramesh Misal');
  screen.getByText(/^Registration numbers could not be loaded/);
  await press('Try again');
  await screen.findByLabelText('Household number');
  screen.getByDisplayValue('Ramesh Misal');
});

test('a number that the project needs since the page was opened is asked for', async () => {
  clearIdentifierTypeCache();
  // The changed types below would otherwise stay in the cache for the tests that follow.
  onTestFinished(clearIdentifierTypeCache);
  const { state } = openBrowserApp('/death-registration', PRACTICE.interviewer);
  await fillRegistration('Ramesh Misal');
  await screen.findByLabelText('Household number');
  const project = state.projects.get(PRACTICE.projects.flat.projectId);
  const types = project?.identifier_types.map((type) => ({
    ...type,
    code: `NEW_${type.code}`,
    required_at_report: true,
  }));
  // Drops the first type and gives the rest new codes that are required, so the open form knows
  // none of the codes the server now expects. The save has to fetch the types again: the death
  // registration number disappears and the household number must be entered anew.
  Object.assign(project ?? {}, { identifier_types: types?.slice(1) });
  await press('Save');
  await waitFor(() => expect(screen.queryByLabelText(/^Death registration number/)).toBeNull());
  fireEvent.change(screen.getByLabelText(/^Household number/), { target: { value: '1204' } });
  await press('Save');
  await waitFor(() => expect(state.deaths.size).toBe(1));
});

// The unsaved form has to survive a visit to another page, the identifier as well as the text
// fields.
test('a look at the reported deaths leaves a registration as it was typed', async () => {
  openBrowserApp('/death-registration', PRACTICE.interviewer);
  await fillRegistration('Ramesh Misal');
  fireEvent.change(await screen.findByLabelText('Household number'), { target: { value: '1204' } });
  await press('Reported deaths');
  await press('Register a death');
  for (const typed of ['Ramesh Misal', '1204']) screen.getByDisplayValue(typed);
});

test('a correction is done although a warning belongs to an identifier that the page cannot show', async () => {
  clearIdentifierTypeCache();
  const { state, misbehave } = openCorrection();
  for (const death of state.deaths.values()) death.identifiers = { HH: '1204' };
  // The recorded number exists but its type cannot be loaded, so the page has no field where a
  // warning could be shown or answered. The correction must finish all the same.
  misbehave({ path: '*/identifier-types', status: 500 });
  await press('Undetermined');
  await screen.findByText(/^Registration numbers could not be loaded/);
  await press('Save');
  await screen.findByText(/^Saved/);
});

test('leaving a registration asks, without offering a save that the page cannot make', async () => {
  await openForm();
  await fillRegistration('Ramesh Misal');
  await press('Home');
  await screen.findByRole('button', { name: 'Leave without saving' });
  expect(screen.queryByRole('button', { name: 'Save and leave' })).toBeNull();
  await press('Stay on this page');
  screen.getByDisplayValue('Ramesh Misal');
});

// Both answers to the question are tried in turn: staying keeps the remark, leaving reaches the
// list.
test('a correction is not given up for the list without a question', async () => {
  openCorrection();
  fireEvent.change(await screen.findByLabelText('Remarks'), { target: { value: 'Call first' } });
  await press('Reported deaths');
  await press('Stay on this page');
  screen.getByDisplayValue('Call first');
  await press('Reported deaths');
  await press('Leave without saving');
  await screen.findByRole('button', { name: 'Register a death' });
});

test('a refusal asks before it empties the form, can be taken back, and is saved for its unit', async () => {
  const { deaths, refusals } = await openForm();
  await fillRegistration('Ramesh Misal');
  await press('Change decision');
  await press('Respondent refuses');
  // As long as the question is open nothing may have been emptied.
  screen.getByDisplayValue('Ramesh Misal');
  await press('Yes, record the refusal');
  // Taking the confirmed refusal back does not bring the name back, since the refusal had already
  // cleared the form. The second refusal is expected to need no confirmation.
  await press('Change consent');
  expect(screen.queryByDisplayValue('Ramesh Misal')).toBeNull();
  await press('Respondent refuses');
  // An unsaved refusal counts as unsaved work, so both ways out have to ask.
  for (const way of ['Home', 'New interview']) {
    await press(way);
    await press('Stay on this page');
  }
  await choose('65+');
  await press('Save refusal');
  await chooseMissingUnit();
  await press('Save refusal');
  await waitFor(() => expect(location.pathname).toBe('/collection'));
  const answers = { refusal_age_group: '65_plus' };
  // No death is stored, and the single refusal carries the unit that was chosen after the first
  // attempt.
  expect([deaths.size, [...refusals.values()]]).toMatchObject([0, [{ ...IN_CEDAR_BLOCK, answers }]]);
});

test('a refusal can be saved when the project has a new notice since the page was opened', async () => {
  const { state, misbehave } = openBrowserApp('/death-registration', PRACTICE.reporter);
  await press('Respondent refuses');
  misbehave({ path: '*/refusals', status: 422, code: 'consent_notice_unavailable' });
  // The refused save asks for the decision again. With nothing typed, the refusal needs no
  // confirmation either time.
  for (const button of ['Save refusal', 'Respondent refuses', 'Save refusal']) await press(button);
  await waitFor(() => expect(state.refusals.size).toBe(1));
});

test('whoever interviews nobody goes on to the reported deaths, and each refusal counts', async () => {
  const { state } = openBrowserApp('/death-registration', PRACTICE.reporter);
  for (const group of ['65+', 'Child']) {
    await press('Respondent refuses');
    await choose(group);
    await press('Save refusal');
    await screen.findByText('Consent recorded: the respondent refused.');
    await press('Register a death');
  }
  const ages = [...state.refusals.values()].map(({ answers }) => answers.refusal_age_group);
  // Two refusals in one session are two records, each with its own age group, in the order in
  // which they were saved.
  expect(ages).toEqual(['65_plus', 'child']);
});

test('a correction that somebody else was ahead of is made again, whatever became of the case meanwhile', async () => {
  const { state, misbehave } = openCorrection();
  await press('Undetermined');
  // Two things happen at once: the case moves on to "submitted" and the save is answered as stale.
  // The button must still be there, because the correction can be made again.
  for (const death of state.deaths.values()) death.state = 'submitted';
  misbehave({ method: 'PATCH', path: '*', status: 409, code: 'death_stale' });
  await press('Save');
  await screen.findByText(/^This registration changed/);
  screen.getByRole('button', { name: 'Save' });
});

test('a correction of a case that was closed meanwhile says that it comes too late', async () => {
  const { state } = openCorrection();
  await press('Undetermined');
  // Unlike "submitted" in the test before, this state ends all editing, and the page learns of it
  // only from the answer to the save.
  for (const death of state.deaths.values()) death.state = 'duplicate';
  await press('Save');
  await screen.findByText('This death report can no longer be edited.');
});

test('no contact is saved without the visit whose date is half typed', async () => {
  openBrowserApp(
    ({ deaths }) => `/case?deathId=${[...deaths.values()].find(({ state }) => state === 'registered')?.death_id}`,
    PRACTICE.interviewer,
    undefined,
    { deaths: 3 },
  );
  for (const button of ['Log contact attempt', 'No answer']) await press(button);
  const date = screen.getByLabelText('Next visit date');
  // A date input reports a half-typed date as an empty value and tells the difference only through
  // `validity.badInput`. The test sets that flag by hand, and the blur makes the page look at it.
  Object.defineProperty(date, 'validity', { value: { badInput: true } });
  fireEvent.blur(date);
  await press('Save');
  await screen.findByText(/^Enter a date from today/);
});

/**
 * Holds the value as the form would; without a parent that feeds it back, the controlled field
 * could not change.
 */
function AgeField() {
  const [age, setAge] = useState('');
  return <RegistrationFieldControl field="age_years" label="Age" value={age} onChange={setAge} />;
}

// Dropping just the point would turn 2.5 into 25, ten times the age. Typed key by key, "2."
// stands, the 5 is not accepted, and leaving the field removes the point, so 2 remains.
test('an age of 2.5 years does not become 25', async () => {
  render(<AgeField />);
  await userEvent.type(screen.getByLabelText('Age'), '2.5');
  screen.getByDisplayValue('2.');
  await userEvent.tab();
  screen.getByDisplayValue('2');
});
