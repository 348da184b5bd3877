// Steps in the browser front end. Every test has a practice server of its own, as the phone's tests have.
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { press } from '../phone/phone';

export { choose, expect, field, press, test } from '../phone/phone';

export const menu = (page: Page) => page.getByRole('navigation');

/** Signs in on the server's page and waits for the app at `path` (without "/app"); "/" leads on to the user's work. */
export async function signIn(page: Page, { email }: { email: string }, path = '/'): Promise<void> {
  await page.goto(`/vaauth/valogin?next=${encodeURIComponent(`/app${path}`)}`);
  await page.getByLabel('E-mail address').fill(email);
  await page.getByLabel('Password').fill(PRACTICE.password);
  await press(page, 'Sign in');
  await menu(page).waitFor();
}

/** Signs in without the server's page, as in another tab. */
export async function startSession(page: Page, { email }: { email: string }): Promise<void> {
  const form = { identifier: email, password: PRACTICE.password };
  await page.request.post('/vaauth/valogin', { form, maxRedirects: 0, timeout: 60_000 });
}

/** Presses an entry of the menu, also one under "More". */
export async function openMenuEntry(page: Page, name: string): Promise<void> {
  const entry = (label: string) => menu(page).getByRole('button', { name: label, exact: true });
  if (!(await entry(name).isVisible())) await entry('More').click();
  await entry(name).click();
}

/** The ids of the accessibility rules that the page breaks. Some buttons say more to a screen reader than they show. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  const { violations } = await new AxeBuilder({ page }).disableRules('label-content-name-mismatch').analyze();
  return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`);
}
