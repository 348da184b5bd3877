import { PRACTICE } from '../../practice-server/accounts';
import { expect, menu, openMenuEntry, press, test } from './browser';

test('a bookmarked page is reached through the sign-in, and signing out closes it again', async ({ page }) => {
  await page.goto('/app/collection?tab=deaths');
  await press(page, /sign in/i);
  await page.getByLabel('E-mail address').fill(PRACTICE.interviewer.email);
  await page.getByLabel('Password').fill(PRACTICE.password);
  await press(page, 'Sign in');
  await expect(page).toHaveURL('/app/collection?tab=deaths');
  await expect(menu(page)).toContainText(PRACTICE.interviewer.name);

  await openMenuEntry(page, 'Sign out');
  await expect(page).toHaveURL('/vaauth/valogin');
  await page.goto('/app/no-such-page');
  await expect(page).toHaveURL('/app/');
  await expect(page.getByRole('button', { name: /sign in/i })).toBeVisible();
});
