/*
 * Drives the whole shell as a user would: pages are opened by route inside the real RootLayout,
 * with a practice server, fake platform modules for network, secure storage, dialogs and
 * lifecycle, and stubbed sync services. Each test starts from one enrolled interviewer with an
 * open store, adds work or further accounts, and then presses buttons and tabs by their visible
 * names. Stores, secure items and network state live outside the rendered tree, so what a test
 * changes there has to be put back, partly by afterEach and partly by the test itself. Routes
 * stand in for screens wherever only the shell around them matters.
 */
import { act, cleanup, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { router } from 'expo-router';
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { loadAccounts } from '../accounts/accounts';
import { markSignInRequired } from '../accounts/authedRequest';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { finishNotificationSync } from '../accounts/notificationState';
import { signIn } from '../accounts/signIn';
import { signOut } from '../accounts/signOut';
import { createStandaloneAccount } from '../accounts/standaloneAccount';
import type { SyncServices } from '../app-state/services';
import { Worklist } from '../cases/worklist/Worklist';
import { Screen } from '../kit/phone/ui';
import type { StoreHandle } from '../model/storeHandle';
import { shown } from '../platform/dialogs.node';
import { answerRequestsWith } from '../platform/http.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { setNetworkState } from '../platform/network.node';
import {
  deleteSecureItem,
  resetSecureStore,
  secureItems,
  secureStoreFault,
  setSecureItem,
} from '../platform/secureStore.node';
import { recordServerDate } from '../server/phoneClock';
import {
  getPerformanceTelemetryChoice,
  resetPerformanceTelemetry,
  setPerformanceTelemetryEnabled,
} from '../server/telemetry';
import { queueAction, setActionState } from '../store/cases/caseActions';
import { runInTransaction } from '../store/db/dbTransaction';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../store/db/interviewerDb';
import { setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { createDraftStore } from '../store/drafts/drafts';
import { openApp } from '../testing/testApp';
import { openPages, type TestPages } from '../testing/testPages';
import { connectTestPhone } from '../testing/testPhone';
import { testDraft } from '../testing/testStore';
import { queueDeath, queueInterview } from '../testing/testWork';
import { allErrors } from './background/errorLogWriter';
import { CodingOnWeb } from './CodingOnWeb';
import { NativePendingWorkspace } from './gates/NativePendingWorkspace';
import { RootLayout } from './RootLayout';

const { interviewer, colleague, reporter, termsToAccept, password } = PRACTICE;
const PIN = '246810';

/**
 * A fixed answer that does not depend on what is queued. Tests that read "Sent 2" therefore check
 * that the result of the run is shown, not that two items existed.
 */
const sync = { sent: 2, failed: 0, remaining: 0, supersededUniqueIds: [] };
/**
 * One shared object that is handed to RootLayout. Tests replace runNativeSync on it with vi.spyOn
 * for a single call, after which this stub answers again. The stub leaves the store alone, so
 * queued work is still there after a sync.
 */
const services = {
  refreshNativeNotifications: async () => false,
  runNativeSync: async () => ({ sync }),
  refreshReferenceData: async () => undefined,
  uploadQueuedWork: async () => undefined,
  reconcileReferenceAccess: async () => undefined,
  rememberCollectionGate: async () => undefined,
} satisfies SyncServices;

/**
 * A page with nothing but its title, enough for a test to see which route is showing.
 */
const page = (title: string) => () => <Screen title={title} />;
const pages: TestPages = {
  _layout: () => <RootLayout services={services} />,
  index: page('Profiles'),
  worklist: page('Worklist'),
  case: page('A case'),
  unlock: page('Unlock'),
  'sign-in': page('Sign in'),
  // Tied to the interviewer, whatever userId the route carries.
  pending: () => <NativePendingWorkspace userId={interviewer.userId} />,
};

let phone: ReturnType<typeof connectTestPhone>;

/**
 * Returns only when the page's heading is there, so a test can go on with the header and the tabs.
 */
async function openWorklist(userId: string = interviewer.userId): Promise<void> {
  openPages(pages, `/worklist?userId=${userId}`);
  await screen.findByRole('heading', { name: 'Worklist' });
}

// The order counts: the phone is connected to the practice server before the enrolment that talks
// to it, and the store is created for the user who has just been enrolled. The locale is fixed
// because the tests find elements by their English text, and the usage choice is stored so that
// its question does not turn up in unrelated tests.
beforeEach(async () => {
  phone = connectTestPhone();
  await setSecureItem('ui_locale', 'en');
  await setPerformanceTelemetryEnabled(false);
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(interviewer.userId, PIN);
});
// The tree is unmounted first, so that no screen still works with a store that is being locked and
// deleted. The fault is removed before the deletions because some tests leave it set to throw. All
// four practice users are covered, whether or not the test made a store for them.
afterEach(async () => {
  cleanup();
  secureStoreFault.beforeDelete = undefined;
  await lockAll();
  for (const { userId } of [interviewer, colleague, reporter, termsToAccept]) await deleteInterviewerDb(userId);
  phone.disconnect();
});

/**
 * Waits for the button to appear. A string name has to match in full, so "Sync" would not find
 * "Sync, 1 unsent".
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));

test('the header names the screen and leads back, the tabs lead on', async () => {
  await openWorklist();
  act(() => router.push({ pathname: '/case', params: { userId: interviewer.userId } }));
  await waitFor(() => screen.getByTestId('header-back'));
  // The title stands in the bar, not on the page as well.
  expect(screen.getAllByText('A case')).toHaveLength(1);
  // A case belongs to no tab of its own; Interviews stays selected while one is open.
  expect(screen.getByRole('tab', { name: 'Interviews' }).getAttribute('aria-selected')).toBe('true');
  await press('Back');
  await waitFor(() => expect(screen.queryByTestId('header-back')).toBeNull());
});

// The two parameter sets open the same route under different tabs, and from both the Home tab has
// to end on a single home without a way back.
test.each([
  ['Interviews', { view: 'interviews', filter: 'todo' }],
  ['Home', { registeredMine: '1' }],
])('the home tab leads to the one home from a list that it opened under %s', async (name, list) => {
  await openWorklist();
  act(() => router.push({ pathname: '/worklist', params: { userId: interviewer.userId, ...list } }));
  await screen.findByRole('tab', { name, selected: true });
  // Shows that there was something to go back to. Without this the last check could pass although
  // the tab had done nothing.
  expect(router.canGoBack()).toBe(true);
  await userEvent.click(screen.getByRole('tab', { name: 'Home' }));
  await waitFor(() => expect(router.canGoBack()).toBe(false));
  screen.getByRole('tab', { name: 'Home', selected: true });
});

test('a clock that was set right far from any network stops nobody, after a restart either', async () => {
  // A server date from 2024 against the real clock of the machine makes the phone look wrong and
  // brings up the warning.
  recordServerDate('Tue, 05 Mar 2024 10:00:00 GMT');
  await openWorklist();
  await screen.findByTestId('clock-warning');
  // Taken offline before the re-check, so no fresh server date can settle the matter and the user
  // has to be asked.
  act(() => setNetworkState({ isConnected: false }));
  await press('Re-check');
  const question = shown.at(-1);
  // The question quotes the phone's own date, hence the current year. The last button of the alert
  // is the one that confirms it.
  expect(question).toMatchObject({ kind: 'alert', message: expect.stringContaining(String(new Date().getFullYear())) });
  if (question?.kind === 'alert') act(() => question.buttons.at(-1)?.onPress?.());
  await waitFor(() => expect(screen.queryByTestId('clock-warning')).toBeNull());
  // The stored deviation has to go as well as the warning on screen, or it would be back after a
  // restart.
  expect(secureItems()).not.toHaveProperty('phone_clock');
  // The network state is shared by the tests in this file, so it is switched back on for the next
  // one.
  act(() => setNetworkState({ isConnected: true }));
});

test('whether usage may be counted is asked once, and not while a new phone is being set up', async () => {
  const question = () => screen.queryByText('Help improve the app?');
  // Imitates a restart: what telemetry holds in memory is reset, while the secure store keeps its
  // contents. Only a stored choice can therefore stop the second question.
  const start = async () => {
    resetPerformanceTelemetry();
    openPages(pages, '/');
    await screen.findByRole('heading', { name: 'Profiles' });
  };
  // Removes the choice that beforeEach stored, so that this phone, which already has an account,
  // has not been asked yet.
  await deleteSecureItem('performance_telemetry_enabled');
  await start();
  await press('Not now');
  cleanup();
  await start();
  expect([await getPerformanceTelemetryChoice(), question()]).toEqual(['off', null]);
  cleanup();

  // Clears the whole secure store, as on a phone that is just being set up. The choice stays
  // 'unasked', which differs from the 'off' of somebody who has answered.
  resetSecureStore();
  await start();
  expect([await getPerformanceTelemetryChoice(), question()]).toEqual(['unasked', null]);
});

/** A registration that waits to be sent. */
async function register(userId: string): Promise<StoreHandle> {
  // Opens the store without a PIN, so it must have been created or unlocked before.
  const db = await openInterviewerDb(userId);
  await db.runAsync(
    "INSERT INTO registrations (client_death_id, project_id, site_id, fields, created_at) VALUES ('r', 'RIVER', 'R1', ?, '')",
    ['{"deceased_name":"Radha Bai"}'],
  );
  // Handed back so that a test can change the same store later, for instance to empty it or to
  // hold it in a transaction.
  return db;
}

// One registration gives the count of 1 in the tab's name. The stub leaves it in the store, so
// Send now is still there afterwards and can be checked again without a network. The line about
// syncing today comes from the time that the finished run has set.
test('Send now says what was sent, or that the work waits for the network', async () => {
  await register(interviewer.userId);
  await openWorklist();
  await userEvent.click(await screen.findByRole('tab', { name: 'Sync, 1 unsent' }));
  screen.getByText(/Radha Bai/);
  await press('Send now');
  await screen.findByText(/^Last result: Sent 2\./);
  await screen.findByText(/^Synced today/);

  const send = screen.getByRole('button', { name: 'Send now' });
  act(() => setNetworkState({ isConnected: false }));
  expect(send.getAttribute('aria-disabled')).toBe('true');
  act(() => setNetworkState({ isConnected: true }));
});

test('the list shows what was sent before a sync broke off', async () => {
  const db = await register(interviewer.userId);
  // Removes the rows and then fails, like a connection that breaks after part of the work has gone
  // through. The list can only lose the name if the run announces changed data after a failure
  // too.
  vi.spyOn(services, 'runNativeSync').mockImplementationOnce(async () => {
    await db.runAsync('DELETE FROM registrations');
    throw new TypeError('no route');
  });
  // Uses the real Worklist, as the plain page shows no registrations.
  openPages({ ...pages, worklist: Worklist }, `/worklist?userId=${interviewer.userId}&view=interviews&filter=drafts`);
  await screen.findByText('Radha Bai');
  await userEvent.click(await screen.findByRole('tab', { name: 'Sync, 1 unsent' }));
  await press('Send now');
  await waitFor(() => expect(screen.queryByText('Radha Bai')).toBeNull());
});

test('a revision that others overtook says what to do next', async () => {
  // The refusal code reaches the sheet as the item's error. It has to select the specific advice,
  // and the line with the bare reference must then be missing.
  const row = { refusal_code: 'revision_overtaken', deceased_name: 'Radha Bai' };
  const db = await openInterviewerDb(interviewer.userId);
  await db.runAsync("INSERT INTO revision_drafts VALUES ('d', 'RIVER', 'attention', '', ?)", [JSON.stringify(row)]);
  await openWorklist();
  await userEvent.click(await screen.findByRole('tab', { name: /^Sync/ }));
  await screen.findByText(/Open it under Interviews and revise it again/);
  expect(screen.queryByText(/^Ref:/)).toBeNull();
});

test('a failure is told no longer once the app has synced by itself', async () => {
  await register(interviewer.userId);
  // Rejects a single call, so the run started by the next press fails and its message becomes the
  // last result.
  vi.spyOn(services, 'runNativeSync').mockRejectedValueOnce(new TypeError('no route'));
  await openWorklist();
  await userEvent.click(await screen.findByRole('tab', { name: 'Sync, 1 unsent' }));
  await press('Send now');
  await screen.findByText(/^Last result: Could not reach the server/);
  // The stored time has to be strictly later than the failure. Both may fall in the same
  // millisecond, so 1 is added.
  await finishNotificationSync(interviewer.userId, 0, Date.now() + 1);
  // Leaving the work lists is what starts a recount here, and the recount is what reads the sync
  // time and clears the message.
  act(() => router.push({ pathname: '/case', params: { userId: interviewer.userId } }));
  await waitFor(() => expect(screen.queryByText(/^Last result/)).toBeNull());
});

test('what an account without a worklist has sent no longer counts as unsent', async () => {
  const db = await openInterviewerDb(interviewer.userId);
  // A death and an interview make up the 2 in the tab's name; the note added below to the
  // interview's copy does not raise it.
  await queueDeath(db);
  // Its copy stays for the coding, which no sync can send.
  await setMeta(db, META.codingNote + (await queueInterview(db)), { content: 'Ask about the fever' });
  openPages(pages, `/pending?userId=${interviewer.userId}`);
  await screen.findByRole('tab', { name: 'Sync, 2 unsent' });
  await press('Send unsent work');
  await screen.findByText('Sent 2. Not accepted 0. Still on this phone 0.');
  // The button goes once nothing is left that it could send, although a copy with a note is still
  // on the phone.
  expect(screen.queryByRole('button', { name: 'Send unsent work' })).toBeNull();
});

// The marker is set before the page opens, so the shell meets an ended session from its first
// render.
test('an interviewer whose session has ended is asked to sign in, and told nothing about coding', async () => {
  await markSignInRequired(interviewer.userId);
  openPages(pages, `/worklist?userId=${interviewer.userId}`);
  await screen.findByRole('button', { name: 'Sign in again' });
  expect(screen.queryByText(/coding/)).toBeNull();
});

// The reporter is signed in beside the interviewer and needs a store of their own, as the sheet
// shows its buttons only for an unlocked one. The second press follows an ended session: its
// message has to replace "Refreshed." and ask for a new sign-in.
test('Refresh also works for somebody who only registers deaths', async () => {
  await signIn(reporter.email, password);
  await createInterviewerDb(reporter.userId, PIN);
  await openWorklist(reporter.userId);
  await userEvent.click(await screen.findByRole('tab', { name: 'Sync' }));
  await press('Refresh');
  await screen.findByText('Last result: Refreshed.');
  await markSignInRequired(reporter.userId);
  await press('Refresh');
  await screen.findByText('Last result: Sign in again to send interviews.');
});

test('the sync sheet leads to a refused contact, whose case no list may have any more', async () => {
  const db = await openInterviewerDb(interviewer.userId);
  const contact = {
    kind: 'attempt',
    body: { outcome: 'no_answer' },
    client_id: 'contact',
    project_id: 'RIVER',
  } as const;
  // No case with the id 'closed' is set up, so the way to it can only come from the queued contact
  // itself.
  await queueAction(db, { ...contact, death_id: 'closed' });
  await setActionState(db, 'contact', 'needs_edit');
  await openWorklist();
  // The tab carries no count: a refused contact needs attention but is not counted as unsent.
  await userEvent.click(await screen.findByRole('tab', { name: 'Sync' }));
  await press('View details');
  await screen.findByRole('heading', { name: 'A case' });
  // The sheet must be gone as well, otherwise it would lie over the case it has led to.
  expect(screen.queryByTestId('sheet-title')).toBeNull();
});

test('the sync sheet leads to what is in progress whatever the list shows', async () => {
  const db = await openInterviewerDb(interviewer.userId);
  // A saved draft is in progress, not unsent, which is why the Sync tab below has no number.
  await createDraftStore(db, { projectId: 'RIVER', siteId: 'R1' }).save(testDraft('open'));
  openPages({ ...pages, worklist: Worklist }, `/worklist?userId=${interviewer.userId}&view=interviews&filter=drafts`);
  await screen.findByRole('tab', { name: 'Drafts 1', selected: true });
  // Leaves the drafts list first. The link then has to change the filter of a list that is already
  // on screen, not merely open the route.
  await userEvent.click(screen.getByRole('tab', { name: /^To do/ }));
  await userEvent.click(screen.getByRole('tab', { name: 'Sync' }));
  await press('1 in progress → Interviews');
  await screen.findByRole('tab', { name: 'Drafts 1', selected: true });
});

// The root route names no user, so replacing the route takes away the account whose sheet is open.
test('a sheet goes with the account that it is about', async () => {
  await openWorklist();
  await userEvent.click(await screen.findByRole('tab', { name: 'Sync' }));
  screen.getByTestId('sheet-title');
  // As a lock does, whoever was reading.
  act(() => router.replace('/'));
  await waitFor(() => expect(screen.queryByTestId('sheet-title')).toBeNull());
});

test('a sign-out that failed does not look like one', async () => {
  await openWorklist();
  await press('Account');
  await press('Sign out');
  // Set only after Sign out has been pressed, so the deletion fails once the user confirms. From
  // then on each deletion in the secure store throws, until afterEach removes the fault.
  secureStoreFault.beforeDelete = () => {
    throw new Error('no');
  };
  await waitFor(() => expect(shown.at(-1)?.kind).toBe('alert'));
  const alert = shown.at(-1);
  // The last button confirms. Its handler is awaited inside act, so the failure has been dealt
  // with and rendered before the message is looked for.
  await act(async () => alert?.kind === 'alert' && alert.buttons.at(-1)?.onPress?.());
  await screen.findByText(/Something went wrong/);
  // The account must not be marked as signed out, since the sign-out did not go through.
  expect((await loadAccounts())[0]?.signed_out).toBeUndefined();
});

test('who works without a server has nothing to sign out of, and is told of no later sending', async () => {
  // Signs the interviewer out, then adds a profile without a server, which the route below selects
  // by its id.
  await signOut(interviewer.userId);
  await createStandaloneAccount('alone', 'Asha');
  await createInterviewerDb('alone', PIN);
  openPages(pages, '/case?userId=alone');
  await press('Account');
  await screen.findByTestId('account-switch-profile');
  expect(screen.queryByRole('button', { name: 'Sign out' })).toBeNull();

  // Going offline brings up the Offline button. Its text must say that records stay on this phone
  // and must not promise to send them.
  act(() => setNetworkState({ isConnected: false }));
  await press('Offline');
  await screen.findByText(/^Records stay on this phone/);
  expect(screen.queryByText(/sent later/)).toBeNull();
  act(() => setNetworkState({ isConnected: true }));
  // This id is not among the practice users that afterEach clears, so the test deletes the store
  // itself.
  await deleteInterviewerDb('alone');
});

test('what was counted for one user is never shown to the next', async () => {
  const db = await register(interviewer.userId);
  await signIn(colleague.email, password);
  await createInterviewerDb(colleague.userId, PIN);
  await openWorklist();
  // The first user's store answers only after the second has been selected.
  const { promise: switched, resolve: release } = Promise.withResolvers<void>();
  // Two promises steer the order: begun resolves when the transaction is running, and switched
  // keeps it running until release is called.
  const { promise: begun, resolve: begin } = Promise.withResolvers<void>();
  const held = runInTransaction(db, () => {
    begin();
    return switched;
  });
  // Without this wait the navigation could start its count before the transaction holds the store,
  // and the answer would not be late.
  await begun;
  // Opening the case starts a recount for the first user, which now has to wait. The second user
  // is selected while it does.
  act(() => router.push({ pathname: '/case', params: { userId: interviewer.userId } }));
  act(() => router.replace({ pathname: '/worklist', params: { userId: colleague.userId } }));
  // Lets the first user's count finish after the switch. Its answer belongs to an owner who is no
  // longer selected, so it has to be dropped.
  release();
  await act(() => held);
  await userEvent.click(await screen.findByRole('tab', { name: /^Sync/ }));
  await screen.findByText('Nothing to send');
  expect(screen.queryByText(/Radha/)).toBeNull();
});

/** Somebody who has to accept the terms before anything else. */
async function openTerms(): Promise<void> {
  // Signs in and creates the store like an ordinary user, but waits for the terms instead of the
  // worklist heading.
  const { userId, email } = termsToAccept;
  await signIn(email, password);
  await createInterviewerDb(userId, PIN);
  openPages(pages, `/worklist?userId=${userId}`);
  await screen.findByRole('heading', { name: 'Terms and Conditions' });
}

test('the terms cover everything until they are accepted', async () => {
  await openTerms();
  // The route is the worklist, yet its heading must not be in the tree at all, not merely hidden
  // from view.
  expect(screen.queryByRole('heading', { name: 'Worklist' })).toBeNull();
  await press('I accept the terms');
  await screen.findByRole('heading', { name: 'Unlock' });
  expect(screen.queryByRole('heading', { name: 'Terms and Conditions' })).toBeNull();
});

test('terms that nobody can accept, as no server answers, stop nobody until one does', async () => {
  await openTerms();
  // Each request fails from here on as it would without a route to the server, so the acceptance
  // cannot be delivered.
  answerRequestsWith(() => Promise.reject(new TypeError('no route')));
  await press('I accept the terms');
  await screen.findByText(/^The server could not be reached\. Go on working/);
  expect(screen.queryByRole('heading', { name: 'Terms and Conditions' })).toBeNull();
  // Restores the practice server. Going to the background and coming back is what makes the app
  // ask again, and as the acceptance was never recorded, the terms return.
  answerRequestsWith(phone.server.fetch);
  act(() => setLifecycle('background'));
  act(() => setLifecycle('active'));
  await screen.findByRole('heading', { name: 'Terms and Conditions' });
});

// Signing out must not leave the terms standing in front of the sign-in page, which this person
// needs in order to get back to them.
test('whoever signed out before accepting the terms can sign in again', async () => {
  const { userId, email } = termsToAccept;
  await signIn(email, password);
  await signOut(userId);
  openPages(pages, `/sign-in?userId=${userId}`);
  await screen.findByRole('heading', { name: 'Sign in' });
});

test('a sign-out from the terms that failed says so where it has led', async () => {
  await openTerms();
  // Set before the press, as signing out from the terms starts without a question to confirm. The
  // user ends on the profiles, and the message has to appear there because the terms are no longer
  // on screen.
  secureStoreFault.beforeDelete = () => {
    throw new Error('no');
  };
  await press('Sign out');
  await screen.findByRole('heading', { name: 'Profiles' });
  await screen.findByText(/Something went wrong/);
});

/**
 * Kept outside the component so that the test can repair the same page between two renders, which
 * is what Try again relies on.
 */
let broken = false;
function BrokenWorklist() {
  // The quoted name stands for personal data in an error message. The log entry checked below has
  // "…" in its place.
  if (broken) throw new Error('no list for "Asha Namuna"');
  return <Screen title="Worklist" />;
}

test('a screen that cannot be rendered says so, is logged, and can be tried again', async () => {
  broken = true;
  // React reports a render error to the console as well; this keeps the expected one out of the
  // test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  openPages({ ...pages, worklist: BrokenWorklist }, `/worklist?userId=${interviewer.userId}`);
  const again = await screen.findByRole('button', { name: 'Try again' });
  const logged = (await allErrors()).map(({ what }) => what);
  expect(logged).toEqual(['Error no list for "…"']);
  // Has to come before the click, since the retry renders the page again and would otherwise fail
  // a second time.
  broken = false;
  await userEvent.click(again);
  await screen.findByRole('heading', { name: 'Worklist' });
});

test('a phone on which nothing can be coded says where to code, and leads home', async () => {
  // Opened with two routes and without the RootLayout of the other tests, so the page has to show
  // its text and lead home by itself.
  await openApp({ index: page('Profiles'), coding: CodingOnWeb }, '/coding');
  await screen.findByText(/^Coding and review are done in the Tamsel web app/);
  await press('Home');
  await screen.findByText('Profiles');
});
