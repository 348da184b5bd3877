/*
 * Checks when a phone may leave its server, through both the dialog shown to the user and the
 * action behind it. Each test starts enrolled with one open store, brings the accounts into some
 * state, then looks at the last dialog and runs the change itself. A dialog with a single button
 * means the change is blocked, while two buttons offer to cancel or go on. The device record tells
 * whether the phone was really released.
 */
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { loadAccounts, loadDevice } from '../accounts/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { signIn } from '../accounts/signIn';
import { signOut } from '../accounts/signOut';
import { createStandaloneAccount } from '../accounts/standaloneAccount';
import { shown } from '../platform/dialogs.node';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  lockAll,
  openInterviewerDb,
  unlockInterviewerDb,
} from '../store/db/interviewerDb';
import { setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { countDrafts } from '../store/drafts/draftLists';
import { uploadQueuedWork } from '../sync/upload/uploadQueue';
import { connectTestPhone } from '../testing/testPhone';
import { queueInterview } from '../testing/testWork';
import { confirmReEnrol, reEnrolDevice } from './reEnrolConfirm';

const { userId, email, name } = PRACTICE.interviewer;
/**
 * Stands in for the app's own lock, and resolves to true because reEnrolDevice stops on anything
 * falsy.
 */
const lock = () => lockAll().then(() => true);

let phone: ReturnType<typeof connectTestPhone>;

beforeEach(async () => {
  phone = connectTestPhone();
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
});
afterEach(async () => {
  await lockAll();
  await deleteInterviewerDb(userId);
  phone.disconnect();
});

// Both cases block for different reasons: the first store counts one interview to send, the second
// can't be counted while its user is still signed in.
test.each([
  ['unsent work', async () => queueInterview(await openInterviewerDb(userId))],
  ['a locked store, which may hold some,', lockAll],
])('%s keeps the phone with its server', async (_, prepare) => {
  await prepare();
  await confirmReEnrol(await loadAccounts(), () => {});
  expect(shown.at(-1)).toMatchObject({ message: expect.stringContaining(name), buttons: [expect.anything()] });
  // The action counts again by itself and refuses, even though nobody went through the dialog.
  await expect(reEnrolDevice(await loadAccounts(), lock)).rejects.toThrow('unsent_work');
  expect(await loadDevice()).toBeDefined();
});

test('a colleague who is signed in too has to sign out, as both profiles are never open together', async () => {
  const { colleague, password } = PRACTICE;
  // The blank line in the pattern comes from the empty entry that is put before the closing
  // advice, which appears when something blocks and more than one account is signed in.
  const way = expect.stringMatching(/Grace Udaharan: locked.*\n\nOnly one profile .* sign out\./);
  await signIn(colleague.email, password);
  await confirmReEnrol(await loadAccounts(), () => {});
  expect(shown.at(-1)).toMatchObject({ message: way, buttons: [expect.anything()] });
  // After signing out, a store that can't be counted no longer blocks, so the same call can go
  // through.
  await signOut(colleague.userId);
  await reEnrolDevice(await loadAccounts(), lock);
  expect(await loadDevice()).toBeUndefined();
});

test('a sent interview that stayed for its coding is named, but keeps nobody here', async () => {
  const db = await openInterviewerDb(userId);
  // The note is filed under the key prefix plus the id of the queued interview, which ties it to
  // that one interview.
  await setMeta(db, META.codingNote + (await queueInterview(db)), { content: 'Ask about the fever' });
  await uploadQueuedWork(userId, db);
  // Confirms that the upload left the draft on the phone; otherwise the dialog below would have no
  // reason to name its owner.
  expect(await countDrafts(db)).toBe(1);
  await confirmReEnrol(await loadAccounts(), () => {});
  // The name stands on its own line after the note about kept data, and both buttons are there
  // because a kept copy doesn't block.
  expect(shown.at(-1)).toMatchObject({
    message: expect.stringMatching(`Their data stays on this phone.*\n${name}`),
    buttons: [{ style: 'cancel' }, { style: 'destructive' }],
  });
  await reEnrolDevice(await loadAccounts(), lock);
  expect(await loadDevice()).toBeUndefined();
});

test('with nothing to send, the accounts are signed out and the device is forgotten, but only after a lock', async () => {
  // The lock is tried before any sign-out, so a failed one leaves the accounts and the device as
  // they were and the next call can still succeed.
  await expect(reEnrolDevice(await loadAccounts(), async () => false)).rejects.toThrow('lock_failed');
  await reEnrolDevice(await loadAccounts(), lock);
  // The account record stays in the list, marked as signed out; only the device is gone.
  expect([await loadDevice(), (await loadAccounts())[0]?.signed_out]).toEqual([undefined, true]);
});

test('an account without a server, which stays locked beside the others, keeps nobody from another server', async () => {
  // Releases the phone first, so that the standalone account is created on a phone without a
  // server.
  await reEnrolDevice(await loadAccounts(), lock);
  await createStandaloneAccount('standalone-1', 'Asha');
  await createInterviewerDb('standalone-1', '246810');
  await queueInterview(await openInterviewerDb('standalone-1'));
  await lockAll();
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  // The user's store outlived the first change of server and opens with the same PIN. It must be
  // open here, or it would be the one that blocks.
  await unlockInterviewerDb(userId, '246810');
  await confirmReEnrol(await loadAccounts(), () => {});
  // The standalone store is locked and holds a queued interview, yet the dialog has two buttons,
  // as such accounts are left out of the count.
  expect(shown.at(-1)).toMatchObject({ buttons: [expect.anything(), expect.anything()] });
  await reEnrolDevice(await loadAccounts(), lock);
  const { signed_out } = (await loadAccounts()).find(({ standalone }) => standalone) ?? {};
  // The standalone account is passed to signOut like the rest, but its record must not end up
  // marked as signed out.
  expect([await loadDevice(), signed_out]).toEqual([undefined, undefined]);
  // The shared cleanup deletes only the interviewer's store, so this one has to go here.
  await deleteInterviewerDb('standalone-1');
});
