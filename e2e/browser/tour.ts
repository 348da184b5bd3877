// Leads through every page and main dialog of the browser front end, in either language: `npm run pictures` photographs
// each stop, the accessibility tests examine it. Every chapter starts in a new, wide window with nobody signed in.
import type { Locator } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { addCondition, picker, searchLine } from '../phone/coding';
import { caseCards } from '../phone/supervising';
import type { Visit as PhoneVisit } from '../phone/tourUser';
import { expect, startSession } from './browser';
import { inAnyLanguage as said } from './words';

/**
 * All three sizes share one height, so pages seen at them differ by the width alone.
 */
export const WIDE = { width: 1440, height: 900 };
export const MIDDLE = { width: 768, height: 900 };
export const NARROW = { width: 360, height: 900 };
/** How many deaths the server has. */
export const DEATHS = 40;

/**
 * The inherited "see" is left out first, because an interface may redeclare a member only with a
 * compatible type, and here the subject is a locator.
 */
export interface Visit extends Omit<PhoneVisit, 'see'> {
  /** Called with the name of each stop and what it is about, once its page stands there. */
  see(name: string, subject: Locator): Promise<void>;
}

const { flat, tree } = PRACTICE.projects;

/** What a user does, said with the English texts on the page. */
function userOf({ page, see }: Visit) {
  type Role = Parameters<Locator['getByRole']>[0];
  // Looked up at each use, so it is whichever open dialog comes last in the page at that moment,
  // also when one lies over another.
  const dialog = page.locator('[aria-modal="true"]').last();
  // The whole name has to match, in English or Hindi: "Filters" does not find a button called
  // "Filters, 1 active", but "Filters…" does. Of several matches the first is taken, so pass
  // "within" where that could be the wrong one.
  const find = (role: Role, text: string, within: Locator = page.locator('body')) =>
    within.getByRole(role, { name: said(text) }).first();
  const press = (text: string, within?: Locator) => find('button', text, within).click();
  const open = (path: string) => page.goto(`/app${path}`);

  /** A stop, once this is there and nothing loads any more. */
  async function stop(name: string, sign: Locator): Promise<void> {
    await sign.first().waitFor();
    // The sign comes first, since a page that has not begun to load shows nothing busy either. A
    // progress bar with a value is content and may stay; one without a value means loading.
    // Scrolling waits for the end, when nothing moves the sign any more.
    await expect(page.locator('[aria-busy="true"], [role=progressbar]:not([aria-valuenow])')).toHaveCount(0);
    await sign.first().scrollIntoViewIfNeeded();
    await see(name, sign.first());
  }
  return {
    find,
    press,
    open,
    stop,
    dialog,
    button: (text: string) => find('button', text),
    tab: (text: string) => find('tab', text).click(),
    // May be called again within a chapter to go on as somebody else, as the coding chapter does
    // twice.
    async signIn(person: { email: string }, path: string): Promise<void> {
      await startSession(page, person);
      await open(path);
    },
    /** A stop in the dialog that has just been asked for, which Escape must close. */
    async stopInDialog(name: string, sign = dialog): Promise<void> {
      await stop(name, sign);
      await page.keyboard.press('Escape');
      await dialog.waitFor({ state: 'detached' });
    },
  };
}

/**
 * Shows what surrounds the pages: the signed-out page, settings, help, navigation and a server
 * that does not answer. The failure comes last, so no other stop has to cope with it.
 */
async function frame(visit: Visit): Promise<void> {
  const { page, practice } = visit;
  const { find, open, press, signIn, stop, stopInDialog } = userOf(visit);
  await open('/');
  // A heading that consists of the app's name alone is passed over, so the stop waits for the one
  // that says something about the page.
  await stop('signed-out', page.getByRole('heading', { level: 1 }).filter({ hasNotText: /^Tamsel$/ }));
  await signIn(PRACTICE.interviewerAndCoder, '/settings');
  await stop('settings', find('radio', 'Dark'));
  await press('Open-source licences');
  await stop('licences', find('heading', 'SmartVA Analyze'));
  await press('Home');
  await press('Show project progress');
  await stop('home', page.getByRole('group', { name: /^River villages: / }));
  await press('App language');
  await stop('language', find('radio', 'English'));
  await page.keyboard.press('Escape');
  await press('How this screen works');
  await stopInDialog('help');
  // The drawer is visited in the narrow window only, and the width is put back before the next
  // stop.
  await page.setViewportSize(NARROW);
  await page.locator('#tamsel-navigation-trigger').click();
  await stop('drawer', page.locator('#tamsel-navigation-drawer'));
  await page.setViewportSize(WIDE);
  await practice.misbehave({ path: '/api/v1/me/access', status: 503 });
  await open('/');
  await stop('no-server', page.getByRole('alert'));
}

async function reporting(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, find, press, signIn, stop, stopInDialog } = userOf(visit);
  await signIn(PRACTICE.reporter, '/death-registration?view=mine');
  await stop('deaths', page.getByTestId('death-card-title'));
  await press('Advanced filters');
  await stop('filters', button('Apply'));
  await press('Apply');
  await press('Register a death');
  await stop('register', find('textbox', 'Name of the deceased'));
  await press('Select all');
  await press('Respondent agrees');
  // Saved with the name still empty, to bring up the alert. With the name filled in, going home
  // then leaves an unsaved form, and that is what opens the "leave" dialog.
  await press('Save');
  await stop('register-incomplete', page.getByRole('alert'));
  await find('textbox', 'Name of the deceased').fill('Ramesh Misal');
  await press('Home');
  await stopInDialog('leave');
}

async function interviewing(visit: Visit): Promise<void> {
  const { page, practice } = visit;
  const { button, open, press, signIn, stop, tab } = userOf(visit);
  // Serves two stops on different pages, the revision and the new interview, because it is looked
  // up afresh each time.
  const questions = page.getByTestId(/^question-card-/);
  await signIn(PRACTICE.interviewer, '/collection');
  await stop('interviews', button('Resume interview'));
  await tab('Reported deaths…');
  await stop('deaths', page.getByTestId('death-card-title'));
  const deaths = await practice.records('deaths');
  // The practice data must hold a death of this project that is still registered, for its id
  // becomes part of the address opened next.
  const death = deaths.find(({ state, project_id }) => state === 'registered' && project_id === flat.projectId);
  await open(`/case?deathId=${death?.death_id}`);
  await press('Log contact attempt');
  await stop('case', button('No answer'));
  // From here on the pages speak the questionnaire's language.
  await open('/collection');
  await press('Revise');
  await stop('revision', questions);
  await open(`/interview?projectId=${flat.projectId}&siteId=${flat.siteId}`);
  await stop('consent', button('Select all'));
  await press('Select all');
  await press('Respondent agrees');
  await stop('questions', questions);
  // The sign-in ends while the interview stays open. The answer can still be typed, and only
  // saving the draft brings up the prompt.
  await page.context().clearCookies();
  await page.getByTestId('question-card-Id10010a').getByRole('textbox').fill('34');
  await press('Save draft');
  await stop('session-ended', page.getByTestId('session-ended-prompt'));
}

/**
 * Passes through three people: a coder who picks a case and fills in its certificate, one with a
 * case to release, and a reviewer. Each sign-in replaces the one before.
 */
async function coding(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, dialog, find, press, signIn, stop, stopInDialog } = userOf(visit);
  await signIn(PRACTICE.coder, `/coding?project=${flat.projectId}`);
  await stop('queue', button('Pick case'));
  await find('link', 'Edit your languages').click();
  // Waits for a checkbox and not just for the dialog, so the languages are listed when the stop is
  // seen.
  await stopInDialog('languages', dialog.getByRole('checkbox'));
  await press('Pick case');
  await stop('case', page.getByTestId('case-summary'));
  await press('COD Assessment…');
  await searchLine(page, 'Part I line 1', 'cholera');
  // Escape closes the picker with nothing chosen, which is why the next step searches for the same
  // condition again and this time takes it.
  await stopInDialog('picker', picker(page).getByRole('button', { name: 'Use 1A00' }));
  await addCondition(page, 'Part I line 1', 'cholera', '1A00');
  await stop('certificate', button('Open search Part I line 1'));
  await press('Process current certificate');
  await stop('result', button('Use DORIS result…'));

  await signIn(PRACTICE.busyCoder, `/coding?project=${flat.projectId}`);
  // No case is picked before this: the practice data must already give this coder one.
  await press('Release case');
  await stopInDialog('release');

  // Among few deaths, the first case for review has a photo.
  await visit.practice.reset();
  await signIn(PRACTICE.reviewer, `/reviewing?project=${flat.projectId}`);
  await stop('reviews', button('Review case'));
  await press('Review case');
  await press('Narration…');
  await stop('narration', button('Open Attached image full screen'));
  await press('Open Attached image full screen');
  await stopInDialog('photo');
}

async function supervising(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, open, press, signIn, stop } = userOf(visit);
  // Defined once for both people below. It finds the card on whatever page is open when it is
  // used.
  const submitted = caseCards(page, PRACTICE.supervised.submitted).first();
  // With few deaths every case is on the first page.
  await visit.practice.reset();
  await signIn(PRACTICE.administrator, '/supervision');
  await press('Total in scope…');
  await press('Record consent withdrawal', submitted);
  // The form is only looked at and never sent. The entry at the next stop therefore has to come
  // from the practice data.
  await stop('withdrawal', page.getByTestId('supervision-send'));
  await open('/withdrawn-cases');
  await stop('withdrawn', button('Open case'));

  await signIn(PRACTICE.supervisor, '/supervision');
  await stop('decisions', caseCards(page));
  await press('Total in scope…');
  await press('View details', submitted);
  await stop('case', button('Edit interview'));
  await press('Edit interview');
  await stop('correction', page.getByTestId(/^question-card-/));
}

async function learning(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, find, open, press, signIn, stop } = userOf(visit);
  await signIn(PRACTICE.trainingPending, '/training');
  await stop('training', button('Start'));
  await press('Start');
  // The button leaves the page once the training has started; the next press must not come before
  // that.
  await button('Start').waitFor({ state: 'detached' });
  await press('Interview');
  await stop('training-interview', button('Report a death'));
  await press('Report a death');
  await stop('training-register', find('textbox', 'Name of the deceased'));
  await press('Coding');
  await stop('training-queue', button('Pick case'));

  await signIn(PRACTICE.mentor, '/mentor-view');
  await stop('coders', page.getByTestId('mentor-coder'));
  // Opens the coder that the other chapters and tests work with, so the mentor has cases to look
  // at, whatever place that coder has in the list.
  await page.getByTestId('mentor-coder').filter({ hasText: PRACTICE.coder.name }).getByRole('button').click();
  await stop('notes', page.getByTestId('mentor-case'));
  await open('/mentoring');
  await stop('institute', find('heading', PRACTICE.mentorInstitute.name));
  await press('Add Faculty / Resident Staff');
  await stop('invitation', button('Send Invitation'));
}

async function statistics(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, press, signIn, stop, tab } = userOf(visit);
  await signIn(PRACTICE.dataManager, `/statistics?project=${flat.projectId}`);
  await stop('overview', page.getByRole('button', { name: /^Riverside: / }));
  await tab('Deaths');
  // The ellipsis is needed because the name goes on with the number of active filters, and the
  // project in the address is already one.
  await press('Filters…');
  await stop('deaths', button('Done'));
  await press('Done');
  await tab('Projects');
  await stop('projects', page.getByRole('button', { name: /^Hill districts/ }));
}

async function data(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, dialog, press, signIn, stop, stopInDialog, tab } = userOf(visit);
  await signIn(PRACTICE.dataManager, '/data');
  await stop('submissions', page.getByRole('toolbar'));
  await press('Filters');
  await stop('filters', page.getByRole('combobox'));
  // A second press on the same button puts the filters away before the rows are used.
  await press('Filters');
  await press('Upstream changed…');
  await press('View changes…');
  await stopInDialog('changes', dialog.getByRole('table'));
  await tab('Causes');
  await stop('causes', button('Expand …'));
  // The same page once more, now with what a mere viewer gets to see.
  await signIn(PRACTICE.viewer, '/data');
  await stop('viewer', page.getByRole('toolbar'));
}

async function administering(visit: Visit): Promise<void> {
  const { page } = visit;
  const { button, dialog, find, open, press, signIn, stop, stopInDialog } = userOf(visit);
  // Matches the buttons that switch the view, whatever their view is called. Positions count from
  // zero, so nth(1) is the second view and nth(2) the third.
  const views = page.getByRole('button', { name: said('View: …') });
  await signIn(PRACTICE.administrator, '/users');
  await stop('users', page.getByTestId('user-card'));
  await press('Issue an app enrolment code for …');
  await stopInDialog('enrolment');
  await press('Create a sign-in QR for …');
  await press('Show on screen');
  // The code is drawn only after "Show on screen", so the stop waits for the image within the
  // dialog.
  await stopInDialog('qr', find('img', 'Sign-in QR code', dialog));
  await press('Open details of …', page.getByTestId('user-card').filter({ hasText: PRACTICE.deviceLimit.name }));
  await stop('user', button('Remove device'));
  await press('Remove device');
  await stopInDialog('remove-device');

  await press('Back to users');
  await views.nth(1).click();
  await page.getByRole('button', { name: flat.name }).click();
  await press('Edit access for …');
  await stop('grants', page.getByTestId('grid-editor'));
  await views.nth(2).click();
  // The listener is set up before the press, as the file chooser would otherwise open unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await press('Choose file');
  // Two rows follow the header: one with an address but no phone number, one with neither. The
  // upload thus also shows a row that lacks its address.
  const buffer = Buffer.from('name,email,phone\nIla Naya,ila@practice.example,\nNo address,,');
  await (await chooser).setFiles({ name: 'accounts.csv', mimeType: 'text/csv', buffer });
  await stop('upload', page.getByTestId('upload-row'));

  await open('/organization');
  await page.getByRole('button', { name: tree.name }).click();
  await press('Open …', page.getByRole('tree'));
  await stop('organisation', page.getByRole('treeitem', { name: 'North district' }));
  await page
    .getByRole('button', { name: said('Show members of ……') })
    .and(page.getByLabel('North district'))
    .click();
  await stopInDialog('members', dialog.getByText(PRACTICE.severalProjects.name));
}

/**
 * Each chapter needs nothing but its visit and signs in by itself, so one can be run without the
 * others.
 */
export const chapters = {
  frame,
  reporting,
  interviewing,
  coding,
  supervising,
  learning,
  statistics,
  data,
  administering,
};
