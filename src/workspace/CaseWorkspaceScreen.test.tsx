import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { WorkspaceMode, WorkspaceRecord } from '../coding/contracts/workspace';
import { createWorkspaceApi } from '../coding/workspaceApi';
import { ApiError, SignInRequiredError } from '../model/errors';
import { setLifecycle } from '../platform/lifecycle.node';
import { forgetEntries } from '../store/drafts/caseEntries';
import { testCategory, testNavEntry, testWorkspace } from '../testing/testWorkspace';
import { CaseWorkspaceScreen, type CaseWorkspaceScreenProps, type RenderDoris } from './CaseWorkspaceScreen';

const categories = [testNavEntry('fever'), testNavEntry('papers', 'attachments'), testNavEntry('vacodassessment')];
const options = [0, 7].map((value) => ({ value, label: `${value} points` }));
const narrative_qa = { fields: [{ key: 'length', label: 'Length', options }], max_score: 7, saved: null };

const button = (name: string) => screen.getByRole('button', { name });
const press = (name: string) => fireEvent.click(button(name));
const isBlocked = () => button('Next').hasAttribute('disabled');
const noteField = () => screen.getByPlaceholderText<HTMLTextAreaElement>('Private note');

function goTo(category: string) {
  press('Show section names');
  press(category);
}

afterEach(() => {
  setLifecycle('active');
  forgetEntries({});
});

/** Opens a case. `replies` is keyed by the last segment of a request's path, and can be changed at any time. */
function openCase(
  changes: Partial<WorkspaceRecord> = {},
  props: Partial<CaseWorkspaceScreenProps> = {},
  mode: WorkspaceMode = 'coding',
) {
  const replies: Record<string, (body: unknown, query: string) => unknown> = {
    workspace: () => testWorkspace({ categories, ...changes }),
    smartva: () => ({ va_sid: 's1', status: 'not_requested', can_run: false }),
    note: (body) => ({ va_sid: 's1', content: null, updated_at: null, ...(body as object) }),
    ...Object.fromEntries(categories.map(({ code }) => [code, () => testCategory(code)])),
  };
  const api = createWorkspaceApi(async (path, options) => {
    const [route = '', query = ''] = path.split('?');
    await Promise.resolve();
    return replies[route.split('/').at(-1) ?? '']?.(options?.json, query);
  });
  const onExit = vi.fn();
  const page = (refreshKey: number) => (
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <CaseWorkspaceScreen
        identity={{ vaSid: 's1', mode }}
        api={api}
        owner={{ userId: '1001', role: mode }}
        onExit={onExit}
        refreshKey={refreshKey}
        {...props}
      />
    </SafeAreaInsetsContext>
  );
  const { rerender } = render(page(0));
  let reloads = 0;
  /** Reloads the case in place, and waits until that shows. */
  async function reload(next: Partial<WorkspaceRecord> = changes) {
    const instance_name = `Reload ${++reloads}`;
    replies.workspace = () => testWorkspace({ categories, ...next }, { instance_name });
    rerender(page(reloads));
    await screen.findByText(instance_name);
  }
  return { replies, onExit, reload };
}

const refuse = (status: number) => () => Promise.reject(new ApiError(status));

test('of two categories chosen quickly only the second counts', async () => {
  const { replies, onExit } = openCase();
  await screen.findByText('Question on fever');
  const slow = Promise.withResolvers();
  replies.papers = () => slow.promise;
  goTo('papers');
  goTo('vacodassessment');
  await screen.findByText('DORIS coding editor is not available.');
  await act(async () => slow.reject(new ApiError(403)));
  screen.getByText('Question on vacodassessment');
  expect(onExit).not.toHaveBeenCalled();
});

test('a 403 clears the case and leads back once', async () => {
  const { replies, onExit } = openCase();
  replies.fever = refuse(403);
  replies.note = refuse(403);
  await screen.findByText('Your case allocation is no longer active.');
  expect([screen.queryByText('Case 1'), onExit.mock.calls.length]).toEqual([null, 1]);
});

test('a reply that breaks its contract is reported, changes nothing, and can be tried again', async () => {
  const { replies } = openCase();
  await screen.findByText('Question on fever');
  replies.fever = () => ({ code: 'fever' });
  goTo('fever');
  expect((await screen.findByRole('alert')).textContent).toContain('Something went wrong');
  screen.getByText('Question on fever');
  replies.fever = () => testCategory('fever');
  goTo('fever');
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
});

test('in the background nothing of the case shows; on return the same category does', async () => {
  openCase({}, { section: 'papers' });
  await screen.findByText('Question on papers');
  press('Next');
  await screen.findByText('Question on vacodassessment');
  act(() => setLifecycle('background'));
  expect(document.body.textContent).toBe('Case workspaceBackLoading case…');
  act(() => setLifecycle('active'));
  await screen.findByText('Question on vacodassessment');
});

test('a reload keeps grades and the note that are being entered; a changed record replaces the grades', async () => {
  const { reload } = openCase({ narrative_qa }, { section: 'papers' });
  fireEvent.click(await screen.findByRole('radio', { name: '7 points' }));
  fireEvent.change(await screen.findByPlaceholderText('Private note'), { target: { value: 'Unsaved' } });
  await reload();
  screen.getByText('Score: 7 / 7 · Good');
  await reload({
    narrative_qa: { ...narrative_qa, saved: { values: {}, cannot_grade: true, score: 0, rating: 'Cannot Grade' } },
  });
  screen.getByText('Score: 0 / 7 · Cannot Grade');
  expect(noteField().value).toBe('Unsaved');
});

test('a narrative that can be graded after all has no grades yet', async () => {
  const saved = { values: { length: 0 }, cannot_grade: true, score: 0, rating: 'Cannot Grade' } as const;
  openCase({ narrative_qa: { ...narrative_qa, saved } }, { section: 'papers' });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Cannot grade' }));
  screen.getByText('Score: — / 7 · Not Assessed');
});

test('a reload that brings the saved choices in another order keeps what is being entered', async () => {
  const delay = { delay_level: 'reaching', title: 'Reaching care' };
  const reasons = ['far', 'cost'].map((option_code) => ({ option_code, label: option_code, description: '' }));
  const chosen = reasons.map(({ option_code }) => ({ delay_level: delay.delay_level, option_code }));
  const delays = (selected_options: typeof chosen) => ({
    categories: [testNavEntry('social_autopsy')],
    social_autopsy: { questions: [{ ...delay, options: reasons }], saved: { selected_options, remark: null } },
  });
  const { replies, reload } = openCase(delays(chosen));
  replies.social_autopsy = () => testCategory('social_autopsy');
  fireEvent.change(await screen.findByPlaceholderText('Remark'), { target: { value: 'No road' } });
  await reload(delays(chosen.toReversed()));
  screen.getByDisplayValue('No road');
});

test('the way on opens when the grading is saved, and a failed save says so even across a reload', async () => {
  const { replies, reload } = openCase({ narrative_qa }, { section: 'papers' });
  replies.papers = () => testCategory('papers', { blocked_by: ['narrative_qa'] });
  await screen.findByText('Complete the Narrative Quality Assessment before proceeding.');
  fireEvent.click(screen.getByRole('radio', { name: '0 points' }));
  const slow = Promise.withResolvers();
  replies['narrative-qa'] = () => slow.promise;
  press('Save narrative quality');
  await reload();
  await act(async () => slow.reject(new TypeError('offline')));
  await screen.findByText(/^Could not reach the server/);
  expect(isBlocked()).toBe(true);

  const save = vi.fn(() => ({}));
  replies['narrative-qa'] = save;
  replies.papers = () => testCategory('papers');
  press('Save narrative quality');
  await waitFor(() => expect(isBlocked()).toBe(false));
  expect(save).toHaveBeenCalledWith({ cannot_grade: false, length: 0, va_actiontype: 'varesumecoding' }, '');
});

test('a saved reason for a delay that is no longer offered is not sent again', async () => {
  const delay_level = 'reaching';
  const reasons = ['far', 'none'].map((option_code) => ({ option_code, label: option_code, description: '' }));
  const saved = { selected_options: [{ delay_level, option_code: 'gone' }], remark: null };
  const social_autopsy = { questions: [{ delay_level, title: 'Reaching care', options: reasons }], saved };
  const { replies } = openCase({ categories: [testNavEntry('social_autopsy')], social_autopsy });
  replies.social_autopsy = () => testCategory('social_autopsy');
  const save = vi.fn(() => ({}));
  replies['social-autopsy'] = save;
  fireEvent.click(await screen.findByRole('checkbox', { name: 'far' }));
  press('Save social autopsy');
  const selected_options = [{ delay_level, option_code: 'far' }];
  await waitFor(() => expect(save).toHaveBeenCalledWith(expect.objectContaining({ selected_options }), ''));
});

test('a note needs a text, and keeps what is typed while it is being saved', async () => {
  const { replies } = openCase();
  await screen.findByPlaceholderText('Private note');
  press('Notes');
  press('Save private note');
  screen.getByText('Enter a note before saving.');
  const slow = Promise.withResolvers();
  replies.note = () => slow.promise;
  fireEvent.change(noteField(), { target: { value: 'Ask' } });
  press('Save private note');
  fireEvent.change(noteField(), { target: { value: 'Ask again' } });
  slow.resolve({ va_sid: 's1', content: 'Ask', updated_at: '2026-03-02T08:00:00Z' });
  await screen.findByText(/^Saved 2 Mar/);
  expect(noteField().value).toBe('Ask again');
});

test("an earlier step's editor can neither send nor end the case", async () => {
  const renderDoris = vi.fn<RenderDoris>(() => null);
  const assertIcd11DorisEnabled = () => Promise.reject(new Error('icd11_doris_disabled'));
  const { onExit, reload } = openCase({}, { section: 'vacodassessment', renderDoris, assertIcd11DorisEnabled });
  await screen.findByText('Question on vacodassessment');
  const [, , earlierDone, earlierApi] = renderDoris.mock.lastCall ?? [];
  await reload();
  await expect(earlierApi?.saveInitial('s1', {})).rejects.toThrow('icd11_doris_disabled');
  await reload({ step: 'final' });
  await expect(earlierApi?.saveInitial('s1', {})).rejects.toThrow('workspace_stale');
  earlierDone?.();
  expect(onExit).not.toHaveBeenCalled();
  renderDoris.mock.lastCall?.[2]();
  expect(onExit).toHaveBeenCalledTimes(1);
});

test('with ICD-11 switched off a case is refused for coding', async () => {
  openCase({}, { icd11DorisEnabled: false });
  await screen.findByText('Enable coding in Settings to open this case.');
  expect(screen.queryByText('Case 1')).toBeNull();
});

test('a reader pages through the history, and a retry asks for the page that failed', async () => {
  const { replies } = openCase({ step: 'view' }, { icd11DorisEnabled: false }, 'view');
  const page = (current_state: string, next_cursor: string | null) => {
    const event = { event_id: current_state, transition_id: 't', previous_state: null, current_state };
    const actor = { actor_kind: 'user', actor_role: null, transition_reason: null, event_created_at: '' };
    return { va_sid: 's1', limit: 50, next_cursor, events: [{ ...event, ...actor }] };
  };
  replies.s1 = (_, query) => (query.includes('cursor') ? refuse(500)() : page('coder_finalized', 'older'));
  await screen.findByText('Start → Coder finalized');
  press('Load older events');
  const retry = await screen.findByRole('button', { name: 'Retry workflow history' });
  replies.s1 = (_, query) => page(query.includes('cursor=older') ? 'smartva_pending' : 'wrong', null);
  fireEvent.click(retry);
  await screen.findByText('Start → SmartVA pending');
  button('Latest events');
  expect(screen.queryByRole('button', { name: /Load older events|Notes/ })).toBeNull();
});

test.each([
  [new ApiError(404, 'not_found'), /^The COD form is not available/],
  [new ApiError(404, 'redirected_response'), /^The server is unavailable/],
  [new SignInRequiredError(), /^Sign in again/],
])('a reader is told why there is no COD form: %s', async (refusal, text) => {
  const facts = { ...testWorkspace().case, certificate_available: true };
  const { replies } = openCase({ step: 'view', case: facts }, {}, 'view');
  replies.certificate = () => Promise.reject(refusal);
  fireEvent.click(await screen.findByRole('button', { name: 'COD form (PDF)' }));
  await screen.findByText(text);
});
