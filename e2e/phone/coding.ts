// Steps of a coder or reviewer who finds the cause of death. They work on the browser front end's page too.
import type { Locator, Page } from '@playwright/test';
import type { CaseWork } from '../../practice-server/coding/caseWork';
import { expect, field, type Practice, press } from './phone';
import { openCategory } from './reading';

const startingWith = (text: string) => new RegExp(`^${text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')}`);

export const openCauseOfDeath = (page: Page): Promise<void> => openCategory(page, 'COD Assessment');

export const picker = (page: Page): Locator => page.getByTestId('picker-body');

/** Opens the picker for a line of the certificate: "Part I line 1", or "Part II". */
export async function searchLine(page: Page, line: string, query: string): Promise<void> {
  const box = field(page, `Search ${line} condition`);
  await box.fill(query);
  await box.press('Enter');
}

/** Takes the picker's selection. */
export async function confirmCode(page: Page): Promise<void> {
  await press(page, 'Use the selected code');
  await expect(picker(page)).toBeHidden();
}

export async function addCondition(page: Page, line: string, query: string, code: string): Promise<void> {
  await searchLine(page, line, query);
  await press(page, `Use ${code}`);
  await confirmCode(page);
}

export async function setInterval(page: Page, line: string, number: string, unit: string): Promise<void> {
  await field(page, `${line} interval`).fill(number);
  await press(page, `${line} interval unit`);
  await page.getByRole('menuitem', { name: `${line} interval unit: ${unit}` }).click();
}

/** Processes the certificate and takes DORIS's underlying cause, which must be this code. */
export async function processAndAgree(page: Page, code: string): Promise<void> {
  await press(page, 'Process current certificate');
  await press(page, startingWith(`Use DORIS result: ${code}`));
  await expect(page.getByText('Your choice matches the DORIS result.')).toBeVisible();
}

/** Both steps of an unmasked DORIS project, with a certificate of one condition. */
export async function codeWithDoris(page: Page, code: string): Promise<void> {
  await openCauseOfDeath(page);
  await addCondition(page, 'Part I line 1', code, code);
  await processAndAgree(page, code);
  await press(page, 'Save Step 1');
  await expect(page.getByText(`Saved Step 1 choice: ${code}`)).toBeVisible();
  await processAndAgree(page, code);
  await press(page, 'Save final COD');
}

/** In a project without DORIS. */
export async function pickCause(page: Page, label: string, query: string, code: string): Promise<void> {
  await field(page, label).fill(query);
  await press(page, startingWith(`${code} `));
}

/** The final causes that the server holds of all coders, or of all reviewers. */
export const finalCauses = async (practice: Practice, role: 'coder' | 'reviewer') =>
  (await practice.records('interviews')).map(({ work }) => (work as CaseWork)[role].final?.conclusive_cod);
