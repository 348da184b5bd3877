import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { WorkspaceRecord } from '../coding/contracts/workspace';
import { createWorkspaceApi } from '../coding/workspaceApi';
import { ToastProvider } from '../kit/toasts';
import type { JsonValue } from '../lib/check';
import { ApiError, NetworkError } from '../model/errors';
import { setLifecycle } from '../platform/lifecycle.node';
import { ErrorCode } from '../server/errorCodes';
import { forgetEntries } from '../store/drafts/caseEntries';
import { type TestCase, takeTestCase } from '../testing/testCase';
import { CaseWorkspaceScreen } from './CaseWorkspaceScreen';
import { DorisPanel } from './certificate/DorisPanel';

const RESTORED = 'Unsaved draft restored.';
const CAUSE = 'vacodassessment';
const PERHAPS_SAVED = /may have been saved: look among your finished cases\.$/;

const control = <Element extends HTMLElement = HTMLInputElement>(label: string | RegExp) =>
  screen.getByLabelText<Element>(label);
const press = (label: string | RegExp) => fireEvent.click(control(label));
const type = (label: string, value: string) => fireEvent.change(control(label), { target: { value } });
/** A failure is told a moment before the button can be pressed again. */
async function saveAgain() {
  await waitFor(() => expect(control('Save final assessment').hasAttribute('disabled')).toBe(false));
  press('Save final assessment');
}
async function pick(label: string, query: string, result: RegExp) {
  fireEvent.change(await screen.findByLabelText(label), { target: { value: query } });
  fireEvent.click(await screen.findByLabelText(result));
}

let coding: TestCase;
afterEach(() => {
  cleanup();
  setLifecycle('active');
  forgetEntries({});
});

/** As a host does with each visit: every one has an API and a transport of its own. */
function show({ section = CAUSE, userId = '1001', Part1 = [] as JsonValue[] } = {}) {
  const { request, identity } = coding;
  const transport: typeof request = async (path, options) => {
    const reply = await request(path, options);
    const { step, doris } = reply as Partial<WorkspaceRecord>;
    if (step === 'initial' && doris && Part1.length > 0) doris.initial_certificate = { Part1 };
    return reply;
  };
  const onExit = vi.fn();
  render(
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <ToastProvider>
        <CaseWorkspaceScreen
          identity={identity}
          api={createWorkspaceApi(transport)}
          owner={{ userId, role: 'coding' }}
          section={section}
          onExit={onExit}
          renderDoris={(workspace, onSaved, onDone, api) => (
            <DorisPanel {...{ workspace, identity, onSaved, onDone, api }} request={transport} />
          )}
        />
      </ToastProvider>
    </SafeAreaInsetsContext>,
  );
  return onExit;
}

/** Back to the queue, and "Resume case". */
function visitAgain(options?: Parameters<typeof show>[0]) {
  cleanup();
  return show(options);
}

function lookElsewhere() {
  act(() => setLifecycle('background'));
  act(() => setLifecycle('active'));
}

const assessment = { immediate_cod: 'B54', conclusive_cod: 'B54', other_conditions: '', remark: '' };

test.each([
  ['a look at another app', lookElsewhere],
  ['Back and Resume', () => void visitAgain()],
])('after %s a recode saves the cause that is on screen', async (_, leave) => {
  coding = await takeTestCase('COAST');
  await coding.desk.saveFinal(coding.identity.vaSid, assessment);
  await coding.desk.recode(coding.identity.vaSid);
  show();
  fireEvent.change(await screen.findByLabelText('Underlying cause'), { target: { value: '' } });
  await pick('Underlying cause', 'pneumonia', /^J18\.9/);
  type('Remarks', 'Seen at home');
  expect(screen.queryByText(RESTORED)).toBeNull();
  leave();
  await screen.findByText(RESTORED);
  expect(control('Underlying cause').value).toMatch(/^J18\.9 ./);
  press('Save final assessment');
  await screen.findByText('Cause of death saved.');
  expect(coding.work()?.coder.final).toMatchObject({ conclusive_cod: 'J18.9', remark: 'Seen at home' });
});

test('a certificate, also its sections beside the causes, and the reason for not coding the case come back', async () => {
  coding = await takeTestCase('RIVER');
  show();
  await screen.findByLabelText('Process current certificate');
  press('Was an autopsy requested?*: No');
  press('Not-codeable reason: Other');
  type('Other not-codeable reason', 'Wrong person');
  visitAgain();
  expect((await screen.findByLabelText('Was an autopsy requested?*: No')).getAttribute('aria-checked')).toBe('true');
  expect(control('Other not-codeable reason').value).toBe('Wrong person');
  expect(screen.getAllByText(RESTORED)).toHaveLength(2);
});

test('grades, delays and the note come back until they are saved, and only to the user who entered them', async () => {
  coding = await takeTestCase('HILLS');
  const papers = 'vanarrationanddocuments';
  const delays = 'social_autopsy';
  const remark = 'Social autopsy remark';
  show({ section: papers });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Cannot grade' }));
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  press('Notes');
  visitAgain({ section: delays });
  fireEvent.change(await screen.findByLabelText(remark), { target: { value: 'No road' } });

  visitAgain({ section: delays, userId: '1002' });
  await screen.findByLabelText(remark);
  await screen.findByLabelText('Private note');
  expect([control(remark).value, control('Private note').value]).toEqual(['', '']);
  expect(screen.queryByText(RESTORED)).toBeNull();

  visitAgain({ section: delays });
  await screen.findByLabelText(remark);
  await screen.findByLabelText('Private note');
  expect([control(remark).value, control('Private note').value]).toEqual(['No road', 'Ask the son']);
  expect(screen.getAllByText(RESTORED)).toHaveLength(2);
  control('Hide Notes');
  press('Save private note');
  await screen.findByText(/^Saved /);

  visitAgain({ section: papers });
  await screen.findByText(/Cannot Grade$/);
  const answer = coding.holdNext('/narrative-qa');
  press('Save narrative quality');
  // The reload after the save would undo another grade.
  await waitFor(() => expect(screen.getByRole('checkbox', { name: 'Cannot grade' }).closest('[inert]')).not.toBeNull());
  await act(answer);
  await waitFor(() => expect(coding.work()?.coder.narrative_qa).toBeTruthy());
  visitAgain({ section: papers });
  await screen.findByText(/Cannot Grade$/);
  await screen.findByLabelText('Private note');
  expect(screen.queryByText(RESTORED)).toBeNull();
});

const PAPERS = 'vanarrationanddocuments';

test.each([
  [
    'another category',
    async () => {
      press('Previous');
      await waitFor(() => expect(screen.queryByLabelText('Save narrative quality')).toBeNull());
      press('Next');
    },
  ],
  ['another app', lookElsewhere],
  ['the queue', () => void visitAgain({ section: PAPERS })],
])('no grade is entered in vain before the reply to a save, also after a look at %s', async (_, leave) => {
  coding = await takeTestCase('HILLS');
  show({ section: PAPERS });
  const grade = () => screen.findByRole('checkbox', { name: 'Cannot grade' });
  fireEvent.click(await grade());
  const answer = coding.holdNext('/narrative-qa');
  press('Save narrative quality');
  await leave();
  expect((await grade()).closest('[inert]')).not.toBeNull();
  await act(answer);
  await waitFor(async () => expect((await grade()).closest('[inert]')).toBeNull());
  expect(screen.queryByText(RESTORED)).toBeNull();
});

test('a new allocation starts afresh', async () => {
  coding = await takeTestCase('PLAINS');
  const { desk, identity } = coding;
  show();
  await pick('Immediate Cause of Death', '1G40', /^1G40/);
  cleanup();
  await desk.releaseCoding();
  await new Promise((resolve) => setTimeout(resolve, 5));
  await desk.allocateCoding(identity.vaSid, 'PLAINS');
  show();
  await pick('Immediate Cause of Death', 'CA40.Z', /^CA40\.Z/);
  expect(screen.queryByText(RESTORED)).toBeNull();
});

test('a case that could not be loaded can be tried again, also after a look at another app', async () => {
  coding = await takeTestCase('COAST');
  coding.failNext('/workspace', new NetworkError());
  show();
  press(await screen.findByLabelText('Try again').then(() => 'Try again'));
  await screen.findByLabelText('Underlying cause');
  coding.failNext('/workspace', new NetworkError());
  lookElsewhere();
  press(await screen.findByLabelText('Try again').then(() => 'Try again'));
  await screen.findByLabelText('Underlying cause');
});

const LOST_STEP = 'Step 1 is saved, but the next step could not be loaded.';
const SAVE_STEP_1 = /^Save (Assessment|Step 1)$/;
const STEP_1_FIELD = /^(Antecedent Cause of Death|Part I line 1 interval)$/;
const STEP_2 = /^(Cause of Death Ascertainment - Step 2|Saved Step 1 choice: CA40\.Z)$/;

/** Takes a case whose Step 1 is ready to be saved. */
async function showStep1(projectId: string) {
  coding = await takeTestCase(projectId);
  const { desk, identity } = coding;
  if (projectId === 'PLAINS') {
    await desk.saveNarrativeQuality(identity.vaSid, { cannot_grade: true });
    show();
    await pick('Immediate Cause of Death', '1G40', /^1G40/);
    await pick('Antecedent Cause of Death', 'CA40.Z', /^CA40\.Z/);
    return;
  }
  const { item } = await desk.getDorisCodeInfo(identity.vaSid, 'CA40.Z');
  show({ Part1: [{ Conditions: [{ Text: item.title, Code: item.code, LinearizationURI: item.uri }] }] });
  fireEvent.click(await screen.findByLabelText('Process current certificate'));
  fireEvent.click(await screen.findByLabelText(/^Use DORIS result/));
  await screen.findByTestId('selected-cause-layout');
}

describe.each(['PLAINS', 'RIVER'])('Step 1 in %s', (projectId) => {
  test('is saved although the next step could not be loaded: that is told, and leads on', async () => {
    await showStep1(projectId);
    coding.failNext('/workspace', new NetworkError());
    press(SAVE_STEP_1);
    await screen.findByText(LOST_STEP);
    expect(control(SAVE_STEP_1).hasAttribute('disabled')).toBe(true);
    // Whatever was entered now would go when the next step comes.
    expect(control(STEP_1_FIELD).closest('[inert]')).not.toBeNull();
    fireEvent.click(screen.getAllByLabelText('Try again').at(-1) as HTMLElement);
    await screen.findByText(STEP_2);
    expect([screen.queryByText(LOST_STEP), screen.queryByText(RESTORED)]).toEqual([null, null]);
  });

  test('leads on when it was taken and only the reply was lost', async () => {
    await showStep1(projectId);
    coding.loseNextReply('/initial/');
    press(SAVE_STEP_1);
    await screen.findByText(STEP_2);
  });

  test.each(['before', 'after'])(
    'takes no entries while it is being saved, also when the reply comes %s the coder is back from another category',
    async (moment) => {
      await showStep1(projectId);
      const answer = coding.holdNext('/initial/');
      press(SAVE_STEP_1);
      press('Previous');
      await waitFor(() => expect(screen.queryByLabelText(SAVE_STEP_1)).toBeNull());
      if (moment === 'before') await act(answer);
      press('Next');
      const field = await screen.findByLabelText(STEP_1_FIELD);
      expect(field.closest('[inert]')).not.toBeNull();
      if (moment === 'after') await act(answer);
      await screen.findByText(STEP_2);
      expect(screen.queryByText(RESTORED)).toBeNull();
    },
  );
});

test('the final step has the certificate of a Step 1 that was saved on another device', async () => {
  await showStep1('RIVER');
  press('Was an autopsy requested?*: No');
  const { desk, identity } = coding;
  const { item } = await desk.getDorisCodeInfo(identity.vaSid, '1A00');
  const Part1 = [{ Conditions: [{ Text: item.title, Code: item.code, LinearizationURI: item.uri }] }];
  const processing = await desk.processDoris(identity.vaSid, 'coder', 0, { ICDVersion: 'ICD11', Part1 });
  await desk.saveInitial(identity.vaSid, {
    antecedent_cod: '1A00',
    doris_certificate: processing.certificate,
    doris_result: processing.doris,
    codedit_result: processing.codedit,
    doris_process_token: processing.process_token,
    doris_result_digest: processing.result_digest,
    doris_client_revision: processing.client_revision,
  });
  lookElsewhere();
  await screen.findByText('Saved Step 1 choice: 1A00');
  expect(screen.queryByText(RESTORED)).toBeNull();
});

test.each([true, false])(
  'the final step goes on with a Step 1 that was changed after it was taken: %s',
  async (isChanged) => {
    await showStep1('RIVER');
    coding.loseNextReply('/initial/');
    coding.failNext('/workspace', new NetworkError());
    press(SAVE_STEP_1);
    await screen.findByText(/^Could not reach the server/);
    if (isChanged) press('Was an autopsy requested?*: No');
    lookElsewhere();
    await screen.findByText(STEP_2);
    expect(control('Was an autopsy requested?*: No').getAttribute('aria-checked')).toBe(String(isChanged));
    expect(screen.queryAllByText(RESTORED)).toHaveLength(isChanged ? 1 : 0);
    expect(control('Save final COD').hasAttribute('disabled')).toBe(true);
  },
);

test.each([['before the user is back'], ['after the user is back']])(
  'a final save that ends %s is told as what it is, and nothing is entered in vain',
  async (moment) => {
    coding = await takeTestCase('COAST');
    const onExit = show();
    await pick('Immediate cause', 'pneumonia', /^J18\.9/);
    await pick('Underlying cause', 'malaria', /^B54/);
    const answer = coding.holdNext('/finalize/');
    press('Save final assessment');
    act(() => setLifecycle('background'));
    if (moment.startsWith('before')) await act(answer);
    act(() => setLifecycle('active'));
    if (moment.startsWith('after')) {
      await screen.findByText(RESTORED);
      expect(control('Remarks').closest('[inert]')).not.toBeNull();
      await act(answer);
    }
    await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
    screen.getByText('Cause of death saved.');
    expect(coding.work()?.coder.final).toMatchObject({ conclusive_cod: 'B54' });
  },
);

test('so is one whose reply comes after the server has refused the next category', async () => {
  coding = await takeTestCase('COAST');
  const onExit = show();
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  const answer = coding.holdNext('/finalize/', 'reply');
  press('Save final assessment');
  await waitFor(() => expect(coding.work()?.coder.final).toBeTruthy());
  press('Previous');
  await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
  await act(answer);
  screen.getByText('Cause of death saved.');
});

test.each(['/workspace', '/categories/'])('so is one whose reply comes while %s is loaded again', async (part) => {
  coding = await takeTestCase('COAST');
  show();
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  const answer = coding.holdNext('/finalize/');
  press('Save final assessment');
  await waitFor(() => expect(coding.bodies('/finalize/')).toHaveLength(1));
  const requests = coding.bodies(part).length;
  const open = coding.holdNext(part, 'reply');
  const onExit = visitAgain();
  await waitFor(() => expect(coding.bodies(part)).toHaveLength(requests + 1));
  await act(answer);
  await act(open);
  await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
  screen.getByText('Cause of death saved.');
});

test('the same is told when a note went with it', async () => {
  coding = await takeTestCase('COAST');
  show();
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  press('Notes');
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  const answer = coding.holdNext('/finalize/');
  press('Save final assessment');
  await waitFor(() => expect(coding.bodies('/finalize/')).toHaveLength(1));
  lookElsewhere();
  await screen.findByDisplayValue('Ask the son');
  await act(answer);
  lookElsewhere();
  await screen.findByText('Cause of death saved.');
});

test('a grade that is refused because the case has ended meanwhile does not pass for saved', async () => {
  coding = await takeTestCase('PLAINS');
  const { desk, identity } = coding;
  await desk.saveNarrativeQuality(identity.vaSid, { cannot_grade: true });
  await desk.saveInitial(identity.vaSid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  show();
  await pick('Final Underlying / Antecedent Cause of Death', '1G40', /^1G40/);
  const answer = coding.holdNext('/finalize/');
  press('Save Assessment');
  press('Previous');
  await screen.findByLabelText('Save narrative quality');
  await act(answer);
  press('Save narrative quality');
  await screen.findAllByText('Your case allocation is no longer active.');
  expect(screen.queryByText('Cause of death saved.')).toBeNull();
});

test.each([
  ['the browser sends it again', 'Cause of death saved.'],
  ['the coder saves again', 'Cause of death saved.'],
  ['the coder looks elsewhere', PERHAPS_SAVED],
  ['the coder opens the case again', PERHAPS_SAVED],
  ['the coder changes the remarks and saves again', PERHAPS_SAVED],
  ['the coder writes a note and saves again', PERHAPS_SAVED],
])('a final save whose reply was lost is not told as a loss when %s', async (next, told) => {
  coding = await takeTestCase('COAST');
  let onExit = show();
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  type('Remarks', 'No fever\n');
  coding.loseNextReply('/finalize/', next.startsWith('the browser'));
  press('Save final assessment');
  if (next.startsWith('the coder')) {
    await screen.findByText(/^Could not reach the server/);
    if (next.includes('remarks')) type('Remarks', 'Seen at home');
    if (next.includes('note')) type('Private note', 'Ask the son');
    if (next.endsWith('saves again')) await saveAgain();
    else if (next.endsWith('opens the case again')) onExit = visitAgain();
    else lookElsewhere();
  }
  await screen.findByText(told);
  expect(onExit).toHaveBeenCalledOnce();
});

test.each([ErrorCode.MAINTENANCE, ErrorCode.REDIRECTED_RESPONSE])(
  'a 403 that says nothing of the case, as %s, leaves the work on it',
  async (code) => {
    coding = await takeTestCase('COAST');
    const onExit = show();
    await pick('Immediate cause', 'pneumonia', /^J18\.9/);
    await pick('Underlying cause', 'malaria', /^B54/);
    coding.failNext('/finalize/', new ApiError(403, code));
    press('Save final assessment');
    await saveAgain();
    await screen.findByText('Cause of death saved.');
    expect(onExit).toHaveBeenCalledOnce();
  },
);

test('a note that meets the maintenance of the server is not named as what keeps the case open', async () => {
  coding = await takeTestCase('COAST');
  show();
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  coding.failNext('/note', new ApiError(403, ErrorCode.MAINTENANCE));
  press('Save final assessment');
  await screen.findByText(/^The server is unavailable/);
  expect(coding.bodies('/finalize/')).toEqual([]);
});

test('a recode that was lost is not taken for saved because of the cause that the case had before', async () => {
  coding = await takeTestCase('COAST');
  await coding.desk.saveFinal(coding.identity.vaSid, assessment);
  await coding.desk.recode(coding.identity.vaSid);
  show();
  fireEvent.change(await screen.findByLabelText('Remarks'), { target: { value: 'Seen at home' } });
  await coding.desk.releaseCoding();
  press('Save final assessment');
  await screen.findByText('Your case allocation is no longer active.');
});

test('nor is the same cause with another remark, saved in another tab', async () => {
  coding = await takeTestCase('COAST');
  show();
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  type('Remarks', 'Seen at home');
  await coding.desk.saveFinal(coding.identity.vaSid, assessment);
  press('Save final assessment');
  await screen.findByText('Your case allocation is no longer active.');
});

test.each([
  ['its cause', 'COAST'],
  ['the report that it cannot be coded', 'RIVER'],
])('a note that was typed and not saved goes to the server with %s', async (_, projectId) => {
  coding = await takeTestCase(projectId);
  const onExit = show();
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  if (projectId === 'COAST') {
    await pick('Immediate cause', 'pneumonia', /^J18\.9/);
    await pick('Underlying cause', 'malaria', /^B54/);
    press('Save final assessment');
  } else {
    fireEvent.click(await screen.findByLabelText('Not-codeable reason: No information'));
    press('Submit not-codeable report');
  }
  await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
  expect(Object.values(coding.work()?.notes ?? {})).toEqual([expect.objectContaining({ content: 'Ask the son' })]);
});

test.each([413, 500])(
  'a note refused with %i is named as what keeps the case open, and can be emptied',
  async (status) => {
    coding = await takeTestCase('COAST');
    const onExit = show();
    const note = await screen.findByLabelText('Private note');
    fireEvent.change(note, { target: { value: 'Ask the son' } });
    await pick('Immediate cause', 'pneumonia', /^J18\.9/);
    await pick('Underlying cause', 'malaria', /^B54/);
    coding.failNext('/note', new ApiError(status));
    press('Save final assessment');
    await screen.findByText(/^The private note could not be saved/);
    expect(coding.bodies('/finalize/')).toEqual([]);
    fireEvent.change(note, { target: { value: '' } });
    coding.failNext('/note', new ApiError(status));
    await saveAgain();
    await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
  },
);
