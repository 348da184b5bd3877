import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { router } from 'expo-router';
import { PRACTICE } from '../../../practice-server/accounts';
import { useUnlocked } from '../../app-state/useUnlocked';
import { shown } from '../../platform/dialogs.node';
import { documents, type PickedDocument } from '../../platform/documents.node';
import { fileExists } from '../../platform/files';
import { screen as phoneScreen } from '../../platform/screen.node';
import { resetSecureStore, setSecureItem } from '../../platform/secureStore.node';
import { STANDALONE_ID_PREFIX, standaloneProjectId } from '../../standalone/project';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  openInterviewerDb,
  unlockInterviewerDb,
} from '../../store/db/interviewerDb';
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

test('a passphrase that was long enough for an older backup still opens it, also where "é" was two letters', async () => {
  const { db, userId, end } = await signInAmongCases(PRACTICE.interviewer);
  onTestFinished(() => {
    documents.next = null;
    return end();
  });
  await openApp({ index: () => <WhileUnlocked {...{ db, userId }} /> }, '/');
  fireEvent.click(await screen.findByText('Restore from a backup'));
  const passphrase = 'cafe\u0301 at sea';
  const pick = nextDocument();
  pick({ uri: await writeBackup(db, userId, passphrase, new Date()), name: 'backup' });
  fireEvent.change(screen.getByLabelText(/^Backup passphrase/), { target: { value: passphrase } });
  fireEvent.click(screen.getByText('Choose the backup file'));
  await screen.findByText(/^0 records restored/);
});

/** A restore on a phone whose copy of one interview is newer, and that has lost the other one. */
async function restoreOlderBackup() {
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
  const app = await openApp({ index: () => <WhileUnlocked {...{ db, userId }} />, home: () => null }, '/');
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
  return {
    app,
    pick: () => pick({ uri, name: 'backup' }),
    question: () => screen.findByText(/^1 records on this phone are newer/),
    names: async () =>
      (await listDraftsNamed(await openInterviewerDb(userId))).map(({ deceased_name }) => deceased_name),
    unlock: () => unlockInterviewerDb(userId, '246810'),
  };
}

test.each([
  { who: 'keeps the newer interviews of the phone', leaves: 'never' },
  { who: 'has left the settings, and cannot be asked about newer interviews,', leaves: 'early' },
  { who: 'leaves the settings while the question waits', leaves: 'late' },
])('whoever $who still gets the rest of the backup', async ({ leaves }) => {
  const { pick, question, names } = await restoreOlderBackup();
  const leave = () => act(() => router.replace('/home'));
  if (leaves === 'early') leave();
  expect(phoneScreen.keptOn).toBe(true);
  pick();
  if (leaves !== 'early') await question();
  if (leaves === 'late') leave();
  if (leaves === 'never') fireEvent.click(screen.getByText("Keep this phone's"));
  await screen.findByText('1 records restored, 1 already here and kept.');
  expect(phoneScreen.keptOn).toBe(false);
  expect(await names()).toEqual(['Kamala Bai', 'Ravi']);
  if (leaves !== 'never') return;

  fireEvent.click(screen.getByText('Export my records'));
  fireEvent.click(screen.getByText('Export as JSON'));
  await screen.findByText('2 records shared.');
  expect(shown.at(-1)).toMatchObject({ kind: 'share', what: expect.stringMatching(/\.json$/) });
});

test('the screen stays on until the last of two actions has ended', async () => {
  const { pick } = await restoreOlderBackup();
  for (const path of ['/home', '/']) act(() => router.replace(path));
  fireEvent.click(await screen.findByText('Export my records'));
  fireEvent.click(screen.getByText('Export as JSON'));
  await screen.findByText('1 records shared.');
  expect(phoneScreen.keptOn).toBe(true);
  pick();
  await waitFor(() => expect(phoneScreen.keptOn).toBe(false));
});

test('a lock while the question waits says that nothing was restored', async () => {
  const { app, pick, question, names, unlock } = await restoreOlderBackup();
  pick();
  await question();
  await act(() => app().lockNow());
  expect(shown.at(-1)).toMatchObject({
    title: 'Restore from a backup',
    message: expect.stringMatching(/^The app locked before this was finished. Nothing was changed/),
  });
  await unlock();
  expect(await names()).toEqual(['Kamala Bai']);
});
