/*
 * Reads cases as a coder does, with their attachments, assessments, notes and certificate, and
 * watches which files that leaves on the phone. The first test follows one open case from its
 * narrative through the required assessments to a note, leaves and resumes it, and finally loses
 * it to a refusal by the server. The second opens a case that is already coded and compares its
 * certificate with the cause on the screen. Both use cachedFiles to see that the cache is empty
 * once the files are no longer needed.
 */
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { back, choose, expect, field, press, test } from './phone';
import { openCategory, openQueue } from './reading';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** The files in the phone's cache folder and directly below it. */
const cachedFiles = (page: Page) =>
  page.evaluate(async () => {
    const names: string[] = [];
    async function walk(folder: FileSystemDirectoryHandle): Promise<void> {
      for await (const entry of folder.values()) {
        if (entry.kind === 'file') names.push(entry.name);
        else await walk(entry as FileSystemDirectoryHandle);
      }
    }
    // Asked for without create, so a missing folder makes the call fail instead of passing for an
    // empty cache.
    const files = await (await navigator.storage.getDirectory()).getDirectoryHandle('files');
    await walk(await files.getDirectoryHandle('cache'));
    return names;
  });

test('a coder reads a case with its photo, recording and PDF, grades it and keeps a note', async ({
  page,
  practice,
}) => {
  await openQueue(page, PRACTICE.coder, 'Hill districts');
  await page
    .getByTestId(/^queue-case-HILLS/)
    .first()
    .getByRole('button', { name: 'Pick case' })
    .click();
  await openCategory(page, 'Narration');

  await press(page, 'Open image full screen');
  await press(page, 'Rotate right');
  await press(page, 'Zoom in');
  await expect(page.getByTestId('image-viewer-image')).toHaveAttribute('style', /rotate\(90deg\)/);
  // One press turns the image by 90 degrees and enlarges it from 1 to 1.5; the turn is on the
  // image, the scale on the element around it.
  await expect(page.getByTestId('image-viewer-stage').locator('> div')).toHaveAttribute('style', /scale\(1\.5\)/);
  await back(page);

  // Accepts any length but 00:00, so the recording must have loaded before it is played.
  await expect(page.getByText(/^00:00 \/ (?!00:00)/)).toBeVisible();
  await press(page, 'Play');
  await expect(page.getByText(/^00:01 \//)).toBeVisible();

  // While another app is in front, only the file that it shows is left of the case.
  await press(page, 'Open attached PDF');
  await expect(page.getByText('Loading case…')).toBeVisible();
  // Polled because the clearing takes a moment. The list must hold exactly one name, so a photo or
  // recording left beside the PDF would fail it.
  await expect.poll(() => cachedFiles(page)).toEqual([expect.stringMatching(/\.pdf$/)]);
  await press(page, 'Back to Tamsel');

  await expect(page.getByText('Complete the Narrative Quality Assessment before proceeding.')).toBeVisible();
  for (const grades of await page.getByRole('radiogroup', { name: /^Q\d/ }).all()) {
    await grades.getByRole('radio').last().click();
  }
  await expect(page.getByText('Score: 10 / 10 · Good')).toBeVisible();
  await press(page, 'Save narrative quality');
  await press(page, 'Next');
  // "Next" does not lead on yet: the social autopsy has to be saved as well before the button is
  // enabled.
  await expect(page.getByText(/^Save the Social Autopsy Analysis/)).toBeVisible();
  for (const none of await page.getByRole('checkbox', { name: 'No delay' }).all()) await none.click();
  await press(page, 'Save social autopsy');
  await expect(button(page, 'Next')).toBeEnabled();

  await press(page, 'Notes');
  await field(page, 'Private note').fill('Ask about the bleeding');
  await press(page, 'Save private note');
  await expect(page.getByText(/^Saved \d/)).toBeVisible();
  await back(page);
  await expect.poll(() => cachedFiles(page)).toEqual([]);
  // Resuming leads straight to the notes, where the case was left, and the text must come back
  // although the cache was emptied.
  await press(page, 'Resume case');
  await expect(field(page, 'Private note')).toHaveValue('Ask about the bleeding');

  // Makes the server refuse the next request for a category, whatever the case. "Next" sends such
  // a request, and the phone has to close the case and explain why in the queue.
  await practice.misbehave({ path: '/api/v1/va/*/categories/*', status: 403 });
  await press(page, 'Next');
  await expect(page.getByRole('heading', { name: 'Coding queue' })).toBeVisible();
  await expect(page.getByText('Your case allocation is no longer active.')).toBeVisible();
});

test('a coded case shows its history and hands over its certificate', async ({ page }) => {
  await openQueue(page, PRACTICE.coder, 'Hill districts');
  await choose(page, 'My coded cases');
  // The history may hold cases of other projects or without "Recode", so both the project's prefix
  // and that button are required.
  const coded = page.getByTestId(/^queue-case-HILLS/).filter({ has: button(page, 'Recode') });
  await coded.first().getByRole('button', { name: 'View case' }).click();
  await expect(page.getByText('Ready for coding → Coding in progress')).toBeVisible();
  await expect(button(page, 'Notes')).toBeHidden();
  // The cause comes from the server's data and is not fixed here, so it is read from the screen
  // first and then looked for in the certificate.
  const cause = (
    await page
      .getByText(/^Conclusive cause: /)
      .first()
      .innerText()
  ).replace('Conclusive cause: ', '');

  await press(page, 'COD form (PDF)');
  const file = page.getByRole('link', { name: /^COD-form-HILLS-/ });
  // Fetched inside the page, where the link's address is valid, and read as text, since the
  // practice form is plain HTML that can be searched for the cause.
  const form = await file.evaluate(async ({ href }: HTMLAnchorElement) => (await fetch(href)).text());
  expect(form).toContain(`<th>Underlying cause of death</th><td>${cause}</td>`);
  await press(page, 'Back to Tamsel');
  await expect.poll(() => cachedFiles(page)).toEqual([]);
});
