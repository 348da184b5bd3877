/*
 * Writes a cause of death without the mouse once the case is open, and checks that the focus lands
 * where the next key needs it. The steps form one chain: each key goes to whatever the previous
 * one left focused, so a new control in between changes the number of Tabs. After the cause and
 * its interval are entered, the page is reloaded, and the restored certificate is processed and
 * its result accepted by keyboard.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { openCauseOfDeath, picker } from '../phone/coding';
import { expect, field, signIn, test } from './browser';

test('a certificate is written and processed by keyboard, and survives a reload', async ({ page }) => {
  // Only names given as text are matched whole; Playwright ignores `exact` for a pattern.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  async function keys(...names: string[]) {
    for (const name of names) await page.keyboard.press(name);
  }
  await signIn(page, PRACTICE.coder, `/coding?project=${PRACTICE.projects.flat.projectId}`);
  await button('Pick case').first().click();
  await openCauseOfDeath(page);

  const died = page.getByLabel('Date of death', { exact: true });
  // Remembered because an incomplete date must be refused with a message and leave the stored one
  // in place.
  const stored = await died.inputValue();
  await died.focus();
  await page.keyboard.type('0231');
  await keys('Enter');
  await expect(page.getByText(/^That date is incomplete/)).toBeVisible();
  await expect(died).toHaveValue(stored);

  await field(page, 'Search Part I line 1 condition').fill('cholera');
  await button('1A00 Cholera').waitFor();
  // Until the dialog has taken the focus, a Tab would go on from the page behind it.
  await page.getByRole('dialog', { name: 'Immediate cause' }).waitFor();
  await keys('ArrowDown', 'Tab', 'Tab', 'Tab', 'Enter');
  // The focus has to be inside the part where the code is built before the next Tab, or that Tab
  // would count from elsewhere.
  await expect(page.locator(':focus').getByTestId('picker-build')).toBeVisible();
  await keys('Tab', 'Enter');
  await expect(button('1A00 Cholera')).toBeFocused();
  await keys('Enter');
  await expect(button('Use the selected code')).toBeFocused();
  await keys('Enter');
  await expect(picker(page)).toBeHidden();
  // Closing the picker must return the focus to the button that opens it, as the following Tabs
  // count from there.
  await expect(button('Open search Part I line 1')).toBeFocused();

  // The first Tab reaches the interval, which gets 3; the second reaches its unit, and Enter opens
  // the menu.
  await keys('Tab', '3', 'Tab', 'Enter');
  await expect(button('Close menu')).toBeFocused();
  await keys('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await expect(button('Part I line 1 interval unit')).toHaveText('Days');

  await page.reload();
  await expect(field(page, 'Part I line 1 interval')).toHaveValue('3');
  await expect(page.getByText(/^Only the causes were restored/)).toBeVisible();
  await button('Process current certificate').press('Enter');
  await button(/^Use DORIS result: 1A00/).waitFor();
  // The focus is still on the button that started the processing, so two Tabs lead from there to
  // the result, and Enter takes it.
  await keys('Tab', 'Tab', 'Enter');
  await expect(button('Save Step 1')).toBeEnabled();
});
