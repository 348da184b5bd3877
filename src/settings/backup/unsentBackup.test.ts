import { getRegistration, listRegistrations } from '../../store/cases/registrations';
import { getRegistrationConsent, saveDraftConsent, saveRegistrationConsent } from '../../store/consent/consentStore';
import { setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { deleteDraftForGood } from '../../store/drafts/draftLifecycle';
import { countUnsentWork, getDraftRow } from '../../store/drafts/draftLists';
import { saveOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { openTestStore, testCoding } from '../../testing/testStore';
import { askConsent, DECEASED, queueDeath, queueInterview, takePhoto } from '../../testing/testWork';
import { writeBackup } from './backup';
import { restoreBackup } from './restore';

const PASSPHRASE = 'two rivers and a hill';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  phone = await signInTestInterviewer();
});
afterEach(() => phone.end());

const deaths = () => [...phone.server.state.deaths.values()];
const interviews = () => [...phone.server.state.interviews.values()];

async function backedUpDeath() {
  const { userId, db } = phone;
  const id = await queueDeath(db);
  await saveRegistrationConsent(db, id, await askConsent(userId, db, 'granted'));
  const draftId = await queueInterview(db, undefined, { binding: { clientDeathId: id } });
  await setMeta(db, META.draftConfig + draftId, {}); // as the interview's screen does
  return { id, draftId, uri: await writeBackup(db, userId, PASSPHRASE, new Date()) };
}

test('a death registered offline reaches the server once, from whatever phone its backup is restored on', async () => {
  const { userId, db } = phone;
  const { id, uri } = await backedUpDeath();
  const newPhone = await openTestStore();
  expect(await restoreBackup(newPhone, userId, uri, PASSPHRASE)).toEqual({ restored: 2, skipped: 0 });
  expect(await getRegistration(newPhone, id)).toEqual(await getRegistration(db, id));
  expect(await getRegistrationConsent(newPhone, id)).toEqual(await getRegistrationConsent(db, id));
  for (const store of [newPhone, db]) {
    await uploadQueuedWork(userId, store);
    expect(await countUnsentWork(store)).toBe(0);
  }
  expect(deaths()).toMatchObject([{ client_death_id: id, fields: DECEASED }]);
  expect(interviews()).toMatchObject([{ death_id: deaths()[0]?.death_id }]);
  await newPhone.closeAsync();
});

test('an interview that was sent and corrected since its backup is not replaced from a new phone', async () => {
  const { userId, db } = phone;
  const { draftId, uri } = await backedUpDeath();
  await uploadQueuedWork(userId, db);
  const corrected = { answers_json: '{"Id10013":"yes","Id10017":"Corrected"}', answers_sha256: null };
  for (const held of [...interviews(), ...phone.server.state.drafts.values()]) Object.assign(held, corrected);
  const newPhone = await openTestStore();
  await restoreBackup(newPhone, userId, uri, PASSPHRASE);
  await uploadQueuedWork(userId, newPhone);
  expect(interviews()).toMatchObject([corrected]);
  expect(await getDraftRow(newPhone, draftId)).toMatchObject({ upload_issue: 'overtaken' });
  await newPhone.closeAsync();
});

test('a photo and a coding come back to their interview, unless its respondent has refused since', async () => {
  const { userId, db } = phone;
  for (const id of ['agreed', 'refused']) {
    await queueInterview(db, { Id10013: 'yes', md_im1: await takePhoto(db, id, 'md_im1') }, { id });
    await saveOfflineCoding(db, testCoding(id));
  }
  const uri = await writeBackup(db, userId, PASSPHRASE, new Date());
  await db.execAsync('DELETE FROM attachments; DELETE FROM offline_coding');
  await saveDraftConsent(db, 'refused', await askConsent(userId, db, 'refused'));
  await restoreBackup(db, userId, uri, PASSPHRASE);
  const held = 'SELECT draft_id AS id FROM attachments UNION ALL SELECT client_draft_id FROM offline_coding';
  expect(await db.getAllAsync(held)).toEqual([{ id: 'agreed' }, { id: 'agreed' }]);
});

test.each([
  ['which it has not discarded, is not sent again', 0],
  ['which it has discarded, comes back for its case', 1],
])('a death that this phone has registered since its backup is not; its interview, %s', async (_, restored) => {
  const { userId, db } = phone;
  const { draftId, uri } = await backedUpDeath();
  if (restored) await deleteDraftForGood(db, draftId);
  await uploadQueuedWork(userId, db);
  const [death] = deaths();
  phone.takeSent();
  expect(await restoreBackup(db, userId, uri, PASSPHRASE)).toEqual({ restored, skipped: 2 - restored });
  expect(await listRegistrations(db)).toEqual([]);
  const { death_id, unique_id } = death ?? {};
  expect(await getDraftRow(db, draftId)).toEqual(restored ? expect.objectContaining({ death_id, unique_id }) : null);
  await uploadQueuedWork(userId, db);
  const sent = phone.takeSent().map((request) => request.split('/').at(-1));
  expect([sent.includes('deaths'), sent.includes('submissions')]).toEqual([false, restored === 1]);
  expect([await countUnsentWork(db), interviews().length]).toEqual([0, 1]);
});
