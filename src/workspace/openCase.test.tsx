import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { NetworkError } from '../model/errors';
import { type TestCase, takeTestCase } from '../testing/testCase';
import { control, leaveCase, lookElsewhere, pick, press, show, type, visitAgain } from './testOpenCase';

const RESTORED = 'Unsaved draft restored.';

let coding: TestCase;
afterEach(leaveCase);

const assessment = { immediate_cod: 'B54', conclusive_cod: 'B54', other_conditions: '', remark: '' };

test.each([
  ['a look at another app', lookElsewhere],
  ['Back and Resume', () => void visitAgain(coding)],
])('after %s a recode saves the cause that is on screen', async (_, leave) => {
  coding = await takeTestCase('COAST');
  await coding.desk.saveFinal(coding.identity.vaSid, assessment);
  await coding.desk.recode(coding.identity.vaSid);
  show(coding);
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
  show(coding);
  await screen.findByLabelText('Process current certificate');
  press('Was an autopsy requested?*: No');
  press('Not-codeable reason: Other');
  type('Other not-codeable reason', 'Wrong person');
  visitAgain(coding);
  expect((await screen.findByLabelText('Was an autopsy requested?*: No')).getAttribute('aria-checked')).toBe('true');
  expect(control('Other not-codeable reason').value).toBe('Wrong person');
  expect(screen.getAllByText(RESTORED)).toHaveLength(2);
});

const PAPERS = 'vanarrationanddocuments';
const DELAYS = 'social_autopsy';
const REMARK = 'Social autopsy remark';
const SAVE_DELAYS = 'Save social autopsy';

test('grades, delays and the note come back until they are saved, and only to the user who entered them', async () => {
  coding = await takeTestCase('HILLS');
  show(coding, { section: PAPERS });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Cannot grade' }));
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  press('Notes');
  visitAgain(coding, { section: DELAYS });
  fireEvent.change(await screen.findByLabelText(REMARK), { target: { value: 'No road' } });

  visitAgain(coding, { section: DELAYS, userId: '1002' });
  await screen.findByLabelText(REMARK);
  await screen.findByLabelText('Private note');
  expect([control(REMARK).value, control('Private note').value]).toEqual(['', '']);
  expect(screen.queryByText(RESTORED)).toBeNull();

  visitAgain(coding, { section: DELAYS });
  await screen.findByLabelText(REMARK);
  await screen.findByLabelText('Private note');
  expect([control(REMARK).value, control('Private note').value]).toEqual(['No road', 'Ask the son']);
  expect(screen.getAllByText(RESTORED)).toHaveLength(2);
  control('Hide Notes');
  press('Save private note');
  await screen.findByText(/^Saved /);

  visitAgain(coding, { section: PAPERS });
  await screen.findByText(/Cannot Grade$/);
  const answer = coding.holdNext('/narrative-qa');
  press('Save narrative quality');
  // The reload after the save would undo another grade.
  await waitFor(() => expect(screen.getByRole('checkbox', { name: 'Cannot grade' }).closest('[inert]')).not.toBeNull());
  await act(answer);
  await waitFor(() => expect(coding.work()?.coder.narrative_qa).toBeTruthy());
  visitAgain(coding, { section: PAPERS });
  await screen.findByText(/Cannot Grade$/);
  await screen.findByLabelText('Private note');
  expect(screen.queryByText(RESTORED)).toBeNull();
});

const isLocked = (label: string) => control(label).closest('[inert]') !== null;
const remark = async () => (await screen.findByLabelText<HTMLTextAreaElement>(REMARK)).value;

async function lookAtAnotherCategory() {
  press('Previous');
  await waitFor(() => expect(screen.queryByLabelText(REMARK)).toBeNull());
  press('Next');
  await screen.findByLabelText(REMARK);
}

/** Shows the delays, with this remark and ready to be saved. */
async function showDelays(text: string) {
  coding = await takeTestCase('HILLS');
  // Without it there is no way back from the category before.
  await coding.desk.saveNarrativeQuality(coding.identity.vaSid, { cannot_grade: true });
  show(coding, { section: DELAYS });
  for (const box of await screen.findAllByRole('checkbox', { name: /^No delay/ })) fireEvent.click(box);
  type(REMARK, text);
}

describe.each([
  ['another category', lookAtAnotherCategory],
  ['another app', lookElsewhere],
  ['the queue', () => void visitAgain(coding, { section: DELAYS })],
])('after a look at %s', (_, leave) => {
  test.each(['request', 'reply'] as const)(
    'nothing is entered in vain before the %s of a save has come through, and then all is as the server has it',
    async (held) => {
      await showDelays(' one\n');
      const answer = coding.holdNext('/social-autopsy', held);
      press(SAVE_DELAYS);
      await leave();
      expect(await remark()).toBe(' one\n');
      expect(isLocked(REMARK)).toBe(true);
      await act(answer);
      await waitFor(() => expect(isLocked(REMARK)).toBe(false));
      expect(await remark()).toBe('one');
      expect(screen.queryByText(RESTORED)).toBeNull();
      type(REMARK, 'one ');
      expect(await remark()).toBe('one ');
      press(SAVE_DELAYS);
      await waitFor(async () => expect(await remark()).toBe('one'));
    },
  );

  test.each(['one and the road was closed', ''])(
    'a remark that became "%s" after a save whose reply was lost is still there',
    async (text) => {
      await showDelays('one');
      coding.loseNextReply('/social-autopsy');
      press(SAVE_DELAYS);
      await screen.findByText(/^Could not reach the server/);
      await waitFor(() => expect(isLocked(REMARK)).toBe(false));
      type(REMARK, text);
      await leave();
      expect(await remark()).toBe(text);
      coding.failNext('/social-autopsy', new NetworkError());
      press(SAVE_DELAYS);
      await screen.findByText(/^Could not reach the server/);
      await leave();
      lookElsewhere();
      await screen.findByText(RESTORED);
      expect(await remark()).toBe(text);
    },
  );

  test('so is one that was changed after a save whose reload failed', async () => {
    await showDelays('one');
    coding.failNext('/workspace', new NetworkError());
    press(SAVE_DELAYS);
    await screen.findByLabelText('Try again');
    await waitFor(() => expect(isLocked(REMARK)).toBe(false));
    type(REMARK, 'one and the road was closed');
    press('Try again');
    await waitFor(() => expect(screen.queryByLabelText('Try again')).toBeNull());
    expect(await remark()).toBe('one and the road was closed');
    await leave();
    expect(await remark()).toBe('one and the road was closed');
    press(SAVE_DELAYS);
    await waitFor(() => expect(coding.work()?.coder.social_autopsy?.remark).toBe('one and the road was closed'));
    await waitFor(() => expect(screen.queryByText(RESTORED)).toBeNull());
  });
});

test('grades that were given in any order and changed after a save whose reply was lost are still there', async () => {
  coding = await takeTestCase('HILLS');
  show(coding, { section: PAPERS });
  for (const grade of (await screen.findAllByRole('radio')).reverse()) fireEvent.click(grade);
  coding.loseNextReply('/narrative-qa');
  press('Save narrative quality');
  await screen.findByText(/^Could not reach the server/);
  await waitFor(() => expect(isLocked('Cannot grade')).toBe(false));
  fireEvent.click(screen.getByRole('checkbox', { name: 'Cannot grade' }));
  lookElsewhere();
  await screen.findByText(/Cannot Grade$/);
});

test('the end of one save does not unlock a panel that has sent the next', async () => {
  await showDelays('one');
  const first = coding.holdNext('/social-autopsy');
  press(SAVE_DELAYS);
  await lookAtAnotherCategory();
  const reload = coding.holdNext('/workspace');
  await act(first);
  await waitFor(() => expect(isLocked(REMARK)).toBe(false));
  type(REMARK, 'two');
  const second = coding.holdNext('/social-autopsy');
  press(SAVE_DELAYS);
  await act(reload);
  await lookAtAnotherCategory();
  expect(isLocked(REMARK)).toBe(true);
  await act(second);
  await waitFor(() => expect(isLocked(REMARK)).toBe(false));
  expect(await remark()).toBe('two');
});

test('a remark whose save failed makes way for a later one from another device', async () => {
  await showDelays('one');
  coding.failNext('/social-autopsy', new NetworkError());
  press(SAVE_DELAYS);
  await screen.findByText(/^Could not reach the server/);
  const { social_autopsy } = await coding.desk.getWorkspace(coding.identity.vaSid, 'coding');
  const selected_options = (social_autopsy?.questions ?? []).map(({ delay_level }) => ({
    delay_level,
    option_code: 'none',
  }));
  await coding.desk.saveSocialAutopsy(coding.identity.vaSid, { selected_options, remark: 'Written at the office' });
  lookElsewhere();
  await waitFor(async () => expect(await remark()).toBe('Written at the office'));
});

test('SmartVA is asked for with the next load of the case when its state could not be read before', async () => {
  coding = await takeTestCase('HILLS');
  coding.failNext('/smartva', new NetworkError());
  show(coding, { section: PAPERS });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Cannot grade' }));
  press('Save narrative quality');
  await waitFor(() => expect(coding.work()?.smartva).toBeTruthy());
});

test('a new allocation starts afresh', async () => {
  coding = await takeTestCase('PLAINS');
  const { desk, identity } = coding;
  show(coding);
  await pick('Immediate Cause of Death', '1G40', /^1G40/);
  cleanup();
  await desk.releaseCoding();
  await new Promise((resolve) => setTimeout(resolve, 5));
  await desk.allocateCoding(identity.vaSid, 'PLAINS');
  show(coding);
  await pick('Immediate Cause of Death', 'CA40.Z', /^CA40\.Z/);
  expect(screen.queryByText(RESTORED)).toBeNull();
});

test('a case that could not be loaded can be tried again, also after a look at another app', async () => {
  coding = await takeTestCase('COAST');
  coding.failNext('/workspace', new NetworkError());
  show(coding);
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
    show(coding);
    await pick('Immediate Cause of Death', '1G40', /^1G40/);
    await pick('Antecedent Cause of Death', 'CA40.Z', /^CA40\.Z/);
    return;
  }
  const { item } = await desk.getDorisCodeInfo(identity.vaSid, 'CA40.Z');
  show(coding, { Part1: [{ Conditions: [{ Text: item.title, Code: item.code, LinearizationURI: item.uri }] }] });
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
