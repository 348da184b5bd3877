// An interview on a phone without any server: from the first start to the finished record, through a lock and a restart.
import type { Page } from '@playwright/test';
import { answerSection, completeInterview } from './interviewing';
import { expect, field, PIN, press, setUpStandalone, test, typePin } from './phone';

async function unlock(page: Page): Promise<void> {
  await press(page, 'Asha Namuna, Locked');
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
}

async function beginInterview(page: Page): Promise<void> {
  await press(page, 'New interview');
  await expect(page.getByText('We are sorry for your loss.')).toBeVisible();
  await press(page, 'Select all');
  await press(page, 'Respondent agrees');
  await field(page, /Identification code/).fill('AN7');
}

test('an interview is begun, survives a lock and a restart, and ends up waiting for its coding', async ({ page }) => {
  test.slow();
  await setUpStandalone(page);
  await beginInterview(page);
  await answerSection(page);
  await press(page, 'Next');
  await page.getByTestId('header-back').click();

  await press(page, 'Lock now');
  await expect(page.getByRole('button', { name: 'Asha Namuna, Locked' })).toBeVisible();
  // As a phone starts: at the app's first address, not at one that the page's history is passing through.
  await page.goto('/phone/app/');
  await unlock(page);
  await page.getByRole('tab', { name: 'In progress (1)' }).click();
  await press(page, 'Resume');
  await expect(page.getByText(/^Section 2 of/)).toBeVisible();
  await page.getByTestId('form-footer').getByRole('button', { name: 'Back' }).click();
  await expect(field(page, /Identification code/)).toHaveValue('AN7');
  await press(page, 'Next');

  const log: string[] = [];
  page.on('console', (message) => log.push(message.text()));
  await completeInterview(page);
  await page.getByRole('tab', { name: 'Pending coding (1)' }).click();
  await expect(page.getByText(/Ramesh Misal/)).toBeVisible();
  // With a case waiting, the ICD-11 engine starts in the background.
  await expect.poll(() => log.join('\n'), { timeout: 15_000 }).toContain('ICD11WARM ready=true');
});

test('an interview left alone locks after five minutes and has lost nothing', async ({ page }) => {
  await page.clock.install();
  await setUpStandalone(page);
  await beginInterview(page);
  await press(page, 'More actions');
  await press(page, 'Save now');
  await expect(page.getByText('Interview saved.')).toBeVisible();
  await page.clock.runFor('04:45');
  await expect(page.getByText('This phone locks in 30 seconds.')).toBeVisible();
  await page.clock.runFor('00:15');
  await unlock(page);
  await page.getByRole('tab', { name: 'In progress (1)' }).click();
  await press(page, 'Resume');
  await expect(field(page, /Identification code/)).toHaveValue('AN7');
});
