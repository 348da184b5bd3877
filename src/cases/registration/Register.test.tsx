import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { setTermsRequired } from '../../accounts/accountAccess';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { shown } from '../../platform/dialogs.node';
import { setSecureItem } from '../../platform/secureStore.node';
import { listRegistrations } from '../../store/cases/registrations';
import { getConsentConfig } from '../../store/consent/consentStore';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { setMeta } from '../../store/db/meta';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { openApp } from '../../testing/testApp';
import { connectTestPhone } from '../../testing/testPhone';
import { Register } from './Register';

const {
  interviewer,
  trainingPending,
  reporter,
  password,
  severalProjects,
  projects: { flat, training, tree },
} = PRACTICE;

let phone: ReturnType<typeof connectTestPhone>;
let userId: string;
beforeEach(async () => {
  phone = connectTestPhone();
  await setSecureItem('ui_locale', 'en');
});
afterEach(async () => {
  cleanup();
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));

async function signIn(person: { userId: string; email: string }) {
  ({ userId } = person);
  await passwordEnrolAndSignIn(PROJECT_SERVER, person.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
  return openInterviewerDb(userId);
}

/** The form as the tab opens it, while the home works in the given project. */
async function openFromTab(home: { projectId: string }): Promise<void> {
  await setMeta(await openInterviewerDb(userId), 'worklist.project.v1', home.projectId);
  await openApp({ register: Register }, `/register?userId=${userId}`);
}

test('a death registered from the tab belongs where the home works, and the form says where that is', async () => {
  await refreshReferenceData(trainingPending.userId, await signIn(trainingPending), { force: true });
  await openFromTab(flat);
  await screen.findByText(new RegExp(flat.name));
  cleanup();
  await openFromTab(training);
  await screen.findByText(/^Training mode/);

  const name = screen.getByRole<HTMLInputElement>('textbox', { name: 'Name of the deceased' });
  fireEvent.change(name, { target: { value: 'Radha Bai' } });
  await press('Discard');
  expect(name.value).toBe('Radha Bai');
  const question = shown.at(-1);
  if (question?.kind === 'alert') act(() => question.buttons.at(-1)?.onPress?.());
  await waitFor(() => expect(name.value).toBe(''));
});

test('the whole form follows when another language is chosen', async () => {
  await signIn(interviewer);
  const app = await openApp({ register: Register }, `/register?userId=${userId}`);
  await screen.findByText('Deceased');
  await act(() => app().chooseUiLocale('hi'));
  screen.getByText('मृत व्यक्ति');
  screen.getByRole('radio', { name: 'महिला' });
});

test('a death is saved in the project that was chosen for it', async () => {
  const db = await signIn(severalProjects);
  await refreshReferenceData(userId, db, { force: true });
  const fields = { deceased_name: 'Radha Bai', deceased_sex: 'female', date_of_death: '2024-03-10', age_years: '61' };
  await setMeta(db, 'registration-in-progress', { clientDeathId: crypto.randomUUID(), fields });
  await openApp({ register: Register }, `/register?userId=${userId}`);
  for (const { name } of [flat, tree]) await userEvent.click(await screen.findByRole('radio', { name }));
  await press('Site and unit: Choose a unit');
  await userEvent.click(await screen.findByRole('button', { name: /^Cedar block/ }));
  await press('Save');
  const saved = { project_id: tree.projectId, org_unit_id: tree.orgUnitId, fields };
  await waitFor(async () => expect(await listRegistrations(db)).toMatchObject([saved]));
});

test('new terms wait for a registration that is begun, but not for an empty form', async () => {
  await refreshReferenceData(trainingPending.userId, await signIn(trainingPending), { force: true });
  const app = await openApp({ register: Register }, `/register?userId=${userId}`);
  const name = await screen.findByRole('textbox', { name: 'Name of the deceased' });
  const termsShown = async (value: string) => {
    await act(() => setTermsRequired(userId, false).then(app().reload));
    fireEvent.change(name, { target: { value } });
    await act(() => setTermsRequired(userId, true).then(app().reload));
    return app().accounts[0]?.terms_required === true;
  };
  expect([await termsShown('Radha Bai'), await termsShown('')]).toEqual([false, true]);
  await act(() => app().lockNow());
});

test('new terms come at once to who only registers deaths, unless typed changes would be lost', async () => {
  phone.server.reset(3);
  await signIn(reporter);
  const own = [...phone.server.state.deaths.values()].find(({ registered_by }) => registered_by === userId);
  const termsShown = async (query = '') => {
    const app = await openApp({ register: Register }, `/register?userId=${userId}${query}`);
    const name = await screen.findByRole('textbox', { name: 'Name of the deceased' });
    fireEvent.change(name, { target: { value: 'Radha Bai' } });
    await act(() => setTermsRequired(userId, true).then(app().reload));
    const isShown = app().accounts[0]?.terms_required === true;
    cleanup();
    await setTermsRequired(userId, false);
    return isShown;
  };
  const correction = `&registrationSource=mine&deathId=${own?.death_id}`;
  expect([await termsShown(), await termsShown(correction)]).toEqual([true, false]);
  await openApp({ register: Register }, `/register?userId=${userId}`);
  await screen.findByDisplayValue('Radha Bai');
});

test('a death whose case is finished or closed can be read, and says that it can no longer be corrected', async () => {
  phone.server.reset(3);
  await signIn(reporter);
  const own = [...phone.server.state.deaths.values()].find(({ registered_by }) => registered_by === userId);
  const query = `userId=${userId}&registrationSource=mine&deathId=${own?.death_id}`;
  await openApp({ register: Register }, `/register?${query}`);
  fireEvent.change(await screen.findByRole('textbox', { name: 'Name of the deceased' }), {
    target: { value: 'Radha' },
  });
  Object.assign(own ?? {}, { state: 'duplicate' });
  await press('Save');
  await screen.findByText('This death report can no longer be edited.');
  cleanup();
  Object.assign(own ?? {}, { state: 'submitted' });
  await openApp({ register: Register }, `/register?${query}`);
  await screen.findByText('This death report can no longer be edited.');
  screen.getByDisplayValue(own?.fields.deceased_name ?? '');
});

test('places that the form could not learn as it opened are asked for again', async () => {
  await signIn(reporter);
  const user = phone.server.state.users.get(userId);
  const grants = user?.grants;
  Object.assign(user ?? {}, { grants: [] });
  await openApp({ register: Register }, `/register?userId=${userId}`);
  await screen.findByRole('button', { name: 'Refresh' });
  Object.assign(user ?? {}, { grants });
  await press('Refresh');
  await press('Site and unit: Choose a unit');
});

test('a consent that was given before anything was typed is not lost to new terms', async () => {
  await signIn(reporter);
  const app = await openApp({ register: Register }, `/register?userId=${userId}`);
  await press('Site and unit: Choose a unit');
  await press('Riverside');
  await press('Select all');
  await press('Respondent agrees');
  await screen.findByRole('button', { name: 'Change decision' });
  await act(() => setTermsRequired(userId, true).then(app().reload));
  expect(app().accounts[0]?.terms_required).toBeUndefined();
});

test('what a project asks of the respondent stays until a begun registration is left, also without the grant', async () => {
  const db = await signIn(interviewer);
  await refreshReferenceData(userId, db, { force: true });
  await openApp({ register: Register }, `/register?userId=${userId}`);
  const name = await screen.findByRole('textbox', { name: 'Name of the deceased' });
  await screen.findByRole('button', { name: 'Respondent agrees' });
  fireEvent.change(name, { target: { value: 'Radha Bai' } });
  Object.assign(phone.server.state.users.get(userId) ?? {}, { grants: [] });
  const isNoticeKept = async () => {
    await act(() => refreshReferenceData(userId, db, { force: true }).catch(() => {}));
    return (await getConsentConfig(db, flat.projectId)) !== undefined;
  };
  expect(await isNoticeKept()).toBe(true);
  cleanup();
  expect(await isNoticeKept()).toBe(false);
});

test('a refusal met by somebody who interviews nobody can be taken back, and is sent without a name', async () => {
  const db = await signIn(reporter);
  await openApp({ worklist: () => <p>Worklist</p>, register: Register }, `/register?userId=${userId}`);
  await press('Respondent refuses');
  await press('Change consent');
  await press('Respondent refuses');
  await press('New interview');
  await press('Stay');
  await userEvent.click(await screen.findByRole('radio', { name: '65+' }));
  await press('Save refusal');
  expect(await screen.findAllByText('Choose a unit')).toHaveLength(2);
  await press('Site and unit: Choose a unit');
  await press('Riverside');
  await press('Save refusal');
  await screen.findByText('Worklist');
  await uploadQueuedWork(userId, db);
  const { deaths, refusals } = phone.server.state;
  expect([deaths.size, [...refusals.values()]]).toMatchObject([0, [{ answers: { refusal_age_group: '65_plus' } }]]);
});

test('a year of birth whose month is still to be chosen is not left out unnoticed', async () => {
  const db = await signIn(interviewer);
  await refreshReferenceData(userId, db, { force: true });
  const fields = { deceased_name: 'Radha Bai', deceased_sex: 'female', date_of_death: '2024-03-10', age_years: '61' };
  const copy = { clientDeathId: crypto.randomUUID(), fields, birthMode: 'month-year' };
  await setMeta(db, 'registration-in-progress', copy);
  await openApp({ worklist: () => <p>Worklist</p>, register: Register }, `/register?userId=${userId}`);
  await userEvent.click(await screen.findByTestId('question-date_of_birth_partial-year'));
  await userEvent.click(await screen.findByText('1962'));
  await press('Site and unit: Choose a unit');
  await press('Riverside');
  await press('Save');
  await screen.findByText(/^Enter the date of birth/);
});
