import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { refreshAccessSummaryForAction } from '../accounts/accessRefresh';
import { writeJson } from '../accounts/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import type { AccessSummary } from '../model/access';
import { StoreLockedError } from '../model/errors';
import { resetSecureStore } from '../platform/secureStore.node';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  lockAll,
  openInterviewerDb,
  unlockInterviewerDb,
} from '../store/db/interviewerDb';
import { reconcileReferenceAccess, refreshReferenceData } from '../sync/reference/referenceData';
import { connectTestPhone } from '../testing/testPhone';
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

test('an interviewer who was moved to another project can go on to the sync that brings it', async () => {
  const { interviewer, severalProjects, password, projects } = PRACTICE;
  const phone = connectTestPhone();
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(USER, PIN);
  await refreshReferenceData(USER, await openInterviewerDb(USER));
  const access = createAccessChanges({
    services: { rememberCollectionGate: async () => {}, reconcileReferenceAccess },
    saveOpenWork: async () => {},
    dataChanged() {},
    reload: async () => {},
  });
  const { users } = phone.server.state;
  const elsewhere = users.get(severalProjects.userId)?.grants.filter((g) => g.project_id === projects.tree.projectId);
  Object.assign(users.get(USER) ?? {}, { grants: elsewhere });
  await access.apply(USER, await refreshAccessSummaryForAction(USER));
  await lockAll();
  await deleteInterviewerDb(USER);
  phone.disconnect();
});
