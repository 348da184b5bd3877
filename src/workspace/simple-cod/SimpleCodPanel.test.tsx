import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { CodAssessment, WorkspaceRecord } from '../../coding/contracts/workspace';
import { ToastProvider } from '../../kit/toasts';
import { ApiError, SignInRequiredError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { takeTestCase } from '../../testing/testCase';
import { SimpleCodPanel } from './SimpleCodPanel';

const press = (label: string) => fireEvent.click(screen.getByLabelText(label));
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } });

async function pick(label: string, query: string, result: RegExp) {
  type(label, query);
  fireEvent.click(await screen.findByLabelText(result));
}

/** `prefill` gets another id and time with each load. */
async function open(projectId: string, prefill?: CodAssessment) {
  const coding = await takeTestCase(projectId);
  const { api, identity } = coding;
  const host = { onDone: vi.fn(), onAllocationLost: vi.fn(), onSaved: () => reload() };
  const panel = (workspace: WorkspaceRecord) => (
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <ToastProvider>
        <SimpleCodPanel {...{ workspace, api, identity }} {...host} />
      </ToastProvider>
    </SafeAreaInsetsContext>
  );
  let loads = 0;
  async function load() {
    const workspace = await api.getWorkspace(identity.vaSid, 'coding');
    const named = prefill && { ...prefill, id: `prefill-${++loads}`, created_at: new Date().toISOString() };
    return { ...workspace, assessments: { ...workspace.assessments, ...(named && { initial_prefill: named }) } };
  }
  const { rerender } = render(panel(await load()));
  const reload = async (): Promise<void> => rerender(panel(await load()));
  return { ...coding, ...host, reload };
}

test('an unmasked assessment is saved with the search that found its cause', async () => {
  const { bodies, onDone } = await open('COAST');
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  await screen.findByText(/^VA cause: Malaria/);
  type('Associated conditions (optional)', ' Anaemia || Asthma');
  press('Save final assessment');
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  expect(bodies('/finalize/')).toMatchObject([
    { immediate_cod: 'J18.9', conclusive_cod: 'B54', cod_chosen_code: 'B54', other_conditions: 'Anaemia | Asthma' },
  ]);
});

test('a save that is forbidden leaves the case too, but does not pass for a success', async () => {
  const { failNext, onDone } = await open('COAST');
  await pick('Immediate cause', 'pneumonia', /^J18\.9/);
  await pick('Underlying cause', 'malaria', /^B54/);
  failNext('/finalize/', new ApiError(403));
  press('Save final assessment');
  await screen.findByText('Your case allocation is no longer active.');
  expect(onDone).toHaveBeenCalledOnce();
});

test.each([
  [new SignInRequiredError(), /^Sign in again/],
  [new ApiError(403, ErrorCode.TERMS_REQUIRED), /^Please accept the terms/],
])('a search that fails with "%s" tells what to do about it', async (failure, text) => {
  const { failNext, onAllocationLost } = await open('COAST');
  failNext('/coding-search/', failure);
  type('Underlying cause', 'malaria');
  await screen.findByText(text);
  expect(onAllocationLost).not.toHaveBeenCalled();
});

test('in a masked project neither a reload nor a blocked save wipes what was entered', async () => {
  const { bodies, reload, desk, identity, onDone } = await open('PLAINS');
  await pick('Immediate Cause of Death', '1G40', /^1G40/);
  await pick('Antecedent Cause of Death', 'CA40.Z', /^CA40\.Z/);
  type('Other significant conditions (if any)', 'diab');
  press('Save Assessment');
  await screen.findByText(/^"diab" is not among the conditions yet/);
  press('Add Diabetes');
  await reload();
  press('Save Assessment');
  await screen.findByText('Cause of Death Ascertainment - Step 2');
  expect(bodies('/initial/')).toEqual([
    { immediate_cod: '1G40', antecedent_cod: 'CA40.Z', other_conditions: ['Diabetes'] },
  ]);

  await pick('Final Underlying / Antecedent Cause of Death', 'CA40.Z', /^CA40\.Z/);
  press('Save Assessment');
  await screen.findByText(/Narrative Quality/);
  await desk.saveNarrativeQuality(identity.vaSid, { cannot_grade: true });
  press('Save Assessment');
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
});

test('a server that names the prefilled causes anew in each reply wipes nothing either', async () => {
  const { reload } = await open('PLAINS', { immediate_cod: '1G40', antecedent_cod: '1G40' });
  type('Antecedent Cause of Death', '');
  await pick('Antecedent Cause of Death', 'CA40.Z', /^CA40\.Z/);
  await reload();
  screen.getByText('Selected code: CA40.Z');
});

test('editing a chosen code clears it, and a search that is forbidden ends the case', async () => {
  const { failNext, onAllocationLost } = await open('COAST');
  await pick('Underlying cause', 'malaria', /^B54/);
  type('Underlying cause', 'B54 Malari');
  expect([
    screen.queryByText(/^Selected code/),
    screen.getByLabelText<HTMLInputElement>('Underlying cause').value,
  ]).toEqual([null, '']);
  failNext('/coding-search/', new ApiError(403));
  type('Underlying cause', 'fever');
  await waitFor(() => expect(onAllocationLost).toHaveBeenCalledOnce());
});
