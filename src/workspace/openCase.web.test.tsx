import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { setBrowserDraftOwner } from '../coding/browserDraft';
import { forgetEntries } from '../store/drafts/caseEntries';
import { takeTestCase } from '../testing/testCase';
import { CaseWorkspaceScreen } from './CaseWorkspaceScreen';

test('a note that is not saved is in sight again after a reload of the page', async () => {
  const { api, identity } = await takeTestCase('COAST');
  const owner = { userId: 'kiran', role: 'coding' };
  setBrowserDraftOwner(owner.userId);
  onTestFinished(() => setBrowserDraftOwner(undefined));
  function load() {
    cleanup();
    forgetEntries({});
    render(
      <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
        <CaseWorkspaceScreen identity={identity} api={api} owner={owner} onExit={() => {}} />
      </SafeAreaInsetsContext>,
    );
  }
  load();
  fireEvent.change(await screen.findByLabelText('Private note'), { target: { value: 'Ask the son' } });
  screen.getByRole('button', { name: 'Notes' });
  load();
  expect(await screen.findByLabelText<HTMLTextAreaElement>('Private note')).toHaveProperty('value', 'Ask the son');
  screen.getByRole('button', { name: 'Hide Notes' });
});
