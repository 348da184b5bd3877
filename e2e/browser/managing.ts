// A data manager's steps on the data-management page.
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from '@playwright/test';
import { expect, field, press } from './browser';

export const submissions = (page: Page): Locator =>
  page.getByRole('table', { name: 'Submissions', exact: true }).locator('tbody tr');

const numberIn = (text: string | null, pattern: RegExp) => Number(pattern.exec(text ?? '')?.[1]?.replaceAll(',', ''));

/** Waits until neither the counts nor the list are loading. */
export async function settled(page: Page): Promise<void> {
  await expect(page.getByText(/ submissions · page /)).toBeVisible();
  await expect(page.locator('[aria-busy="true"]')).toHaveCount(0);
}

/** Does something that changes the list, and waits for the new one. */
export async function changeList(page: Page, change: () => Promise<unknown>): Promise<void> {
  const reply = page.waitForResponse(/\/data-management\/submissions\?/);
  await change();
  await reply;
  await settled(page);
}

const card = (page: Page, label: string) =>
  page.getByRole('toolbar', { name: 'Counts for the current filters' }).locator(`[aria-label^="${label}: "]`);

export const cardCount = async (page: Page, label: string): Promise<number> =>
  numberIn(await card(page, label).getAttribute('aria-label'), /: ([\d,]+)/);

export const pressCard = (page: Page, label: string) => changeList(page, () => card(page, label).click());

export const listTotal = async (page: Page): Promise<number> =>
  numberIn(await page.getByText(/ submissions · page /).textContent(), /^([\d,]+)/);

export async function openPanel(page: Page, name: 'Filters' | 'Columns' | 'Export my records'): Promise<void> {
  const toggle = page.getByRole('button', { name, exact: true });
  if ((await toggle.getAttribute('aria-expanded')) !== 'true') await toggle.click();
}

/** Chooses in one of the filter panel's drop-down lists, by the labels. */
export async function filterBy(page: Page, name: string, label: string): Promise<void> {
  await openPanel(page, 'Filters');
  await changeList(page, () => page.getByRole('combobox', { name, exact: true }).selectOption({ label }));
}

/** Ticks a project or a site. */
export async function tick(page: Page, name: string): Promise<void> {
  await openPanel(page, 'Filters');
  await changeList(page, () => page.getByRole('checkbox', { name, exact: true }).click());
}

export async function search(page: Page, text: string): Promise<void> {
  await field(page, /^Search /).fill(text);
  await changeList(page, () => press(page, 'Search'));
}

/** Follows an export link; the file's lines by the names of its columns. */
export async function download(page: Page, link: string): Promise<Record<string, string>[]> {
  const started = page.waitForEvent('download');
  await page.getByRole('link', { name: link, exact: true }).click();
  const text = await readFile(await (await started).path(), 'utf8');
  const lines: string[][] = [[]];
  for (const [, quoted, plain, end] of text.slice(1).matchAll(/(?:"((?:[^"]|"")*)"|([^,\r]*))(,|\r\n)/g)) {
    lines.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain ?? '');
    if (end !== ',') lines.push([]);
  }
  const [header = [], ...rows] = lines.slice(0, -1);
  return rows.map((row) => Object.fromEntries(header.map((name, at) => [name, row[at] ?? ''])));
}

/** One of the overview's five exports, for the filters in force. */
export async function exportOf(page: Page, link: string): Promise<Record<string, string>[]> {
  await openPanel(page, 'Export my records');
  return download(page, link);
}
