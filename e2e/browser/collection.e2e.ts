/*
 * Checks the list of reported deaths and the training pages in the browser. One test narrows the
 * list and widens it again against a baseline taken at the start, one watches the requests of a
 * trainee's whole visit, and one follows a trainee supervisor's correction from registration to
 * the changed card. The last one changes the account on the practice server before signing in,
 * because the pages depend on the roles granted there.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { openCase, select } from '../phone/supervising';
import { accessibilityFaults, expect, field, openMenuEntry, press, signIn, test } from './browser';
import { fillRegistration } from './interviewing';

test('the reported deaths are narrowed by search and filters, and the tab outlasts a reload', async ({ page }) => {
  await signIn(page, PRACTICE.interviewer);
  await page.getByRole('tab', { name: /^Reported deaths/ }).click();
  await expect(page).toHaveURL(/tab=deaths/);
  await page.reload();
  const titles = page.getByTestId('death-card-title');
  await titles.first().waitFor();
  // Reading all the texts does not wait for cards, hence the wait for the first one above. This
  // unfiltered list is what the later steps compare with.
  const all = await titles.allTextContents();
  expect(await accessibilityFaults(page)).toEqual([]);

  // The capitals show that the search ignores case. Several deaths may share a name, so the
  // expected result keeps each card with that title.
  await field(page, 'Search cases').fill(all[0]?.toUpperCase() ?? '');
  await expect(titles).toHaveText(all.filter((name) => name === all[0]));
  await press(page, 'Advanced filters');
  await page.getByLabel('Date of death to').fill('2001-01-01');
  await press(page, 'Apply');
  await expect(page.getByText('No matching cases.')).toBeVisible();
  // Removing the date leaves the search in place, so cards return here, but the full list in its
  // first order is due only after "Clear all".
  await press(page, /^Remove filter: Date of death/);
  await expect(titles.first()).toBeVisible();
  await press(page, 'Clear all');
  await expect(titles).toHaveText(all);
});

test('a trainee is led to the training, and its pages ask the server about no real project', async ({ page }) => {
  // The listener is attached before sign-in so that the first requests count too. Addresses are
  // collected instead of failing at once, and the comparison with an empty list at the end then
  // prints the offenders.
  const unmarked: string[] = [];
  page.on('request', (request) => {
    const url = request.url();
    if (/\/api\/v1\/(intake|coding|organization|attachments)/.test(url) && !url.includes('training=1'))
      unmarked.push(url);
  });
  await signIn(page, PRACTICE.trainingPending);
  await expect(page).toHaveURL('/app/training');
  await press(page, 'Start');
  await expect(page.getByRole('button', { name: 'Start', exact: true })).toBeHidden();

  await press(page, 'Open: Interview');
  await press(page, 'Report a death');
  await expect(page).toHaveURL('/app/training/reporting');
  await field(page, /^Name of the deceased/).waitFor();

  await openMenuEntry(page, 'Coding');
  await page.getByRole('button', { name: 'Pick case' }).first().click();
  await expect(page).toHaveURL(/\/app\/training\/coding\/case\?vaSid=/);
  await page.getByRole('button', { name: 'COD Assessment' }).waitFor();
  await press(page, 'Back');
  // The pattern ends at a query or at the end of the address, so "/coding/case" does not match and
  // the case must really have been left.
  await expect(page).toHaveURL(/\/app\/training\/coding(\?|$)/);
  expect(unmarked).toEqual([]);
});

test("a trainee supervisor's correction stays inside the training", async ({ page, practice }) => {
  const { projectId } = PRACTICE.projects.training;
  const grants = ['interviewer', 'death_reporter', 'interview_supervisor'].map((role) => ({
    project_id: projectId,
    role,
  }));
  await practice.change('users', PRACTICE.trainingPending.userId, { grants });
  await signIn(page, PRACTICE.trainingPending, '/training/reporting');
  await fillRegistration(page, 'Ramesh Misal');
  await press(page, 'Save');
  await select(page, 'Total in scope');
  await openCase(page, 'Ramesh Misal');
  await press(page, 'Edit death report');
  await expect(page).toHaveURL(/\/app\/training\/reporting\?deathId=/);
  await field(page, /^Name of the deceased/).fill('Suresh Misal');
  await press(page, 'Save');
  await expect(page).toHaveURL('/app/training/interview');
  // An array demands exactly one card, so the correction must have replaced the first name and not
  // added a second death.
  await expect(page.getByTestId('death-card-title')).toHaveText(['Suresh Misal']);
});
