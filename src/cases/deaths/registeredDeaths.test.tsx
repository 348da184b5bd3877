/*
 * Drives the real `Worklist` page in a test app, against a practice server, as an account that
 * reports deaths. Each test starts from a reset server, a new enrolment and a new local database,
 * and the teardown removes them. `grant` changes the roles before a test opens the page, `open`
 * goes there, and the stub pages around it show where the user was led and with which params.
 */
import { act, cleanup, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { router, useLocalSearchParams } from 'expo-router';
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import type { Role } from '../../../practice-server/state';
import { refreshAccessSummary } from '../../accounts/accessRefresh';
import { loadAccounts } from '../../accounts/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { dropUiPack, setUiPack } from '../../language/i18n';
import { shown } from '../../platform/dialogs.node';
import { setLifecycle } from '../../platform/lifecycle.node';
import { secureStoreFault, setSecureItem } from '../../platform/secureStore.node';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { reconcileReferenceAccess } from '../../sync/reference/referenceData';
import { openApp } from '../../testing/testApp';
import { connectTestPhone } from '../../testing/testPhone';
import { queueDeath } from '../../testing/testWork';
import { Worklist } from '../worklist/Worklist';

const { reporter, password, projects } = PRACTICE;

/**
 * Prints its route params, so that a test can read what the list passed on. Some tests compare the
 * whole JSON text, so the order of the keys counts too: `userId` first, then `projectId`.
 */
function Register() {
  return <p>{JSON.stringify(useLocalSearchParams())}</p>;
}
const pages = {
  index: () => <p>Profiles</p>,
  worklist: Worklist,
  register: Register,
  supervision: () => <p>Decisions</p>,
};

let phone: ReturnType<typeof connectTestPhone>;

beforeEach(async () => {
  phone = connectTestPhone();
  phone.server.reset(160);
  await setSecureItem('ui_locale', 'en');
  await passwordEnrolAndSignIn(PROJECT_SERVER, reporter.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(reporter.userId, '246810');
  // The tests need more than one page of 50 deaths registered by this user, so every death on the
  // server is put in the reporter's name.
  for (const death of phone.server.state.deaths.values()) death.registered_by = reporter.userId;
});
afterEach(async () => {
  // Unmounting comes first, so that no mounted page still reads the database while it is locked
  // and deleted.
  cleanup();
  // The fault is shared by the whole module and would otherwise outlast the test that set it.
  secureStoreFault.beforeDelete = undefined;
  await lockAll();
  await deleteInterviewerDb(reporter.userId);
  phone.disconnect();
});

/** The server gives the reporter these roles instead, and the phone hears of it. */
async function grant(project: { projectId: string }, ...roles: Role[]): Promise<void> {
  // Replaces the grants, it does not add to them. The server has to change first, since the
  // refresh below fetches the roles as they are at that moment.
  const user = phone.server.state.users.get(reporter.userId);
  if (user) user.grants = roles.map((role) => ({ project_id: project.projectId, role }));
  const access = await refreshAccessSummary(reporter.userId);
  if (access) await reconcileReferenceAccess(await openInterviewerDb(reporter.userId), access);
}

async function open(query = ''): Promise<void> {
  // `query` is appended after `userId`, so it has to begin with `&`.
  await openApp(pages, '/');
  act(() => router.push(`/worklist?userId=${reporter.userId}${query}`));
}
const press = async (name: string) => userEvent.click(await screen.findByText(name));
// By text: a search by role through so many cards takes long.
const edits = () => screen.queryAllByText('Edit registration');

/**
 * Presses the last button of the recorded alert, which is the one that confirms. The wait is
 * needed because the alert may come later than the press.
 */
async function signOut(): Promise<void> {
  await press('Sign out');
  await waitFor(() => expect(shown.at(-1)?.kind).toBe('alert'));
  const alert = shown.at(-1);
  await act(async () => alert?.kind === 'alert' && alert.buttons.at(-1)?.onPress?.());
}

test('who only registers deaths gets the list of them, and corrects one of a later page', async () => {
  await open('&view=interviews');
  await waitFor(() => expect(edits()).toHaveLength(50));
  expect(screen.queryByText('My interviews')).toBeNull();
  await press('Load more');
  await waitFor(() => expect(edits().length).toBeGreaterThan(50));
  // The last card belongs to the second page, so its params must hold a cursor; a card of the
  // first page would have none.
  await userEvent.click(edits().at(-1) as HTMLElement);
  const asked = JSON.parse((await screen.findByText(/registrationSource/)).textContent ?? '');
  expect(asked).toMatchObject({ registrationSource: 'mine', projectId: projects.flat.projectId });
  expect(asked.registrationCursor).toBeTruthy();
});

test('the list is there only while its user looks at it', async () => {
  await open();
  await waitFor(() => expect(edits()).toHaveLength(50));
  // Set before the app comes back to the front, so that the reload on return fails. The 50 rows
  // must then reappear from memory, together with the error.
  phone.server.misbehave({ path: '/api/v1/intake/deaths', status: 503 });
  act(() => setLifecycle('background'));
  // Checked without waiting: the rows have to be gone as soon as the change of lifecycle is
  // handled.
  expect(edits()).toHaveLength(0);
  act(() => setLifecycle('active'));
  await screen.findByText('Could not load');
  expect(edits()).toHaveLength(50);

  await signOut();
  await screen.findByText('Profiles');
  await waitFor(async () => expect((await loadAccounts())[0]?.signed_out).toBe(true));
});

test('a sign-out that failed says so where it has led', async () => {
  await open();
  // Makes the sign-out fail on its way. The user must still land on the profiles page, and the
  // message has to appear there, since the list is no longer shown.
  secureStoreFault.beforeDelete = () => {
    throw new Error('no');
  };
  await signOut();
  await screen.findByText('Profiles');
  await screen.findByText(/Something went wrong/);
});

test('a death registered from a practice list is a practice death', async () => {
  await open(`&projectId=${projects.training.projectId}`);
  await press('New death');
  // The route named the training project, so `register` falls back on the `projectId` of the list
  // and the new death stays in practice.
  await screen.findByText(JSON.stringify({ userId: reporter.userId, projectId: projects.training.projectId }));
});

test('who reports deaths and supervises, but interviews nobody, finds the supervision here', async () => {
  await grant(projects.flat, 'death_reporter', 'data_manager');
  await open();
  await press('Interview supervision');
  await screen.findByText('Decisions');
});

test('who reports deaths only for practice has the list of the training project', async () => {
  await grant(projects.training, 'death_reporter');
  const [death] = phone.server.state.deaths.values();
  // One death is moved to the training project. `open` names no project, so finding exactly one
  // card proves that the list asked for the training project by itself.
  if (death) Object.assign(death, { project_id: projects.training.projectId, site_id: projects.training.siteId });
  await open();
  await waitFor(() => expect(edits()).toHaveLength(1));
  await screen.findByText(/^Training mode/);
  await press('New death');
  await screen.findByText(JSON.stringify({ userId: reporter.userId, projectId: projects.training.projectId }));
});

test("a list follows its language when a server's texts come after the choice", async () => {
  await grant(projects.flat, 'interviewer');
  await queueDeath(await openInterviewerDb(reporter.userId));
  await open('&view=interviews&filter=drafts');
  await screen.findByText('Waiting to send');
  // Registered before the pack is set, so that the changed text is taken back even if the last
  // check fails.
  onTestFinished(() => dropUiPack('en'));
  act(() => void setUiPack('en', { pendingSend: 'Not sent' }));
  // `getByText` does not wait: the page must have been drawn again by the time `act` returns.
  screen.getByText('Not sent');
});
