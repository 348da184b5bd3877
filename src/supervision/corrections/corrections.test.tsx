import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { router } from 'expo-router';
import { PRACTICE } from '../../../practice-server/accounts';
import type { AppState } from '../../app-state/appState';
import { IDLE_LOCK_MS } from '../../app-state/autoLock';
import { shown } from '../../platform/dialogs.node';
import { openApp } from '../../testing/testApp';
import { answersOnServer, correctOnServer } from '../../testing/testCorrection';
import { type SupervisedPhone, signInAmongCases } from '../../testing/testSupervision';
import { SupervisorDeathEdit } from './SupervisorDeathEdit';
import { SupervisorRevision } from './SupervisorRevision';

const { submitted, coded, overdue } = PRACTICE.supervised;
const pages = {
  index: () => <p>Profiles</p>,
  supervision: () => <p>Cases</p>,
  'supervisor-revision': SupervisorRevision,
  register: SupervisorDeathEdit,
};

let phone: SupervisedPhone;
let app: () => AppState;
beforeEach(async () => {
  phone = await signInAmongCases(PRACTICE.supervisor);
  app = await openApp(pages, '/supervision');
});
afterEach(() => phone.end());

const press = async (text: string) => fireEvent.click((await screen.findAllByText(text)).at(-1) as HTMLElement);
const type = async (label: string | RegExp, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } });
const left = () => waitFor(() => expect(router.canGoBack()).toBe(false));

describe('an interview', () => {
  const open = (name: string) => act(() => router.push(`/supervisor-revision?${phone.revisionQuery(name)}`));
  async function openSubmitted(): Promise<void> {
    open(submitted);
    await screen.findByDisplayValue('Drishtant');
  }
  async function finish(): Promise<void> {
    const menu = screen.getByTestId('form-menu');
    // Locked while a revision is on its way.
    await waitFor(() => expect(menu.getAttribute('aria-disabled')).not.toBe('true'));
    fireEvent.click(menu);
    await press('Finish as incomplete');
    await screen.findByText('Finish as incomplete?');
    await press('Finish as incomplete');
  }

  test('is left at once when it was only opened, and after a question when it was changed', async () => {
    await openSubmitted();
    act(() => router.back());
    await left();
    await openSubmitted();
    await type(/family name/, 'Misal');
    act(() => router.back());
    await press('Leave anyway');
    await left();
    expect(phone.asked('/revisions')).toBe(0);
  });

  test('stays open when the way back closes the preview of its answers', async () => {
    await openSubmitted();
    fireEvent.click(screen.getByTestId('form-menu'));
    await press('Preview answers');
    await waitFor(() => expect(screen.queryByDisplayValue('Drishtant')).toBeNull());
    act(() => router.back());
    await screen.findByDisplayValue('Drishtant');
  });

  test('keeps the phone unlocked while it is typed in', async () => {
    await openSubmitted();
    const timers = vi.spyOn(globalThis, 'setTimeout');
    onTestFinished(() => timers.mockRestore());
    await type(/family name/, 'Misal');
    await waitFor(() => expect(timers).toHaveBeenCalledWith(expect.anything(), IDLE_LOCK_MS));
  });

  test('outlasts maintenance and a lost reply, and is stored once', async () => {
    await openSubmitted();
    await type(/family name/, 'Misal');
    phone.server.misbehave({ path: '*/revisions', status: 403, code: 'maintenance' });
    await finish();
    await screen.findByText(/^Retry revision\s+The server is/);
    phone.server.misbehave({ path: '*/revisions', drop: 'after' });
    await finish();
    await screen.findByText(/Could not reach the server/);
    await finish();
    await left();
    const { versions, answers_json } = phone.interviewOf(submitted);
    expect(versions.map(({ reason_code }) => reason_code)).toEqual([null, 'supervisor_correction']);
    expect(JSON.parse(answers_json)).toMatchObject({ Id10018: 'Misal' });
  });

  test('keeps what others correct meanwhile, and the own changes', async () => {
    const interview = phone.interviewOf(submitted);
    await openSubmitted();
    await type(/family name/, 'Misal');
    correctOnServer(phone.server.state, interview, { Id10017: 'Savita', Id10018: 'Corrected' });
    shown.length = 0;
    await finish();
    await screen.findByDisplayValue('Savita');
    const message = expect.stringMatching(/^This interview was corrected after you opened it.*\n.*family name\?$/);
    expect(shown).toMatchObject([{ kind: 'alert', message }]);
    expect(phone.asked('/revisions')).toBe(0);
    await finish();
    await left();
    expect(answersOnServer(interview)).toMatchObject({ Id10017: 'Savita', Id10018: 'Misal' });
  });

  test('is called unsaved while it is changed, and lost after a lock', async () => {
    const lock = () => act(() => app().lockNow());
    const saveState = () => screen.getByTestId('save-state').getAttribute('aria-label');
    await openSubmitted();
    shown.length = 0;
    await type(/family name/, 'Misal');
    await waitFor(() => expect(saveState()).toBe('Not saved'));
    expect(await lock()).toBe(true);
    await left();
    expect(shown).toMatchObject([{ kind: 'alert', message: expect.stringMatching(/so they are lost/) }]);
  });

  test('keeps its cause of death when nothing was changed', async () => {
    const interview = phone.interviewOf(coded);
    const cause = interview.work.coder.final;
    // Cleared, although the registration knows it.
    correctOnServer(phone.server.state, interview, { Id10018: undefined });
    const { form } = phone.server.state.drafts.get(interview.draft_id) ?? {};
    Object.assign(form ?? {}, { currentSection: 'tamsel_outcome' });
    open(coded);
    await press('Complete');
    await left();
    expect(phone.asked('/revisions')).toBe(1);
    expect([cause !== null, phone.interviewOf(coded).work.coder.final]).toEqual([true, cause]);
  });
});

describe('a death', () => {
  async function open(deathId: string): Promise<void> {
    act(() => router.push(`/register?userId=${phone.userId}&deathId=${deathId}&by=supervisor`));
    await screen.findByText('Save');
  }

  test("needs consent for new informant details, and is reloaded after somebody else's change", async () => {
    const death = phone.deathOf(overdue);
    const informant = death.fields.informant_name ?? '';
    await open(death.death_id);
    await type('Informant name', 'Somebody Else');
    await screen.findByText('Respondent agrees');
    await press('Save');
    await screen.findByText(/^Record the respondent's consent/);
    await press('Respondent refuses');
    await screen.findByDisplayValue(informant);

    Object.assign(death, {
      updated_at: new Date().toISOString(),
      fields: { ...death.fields, place_of_death: 'Clinic' },
    });
    await type('Name of the deceased', 'Natha Drishtant');
    await press('Save');
    await screen.findByText(/^This report changed/);
    await screen.findByDisplayValue('Clinic');
    await type('Name of the deceased', 'Natha Drishtant ');
    await press('Save');
    await left();
    expect(death.fields).toMatchObject({ deceased_name: 'Natha Drishtant', informant_name: informant });
  });

  test('is not called forbidden because the server was under maintenance', async () => {
    await open(phone.deathOf(overdue).death_id);
    await type('Name of the deceased', 'Natha Drishtant');
    phone.server.misbehave({ path: '*/deaths/*', status: 403, code: 'maintenance' });
    await press('Save');
    await screen.findByText(/^The server is unavailable/);
  });

  test("stays open with a warning when another case has its number, and locks once it can't be edited", async () => {
    const [first, second] = [...phone.server.state.deaths.values()];
    if (!first || !second) throw new Error('too few deaths');
    first.identifiers = { HH: '1204' };
    await open(second.death_id);
    await type('Household number', '1204');
    await press('Save');
    await screen.findByText(`1204 also belongs to ${first.unique_id}.`);
    await press('Edit');
    second.state = 'submitted';
    await type('Household number', '1205');
    await press('Save');
    await screen.findByText('This death report can no longer be edited.');
    expect(screen.queryByText('Save')).toBeNull();
    expect(second.identifiers).toEqual({ HH: '1204' });
  });
});
