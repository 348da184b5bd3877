/*
 * Runs the real case screen in a small test app, against the interviewer's database and the server
 * of a test phone. The tests start from `registered()`, which leaves one unsent death, then change
 * the store or the server's behaviour and open `/case` by `clientDeathId` or by `deathId`. The
 * screen and the test work on the same database, so a change made behind an open screen is
 * announced with `dataChanged()` where the screen has to read again. Results are checked by the
 * English texts on the screen and, where something is discarded, mostly by what is left in the
 * store.
 */
import { act, cleanup, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { useLocalSearchParams } from 'expo-router';
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { ApiError } from '../../model/errors';
import { randomUUID } from '../../platform/crypto';
import { shown } from '../../platform/dialogs.node';
import { setNetworkState } from '../../platform/network.node';
import { setSecureItem } from '../../platform/secureStore.node';
import { listActions, queueAction } from '../../store/cases/caseActions';
import { listCases } from '../../store/cases/cases';
import { saveRegistration, setRegistrationState } from '../../store/cases/registrations';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { deleteUnsentDraft } from '../../store/drafts/draftLifecycle';
import { countUnsentWork } from '../../store/drafts/draftLists';
import { createDraftStore } from '../../store/drafts/drafts';
import { noteSendError } from '../../store/sendErrors';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { openApp } from '../../testing/testApp';
import { connectTestPhone } from '../../testing/testPhone';
import { testDraft } from '../../testing/testStore';
import { Case } from './Case';
import { loadCase } from './caseLoading';

const {
  interviewer: { userId, email },
  password,
  projects: { flat },
} = PRACTICE;

let phone: ReturnType<typeof connectTestPhone>;
// The locale is set before a screen is rendered, because the tests find buttons and messages by
// their English words. `registered()` later opens the database that is created here for the same
// user.
beforeEach(async () => {
  phone = connectTestPhone();
  await setSecureItem('ui_locale', 'en');
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
});
// The screen is unmounted first, so that nothing mounted reacts when the database is locked and
// deleted. The phone is disconnected last.
afterEach(async () => {
  cleanup();
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

/**
 * Only the case page is the real screen. The other two print a marker that tests wait for as proof
 * of a navigation, and the form also prints its draft id, which tells a continued draft from a new
 * one.
 */
const pages = {
  worklist: () => <p>Worklist</p>,
  case: Case,
  form: () => <p>Interview {useLocalSearchParams().draftId}</p>,
};

/**
 * `findByRole` waits for the button, so a test may press right after opening the app or after a
 * change that is still loading.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));
/**
 * Answers the newest dialog with its last button. If that dialog is not an alert nothing happens,
 * and the test fails only at its next expectation.
 */
const confirm = () =>
  act(() => {
    const question = shown.at(-1);
    if (question?.kind === 'alert') question.buttons.at(-1)?.onPress?.();
  });

/** A death that was registered on this phone and is not sent yet. */
async function registered() {
  // The handle is returned so that a test can alter the very database that the screen reads.
  const db = await openInterviewerDb(userId);
  await refreshReferenceData(userId, db, { force: true });
  // This id is made on the phone, so the death can be addressed before the server has given it a
  // `death_id`.
  const clientDeathId = randomUUID();
  const fields = { deceased_name: 'Radha Bai', deceased_sex: 'female', date_of_death: '2026-01-05', age_years: '70' };
  const place = { project_id: flat.projectId, site_id: flat.siteId };
  await saveRegistration(db, { client_death_id: clientDeathId, ...place, fields });
  return { db, clientDeathId };
}

test('an interview of the death that the screen does not show yet is gone on with', async () => {
  const { db, clientDeathId } = await registered();
  await openApp(pages, `/case?userId=${userId}&clientDeathId=${clientDeathId}`);
  await screen.findByRole('button', { name: 'Start interview' });
  const binding = { projectId: flat.projectId, clientDeathId };
  const store = createDraftStore(db, { projectId: flat.projectId, siteId: flat.siteId, binding });
  // Saved after the screen has loaded and without `dataChanged()`, so the screen still knows of no
  // draft. The press must look the draft up again; otherwise the form would open with a random id
  // instead of `left-just-now`.
  await store.save(testDraft('left-just-now', { Id10013: 'yes' }));
  await press('Start interview');
  await screen.findByText('Interview left-just-now');
});

test('a contact that the server refused can be discarded after its case has gone', async () => {
  const { db } = await registered();
  // This first upload sends the registration, after which the death is listed as a case with a
  // `death_id` that the contact can refer to.
  await uploadQueuedWork(userId, db);
  const [death] = await listCases(db);
  const contact = { kind: 'attempt', body: { outcome: 'no_answer' }, client_id: randomUUID() } as const;
  await queueAction(db, { ...contact, project_id: flat.projectId, death_id: death?.death_id });
  // The server forgets the death while the contact is still queued, so the second upload is
  // refused and the contact stays on the phone without its case.
  phone.server.state.deaths.clear();
  await uploadQueuedWork(userId, db);
  await openApp(pages, `/case?userId=${userId}&deathId=${death?.death_id}`);
  await screen.findByText('This death record is unavailable or outside your access.');
  await press('Discard');
  await waitFor(() => expect(screen.queryByText('Contact attempt: No answer')).toBeNull());
  // The text could vanish from the screen alone; the empty list shows that the stored action is
  // gone too.
  expect(await listActions(db)).toEqual([]);
});

test('a contact is written down to its end, although the registration is sent meanwhile', async () => {
  const { db, clientDeathId } = await registered();
  const app = await openApp(pages, `/case?userId=${userId}&clientDeathId=${clientDeathId}`);
  await press('Log contact attempt');
  await userEvent.click(screen.getByRole('radio', { name: 'No answer' }));
  // The one item sent is the registration. The contact exists only in the open form so far and is
  // not in the queue.
  expect(await uploadQueuedWork(userId, db)).toMatchObject({ sent: 1 });
  // The screen now learns that its registration has become a case, but `useCase` holds the change
  // of route back as long as a form is open.
  act(() => app().dataChanged());
  // The screen reads the same just before.
  await act(async () => void (await loadCase(userId, db, { clientDeathId })));
  // A change of route would have reset the form, so the radio that is still checked shows that it
  // was left alone.
  expect(screen.getByRole('radio', { name: 'No answer' }).getAttribute('aria-checked')).toBe('true');
  // Saving closes the form, which releases the waiting change of route. The contact and the status
  // below are then read from the case.
  await press('Save');
  await screen.findByText('Contact attempt: No answer');
  await screen.findByText('Interview status: Registered');

  // The contact alone meets the 409, since the registration has already been sent. It counts as
  // failed and can then be discarded.
  phone.server.misbehave({ path: '/api/v1/intake/cases/*/attempts', status: 409 });
  expect(await uploadQueuedWork(userId, db)).toMatchObject({ failed: 1 });
  act(() => app().dataChanged());
  await press('Discard');
  await waitFor(() => expect(screen.queryByText('Contact attempt: No answer')).toBeNull());
  expect(await countUnsentWork(db)).toBe(0);
});

test('a date that keeps a refusal from being saved can be removed', async () => {
  const { clientDeathId } = await registered();
  await openApp(pages, `/case?userId=${userId}&clientDeathId=${clientDeathId}`);
  await press('Log contact attempt');
  await userEvent.type(screen.getByLabelText('Next visit date'), '12/1');
  // `getByText` throws when the text is missing, so this line is itself a check that the format
  // hint is shown.
  screen.getByText('YYYY-MM-DD');
  await userEvent.click(screen.getByRole('radio', { name: 'Refused' }));
  await press('Save');
  await screen.findByText('Enter a date from today up to a year ahead.');
  // The date field must still be reachable after "Refused" was chosen, or the invalid `12/1` could
  // never be taken out and saving would stay blocked.
  await userEvent.clear(screen.getByLabelText('Next visit date'));
  await press('Save');
  await screen.findByText('Contact attempt: Refused');
});

test('a registration that an interview waits for is not discarded before it', async () => {
  const { db, clientDeathId } = await registered();
  const binding = { projectId: flat.projectId, clientDeathId };
  await createDraftStore(db, { projectId: flat.projectId, siteId: flat.siteId, binding }).save(testDraft('waiting'));
  // The state is set directly in the store, so no upload is needed to bring the registration to
  // this point.
  await setRegistrationState(db, clientDeathId, 'needs_edit');
  const app = await openApp(pages, `/case?userId=${userId}&clientDeathId=${clientDeathId}`);
  await screen.findByText(/first delete the interview/);
  // While the draft exists the screen offers no way to discard the registration on which it
  // depends.
  expect(screen.queryByRole('button', { name: 'Discard' })).toBeNull();
  expect(await deleteUnsentDraft(db, 'waiting')).toBe(true);
  act(() => app().dataChanged());
  await press('Discard');
  // Pressing only asks the question. The count stays 1 until `confirm()` answers it, and then
  // drops to 0.
  expect(await countUnsentWork(db)).toBe(1);
  confirm();
  await screen.findByText('Worklist');
  expect(await countUnsentWork(db)).toBe(0);
});

test('a registration that came after the interview of another phone goes with its own interview', async () => {
  const { db, clientDeathId } = await registered();
  const binding = { projectId: flat.projectId, clientDeathId };
  await createDraftStore(db, { projectId: flat.projectId, siteId: flat.siteId, binding }).save(testDraft('late'));
  await setRegistrationState(db, clientDeathId, 'needs_edit');
  // This noted error is what differs from the test before: with `case_completed` the registration
  // may be discarded while its interview is still there, and both go together.
  await noteSendError(db, clientDeathId, new ApiError(409, 'case_completed'));
  await openApp(pages, `/case?userId=${userId}&clientDeathId=${clientDeathId}`);
  await screen.findByText(/^The server already has this death/);
  await press('Discard');
  expect(shown.at(-1)).toMatchObject({ message: expect.stringContaining('the interview that waits with it') });
  confirm();
  // Discarding runs on after the answer to the dialog, so the count is polled and not read once.
  await waitFor(async () => expect(await countUnsentWork(db)).toBe(0));
});

test('a registration beyond the limit of the demo says so', async () => {
  const { db, clientDeathId } = await registered();
  // The upload meets a 429 with its own code, and the screen must word the refusal by that code.
  phone.server.misbehave({ path: '/api/v1/intake/deaths', status: 429, code: 'demo_limit' });
  await uploadQueuedWork(userId, db);
  await openApp(pages, `/case?userId=${userId}&clientDeathId=${clientDeathId}`);
  await screen.findByText(/^Not accepted: The demo limit has been reached/);
});

test('an interview begun elsewhere asks for a network only where there is none', async () => {
  const { db } = await registered();
  await uploadQueuedWork(userId, db);
  const [death] = await listCases(db);
  // The case now names a draft that this phone does not hold, which is how an interview begun
  // elsewhere looks. The statement has no WHERE and writes the same record to each row; that is
  // enough, as only this death is opened.
  await db.runAsync('UPDATE cases SET row = ?', [JSON.stringify({ ...death, my_draft_id: randomUUID() })]);
  // The high count keeps the server failing for repeated requests too, so the interview cannot be
  // fetched while the phone is online.
  phone.server.misbehave({ path: '/api/v1/intake/*', times: 99, status: 503 });
  await openApp(pages, `/case?userId=${userId}&projectId=${flat.projectId}&deathId=${death?.death_id}`);
  await screen.findByText(/It could not be fetched from the server/);
  act(() => setNetworkState({ isConnected: false }));
  await screen.findByText(/Connect to the internet to go on/);
  // Leaves the network connected again for whatever runs next.
  act(() => setNetworkState({ isConnected: true }));
});

test('an interview that is held back says so at its death too', async () => {
  const { db } = await registered();
  await uploadQueuedWork(userId, db);
  const [death] = await listCases(db);
  // The draft is bound by `deathId` here, because the registration has already been sent.
  const binding = { projectId: flat.projectId, deathId: death?.death_id };
  const store = createDraftStore(db, { projectId: flat.projectId, siteId: flat.siteId, binding });
  await store.save(testDraft('held', { Id10013: 'yes' }));
  // Marks the only draft as finished and overtaken directly in the table, without a second phone
  // having to finish the interview first.
  await db.runAsync("UPDATE drafts SET completed = 1, upload_issue = 'overtaken'");
  await openApp(pages, `/case?userId=${userId}&projectId=${flat.projectId}&deathId=${death?.death_id}`);
  await screen.findByText(/^Held: elsewhere this interview was finished/);
});
