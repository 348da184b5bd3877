import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { clearBrowserDraft, DORIS_DRAFT_KEY, setBrowserDraftOwner } from '../coding/browserDraft';
import type { WorkspaceIdentity } from '../coding/contracts/workspace';
import { forgetEntries } from '../store/drafts/caseEntries';
import { takeTestCase } from '../testing/testCase';
import { CaseWorkspaceScreen } from './CaseWorkspaceScreen';
import { DorisPanel } from './certificate/DorisPanel';
import { DRAFT_RESTORED } from './keptEntries';

test('a note that is not saved is in sight again after a reload of the page, also when another case was read', async () => {
  const { api, desk, identity } = await takeTestCase('COAST');
  const [finished] = (await desk.getCodingHistory()).history;
  const owner = { userId: 'kiran', role: 'coding' };
  setBrowserDraftOwner(owner.userId);
  onTestFinished(() => setBrowserDraftOwner(undefined));
  function load(opened: WorkspaceIdentity) {
    cleanup();
    forgetEntries({});
    render(
      <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
        <CaseWorkspaceScreen identity={opened} api={api} owner={owner} onExit={() => {}} />
      </SafeAreaInsetsContext>,
    );
  }
  async function expectNote() {
    expect(await screen.findByLabelText<HTMLTextAreaElement>('Private note')).toHaveProperty('value', 'Ask the son');
    screen.getByRole('button', { name: 'Hide Notes' });
  }
  load(identity);
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  screen.getByRole('button', { name: 'Notes' });
  load(identity);
  await expectNote();
  load({ vaSid: finished?.va_sid ?? '', mode: 'view' });
  await screen.findByTestId('case-summary');
  load(identity);
  await expectNote();
});

test('a certificate that comes back is kept for a reload again, after another case had the only place for it', async () => {
  const { api, request, identity } = await takeTestCase('RIVER');
  const owner = { userId: 'kiran', role: 'coding' };
  setBrowserDraftOwner(owner.userId);
  onTestFinished(() => setBrowserDraftOwner(undefined));
  onTestFinished(() => forgetEntries({}));
  function visit() {
    cleanup();
    render(
      <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
        <CaseWorkspaceScreen
          identity={identity}
          api={api}
          owner={owner}
          section="vacodassessment"
          onExit={() => {}}
          renderDoris={(workspace, onSaved, onDone) => (
            <DorisPanel {...{ workspace, identity, onSaved, onDone, api, request }} />
          )}
        />
      </SafeAreaInsetsContext>,
    );
  }
  const isKept = () => 'cod' in JSON.parse(sessionStorage.getItem(DORIS_DRAFT_KEY) ?? '{}');
  visit();
  fireEvent.click(await screen.findByLabelText('Manner of death: Disease'));
  expect(isKept()).toBe(true);
  clearBrowserDraft();
  visit();
  await screen.findByText(DRAFT_RESTORED);
  expect(isKept()).toBe(true);
  forgetEntries({});
  visit();
  fireEvent.click(await screen.findByLabelText('Process current certificate'));
  expect(isKept()).toBe(true);
});
