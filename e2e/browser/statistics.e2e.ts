/*
 * Walks through the statistics pages as a manager and as a supervisor, comparing what one place
 * shows with what another says. Counts read from a label must come back in the downloaded
 * spreadsheet and in the length of the case list. A view must also survive as an address alone,
 * through a reload and in a second tab. The last test uses a small window and a server that fails.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { accessibilityFaults, expect, press, signIn, test } from './browser';

const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
const stageLine = (page: Page) => page.getByRole('img', { name: /^Deaths: / });

test('a manager follows the pipeline from project to unit to case', async ({ page, practice }) => {
  // There must be more coded cases than the list shows at first, or the press on "Load more" below
  // would find no button.
  await practice.reset(600);
  await signIn(page, PRACTICE.dataManager, '/statistics');
  await openTab(page, 'Projects');
  await press(page, 'Hill districts. Open its overview.');
  await press(page, /^Hill state: /);
  await press(page, /^North district: /);
  await expect(page.getByRole('img', { name: /^Pine block: / })).toBeVisible();
  await expect(page).toHaveURL(/\/statistics\?project=HILLS&unit=H-NORTH$/);
  await expect(page.getByRole('img', { name: /^Acute cardiac disease: deaths \d+, / })).toBeVisible();
  await press(page, 'Show by interviewer');
  await expect(page.getByText(/^Ravi Namuna: \d+ registered/)).toBeVisible();
  expect(await accessibilityFaults(page)).toEqual([]);

  // A label such as "Deaths: 12, interviewed 9, coded 5" would give 12, 9 and 5. The numbers are
  // taken by position, and a grouped one such as 1,200 would count as two.
  const [deaths, interviewed, coded] = (await stageLine(page).getAttribute('aria-label'))?.match(/\d+/g) ?? [];
  // Not awaited here on purpose: the listener has to stand before the press, and the file is
  // collected two lines further on.
  const download = page.waitForEvent('download');
  await press(page, 'Download as spreadsheet (CSV)');
  const csv = await readFile(await (await download).path(), 'utf8');
  expect(csv).toContain(`Total,all,${deaths},${interviewed},${coded},`);

  await openTab(page, 'Codings');
  await press(page, `Coded (${coded})`);
  const cases = page.getByRole('table', { name: 'Codings' }).getByRole('rowheader');
  // This waits until the filter has taken hold, so that "Load more" continues the filtered list.
  await expect(page.getByRole('cell', { name: 'Awaiting coding' })).toHaveCount(0);
  await press(page, 'Load more');
  // One press has to bring all that remain, so the rows add up to the count in the stage line. The
  // last row is opened next because it shows that the added ones work too.
  await expect(cases).toHaveCount(Number(coded));
  const id = await cases.last().innerText();
  await press(page, `View ${id}`);
  await expect(page).toHaveURL(/\/app\/workspace\?.*mode=view/);
  await expect(page.getByText(id).first()).toBeVisible();
});

test('a reload and a copied link give the same view; an area that is gone falls back', async ({
  page,
  context,
  practice,
}) => {
  await practice.reset(40);
  // Of the three parameters only the project is known: the site and "from" must vanish from the
  // address while the project stays chosen.
  await signIn(page, PRACTICE.dataManager, '/statistics?project=RIVER&site=gone&from=mail');
  await expect(page).toHaveURL(/\/statistics\?project=RIVER$/);
  await press(page, /^Riverside: /);
  await expect(page.getByRole('heading', { name: 'Riverside' })).toBeVisible();
  await openTab(page, 'Deaths');
  // The chosen area already counts as one filter. Period and source add two, which makes the 3
  // expected below.
  await press(page, 'Filters, 1 active');
  await page.getByRole('combobox', { name: 'Period' }).selectOption('Last 30 days');
  await page.getByRole('combobox', { name: 'Source' }).selectOption('Reported deaths');
  await press(page, 'Done');
  await expect(page.getByRole('button', { name: 'Filters, 3 active' })).toBeFocused();
  await press(page, /^Pending \(/);
  await expect(page.getByRole('cell', { name: 'Interview pending' }).first()).toBeVisible();
  await expect(page.getByRole('cell', { name: 'Coded' })).toHaveCount(0);
  // Reading the texts does not wait for anything, so the two checks above must first have seen the
  // filtered table.
  const cases = await page.getByRole('rowheader').allInnerTexts();
  expect(await accessibilityFaults(page)).toEqual([]);

  const copy = await context.newPage();
  await copy.goto(page.url());
  await page.reload();
  for (const shown of [page, copy]) {
    // Given a list, the check asks for the same number of rows in the same order.
    await expect(shown.getByRole('rowheader')).toHaveText(cases);
    await expect(shown.getByText('Area: Riverside')).toBeVisible();
  }
});

test('on a small screen a failed load is tried again, and overdue work is one tap away', async ({ page, practice }) => {
  await practice.reset(40);
  await page.setViewportSize({ width: 360, height: 740 });
  // Arranged before the sign-in, since that already opens the statistics and the first load has to
  // fail.
  await practice.misbehave({ path: '/api/v1/area/projects', status: 503 });
  await signIn(page, PRACTICE.supervisor, '/statistics');
  await expect(page.getByRole('alert')).toContainText('Statistics could not be loaded.');
  await press(page, 'Try again');
  await press(page, /not interviewed after 14 days/);
  await expect(page.getByText(PRACTICE.supervised.overdue)).toBeVisible();
  await expect(page.getByRole('button', { name: /^View / })).toHaveCount(0);
  // The scroll width grows with anything wider than the window, so 360 means that nothing makes
  // the page scroll sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360);
});
