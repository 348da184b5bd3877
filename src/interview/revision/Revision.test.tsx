import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { router } from 'expo-router';
import { PRACTICE } from '../../../practice-server/accounts';
import type { AppState } from '../../app-state/appState';
import type { Answers } from '../../model/draft';
import { ApiError } from '../../model/errors';
import { shown } from '../../platform/dialogs.node';
import { isUnlocked } from '../../store/db/interviewerDb';
import { noteSendError } from '../../store/sendErrors';
import { syncQueuedRevisions } from '../../sync/drafts/revisionSync';
import { getRevisionRow } from '../../sync/drafts/revisions';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { openApp } from '../../testing/testApp';
import { answersOnServer, correctOnServer } from '../../testing/testCorrection';
import { type SupervisedPhone, signInAmongCases } from '../../testing/testSupervision';
import { Revision } from './Revision';

const { submitted, coded, stuck } = PRACTICE.supervised;
const pages = { index: () => <p>Profiles</p>, worklist: () => <p>Worklist</p>, unlock: () => null, revision: Revision };

let phone: SupervisedPhone;
let app: () => AppState;

beforeEach(async () => {
  phone = await signInAmongCases(PRACTICE.surveyor);
  await refreshReferenceData(phone.userId, phone.db);
  app = await openApp(pages, '/worklist');
});
afterEach(() => phone.end());

// By text: queries by role take seconds on a page of the questionnaire.
const press = async (text: string) => fireEvent.click((await screen.findAllByText(text)).at(-1) as HTMLElement);
const open = (name: string) => act(() => router.push(`/revision?${phone.revisionQuery(name)}`));
const rowOf = (name: string) => getRevisionRow(phone.db, phone.interviewOf(name).draft_id);
const sync = () => syncQueuedRevisions(phone.userId, phone.db, new Set([PRACTICE.projects.tree.projectId]));
const type = async (text: string) =>
  fireEvent.change(await screen.findByLabelText(/family name/), { target: { value: text } });
async function finish(): Promise<void> {
  const menu = screen.getByTestId('form-menu');
  // Locked while a revision is on its way.
  await waitFor(() => expect(menu.getAttribute('aria-disabled')).not.toBe('true'));
  fireEvent.click(menu);
  await press('Finish as incomplete');
  await screen.findByText('Finish as incomplete?');
  await press('Finish as incomplete');
}
const left = () => waitFor(() => expect(screen.queryByTestId('revision-form-area')).toBeNull());
async function breakStore(): Promise<() => Promise<void>> {
  const trigger = "CREATE TRIGGER broken BEFORE UPDATE ON revision_drafts BEGIN SELECT RAISE(ABORT, 'disk error'); END";
  await phone.db.execAsync(trigger);
  return () => phone.db.execAsync('DROP TRIGGER broken');
}

test('a revision is queued only after its answers were saved, and keeps the day of the interview', async () => {
  const before = JSON.parse(phone.interviewOf(submitted).answers_json);
  open(submitted);
  await press('Add more information');
  const mend = await breakStore();
  await type('Misal');
  await finish();
  await screen.findByText('Retry revision');
  expect(await rowOf(submitted)).toMatchObject({ state: 'editing' });
  expect(await act(() => app().lockNow())).toBe(false);
  act(() => router.back());
  await press('Stay');

  await mend();
  await finish();
  await left();
  expect(await sync()).toMatchObject({ sent: 1 });
  expect(JSON.parse(phone.interviewOf(submitted).answers_json)).toMatchObject({ ...before, Id10018: 'Misal' });
});

test('a recording is called safe on the server', async () => {
  const { draft_id, answers_json } = phone.interviewOf(submitted);
  const Id10476_audio = { id: 'a', uri: 'vir-ur-attachment:a', name: 'a.wav', mimeType: 'audio/wav' };
  const draft = phone.server.state.drafts.get(draft_id);
  Object.assign(draft ?? {}, { answers_json: JSON.stringify({ ...JSON.parse(answers_json), Id10476_audio }) });
  Object.assign(draft?.form ?? {}, { currentSection: 'narrat' });
  open(submitted);
  await screen.findByText('Saved on server');
  expect(screen.queryByText(/could not be loaded/)).toBeNull();
});

test('a correction that a supervisor makes meanwhile stays, and so do the own changes', async () => {
  const interview = phone.interviewOf(submitted);
  const correct = (changes: Answers) => correctOnServer(phone.server.state, interview, changes);
  open(submitted);
  await screen.findByLabelText(/family name/);
  act(() => router.back());
  await left();
  correct({ Id10018: 'Corrected' });
  open(submitted);
  await screen.findByDisplayValue('Corrected');

  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  correct({ Id10017: 'Savita', Id10018: 'Corrected again' });
  expect(await sync()).toMatchObject({ sent: 0, attentionIds: [interview.draft_id] });
  open(submitted);
  await screen.findByText(/^This interview was corrected after you began/);
  shown.length = 0;
  await press('Revise');
  await waitFor(() =>
    expect(shown).toMatchObject([{ kind: 'alert', message: expect.stringMatching(/family name\?$/) }]),
  );
  const told = shown[0];
  act(() => void (told?.kind === 'alert' && told.buttons[0]?.onPress?.()));
  await screen.findByDisplayValue('Misal');
  await press('Add more information');
  await finish();
  await left();
  expect(await sync()).toMatchObject({ sent: 1 });
  expect(answersOnServer(interview)).toMatchObject({ Id10017: 'Savita', Id10018: 'Misal' });
});

test('a revision of a project that is taken away meanwhile is saved, and queued', async () => {
  open(submitted);
  await press('Add more information');
  const { state } = phone.server;
  Object.assign(state.users.get(phone.userId) ?? {}, { grants: [] });
  await act(() => refreshReferenceData(phone.userId, phone.db, { force: true }).catch(() => {}));
  await type('Misal');
  await finish();
  await left();
  expect(await rowOf(submitted)).toMatchObject({ state: 'ready', envelope: { data: { Id10018: 'Misal' } } });
});

test('what others corrected too is named in the language of the interview', async () => {
  const interview = phone.interviewOf(submitted);
  open(submitted);
  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  correctOnServer(phone.server.state, interview, { Id10018: 'Corrected' });
  Object.assign(phone.server.state.drafts.get(interview.draft_id)?.form ?? {}, { locale: 'hi' });
  await sync();
  shown.length = 0;
  open(submitted);
  await press('Revise');
  await waitFor(() => expect(shown).toMatchObject([{ kind: 'alert', message: expect.stringContaining('सरनेम') }]));
});

test('what the server has against a revision is told where it can be revised', async () => {
  open(submitted);
  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  phone.server.misbehave({ path: '*/revisions', status: 422, code: 'invalid_interview' });
  await sync();
  const refusal = new ApiError(422, 'invalid_interview', undefined, undefined, { error: 'No date of death' });
  await noteSendError(phone.db, phone.interviewOf(submitted).draft_id, refusal);
  open(submitted);
  await screen.findByText('Not accepted: No date of death');
});

test('a partial interview that stays partial cannot be reported as finished', async () => {
  open(stuck);
  await press('Finish a partially completed interview');
  await screen.findByLabelText(/family name/);
  await finish();
  await screen.findByText('Choose one of the listed reasons before submitting.');
  await press('Correct an interviewer entry');
  await finish();
  await left();
  expect(await rowOf(stuck)).toMatchObject({ state: 'ready', reason_code: 'interviewer_correction' });
});

test('a refused revision says why, can be revised again, and does not keep the phone unlocked', async () => {
  open(coded);
  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  await sync();

  open(coded);
  await screen.findByText(/^This interview is locked/);
  await press('Revise');
  await screen.findByDisplayValue('Misal');
  await press('Add more information');
  await finish();
  await left();
  await sync();

  open(coded);
  await screen.findByText(/^This interview is locked/);
  await act(() => app().lockNow());
  expect(isUnlocked(phone.userId)).toBe(false);
});

test('a revision whose case was closed by mistake is sent once the case is open again', async () => {
  const death = phone.deathOf(submitted);
  const { state } = death;
  open(submitted);
  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  death.state = 'cancelled';
  await sync();
  death.state = state;

  open(submitted);
  await screen.findByText(/^This case was closed/);
  await press('Revise');
  await screen.findByDisplayValue('Misal');
  await press('Add more information');
  await finish();
  await left();
  await sync();
  expect(await rowOf(submitted)).toBeNull();
  expect(answersOnServer(phone.interviewOf(submitted)).Id10018).toBe('Misal');
});

test('a revision that was refused without a known reason can be tried again', async () => {
  open(submitted);
  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  phone.server.misbehave({ path: '*/revisions', status: 409, code: 'conflict' });
  await sync();
  open(submitted);
  await screen.findByText('Retry revision');
  await press('Revise');
  await screen.findByDisplayValue('Misal');
});

test('a refused revision is discarded after a question, and the interview can be revised anew', async () => {
  open(coded);
  await press('Add more information');
  await type('Misal');
  await finish();
  await left();
  await sync();
  open(coded);
  await press('Discard');
  expect(await rowOf(coded)).not.toBeNull();
  const question = shown.at(-1);
  if (question?.kind === 'alert') act(() => question.buttons.at(-1)?.onPress?.());
  await waitFor(async () => expect(await rowOf(coded)).toBeNull());
  open(coded);
  await screen.findByText(phone.deathOf(coded).fields.deceased_name ?? '');
});
