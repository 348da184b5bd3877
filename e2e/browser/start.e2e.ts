import { expect, test } from '@playwright/test';

test('the browser front end says which pages are still to come, and leads home from addresses that it has not', async ({
  page,
}) => {
  await page.goto('/app/settings');
  await expect(page.getByText('This screen is not part of the app yet.')).toBeVisible();
  await page.goto('/app/no-such-page');
  await expect(page).toHaveURL('/app/');
});
