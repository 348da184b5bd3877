import { act, fireEvent, screen } from '@testing-library/react';
import { router } from 'expo-router';
import { PRACTICE } from '../../../practice-server/accounts';
import { useUnlocked } from '../../app-state/useUnlocked';
import { shown } from '../../platform/dialogs.node';
import { documents, type PickedDocument } from '../../platform/documents.node';
import { fileExists } from '../../platform/files';
import { resetSecureStore, setSecureItem } from '../../platform/secureStore.node';
import { STANDALONE_ID_PREFIX, standaloneProjectId } from '../../standalone/project';
import { createInterviewerDb, deleteInterviewerDb, openInterviewerDb } from '../../store/db/interviewerDb';
import { deleteDraft } from '../../store/drafts/draftLifecycle';
import { listDraftsNamed } from '../../store/drafts/draftLists';
import { createDraftStore } from '../../store/drafts/drafts';
import { openApp } from '../../testing/testApp';
import { testDraft } from '../../testing/testStore';
import { signInAmongCases } from '../../testing/testSupervision';
import { writeBackup } from './backup';
import { DataActions } from './DataActions';
import type { DataActionsProps } from './useDataActions';

const PASSPHRASE = 'two rivers and a hill';

const WhileUnlocked = (props: DataActionsProps) => (useUnlocked(props.userId) ? <DataActions {...props} /> : null);

/** The file picker is open until the returned function is called. */
function nextDocument() {
  let pick = (_file: PickedDocument) => {};
  documents.next = new Promise((resolve) => {
    pick = resolve;
  });
  return (file: PickedDocument) => pick(file);
}

test('a restore says so when the phone locked while the file was being looked for', async () => {
  const { db, userId, end } = await signInAmongCases(PRACTICE.interviewer);
  onTestFinished(() => {
    documents.next = null;
    return end();
  });
  const app = await openApp({ index: () => <WhileUnlocked {...{ db, userId }} /> }, '/');
  fireEvent.click(await screen.findByText('Restore from a backup'));
  const uri = await writeBackup(db, userId, PASSPHRASE, new Date());
  const pick = nextDocument();
  fireEvent.change(screen.getByLabelText(/^Backup passphrase/), { target: { value: PASSPHRASE } });
  fireEvent.click(screen.getByText('Choose the backup file'));

  await act(() => app().lockNow());
  pick({ uri, name: 'backup' });
  await screen.findByText(/^The app locked before this was finished/);
  expect(await fileExists(uri)).toBe(false);
});

test.each([
  { who: 'keeps the newer interviews of the phone', hasLeft: false },
  { who: 'has left the settings, and cannot be asked about newer interviews,', hasLeft: true },
])('whoever $who still gets the rest of the backup', async ({ hasLeft }) => {
  const userId = `${STANDALONE_ID_PREFIX}asha`;
  onTestFinished(async () => {
    documents.next = null;
    await deleteInterviewerDb(userId);
    resetSecureStore();
  });
  await setSecureItem('ui_locale', 'en');
  await setSecureItem('accounts', JSON.stringify([{ user_id: userId, name: 'Asha', standalone: true }]));
  await createInterviewerDb(userId, '246810');
  const db = await openInterviewerDb(userId);
  await openApp({ index: () => <WhileUnlocked {...{ db, userId }} />, home: () => null }, '/');
  fireEvent.click(await screen.findByText('Restore from a backup'));
  const save = (id: string, name: string, day: string) =>
    createDraftStore(db, { projectId: standaloneProjectId(userId), siteId: 'S' }).save(
      testDraft(id, { Id10017: name }, `2026-03-0${day}T08:00:00Z`),
    );
  await save('both', 'Kamala', '1');
  await save('lost', 'Ravi', '1');
  const uri = await writeBackup(db, userId, PASSPHRASE, new Date());
  await save('both', 'Kamala Bai', '2');
  await deleteDraft(db, 'lost');

  const pick = nextDocument();
  fireEvent.change(screen.getByLabelText(/^Backup passphrase/), { target: { value: PASSPHRASE } });
  fireEvent.click(screen.getByText('Choose the backup file'));
  if (hasLeft) act(() => router.replace('/home'));
  pick({ uri, name: 'backup' });
  if (!hasLeft) {
    await screen.findByText(/^1 records on this phone are newer/);
    fireEvent.click(screen.getByText("Keep this phone's"));
  }
  await screen.findByText('1 records restored, 1 already here and kept.');
  expect((await listDraftsNamed(db)).map(({ deceased_name }) => deceased_name)).toEqual(['Kamala Bai', 'Ravi']);
  if (hasLeft) return;

  fireEvent.click(screen.getByText('Export my records'));
  fireEvent.click(screen.getByText('Export as JSON'));
  await screen.findByText('2 records shared.');
  expect(shown.at(-1)).toMatchObject({ kind: 'share', what: expect.stringMatching(/\.json$/) });
});
