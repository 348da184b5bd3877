/*
 * Works the interview screen from end to end: a test prepares a draft, opens the app with the form
 * above the account's home, operates the rendered controls by their visible names, and reads the
 * result back from the store rather than from the screen alone. The helpers and hooks share `app`,
 * `userId` and `db`, which are set anew before each test and pointed at another account by the
 * tests with a project server. A draft has to be stored before the form is opened on it. After a
 * lock, the database must be unlocked and `db` opened again before anything is read through it.
 */
import { startInterview } from '@corvelle/quellform/testing';
import { act, screen, waitFor, within } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { router } from 'expo-router';
import { encode } from 'jpeg-js';
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import type { AppState } from '../app-state/appState';
import type { Answers } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { microphone } from '../platform/audio.node';
import { build, resetBuild } from '../platform/build.node';
import { documents } from '../platform/documents.node';
import { cacheFolder, writeFile } from '../platform/files.node';
import { pressBack } from '../platform/input.node';
import { resetSecureStore, setSecureItem } from '../platform/secureStore.node';
import { permissions, resetPermissions } from '../platform/testPermission';
import type { PickedDocument } from '../platform/types';
import { setUpStandaloneAccount } from '../standalone/account';
import { normaliseProjectConsentConfig } from '../store/consent/consentConfig';
import {
  DEFAULT_COVERED_FIELDS,
  holdServerRefusal,
  saveConsentConfig,
  withoutCovered,
} from '../store/consent/consentStore';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  isUnlocked,
  lockAll,
  openInterviewerDb,
  unlockInterviewerDb,
} from '../store/db/interviewerDb';
import { deleteMeta, getMeta, setMeta } from '../store/db/meta';
import { getDraftPrefill, getDraftRow } from '../store/drafts/draftLists';
import { draftAttachments } from '../store/media/attachmentStore';
import { refreshReferenceData } from '../sync/reference/referenceData';
import { openApp } from '../testing/testApp';
import { AT_WORK, answerInterview, draftOf, openInterview, PROFILE } from '../testing/testLoading';
import { connectTestPhone } from '../testing/testPhone';
import { Form } from './Form';
import { readStoredAnswers } from './loading/draftRows';
import { createInterviewStore } from './saving/interviewStore';

/**
 * Set by `openForm`. It is a function, so a test that locks the phone gets the state of that
 * moment and not the one of the first render.
 */
let app: () => AppState;
let userId: string;
let db: StoreHandle;

/**
 * Only the form is real. The other two pages are texts to wait for: "Home of the account" shows
 * that the form was left, "Profiles" that the phone has locked.
 */
const pages = { index: () => <p>Profiles</p>, standalone: () => <p>Home of the account</p>, form: Form };

beforeEach(async () => {
  resetSecureStore();
  build.extras = { appVariant: 'orvo' };
  // Controls are found by their English names, so the language is fixed before anything is
  // rendered.
  await setSecureItem('ui_locale', 'en');
  // The database is made under the id that this call returns, so the account has to come first.
  ({ user_id: userId } = await setUpStandaloneAccount(PROFILE));
  await createInterviewerDb(userId, '246810');
  db = await openInterviewerDb(userId);
});
// Locks before it deletes, so that the database isn't unlocked while it is removed. The build and
// the permissions live in modules and outlast a test: a microphone granted in one would otherwise
// still be granted in the next.
afterEach(async () => {
  await lockAll();
  await deleteInterviewerDb(userId);
  resetBuild();
  resetPermissions();
});

/**
 * Opens the home first and pushes the form on top of it, so that a step back has a page to land
 * on. Without an argument the draft is a new one: a random UUID for which nothing is stored yet.
 * The id is returned for looking up the draft afterwards.
 */
async function openForm(draftId: string = crypto.randomUUID()): Promise<string> {
  app = await openApp(pages, `/standalone?userId=${userId}`);
  act(() => router.push(`/form?userId=${userId}&draftId=${draftId}`));
  return draftId;
}
/**
 * Waits for the button, and fails if two have the same name. Where a dialog repeats the label of
 * the row that opened it, the tests take the last match of `findAllByRole` instead.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }));
const consentQuestion = () => screen.findByRole('radiogroup', { name: /Did the respondent give consent/ });
/**
 * Searches within the consent question alone, so that a radio of the same name in another question
 * is neither hit nor makes the search ambiguous.
 */
const answerConsent = async (name: string) =>
  userEvent.click(within(await consentQuestion()).getByRole('radio', { name }));
const choose = async (name: string) => userEvent.click(await screen.findByRole('radio', { name }));

/** An interview whose respondent has agreed, in the section with that question: at first, the questionnaire's own one. */
async function begun(answers: Answers = { Id10013: 'yes', Id10007: 'Sunita Misal' }, at = 'Id10013'): Promise<string> {
  const account = { user_id: userId, name: PROFILE.name, standalone: true as const };
  const { draftId, interview } = await openInterview(db, account);
  if (!interview) throw new Error('nothing was loaded');
  const draft = draftOf(interview, draftId, answers);
  // The last entry of the path is the innermost section around the question. With `at` as
  // "Id10463", for example, the form opens where the certificate is asked for, and no test has to
  // page through to it.
  const section = interview.definition.instrument.questions.find(({ name }) => name === at)?.sectionPath.at(-1) ?? '';
  await createInterviewStore(interview, draftId, AT_WORK).save({ ...draft, currentSection: section });
  // A stored "granted" takes the form past the question for consent. The test of an interview
  // begun elsewhere removes this very entry again.
  await setMeta(db, `consent:draft:${draftId}`, { envelope: { decision: 'granted' }, covered_fields: [] });
  return draftId;
}

/**
 * Reads through whatever `db` holds at the time of the call, so a test that has locked the phone
 * must assign a new handle first.
 */
const answersOf = (draftId: string) => readStoredAnswers(db, draftId);
const atHome = () => screen.findByText('Home of the account');
/** Makes every write of a draft fail, until it is called off. */
async function breakStore(): Promise<() => Promise<void>> {
  // Stops updates only: reading and inserting go on working, so a draft must already have its row
  // for the failure to show. The returned function drops the trigger, and the same action can then
  // be tried again.
  await db.execAsync("CREATE TRIGGER broken BEFORE UPDATE ON drafts BEGIN SELECT RAISE(ABORT, 'disk I/O error'); END");
  return () => db.execAsync('DROP TRIGGER broken');
}

test('an interview begins with consent and is saved on the way out', async () => {
  const draftId = await openForm();
  await press('Select all');
  await press('Respondent agrees');
  await userEvent.type(await screen.findByRole('textbox', { name: /Identification code/ }), 'AN7');
  // From a look at all answers, the way back leads to the questions first.
  await press('More actions');
  await press('Preview answers');
  await screen.findByText('Answer preview');
  act(() => router.back());
  await screen.findByRole('textbox', { name: /Identification code/ });
  // This second step back is the one that leaves the form. No button for saving was pressed, so
  // what is read below was stored by the form on its own.
  act(() => router.back());
  await atHome();
  // The test typed "AN7" only. The value of Id10010 was put in by the form when the interview
  // began.
  expect(await answersOf(draftId)).toMatchObject({ Id10010c: 'AN7', Id10010: 'Asha Namuna' });
});

test('a "no" to the interview reaches the store only once it is confirmed, and leads to the refusal', async () => {
  const draftId = await openForm(await begun());
  await answerConsent('No');
  await press('Cancel');
  // Cancelling must bring back the earlier answer on the screen as well as leave the stored ones
  // alone.
  await within(await consentQuestion()).findByRole('radio', { name: 'Yes', checked: true });
  expect(await answersOf(draftId)).toMatchObject({ Id10013: 'yes', Id10007: 'Sunita Misal' });

  await answerConsent('No');
  // The store breaks after the "No" and before its confirmation, so it is the deletion itself that
  // fails. The answers must survive that, and the same button must work once the store is mended.
  const mend = await breakStore();
  await press('Yes, delete the interview');
  await screen.findByText('Something went wrong. Try again.');
  expect(await answersOf(draftId)).toMatchObject({ Id10007: 'Sunita Misal' });
  await mend();
  await press('Yes, delete the interview');
  await choose('65+');
  // `toEqual` and not `toMatchObject`: nothing but the "no" may be left, so a remaining Id10007
  // would fail here.
  expect(await answersOf(draftId)).toEqual({ Id10013: 'no' });
  await press('Save refusal');
  await atHome();
  // The choice shown as "65+" is stored as "65_plus", and saving the refusal is what completes the
  // draft.
  expect(await answersOf(draftId)).toEqual({ Id10013: 'no', refusal_age_group: '65_plus' });
  expect(await getDraftRow(db, draftId)).toMatchObject({ completed: 1 });
});

/** An interview in a project of the practice server, whose settings for consent aren't on the phone. */
async function begunForServer(answers: Answers) {
  // The phone is connected to the practice server before the sign-in, which already needs the
  // server.
  const phone = connectTestPhone();
  const { email, name } = PRACTICE.interviewer;
  const { projectId, siteId } = PRACTICE.projects.flat;
  // Points the shared variables at the server's account, so that `openForm`, `answersOf` and the
  // clean-up after the test work with this one.
  ({ userId } = PRACTICE.interviewer);
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
  db = await openInterviewerDb(userId);
  // The interview is opened by the ids of a project and a site, so the reference data is fetched
  // before it.
  await refreshReferenceData(userId, db);
  const { draftId, interview } = await openInterview(db, { user_id: userId, name }, undefined, { projectId, siteId });
  if (interview) await answerInterview(interview, draftId, answers);
  return { phone, projectId, draftId };
}

test('the informant’s details stay stored, unseen, until consent can be asked for or the interview ends', async () => {
  const deceased = { Id10017: 'Ramesh', Id10019: 'male', Id10020: 'no', Id10022: 'no', Id10024: '2024-01-01' };
  const answers = { ...deceased, Id10013: 'yes', Id10007: 'Sunita Misal', interview_outcome: 'partially_completed' };
  const { phone, draftId } = await begunForServer(answers);
  // Lets the request for the consent settings fail up to 99 times, so that a form that tries again
  // doesn't get them after all.
  phone.server.misbehave({ path: '/api/v1/intake/consent-config', status: 500, times: 99 });
  await openForm(draftId);
  await userEvent.click((await screen.findAllByRole('radio', { name: 'High' }))[0] as HTMLElement);
  // The form saves without being told to, some time after the click, hence the waiting. The
  // earlier answers, Id10007 among them, must still be stored beside the new one.
  await waitFor(async () => expect(await answersOf(draftId)).toMatchObject({ ...answers, Id10002: 'high' }));
  const finish = async () => {
    await press('More actions');
    await press('Finish as incomplete');
    // The row of the menu and the button of the dialog have the same name; the dialog's comes
    // last.
    await userEvent.click(
      (await screen.findAllByRole('button', { name: 'Finish as incomplete' })).at(-1) as HTMLElement,
    );
  };
  const mend = await breakStore();
  await finish();
  await screen.findByText('Something went wrong. Try again.');
  await mend();
  // Another answer after the failed attempt shows that the interview is still open and still
  // saves, and that the failure didn't remove Id10007 beforehand.
  await userEvent.click((await screen.findAllByRole('radio', { name: 'Low' }))[0] as HTMLElement);
  await waitFor(async () => expect(await answersOf(draftId)).toMatchObject({ ...answers, Id10002: 'low' }));
  await finish();
  await waitFor(async () => expect(await getDraftRow(db, draftId)).toMatchObject({ completed: 1 }));
  // Finishing is the step that removes the name; up to here each look at the store found it.
  expect(await answersOf(draftId)).not.toHaveProperty('Id10007');
  phone.disconnect();
});

test('an interview is completed without a name that must stay empty, unless one was given elsewhere', async () => {
  const { phone, draftId } = await begunForServer({ Id10013: 'yes' });
  phone.server.misbehave({ path: '/api/v1/intake/consent-config', status: 500, times: 99 });
  // Opens the draft from above once more, by its id, to get at the definition that the answers are
  // calculated with.
  const { interview } = await openInterview(db, { user_id: userId, name: PRACTICE.interviewer.name }, draftId);
  if (!interview) throw new Error('nothing was loaded');
  const initialData = { Id10013: 'yes', Id10017: 'Ramesh', Id10022: 'no', Id10024: '2024-01-01' };
  // Lets the questionnaire's own engine finish the interview, so that the stored answers are what
  // it would produce. Id10007 isn't in the initial data, yet the result has the key, as the check
  // after the first attempt shows.
  const { data } = startInterview(interview.definition.instrument, { initialData }).finish();
  // Writes the answers with the section of the outcome as the current one, so that "Complete" is
  // at hand as soon as the form opens.
  const store = (answers: Answers) => {
    const draft = { ...draftOf(interview, draftId, answers), currentSection: 'tamsel_outcome' };
    return createInterviewStore(interview, draftId, AT_WORK).save(draft);
  };
  await store(data);
  await openForm(draftId);
  await press('Complete');
  // The message must stand on the screen exactly twice before the form is left.
  await waitFor(() => expect(screen.getAllByText(/Sync, then reopen the interview/)).toHaveLength(2));
  await userEvent.click(screen.getByTestId('header-back'));
  await atHome();
  expect(await answersOf(draftId)).toHaveProperty('Id10007');

  // The same answers without the covered fields can be completed, although the settings for
  // consent are still out of reach. So it was those fields that held the first attempt back.
  await store(withoutCovered(data, DEFAULT_COVERED_FIELDS));
  act(() => router.push(`/form?userId=${userId}&draftId=${draftId}`));
  await press('Complete');
  await waitFor(async () => expect(await getDraftRow(db, draftId)).toMatchObject({ completed: 1 }));
  phone.disconnect();
});

test('a refusal given elsewhere can be taken back in a project without a consent notice', async () => {
  const { phone, projectId, draftId } = await begunForServer({ Id10013: 'no' });
  // With `consent_required` false there is no notice to agree to: "Change consent" leads to a
  // plain confirmation and not to the items that "Select all" ticks in other tests.
  const config = normaliseProjectConsentConfig({ project_id: projectId, consent_required: false });
  if (config) await saveConsentConfig(db, projectId, config);
  // Marks the draft as refused on the server's side, in addition to the "no" among its answers.
  // Taking the refusal back has to overcome both.
  await holdServerRefusal(db, draftId);

  await openForm(draftId);
  await press('Change consent');
  await press('Yes, consent granted');
  await choose('Female');
  // Leaves straight after the choice, so the answer has to be stored on the way out.
  await userEvent.click(screen.getByTestId('header-back'));
  await atHome();
  expect(await answersOf(draftId)).toMatchObject({ Id10013: 'yes', Id10010b: 'female' });
  phone.disconnect();
});

test('a refusal that was left before it was saved waits among the drafts', async () => {
  const draftId = await openForm();
  await press('Respondent refuses');
  await screen.findByRole('button', { name: 'Save refusal' });
  // Leaves between the decision to refuse and "Save refusal".
  act(() => router.back());
  await atHome();
  expect(await getDraftRow(db, draftId)).toMatchObject({ completed: 0 });
  // The draft has its row, so it can be found again, but neither answers nor anything to fill in
  // beforehand may be kept of someone who refused.
  expect([await answersOf(draftId), await getDraftPrefill(db, draftId)]).toEqual([{}, undefined]);

  act(() => router.push(`/form?userId=${userId}&draftId=${draftId}`));
  await press('Change consent');
  await press('Select all');
  await press('Respondent agrees');
  await screen.findByRole('textbox', { name: /Identification code/ });
  // Nothing was stored to restore this from, so the interview has been filled in anew after the
  // consent.
  expect(await answersOf(draftId)).toMatchObject({ Id10010: 'Asha Namuna' });
});

test('an interview that ended early is led to its outcome, and finished from there', async () => {
  const deceased = { Id10017: 'Ramesh', Id10019: 'male', Id10020: 'no', Id10022: 'no', Id10024: '2024-01-01' };
  const draftId = await openForm(await begun({ Id10013: 'yes', ...deceased, Id10021: '2020-01-01' }));
  await press('More actions');
  await press('Finish as incomplete');
  await userEvent.click((await screen.findAllByRole('button', { name: 'Finish as incomplete' })).at(-1) as HTMLElement);
  // The first attempt doesn't finish: with no outcome answered, the form goes to that question.
  // Once it is answered, "Complete" asks again whether to finish as incomplete, and only that
  // confirmation completes the draft.
  await choose('Partially completed');
  await press('Complete');
  await press('Finish as incomplete');
  await waitFor(async () => expect(await getDraftRow(db, draftId)).toMatchObject({ completed: 1 }));
  // The server would calculate the age from the hidden date of birth.
  expect(await answersOf(draftId)).not.toHaveProperty('Id10021');
});

test('a look at the consent decision is left without leaving the interview, and a slip there removes no answers', async () => {
  const draftId = await openForm(await begun());
  await press('Consent: agreed');
  const refuse = await screen.findByRole('button', { name: 'Respondent refuses' });
  // The button is disabled at first, and a click at that time would do nothing.
  await waitFor(() => expect(refuse.getAttribute('aria-disabled')).not.toBe('true'));
  await userEvent.click(refuse);
  await screen.findByRole('button', { name: 'Yes, delete the interview' });
  // The first press on back may close the dialog only. The second leaves the consent view for the
  // questions, not for the home.
  act(() => void pressBack());
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Yes, delete the interview' })).toBeNull());
  act(() => void pressBack());
  await consentQuestion();
  expect(await answersOf(draftId)).toMatchObject({ Id10007: 'Sunita Misal' });
});

test('an interview that was begun elsewhere is refused only after a question', async () => {
  const draftId = await begun();
  // Without this entry the phone has answers but no record of a decision, as for an interview
  // begun on another device. A refusal would delete those answers, so it has to be confirmed.
  await deleteMeta(db, [`consent:draft:${draftId}`]);
  await openForm(draftId);
  await press('Respondent refuses');
  await press('Yes, delete the interview');
  await choose('65+');
  // Id10007 is gone with the confirmation. Id10013 still says "yes", because the refusal itself
  // hasn't been saved yet.
  expect(await answersOf(draftId)).toEqual({ Id10013: 'yes' });

  // A refusal that isn't saved can still be turned round, through the full consent this time.
  await press('Change consent');
  await press('Select all');
  await press('Respondent agrees');
  await screen.findByRole('button', { name: 'Consent: agreed' });
});

test('a "no" that was a mistake is taken back, and the interview begins anew', async () => {
  const draftId = await openForm(await begun({ Id10013: 'no' }));
  // The stored "no" opens the refusal at once, without a question for consent before it.
  await press('Change consent');
  await press('Yes, consent granted');
  await screen.findByRole('button', { name: 'Consent: agreed' });
  expect(await answersOf(draftId)).toMatchObject({ Id10013: 'yes', Id10010: 'Asha Namuna' });
});

test('a photograph is looked at on the whole screen, and goes with an interview that is deleted', async () => {
  const draftId = await openForm(await begun({ Id10013: 'yes', Id10462: 'yes', Id10463: 'yes' }, 'Id10463'));
  const uri = `${cacheFolder()}DocumentPicker/1.jpg`;
  // A real JPEG, so that code which reads the picture can do so: 30 × 20 pixels with 4 bytes each
  // make the 2400 bytes.
  await writeFile(uri, new Uint8Array(encode({ width: 30, height: 20, data: new Uint8Array(2400) }).data));
  // What the document picker gives back when it is next opened; it has to be set before "Choose"
  // is pressed.
  documents.next = Promise.resolve({ uri, name: 'certificate.jpg' });
  await press(/^Choose/);
  await press(/certificate.jpg$/);
  const picture = await screen.findByTestId('photo-viewer-image');
  await press('Rotate');
  // One press turns the picture by a quarter.
  expect(picture.style.transform).toBe('rotate(90deg)');
  await press('Close');
  expect(screen.queryByTestId('photo-viewer-image')).toBeNull();

  await press('More actions');
  await press('Delete draft');
  await userEvent.click((await screen.findAllByRole('button', { name: 'Delete draft' })).at(-1) as HTMLElement);
  await atHome();
  // The photograph must not outlive its interview, so both the row of the draft and its
  // attachments are looked up.
  expect([await getDraftRow(db, draftId), await draftAttachments(db, draftId)]).toEqual([null, []]);
});

test('answers that cannot be saved keep the phone open and the interviewer asked', async () => {
  const draftId = await openForm(await begun());
  const name = await screen.findByRole('textbox', { name: /Name of the person who answers/ });
  const mend = await breakStore();
  await userEvent.type(name, ' Devi');
  await userEvent.tab();
  await screen.findByLabelText('Not saved');
  // A lock would close the database while the typed text exists only in the form. So `lockNow`
  // answers false, and the account stays unlocked.
  await act(async () => expect(await app().lockNow()).toBe(false));
  expect(isUnlocked(userId)).toBe(true);
  // Leaving is held back for the same reason: the form asks first, and "Stay" keeps it open.
  await userEvent.click(screen.getByTestId('header-back'));
  await press('Stay');

  await mend();
  await act(() => app().lockNow());
  await screen.findByText('Profiles');
  expect(isUnlocked(userId)).toBe(false);
  // The lock has closed the old handle, so the database is unlocked with its PIN and opened anew.
  // The stored name is then "Sunita Misal" with the typed " Devi" after it.
  await unlockInterviewerDb(userId, '246810');
  db = await openInterviewerDb(userId);
  expect(await answersOf(draftId)).toMatchObject({ Id10007: 'Sunita Misal Devi' });
});

test('what is being recorded when the phone locks is kept', async () => {
  // Granted beforehand, so that recording begins without a request for permission.
  permissions.now.microphone = { granted: true, canAskAgain: true };
  const draftId = await openForm(await begun(undefined, 'Id10476_audio'));
  await press('Record audio');
  await screen.findByRole('button', { name: 'Stop and save recording' });
  expect(microphone.recording).toBe(true);
  // The lock has to stop the recording, store it and write the answer while the database is still
  // open; afterwards nothing could be written.
  await act(() => app().lockNow());
  await screen.findByText('Profiles');
  expect([microphone.recording, isUnlocked(userId)]).toEqual([false, false]);

  await unlockInterviewerDb(userId, '246810');
  db = await openInterviewerDb(userId);
  const [recording] = await draftAttachments(db, draftId);
  expect(recording).toMatchObject({ question: 'Id10476_audio', kind: 'audio' });
  // The answer and the attachment must carry the same id, or the recording would be stored without
  // belonging to its question.
  expect(await answersOf(draftId)).toMatchObject({ Id10476_audio: { id: recording?.id } });
});

test('what is being recorded is kept when an interview that was to be finished is led to its outcome', async () => {
  permissions.now.microphone = { granted: true, canAskAgain: true };
  const draftId = await openForm(await begun(undefined, 'Id10476_audio'));
  await press('Record audio');
  await screen.findByRole('button', { name: 'Stop and save recording' });
  await press('More actions');
  await press('Finish as incomplete');
  await userEvent.click((await screen.findAllByRole('button', { name: 'Finish as incomplete' })).at(-1) as HTMLElement);
  // The form has moved to another section and taken the recording question off the screen, without
  // "Stop and save recording" having been pressed.
  await screen.findByRole('radio', { name: 'Partially completed' });
  const [recording] = await draftAttachments(db, draftId);
  expect(await answersOf(draftId)).toMatchObject({ Id10476_audio: { id: recording?.id } });
});

test('what the user chooses outside the app and brings back together with the lock is kept', async () => {
  // Left unresolved, this keeps the picker open until the test decides what was chosen.
  const choice = Promise.withResolvers<PickedDocument>();
  documents.next = choice.promise;
  const draftId = await openForm(await begun({ Id10013: 'yes', Id10462: 'yes', Id10463: 'yes' }, 'Id10463'));
  await press(/^Choose/);
  await act(async () => {
    // The lock is started but not awaited yet: the file arrives while it is under way, and the
    // lock must let it be stored before the database closes. Awaiting it here would put the choice
    // after the lock.
    const locked = app().lockNow();
    const uri = `${cacheFolder()}DocumentPicker/1.pdf`;
    await writeFile(uri, '%PDF-1.7');
    choice.resolve({ uri, name: 'certificate.pdf' });
    await locked;
  });
  // This lives in a module and isn't reset after the test, so it is cleared here.
  documents.next = null;
  expect(isUnlocked(userId)).toBe(false);

  await unlockInterviewerDb(userId, '246810');
  db = await openInterviewerDb(userId);
  const [certificate] = await draftAttachments(db, draftId);
  expect(await answersOf(draftId)).toMatchObject({ [certificate?.question ?? '']: { id: certificate?.id } });
});

test('the questionnaire changes its language and keeps the answers', async () => {
  const draftId = await openForm(await begun());
  await press('More actions');
  await press('Questionnaire language');
  await userEvent.click(await screen.findByRole('menuitem', { name: 'हिन्दी' }));
  await screen.findByText(/^भाग 1, कुल/);
  // The notice that some questions are shown in English must be absent.
  expect(screen.queryByText('कुछ सवाल अंग्रेज़ी में दिख रहे हैं।')).toBeNull();
  // The answer typed in the other language must be in its field again after the switch.
  await waitFor(() => expect(screen.getByDisplayValue('Sunita Misal')).toBeDefined());
  await userEvent.click(screen.getByTestId('header-back'));
  await atHome();
  // The language is kept with the draft, so this interview has its own whatever the app is set to.
  expect(await getMeta(db, `draft-config:${draftId}`)).toMatchObject({ locale: 'hi' });
});
