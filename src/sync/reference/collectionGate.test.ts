import type { AccessProject, AccessSummary } from '../../model/access';
import type { StoreHandle } from '../../model/storeHandle';
import { setNetworkState } from '../../platform/network.node';
import { resetNetwork, startNetworkWatch } from '../../server/network';
import { recordServerDate, resetPhoneClock } from '../../server/phoneClock';
import { getMeta, setMeta } from '../../store/db/meta';
import { openTestStore } from '../../testing/testStore';
import {
  type CollectionGate,
  checkCollectionGate,
  evaluateGate,
  type GateEntry,
  gateMessage,
  projectToday,
  recordCollectionStart,
  rememberCollectionGate,
} from './collectionGate';

const NOON = Date.parse('2024-05-01T06:30:00Z'); // noon in India
const HOUR = 60 * 60_000;
const ENTRY: GateEntry = {
  site_id: 's1',
  enabled: true,
  start_date: null,
  end_date: null,
  daily_interviewer_limit: 5,
  today_count: 3,
  display_name: 'River',
};

/** An access summary with the rules of one project. */
const rules = (sites: object[], units: object[] = [], more: object = {}) => {
  const project = {
    project_id: 'p1',
    collection_gate: { sites, units },
    project_today: '2024-05-01',
    server_time: '2024-05-01T06:00:00Z',
    timezone: 'Asia/Kolkata',
    ...more,
  };
  return { projects: [project as unknown as AccessProject] } satisfies Pick<AccessSummary, 'projects'>;
};

let db: StoreHandle;
beforeEach(async () => {
  resetPhoneClock(); // other tests have spoken to a server with today's date
  vi.useFakeTimers({ toFake: ['Date'], now: NOON });
  db = await openTestStore();
});
afterEach(async () => {
  vi.useRealTimers();
  resetPhoneClock();
  await db.closeAsync();
});

const isOpen = async (unit?: string) => (await checkCollectionGate(db, 'p1', 's1', unit)).open;

test('the day’s limit counts the server’s interviews and those started here since', async () => {
  await rememberCollectionGate(db, rules([ENTRY]));
  await recordCollectionStart(db, 'p1', 's1');
  await recordCollectionStart(db, 'p2', 's1');
  expect(await isOpen()).toBe(true);
  await recordCollectionStart(db, 'p1', 's1', 'unit without rules');
  expect(await checkCollectionGate(db, 'p1', 's1')).toEqual({
    open: false,
    reason: 'collection_daily_limit',
    displayName: 'River',
    date: null,
    limit: 5,
  });

  // After midnight there, the old rules' count is yesterday's.
  vi.setSystemTime(NOON + 13 * HOUR);
  await setMeta(db, 'collection_gate', {
    ...(await getMeta<CollectionGate>(db, 'collection_gate')),
    fetched_at: Date.now(),
  });
  expect(await isOpen()).toBe(true);

  // The next summary has counted one of the two starts.
  vi.setSystemTime(NOON + 1);
  const counted = { server_time: new Date(NOON).toISOString() };
  await recordCollectionStart(db, 'p1', 's1');
  await rememberCollectionGate(db, rules([ENTRY], [], counted));
  expect((await getMeta<CollectionGate>(db, 'collection_gate'))?.starts).toHaveLength(1);
});

test('a start and a new summary at the same moment do not lose each other', async () => {
  await rememberCollectionGate(db, rules([ENTRY]));
  await Promise.all([
    recordCollectionStart(db, 'p1', 's1'),
    rememberCollectionGate(db, rules([ENTRY])),
    recordCollectionStart(db, 'p1', 's1'),
  ]);
  expect(await isOpen()).toBe(false);
});

test('a unit with rules of its own is judged by them', async () => {
  const unit = { ...ENTRY, org_unit_id: 'u1', daily_interviewer_limit: 4 };
  await rememberCollectionGate(db, rules([{ ...ENTRY, enabled: false }], [unit]));
  expect([await isOpen('u1'), await isOpen('u2'), await isOpen()]).toEqual([true, false, false]);
  await recordCollectionStart(db, 'p1', 's1', 'u1');
  expect(await isOpen('u1')).toBe(false);
});

test('only fresh and sound rules close anything', async () => {
  const paused = { ...ENTRY, enabled: false };
  await rememberCollectionGate(db, rules([paused]), NOON - 15 * 60_000);
  expect(await isOpen()).toBe(false);
  await rememberCollectionGate(db, rules([paused]), NOON - 15 * 60_000 - 1);
  expect(await isOpen()).toBe(true);
  await rememberCollectionGate(db, rules([paused]), NOON + 1);
  expect(await isOpen()).toBe(true);
  await rememberCollectionGate(db, rules([paused, { ...ENTRY, today_count: -1 }]));
  expect(await isOpen()).toBe(true);

  await rememberCollectionGate(db, rules([paused]));
  const stop = startNetworkWatch();
  setNetworkState({ isConnected: false });
  expect(await isOpen()).toBe(true);
  setNetworkState({ isConnected: true });
  stop();
  resetNetwork();
  await db.runAsync(`UPDATE meta SET value = '{' WHERE key = 'collection_gate'`);
  expect(await isOpen()).toBe(true);
});

test('the project’s day follows its time zone, the server’s clock, and never falls behind the server', () => {
  const gate = { project_id: 'p1', project_today: '2024-05-01', server_time: '', sites: [], units: [] };
  const dayAt = (timezone: string | undefined, time: number) => projectToday({ ...gate, timezone }, new Date(time));
  expect(dayAt('Asia/Kolkata', NOON + 12 * HOUR)).toBe('2024-05-02');
  expect(dayAt('Asia/Kolkata', NOON - 24 * HOUR)).toBe('2024-05-01');
  expect([dayAt('Nowhere/At all', NOON + 48 * HOUR), dayAt(undefined, NOON + 48 * HOUR)]).toEqual([
    '2024-05-01',
    '2024-05-01',
  ]);
});

test('a phone whose clock is a day ahead still counts for today', async () => {
  vi.setSystemTime(NOON + 24 * HOUR);
  recordServerDate(new Date(NOON).toUTCString());
  await rememberCollectionGate(db, rules([{ ...ENTRY, end_date: '2024-05-01' }]));
  expect(await isOpen()).toBe(true);
});

test.each([
  [{ enabled: false }, 'Data collection for River is paused. Contact your supervisor.'],
  [{ start_date: '2024-05-02' }, 'Data collection for River starts on 2024-05-02. Contact your supervisor.'],
  [{ end_date: '2024-04-30' }, 'Data collection for River ended on 2024-04-30. Contact your supervisor.'],
  [
    { daily_interviewer_limit: 0 },
    "You have reached today's limit of 0 new interviews for River. Contact your supervisor.",
  ],
])('rules %j say why', (change, message) => {
  const verdict = evaluateGate({ ...ENTRY, ...change }, '2024-05-01', 0);
  expect(verdict.open || gateMessage(verdict)).toBe(message);
});
