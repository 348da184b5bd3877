// One death from the doorstep to the statistics, through the hands of everybody who works on it.
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { codeWithDoris, openCauseOfDeath, processAndAgree } from '../phone/coding';
import { completeInterview, registerDeath } from '../phone/interviewing';
import { recordNarrative } from '../phone/offlineCoding';
import { registeredDeaths, setNetwork } from '../phone/phone';
import { openCategory } from '../phone/reading';
import { completeRevision, interviewsOf, openCase, select } from '../phone/supervising';
import { createAccount, grant, newPhone, showSignInQr, signInWithQr } from './administering';
import { expect, field, press, signIn, test } from './browser';
import { exportOf } from './managing';

const { flat } = PRACTICE.projects;
const ila = { name: 'Ila Naya', email: 'ila@practice.example' };
/**
 * Has to be the name that registerDeath enters: the case is looked up by it on the server and
 * opened by it in the supervisor's list.
 */
const DECEASED = 'Ramesh Misal';
const HEART_ATTACK = { code: 'BA41.Z', cause: 'Acute cardiac disease' };
/** The statistics name a cause only among enough coded deaths. */
const DEATHS = 300;

/**
 * Everybody but the interviewer works in this one page in turn. Clearing the cookies ends the last
 * person's session, so that the next one really signs in; the phone has a context of its own and
 * keeps its session.
 */
async function changeSeats(page: Page, person: { email: string }, path: string): Promise<void> {
  await page.context().clearCookies();
  await signIn(page, person, path);
}

/**
 * Used for the count before and the count after, so that both cover the same project and period.
 */
const STATISTICS = `/statistics?project=${flat.projectId}&period=all`;

/**
 * Reads the count from the label of the cause's bar. The cause itself has no digits, so the first
 * number after it is taken: "Acute cardiac disease: 12" gives 12.
 */
async function deathsOfCause(page: Page): Promise<number> {
  const bar = page.getByRole('img', { name: new RegExp(`^${HEART_ATTACK.cause}: `) });
  return Number((await bar.getAttribute('aria-label'))?.match(/\d+/)?.[0]);
}

test('one death, from the doorstep to the statistics', async ({ page, browser, baseURL, practice }) => {
  test.slow();
  // The reset comes before the first count, because the practice deaths may already include this
  // cause. The end of the test compares with that count, not with a fixed number.
  await practice.reset(DEATHS);
  await signIn(page, PRACTICE.dataManager, STATISTICS);
  const before = await deathsOfCause(page);
  const phone = await newPhone(browser, baseURL);

  await test.step('an administrator gives a new interviewer a grant and a QR code', async () => {
    await changeSeats(page, PRACTICE.administrator, '/users');
    await createAccount(page, ila);
    await grant(page, ila, flat, ['Interview']);
    await signInWithQr(phone, await showSignInQr(page, ila), { acceptTerms: true });
    await expect(phone.getByTestId('home-counts')).toBeVisible();
  });

  await test.step('she registers the death and holds the interview without a network', async () => {
    // Offline from before the registration, so that the death, the recording, the photo and the
    // answers all have to wait on the phone.
    await setNetwork(phone, 'offline');
    await registerDeath(phone);
    await recordNarrative(phone);
    // The camera has been allowed for the QR code.
    await press(phone, 'Camera');
    await press(phone, 'Take photo');
    await expect(phone.getByRole('button', { name: 'Remove image' })).toBeVisible();
    await completeInterview(phone);
    await expect(phone.getByRole('button', { name: '2 Unsent. View' })).toBeVisible();
    // Shows that nothing has reached the server yet, so what arrives later can only come from what
    // the phone kept.
    expect(await registeredDeaths(practice)).toEqual([]);
    await setNetwork(phone, 'online');
    // The phone may be closed only once nothing is left unsent; closing it earlier would cut the
    // sending off.
    await expect(phone.getByRole('button', { name: /Unsent/ })).toBeHidden();
    await phone.context().close();
  });

  // Read after the phone has sent everything, and outside the steps because the later ones share
  // it. The va_sid ties together the card in both queues and the line in the export.
  const [sent] = await interviewsOf(practice, DECEASED);
  const answers = sent?.answers as { imagenarr: { width: number } };
  // A locator is looked up anew at each use, so this one serves the coder's queue and later the
  // reviewer's.
  const card = page.getByTestId(`queue-case-${sent?.va_sid}`);

  await test.step('a supervisor corrects the age', async () => {
    await changeSeats(page, PRACTICE.supervisor, '/supervision');
    await select(page, 'Total in scope');
    await openCase(page, DECEASED);
    await press(page, 'Edit interview');
    await page.getByText(/Information on the Deceased$/).click();
    // This 67 is what the coder must see in the summary and what the export must hold in
    // age_years.
    await field(page, /adult's age in years/).fill('67');
    await completeRevision(page);
    await expect(page.getByText('Revision saved.')).toBeVisible();
  });

  await test.step('a coder reads that age, the photo and the recording, and codes with DORIS', async () => {
    await changeSeats(page, PRACTICE.coder, `/coding?project=${flat.projectId}`);
    await card.getByRole('button', { name: 'Pick case' }).click();
    await expect(page.getByTestId('case-summary')).toContainText('Age 67');
    await openCategory(page, 'Narration');
    await expect(page.getByText('He had fever and a cough for three weeks.').first()).toBeVisible();
    // The promise of play() is awaited, so a recording that the browser can't play fails the step
    // here.
    await page.locator('audio').evaluate((player: HTMLAudioElement) => player.play());
    await expect(page.locator('audio')).toHaveJSProperty('duration', 1);
    await press(page, 'Open Attached image full screen');
    // A picture that fails to load has a natural width of 0, so equality with the width in the
    // answers shows that the photo itself arrived.
    await expect(page.getByRole('dialog').getByRole('img')).toHaveJSProperty('naturalWidth', answers.imagenarr.width);
    await page.keyboard.press('Escape');
    await codeWithDoris(page, HEART_ATTACK.code);
    await expect(page).toHaveURL(/\/app\/coding/);
  });

  await test.step('a reviewer confirms the cause', async () => {
    await changeSeats(page, PRACTICE.reviewer, `/reviewing?project=${flat.projectId}`);
    await card.getByRole('button', { name: 'Review case' }).click();
    await openCauseOfDeath(page);
    await processAndAgree(page, HEART_ATTACK.code);
    await press(page, 'Save Step 1');
    await expect(page.getByText(`Saved Step 1 choice: ${HEART_ATTACK.code}`)).toBeVisible();
    // The cause is processed twice, once for Step 1 and once for the final choice. The message
    // above must appear first, as it shows that Step 1 is saved.
    await processAndAgree(page, HEART_ATTACK.code);
    await press(page, 'Save final COD');
    await expect(page).toHaveURL(/\/app\/reviewing/);
  });

  await test.step('the cause stands in the statistics and in the export', async () => {
    await changeSeats(page, PRACTICE.dataManager, STATISTICS);
    // Interview, revision, coding and review together add one death: 12 before must be 13 now.
    expect(await deathsOfCause(page)).toBe(before + 1);
    await page.goto('/app/data');
    const lines = await exportOf(page, 'Coded causes of death');
    // The array must match in length too, so the case has to stand in exactly one line; columns
    // not named here are ignored.
    expect(lines.filter(({ va_sid }) => va_sid === sent?.va_sid)).toMatchObject([
      { age_years: '67', icd_code: HEART_ATTACK.code, va_cause: HEART_ATTACK.cause, review: 'agreed' },
    ]);
  });
});
