import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { CodDraft } from '../../coding/browserDraft';
import type { DorisCertificate } from '../../coding/icd11/certificate';
import { ToastProvider } from '../../kit/toasts';
import { ApiError, NetworkError } from '../../model/errors';
import { setLifecycle } from '../../platform/lifecycle.node';
import { ErrorCode } from '../../server/errorCodes';
import { emptyMemory } from '../../store/drafts/caseEntries';
import { type TestCase, takeTestCase } from '../../testing/testCase';
import { MemoryContext, NOTE } from '../keptEntries';
import { DorisPanel } from './DorisPanel';
import type { DorisPanelProps } from './editor';
import { processingObstacle } from './editorState';

// By label: looking for roles in so large a form takes seconds.
const control = <Element extends HTMLElement = HTMLInputElement>(label: string | RegExp) =>
  screen.getByLabelText<Element>(label);
const press = (label: string | RegExp) => fireEvent.click(control(label));
const type = (label: string, value: string) => fireEvent.change(control(label), { target: { value } });
const isDisabled = (label: string) => control(label).hasAttribute('disabled');

let coding: TestCase;
let memory = emptyMemory();
afterEach(() => {
  setLifecycle('active');
  memory = emptyMemory();
});

function Host(props: Omit<DorisPanelProps, 'onSaved'>) {
  const [workspace, setWorkspace] = useState(props.workspace);
  const reload = async () => setWorkspace(await props.api.getWorkspace(props.identity.vaSid, 'coding'));
  return (
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <ToastProvider>
        <MemoryContext value={memory}>
          <DorisPanel onSaved={reload} {...props} workspace={workspace} />
        </MemoryContext>
      </ToastProvider>
    </SafeAreaInsetsContext>
  );
}

/** Shows the editor of a case whose certificate has one of these codes on each line. */
async function open(codes: string[], props: Partial<DorisPanelProps> = {}, projectId = 'RIVER', dates = {}) {
  coding = await takeTestCase(projectId);
  const { api, desk, identity, request } = coding;
  const first = await api.getWorkspace(identity.vaSid, 'coding');
  const Part1 = [];
  for (const Code of codes) {
    const { item } = await desk.getDorisCodeInfo(identity.vaSid, Code);
    Part1.push({ Conditions: [{ Text: item.title, Code, LinearizationURI: item.uri }] });
  }
  first.doris = {
    initial_certificate: { AdministrativeData: { Sex: 2, EstimatedAge: 'P40Y', ...dates }, Part1 },
    prefill_provenance: null,
  };
  const onDone = vi.fn();
  const show = () => render(<Host {...{ workspace: first, identity, api, request, onDone }} {...props} />);
  return { onDone, show, ...show() };
}

async function processAndChoose() {
  press('Process current certificate');
  fireEvent.click(await screen.findByLabelText(/^Use DORIS result/));
  await screen.findByTestId('selected-cause-layout');
}

test('a case goes through both steps; nothing typed during the last save can make it hang', async () => {
  const { onDone } = await open(['CA40.Z']);
  expect(isDisabled('Save Step 1')).toBe(true);
  await processAndChoose();
  expect(coding.bodies('/process/')).toMatchObject([{ certificate: { Part1: [{}] } }]);
  press('Save Step 1');
  await screen.findByText('Saved Step 1 choice: CA40.Z');

  await processAndChoose();
  type('COD remark', 'Clear case');
  const answer = coding.holdNext('/finalize/');
  press('Save final COD');
  type('COD remark', 'Clear case!');
  press('Sex: Male');
  press('Clear chosen cause CA40.Z');
  await act(answer);
  expect(onDone).toHaveBeenCalledOnce();
  expect(coding.work()?.coder.final).toMatchObject({ conclusive_cod: 'CA40.Z', remark: 'Clear case' });
  screen.getByText('Cause of death saved.');
});

test('an edit withdraws the results and the cause, also results that are still on their way', async () => {
  await open(['CA40.Z']);
  await processAndChoose();
  const answer = coding.holdNext('/process/');
  press('Process current certificate');
  press('Manner of death: Disease');
  await act(answer);
  expect(screen.queryByText('DORIS and CoDEdit')).toBeNull();
  expect([isDisabled('Process current certificate'), isDisabled('Save Step 1')]).toEqual([false, true]);
  await processAndChoose();
  expect(coding.bodies('/process/').at(-1)).toMatchObject({ certificate: { MannerOfDeath: { MannerOfDeath: 0 } } });
});

test('the definition of a suggested cause is there before the choice, and moves no button after it', async () => {
  await open(['CA40.Z']);
  press('Process current certificate');
  await screen.findByLabelText(/^Use DORIS result/);
  await waitFor(() => expect(coding.bodies('/va-definitions/')).toHaveLength(1));
});

test('results take the focus, but not from a coder who has gone on to search', async () => {
  await open(['CA40.Z']);
  async function process(meanwhile = () => {}) {
    const answer = coding.holdNext('/process/');
    press('Process current certificate');
    act(meanwhile);
    await act(answer);
    return document.activeElement;
  }
  const box = control('Search Part I line 2 condition');
  expect(await process(() => box.focus())).toBe(box);
  const behindPicker = await process(() => void press('Open search Part II'));
  expect(behindPicker).toBe(control('Search a condition or ICD-11 code'));
  press('Close search');
  expect((await process())?.textContent).toContain('DORIS and CoDEdit');
});

test('an age on its way to another hides the infant section, and only what is sent goes without it', async () => {
  await open(['CA40.Z']);
  type('Estimated age', '0.5');
  type('Birth weight (in grams)', '3000');
  type('Estimated age', '5');
  expect(screen.queryByLabelText('Birth weight (in grams)')).toBeNull();
  press('Manner of death: Disease');
  await processAndChoose();
  expect(coding.bodies('/process/')).not.toMatchObject([{ certificate: { FetalOrInfantDeath: {} } }]);
  type('Estimated age', '0.5');
  expect(control('Birth weight (in grams)').value).toBe('3000');
});

test('a date of death that is half typed is not processed as its year, which can be typed back', async () => {
  await open(['CA40.Z'], {}, 'RIVER', { DateDeath: '2024' });
  type('Date of death', '12/03/2024');
  press('Process current certificate');
  screen.getByText('Date of death: Enter a full date as YYYY-MM-DD.');
  type('Date of death', '2024');
  await processAndChoose();
});

test('a year of birth without its month is not processed as no date', async () => {
  await open(['CA40.Z']);
  for (const [menu, option] of Object.entries({ precision: 'Year-Month', year: new Date().getFullYear() })) {
    press(`Date of birth ${menu}`);
    fireEvent.click(await screen.findByLabelText(`Date of birth ${menu}: ${option}`));
  }
  press('Process current certificate');
  screen.getByText(/^Date of birth: Choose both/);
});

test('a half-typed interval waits for the coder, blocks processing, moves with its line and goes with it', async () => {
  const { unmount, show } = await open(['1G40', 'CA40.Z']);
  type('Part I line 1 interval', '3');
  unmount();
  show();
  press('Move Part I line 1 down');
  press('Process current certificate');
  screen.getByText('Part I line 2 interval: Choose a time unit.');
  press('Remove Part I line 2');
  await processAndChoose();
});

test('a cause too short to be searched for by itself is not left out of the certificate', async () => {
  await open(['CA40.Z']);
  type('Search Part I line 2 condition', 'TB');
  press('Process current certificate');
  screen.getByText(/"TB" is not on the certificate yet/);
  type('Search Part I line 2 condition', '');
  await processAndChoose();
});

test('an interval without its unit, typed after processing, is not left out of a save', async () => {
  await open(['CA40.Z']);
  await processAndChoose();
  type('Part I line 1 interval', '5');
  press('Save Step 1');
  screen.getByText('Part I line 1 interval: Choose a time unit.');
  expect(coding.bodies('/initial/')).toEqual([]);
});

test.each([
  [[[], ['a']], 'Fill or remove Part I line 1 '],
  [[['a'], [], ['b'], []], 'Fill or remove Part I line 2 '],
  [[[], []], 'Enter at least one'],
  [[[' ']], 'Enter the immediate cause text'],
])('the lines %j are not processed', (lines, obstacle) => {
  const certificate: DorisCertificate = {
    Part1: lines.map((texts) => ({ Conditions: texts.map((Text) => ({ Text })) })),
  };
  expect(processingObstacle(certificate)).toContain(obstacle);
});

describe('in the picker', () => {
  async function search(text: string) {
    await open([]);
    type('Search Part I line 1 condition', text);
    press('Open search Part I line 1');
  }
  async function expectOnCertificate(code: string) {
    await waitFor(() => expect(isDisabled('Use the selected code')).toBe(false));
    press('Use the selected code');
    await screen.findByLabelText(`Remove ${code}`);
  }

  test("a condition of pregnancy is taken from a code's related terms", async () => {
    await search('3A00');
    fireEvent.click((await screen.findAllByLabelText('Open pregnancy related terms'))[0] as HTMLElement);
    fireEvent.click(await screen.findByLabelText(/^JB64\.0 /));
    await expectOnCertificate('JB64.0');
  });

  test('an axis takes a value that is found by searching within it', async () => {
    await search('1G40');
    fireEvent.click((await screen.findAllByLabelText('Postcoordination available'))[0] as HTMLElement);
    fireEvent.click(await screen.findByLabelText('Has causing condition, optional'));
    type('search in axis: Has causing condition', 'typhoid');
    fireEvent.click(await screen.findByLabelText(/^1A07\.Z /));
    expect(coding.bodies('/terms/').at(-1)).toHaveProperty('subtree_uris');
    press('Use complete expression');
    await expectOnCertificate('1G40/1A07.Z');
  });

  test('a tablet can be turned while a code is being built', async () => {
    await search('CB41.0Z');
    fireEvent.click(await screen.findByLabelText('Causing condition not known'));
    const width = vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(960);
    fireEvent(window, new Event('resize'));
    width.mockRestore();
    fireEvent(window, new Event('resize'));
    press('Use complete expression');
    await expectOnCertificate('CB41.0Z');
  });
});

test('a cause that is unusual at this age is saved once the coder has confirmed it', async () => {
  await open(['KB24']);
  await processAndChoose();
  press('Save Step 1');
  await screen.findByText(/KB24 is usually used only for neonates and infants/);
  press('Save anyway');
  await screen.findByText('Final cause');
  const [refused, confirmed] = coding.bodies('/initial/');
  expect(confirmed).toEqual({ ...(refused as object), age_restriction_confirmed: true });
});

test('only a refusal of the whole expression settles for its stem, never a bad connection', async () => {
  await open(['1A00&XN8P1']);
  press('Process current certificate');
  const suggestion = await screen.findByLabelText(/^Use DORIS result: 1A00&XN8P1/);
  const failures: [part: string, error: Error][] = [
    ['/selection-check/', new NetworkError()],
    ['/selection-check/', new ApiError(503)],
    // A proxy's page while the server restarts.
    ['/codeinfo/', new ApiError(404, ErrorCode.REDIRECTED_RESPONSE)],
    ['/codeinfo/', new ApiError(403, ErrorCode.TERMS_REQUIRED)],
  ];
  for (const [part, failure] of failures) {
    coding.failNext(part, failure);
    fireEvent.click(suggestion);
    await waitFor(() => expect(isDisabled(suggestion.getAttribute('aria-label') ?? '')).toBe(false));
    expect(screen.queryByTestId('selected-cause-layout')).toBeNull();
  }
  coding.failNext('/selection-check/', new ApiError(422, 'INVALID_SELECTION'));
  fireEvent.click(suggestion);
  await screen.findByText('Your choice: 1A00 — Cholera');
});

test('the work survives another category and the background', async () => {
  const { unmount, show } = await open(['CA40.Z']);
  press('Was an autopsy requested?*: No');
  await processAndChoose();
  unmount();
  show();
  expect(isDisabled('Save Step 1')).toBe(false);
  act(() => setLifecycle('background'));
  expect(screen.queryByTestId('doris-panel')).toBeNull();
  act(() => setLifecycle('active'));
  fireEvent.click(await screen.findByLabelText('Save Step 1'));
  await screen.findByText('Final cause');
  expect(coding.work()?.coder.initial?.doris?.certificate).toMatchObject({ Autopsy: { WasRequested: 0 } });
});

test('the results of an unchanged certificate survive another category', async () => {
  const { unmount, show } = await open(['CA40.Z']);
  press('Process current certificate');
  await screen.findByLabelText(/^Use DORIS result/);
  unmount();
  show();
  fireEvent.click(await screen.findByLabelText(/^Use DORIS result/));
  await screen.findByTestId('selected-cause-layout');
  expect(isDisabled('Save Step 1')).toBe(false);
});

test('the demo, whose host reloads nothing, comes back from the background too', async () => {
  await open(['CA40.Z'], { demo: true, onSaved: () => {} });
  act(() => setLifecycle('background'));
  act(() => setLifecycle('active'));
  const reset = await screen.findByLabelText('Reset to the loaded example');
  type('Part I line 1 interval', '3');
  fireEvent.click(reset);
  press('Reset');
  control('Remove CA40.Z');
  expect(control('Part I line 1 interval').value).toBe('');
  expect(screen.queryByLabelText('Save Step 1')).toBeNull();
});

test('fresh results from the server have to be confirmed again', async () => {
  await open(['CA40.Z']);
  await processAndChoose();
  const [sent] = coding.bodies('/process/') as { certificate: object }[];
  const processing = await coding.desk.processDoris(coding.identity.vaSid, 'coder', 7, sent?.certificate ?? {});
  coding.failNext('/initial/', new ApiError(409, 'DORIS_CERTIFICATE_CHANGED', undefined, undefined, { processing }));
  press('Save Step 1');
  await screen.findByText(/^Fresh processing replaced/);
  expect(isDisabled('Save Step 1')).toBe(true);
  press(/^Use DORIS result/);
  await screen.findByTestId('selected-cause-layout');
  expect(screen.queryByText(/^Fresh processing replaced/)).toBeNull();
  press('Save Step 1');
  await screen.findByText('Final cause');
});

test('a host that keeps the draft gets it back, hears of no refused save, and loses it with the case', async () => {
  let kept: CodDraft | undefined;
  const draftStore = {
    read: () => kept,
    save(draft: CodDraft) {
      kept = draft;
    },
    clear() {
      kept = undefined;
    },
  };
  kept = { step: 'final', certificate: {}, selectedCause: null, remark: 'Of another step' };
  const onSaved = vi.fn();
  const { onDone } = await open(['CA40.Z'], { draftStore, onSaved, offline: true });
  expect(control('COD remark').value).toBe('');
  type('COD remark', 'Typed by mistake');
  type('COD remark', '');
  expect(kept).toBeUndefined();
  type('COD remark', 'Offline');
  await processAndChoose();
  expect(kept).toMatchObject({ step: 'initial', remark: 'Offline', selectedCause: { code: 'CA40.Z' } });

  memory.entries.set(NOTE, 'Ask the son');
  coding.failNext('/initial/', new ApiError(422, 'final_blocked', undefined, undefined, { messages: ['Not yet.'] }));
  press('Save Step 1');
  await screen.findByText('Not yet.');
  expect(onSaved).toHaveBeenCalledOnce();
  expect(coding.bodies('/initial/')).toMatchObject([{ remark: 'Offline' }]);
  // The only step takes all that was entered with it.
  expect(coding.bodies('/note')).toEqual([{ content: 'Ask the son' }]);

  coding.failNext('/initial/', new ApiError(403));
  press('Save Step 1');
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  expect([kept, screen.queryByTestId('doris-panel')]).toEqual([undefined, null]);
  screen.getByText('Your case allocation is no longer active.');
});

test('a masked project shows Step 1 again and asks only for the final cause', async () => {
  await open(['CA40.Z'], {}, 'HILLS');
  type('Part I line 1 interval', '5');
  press('Part I line 1 interval unit');
  fireEvent.click(await screen.findByLabelText('Part I line 1 interval unit: Days'));
  await processAndChoose();
  press('Save Step 1');
  fireEvent.click(await screen.findByLabelText(/^Use Step 1 underlying cause: CA40.Z/));
  screen.getByText(/ — CA40\.Z \(5 days\)$/);
  await screen.findByText('Your choice matches your Step 1 underlying cause.');
  screen.getByText(/^DORIS suggests: CA40.Z — Pneumonia/);
  press('Save final cause');
  await screen.findByText(/Narrative Quality/);
  expect(coding.bodies('/finalize/')).toEqual([{ conclusive_cod: 'CA40.Z', remark: '' }]);
  expect(isDisabled('Save final cause')).toBe(false);
});

test('a case is reported as not codeable', async () => {
  const { onDone } = await open([]);
  press('Not-codeable reason: Other');
  expect(isDisabled('Submit not-codeable report')).toBe(true);
  type('Other not-codeable reason', ' Wrong person ');
  press('Submit not-codeable report');
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  expect(coding.bodies('/not-codeable/')).toEqual([{ reason: 'others', other: 'Wrong person' }]);
});
