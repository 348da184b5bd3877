/*
 * Walks through the phone's settings against the practice server: each row has to have its effect,
 * and each failure has to be shown where the user can see it. The tests start from a signed-in or
 * standalone phone and reach the screen through openSettings, again after any step that leaves it.
 * In the first test the steps build on one another, and the change of server stands last because
 * it ends the session that the others need. The second moves between a project and the demo, and
 * the third needs no server.
 */
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import {
  back,
  choose,
  choosePin,
  expect,
  field,
  PIN,
  press,
  setNetwork,
  setUpStandalone,
  signIn,
  test,
  typePin,
} from './phone';
import { openSettings } from './settings';

const toggle = (page: Page, name: string | RegExp) => page.getByRole('switch', { name });
/**
 * Limited to the alert dialog, because a row and the button that confirms it can bear the same
 * name, as with "Change server / re-enrol".
 */
const confirm = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click();

test('the rows of the settings do their work', async ({ page, practice }) => {
  await signIn(page, PRACTICE.interviewerAndCoder);
  await openSettings(page);
  await expect(page.getByText('This phone', { exact: true })).toHaveCount(2);

  await press(page, 'Profile and project access');
  await expect(page.getByText(/^Current · /)).toBeVisible();
  // The same profile is shown as current with a network and as a saved copy without one; the page
  // changes while it stays open.
  await setNetwork(page, 'offline');
  await expect(page.getByText(/^Saved on phone · /)).toBeVisible();
  await setNetwork(page, 'online');
  await back(page);

  // The refusal strikes one request only: the second try below gets through with nothing called to
  // lift it.
  await practice.misbehave({ path: '*/deletion-request', status: 403, code: 'forbidden' });
  await press(page, 'Delete account');
  await confirm(page, 'Send request');
  // In the viewport, not merely visible: Playwright also calls an element visible when it lies
  // outside the scrolled area, where the user would not see the message.
  await expect(page.getByText(/^You do not have permission/)).toBeInViewport();
  await press(page, 'Delete account');
  await confirm(page, 'Send request');
  await expect(page.getByText(/^Your request was sent/)).toBeVisible();
  await press(page, /^Check that the server fits/);
  await expect(page.getByText(/^Compatible with server|^Works with this server/)).toBeVisible();
  await press(page, /^Check for updates/);
  await expect(page.getByText('You have the newest version.')).toBeVisible();
  await press(page, /^Camera, /);
  await press(page, 'While using the app');
  // The row is there only as long as the permission is not granted.
  await expect(page.getByRole('button', { name: /^Camera, / })).toBeHidden();

  await press(page, 'Open-source licences');
  await press(page, 'Show other software notices');
  await expect(page.getByText(/PACKAGE INVENTORY/)).toBeVisible();
  await back(page);

  // Turning the fingerprint on asks for the PIN and then the sensor, and leaves the settings, so
  // they are opened again to read the switch. Turning it off takes one click.
  await toggle(page, /fingerprint/i).click();
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Touch the sensor');
  await openSettings(page);
  await expect(toggle(page, /fingerprint/i)).toBeChecked();
  await toggle(page, /fingerprint/i).click();
  await expect(toggle(page, /fingerprint/i)).not.toBeChecked();

  await press(page, 'Change server / re-enrol');
  await confirm(page, 'Change server / re-enrol');
  await expect(page.getByRole('button', { name: /^Sign in with email or mobile/ })).toBeVisible();
  // The table also holds sessions of other people. Of this user's, none may still be open on the
  // server after the re-enrolment.
  const sessions = (await practice.records('sessions')).filter(
    ({ user_id }) => user_id === PRACTICE.interviewerAndCoder.userId,
  );
  expect(sessions.filter(({ ended }) => !ended)).toEqual([]);
});

test('a phone that entered the demo deletes its account there and finds back to its project', async ({ page }) => {
  await signIn(page, PRACTICE.interviewer);
  await openSettings(page);
  await choose(page, 'Demo');
  await press(page, 'Create a demo account');
  await field(page, 'Username').fill('Field.Tester');
  await field(page, 'Password').fill(PRACTICE.password);
  await field(page, 'Confirm password').fill(PRACTICE.password);
  await page.getByRole('checkbox', { name: 'I have read the notice and accept it' }).click();
  await press(page, 'Create account and start');
  await choosePin(page);

  // A locator is looked up anew at each use, so the same one serves before the demo account is
  // deleted and after it. It shows that the project's profile stays on the phone, locked.
  const project = page.getByRole('button', { name: `${PRACTICE.interviewer.name}, Locked` });
  await openSettings(page);
  await choose(page, 'Active');
  await expect(project).toBeVisible();

  await page.getByText('Settings', { exact: true }).click();
  await choose(page, 'Demo');
  // Matched whatever the case, as the name was typed "Field.Tester".
  await press(page, /^field.tester, Locked/i);
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
  await openSettings(page);
  // The name appears twice: first on the row, then, after the password, on the button of the form.
  // The dialog asks once more.
  await press(page, 'Delete account');
  await field(page, 'Password').fill(PRACTICE.password);
  await press(page, 'Delete account');
  await confirm(page, 'Delete');
  await expect(page.getByText('Account deleted')).toBeVisible();
  await expect(project).toBeVisible();
});

test('a profile that was not saved says so below its long form', async ({ page }) => {
  await setUpStandalone(page);
  await openSettings(page);
  await press(page, 'Offline profile');
  // A single space is not an empty string, yet it must be refused as a name.
  await field(page, 'Name').fill(' ');
  await press(page, 'Save profile');
  await expect(page.getByText('Enter a name.')).toBeInViewport();
});
