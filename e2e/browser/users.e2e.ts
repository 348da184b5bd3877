/*
 * Runs the administrator's pages for users and the organisation, partly with a second device
 * beside them. A new account is followed from its creation to a phone that signs in by QR code and
 * then loses its access. The other tests look after addresses and focus: which filters an address
 * keeps, what going back restores, and where the focus lands when a dialog closes.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { PIN, restart, typePin } from '../phone/phone';
import { createAccount, grant, newPhone, showSignInQr, signInWithQr } from './administering';
import { expect, field, openMenuEntry, press, signIn, test } from './browser';

test('a new interviewer gets an account, a grant and a QR code; the phone signs in, and is removed', async ({
  page,
  browser,
  baseURL,
}) => {
  const ila = { name: 'Ila Naya', email: 'ila@practice.example' };
  await signIn(page, PRACTICE.administrator, '/users');
  await createAccount(page, ila);
  await grant(page, ila, PRACTICE.projects.flat, ['Interview']);
  await expect(page.getByText('Invitation email sent.')).toBeVisible();

  const phone = await newPhone(browser, baseURL);
  // The code is shown on the administrator's page first; its result is what the phone then signs
  // in with.
  await signInWithQr(phone, await showSignInQr(page, ila), { acceptTerms: true });
  await expect(phone.getByTestId('home-counts')).toBeVisible();

  await press(page, `Open details of ${ila.name}`);
  await expect(page.getByTestId('status-qr-row')).toHaveText(/^Used/);
  await press(page, 'Remove device');
  await page.getByRole('dialog').getByRole('button', { name: 'Remove device' }).click();
  await expect(page.getByTestId('user-devices')).toContainText('0 device(s)');
  await expect(page.getByTestId('status-device-row')).toHaveCount(0);

  // The PIN still opens the phone although its device is gone from the account. The removal shows
  // only afterwards, when it asks for a new sign-in.
  await restart(phone);
  await press(phone, /^Ila Naya/);
  await typePin(phone, PIN);
  await press(phone, 'Unlock');
  await press(phone, 'Not now');
  await expect(phone.getByRole('button', { name: 'Sign in again', exact: true })).toBeVisible();
  // The phone has a context of its own, which the test has to close itself.
  await phone.context().close();
});

test("the list's filters live in its own address, and in no other page's", async ({ page }) => {
  await signIn(page, PRACTICE.administrator, '/users?enrolment=enrolled&passkey=maybe&page=3');
  // Only the enrolment filter is kept: an unknown passkey value and the page number are dropped
  // from the address.
  await expect(page).toHaveURL(/\/users\?enrolment=enrolled$/);
  // A list with one pattern also demands that there is exactly one card.
  await expect(page.getByTestId('user-card')).toHaveText([/^Meena Misal/]);
  // Pressing the active filter takes it off, so the address below holds the search alone.
  await press(page, 'Filter: App enrolled');
  // Typed key by key, as a user would, so that the focus check below notices if a change of the
  // list or address takes the field away.
  await field(page, 'Search users').pressSequentially('dr k');
  // A space in an address may be written as a plus sign or as %20, and both are accepted.
  await expect(page).toHaveURL(/\/users\?q=dr(\+|%20)k$/);
  await expect(field(page, 'Search users')).toBeFocused();

  await openMenuEntry(page, 'Organization');
  await expect(page).toHaveURL(/\/organization$/);
  await page.goBack();
  await expect(page.getByTestId('user-card')).toHaveText([/^Dr Kiran/]);
  await page.reload();
  await expect(page.getByTestId('user-card')).toHaveText([/^Dr Kiran/]);
});

test('a manager opens the organisation down to the people of a district', async ({ page }) => {
  await signIn(page, PRACTICE.administrator, '/organization');
  await press(page, 'Show Hill districts · HILLS');
  await page.getByRole('button', { name: 'Open Hill state' }).first().click();
  const members = page.getByRole('button', { name: /^Show members of North district/ });
  await members.click();
  await expect(page.getByRole('dialog')).toContainText(PRACTICE.severalProjects.name);
  await page.keyboard.press('Escape');
  // Closing the dialog has to return the focus to the button that opened it, so a keyboard user
  // goes on from the same place.
  await expect(members).toBeFocused();
  await expect(page.getByRole('treeitem', { name: 'Cedar block · Block' })).toBeVisible();
});
