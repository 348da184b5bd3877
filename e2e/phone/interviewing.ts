// How the tests hold an interview: what the family tells, and a short answer to everything else.
import type { Locator, Page } from '@playwright/test';
import { expect, press } from './phone';

/** Every other question gets the first of `SHORT_ANSWERS` that it offers, or its last answer. */
const STORY: [question: string, answer: string][] = [
  ['Age of the interviewer', '34'],
  ['Name of the person who answers', 'Sunita Misal'],
  ['first name of the person who died', 'Ramesh'],
  ['family name', 'Misal'],
  ["adult's age in years", '61'],
  ['in your own words', 'He had fever and a cough for three weeks.'],
];
const SHORT_ANSWERS = ['English (English)', 'No', 'Male', "Doesn't know"];
const MOST_TRIES = 10;

/** Answers new questions too, as long as answers bring up more. */
export async function answerSection(page: Page): Promise<void> {
  await page.getByTestId('questions-to-come').waitFor({ state: 'detached' });
  for (const [question, answer] of STORY) {
    const box = page.getByRole('textbox', { name: new RegExp(question) });
    if ((await box.count()) > 0 && (await box.inputValue()) === '') await box.fill(answer);
  }
  // The year of death is a sheet on the phone and a list in the browser.
  const year = String(new Date().getFullYear());
  const years = page.getByTestId('question-card-Id10024').locator('select');
  if ((await years.count()) > 0) await years.selectOption({ label: year });
  if ((await page.getByText('Select year').count()) > 0) {
    await page.getByText('Select year').click();
    await page.getByText(year, { exact: true }).click();
  }
  const more = page.getByRole('radiogroup', { name: /ask for more details/ }).getByRole('radio', { name: 'No' });
  if ((await more.count()) > 0 && !(await more.isChecked())) await more.click();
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

/** Answers section by section until this shows. */
export async function answerUntil(page: Page, goal: Locator): Promise<void> {
  const section = page.getByText(/^Section \d+ of/);
  const tried: string[] = [];
  while (!(await goal.isVisible())) {
    const before = await section.innerText();
    tried.push(before);
    if (tried.filter((text) => text === before).length > MOST_TRIES) throw new Error(`Can't answer "${before}"`);
    await answerSection(page);
    await press(page, 'Next');
    // An answer may have brought up a question that is still open: then the page stays, and asks for it.
    const asksAgain = page.getByText('This question is required.').first();
    await section.filter({ hasNotText: before }).or(asksAgain).first().waitFor();
  }
}

export async function completeInterview(page: Page): Promise<void> {
  const end = page.getByRole('button', { name: 'Complete', exact: true });
  await answerUntil(page, end);
  await answerSection(page);
  await end.click();
}

export async function agree(page: Page): Promise<void> {
  await press(page, 'Select all');
  await press(page, 'Respondent agrees');
}

/** From any screen with tabs to the interview about the death. */
export async function registerDeath(page: Page): Promise<void> {
  const field = (name: string) => page.getByRole('textbox', { name });
  const choose = (name: string) => page.getByRole('radio', { name, exact: true }).click();
  await page.getByRole('tab', { name: 'Register' }).click();
  await field('Name of the deceased').fill('Ramesh Misal');
  await choose('Male');
  await press(page, /^Date of death/);
  await page.locator('input[type=date]').fill('2026-01-05');
  await press(page, 'OK');
  await choose('Not known');
  await field('Estimated age').fill('61');
  await press(page, /^Site and unit/);
  await press(page, 'Riverside');
  await agree(page);
  // The long notice has gone: what it opened stands where the user looks.
  await expect(field('Informant name')).toBeInViewport();
  await field('Informant name').fill('Sunita Misal');
  await press(page, 'Save and start interview');
}
