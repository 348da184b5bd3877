/*
 * Takes interviews through the browser from registration to submission, and breaks something on
 * the way: storage, network, session, consent or a server reply. The helpers at the top cause the
 * storage failures and read what waits in IndexedDB; the steps of the questionnaire come from the
 * interviewing module. The tests compare the screen with answersOnServer and practice.records, so
 * an answer counts as kept only when the server has it. Many steps depend on their order, since a
 * fault must be in place before the action it disturbs.
 */
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { expect, field, press, signIn, test } from './browser';
import {
  answersOnServer,
  answerUntil,
  chooseFile,
  completeInterview,
  connectMicrophone,
  fillRegistration,
  PDF,
  photoOf,
  question,
  questionnaire,
  record,
  startDirectInterview,
} from './interviewing';

/**
 * The age serves as the marker in these tests: it is quickly changed, and the server keeps it as a
 * number under Id10010a.
 */
const age = (page: Page) => field(page, /Age of the interviewer/);

/**
 * Returns once the button is pressed, whether or not the save succeeds. Callers use it offline and
 * signed out too, and check the outcome themselves.
 */
async function saveAge(page: Page, years: string): Promise<void> {
  await age(page).fill(years);
  await press(page, 'Save draft');
}

/** As when the browser clears its storage under the open page. */
async function loseDatabases(page: Page): Promise<void> {
  // The DevTools protocol is needed here, so this works in Chromium only. Just IndexedDB is
  // cleared, so the cookies, and with them the session, stay.
  const session = await page.context().newCDPSession(page);
  await session.send('Storage.clearDataForOrigin', { origin: new URL(page.url()).origin, storageTypes: 'indexeddb' });
}

/** Returns the function that makes room again. */
async function fillDisk(page: Page): Promise<() => Promise<void>> {
  // A function cannot be copied out of the page, so the original put stays there and the test
  // holds a handle to it, which is passed back in to restore it.
  const put = await page.evaluateHandle(() => {
    const original = IDBObjectStore.prototype.put;
    // The change to the prototype reaches each object store of this page, but not other tabs, and
    // a reload would undo it.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('No room', 'QuotaExceededError');
    };
    return original;
  });
  return () =>
    page.evaluate((original) => {
      IDBObjectStore.prototype.put = original;
    }, put);
}

/** The first bytes of the files that wait in IndexedDB. */
const bufferedFiles = (page: Page) =>
  page.evaluate(async () => {
    // Opening without a version number takes the database as it is and starts no upgrade.
    const opening = indexedDB.open('tamsel-intake-attachments');
    await new Promise((resolve) => opening.addEventListener('success', resolve));
    const reading = opening.result.transaction('files').objectStore('files').getAll();
    await new Promise((resolve) => reading.addEventListener('success', resolve));
    // TextDecoder replaces malformed bytes instead of throwing, so binary data can be searched
    // like text.
    return reading.result.map(({ data }) => new TextDecoder().decode(data));
  });

test('a death is registered, interviewed with a recording, a photo and a PDF, submitted and corrected', async ({
  page,
  practice,
}) => {
  await connectMicrophone(page);
  await signIn(page, PRACTICE.interviewer, '/death-registration');
  await fillRegistration(page);
  await press(page, 'Save and start interview');
  await expect(page.getByTestId('interview-case-summary')).toContainText('Ramesh Misal · DOD: 2026-01-05 · Age: 61 yr');

  await answerUntil(page, question(page, 'imagenarr'));
  // The databases go and the disk fills up before the recording is made, so the recording cannot
  // be stored on the device.
  await loseDatabases(page);
  const freeDisk = await fillDisk(page);
  await record(page);
  await question(page, 'Id10476').getByRole('textbox').fill('He had a fever for two weeks.');
  // The page is scrolled to its end first, so that "Save again" has to come into view by itself
  // when leaving fails.
  await page.getByTestId('form-footer').scrollIntoViewIfNeeded();
  await page.getByTestId('interview-back-to-collection').click();
  await press(page, 'Save and leave');
  await expect(page.getByText('Your last changes could not be saved.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Save again' })).toBeInViewport();
  // The typed answer has reached the server although the recording could not be saved: one failure
  // must not hold up the other.
  expect(await answersOnServer(page, practice)).toMatchObject({ Id10476: 'He had a fever for two weeks.' });
  await freeDisk();
  // Once there is room, the same recording must be saved without being made again, so the page has
  // to have kept it in memory.
  await press(page, 'Save again');
  await page.locator('audio').waitFor();
  await chooseFile(
    page,
    question(page, 'imagenarr').getByRole('button', { name: 'Choose image' }),
    await photoOf(page),
  );
  await answerUntil(page, question(page, 'Id10462'));
  await question(page, 'Id10462').getByRole('radio', { name: 'Yes' }).click();
  await question(page, 'Id10463').getByRole('radio', { name: 'Yes' }).click();
  await question(page, 'Id10464').getByRole('textbox').fill('Pneumonia');

  // The network goes before the file is chosen, which makes the file wait in IndexedDB, where it
  // can be inspected.
  await page.context().setOffline(true);
  await chooseFile(
    page,
    question(page, 'custom_medical_certificate_upload').getByRole('button', { name: /^Choose/ }),
    PDF,
  );
  await expect(page.getByText('Files waiting to be sent: 1 (offline).')).toBeVisible();
  // A PDF file begins with "%PDF", so finding those letters would mean that it is stored in
  // readable form. The array also demands that exactly one file waits.
  expect(await bufferedFiles(page)).toEqual([expect.not.stringMatching(/PDF|Ramesh/)]);
  await page.context().setOffline(false);
  // The status disappears when nothing is left to send, so the interview is not completed before
  // the PDF has gone out.
  await expect(page.getByTestId('web-attachments-status')).toBeHidden();
  await completeInterview(page);
  await expect(page).toHaveURL(/collection/);

  const submitted = (await practice.records('interviews')).at(-1) ?? {};
  // The practice server holds attachments of other interviews too, so they are narrowed to the
  // draft that was submitted.
  const files = (await practice.records('attachments')).filter(({ draft_id }) => draft_id === submitted.draft_id);
  expect(files.map(({ mime_type }) => mime_type)).toEqual(['audio/webm', 'image/jpeg', 'application/pdf']);
  // The names of the chosen files contain the family's surname and must not end up among the
  // answers.
  expect(submitted.answers_json).not.toMatch(/Misal\.(pdf|png)/);

  await page.goto(`/app/case?deathId=${submitted.death_id}`);
  await press(page, 'Correct this interview');
  await page.getByRole('button', { name: /VA interviewer/ }).click();
  await age(page).fill('35');
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.getByRole('button', { name: /Interview outcome/ }).click();
  await press(page, 'Complete');
  const reason = page.getByRole('radio', { name: 'Correct an interviewer entry' });
  // A ratio of 1 asks for the whole option to be in view. The test does not scroll, so the page
  // must bring the missing reason into view after "Complete".
  await expect(reason).toBeInViewport({ ratio: 1 });
  await reason.click();
  // The first sending of the correction fails and is repeated from the page. Two versions at the
  // end, the submitted and the corrected one, show that the failed attempt added none.
  await practice.misbehave({ path: '*/revisions', status: 503 });
  await press(page, 'Complete');
  await press(page, 'Retry revision');
  await expect(page).toHaveURL(/collection/);
  const revised = (await practice.records('interviews')).at(-1) ?? {};
  expect(revised.versions).toHaveLength(2);
  // The server names the outcome.
  const { interview_outcome: _, ...answers } = JSON.parse(String(submitted.answers_json));
  // Id10010a comes after the spread and overrides the submitted age, so this expects 35 there and
  // the other submitted answers unchanged.
  expect(JSON.parse(String(revised.answers_json))).toMatchObject({ ...answers, Id10010a: 35 });
});

test('no answer is lost to a reload, a lost network, an ended session or a second tab', async ({ page, practice }) => {
  const context = page.context();
  // Returns an unfinished expectation, to be ended with a matcher such as toBe(31). It polls
  // because saving goes on after the press that started it.
  const savedAge = () => expect.poll(async () => (await answersOnServer(page, practice)).Id10010a);
  const drafts = (await practice.records('drafts')).length;
  await startDirectInterview(page);

  await age(page).fill('31');
  // The timer lets evaluate return before the reload begins. The question about leaving then
  // appears while the test is free to answer it.
  const [warning] = await Promise.all([
    page.waitForEvent('dialog'),
    page.evaluate('setTimeout(() => location.reload())'),
  ]);
  await warning.dismiss();
  await savedAge().toBe(31);
  // The server having the answer is not enough: the page must have seen the reply too, or the
  // reload would raise the question again.
  await page.getByText('Draft saved').waitFor();
  await page.reload();
  await expect(age(page)).toHaveValue('31');
  // One draft more than at the start means that the reload continued the same draft and did not
  // open a second one.
  expect(await practice.records('drafts')).toHaveLength(drafts + 1);

  await context.setOffline(true);
  await saveAge(page, '32');
  await press(page, 'Preview answers');
  await press(page, 'Back to form');
  await expect(age(page)).toHaveValue('32');
  await page.getByTestId('interview-back-to-collection').click();
  await expect(page.getByText('Your last changes could not be saved.')).toBeVisible();
  await press(page, 'Stay on this page');
  await context.setOffline(false);
  // Save is not pressed again after the network returns, so the page must send the waiting 32 by
  // itself.
  await savedAge().toBe(32);

  // Without cookies the session is over, but the page learns of it only at its next request, which
  // is the save of 33.
  await context.clearCookies();
  await saveAge(page, '33');
  await expect(page.getByTestId('session-ended-prompt')).toBeVisible();
  const other = await context.newPage();
  // Both tabs share their cookies, so the first one now has a session again, but a colleague's. It
  // must not continue with this person's answers.
  await signIn(other, PRACTICE.colleague);
  await press(page, 'I have signed in, continue');
  await expect(page.getByText('You are still signed out.')).toBeVisible();
  // Cuts the address down to what follows "/app", since signIn takes a path below it.
  await signIn(other, PRACTICE.interviewer, page.url().replace(/^.*?\/app/, ''));
  // The other tab loads 32, because 33 is still held back in the first tab. This also makes the
  // other tab outdated as soon as 33 is saved.
  await expect(age(other)).toHaveValue('32');
  await press(page, 'I have signed in, continue');
  await savedAge().toBe(33);

  await saveAge(other, '34');
  await expect(other.getByText('You changed this interview in another browser tab')).toBeVisible();
  await press(other, 'Use my answers');
  await savedAge().toBe(34);
  // Now the roles are reversed: the server has 34 from the other tab, so 35 from this one meets a
  // conflict and is given up for the newer version.
  await saveAge(page, '35');
  await press(page, 'Keep the newer version');
  await expect(age(page)).toHaveValue('34');
});

test('a "no" to the consent question can be taken back without loss; confirmed, it leaves nothing else', async ({
  page,
  practice,
}) => {
  const consent = (name: string) => question(page, 'Id10013').getByRole('radio', { name, exact: true });
  const respondent = field(page, /Name of the person who answers/);
  await startDirectInterview(page);
  await answerUntil(page, question(page, 'Id10013'));
  await respondent.fill('Sunita Misal');
  await consent('No').click();
  await press(page, 'Cancel');
  // Cancelling must leave "yes" and the name on the server as well, not just on the screen.
  await expect.poll(() => answersOnServer(page, practice)).toMatchObject({ Id10007: 'Sunita Misal', Id10013: 'yes' });
  await expect(respondent).toHaveValue('Sunita Misal');

  await consent('No').click();
  // The deletion is confirmed offline, so it cannot reach the server yet. Leaving now would lose
  // the refusal, and therefore both ways out must be held.
  await page.context().setOffline(true);
  await press(page, 'Yes, delete the interview');
  for (const wayOut of ['Back to interviews', 'New interview']) {
    await press(page, wayOut);
    await expect(page.getByText('Your last changes could not be saved.')).toBeVisible();
    await press(page, 'Stay on this page');
  }
  await page.context().setOffline(false);
  // toEqual allows no further keys, so the respondent's name must be gone from the server too.
  await expect.poll(() => answersOnServer(page, practice)).toEqual({ Id10013: 'no' });
  await page.getByRole('radio', { name: '65+' }).click();
  await press(page, 'Save refusal');
  await expect(page).toHaveURL(/collection/);
  // The answers are compared as one string, so the order of the two keys matters as well.
  expect((await practice.records('interviews')).at(-1)).toMatchObject({
    outcome: 'refused',
    answers_json: JSON.stringify({ Id10013: 'no', refusal_age_group: '65_plus' }),
  });
});

test('the consent notice before a begun interview: a refusal asks first, and a new consent starts it over in the chosen language', async ({
  page,
  practice,
}) => {
  await startDirectInterview(page);
  await answerUntil(page, question(page, 'Id10013'));
  await field(page, /Name of the person who answers/).fill('Sunita Misal');
  await press(page, 'Save draft');
  await expect.poll(() => answersOnServer(page, practice)).toMatchObject({ Id10007: 'Sunita Misal' });
  await page.getByText('Draft saved').waitFor();
  // The consent is taken away on the server, under a draft that is fully saved. The reload then
  // shows the notice in front of an interview that already has answers.
  await practice.change('drafts', String(new URL(page.url()).searchParams.get('draftId')), { consent: null });
  await page.reload();
  await press(page, 'Respondent refuses');
  await press(page, 'Cancel');
  expect(await answersOnServer(page, practice)).toMatchObject({ Id10007: 'Sunita Misal' });
  await press(page, 'Respondent refuses');
  await press(page, 'Yes, delete the interview');
  await press(page, 'Change consent');
  // Confirming the refusal has removed the name, and changing the consent turns the one answer
  // left back into "yes".
  expect(await answersOnServer(page, practice)).toEqual({ Id10013: 'yes' });
  await page.locator('#questionnaire-language-trigger').click();
  await page.getByRole('radio', { name: 'हिन्दी' }).click();
  await press(page, 'सब चुनें');
  await press(page, 'सहमति है');
  await expect(page.getByText(/^भाग 1, कुल/)).toBeVisible();
  // The test does not type this answer after the interview was emptied, so the new start must fill
  // it in again.
  await expect(question(page, 'Id10010').getByRole('textbox')).toHaveValue('Asha Namuna');
});

test('a death is registered once, although a reply is lost and its interview fails to start; then the family is called', async ({
  page,
  practice,
}) => {
  const before = (await practice.records('deaths')).length;
  await signIn(page, PRACTICE.interviewer, '/death-registration');
  await fillRegistration(page);
  // The request reaches the server and the death is stored, but the page gets a network error in
  // place of the reply. This happens once, so the next attempt is answered normally.
  await page.route('**/intake/deaths', (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await press(page, 'Save and start interview');
  await page.getByRole('alert').waitFor();
  // The second attempt gets past the registration and fails at creating the draft, which must
  // leave the death saved and its form locked.
  await practice.misbehave({ method: 'POST', path: '*/drafts', status: 503 });
  await press(page, 'Save and start interview');
  await expect(page.getByText('Saved Ramesh Misal.')).toBeVisible();
  await expect(field(page, 'Name of the deceased')).not.toBeEditable();
  await press(page, 'Save');
  await expect(page).toHaveURL(/collection/);
  const deaths = await practice.records('deaths');
  // Three presses of a save button led to one new death, so the repeated request must have been
  // recognised as the same registration.
  expect(deaths).toHaveLength(before + 1);

  await page.goto(`/app/case?deathId=${deaths.at(-1)?.death_id}`);
  await press(page, 'Log contact attempt');
  await press(page, 'No answer');
  await press(page, 'Save');
  await expect(page.getByText('Saved.', { exact: true })).toBeVisible();
  expect((await practice.records('deaths')).at(-1)).toMatchObject({ state: 'not_reachable' });
  // A family marked as not reachable can still be interviewed afterwards.
  await press(page, 'Start interview');
  await questionnaire(page).waitFor();
});
