import { act, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { router, useLocalSearchParams } from 'expo-router';
import { enrolmentQr, PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { loadAccounts, notifyAccountChange, writeJson } from '../accounts/accounts';
import { passwordEnrolAndSignIn, takePickedHomeProject } from '../accounts/enrolment';
import { createStandaloneAccount } from '../accounts/standaloneAccount';
import { camera } from '../platform/camera.node';
import { deleteDatabase } from '../platform/database';
import { shown } from '../platform/dialogs.node';
import { pressBack } from '../platform/input.node';
import { setSecureItem } from '../platform/secureStore';
import { clearProfileDeleteGrant } from '../store/db/grants';
import {
  anyUnlocked,
  createInterviewerDb,
  deleteInterviewerDb,
  hasInterviewerStore,
  lockAll,
  openInterviewerDb,
} from '../store/db/interviewerDb';
import { setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { FREE_PIN_ATTEMPTS, failedAttempts, recordFailedAttempt, storeHash } from '../store/db/storeKeys';
import { biometricEnabled } from '../store/db/unlockAids';
import { markCompleted } from '../store/drafts/draftLifecycle';
import { createDraftStore } from '../store/drafts/drafts';
import { openApp } from '../testing/testApp';
import { connectTestPhone } from '../testing/testPhone';
import { testDraft } from '../testing/testStore';
import { Enrol } from './enrol/Enrol';
import { Home } from './Home';
import { PinSetup } from './pin/PinSetup';
import { Unlock } from './pin/Unlock';
import { SignIn } from './sign-in/SignIn';

/**
 * Connected anew for each test, so what one test makes the server do, or changes in its state, is
 * set on its own phone.
 */
let phone: ReturnType<typeof connectTestPhone>;
beforeEach(async () => {
  phone = connectTestPhone();
  // The tests find buttons and messages by their English texts, so the language is fixed before
  // the app opens.
  await setSecureItem('ui_locale', 'en');
});
afterEach(async () => {
  // Some tests end with a store still open; it is closed here, because others check that none is.
  await lockAll();
  phone.disconnect();
});

const USER = 'standalone-1';
const PIN = '246810';

/**
 * Leaves the new store open. Tests that are to begin with a locked profile call lockAll after it.
 */
async function standaloneAccount(): Promise<void> {
  await createStandaloneAccount(USER, 'Asha');
  await createInterviewerDb(USER, PIN);
}

/**
 * Waits until the button is there. A string has to match the whole name, so buttons whose name
 * goes on after the known words are found with a pattern instead.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));

test('enrolling closes an open store first, so that what the server answers stays on the screen', async () => {
  await standaloneAccount();
  await openApp({ index: () => <p>Profiles</p>, enrol: Enrol }, '/');
  act(() => router.push('/enrol'));
  await userEvent.click(await screen.findByRole('button', { name: /^Sign in with email/ }));
  // Closed as soon as the form is chosen, before anything is typed or sent. A store that closed
  // only with the submit could take the screen away together with the answer.
  expect(anyUnlocked()).toBe(false);
  await userEvent.type(screen.getByRole('textbox', { name: 'Email' }), PRACTICE.deviceLimit.email);
  await userEvent.type(screen.getByLabelText('Password'), PRACTICE.password);
  await userEvent.click(screen.getByRole('button', { name: 'Log in and enroll this device' }));
  await screen.findByText('Device limit reached');
  // The refused enrolment brings the phones of the account along, and each becomes a button to
  // replace it: three for this account.
  await waitFor(() => expect(screen.getAllByRole('button', { name: /Last seen/ })).toHaveLength(3));
});

test('a standalone user who tried the demo still gets to the settings, where the demo can be left', async () => {
  await createStandaloneAccount(USER, 'Asha');
  // Without a userId in the route the text says 'the phone', which tells the settings of a profile
  // from the general ones.
  const settings = () => <p>{`Settings of ${useLocalSearchParams().userId ?? 'the phone'}`}</p>;
  const app = await openApp({ index: Home, settings }, '/');
  const openSettings = async () => userEvent.click(await screen.findByText('Settings'));
  await openSettings();
  await screen.findByText(`Settings of ${USER}`);
  act(() => router.back());
  // The demo account is written straight to storage, so the app learns of it only through the
  // notification that follows.
  await writeJson('demo.accounts', [{ user_id: 'demo', name: 'Tester' }]);
  act(notifyAccountChange);
  // Waited for before the second click, which could otherwise still follow the link with the user
  // in it.
  await waitFor(() => expect(app().standaloneAvailable).toBe(false));
  await openSettings();
  await screen.findByText('Settings of the phone');
});

test('who has to accept the terms first gets to them from the choice of a project', async () => {
  const { severalProjects, password, projects } = PRACTICE;
  const unlock = () => <p>{`Store of ${useLocalSearchParams().userId}`}</p>;
  await openApp({ index: () => <p>Profiles</p>, enrol: Enrol, unlock }, '/enrol');
  await userEvent.click(await screen.findByRole('button', { name: /^Sign in with email/ }));
  await userEvent.type(screen.getByRole('textbox', { name: 'Email' }), severalProjects.email);
  await userEvent.type(screen.getByLabelText('Password'), password);
  await press('Log in and enroll this device');
  // Set after the enrolment has gone through, so that only the choice of the project meets the
  // refusal.
  phone.server.misbehave({ path: '/api/v1/auth/devices/current/project', status: 403, code: 'terms_required' });
  await userEvent.click(await screen.findByText(projects.tree.projectId));
  await screen.findByText(`Store of ${severalProjects.userId}`);
  // The server refused the project, yet the choice is kept on the phone under this user for later.
  expect(takePickedHomeProject(severalProjects.userId)).toBe(projects.tree.projectId);
});

test("the phone's back key goes back within the screen before it leaves it", async () => {
  await openApp({ index: () => <p>Profiles</p>, enrol: Enrol }, '/enrol');
  await userEvent.click(await screen.findByRole('button', { name: /^Sign in with email/ }));
  // The first press is taken by the screen and leads from the form to the menu. The void keeps the
  // result from act, which expects nothing or a promise from its callback.
  act(() => void pressBack());
  await screen.findByRole('button', { name: /^Scan your enrolment QR/ });
  // The menu has no step to go back to, so the press is not taken and the system may leave the
  // screen.
  expect(pressBack()).toBe(false);
});

test('why a scanned code was refused stays in sight, though the camera goes on reading it', async () => {
  await openApp({ enrol: Enrol }, '/enrol');
  await userEvent.click(await screen.findByRole('button', { name: /^Scan your enrolment QR/ }));
  await press('Allow camera to scan the QR code');
  // Gives the page the same text at each call, as a camera does that is still held over the code.
  const read = () => act(() => camera.showCode?.(enrolmentQr(undefined, PRACTICE.expiredEnrolmentCode)));
  read();
  await press('Enrol on this server');
  await screen.findByText(/^The enrolment code is invalid/);
  read();
  // The refusal had dropped the scanned code and this button with it. That it is back proves the
  // second reading was handled, so the message checked next has outlived it.
  await screen.findByRole('button', { name: 'Enrol on this server' });
  screen.getByText(/^The enrolment code is invalid/);
});

// The open store belongs to one account and the enrolment is for another, so the lock closes the
// page from which the request was sent.
test('enrolling again from an open account closes the screen; that it found no room is said where it has led', async () => {
  const { interviewer, deviceLimit, password } = PRACTICE;
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(interviewer.userId, PIN);
  await openApp({ index: () => <p>Profiles</p>, 'sign-in': SignIn }, '/');
  act(() => router.push('/sign-in'));
  await userEvent.type(await screen.findByRole('textbox', { name: 'Email' }), deviceLimit.email);
  await userEvent.type(screen.getByLabelText('Password'), password);
  // With this answer to the sign-in the page offers to enrol again.
  phone.server.misbehave({ path: '/api/v1/auth/sessions', status: 403, code: 'device_revoked' });
  await press('Sign in');
  phone.server.misbehave({ path: '/api/v1/auth/password-enroll', delayMs: 300 }); // by then the screen is gone
  await press('Enrol again');
  await screen.findByText('Profiles');
  // The delayed refusal arrives when the sign-in page is gone, so the message has to turn up on
  // the page that took its place.
  await screen.findByText(/^Device limit reached/);
  // Other tests create a store for this same user, so this one is removed.
  await deleteInterviewerDb(interviewer.userId);
});

test('a phone that was struck off enrols again also after a mistyped password', async () => {
  const { interviewer, password } = PRACTICE;
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  // Done on the server alone: the phone still believes it is enrolled and learns otherwise from
  // the answer to its sign-in.
  for (const device of phone.server.state.devices.values()) device.revoked = true;
  const unlock = () => <p>{`Store of ${useLocalSearchParams().userId}`}</p>;
  await openApp({ index: () => <p>Profiles</p>, 'sign-in': SignIn, unlock }, '/sign-in');
  await userEvent.type(await screen.findByRole('textbox', { name: 'Email' }), interviewer.email);
  await userEvent.type(screen.getByLabelText('Password'), 'mistyped');
  await press('Sign in');
  // Enrolling is offered even for a mistyped password, as the struck-off phone is noticed first.
  // Whether the password is right shows only in the enrolment.
  await press('Enrol again');
  await screen.findByText('The email or password is incorrect.');
  await userEvent.clear(screen.getByLabelText('Password'));
  await userEvent.type(screen.getByLabelText('Password'), password);
  // After the correction both steps are needed once more, because the phone is still struck off.
  await press('Sign in');
  await press('Enrol again');
  await screen.findByText(`Store of ${interviewer.userId}`);
});

test('whoever knows no password asks for a new code, and signs in with it by mobile number', async () => {
  const { interviewer, mobileOnly, password } = PRACTICE;
  // This enrols the phone for one account; the code further down signs in another, which has a
  // mobile number.
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  const unlock = () => <p>{`Store of ${useLocalSearchParams().userId}`}</p>;
  await openApp({ index: () => <p>Profiles</p>, 'sign-in': SignIn, unlock }, '/sign-in');
  await press('Forgot password?');
  await userEvent.click(screen.getByRole('radio', { name: 'Mobile' }));
  // The field takes the number without its first three characters.
  await userEvent.type(screen.getByRole('textbox', { name: 'Mobile' }), mobileOnly.phone.slice(3));
  // It is chosen already: the number stays.
  await userEvent.click(screen.getByRole('radio', { name: 'Mobile' }));
  await press('Send reset link');
  await screen.findByText(/has been asked to send a new sign-in code/);

  await press('Back');
  await press('I have a sign-in code');
  await userEvent.type(screen.getByRole('textbox', { name: 'Sign-in code' }), mobileOnly.signInCode);
  await userEvent.click(screen.getByRole('switch', { name: 'I accept the terms' }));
  await press('Get my password');
  // The password is shown between these two presses, and the app goes on to the store only when
  // the user confirms having kept it.
  await press('I have saved it');
  await screen.findByText(`Store of ${mobileOnly.userId}`);
});

test('whoever forgot a PIN that can be reset is never offered to sign out instead', async () => {
  const { interviewer, password } = PRACTICE;
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(interviewer.userId, PIN);
  await lockAll();
  await openApp({ index: () => <p>Profiles</p>, unlock: Unlock }, `/unlock?userId=${interviewer.userId}`);
  // Found by its test id and not by its text, because the text is what is being checked.
  const wayOut = await screen.findByTestId('unlock-recover');
  expect(wayOut.textContent).toBe('Forgot PIN? Sign in with password');
  // The button starts out disabled; once the attribute is gone it can be used.
  await waitFor(() => expect(wayOut.getAttribute('aria-disabled')).toBeNull());
  await deleteInterviewerDb(interviewer.userId);
});

test('a PIN that no server can reset: everything goes, but only after the typed word', async () => {
  await standaloneAccount();
  await lockAll();
  // The wrong attempts are recorded directly instead of being typed. Once the free ones are used
  // up, the page starts with a waiting time.
  for (let attempt = 0; attempt < FREE_PIN_ATTEMPTS; attempt++) await recordFailedAttempt(USER);
  const setup = () => <p>Set up again</p>;
  await openApp({ index: () => <p>Profiles</p>, unlock: Unlock, 'standalone-setup': setup }, `/unlock?userId=${USER}`);

  await screen.findByText(/Try again in 1 min/);
  // The way out stays open during the waiting time, when no PIN can be tried.
  await press('Forgot PIN?');
  const erase = screen.getByRole('button', { name: 'Erase everything' });
  const word = screen.getByRole('textbox', { name: 'Type ERASE to confirm' });
  // One letter short of the word, so the button must stay disabled.
  await userEvent.type(word, 'eras');
  expect(erase.getAttribute('aria-disabled')).toBe('true');
  await press('Cancel');
  expect(await hasInterviewerStore(USER)).toBe(true);

  await press('Forgot PIN?');
  // Small letters and spaces around the word are accepted.
  await userEvent.type(screen.getByRole('textbox', { name: 'Type ERASE to confirm' }), ' erase ');
  await press('Erase everything');
  await screen.findByText('Set up again');
  // The store and the entry in the account list must both be gone; compared together, a failure
  // shows the two at once.
  expect([await hasInterviewerStore(USER), await loadAccounts()]).toEqual([false, []]);
});

test('turning back from the deletion of a profile keeps it and locks it', async () => {
  await standaloneAccount();
  const db = await openInterviewerDb(USER);
  await createDraftStore(db, { projectId: 'p', siteId: 's' }).save(testDraft('sent', {}));
  await markCompleted(db, 'sent', { valid: true, issues: [] });
  // The key is a prefix followed by the id of the draft, so this entry belongs to the interview
  // saved above.
  await setMeta(db, `${META.codingLeft}sent`, 'the hash of what was sent');
  await lockAll();
  await openApp({ index: () => <p>Profiles</p>, unlock: Unlock }, `/unlock?userId=${USER}`);
  await press('Delete profile');
  // Turning back is tried twice: here before the PIN, when nothing has been opened, and later
  // after it.
  await press('Cancel');
  await press('Delete profile');
  await userEvent.type(await screen.findByLabelText('PIN 1 / 6'), PIN);
  await press('Unlock');
  await screen.findByText(/Nothing is waiting to be sent/);
  screen.getByText(/^Certificates, notes and grades that were not sent .* are deleted too/);
  // The right PIN has opened the store, which is how the page can tell what would be lost. The
  // second Cancel therefore has to lock it again as well.
  expect(anyUnlocked()).toBe(true);
  await press('Cancel');
  await screen.findByText('Profiles');
  expect([anyUnlocked(), await hasInterviewerStore(USER)]).toEqual([false, true]);
});

test('a password that was proved too long ago is asked for again before the profile goes', async () => {
  const { email, userId } = PRACTICE.interviewer;
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, PIN);
  await lockAll();
  await openApp({ index: () => <p>Profiles</p>, unlock: Unlock, 'sign-in': SignIn }, `/unlock?userId=${userId}`);
  await press('Delete profile');
  await press('Use password instead');
  await userEvent.type(await screen.findByRole('textbox', { name: 'Email' }), email);
  await userEvent.type(screen.getByLabelText('Password'), PRACTICE.password);
  await press('Sign in');
  await userEvent.type(await screen.findByRole('textbox', { name: 'Type DELETE to confirm' }), 'delete');
  // Takes away the proof left by the sign-in, as if its time had run out, without the test having
  // to wait.
  clearProfileDeleteGrant(userId);
  await press('Delete profile');
  // The typed word alone does not delete: the page goes back to asking for a PIN or a password.
  await screen.findByText(/^Enter the PIN, or sign in with the password/);
  await deleteInterviewerDb(userId);
});

test('a profile without a server is deleted with its interviews, once the word is typed', async () => {
  await standaloneAccount();
  await createDraftStore(await openInterviewerDb(USER), { projectId: 'p', siteId: 's' }).save(testDraft('only', {}));
  await lockAll();
  // With delete=1 the page goes straight to the deletion, without the button for it being pressed.
  await openApp({ index: () => <p>Profiles</p>, unlock: Unlock }, `/unlock?userId=${USER}&delete=1`);
  await userEvent.type(await screen.findByLabelText('PIN 1 / 6'), PIN);
  await press('Unlock');
  // The one draft saved above is the one counted here.
  await screen.findByText(/^Interviews that are only on this phone: 1\./);
  const confirm = screen.getByRole('button', { name: 'Delete profile' });
  expect(confirm.getAttribute('aria-disabled')).toBe('true');
  await userEvent.type(screen.getByRole('textbox', { name: 'Type DELETE to confirm' }), 'delete');
  await userEvent.click(confirm);
  await screen.findByText('Profiles');
  expect([await hasInterviewerStore(USER), await loadAccounts()]).toEqual([false, []]);
});

test('another profile opens only once the last one is locked', async () => {
  const { email, name, userId } = PRACTICE.interviewer;
  await standaloneAccount();
  // The standalone store is locked, while the one created next stays open, so the list shows one
  // profile of each kind.
  await lockAll();
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, PIN);
  // The route in brackets matches any single name not listed, so the test need not know which page
  // an open profile leads to.
  await openApp({ index: Home, unlock: () => <p>Asks for the PIN</p>, '[other]': () => <p>Is open</p> }, '/');
  await userEvent.click(await screen.findByRole('button', { name: new RegExp(`^${name}.*Unlocked`) }));
  await screen.findByText('Is open');
  act(() => router.back());
  await userEvent.click(await screen.findByRole('button', { name: /^Asha, .*Locked/ }));
  await screen.findByText('Asks for the PIN');
  // Choosing the locked profile has closed the other one already, before any PIN is typed.
  expect(anyUnlocked()).toBe(false);
  await deleteInterviewerDb(userId);
});

test('a store whose file is gone makes room for a new one, once the user agrees', async () => {
  await standaloneAccount();
  await lockAll();
  // The file goes without the app being told, so the phone still counts the store as existing.
  await deleteDatabase(`iv_${await storeHash(USER)}.db`);
  const pages = { index: () => <p>Profiles</p>, unlock: Unlock, 'pin-setup': () => <p>New PIN</p> };
  await openApp(pages, `/unlock?userId=${USER}`);
  await userEvent.type(await screen.findByLabelText('PIN 1 / 6'), PIN);
  await press('Unlock');
  await press('Reset and set a new PIN');
  // Still there after the button: nothing is removed until the question is answered.
  expect(await hasInterviewerStore(USER)).toBe(true);
  const question = shown.at(-1);
  if (question?.kind !== 'alert') throw new Error('The user was not asked');
  // The last button of the dialog is the one that agrees; pressing it calls its handler directly,
  // as no real dialog is drawn.
  act(() => question.buttons.at(-1)?.onPress?.());
  await screen.findByText('New PIN');
  expect(await hasInterviewerStore(USER)).toBe(false);
});

test('a new PIN that comes too late leads back to the password', async () => {
  await standaloneAccount();
  const pages = { index: () => <p>Profiles</p>, 'pin-setup': PinSetup, 'sign-in': () => <p>Password</p> };
  // Nobody has signed in during this test, so the reset has no recent password to rest on and the
  // new PIN is refused.
  await openApp(pages, `/pin-setup?userId=${USER}&reset=1`);
  await userEvent.type(await screen.findByLabelText('PIN 1 / 6'), PIN);
  await userEvent.type(screen.getByLabelText('Confirm PIN 1 / 6'), PIN);
  await press('Set PIN');
  await press('Sign in again');
  await screen.findByText('Password');
});

// standaloneAccount leaves the store open and nothing locks it here, so a check that only asked
// whether it is open would let the wrong PIN pass.
test('the fingerprint is turned on only for the right PIN, although the store is open', async () => {
  await standaloneAccount();
  const pages = { index: () => <p>Profiles</p>, unlock: Unlock, standalone: () => <p>Interviews</p> };
  await openApp(pages, `/unlock?userId=${USER}&enableBiometric=1`);
  await userEvent.type(await screen.findByLabelText('PIN 1 / 6'), '999999');
  await press('Unlock');
  await screen.findByText('Profiles');
  // The attempt counts before the PIN is tested, so the store may still be busy with it.
  await waitFor(async () => expect([await failedAttempts(USER), anyUnlocked()]).toEqual([1, false]));
  // The wrong PIN has cost one attempt and closed the store, and it must not have turned on the
  // fingerprint either.
  expect(await biometricEnabled(USER)).toBe(false);

  // The same route once more with the right PIN, which now has to open the closed store too.
  act(() => router.push(`/unlock?userId=${USER}&enableBiometric=1`));
  await userEvent.type(await screen.findByLabelText('PIN 1 / 6'), PIN);
  await press('Unlock');
  await screen.findByText('Interviews');
  expect(await biometricEnabled(USER)).toBe(true);
});
