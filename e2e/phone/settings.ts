// Steps in the phone's settings.
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { expect, field, press } from './phone';

/**
 * backUp locks the file with it and restore takes it by default, so a pair of calls fits together
 * without naming it.
 */
export const PASSPHRASE = 'two rivers and a hill';

export async function openSettings(page: Page): Promise<void> {
  await page.getByTestId('header-account').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Settings' }).click();
}

/** Takes the file that the share sheet offers. */
async function takeSharedFile(page: Page): Promise<Buffer> {
  const link = page.getByRole('alertdialog').getByRole('link');
  // The wait for the download starts before the click; a download that began first would be
  // missed.
  const [download] = await Promise.all([page.waitForEvent('download'), link.click()]);
  const bytes = readFileSync(await download.path());
  await press(page, 'Back to Tamsel');
  return bytes;
}

export async function backUp(page: Page): Promise<Buffer> {
  await press(page, 'Back up this phone');
  await field(page, /^Backup passphrase/).fill(PASSPHRASE);
  await field(page, 'Type the passphrase again').fill(PASSPHRASE);
  // The button in the form has the same name as the row that opened it, so it is looked up inside
  // the form.
  await page.getByTestId('data-action').getByRole('button', { name: 'Back up this phone' }).click();
  const file = await takeSharedFile(page);
  await expect(page.getByText('Backup file shared.')).toBeVisible();
  return file;
}

export async function restore(page: Page, file: Buffer, passphrase = PASSPHRASE): Promise<void> {
  // Only serialisable values cross into the page, so the Buffer travels as base64. atob gives one
  // character per byte, and the codes make the bytes again. The file must be held before "Choose"
  // asks for it.
  await page.evaluate((base64) => {
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
    window.phone.hold({ file: new File([bytes], 'backup') });
  }, file.toString('base64'));
  await press(page, 'Restore from a backup');
  await field(page, /^Backup passphrase/).fill(passphrase);
  await press(page, 'Choose the backup file');
  // Returns without waiting for the outcome, so the caller checks whether the restore succeeded.
  await press(page, 'Choose');
}

export async function exportRecords(page: Page, format: 'CSV' | 'JSON'): Promise<string> {
  await press(page, 'Export my records');
  await press(page, `Export as ${format}`);
  return (await takeSharedFile(page)).toString();
}
