// Steps of a supervisor, the same on the phone and in the browser, and of a revision on the phone.
import type { Locator, Page } from '@playwright/test';
import { expect, type Practice, press } from './phone';

const button = (within: Locator, name: string) => within.getByRole('button', { name, exact: true }).first();

/** A tile or a filter, whatever its count. */
export const select = (page: Page, name: string): Promise<void> => press(page, new RegExp(`^${name}.* \\(\\d+\\)$`));

export const caseCards = (page: Page, deceased = ''): Locator =>
  page.getByTestId(/^supervision-case-/).filter({ hasText: deceased });

/** Opens the form of an action on the case's card; `fill` answers what it asks. */
export async function decide(
  page: Page,
  deceased: string,
  action: string,
  fill?: string | ((card: Locator) => Promise<void>),
): Promise<void> {
  const card = caseCards(page, deceased).first();
  await button(card, action).click();
  if (typeof fill === 'string') await card.getByRole('textbox').fill(fill);
  else await fill?.(card);
  await card.getByTestId('supervision-send').click();
  await expect(page.getByTestId('supervision-send')).toBeHidden();
}

export const openCase = (page: Page, deceased: string): Promise<void> =>
  button(caseCards(page, deceased).first(), 'View details').click();

/** From any screen with tabs. */
export async function openRevision(page: Page, deceased: string): Promise<void> {
  await page.getByRole('tab', { name: 'Interviews' }).click();
  await page.getByRole('textbox', { name: /Search/ }).fill(deceased);
  // A revision that is on the phone stands before the interview that was sent.
  await page
    .getByRole('button', { name: /^Revise/ })
    .first()
    .click();
}

export const chooseReason = (page: Page, name: string): Promise<void> => page.getByRole('menuitem', { name }).click();

export const familyName = (page: Page): Locator => page.getByRole('textbox', { name: /family name/ });

/** From any section of an interview that has all its answers. */
export async function completeRevision(page: Page): Promise<void> {
  const sections = page.getByRole('button', { name: /^Sections:/ });
  const last = page.getByText(/Interview outcome$/).last();
  // A wide window lists the sections beside the questions.
  await sections.or(last).first().waitFor();
  if (await sections.isVisible()) await sections.click();
  await last.click();
  await press(page, 'Complete');
}

/** The server's interviews of the death of that name, the first one first. */
export async function interviewsOf(practice: Practice, deceased: string): Promise<Record<string, unknown>[]> {
  const deaths = (await practice.records('deaths')) as { death_id: string; fields: { deceased_name: string } }[];
  const death = deaths.find(({ fields }) => fields.deceased_name === deceased);
  return (await practice.records('interviews'))
    .filter(({ death_id }) => death_id === death?.death_id)
    .map((interview) => ({ ...interview, answers: JSON.parse(String(interview.answers_json)) }));
}
