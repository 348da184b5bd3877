import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { setBrowserDraftOwner } from '../coding/browserDraft';
import type { WorkspaceIdentity } from '../coding/contracts/workspace';
import { forgetEntries } from '../store/drafts/caseEntries';
import { takeTestCase } from '../testing/testCase';
import { CaseWorkspaceScreen } from './CaseWorkspaceScreen';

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
