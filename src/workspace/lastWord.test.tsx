import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { ApiError } from '../model/errors';
import { setLifecycle } from '../platform/lifecycle.node';
import { ErrorCode } from '../server/errorCodes';
import { type TestCase, takeTestCase } from '../testing/testCase';
import { control, leaveCase, lookElsewhere, pick, press, show, type, visitAgain } from './testOpenCase';

const RESTORED = 'Unsaved draft restored.';
const PERHAPS_SAVED = /may have been saved: look among your finished cases\.$/;

/** A failure is told a moment before the button can be pressed again, and that shows a moment before it is so. */
async function saveAgain() {
  await waitFor(() => expect(control('Save final assessment').hasAttribute('disabled')).toBe(false));
  await act(async () => {});
  press('Save final assessment');
}

let coding: TestCase;
afterEach(leaveCase);

const assessment = { immediate_cod: 'B54', conclusive_cod: 'B54', other_conditions: '', remark: '' };

test.each([['before the user is back'], ['after the user is back']])(
  'a final save that ends %s is told as what it is, and nothing is entered in vain',
  async (moment) => {
    coding = await takeTestCase('COAST');
    const onExit = show(coding);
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
  const onExit = show(coding);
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
  show(coding);
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  const answer = coding.holdNext('/finalize/');
  press('Save final assessment');
  await waitFor(() => expect(coding.bodies('/finalize/')).toHaveLength(1));
  const requests = coding.bodies(part).length;
  const open = coding.holdNext(part, 'reply');
  const onExit = visitAgain(coding);
  await waitFor(() => expect(coding.bodies(part)).toHaveLength(requests + 1));
  await act(answer);
  await act(open);
  await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
  screen.getByText('Cause of death saved.');
});

test('the same is told when a note went with it', async () => {
  coding = await takeTestCase('COAST');
  show(coding);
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

test('a grade that was changed after it was saved holds the last save until it is saved too', async () => {
  coding = await takeTestCase('PLAINS');
  const { desk, identity } = coding;
  await desk.saveNarrativeQuality(identity.vaSid, { cannot_grade: true });
  await desk.saveInitial(identity.vaSid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  const onExit = show(coding, { section: 'vanarrationanddocuments' });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Cannot grade' }));
  for (const grade of screen.getAllByRole('radio')) fireEvent.click(grade);
  press('Next');
  await pick('Final Underlying / Antecedent Cause of Death', '1G40', /^1G40/);
  press('Save Assessment');
  await screen.findByText(/^Narrative quality was changed and is not saved\./);
  press('Previous');
  fireEvent.click(await screen.findByLabelText('Save narrative quality'));
  press('Next');
  fireEvent.click(await screen.findByLabelText('Save Assessment'));
  await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
  expect(coding.work()?.coder.narrative_qa).toMatchObject({ cannot_grade: false });
});

test('a grade that was changed back does not hold the last save', async () => {
  coding = await takeTestCase('PLAINS');
  const { desk, identity } = coding;
  await desk.saveNarrativeQuality(identity.vaSid, { cannot_grade: true });
  await desk.saveInitial(identity.vaSid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  const onExit = show(coding, { section: 'vanarrationanddocuments' });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Cannot grade' }));
  for (const grade of screen.getAllByRole('radio')) fireEvent.click(grade);
  fireEvent.click(screen.getByRole('checkbox', { name: 'Cannot grade' }));
  press('Next');
  await pick('Final Underlying / Antecedent Cause of Death', '1G40', /^1G40/);
  press('Save Assessment');
  await waitFor(() => expect(onExit).toHaveBeenCalledOnce());
});

test('a grade that is refused because the case has ended meanwhile does not pass for saved', async () => {
  coding = await takeTestCase('PLAINS');
  const { desk, identity } = coding;
  await desk.saveNarrativeQuality(identity.vaSid, { cannot_grade: true });
  await desk.saveInitial(identity.vaSid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  show(coding);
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
  ['the browser sends it again, with a note', 'Cause of death saved.'],
  ['the coder saves again', 'Cause of death saved.'],
  ['the coder, with a note, saves again', 'Cause of death saved.'],
  ['the coder looks elsewhere', PERHAPS_SAVED],
  ['the coder opens the case again', PERHAPS_SAVED],
  ['the coder changes the remarks and saves again', PERHAPS_SAVED],
  ['the coder writes a note and saves again', PERHAPS_SAVED],
])('a final save whose reply was lost is not told as a loss when %s', async (next, told) => {
  coding = await takeTestCase('COAST');
  let onExit = show(coding);
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  type('Associated conditions (optional)', ' Anaemia || Asthma');
  type('Remarks', 'No fever\n');
  if (next.includes('with a note')) type('Private note', 'Ask the son');
  coding.loseNextReply('/finalize/', next.startsWith('the browser'));
  press('Save final assessment');
  if (next.startsWith('the coder')) {
    await screen.findByText(/^Could not reach the server/);
    if (next.includes('remarks')) type('Remarks', 'Seen at home');
    if (next.includes('writes a note')) type('Private note', 'Ask the son');
    if (next.endsWith('saves again')) await saveAgain();
    else if (next.endsWith('opens the case again')) onExit = visitAgain(coding);
    else lookElsewhere();
  }
  await screen.findByText(told);
  expect(onExit).toHaveBeenCalledOnce();
});

test.each([ErrorCode.MAINTENANCE, ErrorCode.REDIRECTED_RESPONSE])(
  'a 403 that says nothing of the case, as %s, leaves the work on it',
  async (code) => {
    coding = await takeTestCase('COAST');
    const onExit = show(coding);
    await pick('Immediate cause', 'pneumonia', /^J18\.9/);
    await pick('Underlying cause', 'malaria', /^B54/);
    coding.failNext('/finalize/', new ApiError(403, code));
    press('Save final assessment');
    await saveAgain();
    await screen.findByText('Cause of death saved.');
    expect(onExit).toHaveBeenCalledOnce();
  },
);

test.each([
  ['maintenance', new ApiError(403, ErrorCode.MAINTENANCE)],
  ['restart', new ApiError(404, ErrorCode.REDIRECTED_RESPONSE)],
])('a note that meets the %s of the server is not named as what keeps the case open', async (_, failure) => {
  coding = await takeTestCase('COAST');
  show(coding);
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  coding.failNext('/note', failure);
  press('Save final assessment');
  await screen.findByText(/^The server is unavailable/);
  expect(coding.bodies('/finalize/')).toEqual([]);
});

test('a recode that was lost is not taken for saved because of the cause that the case had before', async () => {
  coding = await takeTestCase('COAST');
  await coding.desk.saveFinal(coding.identity.vaSid, assessment);
  await coding.desk.recode(coding.identity.vaSid);
  show(coding);
  fireEvent.change(await screen.findByLabelText('Remarks'), { target: { value: 'Seen at home' } });
  await coding.desk.releaseCoding();
  press('Save final assessment');
  await screen.findByText('Your case allocation is no longer active.');
});

test.each([
  ['immediate cause', { immediate_cod: 'B54' }],
  ['condition', { other_conditions: 'Anaemia | Asthma' }],
  ['remark', { remark: 'Seen in hospital' }],
  ['note', {}],
])('nor is the same cause with another %s, saved in another tab', async (differing, changes) => {
  coding = await takeTestCase('COAST');
  show(coding);
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  type('Associated conditions (optional)', 'Anaemia');
  type('Remarks', 'Seen at home');
  if (differing === 'note') type('Private note', 'Ask the son');
  const same = { immediate_cod: 'J18.9', conclusive_cod: 'B54', other_conditions: 'Anaemia', remark: 'Seen at home' };
  await coding.desk.saveFinal(coding.identity.vaSid, { ...same, ...changes });
  press('Save final assessment');
  await screen.findByText('Your case allocation is no longer active.');
});

/** Reports the case for another reason than those in the list. */
async function report(projectId: string, other: string) {
  const isSimple = projectId === 'COAST';
  if (isSimple) fireEvent.click(await screen.findByLabelText('Not Codeable'));
  fireEvent.click(await screen.findByRole('radio', { name: /^(Others|Not-codeable reason: Other)$/ }));
  type(isSimple ? 'Please brief the other issue' : 'Other not-codeable reason', other);
  press(isSimple ? 'Report Issue' : 'Submit not-codeable report');
}

describe.each(['COAST', 'RIVER'])('a report that a case in %s cannot be coded', (projectId) => {
  test.each([
    ['Wrong person', 'Your case allocation is no longer active.'],
    ['Twins mixed', 'Reported as not codeable.'],
  ])('is told apart from one in another tab: %s', async (other, told) => {
    coding = await takeTestCase(projectId);
    show(coding);
    await screen.findByLabelText('Private note');
    await coding.desk.saveNotCodeable(coding.identity.vaSid, { reason: 'others', other: 'Twins mixed' });
    await report(projectId, other);
    await screen.findByText(told);
  });

  test('is told as what it is when the browser has sent it again', async () => {
    coding = await takeTestCase(projectId);
    show(coding);
    fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
    coding.loseNextReply('/not-codeable/', true);
    await report(projectId, ' Twins mixed ');
    await screen.findByText('Reported as not codeable.');
  });
});

test.each([
  ['its cause', 'COAST'],
  ['the report that it cannot be coded', 'RIVER'],
])('a note that was typed and not saved goes to the server with %s', async (_, projectId) => {
  coding = await takeTestCase(projectId);
  const onExit = show(coding);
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
    const onExit = show(coding);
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
