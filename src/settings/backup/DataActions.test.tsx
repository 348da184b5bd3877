import { act, fireEvent, screen } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { useUnlocked } from '../../app-state/useUnlocked';
import { documents, type PickedDocument } from '../../platform/documents.node';
import { fileExists } from '../../platform/files';
import { openApp } from '../../testing/testApp';
import { signInAmongCases } from '../../testing/testSupervision';
import { writeBackup } from './backup';
import { DataActions } from './DataActions';
import type { DataActionsProps } from './useDataActions';

const PASSPHRASE = 'two rivers and a hill';

const WhileUnlocked = (props: DataActionsProps) => (useUnlocked(props.userId) ? <DataActions {...props} /> : null);

test('a restore says so when the phone locked while the file was being looked for', async () => {
  const { db, userId, end } = await signInAmongCases(PRACTICE.interviewer);
  onTestFinished(() => {
    documents.next = null;
    return end();
  });
  const app = await openApp({ index: () => <WhileUnlocked {...{ db, userId }} /> }, '/');
  fireEvent.click(await screen.findByText('Restore from a backup'));
  const uri = await writeBackup(db, userId, PASSPHRASE, new Date());
  let pick = (_file: PickedDocument) => {};
  documents.next = new Promise((resolve) => {
    pick = resolve;
  });
  fireEvent.change(screen.getByLabelText(/^Backup passphrase/), { target: { value: PASSPHRASE } });
  fireEvent.click(screen.getByText('Choose the backup file'));

  await act(() => app().lockNow());
  pick({ uri, name: 'backup' });
  await screen.findByText(/^The app locked before this was finished/);
  expect(await fileExists(uri)).toBe(false);
});
