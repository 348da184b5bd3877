/*
 * Drives the settings screen, mounted in the real root layout, against a test phone joined to a
 * practice server. A typical test makes an account and a database with the PIN, sets the lock as
 * it needs it, opens the page through `openSettings` and then acts by visible text and role.
 * Results are read from the screen, from the server's state and requests through `phone`, or from
 * `shown`, the list of dialogs. `phone`, `shown` and `documents.next` are shared by the tests, and
 * a test that opens the page twice unmounts the first one before the second.
 */
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { router } from 'expo-router';
import { useEffect } from 'react';
import { Text } from 'react-native';
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { forgetDevice, loadAccounts } from '../accounts/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { createStandaloneAccount } from '../accounts/standaloneAccount';
import { useAppState } from '../app-state/appState';
import type { SyncServices } from '../app-state/services';
import { shown } from '../platform/dialogs.node';
import { documents } from '../platform/documents.node';
import { readFileBytes, writeFile } from '../platform/files';
import { setSecureItem } from '../platform/secureStore.node';
import { recordError, resetErrorLog } from '../server/errorLog';
import { getPerformanceTelemetryEnabled, setPerformanceTelemetryEnabled } from '../server/telemetry';
import { RootLayout } from '../shell/RootLayout';
import { standaloneConsentConfigWithSavedNotice } from '../standalone/consentNotices';
import { StandaloneHome } from '../standalone/StandaloneHome';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  lockAll,
  openInterviewerDb,
  unlockInterviewerDb,
} from '../store/db/interviewerDb';
import { deleteDraft } from '../store/drafts/draftLifecycle';
import { createDraftStore } from '../store/drafts/drafts';
import { cacheFile } from '../store/media/mediaFiles';
import { openPages } from '../testing/testPages';
import { connectTestPhone } from '../testing/testPhone';
import { testDraft } from '../testing/testStore';
import { writeBackup } from './backup/backup';
import { NativeSettings } from './NativeSettings';
import { ProfileAccess } from './profile/ProfileAccess';

const { interviewer, password } = PRACTICE;
const PIN = '246810';

/**
 * Sync reports that nothing was sent and nothing remains, so what a test sees comes from the
 * settings code and not from background work.
 */
const services = {
  refreshNativeNotifications: async () => false,
  runNativeSync: async () => ({ sync: { sent: 0, failed: 0, remaining: 0, supersededUniqueIds: [] } }),
  refreshReferenceData: async () => undefined,
  uploadQueuedWork: async () => undefined,
  reconcileReferenceAccess: async () => undefined,
  rememberCollectionGate: async () => undefined,
} satisfies SyncServices;

let phone: ReturnType<typeof connectTestPhone>;
// The tests find rows by their English text, so the language is fixed first. Telemetry starts off
// because a later test clicks its switch once and expects it to be on.
beforeEach(async () => {
  phone = connectTestPhone();
  await setSecureItem('ui_locale', 'en');
  await setPerformanceTelemetryEnabled(false);
});
// Screens are unmounted first, so that none is still there to react when the databases lock and
// the phone disconnects.
afterEach(async () => {
  cleanup();
  await lockAll();
  phone.disconnect();
});

/**
 * Returns once the first lasting row is on screen. It neither locks nor unlocks: the caller
 * decides that beforehand.
 */
async function openSettings(userId: string): Promise<void> {
  const pages = {
    _layout: () => <RootLayout services={services} />,
    index: () => null,
    settings: NativeSettings,
    standalone: StandaloneHome,
    // A plain text takes the place of the PIN screen, which is enough to prove that navigation
    // arrived there.
    unlock: () => <Text>Asks for the PIN</Text>,
  };
  openPages(pages, `/settings?userId=${userId}`);
  await screen.findByText('Text size');
}

/** Presses the last button of the phone's question. */
async function confirm(): Promise<void> {
  // Looks only at the latest dialog. With none shown, or a share sheet as the latest, nothing is
  // pressed. In the settings' own questions the last button is the one that goes ahead, after
  // Cancel.
  const question = shown.at(-1);
  if (question?.kind === 'alert') await act(async () => question.buttons.at(-1)?.onPress?.());
}

/**
 * Answers at once, without waiting, so it suits checks for absence; put it in `waitFor` when the
 * text has yet to go away.
 */
const shows = (text: string) => screen.queryByText(text) !== null;

// Covers `mayManage` from both sides: the same account is opened first locked, then unlocked.
test('whoever has not entered the PIN sees no phones of the account, and cannot ask for its deletion', async () => {
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(interviewer.userId, PIN);
  await lockAll();
  await openSettings(interviewer.userId);
  // This row is there even while locked. Finding it first shows that the absences below are not
  // just those of an unrendered page.
  screen.getByText('Change server / re-enrol');
  // The third value counts requests: the list of phones is not even fetched while locked, let
  // alone hidden after loading.
  expect([shows('Devices'), shows('Delete account'), phone.asked('/devices')]).toEqual([false, false, 0]);
  cleanup();

  await unlockInterviewerDb(interviewer.userId, PIN);
  await openSettings(interviewer.userId);
  await screen.findByText('Delete account');
  // The count runs on over both visits, so 1 means none from the locked visit and one from this
  // one.
  await waitFor(() => expect(phone.asked('/devices')).toBe(1));
  cleanup();
  await deleteInterviewerDb(interviewer.userId);
});

/**
 * Holds refreshing back while mounted, as open work does. `holdRefresh` is itself the effect, so a
 * function that it returns is run by React on unmount.
 */
function ProfileDuringWork() {
  const { holdRefresh } = useAppState();
  useEffect(holdRefresh, [holdRefresh]);
  return <ProfileAccess />;
}

test('the profile tells of a changed right while a case or a registration is open', async () => {
  const { email, userId } = PRACTICE.interviewerAndCoder;
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, PIN);
  // The grant goes only after enrolment, when the phone has already been told of it. The exact
  // list of roles expected below would not match if the old grant were still shown.
  phone.server.state.users.get(userId)?.grants.pop();
  const pages = { _layout: () => <RootLayout services={services} />, 'profile-access': ProfileDuringWork };
  openPages(pages, `/profile-access?userId=${userId}`);
  await screen.findByText('Roles: Interviewer, Death reporter');
  cleanup();
  await deleteInterviewerDb(userId);
});

test('a double tap opens a page once, so that none with the old values is left below it', async () => {
  await createStandaloneAccount('standalone-1', 'Asha');
  await openSettings('standalone-1');
  // The row is looked up once and clicked twice with no wait between, as a double tap would do.
  const row = screen.getByRole('button', { name: 'Unlock' });
  fireEvent.click(row);
  fireEvent.click(row);
  await screen.findByText('Asks for the PIN');
  // One step back must be enough. Had both taps opened the page, a second copy would still show
  // the text.
  act(() => router.back());
  await waitFor(() => expect(shows('Asks for the PIN')).toBe(false));
});

test('the consent notice is changed only after the PIN, which its card leads to', async () => {
  const userId = 'standalone-1';
  await createStandaloneAccount(userId, 'Asha');
  await createInterviewerDb(userId, PIN);
  await lockAll();
  await openSettings(userId);
  screen.getByText('Consent notice');
  // Locked, the card is shown but offers no field to type in.
  expect(screen.queryByRole('textbox')).toBeNull();
  await userEvent.click(screen.getByRole('button', { name: 'Unlock' }));
  await screen.findByText('Asks for the PIN');
  await act(() => unlockInterviewerDb(userId, PIN));
  cleanup();
  await openSettings(userId);
  const notice = await screen.findByRole('textbox', { name: 'Notice in Hindi' });
  fireEvent.change(notice, { target: { value: 'क्या हम पूछें?' } });
  // The lock falls between typing and saving, and the page is then unmounted. The text found after
  // the next unlock therefore cannot come from the state of the old component.
  await act(lockAll);
  cleanup();
  await unlockInterviewerDb(userId, PIN);
  await openSettings(userId);
  await screen.findByDisplayValue('क्या हम पूछें?');
  screen.getByText('You have changes that are not saved yet.');
  // Leaving with unsaved changes asks first. Staying must keep the text, since it is saved right
  // after.
  await userEvent.click(screen.getByRole('button', { name: 'Back' }));
  await userEvent.click(await screen.findByRole('button', { name: 'Stay on this page' }));
  await userEvent.click(screen.getByRole('button', { name: 'Save notices' }));
  await screen.findByText('Notices saved.');
  // Read back through the function that supplies the consent configuration, so this proves more
  // than the message on screen does.
  expect((await standaloneConsentConfigWithSavedNotice(userId, 'hi'))?.notice_versions[0]?.text).toBe('क्या हम पूछें?');
});

test('whoever goes home during a restore sees the interviews that it brings', async () => {
  const userId = 'standalone-2';
  await createStandaloneAccount(userId, 'Asha');
  await createInterviewerDb(userId, PIN);
  // The interview is saved, backed up and deleted again. From here on, the backup is the only
  // place that "Kamala" can come from.
  const db = await openInterviewerDb(userId);
  await createDraftStore(db, { projectId: userId, siteId: 'S' }).save(testDraft('a', { Id10017: 'Kamala' }));
  const uri = cacheFile('picked');
  await writeFile(uri, await readFileBytes(await writeBackup(db, userId, password, new Date())));
  await deleteDraft(db, 'a');

  await openSettings(userId);
  // The picker's answer is held open, so that the test can leave the settings after the restore
  // was started but before a file is chosen.
  const picker = Promise.withResolvers<{ uri: string; name: string }>();
  documents.next = picker.promise;
  fireEvent.click(await screen.findByText('Restore from a backup'));
  fireEvent.change(screen.getByLabelText(/^Backup passphrase/), { target: { value: password } });
  fireEvent.click(screen.getByText('Choose the backup file'));
  act(() => router.replace(`/standalone?userId=${userId}`));
  // Home must be seen empty before the file arrives; otherwise the name below would not prove that
  // an open list is updated.
  await screen.findByText('No interviews on this phone yet.');
  picker.resolve({ uri, name: 'backup' });
  await screen.findByText('Kamala');
  // The picker's next answer outlives the test, so it is cleared for those that follow.
  documents.next = null;
});

test('the error log is shared once it holds something, and usage reports are switched on', async () => {
  const userId = 'standalone-1';
  await createStandaloneAccount(userId, 'Asha');
  await createInterviewerDb(userId, PIN);
  await openSettings(userId);
  // Emptied after the page has opened, so that nothing recorded on the way there adds to the
  // single entry counted below.
  resetErrorLog();
  const share = async () => userEvent.click(screen.getByRole('button', { name: 'Share error log' }));
  await share();
  await screen.findByText('No errors have been recorded.');
  recordError('sync_failed');
  await share();
  await screen.findByText('Shared 1 error entries.');
  expect(shown.at(-1)).toMatchObject({ kind: 'share', what: expect.stringContaining('| sync_failed |') });

  await userEvent.click(screen.getByRole('switch', { name: 'Usage reports' }));
  await waitFor(async () => expect(await getPerformanceTelemetryEnabled()).toBe(true));
});

test('a phone is removed from the account after a question; without this one, the user signs in again', async () => {
  // Enrols twice, forgetting the first enrolment in between. The server then knows two devices of
  // the account, and "Test phone", the later one, is this phone.
  for (const name of ['Lost phone', 'Test phone']) {
    await forgetDevice('active');
    await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, name, '0.3.31');
  }
  await createInterviewerDb(interviewer.userId, PIN);
  await openSettings(interviewer.userId);
  const remove = async (name: string) => {
    await userEvent.click(await screen.findByRole('button', { name }));
    await confirm();
  };
  // The first removal loses its connection: the message appears and the row stays, because the
  // second attempt finds its button again and succeeds.
  phone.server.misbehave({ method: 'DELETE', path: '/api/v1/me/devices/*', drop: 'after' });
  await remove('Remove device: Lost phone');
  await screen.findByText(/^Could not reach the server/);
  await remove('Remove device: Lost phone');
  await waitFor(() => expect(shows('Lost phone')).toBe(false));
  await remove('Remove this phone: This phone');
  // The array must match in length too: the account stays on the phone as the only one, and merely
  // asks for a new sign-in.
  await waitFor(async () => expect(await loadAccounts()).toMatchObject([{ needs_sign_in: true }]));
  // A map keeps the order of insertion, so the last two are the devices enrolled above, whatever
  // the server held before.
  const devices = [...phone.server.state.devices.values()].slice(-2);
  expect(devices).toMatchObject([
    { name: 'Lost phone', revoked: true },
    { name: 'Test phone', revoked: true },
  ]);
  cleanup();
  await deleteInterviewerDb(interviewer.userId);
});

test('a question that the lock left open does nothing to the account any more', async () => {
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(interviewer.userId, PIN);
  for (const name of ['Delete account', 'Remove this phone: This phone']) {
    await openSettings(interviewer.userId);
    await userEvent.click(await screen.findByRole('button', { name }));
    // Locks while the question is open, then presses its button. The handler checks the lock at
    // the press, not when the question was asked.
    await lockAll();
    await confirm();
    await screen.findByText(/^The app locked before this was finished/);
    cleanup();
    // Both buttons need an unlocked account, so the next round could not find its own without
    // this.
    await unlockInterviewerDb(interviewer.userId, PIN);
  }
  // Only writes count. Fetching the list of phones is a GET and does not match.
  expect(phone.sent.filter((request) => /^(POST|DELETE) .*(deletion-request|devices)/.test(request))).toEqual([]);
  await deleteInterviewerDb(interviewer.userId);
});
