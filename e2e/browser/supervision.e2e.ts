/*
 * Lets supervisors and an administrator decide about cases and then looks for the effect where
 * others would meet it. A withdrawal is checked on its card, in the server's records and in the
 * list of withdrawals. A correction and a duplicate are checked by signing in as the coder. The
 * steps of each test build on each other, so their order matters.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { caseCards, completeRevision, decide, interviewsOf, openCase, select } from '../phone/supervising';
import { choose, expect, field, openMenuEntry, press, signIn, test } from './browser';

const { supervised } = PRACTICE;

test('a withdrawal of consent is recorded, listed and undone', async ({ page, practice }) => {
  await signIn(page, PRACTICE.administrator, '/supervision');
  await select(page, 'Total in scope');
  // The button on the card and the one that confirms in the dialog have the same name, so each
  // press is narrowed to its own place.
  const record = { name: 'Record consent withdrawal' };
  await caseCards(page, supervised.submitted).getByRole('button', record).click();
  await field(page, /^Who asked/).fill('The daughter');
  await choose(page, 'In person');
  await page.getByTestId('supervision-send').click();
  await page.getByRole('dialog').getByRole('button', record).click();
  await expect(caseCards(page, supervised.submitted)).toContainText('Asked by The daughter');
  // The list must hold exactly one interview; of its fields, only the withdrawn mark is compared.
  expect(await interviewsOf(practice, supervised.submitted)).toMatchObject([{ work: { withdrawn: true } }]);

  await openMenuEntry(page, 'Withdrawn cases');
  // A locator looks anew at every use. The same one therefore finds the entry now, misses it after
  // the undoing and finds it again once undone records are included.
  const withdrawal = page.getByTestId(/^withdrawal-/).filter({ hasText: 'In person' });
  await withdrawal.getByRole('button', { name: 'Open case' }).click();
  await press(page, 'Undo withdrawal');
  await field(page, /^Why is this record/).fill('Recorded on the wrong case');
  await page.getByTestId('supervision-send').click();
  // The saved message is awaited first, because an entry also counts as hidden while its list has
  // not been drawn.
  await expect(page.getByRole('status')).toHaveText(/^Saved for case/);
  await expect(withdrawal).toBeHidden();
  await press(page, 'Include undone records');
  await expect(withdrawal).toContainText('Undone');
});

test('a supervisor adds a registration number and cancels a case', async ({ page }) => {
  await signIn(page, PRACTICE.supervisor, '/supervision');
  await decide(page, supervised.cancelFlag, 'Cancel case', 'Still alive');
  await select(page, 'Total in scope');
  await expect(caseCards(page, supervised.cancelFlag)).toContainText('Cancelled');
  const card = caseCards(page, 'RIVER-0001');
  await card.getByRole('button', { name: 'Add registration number' }).click();
  await field(page, 'Death registration number').fill('d/2026/7');
  await press(page, 'Save');
  // The number was typed with a small d and has to come back with a capital one.
  await expect(card).toContainText('Death registration number: D/2026/7');
});

test("the coder reads a supervisor's correction, and never gets a duplicate", async ({ page, practice }) => {
  await signIn(page, PRACTICE.supervisor, '/supervision');
  await select(page, 'Total in scope');
  await decide(page, supervised.twoInterviews, 'Mark duplicate', (card) => card.getByRole('radio').first().click());
  await openCase(page, supervised.submitted);
  await press(page, 'Edit interview');
  await field(page, /adult's age in years/).fill('88');
  await completeRevision(page);
  // The revision must have been saved before the cookies go, as the supervisor's session ends with
  // them.
  await expect(page.getByText('Revision saved.')).toBeVisible();
  await expect(caseCards(page, supervised.cancelFlag)).toBeVisible();

  await page.context().clearCookies();
  await signIn(page, PRACTICE.coder, `/coding?project=${PRACTICE.projects.tree.projectId}`);
  const [duplicate] = await interviewsOf(practice, supervised.twoInterviews);
  await expect(page.getByText('Age: 88')).toBeVisible();
  // A case is listed by the last four characters of its id, so one ending in 0042 would read "Case
  // 0042". The age checked just before proves that the list is there, otherwise an empty page
  // would pass.
  await expect(page.getByText(`Case ${String(duplicate?.unique_id).slice(-4)}`)).toBeHidden();
  await page
    .getByRole('button', { name: /^Pick case/ })
    .last()
    .click();
  await expect(page.getByTestId('case-summary')).toContainText('Age 88');
});
