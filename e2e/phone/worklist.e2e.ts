// From the first sign-in to the next step: the interviewer's home, the list of interviews and what is done from there.
import { PRACTICE } from '../../practice-server/accounts';
import { back, expect, press, signIn, test } from './phone';

// Far behind the server's calendar: a date of death must not move with the phone.
test.use({ timezoneId: 'America/Los_Angeles' });

// The steps depend on each other: the draft begun from the home is the one that is resumed and
// then deleted.
test('the home names the next step, the list finds the case', async ({ page, practice }) => {
  await signIn(page, PRACTICE.interviewer);
  await press(page, /^\d+ To do\. View$/);
  const search = page.getByRole('textbox', { name: 'Search interviews' });
  const cards = page.getByTestId(/^interview-case-/);
  const id = (await cards.first().getByTestId('case-id-line').textContent()) ?? '';
  await search.fill(id);
  // The list must shrink to one card before its text is checked, because a text expectation on a
  // locator that matches several elements fails.
  await expect(cards).toHaveCount(1);
  // The expected date comes from the practice server's record with the same id, so the card is
  // compared with the source and not with itself.
  const death = (await practice.records('deaths')).find(({ unique_id }) => unique_id === id);
  const { date_of_death = '' } = (death?.fields ?? {}) as Record<string, string>;
  // A date without a time is read as midnight UTC, which in Los Angeles is still the day before.
  // Formatting in UTC keeps the calendar day.
  const day = { day: 'numeric', month: 'short', year: 'numeric', timeZone: 'UTC' } as const;
  await expect(cards).toContainText(new Date(date_of_death).toLocaleDateString('en-IN', day));
  await search.fill('nobody');
  await expect(page.getByText('No interviews match your search.')).toBeVisible();

  await page.getByRole('tab', { name: 'Home' }).click();
  await press(page, 'Start an interview');
  await press(page, 'Riverside');
  await press(page, 'Select all');
  await press(page, 'Respondent agrees');
  await page.getByRole('textbox', { name: /Age of the interviewer/ }).fill('34');
  await back(page);
  await expect(page.getByRole('main').getByTestId('home-next-step')).toContainText('Resume Untitled interview');
  await press(page, 'Resume draft');
  // The form must be open before the back key is pressed, or the press could act on the screen
  // before it.
  await page.waitForURL('**/form*');
  await back(page);

  await page.getByRole('tab', { name: 'Interviews' }).click();
  await press(page, 'Delete draft');
  // The search is limited to the dialog because the button that opened it has the same name.
  await page.getByRole('dialog').getByRole('button', { name: 'Delete draft' }).click();
  await expect(page.getByText('Draft deleted')).toBeVisible();
  // This also passes when no such button exists, so the message above is awaited first.
  await expect(page.getByRole('button', { name: 'Resume' })).toBeHidden();

  // The back key closes a sheet first, and only then leads home.
  await page.getByRole('tab', { name: /^Sync/ }).click();
  await expect(page.getByRole('dialog', { name: 'Sync' })).toBeVisible();
  await back(page);
  await expect(page.getByRole('dialog', { name: 'Sync' })).toBeHidden();
  await expect(page.getByRole('tab', { name: 'Interviews' })).toHaveAttribute('aria-selected', 'true');
  await back(page);
  await expect(page.getByRole('tab', { name: 'Home' })).toHaveAttribute('aria-selected', 'true');
});
