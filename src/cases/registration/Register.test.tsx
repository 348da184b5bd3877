import { cleanup, screen } from '@testing-library/react';
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { setSecureItem } from '../../platform/secureStore.node';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { setMeta } from '../../store/db/meta';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { openApp } from '../../testing/testApp';
import { connectTestPhone } from '../../testing/testPhone';
import { Register } from './Register';

const {
  trainingPending: { userId, email },
  password,
  projects: { flat, training },
} = PRACTICE;

let phone: ReturnType<typeof connectTestPhone>;
beforeEach(async () => {
  phone = connectTestPhone();
  await setSecureItem('ui_locale', 'en');
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
});
afterEach(async () => {
  cleanup();
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

/** The form as the tab opens it, while the home works in the given project. */
async function openFromTab(home: { projectId: string }): Promise<void> {
  await setMeta(await openInterviewerDb(userId), 'worklist.project.v1', home.projectId);
  await openApp({ register: Register }, `/register?userId=${userId}`);
}

test('a death registered from the tab belongs where the home works, and the form says where that is', async () => {
  await refreshReferenceData(userId, await openInterviewerDb(userId), { force: true });
  await openFromTab(flat);
  await screen.findByText(new RegExp(flat.name));
  cleanup();
  await openFromTab(training);
  await screen.findByText(/^Training mode/);
});
