// Leads through every main screen and state of the phone, in either language: `npm run pictures` photographs each stop,
// the accessibility tests examine it. Every chapter starts with a phone fresh from the box.
import { PRACTICE, signInQr } from '../../practice-server/accounts';
import { IDLE_LOCK_MS, LOCK_WARNING_MS } from '../../src/app-state/autoLock';
import { laterChapters } from './tourAfterInterview';
import { userOf, type Visit } from './tourUser';

/** The first start and the ways into an account. */
async function entry(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const { press, field, heading, button, start, closeLayer, restart, set, text } = userOf(visit);
  // The stop before any language is chosen has to be taken here, because start() loads the same
  // address again and picks the language at once.
  await page.goto('/phone/app/');
  await page.getByTestId('first-language').waitFor();
  await see('first-start');
  await start();
  await see('ways-in');
  await press('formHelp');
  await heading('faqTitle');
  await see('help');
  await page.getByRole('button', { name: text('faq_sent_q') }).click();
  await see('help-answer');
  await closeLayer();
  await set({ variant: 'normal' });
  // No second start() follows: the restart has to lead back to the ways into an account with the
  // language kept, since the next press already looks for a welcome button by its translated text.
  await restart();

  await press('welcomeScanTitle');
  await button('enrolAllowCamera').waitFor();
  await see('scan');
  await press('enrolAllowCamera');
  // The phone's own question about the camera is in English in either language, so its button is
  // named literally and not by a text key.
  await page.getByRole('button', { name: 'While using the app' }).click();
  await page.getByLabel('Camera').waitFor();
  // The code is made in the test process and handed over as an argument, as a function run in the
  // page cannot reach the test's variables. The camera view has to be there first.
  await page.evaluate((code) => window.phone.scan(code), signInQr());
  await button('enrolConfirm').waitFor();
  await see('scanned-code');
  await restart();

  await press('welcomeManualTitle');
  await see('password');
  await field('email').fill(PRACTICE.interviewer.email);
  await field('password').fill('wrong');
  await press('enrolManualSubmit');
  // A locator that matches several elements makes waitFor() fail, so first() allows for more than
  // one alert.
  await page.getByRole('alert').first().waitFor();
  await see('password-wrong');
  await restart();

  await press('redeemCode');
  await field('signInCodeLabel').waitFor();
  await see('sign-in-code');
  await restart();

  await press('demoTryTitle');
  await button('demoCreateAccount').waitFor();
  await see('demo');
  await press('demoCreateAccount');
  await field('demoUsername').waitFor();
  await see('demo-account');
}

/** Without a server: the profile, an interview from its consent to its end, and the lock. */
async function standalone(visit: Visit): Promise<void> {
  const { page, see } = visit;
  const user = userOf(visit);
  const { press, field, button, heading, typePin, layer, text, form } = user;
  await user.start();
  await press('welcomeStandaloneTitle');
  await field('offlineProfileName').waitFor();
  await see('standalone-setup');
  await field('offlineProfileName').fill(PRACTICE.interviewer.name);
  await field('offlineProfileCountry').fill('India');
  await field('offlineProfileAge').fill('34');
  await page.getByRole('radio', { name: text('offlineProfileFemale') }).click();
  // Several questions can offer the same levels. first() takes the earliest low one and last() the
  // latest high one, so two questions with the same labels get one answer each.
  await page
    .getByRole('radio', { name: text('offlineProfileLevelLow') })
    .first()
    .click();
  await page
    .getByRole('radio', { name: text('offlineProfileLevelHigh') })
    .last()
    .click();
  await press('standaloneCreate');
  await heading('pinSetupTitle');
  await see('pin-setup');
  // typePin() focuses the first of six boxes and types the shared PIN. The confirmation must get
  // the same digits, so both calls leave the PIN at its default.
  await typePin();
  await typePin('pinConfirm');
  await press('pinSave');
  await button('biometricSkip').waitFor();
  await see('unlock-offer');
  await press('biometricSkip');
  await button('standaloneNewInterview').waitFor();
  await see('standalone-home');

  await press('standaloneNewInterview');
  await heading('consentHeading');
  await see('consent');
  await press('consentSelectAll');
  await button('consentAgree').scrollIntoViewIfNeeded();
  await see('consent-decision');
  await press('consentAgree');

  // The questionnaire has its own table of texts, so its words come from form and not from the
  // keys that press() translates. The exact match keeps out buttons whose names merely contain the
  // word.
  const next = page.getByRole('button', { name: form.next, exact: true });
  await next.waitFor();
  await see('form-start');
  // Nothing has been answered yet, and pressing on is what brings up the message about required
  // answers.
  await next.click();
  await page.getByText(form.requiredShort).first().waitFor();
  await see('form-required');
  const sections = page.getByTestId('section-drawer-toggle');
  await sections.click();
  await see('form-sections');
  // Finds a question without knowing its section: each entry of the drawer is pressed in turn
  // until the question's card is visible. For a question in the third section, entries 0, 1 and 2
  // are pressed and the drawer is reopened twice in between. isVisible() answers at once without
  // waiting, so the card must be drawn when the press is done.
  const goTo = async (question: string) => {
    // The first call finds the drawer still open from the stop before, later calls find it closed;
    // the toggle is pressed only in the second case.
    if (!(await page.getByTestId('section-drawer').isVisible())) await sections.click();
    const count = await page.getByTestId('section-slider-item').count();
    for (let index = 0; index < count; index++) {
      await page.getByTestId('section-slider-item').nth(index).click();
      if (await page.getByTestId(`question-card-${question}`).isVisible()) return;
      await sections.click();
    }
    throw new Error(`No section asks ${question}`);
  };
  // Options are chosen by position, counted from 0, so the same call works in both languages.
  // goTo() must have opened the question's section before.
  const answer = (question: string, index: number) =>
    page.getByTestId(`question-card-${question}`).getByRole('radio').nth(index).click();

  await goTo('Id10007');
  await see('form-respondent');
  await goTo('Id10019');
  await answer('Id10019', 0);
  // In the WHO questionnaire Id10020 asks whether the date of birth is known, and Id10021 asks for
  // the date only after a yes, so this answer has to come before the scroll to that card.
  await answer('Id10020', 0);
  await page.getByTestId('question-card-Id10021').scrollIntoViewIfNeeded();
  await see('form-dates');
  await goTo('Id10476');
  await see('form-narrative');
  await goTo('Id10462');
  await answer('Id10462', 0);
  await see('form-certificate');

  await press('moreActions');
  await see('form-menu');
  // layer is looked up anew at each press, so one locator serves the menu here and the questions
  // later. It keeps the press away from equal words on the screen behind.
  await press('questionnaireLanguage', layer);
  await see('form-language');
  await user.closeLayer();
  await press('moreActions');
  await press('formPreviewAnswers', layer);
  await page.getByText(form.previewIntro).waitFor();
  await see('form-preview');
  await page.getByRole('button', { name: form.backToForm }).click();
  await press('moreActions');
  // This question and the one about deleting are shown and then closed unanswered: the draft must
  // survive for the home screen with an interview further down.
  await press('finishIncomplete', layer);
  await see('form-finish-incomplete');
  await user.closeLayer();
  await press('moreActions');
  await press('deleteDraft', layer);
  await see('form-delete-question');
  await user.closeLayer();

  await user.back();
  await button('standaloneNewInterview').waitFor();
  await see('standalone-home-with-interview');
  await press('lockNow');
  const profile = page.getByRole('button', { name: new RegExp(`^${PRACTICE.interviewer.name}`) });
  await profile.waitFor();
  await see('profiles');
  await profile.click();
  // Six digits fill all the boxes, and they must differ from the shared PIN, or the profile would
  // open and no alert would come.
  await typePin('pin', '000000');
  await press('unlock');
  await page.getByRole('alert').first().waitFor();
  await see('unlock-wrong-pin');
}

/** An interviewer of a project: the lists, a registration, and what the frame around them says. */
async function worklist(visit: Visit): Promise<void> {
  const { page, see, practice } = visit;
  const user = userOf(visit);
  const { press, button, text, layer, tab, back, closeLayer } = user;
  await user.start();
  await user.signIn(PRACTICE.interviewer);
  await user.choosePin();
  await page.getByTestId('home-counts').waitFor();
  // Waiting for "detached" also succeeds when the notice was never there, so this holds for a
  // download that is already over.
  await page.getByText(text('firstDownloadTitle')).waitFor({ state: 'detached' });
  await see('home');
  await tab('tabInterviews');
  await page.getByTestId('interviews-list').waitFor();
  await see('interviews');
  await tab('home');
  await press('myRegisteredDeaths');
  await button('editRegistration').waitFor();
  await see('registered-deaths');
  await back();
  await tab('tabRegister');
  await see('register');
  await back();

  await press('accountMenu');
  await see('account');
  await press('signOut', layer);
  await see('sign-out-question');
  // The button is chosen by its place, which is the same in both languages. It has to be the one
  // that stays signed in, as the remaining stops need the account.
  await page.getByRole('alertdialog').getByRole('button').first().click();
  await tab('tabSync');
  await see('sync');
  await press('refresh', layer);
  await closeLayer();
  await see('toast');

  await user.set({ network: 'offline' });
  await page.getByText(text('offlineNotice')).first().waitFor();
  await see('offline');
  // The network has to be back before the server misbehaves: a 503 is an answer, and offline no
  // request would get one. The count of 50 leaves room for repeated and parallel requests.
  await user.set({ network: 'online' });
  await practice.misbehave({ path: '/api/v1/*', status: 503, times: 50 });
  await tab('tabSync');
  await press('refresh', layer);
  await see('server-error');
}

/** What comes between the user and the work: terms, maintenance, a wrong clock, the coming lock. */
async function interruptions(visit: Visit): Promise<void> {
  const { page, see, practice } = visit;
  const user = userOf(visit);
  const { button, press, heading, tab } = user;
  // This account can both register deaths and code, and the chapter opens both tabs.
  const { userId, name, email } = PRACTICE.interviewerAndCoder;
  const profile = page.getByRole('button', { name: new RegExp(`^${name}`) });
  await practice.change('users', userId, { terms_required: true });
  // The page's clock must be replaced before start() loads the app, so that the app's idle timers
  // run on the clock that is moved forward later.
  await page.clock.install();
  await user.start();
  await user.signIn({ email });
  await button('acceptTerms').waitFor();
  await see('terms');
  await press('acceptTerms');
  await user.choosePin();
  await page.getByTestId('home-counts').waitFor();
  await page.getByText(user.text('firstDownloadTitle')).waitFor({ state: 'detached' });

  // Moves to the moment the warning is due, not to the lock itself. With a lock after 300 s and a
  // warning 30 s ahead, it would skip 270 s.
  await page.clock.fastForward(IDLE_LOCK_MS - LOCK_WARNING_MS);
  await page.getByTestId('lock-warning').waitFor();
  await see('lock-warning');
  await press('lockWarningStay');

  // Ten minutes (600,000 ms) bring a warning, the five hours below (18,000,000 ms) close the
  // registration. After either change a refresh lets the app compare its time with the server's.
  await user.set({ clockOffset: 10 * 60_000 });
  await tab('tabSync');
  await press('refresh', user.layer);
  await user.closeLayer();
  await page.getByTestId('clock-warning').waitFor();
  await see('clock-warning');
  await user.set({ clockOffset: 5 * 60 * 60_000 });
  await tab('tabSync');
  await press('refresh', user.layer);
  await user.closeLayer();
  await tab('tabRegister');
  await heading('clockBlockTitle');
  await see('clock-block');

  // The clock is put right before the restart, so that the block does not follow into the next
  // stops.
  await user.set({ clockOffset: 0 });
  await user.restart();
  await heading('telemetryPromptTitle');
  await see('usage-question');
  await press('telemetryPromptOff');
  await profile.click();
  await user.typePin();
  await press('unlock');
  await press('biometricSkip');
  await tab('tabCode');
  await page.getByTestId('coding-languages-edit').waitFor();
  // The change is made on the server, and the app learns of it through the refresh that follows.
  await practice.change('users', userId, { access_blocked: true });
  await tab('tabSync');
  await press('refresh', user.layer);
  await user.closeLayer();
  await heading('maintenanceTitle');
  await see('maintenance');
  // Only what needs the server is closed.
  await press('home');
  // No PIN is typed this time: pressing the profile has to lead straight to the home screen.
  await profile.click();
  await page.getByTestId('home-counts').waitFor();
}

/**
 * The names are the chapters' keys, and all of them take the same Visit. The later chapters are
 * spread in last, so one that reused a name from here would replace it.
 */
export const chapters = { entry, standalone, worklist, interruptions, ...laterChapters };
