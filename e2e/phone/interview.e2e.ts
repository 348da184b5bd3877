// An interview on a phone without any server: from the first start to the finished record, through a lock and a reload.
import type { Page } from '@playwright/test';
import { expect, press, setUpStandalone, test, typePin } from './phone';

const PIN = '246810';
const field = (page: Page, name: string | RegExp) => page.getByRole('textbox', { name });

async function unlock(page: Page): Promise<void> {
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
}

async function beginInterview(page: Page): Promise<void> {
  await press(page, 'New interview');
  await expect(page.getByText('We are sorry for your loss.')).toBeVisible();
  await press(page, 'Select all');
  await press(page, 'Respondent agrees');
  await field(page, /Identification code/).fill('AN7');
}

/** What the family says; every other question gets the first of `SHORT_ANSWERS` that it offers, or its last answer. */
const STORY: [question: string, answer: string][] = [
  ['Name of the person who answers', 'Sunita Misal'],
  ['first name of the person who died', 'Ramesh'],
  ['family name', 'Misal'],
  ["adult's age in years", '61'],
  ['in your own words', 'He had fever and a cough for three weeks.'],
];
const SHORT_ANSWERS = ['No', 'Male', "Doesn't know"];

/** Answers new questions too, as long as answers bring up more. */
async function answerSection(page: Page): Promise<void> {
  for (const [question, answer] of STORY) {
    const box = field(page, new RegExp(question));
    if ((await box.count()) > 0 && (await box.inputValue()) === '') await box.fill(answer);
  }
  if ((await page.getByText('Select year').count()) > 0) {
    await page.getByText('Select year').click();
    await page.getByText(String(new Date().getFullYear()), { exact: true }).click();
  }
  const answered = await page.evaluate((short) => {
    const isChosen = (option: Element) =>
      option.getAttribute('aria-checked') === 'true' || option.getAttribute('aria-selected') === 'true';
    const open = [...document.querySelectorAll('[role=radiogroup], [role=listbox]')]
      .map((group) => [...group.querySelectorAll<HTMLElement>('[role=radio], [role=option]')])
      .filter((options) => options.length > 0 && !options.some(isChosen));
    for (const options of open) {
      const wanted = short.map((text) => options.find((option) => option.textContent === text)).find(Boolean);
      (wanted ?? options.at(-1))?.click();
    }
    return open.length;
  }, SHORT_ANSWERS);
  if (answered > 0) await answerSection(page);
}

test('an interview is begun, survives a lock and a reload, and ends up waiting for its coding', async ({ page }) => {
  test.slow();
  await setUpStandalone(page);
  await beginInterview(page);
  await answerSection(page);
  await press(page, 'Next');
  await page.getByTestId('header-back').click();

  await press(page, 'Lock now');
  await page.reload();
  await unlock(page);
  await page.getByRole('tab', { name: 'In progress (1)' }).click();
  await press(page, 'Resume');
  await expect(page.getByText(/^Section 2 of/)).toBeVisible();
  await page.getByTestId('form-footer').getByRole('button', { name: 'Back' }).click();
  await expect(field(page, /Identification code/)).toHaveValue('AN7');
  await press(page, 'Next');

  const end = page.getByRole('button', { name: 'Complete', exact: true });
  for (;;) {
    const section = await page.getByText(/^Section \d+ of/).innerText();
    await answerSection(page);
    const more = page.getByRole('radiogroup', { name: /ask for more details/ });
    if ((await more.count()) > 0) await more.getByRole('radio', { name: 'No' }).click();
    if ((await end.count()) > 0) break;
    await press(page, 'Next');
    await expect(page.getByText(section)).toBeHidden();
  }
  await end.click();
  await page.getByRole('tab', { name: 'Pending coding (1)' }).click();
  await expect(page.getByText(/Ramesh Misal/)).toBeVisible();
});

test('an interview left alone locks after five minutes and has lost nothing', async ({ page }) => {
  await page.clock.install();
  await setUpStandalone(page);
  await beginInterview(page);
  await press(page, 'More actions');
  await press(page, 'Save now');
  await expect(page.getByText('Interview saved.')).toBeVisible();
  await page.clock.runFor('04:45');
  await expect(page.getByText('This phone locks in 30 seconds.')).toBeVisible();
  await page.clock.runFor('00:15');
  await press(page, 'Asha Namuna, Locked');
  await unlock(page);
  await page.getByRole('tab', { name: 'In progress (1)' }).click();
  await press(page, 'Resume');
  await expect(field(page, /Identification code/)).toHaveValue('AN7');
});
