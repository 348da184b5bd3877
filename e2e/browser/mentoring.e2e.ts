/*
 * Two tests that both start from the same mentor account. The first follows a note from the
 * mentor's view to the coder's workspace, the second adds a colleague to the institute and removes
 * them again. Both act through the page alone and judge by what it then shows.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { expect, field, press, signIn, test } from './browser';

/**
 * Typed by the mentor and looked for by the coder, so both ends must use the same text.
 */
const NOTE = 'Look at the length of the fever again.';

test("a mentor reads a coder's case and writes a note, which the coder finds at home", async ({ page }) => {
  await signIn(page, PRACTICE.mentor, '/mentor-view');
  await page.getByTestId('mentor-coder').filter({ hasText: PRACTICE.coder.name }).getByRole('button').click();
  const coded = page.getByTestId('mentor-case').first();
  await coded.getByRole('textbox').fill(NOTE);
  await coded.getByRole('button', { name: 'Add note' }).click();
  // The note has to be in place before the link below leaves this page.
  await expect(coded.getByRole('button', { name: 'Retract' })).toBeVisible();
  await coded.getByRole('link').click();
  await expect(page).toHaveURL(/\/app\/workspace\?.*mode=view/);

  await signIn(page, PRACTICE.coder, '/workspace');
  await expect(page.getByText(NOTE)).toBeVisible();
  await press(page, 'Mark as read');
  await expect(page.getByRole('heading', { name: 'Feedback from mentors', exact: true })).toBeVisible();
});

test('an institute admin invites a colleague and removes them again', async ({ page }) => {
  await signIn(page, PRACTICE.mentor, '/mentoring');
  await press(page, 'Add Faculty / Resident Staff');
  await field(page, 'Full Name *').fill('Dr Ila Naya');
  // The two spellings differ in their capital letter, so the invitation goes out only if the form
  // compares addresses regardless of case.
  await field(page, 'Email *').fill('Ila@practice.example');
  await field(page, 'Confirm Email *').fill('ila@practice.example');
  await press(page, 'Hindi');
  await press(page, 'Send Invitation');
  await expect(page.getByRole('listitem').filter({ hasText: 'Dr Ila Naya' })).toContainText('Invited');
  await press(page, 'Remove from Institute');
  await press(page, 'Confirm Removal');
  await expect(page.getByText('Dr Ila Naya removed from Practice Medical College.')).toBeVisible();
});
