// What several scenarios do.
import { PRACTICE } from '../../practice-server/accounts';
import { DAY_MS } from '../../src/lib/dates';
import {
  allViews,
  fill,
  find,
  isField,
  isPressable,
  nameOf,
  press,
  pressId,
  roleOf,
  screenText,
  see,
  textOf,
  touch,
  until,
  write,
} from './device/finger';
import { host, phone, sleep } from './device/phone';
import { dispatch, type NativeView } from './device/views';

/**
 * Six digits, because choosePin fills one box with each and the boxes are labelled "/ 6".
 */
const PIN = '246810';
export const PASSPHRASE = 'two rivers and a hill';
/**
 * Keeps answerUntil from going round forever when a section does not let it pass.
 */
const MOST_SECTIONS = 40;

/**
 * answerSection takes the first pattern that matches the field's name, so the order counts where
 * two could match. A field that matches none stays empty.
 */
const TYPED_ANSWERS: [question: RegExp, answer: string][] = [
  [/Age of the interviewer/, '34'],
  [/Name of the person who answers/, 'Sunita Misal'],
  [/first name of the person who died/, 'Ramesh'],
  [/family name/, 'Misal'],
  [/adult's age in years/, '61'],
  [/in your own words/, 'बुखार और खांसी'],
  [/^\(Id1005[3457]\)/, 'Riverside'],
];
/**
 * In order of preference, and compared with the whole text of a choice.
 */
const PREFERRED_CHOICES = ['English (English)', 'No', 'Male', "Doesn't know"];

/**
 * Fills both rows box by box: with this PIN, "PIN 2 / 6" gets 4, and so does "Confirm PIN 2 / 6".
 * The offer that follows is declined.
 */
export async function choosePin(): Promise<void> {
  for (const label of ['PIN', 'Confirm PIN'])
    for (const [at, digit] of [...PIN].entries()) await fill(`${label} ${at + 1} / 6`, digit);
  await press('Set PIN');
  await press('Not now');
}

export async function chooseLanguage(): Promise<void> {
  await press('English');
  if (!phone.splashHidden) host.fault('the splash screen stays');
}

/**
 * Leaves the form filled but not sent, so that a scenario can change the phone or the server
 * before it logs in.
 */
export async function fillSignInForm({ email }: { email: string }): Promise<void> {
  await chooseLanguage();
  await press(/^Sign in with email or mobile/);
  await fill('Email', email);
  await fill('Password', PRACTICE.password);
}

/**
 * Needs a phone at its first start, since the language is chosen first. The project, if given, is
 * picked before the PIN and is matched as a pattern, so part of a label is enough.
 */
export async function signIn(person: { email: string }, project?: string): Promise<void> {
  await fillSignInForm(person);
  await press('Log in and enroll this device');
  if (project) await press(new RegExp(project));
  await choosePin();
}

export async function registerDeath(): Promise<void> {
  await press('Register');
  await fill(/^Name of the deceased/, 'Ramesh Misal');
  await press('Male');
  // Set before the date field is pressed, so that the date is ready when the picker is asked for
  // it: 40 days ago.
  phone.pickedDate = Date.now() - 40 * DAY_MS;
  await press(/^Date of death/);
  await press('Not known');
  await fill(/^Estimated age/, '61');
  await press(/^Site and unit/);
  await press('Riverside');
  await press('Select all');
  await press('Respondent agrees');
  await fill(/^Informant name/, 'Sunita Misal');
  await press('Save and start interview');
}

/**
 * A choice may report itself as checked or as selected, so either counts.
 */
const isChosen = ({ props }: NativeView) => props.accessibilityState?.checked || props.accessibilityState?.selected;

/**
 * Gives the choices of the first group in which none is chosen, or undefined once every group has
 * an answer. Groups without pressable choices are passed over, as they could never be answered.
 */
const unansweredChoices = () =>
  allViews()
    .filter((view) => /radiogroup|list/.test(roleOf(view)))
    .map((group) => allViews([group]).filter((view) => isPressable(view) && /radio|option/.test(roleOf(view))))
    .find((choices) => choices.length > 0 && !choices.some(isChosen));

/**
 * Fills the empty text fields, then a year, then the choices. The fields are gone through once,
 * but the choices are looked up again after each answer, because an answer can change which
 * questions are on the screen.
 */
export async function answerSection(): Promise<void> {
  for (const field of allViews().filter((view) => isField(view) && !view.props.text)) {
    const [, answer] = TYPED_ANSWERS.find(([question]) => question.test(nameOf(field))) ?? [];
    if (answer) await write(field, answer);
  }
  const year = allViews().findLast((view) => isPressable(view) && textOf(view).includes('Select year'));
  if (year) {
    await touch(year);
    await press(String(new Date().getFullYear()));
  }
  for (let choices = unansweredChoices(); choices; choices = unansweredChoices()) {
    const open = choices;
    // The outer loop runs over the preferences, so their order wins over the order on the screen.
    // Of Yes, No and Doesn't know, this gives No first; of two unlisted choices it gives none, and
    // the last one on the screen is taken.
    const preferred = PREFERRED_CHOICES.flatMap((text) => open.filter((choice) => textOf(choice) === text));
    const [choice] = [...preferred, ...open.slice(-1)];
    if (choice) await touch(choice);
    // Waits until the first open group is another one or there is none left. Without this the loop
    // could see the old screen and touch the same group again.
    await until('the answer', () => unansweredChoices()?.[0]?.tag !== open[0]?.tag);
  }
}

/** Answers section after section until one has this button. */
export async function answerUntil(button: string): Promise<void> {
  for (let round = 0; !find(isPressable, button); round++) {
    // Rounds 0 to 40 each answer a section, and the next one gives up. The message quotes the 200
    // characters before the first notice of a required question, which show where it stuck.
    if (round > MOST_SECTIONS) throw new Error(`stuck at ${screenText().match(/.{200}This question is required/)}`);
    await answerSection();
    await press('Next');
    await sleep(60);
  }
}

export async function openSettings(): Promise<void> {
  await pressId(/^header-account$/);
  await press('Settings');
}

/**
 * Starts from the settings. The same label is pressed twice: first to open the form, then to send
 * it once both passphrases are in.
 */
export async function backUp(): Promise<void> {
  await press('Back up this phone');
  await fill(/^Backup passphrase/, PASSPHRASE);
  await fill('Type the passphrase again', PASSPHRASE);
  await press('Back up this phone');
  await see('Backup file shared.');
}

export async function chooseProject({ name }: { name: string }): Promise<void> {
  await press(/^Project: /);
  await press(name);
}

/**
 * Works only where the sections are behind the tab; a layout without the tab needs a direct press.
 */
export async function openCategory(name: string): Promise<void> {
  await pressId(/^section-rail-tab$/);
  await press(new RegExp(name));
}

/**
 * The line is the field's label on the certificate: "Part II" leads to "Search Part II condition".
 * The text is written first and then submitted as a separate event, as the keyboard's own key
 * would do.
 */
export async function openPicker(line: string, query: string): Promise<void> {
  const search = `Search ${line} condition`;
  const field = await until(search, () => find(isField, search));
  await write(field, query);
  dispatch(field, 'topSubmitEditing', { text: query });
}

/** A certificate of one condition, processed, with DORIS's result taken. */
export async function writeCertificate(code: string): Promise<void> {
  await openCategory('COD Assessment');
  await openPicker('Part I line 1', code);
  await press(`Use ${code}`);
  await press('Use the selected code');
  await fill('Part I line 1 interval', '5');
  await press('Part I line 1 interval unit');
  await press('Part I line 1 interval unit: Days');
  await agreeWithDoris();
}

/**
 * Needs a certificate that is ready to process. The closing message confirms that the result was
 * really taken over.
 */
export async function agreeWithDoris(): Promise<void> {
  await press('Process current certificate');
  await press(/^Use DORIS result/);
  await see('Your choice matches the DORIS result.');
}
