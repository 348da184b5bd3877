// Deaths are registered whatever comes between, and followed up until their interview.
import type { Page, Route } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import {
  back,
  choose,
  expect,
  field,
  PIN,
  press,
  registeredDeaths,
  restart,
  setNetwork,
  signIn,
  test,
  typePin,
} from './phone';

const { interviewer, reporter } = PRACTICE;

/**
 * Looks only inside the main region, so the same words in a dialog or bar outside it cannot
 * satisfy an expectation.
 */
const text = (page: Page, words: string | RegExp) => page.getByRole('main').getByText(words);

/** What the family says first: who died, and when. */
async function describeDeath(page: Page, name: string): Promise<void> {
  // The estimated age comes last, after "Not known" has been chosen. The date of death is fixed
  // and lies in a native date input, which takes it as year-month-day whatever the locale.
  await field(page, 'Name of the deceased').fill(name);
  await choose(page, 'Female');
  await press(page, /^Date of death/);
  await page.locator('input[type=date]').fill('2026-01-05');
  await press(page, 'OK');
  await choose(page, 'Not known');
  await field(page, 'Estimated age').fill('70');
}

async function choosePlace(page: Page): Promise<void> {
  await press(page, /^Site and unit/);
  await press(page, 'Riverside');
}

test('a registration outlives a reload, goes into its interview and reaches the server', async ({ page, practice }) => {
  await signIn(page, interviewer);
  await page.getByRole('tab', { name: 'Register' }).click();
  await describeDeath(page, 'Radha Bai');
  await choosePlace(page);
  await press(page, 'Capture location');
  await press(page, 'While using the app');
  await expect(text(page, 'Location captured, accurate to about 12 m')).toBeVisible();
  // Typed with a small d on purpose: the server must hold it as D/2026/0042 under identifiers.CRS,
  // which the end of this test checks.
  await field(page, 'Death registration number').fill('d/2026/0042');
  await press(page, 'Select all');
  await press(page, 'Respondent agrees');
  await field(page, 'Informant name').fill('Sita Bai');
  await field(page, 'Phone number').fill('+91 98765 43210');
  // One number has three forms here: typed as +91 98765 43210, shown as 987 654 3210 without the
  // country code, and stored on the server as 9876543210.
  await expect(field(page, 'Phone number')).toHaveValue('987 654 3210');
  // The phone puts the app away, and some time later it needs the memory.
  await page.evaluate(() => window.phone.background());
  await page.waitForTimeout(2000);
  await restart(page);
  // After the restart the app is locked. The same person is picked by name and unlocks with the
  // PIN, with no new sign-in, before the half-filled form can be reached.
  await press(page, /^Asha Namuna/);
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
  await page.getByRole('tab', { name: 'Register' }).click();
  // Nothing is typed again from here to the save, so whatever reaches the server must have come
  // out of the draft that outlived the restart.
  await expect(field(page, 'Informant name')).toHaveValue('Sita Bai');
  await expect(text(page, 'Location captured, accurate to about 12 m')).toBeVisible();
  await press(page, 'Save and start interview');
  await page.waitForURL('**/form*');
  await expect(page.getByText('Radha Bai')).toBeVisible({ timeout: 15_000 });
  await back(page);
  // The phone may still be busy with its first sync, which began without this death.
  const send = page.getByTestId('home-send-now');
  // The whole block is repeated until it passes. isVisible answers at once without waiting, and
  // the button may vanish before the click, so the short timeout ends only this attempt. Sending
  // again is harmless to the check: the count must still come to exactly one.
  await expect(async () => {
    if (await send.isVisible()) await send.click({ timeout: 1000 });
    expect(await registeredDeaths(practice)).toHaveLength(1);
  }).toPass();
  // Takes the last record of the table, which is the newest death. toMatchObject compares only the
  // named fields, so others may be added to the record without breaking this.
  expect((await practice.records('deaths')).at(-1)).toMatchObject({
    fields: { deceased_name: 'Radha Bai', informant_phone: '9876543210' },
    identifiers: { CRS: 'D/2026/0042' },
    fix: { accuracy_m: 12 },
    consent: { decision: 'granted' },
  });
});

test('a connection that breaks during Save makes no second death', async ({ page, practice }) => {
  await signIn(page, reporter);
  await page.getByRole('tab', { name: 'Register' }).click();
  await choosePlace(page);
  await describeDeath(page, 'Radha Bai');
  // The server stores the death, and the phone never hears of it.
  const loseReply = async (route: Route) => {
    // fetch really carries the request to the server, and only then does abort give the page a
    // reset connection. Aborting without the fetch would test a lost request instead of a lost
    // reply.
    await route.fetch();
    await route.abort('connectionreset');
  };
  // Must be in place before the first Save. With times: 1 the route serves a single request, so
  // the second Save goes to the server undisturbed.
  await page.route('**/api/v1/intake/deaths', loseReply, { times: 1 });
  await press(page, 'Save');
  await expect(text(page, /could not save the death record/)).toBeVisible();
  await press(page, 'Save');
  await page.waitForURL('**/worklist*');
  await expect(text(page, 'Radha Bai')).toBeVisible();
  // Save was pressed twice and the server was reached twice, yet one death may exist: the repeated
  // request has to be recognised as the same registration.
  expect(await registeredDeaths(practice)).toHaveLength(1);
});

test('a contact and a visit wait for the network; then the interview starts from the case', async ({
  page,
  practice,
}) => {
  await signIn(page, interviewer);
  await page.getByRole('tab', { name: 'Interviews' }).click();
  await page
    .getByTestId(/^interview-case-/)
    .last()
    .getByRole('button', { name: 'Start' })
    .click();
  // The case must be on the screen before the network goes, since the next steps are done offline
  // from this page.
  await expect(page.getByRole('button', { name: 'Start interview' })).toBeVisible();
  await setNetwork(page, 'offline');
  await press(page, 'Log contact attempt');
  await choose(page, 'No answer');
  await press(page, 'Save');
  await expect(text(page, 'Contact attempt: No answer')).toBeVisible();
  await press(page, 'Set next visit');
  // The en-CA locale writes a date as year-month-day, such as 2026-01-05. It uses the local time
  // zone, whereas toISOString would give the UTC day, which can differ around midnight. 86,400,000
  // ms are 24 hours.
  const tomorrow = new Date(Date.now() + 86_400_000).toLocaleDateString('en-CA');
  await field(page, 'Next visit date').fill(tomorrow);
  await press(page, 'Save');
  // Two entries wait: the contact attempt and the next visit. The empty table on the server shows
  // that neither got out, and makes the later count of one attempt meaningful.
  await expect(text(page, 'Waiting to send')).toHaveCount(2);
  expect(await practice.records('attempts')).toEqual([]);

  await setNetwork(page, 'online');
  // Waits until both entries have lost their mark. Only then is the server read, because that read
  // happens once and does not retry.
  await expect(text(page, 'Waiting to send')).toHaveCount(0);
  await expect(text(page, 'Interview status: Scheduled')).toBeVisible();
  expect(await practice.records('attempts')).toHaveLength(1);
  await press(page, 'Start interview');
  await page.waitForURL('**/form*');
});
