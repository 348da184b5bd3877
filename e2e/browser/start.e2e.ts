import { expect, test } from '@playwright/test';

test('the browser front end starts', async ({ page }) => {
  await page.goto('/app/');
  await expect(page.locator('#root')).not.toBeEmpty();
});
