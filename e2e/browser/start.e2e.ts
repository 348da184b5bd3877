/*
 * Follows the sign-in from both ends: how a page under /app/ is reached without one, and what an
 * open page does when it ends. The first test fills in the form by hand and leaves through the
 * menu. The second clears the cookies beneath an open page, so the page learns of it only from a
 * later request or event.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { expect, menu, openMenuEntry, press, signIn, test } from './browser';

test('a bookmarked page is reached through the sign-in, and signing out closes it again', async ({ page }) => {
  // Nobody is signed in yet. The query has to survive the form, as the same address with
  // tab=deaths is expected afterwards.
  await page.goto('/app/collection?tab=deaths');
  await press(page, /sign in/i);
  await page.getByLabel('E-mail address').fill(PRACTICE.interviewer.email);
  await page.getByLabel('Password').fill(PRACTICE.password);
  await press(page, 'Sign in');
  await expect(page).toHaveURL('/app/collection?tab=deaths');
  await expect(menu(page)).toContainText(PRACTICE.interviewer.name);

  await openMenuEntry(page, 'Sign out');
  await expect(page).toHaveURL('/vaauth/valogin');
  for (const path of ['no-such-page', 'profile-access']) {
    await page.goto(`/app/${path}`);
    await expect(page).toHaveURL('/app/');
  }
  await expect(page.getByRole('button', { name: /sign in/i })).toBeVisible();
});

test('after the sign-in has ended, every page leads to a new one and a restored page shows no names', async ({
  page,
}) => {
  await signIn(page, PRACTICE.interviewer, '/collection');
  await page.getByRole('tablist').waitFor();
  await page.context().clearCookies();
  await press(page, 'Refresh');
  // The wait for the new tab starts together with the press, because an event fired before anybody
  // listens would be missed.
  const [other] = await Promise.all([page.context().waitForEvent('page'), press(page, 'Sign in again')]);
  await expect(other).toHaveURL('/vaauth/valogin?next=%2Fapp%2F');
  await signIn(other, PRACTICE.interviewer);
  // The test browser's pages never lose the focus.
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  // Both tabs belong to one context and share its cookies, so the sign-in made in the other tab
  // counts here as well.
  await expect(page.getByTestId('signed-out-notice')).toBeHidden();

  await signIn(page, PRACTICE.interviewer, '/collection');
  await page.getByRole('tablist').waitFor();
  await page.context().clearCookies();
  // The test browser has no back/forward cache.
  await page.evaluate(() => dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  await expect(page.getByRole('heading', { name: 'Sign in' })).toBeVisible();
  await expect(page.getByRole('tablist')).toBeHidden();
});
