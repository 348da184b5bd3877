/*
 * Drives the training pages through the opened app with a practice account, and checks that work
 * begun in the training stays there. Most tests first change the practice server's data in a
 * callback, then press buttons by their names and look at the address, the screen or the paths
 * that were asked for. In those paths `training=1` is the mark that sets training requests apart
 * from real work.
 */
import { screen, waitFor, within } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { allocate, saveFinal } from '../../../practice-server/coding/workflow';
import { fillRegistration, openBrowserApp, press } from '../../testing/testBrowserApp';
import { trainingMeOf } from './useTrainingMe';

test('a death is registered, looked up and interviewed inside the training, and its cases are reviewed there', async () => {
  const { projectId } = PRACTICE.projects.training;
  const { asked, load } = openBrowserApp('/training/register', PRACTICE.trainingPending, ({ users }) => {
    // The last part of the test opens the review area, for which the account gets the reviewer's
    // role as well.
    users.get(PRACTICE.trainingPending.userId)?.grants.push({ project_id: projectId, role: 'reviewer' });
  });
  // The address changes some time after a press, so it is polled rather than read once.
  const arriveAt = (path: string) => waitFor(() => expect(location.pathname).toBe(path));
  await fillRegistration('Ramesh Misal');
  await press('Save');
  await arriveAt('/training/interview');
  await press('View details');
  await arriveAt('/training/interview/case');
  await screen.findByText('Ramesh Misal');
  await press('Start interview');
  await arriveAt('/training/interview/form');
  await screen.findByText(/^Section 1 of/);
  // The address asked for is not the one arrived at: `/training/review` leads on to
  // `/training/reviewing`.
  load('/training/review');
  await arriveAt('/training/reviewing');
  await screen.findByRole('button', { name: 'Read the training report' });
  // Keeps the requests for intake, coding or reviewing that lack the training mark; one such
  // request anywhere on the way fails the test.
  const ofRealWork = asked.filter((path) => /(intake|coding|reviewing)/.test(path) && !path.includes('training=1'));
  expect(ofRealWork).toEqual([]);
});

test('a case that another trainee has coded is reviewed inside the training', async () => {
  const { projectId } = PRACTICE.projects.training;
  const { state, asked } = openBrowserApp(
    '/training/reviewing',
    PRACTICE.trainingPending,
    (server) => {
      server.users.get(PRACTICE.trainingPending.userId)?.grants.push({ project_id: projectId, role: 'reviewer' });
      const interview = [...server.interviews.values()].find(({ project_id }) => project_id === projectId);
      // Stops with a clear message if the practice data has no such interview, and narrows the
      // type for the calls below.
      if (!interview) throw new Error('the training has no interview');
      // The coding is done in another account's name, so the trainee under test meets the case
      // only as its reviewer.
      const coder = { at: new Date().toISOString(), user_id: PRACTICE.busyCoder.userId, role: 'coder' } as const;
      // The same coder first takes the case and then saves the final code, which leaves it ready
      // for review.
      allocate(interview, coder);
      saveFinal(server, interview, coder, { conclusive_cod: 'B54' });
    },
    { deaths: 3 },
  );
  await press('Review case');
  await waitFor(() => expect(location.pathname).toBe('/training/reviewing/case'));
  await screen.findByLabelText('Private note');
  // Read from the server's own state: the press must have allocated the case to a reviewer, not
  // just opened a page.
  expect([...state.interviews.values()].some(({ work }) => work.allocation?.role === 'reviewer')).toBe(true);
  expect(asked.filter((path) => path.includes('/reviewing/') && !path.includes('training=1'))).toEqual([]);
});

test('a trainee comes back from a case to the training queue that it was taken from', async () => {
  openBrowserApp(
    '/training/coding',
    PRACTICE.trainingPending,
    ({ interviews }) => {
      const { projectId } = PRACTICE.projects.training;
      const interview = [...interviews.values()].find(({ project_id }) => project_id === projectId);
      // Makes the trainee the interviewer of this case, so that the queue of their own interviews
      // has something to pick.
      Object.assign(interview ?? {}, { user_id: PRACTICE.trainingPending.userId });
    },
    { deaths: 3 },
  );
  // Each press is awaited before the next one, as the later buttons belong to pages that the
  // earlier ones open.
  for (const button of ['Code from my interviews', 'Pick case', 'Back']) await press(button);
  // The pressed state shows that the chosen queue has come back, not merely the page.
  await screen.findByRole('button', { name: 'Code from my interviews', pressed: true });
});

test('the answers that a trainee has sent are read inside the training', async () => {
  const { projectId, siteId } = PRACTICE.projects.training;
  const { userId } = PRACTICE.trainingPending;
  // The address is given as a function here because it contains the id of a death that is picked
  // from the prepared data.
  const { asked } = openBrowserApp(
    ({ deaths, interviews }) => {
      const [death] = deaths.values();
      const interview = [...interviews.values()].find(({ project_id }) => project_id === projectId);
      if (!death || !interview) throw new Error('the training has no interview');
      // Death and interview have to agree: both belong to the training project, the interview
      // points to the death, and the trainee is its interviewer.
      Object.assign(death, { project_id: projectId, site_id: siteId, state: 'submitted' });
      Object.assign(interview, { death_id: death.death_id, user_id: userId });
      return `/training/interview/case?deathId=${death.death_id}`;
    },
    PRACTICE.trainingPending,
    undefined,
    { deaths: 3 },
  );
  await press('View submitted answers');
  // Until the request has been made `find` gives undefined, the expectation throws, and `waitFor`
  // tries again.
  await waitFor(() => expect(asked.find((path) => path.includes('mode=view'))).toContain('training=1'));
});

test('a trainee who only supervises is told that a correction was submitted', async () => {
  const { projectId } = PRACTICE.projects.training;
  openBrowserApp('/training/interview?submitted=correction', PRACTICE.trainingPending, ({ users }) => {
    // Replaces all of the account's grants, so no interviewer's role remains and the page has to
    // show the banner itself.
    const grants = (['interview_supervisor', 'coder'] as const).map((role) => ({ project_id: projectId, role }));
    Object.assign(users.get(PRACTICE.trainingPending.userId) ?? {}, { grants });
  });
  await screen.findByText('The correction was submitted.');
});

test('a screen reader tells the practice pages in the menu from those of real work', async () => {
  openBrowserApp('/training', PRACTICE.trainingPending);
  // Looks only inside the group, and `getByRole` also fails if two buttons there share the name.
  within(await screen.findByRole('group', { name: 'Training' })).getByRole('button', { name: 'Interview' });
});

test('null for the participations is the same as none', () => {
  // The nulls must be dropped before the defaults are merged, or they would overwrite the empty
  // lists.
  expect(trainingMeOf({ participations: null, areas: null })).toEqual({
    participations: [],
    pending: false,
    areas: [],
  });
});
