// The practice server's first page, followed as a newcomer would.
import { PRACTICE } from '../../practice-server/accounts';
import { PIN } from '../phone/phone';
import { expect, menu, press, test } from './browser';

test('every role finds its work in the browser', async ({ page }) => {
  // Maps the role in a link's name to the heading that must appear after signing in. The names are
  // matched exactly, so a changed heading on a landing page has to be changed here too.
  const headings = {
    Interviewer: 'VA Interview',
    Supervisor: 'Interview supervision',
    Coder: 'Coding queue',
    Reviewer: 'Review queue',
    'Data manager': 'Top causes of death',
    Administrator: 'Users',
    Mentor: 'Mentor view',
  };
  for (const [role, name] of Object.entries(headings)) {
    // Each round starts again from the first page, with no sign-out step between the roles.
    await page.goto('/');
    await page.getByRole('link', { name: `${role}: Browser` }).click();
    await page.getByLabel('Password').fill(PRACTICE.password);
    await press(page, 'Sign in');
    await menu(page).waitFor();
    await expect(page.getByRole('heading', { name, exact: true })).toBeVisible();
  }
});

test("the preview's page names an account and an interview under way, which goes on with its answers", async ({
  page,
}) => {
  await page.goto('/');
  await page.getByRole('link', { name: 'Interviewer: Phone' }).click();
  // The text is read once, before the phone is used, and the email, password and case number below
  // are all cut out of it.
  const panel = await page.getByRole('complementary').innerText();
  // The whole match is returned, not a group. If the panel names nothing, the fallback text gets
  // typed, and the test fails at a later step.
  const named = (pattern: RegExp) => pattern.exec(panel)?.[0] ?? 'nothing named';
  const phone = page.frameLocator('iframe');
  const tap = (name: string | RegExp) => phone.getByRole('button', { name, exact: true }).click();
  const box = (name: string) => phone.getByRole('textbox', { name, exact: true });

  await phone.getByRole('radio', { name: 'English' }).click();
  await tap(/^Sign in with email or mobile/);
  await box('Email').fill(named(/\S+@\S+/));
  // The lookbehind keeps the label out of the match: "Password abc" gives "abc".
  await box('Password').fill(named(/(?<=Password\s+)\S+/));
  await tap('Log in and enroll this device');
  for (const label of ['PIN', 'Confirm PIN']) {
    await box(`${label} 1 / 6`).focus();
    // The keyboard belongs to the page, not to the frame, and types into whatever has the focus.
    // Just the first box is focused here, so the remaining digits rely on the form to take them
    // from there.
    await page.keyboard.type(PIN);
  }
  await tap('Set PIN');
  await tap('Not now');

  await phone.getByRole('tab', { name: 'Interviews' }).click();
  await box('Search interviews').fill(named(/RIVER-\d+/));
  // A single "Start" button shows that the search found one case, so the tap below cannot start a
  // different one.
  await expect(phone.getByRole('button', { name: 'Start', exact: true })).toHaveCount(1);
  await tap('Start');
  await tap('Resume interview');
  await tap('Select all');
  await tap('Spoken');
  await tap('Respondent agrees');
  // The pages before this one are complete, among them the one that the supervisor's answers belong to.
  await expect(phone.getByText('3 done')).toBeVisible();
  // This test never answers that question, so the checked "Yes" must come from the answers stored
  // earlier.
  await expect(phone.getByRole('radiogroup', { name: /Id10022/ }).getByRole('radio', { name: 'Yes' })).toBeChecked();
});
