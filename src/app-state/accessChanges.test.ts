import { writeJson } from '../accounts/accounts';
import type { AccessSummary } from '../model/access';
import { StoreLockedError } from '../model/errors';
import { resetSecureStore } from '../platform/secureStore.node';
import { createInterviewerDb, deleteInterviewerDb, lockAll, unlockInterviewerDb } from '../store/db/interviewerDb';
import { createAccessChanges } from './accessChanges';

const USER = '1001';
const PIN = '482913';

test('a summary that a lock interrupts is taken up after the next unlock', async () => {
  const taken: string[] = [];
  const access = createAccessChanges({
    services: {
      async rememberCollectionGate() {
        taken.push('gate');
        if (taken.length > 1) return;
        await lockAll();
        throw new StoreLockedError();
      },
      reconcileReferenceAccess: async () => void taken.push('projects'),
    },
    saveOpenWork: async () => {},
    dataChanged() {},
    reload: async () => {},
  });
  await writeJson('accounts', [{ user_id: USER, name: 'Asha', server: 'https://practice.tamsel.example' }]);
  await createInterviewerDb(USER, PIN);
  await access.apply(USER, { projects: [] } as unknown as AccessSummary);
  expect(taken).toEqual(['gate']);
  await unlockInterviewerDb(USER, PIN);
  await access.replay();
  expect(taken).toEqual(['gate', 'gate', 'projects']);
  await lockAll();
  await deleteInterviewerDb(USER);
  resetSecureStore();
});
