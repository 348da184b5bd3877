import { PRACTICE } from '../../practice-server/accounts';
import { answerRequestsWith } from '../platform/http.node';
import { listCases } from '../store/cases/cases';
import { createInterviewerDb, deleteInterviewerDb, openInterviewerDb } from '../store/db/interviewerDb';
import { getDraftRow } from '../store/drafts/draftLists';
import { createDraftStore } from '../store/drafts/drafts';
import { signInTestInterviewer } from '../testing/testInterviewer';
import { testDraft } from '../testing/testStore';
import { queueDeath, queueInterview } from '../testing/testWork';
import { createNativeSync } from './nativeNotificationSync';
import { refreshReferenceData } from './reference/referenceData';
import { sendQueuedWork, syncInterviewer } from './sync';

const { projectId, siteId } = PRACTICE.projects.flat;
const INTERVIEW = '8d7a3c52-5c0e-4f3b-9a2f-0d5c1e6b7a90';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  phone = await signInTestInterviewer();
});
afterEach(async () => {
  await phone.end();
  vi.restoreAllMocks();
});

const sync = (onDraftConflict?: (draftId: string) => void) =>
  syncInterviewer(phone.userId, phone.db, undefined, onDraftConflict);
/** An interview that was begun for a death registered on the phone. */
async function beginInterview() {
  const clientDeathId = await queueDeath(phone.db);
  const store = createDraftStore(phone.db, { projectId, siteId, binding: { projectId, clientDeathId } });
  await store.save(testDraft(INTERVIEW, { Id10013: 'yes', Id10017: 'Kamala' }));
  return store;
}

test('a sync with nothing to send fetches the cases and says so', async () => {
  expect(await sync()).toEqual({
    sent: 0,
    failed: 0,
    remaining: 0,
    supersededUniqueIds: [],
    definitionRefresh: [{ projectId, available: true }],
  });
});

test('everything on the phone reaches the server in one sync, and the rest is reported', async () => {
  await beginInterview();
  await queueInterview(phone.db);
  const result = await sync();
  // The death, the finished interview, and the state of the one in progress.
  expect(result).toMatchObject({ sent: 3, failed: 0, remaining: 1 });
  expect(await listCases(phone.db)).toHaveLength(1);
  expect(await getDraftRow(phone.db, INTERVIEW)).toMatchObject({
    draft_sync_dirty: 0,
    server_draft_id: expect.any(String),
  });
  expect([...phone.server.state.devices.values()].map((device) => device.unsent_count)).toContain(1);
  const steps = phone.takeSent().map((request) => request.replace(/[?].*/, ''));
  const order = ['deaths', 'submissions', 'drafts/sync', 'outstanding', 'cases'].map((path) =>
    steps.findIndex((step) => step.endsWith(`/api/v1/intake/${path}`)),
  );
  expect(order).toEqual([...order].sort((a, b) => a - b));
  expect(order).not.toContain(-1);
});

test('an interview that cannot be synchronised does not end the sync', async () => {
  await beginInterview();
  await sync();
  // Its case was moved to another place.
  for (const draft of phone.server.state.drafts.values()) draft.site_id = PRACTICE.projects.flat.otherSiteId;
  phone.takeSent();
  expect(await sync()).toMatchObject({ sent: 0, failed: 1, remaining: 1 });
  expect(phone.takeSent().join()).toContain('outstanding');
});

test('a refused interview in progress does not stop the others; a lost connection ends the sync', async () => {
  await beginInterview();
  const path = '/api/v1/intake/drafts/sync';
  phone.server.misbehave({ path, status: 429, code: 'demo_limit' });
  expect(await sync()).toMatchObject({ sent: 1, failed: 1, remaining: 1 });
  expect(await getDraftRow(phone.db, INTERVIEW)).toMatchObject({ upload_issue: 'demo_limit' });

  await phone.db.runAsync('UPDATE drafts SET upload_issue = NULL');
  phone.server.misbehave({ path, drop: 'before' });
  phone.takeSent();
  await expect(sync()).rejects.toThrow(TypeError);
  expect(phone.takeSent().join()).not.toContain('outstanding');
});

test('a questionnaire that takes too long to arrive does not keep the cases away', async () => {
  const { definitionRefresh } = await phone.stall('/definition', sync);
  expect(definitionRefresh).toEqual([{ projectId, available: false, error: 'network_error' }]);
});

const steps = { syncInterviewer, refreshReferenceData, sendQueuedWork };

test('the whole round asks for everything once, and for the rights anew when it has sent something', async () => {
  const { refreshNativeNotifications, runNativeSync } = createNativeSync(steps);
  const asked = () => {
    const sent = phone.takeSent();
    return ['/me/access', '/form-options', '/prefill-policy', '/consent-config'].map(
      (path) => sent.filter((request) => request.replace(/[?].*/, '').endsWith(path)).length,
    );
  };
  await createInterviewerDb(phone.userId, '246810');
  const db = await openInterviewerDb(phone.userId);
  expect(await refreshNativeNotifications(phone.userId, db)).toBe(true);
  expect(asked()).toEqual([1, 1, 1, 1]);
  await runNativeSync(phone.userId, db);
  expect(asked()).toEqual([1, 1, 1, 1]);
  await queueDeath(db);
  await runNativeSync(phone.userId, db);
  expect(asked()).toEqual([2, 1, 1, 1]);
  await deleteInterviewerDb(phone.userId);
});

describe('what the user asks to send', () => {
  const sendNow = ({ runNativeSync } = createNativeSync(steps)) => runNativeSync(phone.userId, phone.db);

  test('goes out also when the sync that is running had sent everything before', async () => {
    const native = createNativeSync(steps);
    await queueDeath(phone.db);
    let asked: ReturnType<typeof sendNow> | undefined;
    answerRequestsWith(async (request) => {
      if (request.url.endsWith('/outstanding')) {
        await queueDeath(phone.db);
        asked = sendNow(native);
      }
      return phone.server.fetch(request);
    });
    expect((await sendNow(native)).sync).toMatchObject({ sent: 1 });
    expect((await asked)?.sync).toMatchObject({ sent: 2, failed: 0 });
    expect(phone.server.state.deaths.size).toBe(2);
  });

  test('goes out also for somebody who only registers deaths', async () => {
    await phone.end();
    phone = await signInTestInterviewer(PRACTICE.reporter);
    await expect(sendNow()).rejects.toMatchObject({ code: 'no_collection_access' });
    await queueDeath(phone.db);
    expect(await sendNow()).toEqual({ sync: { sent: 1, failed: 0, remaining: 0, supersededUniqueIds: [] } });
    expect(phone.server.state.deaths.size).toBe(1);
  });
});
