// Steps of a coder or reviewer who reads a case on the phone.
import type { Locator, Page } from '@playwright/test';
import { choose, press, signIn } from './phone';

/** From the first start to the queue of one project. Coders and reviewers of the practice server work in several. */
export async function openQueue(page: Page, person: { email: string }, project: string, tab = 'Code'): Promise<void> {
  await signIn(page, person, { name: project });
  await page.getByRole('tab', { name: tab, exact: true }).click();
  await press(page, /^Project: /);
  await choose(page, project);
}

export const categoryList = (page: Page): Locator => page.getByRole('navigation', { name: 'Case categories' });

/** Through the rail on a narrow screen, else through the sidebar. */
export async function openCategory(page: Page, name: string): Promise<void> {
  await page.getByTestId('case-summary').waitFor();
  const tab = page.getByTestId('section-rail-tab');
  if (await tab.isVisible()) await tab.click();
  await categoryList(page).getByRole('button', { name }).click();
}
