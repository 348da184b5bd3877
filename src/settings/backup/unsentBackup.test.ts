import { getRegistration, listRegistrations } from '../../store/cases/registrations';
import { getRegistrationConsent, saveRegistrationConsent } from '../../store/consent/consentStore';
import { countUnsentWork, getDraftRow } from '../../store/drafts/draftLists';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { openTestStore } from '../../testing/testStore';
import { askConsent, DECEASED, queueDeath, queueInterview } from '../../testing/testWork';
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

test('a death that this phone has registered since its backup is not sent again, and gets its interview', async () => {
  const { userId, db } = phone;
  const { draftId, uri } = await backedUpDeath();
  await uploadQueuedWork(userId, db);
  const [death] = deaths();
  phone.takeSent();
  expect(await restoreBackup(db, userId, uri, PASSPHRASE)).toEqual({ restored: 1, skipped: 1 });
  expect(await listRegistrations(db)).toEqual([]);
  expect(await getDraftRow(db, draftId)).toMatchObject({ death_id: death?.death_id, unique_id: death?.unique_id });
  await uploadQueuedWork(userId, db);
  expect(phone.takeSent().some((request) => request.endsWith('/deaths'))).toBe(false);
  expect([await countUnsentWork(db), interviews().length]).toEqual([0, 1]);
});
