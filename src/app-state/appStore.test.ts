import { createPracticeServer } from '../../practice-server/server';
import { notifyAccessChange, setActiveSlot, writeJson } from '../accounts/accounts';
import { t } from '../language/i18n';
import type { AccessSummary } from '../model/access';
import type { AccountRecord } from '../model/account';
import { resetBuild } from '../platform/build.node';
import { answerRequestsWith } from '../platform/http.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { setNetworkState } from '../platform/network.node';
import { deleteSecureItem, resetSecureStore } from '../platform/secureStore.node';
import { resetNetwork } from '../server/network';
import {
  createInterviewerDb,
  deleteInterviewerDb,
  isUnlocked,
  lockAll,
  unlockInterviewerDb,
} from '../store/db/interviewerDb';
import { type AppStore, createAppStore } from './appStore';
import { BACKGROUND_LOCK_MS, IDLE_LOCK_MS } from './autoLock';

const USER = '1001';
const PIN = '482913';
const SERVER = 'https://practice.tamsel.example';

const account = (change: Partial<AccountRecord> = {}): AccountRecord => ({
  user_id: USER,
  name: 'Asha Namuna',
  server: SERVER,
  collection_access: true,
  ...change,
});
const access = (change: object = {}) =>
  ({ user: { user_id: USER, name: 'Asha' }, projects: [], server_time: '1', ...change }) as unknown as AccessSummary;

let calls: string[];
let store: AppStore;
let stop: () => void;

async function startApp(): Promise<void> {
  calls = [];
  const service =
    <Result>(name: string, result: Result) =>
    async (): Promise<Result> => {
      calls.push(name);
      return result;
    };
  store = createAppStore(
    {
      refreshNativeNotifications: service('notifications', false),
      runNativeSync: service('sync', { sync: { sent: 0, failed: 0, remaining: 0, supersededUniqueIds: [] } }),
      refreshReferenceData: service('reference', {}),
      uploadQueuedWork: service('upload', {}),
      reconcileReferenceAccess: service('reconcile', undefined),
      rememberCollectionGate: service('gate', undefined),
    },
    { goHome: () => calls.push('home'), open: (path) => calls.push(path) },
  );
  stop = store.start();
  await vi.waitUntil(() => store.view().ready);
  calls = [];
}

beforeEach(async () => {
  await writeJson('device', { device_id: 'D1', server: SERVER, project_id: 'PRJ1', project_name: 'Practice' });
  await writeJson('accounts', [account()]);
  await startApp();
});

afterEach(async () => {
  vi.useRealTimers();
  stop();
  setLifecycle('active');
  await setActiveSlot('active');
  await deleteInterviewerDb(USER);
  resetSecureStore();
  resetNetwork();
  resetBuild();
});

test('accounts of another server than the phone’s are never shown, and an equal reload changes nothing', async () => {
  await writeJson('accounts', [account(), account({ user_id: '2', server: 'https://other.tamsel.example' })]);
  const before = store.view().accounts;
  await store.operations.reload();
  expect(store.view().accounts).toBe(before);
});

test('an app that could not read its accounts at the start tries again by itself', async () => {
  stop();
  await writeJson('accounts', 'unreadable');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const started = startApp();
  await vi.advanceTimersByTimeAsync(100);
  await writeJson('accounts', [account()]);
  await vi.advanceTimersByTimeAsync(5000);
  await started;
});

test('locking closes the stores and goes home; with nothing open it does nothing', async () => {
  expect(await store.operations.lockNow()).toBe(true);
  expect([calls, store.view().lockVersion]).toEqual([[], 0]);

  await createInterviewerDb(USER, PIN);
  const reasons: string[] = [];
  store.operations.onBeforeLock(async (reason) => reasons.push(reason));
  expect(await store.operations.lockNow()).toBe(true);
  expect([calls, reasons, store.view().lockVersion, isUnlocked(USER)]).toEqual([['home'], ['lock'], 1, false]);
});

test('screens that Android makes anew after a long absence ask for the PIN too', async () => {
  await createInterviewerDb(USER, PIN);
  setLifecycle('background');
  stop();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + BACKGROUND_LOCK_MS + 1000 });
  setLifecycle('active');
  await startApp();
  await vi.waitUntil(() => !isUnlocked(USER));
});

test('an editor that cannot save keeps the stores open, and the idle lock tries again later', async () => {
  await createInterviewerDb(USER, PIN);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  store.operations.activity();
  let fails = true;
  store.operations.onBeforeLock(async () => {
    if (fails) throw new Error('draft_not_saved');
  });
  await vi.advanceTimersByTimeAsync(IDLE_LOCK_MS);
  expect(isUnlocked(USER)).toBe(true);
  expect(store.view().error).toBeTruthy();

  fails = false;
  await vi.advanceTimersByTimeAsync(IDLE_LOCK_MS);
  vi.useRealTimers();
  await vi.waitUntil(() => !isUnlocked(USER));
  expect(store.view().error).toBeUndefined();
});

test('an open interview is told of an ended session once it is closed, of a lost access when it is saved', async () => {
  await createInterviewerDb(USER, PIN);
  const publish = async (change: Partial<AccountRecord>) => {
    await writeJson('accounts', [account(change)]);
    await store.operations.reload();
  };
  const release = store.operations.holdRefresh();
  await publish({ needs_sign_in: true, collection_access: false, offline_coding_access: [] });
  expect(store.view().accounts).toEqual([account({ offline_coding_access: [] })]);
  release();
  await vi.waitUntil(() => store.view().accounts[0]?.needs_sign_in);

  await publish({});
  store.operations.holdRefresh();
  const seen: unknown[] = [];
  store.operations.onBeforeLock(() => Promise.reject(new Error('draft_not_saved')));
  store.operations.onBeforeLock(async (reason) => seen.push(reason, store.view().accounts[0]?.access_removed));
  await publish({ needs_sign_in: true, access_removed: true });
  expect([seen, store.view().accounts[0]?.access_removed]).toEqual([['lock', undefined], true]);
});

test('what is open goes on when somebody else of the phone loses the access', async () => {
  await createInterviewerDb(USER, PIN);
  const other = account({ user_id: '1002' });
  await writeJson('accounts', [account(), other]);
  await store.operations.reload();
  store.operations.holdRefresh();
  const hook = vi.fn(async () => {});
  store.operations.onBeforeLock(hook);
  for (const accounts of [[account(), { ...other, access_removed: true }], [account()]]) {
    await writeJson('accounts', accounts);
    await store.operations.reload();
  }
  expect(hook).not.toHaveBeenCalled();
});

test('the texts of a chosen language are asked for again when they did not arrive', async () => {
  const server = createPracticeServer({ deaths: 0 });
  server.misbehave({ path: '/api/v1/ui-strings', drop: 'before' });
  answerRequestsWith(server.fetch);
  await store.operations.chooseUiLocale('mr');
  await vi.waitUntil(async () => {
    await store.operations.reload();
    return t('save') === 'जतन करा';
  });
  answerRequestsWith(null);
});

test('new terms, which nobody can accept without a network, wait for one', async () => {
  await writeJson('accounts', [account({ terms_required: true })]);
  await store.operations.reload();
  for (const isConnected of [false, true]) {
    setNetworkState({ isConnected, isInternetReachable: isConnected });
    await vi.waitUntil(() => (store.view().accounts[0]?.terms_required === true) === isConnected);
  }
});

test('data changes during holds step the version once, when the last hold ends', () => {
  const { holdRefresh, dataChanged } = store.operations;
  const [first, second] = [holdRefresh(), holdRefresh()];
  dataChanged();
  first();
  first();
  dataChanged();
  expect(store.view().lockVersion).toBe(0);
  second();
  expect(store.view().lockVersion).toBe(1);
});

test('an access summary reaches the store once it is open, and again only when more than the clock changed', async () => {
  await createInterviewerDb(USER, PIN);
  await lockAll();
  await notifyAccessChange(USER, access());
  expect(calls).toEqual([]);

  await unlockInterviewerDb(USER, PIN);
  store.operations.unlocked();
  await vi.waitUntil(() => calls.includes('reconcile'));
  expect(calls.filter((call) => call !== 'notifications')).toEqual(['gate', 'reconcile']);

  calls = [];
  await notifyAccessChange(USER, access({ server_time: '2' }));
  expect(calls).toEqual(['gate']);
  await notifyAccessChange(USER, access({ is_admin: true }));
  expect(calls).toEqual(['gate', 'gate', 'reconcile']);
});

test('switching to a slot without a phone opens its enrolment and leaves the slot as it was', async () => {
  expect(await store.operations.switchSlot('demo')).toBe(true);
  expect([calls, store.view().slot]).toEqual([['/demo'], 'active']);
});

test('whoever tried the demo first can leave it for a phone that belongs to no server yet', async () => {
  await writeJson('demo.device', { device_id: 'D2', server: SERVER, project_id: 'DEMO', project_name: 'Demo' });
  await deleteSecureItem('device');
  await store.operations.switchSlot('demo');
  calls = [];
  expect(await store.operations.switchSlot('active')).toBe(true);
  expect([calls, store.view().slot, store.view().device]).toEqual([['home'], 'active', undefined]);
});

test('leaving the app saves what is open and sends queued work of open stores; returning refreshes all', async () => {
  await createInterviewerDb(USER, PIN);
  const stopLoop = store.startLoop();
  await vi.waitUntil(() => calls.includes('reference'));
  calls = [];
  const forget = store.operations.onBeforeLock(async (reason) => void calls.push(reason));
  setLifecycle('background');
  await vi.waitUntil(() => calls.includes('upload'));
  forget();
  setLifecycle('active');
  await vi.waitUntil(() => calls.includes('reference'));
  stopLoop();
  expect(calls).toEqual(['save', 'upload', 'notifications', 'reference']);
});
