/*
 * Plays a coder and a reviewer who find causes of death in the phone app, then asks the practice
 * server which cause it holds. Each test opens a queue, takes a case and works through the steps
 * of ./coding. With DORIS the cause is saved twice, as Step 1 and as final; without it a single
 * save is enough. The server's records are read once, without retrying, so the case must have left
 * the screen first.
 */
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import {
  addCondition,
  confirmCode,
  finalCauses,
  openCauseOfDeath,
  pickCause,
  processAndAgree,
  searchLine,
  setInterval,
} from './coding';
import { back, expect, field, press, test } from './phone';
import { openCategory, openQueue } from './reading';

const { flat } = PRACTICE.projects;

/**
 * Ends in the COD Assessment category, where the steps that follow find their fields. Several
 * cases may offer the same button; the first is taken.
 */
async function takeCase(page: Page, button: string): Promise<void> {
  await page.getByRole('button', { name: button }).first().click();
  await openCauseOfDeath(page);
}

const caseIsLeft = (page: Page) => expect(page.getByTestId('case-summary')).toBeHidden();

test('a coder writes the certificate, reads the checks and saves the cause in two steps', async ({
  page,
  practice,
}) => {
  await openQueue(page, PRACTICE.coder, flat.name);
  await takeCase(page, 'Pick case');

  await searchLine(page, 'Part I line 1', 'sugar coma');
  await press(page, 'Has causing condition 5A11 Type 2 diabetes mellitus');
  await press(page, 'Use complete expression');
  await confirmCode(page);
  await setInterval(page, 'Part I line 1', '2', 'Days');

  await searchLine(page, 'Part II', '1A03');
  // 1A03 is taken one level down, to 1A03.0, before the picker's selection is confirmed.
  await press(page, 'Choose a more specific code under 1A03');
  await press(page, /^1A03\.0 /);
  await press(page, 'Use this code');
  await confirmCode(page);

  await openCategory(page, 'General Symptoms');
  await openCauseOfDeath(page);
  // The case must not stay visible while the app is in the background, yet the interval of 2 typed
  // earlier must be there on return.
  await page.evaluate(() => window.phone.background());
  await expect(page.getByTestId('doris-panel')).toBeHidden();
  await page.evaluate(() => window.phone.foreground());
  await expect(field(page, 'Part I line 1 interval')).toHaveValue('2');

  await processAndAgree(page, '5A23/5A11');
  await expect(page.getByText(/^VA cause: Diabetes mellitus/)).toBeVisible();
  await press(page, 'Save Step 1');
  await expect(page.getByText('Saved Step 1 choice: 5A23/5A11')).toBeVisible();
  // Step 1 does not stand in for the final choice: the certificate is processed and agreed to
  // again.
  await processAndAgree(page, '5A23/5A11');
  await press(page, 'Save final COD');
  await caseIsLeft(page);
  expect(await finalCauses(practice, 'coder')).toContain('5A23/5A11');
});

test('a reviewer changes the cause to one that is unusual at this age', async ({ page, practice }) => {
  await openQueue(page, PRACTICE.reviewer, flat.name, 'Review');
  await takeCase(page, 'Review case');
  await press(page, 'Reset DORIS from interview');
  await press(page, 'Reset');
  await addCondition(page, 'Part I line 1', 'congenital pneumonia', 'KB24');
  await processAndAgree(page, 'KB24');
  await press(page, 'Save Step 1');
  // The warning about the age comes at both saves and has to be overruled each time.
  await press(page, 'Save anyway');
  await expect(page.getByText('Saved Step 1 choice: KB24')).toBeVisible();
  await processAndAgree(page, 'KB24');
  await press(page, 'Save final COD');
  await press(page, 'Save anyway');
  await caseIsLeft(page);
  expect(await finalCauses(practice, 'reviewer')).toContain('KB24');
});

test('without DORIS a coder searches ICD-10 for one case and reports the next', async ({ page, practice }) => {
  await openQueue(page, PRACTICE.coder, 'Coast survey');
  await takeCase(page, 'Start a random case');
  await pickCause(page, 'Immediate cause', 'pneumonia', 'J18.9');
  await pickCause(page, 'Underlying cause', 'cholera', 'A00.9');
  // Leaves with nothing saved. The A00.9 found on the server at the end therefore comes out of the
  // restored draft.
  await back(page);
  await takeCase(page, 'Resume case');
  await expect(page.getByText('Unsaved draft restored.')).toBeVisible();
  await press(page, 'Save final assessment');
  await caseIsLeft(page);
  expect(await finalCauses(practice, 'coder')).toContain('A00.9');

  await takeCase(page, 'Start a random case');
  await press(page, 'Not Codeable');
  await page.getByRole('radio', { name: 'Form is empty' }).click();
  await press(page, 'Report Issue');
  await caseIsLeft(page);
});
