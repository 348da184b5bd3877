// The tour's chapters on what follows an interview: coding, review, supervision, revision, and the settings. The
// workspace is English in every language, so the other tests' steps serve there.
import type { Locator, Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { addCondition, confirmCode, openCauseOfDeath, pickCause, searchLine, setInterval } from './coding';
import { completeInterview, registerDeath } from './interviewing';
import { holdStandaloneInterview, leaveScreen, localCase, setEngines } from './offlineCoding';
import { choose, field, press, setUpStandalone, signIn } from './phone';
import { categoryList, openCategory, openQueue } from './reading';
import { PASSPHRASE } from './settings';
import { caseCards, openRevision } from './supervising';
import { userOf, type Visit } from './tourUser';

const { projects, supervised } = PRACTICE;
/**
 * 30 days are 2,592,000,000 ms. The value serves as a clock offset; as a timer delay it would
 * exceed the 32-bit limit of 2,147,483,647.
 */
const MONTH_MS = 30 * 24 * 60 * 60_000;

/**
 * Playwright's own scrollIntoViewIfNeeded() leaves a part alone that is already in view, so the
 * browser is asked directly to put it at the top. The margin leaves 12 px of air above it and
 * stays on the element afterwards.
 */
const toTop = (part: Locator) =>
  part.first().evaluate((element) => {
    element.style.scrollMarginTop = '12px';
    element.scrollIntoView({ block: 'start' });
  });
/**
 * A string has to match the whole name, while for a pattern "exact" has no effect and the
 * pattern's own anchors decide. first() avoids the error Playwright raises when an action finds
 * several matches.
 */
const firstButton = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first();

/**
 * The filter is found by its translated text, but the project's name is data and reads the same in
 * both languages.
 */
async function chooseProject(visit: Visit, { name }: { name: string }): Promise<void> {
  await userOf(visit).press('filterProject');
  await choose(visit.page, name);
}

/**
 * The settings are reached through the account menu, so the second press is kept to that layer.
 * Waiting for the heading lets callers go on at once.
 */
async function openSettings(visit: Visit): Promise<void> {
  const { press, layer, heading } = userOf(visit);
  await press('accountMenu');
  await press('settings', layer);
  await heading('settings');
}

/** A coder's queue, one case from its narrative to its cause, and a project without DORIS. */
async function coder(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const user = userOf(visit);
  await openQueue(page, PRACTICE.coder, projects.flat.name);
  // openQueue() finds its way by English words, so the language is changed only after it. In
  // English this call does nothing.
  await user.changeLanguage();
  await firstButton(page, 'Pick case').waitFor();
  await see('queue');
  await page.getByTestId('coding-languages-edit').click();
  await page.getByRole('checkbox').first().waitFor();
  await see('languages');
  await user.closeLayer();

  await firstButton(page, 'Pick case').click();
  await page.getByTestId('section-rail-tab').click();
  await see('categories');
  await categoryList(page).getByRole('button', { name: 'Narration' }).click();
  // Waits until the length of the recording is known: "00:00 / 00:00" does not match, "00:00 /
  // 01:35" does.
  await page.getByText(/^00:00 \/ (?!00:00)/).waitFor();
  // The image element has to exist in the page, but need not be in view yet; the scroll comes
  // next.
  await firstButton(page, 'Open image full screen').locator('img').waitFor({ state: 'attached' });
  await toTop(page.getByRole('group', { name: /^Narration/ }));
  await see('workspace');

  await openCauseOfDeath(page);
  await searchLine(page, 'Part I line 1', 'sugar coma');
  const cause = firstButton(page, /^Has causing condition 5A11/);
  await cause.click();
  await see('picker-builder');
  await user.closeLayer();
  await searchLine(page, 'Part I line 1', 'myocardial infarction');
  await press(page, 'Use BA41.Z');
  await see('picker');
  await confirmCode(page);
  // The lines run from the immediate cause down to the oldest condition: infarction for 2 hours,
  // coronary disease for 5 years, hypertension for 8 years. Each line explains the one above it,
  // so the times grow downwards.
  await setInterval(page, 'Part I line 1', '2', 'Hours');
  await addCondition(page, 'Part I line 2', 'BA52.Z', 'BA52.Z');
  await setInterval(page, 'Part I line 2', '5', 'Years');
  await addCondition(page, 'Part I line 3', 'BA00.Z', 'BA00.Z');
  await setInterval(page, 'Part I line 3', '8', 'Years');
  await press(page, 'Process current certificate');
  await press(page, /^Use DORIS result/);
  // This sentence shows that the result has been taken over, so the picture is not made while the
  // certificate is still being processed.
  await page.getByText('Your choice matches the DORIS result.').waitFor();
  await see('doris-result');
  await toTop(page.getByRole('button', { name: 'Add line', exact: true }));
  await see('certificate');

  await user.back();
  await press(page, 'Release case');
  // The case is given back before the project changes. The first press uses the workspace's
  // English, the one in the layer the user's language.
  await user.press('releaseCaseAction', user.layer);
  await chooseProject(visit, projects.gated);
  await press(page, 'Start a random case');
  await openCauseOfDeath(page);
  // This project is coded with ICD-10: J18.9 is pneumonia, whereas the certificate above used
  // ICD-11 codes.
  await pickCause(page, 'Immediate cause', 'pneumonia', 'J18.9');
  // The text is typed but no code is chosen, so the suggestions stay open for the picture. The
  // space at the end of the pattern below keeps A00.9 from matching a longer code.
  await field(page, 'Underlying cause').fill('cholera');
  await firstButton(page, /^A00\.9 /).scrollIntoViewIfNeeded();
  await see('simple-cause');
  await firstButton(page, 'VA Definitions').click();
  await field(page, 'Filter VA definitions').fill('pneumonia');
  await see('definitions');
  await user.closeLayer();
  await press(page, 'Not Codeable');
  await firstButton(page, 'Report Issue').scrollIntoViewIfNeeded();
  await see('not-codeable');
}

/** A reviewer in a masked project: photo, recording and quality forms; then a case that is done. */
async function reviewer(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const user = userOf(visit);
  await openQueue(page, PRACTICE.reviewer, projects.tree.name, 'Review');
  await user.changeLanguage();
  // The prefix ties the button to the cases of this project. Its name stays English even after the
  // change of language.
  const review = page.getByTestId(/^queue-case-HILLS/).getByRole('button', { name: 'Review case' });
  await review.first().waitFor();
  await see('queue');
  await review.first().click();
  await openCategory(page, 'Narration');
  await firstButton(page, 'Open image full screen').scrollIntoViewIfNeeded();
  await see('media');
  await firstButton(page, 'Open image full screen').click();
  await page.getByTestId('image-viewer-image').waitFor();
  await see('photo');
  // The viewer lies over the case and has to be gone before the notes behind it can be pressed.
  await user.closeLayer();
  await press(page, 'Notes');
  await field(page, 'Private note').fill('Ask about the bleeding');
  await see('quality-and-note');
  await openCategory(page, 'Social Autopsy');
  await page.getByRole('checkbox', { name: 'No delay' }).first().click();
  await see('social-autopsy');

  await user.back();
  await chooseProject(visit, projects.flat);
  // Waits for a case of the new project, so that the next choice filters its list and not the one
  // still shown from the project before.
  await page
    .getByTestId(/^queue-case-RIVER/)
    .first()
    .waitFor();
  await choose(page, 'My reviewed cases');
  await firstButton(page, 'View case').click();
  await toTop(page.getByText('Reviewer final', { exact: true }));
  await see('reviewed-case');
}

/** A supervisor's list, decisions and corrections. */
async function supervisor(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const { press, button, heading, changeLanguage, back } = userOf(visit);
  // Builds a locator, not a fixed element: the card is looked up afresh on every use, so it still
  // works after the list has been left and drawn again.
  const card = (deceased: string) => caseCards(page, deceased).first();
  await signIn(page, PRACTICE.supervisor, projects.tree);
  await card(supervised.cancelFlag).waitFor();
  await changeLanguage();
  await see('list');
  await press('viewDetails', card(supervised.twoInterviews));
  await button('supervisionChooseInterview').scrollIntoViewIfNeeded();
  await see('two-interviews');
  await back();

  await press('supervisionTileTotal');
  await press('supervisionMarkDuplicate', card(supervised.overdue));
  // One radio is chosen and nothing is confirmed; the same case is opened a few steps later.
  await card(supervised.overdue).getByRole('radio').first().click();
  await see('duplicate');
  await toTop(card(supervised.withdrawn));
  await see('withdrawn');
  await press('viewDetails', card(supervised.overdue));
  await heading('supervisionCaseDetail');
  await see('case');
  await press('supervisionEditDeath');
  await button('save').waitFor();
  await see('death-correction');
  await back();

  // The tile with the total is pressed again after coming back, so that the submitted case is
  // among those listed.
  await press('supervisionTileTotal');
  await press('viewDetails', card(supervised.submitted));
  await press('supervisionEditInterview');
  // A correction opens in the questionnaire itself, and its section toggle shows that it is ready.
  await page.getByTestId('section-drawer-toggle').waitFor();
  await see('interview-correction');
}

/** An interviewer revises what was sent, and looks through the settings of a server account. */
async function revision(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const user = userOf(visit);
  const { press, text, button, back, heading } = user;
  await signIn(page, PRACTICE.surveyor, projects.tree);
  // A revision is shown in the language of its interview.
  await openRevision(page, supervised.submitted);
  const reason = page.getByRole('menuitem', { name: 'Add more information' });
  await reason.waitFor();
  await see('reason');
  await reason.click();
  await see('form');
  // The form is left without sending, so the revision ends with a look at it.
  await back();

  await user.changeLanguage();
  await openSettings(visit);
  await button('devicesRefresh').waitFor();
  await see('settings');
  await press('profileAccessTitle');
  // The text has to go on after the word with a dot and a space, which waits for the entry to have
  // its details.
  await page.getByText(new RegExp(`^${text('profileCurrent')} · `)).waitFor();
  await see('profile-and-access');
  await back();
  await press('openSourceLicensesTitle');
  await heading('openSourceLicensesTitle');
  await see('licences');
}

/** Without a server: an interview is coded and backed up; the engines are checked and tried. */
async function offline(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const user = userOf(visit);
  const { text, button, back } = user;
  await setUpStandalone(page);
  await holdStandaloneInterview(page);
  // Set-up, interview and this tab are still in English, so the language changes after them. The 1
  // in the name also confirms that the interview just held is waiting.
  await page.getByRole('tab', { name: 'Pending coding (1)' }).click();
  await user.changeLanguage();
  await see('pending');
  await page.getByRole('button', { name: text('standaloneCodeIt'), exact: true }).click();
  await openCauseOfDeath(page);
  await toTop(page.getByText('SmartVA Analysis'));
  await see('smartva');
  await addCondition(page, 'Part I line 1', 'CA40.Z', 'CA40.Z');
  await press(page, 'Process current certificate');
  await press(page, /^Use DORIS result/);
  await user.press('dorisSaveCauseOfDeath');
  await localCase(page, 'Coded').click();
  await page.getByText('Conclusive cause: CA40.Z').scrollIntoViewIfNeeded();
  await see('coded-case');
  await leaveScreen(page);

  await user.press('lockNow');
  // The app is locked while its clock jumps a month ahead, so the unlock below is its first look
  // at the new date, and the reminder to back up is due.
  await user.set({ clockOffset: MONTH_MS });
  await page.getByRole('button', { name: new RegExp(`^${PRACTICE.interviewer.name}`) }).click();
  await user.typePin();
  await user.press('unlock');
  await user.press('biometricSkip');
  await button('standaloneBackupOpenSettings').waitFor();
  await see('backup-reminder');
  await user.press('standaloneBackupOpenSettings');
  await user.press('dataBackup');
  await page.getByLabel(text('dataPassphrase'), { exact: true }).fill(PASSPHRASE);
  // The button that opened this part has the same text, so the press is kept to the action area.
  // The passphrase was typed once and not repeated, which brings up the message about the
  // mismatch.
  await user.press('dataBackup', page.getByTestId('data-action'));
  await page.getByText(text('dataPassphraseMismatch')).scrollIntoViewIfNeeded();
  await see('backup');
  await user.press('dataExport');
  await button('dataExportJson').scrollIntoViewIfNeeded();
  await see('export');
  await user.press('offlineProfileTitle');
  await button('offlineProfileSave').waitFor();
  await see('profile');
  await back();
  await user.press('offlineEngineCheck');
  await press(page, 'Run SmartVA check');
  await page.getByTestId('smartva-engine-check').waitFor();
  await press(page, 'Run engine check');
  // Waits for the first step to be listed, not for the whole check to end.
  await page
    .getByTestId(/^engine-step-/)
    .first()
    .waitFor();
  await see('engine-check');
  await back();
  await user.press('helpGuide');
  await page.getByRole('button', { name: text('dorisDemoTitle') }).click();
  await choose(page, 'Example 1 — Adult');
  await see('doris-demo');
}

/** An interviewer who also codes: a case that has not been sent yet, and an engine that fails. */
async function selfCoding(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const user = userOf(visit);
  await signIn(page, PRACTICE.interviewerAndCoder);
  await page.getByTestId('home-counts').waitFor();
  // The account signs in and loads its home screen while online. From here on the death and its
  // interview stay on the phone, which is what makes the case unsent.
  await user.set({ network: 'offline' });
  await registerDeath(page);
  await completeInterview(page);
  await page.getByRole('tab', { name: 'Code', exact: true }).click();
  await user.changeLanguage();
  await user.button('localCases').waitFor();
  await see('queue-offline');
  // The engine is set to fail before the case is opened, so that opening it leads to the message
  // with "Retry".
  await setEngines(page, { icd11Engine: 'fails-to-start' });
  await user.press('localCases');
  await localCase(page, 'Not coded').waitFor();
  await see('local-cases');
  await localCase(page, 'Not coded').click();
  await firstButton(page, 'Retry').waitFor();
  await see('engine-failed');
}

/**
 * The keys become the chapters' names in the tour, so they must differ from those of its first
 * chapters.
 */
export const laterChapters = { coder, reviewer, supervisor, revision, offline, selfCoding };
