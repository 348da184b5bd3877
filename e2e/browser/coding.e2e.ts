/*
 * Runs three browser journeys around coded cases: an interviewer codes a case right after
 * submitting it, a reviewer moves between queue and case, and a trainee comes back to a case
 * already coded. Each test signs in with an account from PRACTICE and works the page by its
 * visible names, while the coding steps and the category navigation come from helpers shared with
 * the phone tests. The first test also reads the practice server's records, so that it checks the
 * stored state and not just the screen.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { codeWithDoris } from '../phone/coding';
import { openCategory } from '../phone/reading';
import { choose, expect, press, signIn, test } from './browser';
import { completeInterview, fillRegistration } from './interviewing';

const PNEUMONIA = 'CA40.Z';

test('an interviewer who also codes submits an interview and codes it at once', async ({ page, practice }) => {
  await signIn(page, PRACTICE.interviewerAndCoder, '/death-registration');
  await fillRegistration(page);
  await press(page, 'Save and start interview');
  await completeInterview(page);
  await press(page, 'Code this case now');
  await codeWithDoris(page, PNEUMONIA);
  await expect(page).toHaveURL(/\/app\/coding/);
  expect((await practice.records('interviews')).at(-1)).toMatchObject({ workflow_state: 'reviewer_eligible' });
});

test("a reviewer's queue and case follow the address, and the case's photos open full screen", async ({ page }) => {
  await signIn(page, PRACTICE.reviewer, '/reviewing?project=RIVER');
  await press(page, 'Project: River villages');
  await choose(page, 'Hill districts');
  await expect(page).toHaveURL(/project=HILLS/);
  // Going back must restore the earlier project, so choosing one has to add a history entry
  // instead of replacing the current one.
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Project: River villages' })).toBeVisible();

  await page.getByRole('button', { name: 'Review case' }).first().click();
  await openCategory(page, 'Narration');
  await expect(page).toHaveURL(/mode=reviewing&section=/);
  // After the reload the photo is looked for without opening the category again, so the address
  // alone must restore the section.
  await page.reload();
  const photo = page.getByRole('button', { name: 'Open Attached image full screen' });
  await photo.click();
  // An image that failed to load is still an element in the dialog, but its natural width is 0.
  await expect(page.getByRole('dialog').getByRole('img')).not.toHaveJSProperty('naturalWidth', 0);
  await page.keyboard.press('Escape');
  await expect(photo).toBeFocused();
});

test('a trainee reads a case that they have coded, and finds their place in it after a reload', async ({ page }) => {
  await signIn(page, PRACTICE.trainingPending, '/training/coding');
  await page.getByRole('button', { name: 'Pick case' }).first().click();
  await codeWithDoris(page, PNEUMONIA);
  await choose(page, 'My coded cases');
  await press(page, 'View case');
  const history = page.getByRole('heading', { name: 'Workflow history' });
  await openCategory(page, 'General');
  // If the heading were in view already, the check after the reload would pass without any place
  // being restored.
  await expect(history).not.toBeInViewport();
  await history.scrollIntoViewIfNeeded();
  // The place in the case that was coded before may still be stored too.
  const isPlaceStored = () =>
    page.evaluate(() => Object.entries(sessionStorage).some(([key, at]) => key.includes(':view:') && Number(at) > 0));
  // The reload has to wait until the scroll position is stored, or there would be nothing to
  // return to.
  await expect.poll(isPlaceStored).toBe(true);
  await page.reload();
  await expect(history).toBeInViewport();
  await openCategory(page, 'COD Assessment');
  await expect(page.getByTestId('case-summary')).toBeInViewport();
});
