// Every way into an account on the phone, and the ways out of it.
import type { Page } from '@playwright/test';
import { enrolmentQr, PRACTICE, signInQr } from '../../practice-server/accounts';
import { choosePin, expect, field, PIN, press, restart, showToCamera, startPhone, test, typePin } from './phone';

const { interviewer, colleague, severalProjects, deviceLimit, newcomer, password } = PRACTICE;

const text = (page: Page, words: string | RegExp) => page.getByText(words);
/**
 * The worklist counts as home; the last star lets its address carry a query.
 */
const atHome = (page: Page) => page.waitForURL('**/worklist*');

/** Enrols with address and password, up to the question for a PIN. */
async function signInWithPassword(page: Page, email: string): Promise<void> {
  // Stops right after the button because accounts differ in what comes next: a PIN, a choice of
  // project, or a list of phones to sign out.
  await press(page, /^Sign in with email or mobile/);
  await field(page, 'Email').fill(email);
  await field(page, 'Password').fill(password);
  await press(page, 'Log in and enroll this device');
}

/**
 * Leaves the interviewer at the worklist with the usual PIN. Tests that need the list of profiles
 * restart the phone afterwards.
 */
async function beginWork(page: Page): Promise<void> {
  await startPhone(page);
  await signInWithPassword(page, interviewer.email);
  await choosePin(page);
  await atHome(page);
}

test('a scanned code enrols the phone, on which a colleague then signs in', async ({ page }) => {
  await startPhone(page);
  await showToCamera(page, 'not a code of ours');
  await expect(text(page, 'This is not a Tamsel enrolment code.')).toBeVisible();
  // A refused code must not end the scanning: the next one is handed over without starting again.
  await page.evaluate((shown) => window.phone.scan(shown), enrolmentQr());
  await expect(text(page, 'practice.tamsel.example')).toBeVisible();
  await press(page, 'Enrol on this server');

  // This code enrols the phone but names no user, so a profile still has to be added with address
  // and password.
  await expect(text(page, 'No interviewer has signed in on this device yet.')).toBeVisible();
  await press(page, 'Add profile');
  await field(page, 'Email').fill(colleague.email);
  await field(page, 'Password').fill(password);
  await press(page, 'Sign in');
  await choosePin(page);
  await atHome(page);
});

test('a sign-in code enrols the phone and signs its user in', async ({ page }) => {
  await startPhone(page);
  // Unlike the enrolment code, this one brings its user along: after the server is confirmed only
  // the PIN is left to choose.
  await showToCamera(page, signInQr());
  await press(page, 'Enrol on this server');
  await choosePin(page);
  await atHome(page);
});

test('with address and password; who has several projects chooses the one of the phone', async ({ page }) => {
  await startPhone(page);
  await signInWithPassword(page, severalProjects.email);
  await press(page, /^Hill districts/);
  await choosePin(page);
  await atHome(page);
  // The chosen project must outlast a restart, so it is read from the screen that comes after one.
  await restart(page);
  await expect(text(page, 'HILLS · Hill districts')).toBeVisible();
});

test('a code typed as the password gives the password, which then signs in', async ({ page }) => {
  await startPhone(page);
  await press(page, /^Sign in with email or mobile/);
  await field(page, 'Email').fill(newcomer.email);
  await field(page, 'Password').fill(newcomer.signInCode.toLowerCase());
  await press(page, 'Log in and enroll this device');

  await expect(text(page, /^That looks like a sign-in code/)).toBeVisible();
  // The code was typed in lower case into the password field. It must turn up in the field for
  // codes, written as the account has it.
  await expect(field(page, 'Sign-in code')).toHaveValue(newcomer.signInCode);
  await page.getByRole('switch', { name: 'I accept the terms' }).click();
  await press(page, 'Get my password');
  await press(page, 'I have saved it');
  await choosePin(page);
  await atHome(page);
});

test('an account on too many phones gives up one of them', async ({ page }) => {
  await startPhone(page);
  await signInWithPassword(page, deviceLimit.email);
  const phones = page.getByRole('button', { name: /Last seen/ });
  // Waits for the whole list, so that the first phone is not pressed while the others are still
  // coming.
  await expect(phones).toHaveCount(3);
  await phones.first().click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out and continue' }).click();
  await choosePin(page);
  await atHome(page);
});

test('anyone gets a demo account for a small calculation', async ({ page, practice }) => {
  await startPhone(page);
  await press(page, /^Try the demo/);
  await press(page, 'Create a demo account');
  await field(page, 'Username').fill('Field.Tester');
  await field(page, 'Password').fill('field-practice');
  await field(page, 'Confirm password').fill('field-practice');
  await page.getByRole('checkbox', { name: 'I have read the notice and accept it' }).click();
  // The account exists and the phone is enrolled when the sign-in fails; trying again must do.
  await practice.misbehave({ path: '/api/v1/auth/sessions', status: 503 });
  await press(page, 'Create account and start');
  // Nothing is typed again here: the second try has to go on with the details already given.
  await press(page, 'Try again');
  await choosePin(page);
  await atHome(page);
});

test('wrong PINs close the profile for a while; the password lets the user set a new one', async ({ page }) => {
  await beginWork(page);
  await restart(page);

  await press(page, /^Asha Namuna/);
  // One message for each of five wrong tries: the third says that two are left, the fourth that
  // one is, and the fifth closes the profile for a minute.
  for (const message of ['Wrong PIN.', 'Wrong PIN.', /After 2 more/, /After 1 more/, /Try again in 1 min/]) {
    await typePin(page, '000000');
    await press(page, 'Unlock');
    await expect(text(page, message)).toBeVisible();
  }
  await expect(page.getByRole('button', { name: 'Unlock' })).toBeDisabled();
  // Moves the phone's clock on by 61 seconds, one more than the minute's wait, so the test need
  // not sit it out.
  await page.evaluate(() => window.phone.set({ clockOffset: 61_000 }));
  await expect(text(page, /Try again in/)).toBeHidden();

  await press(page, 'Forgot PIN? Sign in with password');
  await field(page, 'Email').fill(interviewer.email);
  await field(page, 'Password').fill(password);
  await press(page, 'Sign in');
  // The new PIN differs from the usual one, so unlocking with it after the restart shows that it
  // has replaced the old.
  await choosePin(page, '135791');
  await atHome(page);
  await restart(page);
  await press(page, /^Asha Namuna/);
  await typePin(page, '135791');
  await press(page, 'Unlock');
  await atHome(page);
});

test('whoever signed out signs in again and finds the same PIN', async ({ page }) => {
  await beginWork(page);
  await press(page, 'Account');
  await press(page, 'Sign out');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }).click();

  await press(page, /^Asha Namuna, Signed out/);
  // A refused sign-in must leave the signed-out profile as it was; the right one after it still
  // meets the old PIN.
  await field(page, 'Email').fill(colleague.email);
  await field(page, 'Password').fill('wrong');
  await press(page, 'Sign in');
  await expect(text(page, 'The email or password is incorrect.')).toBeVisible();
  await field(page, 'Email').fill(interviewer.email);
  await field(page, 'Password').fill(password);
  await press(page, 'Sign in');
  // The PIN is asked for once and not chosen anew, which shows that signing out has kept it.
  await typePin(page, PIN);
  await press(page, 'Unlock');
  // The quicker ways to unlock are offered twice.
  await press(page, 'Not now');
  await atHome(page);
});

test('a phone that the server has struck off enrols again', async ({ page, practice }) => {
  await beginWork(page);
  await restart(page);
  await press(page, 'Add profile');
  // Strikes off every device the server knows, which spares finding out which one is this phone.
  // It happens with the sign-in already open, so the phone learns of it only when it sends the
  // password.
  for (const { device_id } of await practice.records('devices')) {
    await practice.change('devices', String(device_id), { revoked: true });
  }
  await field(page, 'Email').fill(colleague.email);
  await field(page, 'Password').fill(password);
  await press(page, 'Sign in');
  await press(page, 'Enrol again');
  await choosePin(page);
  await atHome(page);
});

test('a finger on the sensor unlocks', async ({ page }) => {
  await startPhone(page);
  await signInWithPassword(page, interviewer.email);
  // Sets the PIN step by step, because this test accepts the fingerprint that is offered next. The
  // first touch turns it on; the second, after the restart, unlocks without a PIN.
  await typePin(page, PIN);
  await typePin(page, PIN, 'Confirm PIN');
  await press(page, 'Set PIN');
  await press(page, 'Use fingerprint');
  await press(page, 'Touch the sensor');
  await atHome(page);
  await restart(page);
  await press(page, /^Asha Namuna/);
  await press(page, 'Touch the sensor');
  await atHome(page);
});

test('a profile is deleted only by its owner, and only after the last question', async ({ page }) => {
  await beginWork(page);
  await restart(page);

  // The locator is looked up afresh at each use, so it finds the profile again after the first
  // round is cancelled.
  const profile = page.getByRole('button', { name: /^Asha Namuna/ });
  await profile.click();
  await press(page, 'Delete profile');
  // The first round proves the owner by PIN and stops at the last question. Cancelling must leave
  // the profile in the list, where the second round presses it again.
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await expect(text(page, /Nothing is waiting to be sent/)).toBeVisible();
  await press(page, 'Cancel');

  await profile.click();
  await press(page, 'Delete profile');
  // The second round proves the owner by password instead, and goes through to the end.
  await press(page, 'Use password instead');
  await field(page, 'Email').fill(interviewer.email);
  await field(page, 'Password').fill(password);
  await press(page, 'Sign in');
  // Being the owner is not enough: the button stays disabled until the word is typed. Small
  // letters will do, as "delete" does for DELETE.
  await expect(page.getByRole('button', { name: 'Delete profile' })).toBeDisabled();
  await field(page, 'Type DELETE to confirm').fill('delete');
  await press(page, 'Delete profile');
  // A newly enrolled phone says the same: the profile is gone, but the phone need not enrol again.
  await expect(text(page, 'No interviewer has signed in on this device yet.')).toBeVisible();
});
