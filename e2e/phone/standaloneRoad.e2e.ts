// The whole road without a server: the phone holds the only copy, and its backup is all that is left of it.
import type { Page } from '@playwright/test';
import { completeInterview } from './interviewing';
import { beginStandaloneInterview, codeOnPhone, leaveScreen, openPendingCase, recordNarrative } from './offlineCoding';
import { back, expect, press, setNetwork, setUpStandalone, test } from './phone';
import { openCategory } from './reading';
import { backUp, exportRecords, openSettings, restore } from './settings';

const CAUSE = 'CA40.Z';

/** A factory reset: nothing of the app's files, keys or settings remains. */
async function erasePhone(page: Page): Promise<void> {
  // Read before the page is left, since about:blank has no origin to clear. Leaving first also
  // means that no running app can write to the storage while it is erased. The CDP session works
  // in Chromium only.
  const { origin } = new URL(page.url());
  await page.goto('about:blank');
  const browser = await page.context().newCDPSession(page);
  await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
}

test('an interview is coded and backed up; an erased phone restores it and exports the same', async ({ page }) => {
  await setUpStandalone(page);
  await setNetwork(page, 'offline');
  await beginStandaloneInterview(page);
  await recordNarrative(page);
  await completeInterview(page);
  await openPendingCase(page);
  await codeOnPhone(page, CAUSE);
  await leaveScreen(page);
  await openSettings(page);
  // The yardstick for the restored phone. Nothing is changed between this export and the backup,
  // so both describe the same state.
  const before = await exportRecords(page, 'CSV');
  expect(before).toContain(CAUSE);
  const backup = await backUp(page);
  // Searches the raw bytes of the backup for the name, which must not be legible in it.
  expect(backup.includes('Misal')).toBe(false);

  await erasePhone(page);
  await setUpStandalone(page);
  await setNetwork(page, 'offline');
  // Proves that the phone is empty. Without it, records that survived the erasing could pass for
  // restored ones.
  await expect(page.getByRole('tab', { name: 'Coded (0)' })).toBeVisible();
  await openSettings(page);
  await restore(page, backup);
  await expect(page.getByText(/^1 records restored/)).toBeVisible();
  // Compared as whole text, so a changed order, a lost column or a different value would fail.
  expect(await exportRecords(page, 'CSV')).toBe(before);

  await back(page);
  await page.getByRole('tab', { name: 'Coded (1)' }).click();
  await press(page, /^View/);
  await expect(page.getByText(`Conclusive cause: ${CAUSE}`)).toBeVisible();
  await openCategory(page, 'Narration');
  await expect(page.getByText('He had fever and a cough for three weeks.').first()).toBeVisible();
  // The recording is not in the CSV, so its return from the backup is checked by opening it.
  await press(page, 'Open attachment');
  await expect(page.getByText('00:00 / 00:01')).toBeVisible();
});
