/*
 * Tests what surrounds the individual pages: landing pages, menu, history buttons, keyboard use,
 * language, scripts that fail to load, and signing out. The role tests are generated from a table,
 * the others are single journeys. Several of them prepare the browser first, by building up
 * history entries, removing an API or blocking script files, and the checks make sense only after
 * that preparation.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { openCategory } from '../phone/reading';
import { accessibilityFaults, choose, expect, field, menu, openMenuEntry, press, signIn, test } from './browser';

/**
 * For each person, landing is the page after sign-in, entries are the menu buttons between "Home"
 * and "More", and action matches the button on the home page that leads back to landing.
 */
const ROLES = [
  {
    person: PRACTICE.interviewer,
    landing: '/collection',
    entries: ['Deaths', 'VA Interview'],
    action: /^(Resume|Start)/,
  },
  { person: PRACTICE.coder, landing: '/coding', entries: ['VA Code'], action: /^Code the next/ },
  { person: PRACTICE.reviewer, landing: '/reviewing', entries: ['VA Review'], action: /^Review the next/ },
  {
    person: PRACTICE.supervisor,
    landing: '/death-registration',
    entries: ['Deaths', 'Statistics'],
    action: /^Needs my/,
  },
];

for (const { person, landing, entries, action } of ROLES) {
  // Name and landing page are part of the title because Playwright refuses two tests with the same
  // title in one file.
  test(`${person.name} lands on ${landing} and finds it again from the home page`, async ({ page }) => {
    await signIn(page, person);
    // The pattern has no end, so a query after the landing path is accepted.
    await expect(page).toHaveURL(new RegExp(`/app${landing}`));
    await expect(menu(page).getByRole('button')).toHaveText(['Home', ...entries, 'More']);

    await openMenuEntry(page, 'Home');
    await expect(page.getByRole('heading', { name: `Welcome, ${person.name}` })).toBeVisible();
    await press(page, /^Show/);
    await expect(page.getByRole('group', { name: /^River villages: / })).toBeVisible();
    expect(await accessibilityFaults(page)).toEqual([]);
    await press(page, action);
    await expect(page).toHaveURL(new RegExp(`/app${landing}`));
  });
}

test('unsaved work holds the menu and both history buttons until the user has decided', async ({ page }) => {
  const name = field(page, /^Name of the deceased/);
  await signIn(page, PRACTICE.interviewer, '/collection');
  await press(page, 'Record death');
  await name.waitFor();
  // Going to the home page and back puts the form in the middle of the history, with the
  // collection behind it and the home page ahead. Both history buttons then have somewhere to go.
  await openMenuEntry(page, 'Home');
  await expect(page).toHaveURL('/app/');
  await page.goBack();
  await name.fill('Kamala Misal');

  const go = (steps: number) => page.evaluate((by) => history.go(by), steps);
  // Both ways of leaving must end in the same state. The address is checked along with the field,
  // since a step in the history can move it while the form stays on screen.
  for (const leave of [() => openMenuEntry(page, 'VA Interview'), () => go(-1)]) {
    await leave();
    await press(page, 'Stay on this page');
    await expect(page).toHaveURL('/app/death-registration');
    await expect(name).toHaveValue('Kamala Misal');
  }
  // The home page is still one step ahead only if the held attempts above left the history as it
  // was.
  await go(1);
  await press(page, 'Leave without saving');
  await expect(page.getByRole('heading', { name: /^Welcome/ })).toBeVisible();
});

test('the forward button is held in a browser without the Navigation API too', async ({ page }) => {
  const name = field(page, /^Name of the deceased/);
  // An init script runs before the page's own scripts at each load, so the application finds the
  // API gone from the start.
  await page.addInitScript('delete window.navigation');
  await signIn(page, PRACTICE.interviewer, '/death-registration');
  await openMenuEntry(page, 'Home');
  await expect(page).toHaveURL('/app/');
  await page.goBack();
  await name.fill('Kamala Misal');
  await page.evaluate('history.forward()');
  await expect(page.getByText('Leave this page?')).toBeVisible();
  await expect(name).toHaveValue('Kamala Misal');
  await press(page, 'Leave without saving');
  await expect(page.getByRole('heading', { name: /^Welcome/ })).toBeVisible();
});

test('in a narrow window the drawer works by keyboard, and the chosen language outlasts a reload', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await signIn(page, PRACTICE.interviewer, '/collection');
  await page.getByRole('tablist').waitFor();
  const trigger = page.locator('#tamsel-navigation-trigger');
  // The test has not moved the focus itself, so the page must have put it on the trigger.
  await expect(trigger).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.locator('#tamsel-navigation-close')).toBeFocused();
  // Stepping back from the close button must wrap round to "More" and stay inside the dialog, not
  // reach the page behind it.
  await page.keyboard.press('Shift+Tab');
  await expect(page.getByRole('dialog').getByRole('button', { name: 'More' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(trigger).toBeFocused();

  await press(page, 'App language');
  await choose(page, 'हिन्दी');
  // The range is the Unicode block for Devanagari. The check is for the script of the first
  // letter, so it holds when the wording changes.
  await expect(page.getByRole('tab').first()).toHaveText(/^[\u0900-\u097f]/);
  await page.reload();
  await expect(page.getByRole('tab').first()).toHaveText(/^[\u0900-\u097f]/);
  await expect(page.locator('html')).toHaveAttribute('lang', 'hi');
});

test('a page whose script did not arrive is fetched again', async ({ page }) => {
  await signIn(page, PRACTICE.interviewer, '/collection');
  await page.getByRole('tablist').waitFor();
  // Scripts are blocked after the collection page has loaded, so what fails is the script still
  // needed for the home page.
  await page.route('**/*.js', (route) => route.abort());
  await openMenuEntry(page, 'Home');
  await page.getByRole('alert').getByRole('button').waitFor();
  await page.unrouteAll();
  await page.getByRole('alert').getByRole('button').click();
  await expect(page.getByRole('heading', { name: /^Welcome/ })).toBeVisible();
});

test('a page whose script went with an update reloads the tab once, and never over unsaved work unasked', async ({
  page,
}) => {
  await signIn(page, PRACTICE.coder, '/coding?project=COAST');
  await press(page, 'Start a random case');
  await openCategory(page, 'COD Assessment');
  // This remark is never saved, which is why the browser asks before the tab may reload.
  await field(page, 'Remarks').fill('Seen at home');
  await press(page, 'Back');
  await page.route('**/SettingsScreen-*.js', (route) => route.fulfill({ status: 404 }));
  // Counting starts after sign-in, so the loads up to here are left out and the expected numbers
  // are 0 and then 1.
  let reloads = 0;
  page.on('request', (request) => {
    if (request.isNavigationRequest()) reloads += 1;
  });
  const retry = page.getByRole('alert').getByRole('button', { name: 'Try again' });

  // Waiting for the dialog has to begin before the click that causes it, or the event could be
  // missed.
  const [question] = await Promise.all([page.waitForEvent('dialog'), openMenuEntry(page, 'Settings')]);
  await question.dismiss();
  await retry.waitFor();
  expect(reloads).toBe(0);

  // The handler is set before the click because the reload cannot go on until the question is
  // answered.
  page.once('dialog', (again) => again.accept());
  await Promise.all([page.waitForEvent('load'), retry.click()]);
  // The file still answers 404 after the reload. This second try must show the alert again without
  // another reload, or the tab could reload without end.
  await retry.click();
  await retry.waitFor();
  expect(reloads).toBe(1);
  await page.unrouteAll();
  await retry.click();
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible();
});

test('signing out closes what the other tabs show', async ({ page, context }) => {
  await signIn(page, PRACTICE.interviewer, '/collection');
  await page.getByRole('tablist').waitFor();
  // A page from the same context shares cookies and storage with the first one, like a second tab.
  // The first tab is not touched again before its content must disappear.
  const other = await context.newPage();
  await other.goto('/app/collection');
  await openMenuEntry(other, 'Sign out');
  await page.getByRole('button', { name: 'Continue to sign in' }).waitFor();
  await expect(page.getByRole('tablist')).toBeHidden();
});
