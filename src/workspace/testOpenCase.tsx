// An open case on screen, for the tests of what its user does to it.
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { WorkspaceRecord } from '../coding/contracts/workspace';
import { createWorkspaceApi } from '../coding/workspaceApi';
import { ToastProvider } from '../kit/toasts';
import type { JsonValue } from '../lib/check';
import { setLifecycle } from '../platform/lifecycle.node';
import { forgetEntries } from '../store/drafts/caseEntries';
import type { TestCase } from '../testing/testCase';
import { CaseWorkspaceScreen } from './CaseWorkspaceScreen';
import { DorisPanel } from './certificate/DorisPanel';

const CAUSE = 'vacodassessment';

export const control = <Element extends HTMLElement = HTMLInputElement>(label: string | RegExp) =>
  screen.getByLabelText<Element>(label);
export const press = (label: string | RegExp) => fireEvent.click(control(label));
export const type = (label: string, value: string) => fireEvent.change(control(label), { target: { value } });
export async function pick(label: string, query: string, result: RegExp) {
  fireEvent.change(await screen.findByLabelText(label), { target: { value: query } });
  fireEvent.click(await screen.findByLabelText(result));
}

/** After each test. */
export function leaveCase() {
  cleanup();
  setLifecycle('active');
  forgetEntries({});
}

/** As a host does with each visit: every one has an API and a transport of its own. */
export function show(
  { request, identity }: TestCase,
  { section = CAUSE, userId = '1001', Part1 = [] as JsonValue[] } = {},
) {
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
export function visitAgain(...visit: Parameters<typeof show>) {
  cleanup();
  return show(...visit);
}

export function lookElsewhere() {
  act(() => setLifecycle('background'));
  act(() => setLifecycle('active'));
}
