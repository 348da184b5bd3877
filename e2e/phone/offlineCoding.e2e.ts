// Interviews that are coded on the phone itself, without a network, and what the engines' failures do to that.
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { addCondition, openCauseOfDeath, processAndAgree } from './coding';
import { completeInterview, registerDeath } from './interviewing';
import {
  codeOnPhone,
  holdStandaloneInterview,
  leaveScreen,
  localCase,
  openLocalCases,
  openPendingCase,
  photographNarrative,
  recordNarrative,
  saveLocalCoding,
  setEngines,
} from './offlineCoding';
import {
  back,
  choose,
  expect,
  field,
  PIN,
  type Practice,
  press,
  registeredDeaths,
  setNetwork,
  setUpStandalone,
  signIn,
  startPhone,
  test,
  typePin,
} from './phone';
import { openCategory } from './reading';

const doctor = PRACTICE.interviewerAndCoder;

/**
 * Asks the practice server, not the phone, and keeps the doctor's own interviews, so an empty list
 * means that nothing of this account has arrived yet.
 */
const received = async (practice: Practice) =>
  (await practice.records('interviews')).filter(({ user_id }) => user_id === doctor.userId);

/**
 * Signing in needs the server, so the network is cut only once the home counts show. The death
 * registered after that is known to the phone alone until the test goes online.
 */
async function beginOffline(page: Page): Promise<void> {
  await signIn(page, doctor);
  await expect(page.getByTestId('home-counts')).toBeVisible();
  await setNetwork(page, 'offline');
  await registerDeath(page);
}

/**
 * Needs a screen with tabs, so a test that stands in the local cases calls leaveScreen first. It
 * does not wait for the sending to end; the caller has to expect the outcome.
 */
async function sendNow(page: Page): Promise<void> {
  await page.getByRole('tab', { name: /^Sync/ }).click();
  await press(page, 'Send now');
}

test('a standalone interview is coded through a lock, viewed and revised', async ({ page }) => {
  await setUpStandalone(page);
  await setNetwork(page, 'offline');
  await holdStandaloneInterview(page);
  await openPendingCase(page);
  await openCauseOfDeath(page);
  await expect(page.getByText(/· Engine practice/)).toBeVisible();
  await expect(page.getByText('SmartVA Analysis')).toBeVisible();
  await addCondition(page, 'Part I line 1', 'CA40.Z', 'CA40.Z');

  // The lock comes between entering the condition and processing it. CA40.Z is not entered again
  // afterwards, so the processing below succeeds only if the unfinished certificate outlived the
  // lock.
  await press(page, /^Account/);
  await page.getByRole('dialog').getByRole('button', { name: 'Lock now' }).click();
  await press(page, 'Asha Namuna, Locked');
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
  // The tab's label still has to read "Pending coding (1)", which shows that the unfinished
  // certificate has not counted as a coding.
  await openPendingCase(page);
  await openCauseOfDeath(page);
  await processAndAgree(page, 'CA40.Z');
  await saveLocalCoding(page);

  await localCase(page, 'Coded').click();
  await expect(page.getByText('Conclusive cause: CA40.Z')).toBeVisible();
  await press(page, 'Revise');
  // The second condition stands below the first as its cause, so the expected result moves from
  // CA40.Z to 1B10.Z. Opening the case once more proves that the revision replaced the saved
  // cause, which the list of cases does not show.
  await addCondition(page, 'Part I line 2', '1B10.Z', '1B10.Z');
  await processAndAgree(page, '1B10.Z');
  await saveLocalCoding(page);
  await localCase(page, 'Coded').click();
  await expect(page.getByText('Conclusive cause: 1B10.Z')).toBeVisible();
});

test('a case is read and coded past failing engines and a refused save; it is sent only once closed', async ({
  page,
  practice,
}) => {
  // Set before the phone signs in, so that it has these rules when the network goes. The required
  // narrative assessment is what later makes the first save fail.
  const self_coding = { code_now: true, narrative_qa: true, social_autopsy: false };
  await practice.change('projects', PRACTICE.projects.flat.projectId, { self_coding });
  await beginOffline(page);
  await setEngines(page, { icd11Engine: 'fails-to-start', smartvaEngine: 'fails-to-start' });
  await recordNarrative(page);
  await photographNarrative(page);
  await completeInterview(page);
  await openLocalCases(page);
  await localCase(page, 'Not coded').click();
  await expect(page.getByText(/^The ICD-11 engine could not start/)).toBeVisible();
  // Only the ICD-11 fault is lifted. SmartVA keeps failing, so that its own message can be seen
  // inside the case, after the case itself has opened.
  await setEngines(page, { icd11Engine: 'none' });
  await press(page, 'Retry');

  await openCauseOfDeath(page);
  await expect(page.getByText(/^SmartVA could not complete/)).toBeVisible();
  // With "stops-once" a single press has to be enough: the test expects the analysis without
  // pressing "Try again" a second time. The ICD-11 engine gets the same fault before processing.
  await setEngines(page, { smartvaEngine: 'stops-once' });
  await press(page, 'Try again');
  await expect(page.getByText('SmartVA Analysis')).toBeVisible();

  // The registered death goes; its interview waits for the coder.
  await setNetwork(page, 'online');
  await addCondition(page, 'Part I line 1', 'CA40.Z', 'CA40.Z');
  await setEngines(page, { icd11Engine: 'stops-once' });
  await processAndAgree(page, 'CA40.Z');
  // Pressed directly because saveLocalCoding waits for the case to be listed as coded, and this
  // save has to be refused.
  await press(page, 'Save Step 1');
  await expect(page.getByText(/^Narrative Quality Assessment must be completed/)).toBeVisible();

  await openCategory(page, 'Narration');
  const open = page.getByRole('button', { name: 'Open attachment' });
  // Both attachments are still closed here, so the first button is the recording's. Once that is
  // open its button is gone, and the plain click further down finds the photo's alone; with two
  // matches Playwright would refuse to click.
  await open.first().click();
  // The length is that of the sound from holdSound: 8000 samples at 8000 a second make 00:01.
  await expect(page.getByText('00:00 / 00:01')).toBeVisible();
  await open.click();
  await press(page, 'Open image full screen');
  await expect(page.getByTestId('image-viewer-image')).toBeVisible();
  await back(page);
  for (const grades of await page.getByRole('radiogroup', { name: /^Q\d/ }).all()) {
    await grades.getByRole('radio').last().click();
  }
  await press(page, 'Save narrative quality');
  await expect(page.getByRole('button', { name: 'Next', exact: true })).toBeEnabled();
  // The order matters. Waiting for the death proves that the phone has sent since it came online;
  // only then does an empty list of interviews mean that the interview was held back, and not
  // merely that nothing had been sent yet.
  await expect.poll(async () => (await registeredDeaths(practice)).length).toBe(1);
  expect(await received(practice)).toEqual([]);

  await openCauseOfDeath(page);
  // Saves the cause chosen before the refusal, without processing the certificate again.
  await saveLocalCoding(page);
  await leaveScreen(page);
  await sendNow(page);
  await expect(page.getByText('Nothing to send')).toBeVisible();
  const body = { conclusive_cod: 'CA40.Z', narrative_qa: { length: 3 } };
  // An array given to toMatchObject must match in length, so exactly one interview has arrived,
  // while fields not named here are ignored.
  expect(await received(practice)).toMatchObject([{ coding: { status: 'applied', body } }]);
});

test('a coding whose answers changed afterwards is refused and kept', async ({ page, practice }) => {
  await beginOffline(page);
  await completeInterview(page);
  await openLocalCases(page);
  await localCase(page, 'Not coded').click();
  await codeOnPhone(page);
  await leaveScreen(page);

  // Reopening and changing the narrative after the coding leaves a coding that belongs to older
  // answers. Everything up to the second completion happens offline, so the server first sees the
  // interview with both the new answers and the outdated coding.
  await page.getByRole('tab', { name: 'Interviews' }).click();
  await press(page, /^Reopen/);
  await page.getByRole('dialog').or(page.getByRole('alertdialog')).getByRole('button', { name: 'Reopen' }).click();
  await page.getByText('Sections', { exact: true }).click();
  await page.getByRole('button', { name: /Open narrative/ }).click();
  await field(page, /in your own words/).fill('He had a stroke.');
  await completeInterview(page);
  // Nobody presses "Send now" here: coming online has to be enough. The refusal concerns the
  // coding alone, as the interview itself is on the server with the status "refused".
  await setNetwork(page, 'online');
  await expect(page.getByText(/its coding was not accepted: the answers changed after coding/)).toBeVisible();
  expect(await received(practice)).toMatchObject([{ coding: { status: 'refused' } }]);

  await openLocalCases(page);
  await localCase(page, 'Coded').click();
  await openCauseOfDeath(page);
  // No condition is added again, so the refused certificate must still be on the phone. Processing
  // and saving it once more ties it to the present answers, and the server then applies it.
  await processAndAgree(page, 'CA40.Z');
  await saveLocalCoding(page);
  await leaveScreen(page);
  await sendNow(page);
  // Polled, since sendNow returns before the server has answered and the record would still read
  // "refused".
  await expect.poll(() => received(practice)).toMatchObject([{ coding: { status: 'applied' } }]);
});

test('DORIS can be tried before signing in, also after its engine has failed', async ({ page }) => {
  await startPhone(page);
  await setEngines(page, { icd11Engine: 'fails-to-start' });
  await press(page, 'Help');
  await press(page, /Try DORIS/);
  await expect(page.getByText('The ICD-11 engine could not start on this phone. (init_failed)')).toBeVisible();
  await setEngines(page, { icd11Engine: 'none' });
  await press(page, 'Try again');
  await choose(page, 'Example 1 — Adult');
  await processAndAgree(page, 'BA41.Z');

  // The engine has already worked once in this screen, so this covers a failure in the middle of
  // use, unlike the one at opening above. The button is pressed directly because no cause can be
  // expected.
  await setEngines(page, { icd11Engine: 'fails-to-start' });
  await press(page, 'Process current certificate');
  await expect(page.getByText('DORIS: unavailable')).toBeVisible();
  await setEngines(page, { icd11Engine: 'none' });
  // Neither the screen nor the example is opened again: the certificate has to survive the failure
  // and give BA41.Z as before.
  await processAndAgree(page, 'BA41.Z');
});
