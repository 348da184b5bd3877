import { localDateTimeWithOffset } from '../../lib/deviceTime';
import type { StoreHandle } from '../../model/storeHandle';
import { openTestStore, testDraft } from '../../testing/testStore';
import { getMeta, setMeta } from '../db/meta';
import { createProjectStoreGuard } from '../db/projectStoreGuard';
import { purgeProjectData } from '../projectPurge';
import { markCompleted, setDraftUploadIssue } from './draftLifecycle';
import { getDraftPrefill, getDraftRow } from './draftLists';
import { createDraftStore, type DraftStoreOptions } from './drafts';
import { recordDraftTimeline } from './workflowTimeline';

const OPTIONS = { projectId: 'p1', siteId: 's1' };
const REFUSED = { envelope: { decision: 'refused' } };
const GRANTED = { envelope: { decision: 'granted' } };

let db: StoreHandle;
beforeEach(async () => {
  db = await openTestStore();
});
const open = (options: Partial<DraftStoreOptions> = {}) => createDraftStore(db, { ...OPTIONS, ...options });
const stored = async (id = 'd1') => (await open().load(id)) ?? {};

/** The same store with something happening just before the interview is written. */
const interrupted = (before: () => Promise<unknown>): StoreHandle => {
  let first = true;
  return {
    ...db,
    runAsync: async (sql, params) => {
      if (first && /(UPDATE|INTO) drafts/.test(sql)) {
        first = false;
        await before();
      }
      return db.runAsync(sql, params);
    },
  };
};

test('a saved interview comes back with the times and settings that the form does not keep', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-01T07:00:00Z') });
  const pin = { instrumentVersion: '1', definitionSha256: 'a'.repeat(64), definitionExtensions: ['geography'] };
  const store = open({
    locale: 'hi',
    translationVersion: 3,
    definitionPin: pin,
    binding: { projectId: 'p1', deathId: 'case', uniqueId: 'VA-1', prefill: { answers: { Id10017: 'Meera' } } },
  });
  const startedAt = localDateTimeWithOffset();
  vi.setSystemTime(new Date('2026-03-01T08:00:00Z'));
  await store.save(testDraft('d1', { Id10017: 'Meera', Id10073: '123 456 789 012' }));
  const expected = { startedAt, locale: 'hi', translation_version: 3, ...pin, data: { Id10073: 'XXXXXXXXX012' } };
  expect(await store.load('d1')).toMatchObject(expected);
  expect(await getDraftRow(db, 'd1')).toMatchObject({ death_id: 'case', unique_id: 'VA-1', completed: 0 });
  expect(await getDraftPrefill(db, 'd1')).toEqual({ answers: { Id10017: 'Meera' } });

  await open().save(testDraft('d1', { Id10017: 'Meera Devi' })); // without the settings: the stored ones stay
  expect(await stored()).toMatchObject({ ...expected, data: { Id10017: 'Meera Devi' } });
  const otherPin = { ...pin, definitionExtensions: ['geography', 'more'] };
  await expect(open({ definitionPin: otherPin }).save(testDraft('d1'))).rejects.toThrow('instrument_incompatible');
  vi.useRealTimers();
});

test('of two writers the later one learns that it would overwrite the other', async () => {
  await open().save(testDraft('d1', { note: 'first' }));
  const [one, other] = await Promise.allSettled([
    open().save(testDraft('d1', { note: 'one' }, '2026-03-01T08:01:00.000Z')),
    open().save(testDraft('d1', { note: 'other' }, '2026-03-01T08:01:00.001Z')),
  ]);
  expect([one.status, other.status]).toEqual(['fulfilled', 'rejected']);
  expect(await stored()).toMatchObject({ data: { note: 'one' } });

  const rewriteAndComplete = async () => {
    await open().save(testDraft('d1', { note: 'better' }, '2026-03-01T08:02:00.000Z'));
    await markCompleted(db, 'd1', { valid: true, issues: [] });
  };
  const late = createDraftStore(interrupted(rewriteAndComplete), OPTIONS);
  await expect(late.save(testDraft('d1', { note: 'stale' }))).rejects.toThrow('draft_conflict');
  expect(await stored()).toMatchObject({ data: { note: 'better' } });
});

test('a save passes over a milestone or a completion written meanwhile, and keeps both', async () => {
  await open().save(testDraft('d1', { note: 'first' }));
  const milestone = interrupted(() => recordDraftTimeline(db, 'd1', 'interview_started'));
  await createDraftStore(milestone, OPTIONS).save(testDraft('d1', { note: 'second' }));
  const completion = interrupted(() => markCompleted(db, 'd1', { valid: true, issues: [] }));
  await createDraftStore(completion, OPTIONS).save(testDraft('d1', { note: 'third' }));
  expect(await stored()).toMatchObject({
    data: { note: 'third' },
    workflowTimelineV1: [{ event: 'interview_started' }],
    completedAt: expect.any(String),
  });
  expect(await getDraftRow(db, 'd1')).toMatchObject({ completed: 1 });
});

test('a refused consent leaves the refusal answers only, and no save answers it away', async () => {
  await setMeta(db, 'consent:reg:r1', REFUSED);
  const binding = { projectId: 'p1', clientDeathId: 'r1', prefill: { answers: { Id10017: 'Meera' } } };
  await open({ binding }).save(testDraft('d1', { Id10017: 'Meera', refusal_sex: 'female' }));
  expect(await stored()).toMatchObject({ data: { refusal_sex: 'female' } });
  expect(await getDraftPrefill(db, 'd1')).toBeUndefined();

  await open().save(testDraft('d2', { Id10013: 'no' }));
  await open().save(testDraft('d2', { Id10013: 'yes', Id10017: 'Meera' }));
  expect((await open().load('d2'))?.data).toEqual({ Id10013: 'no' });
});

test("the interview's own consent counts before the registration's, and that before the case's", async () => {
  await setMeta(db, 'consent:death:c1', REFUSED);
  await setMeta(db, 'consent:reg:r1', GRANTED);
  const binding = { projectId: 'p1', deathId: 'c1', clientDeathId: 'r1' };
  await open({ binding }).save(testDraft('d1', { Id10017: 'Meera' }));
  expect(await stored()).toMatchObject({ data: { Id10017: 'Meera' } });
  await setMeta(db, 'consent:draft:d1', REFUSED);
  await open({ binding }).save(testDraft('d1', { Id10017: 'Meera' }));
  expect((await open().load('d1'))?.data).toEqual({});
});

test.each([
  ['consent:draft:d1', REFUSED],
  ['consent:server-refused:d1', true],
])('a refusal stored while a save is under way (%s) stops it', async (key, value) => {
  const refusing = () => interrupted(() => setMeta(db, key, value));
  await expect(createDraftStore(refusing(), OPTIONS).save(testDraft('d1', { a: 'x' }))).rejects.toThrow(
    'draft_conflict',
  );
  expect(await getDraftRow(db, 'd1')).toBeNull();
  await db.execAsync('DELETE FROM meta');
  await open().save(testDraft('d1'));
  await expect(createDraftStore(refusing(), OPTIONS).save(testDraft('d1', { a: 'x' }))).rejects.toThrow(
    'draft_conflict',
  );
  expect(await stored()).toMatchObject({ data: {} });
});

test('a save releases the holds that it can solve, and no others', async () => {
  for (const [issue, after] of [
    ['attachment_missing', null],
    ['demo_limit', 'demo_limit'],
  ] as const) {
    await open().save(testDraft('d1'));
    await setDraftUploadIssue(db, 'd1', issue);
    await open().save(testDraft('d1'));
    expect(await getDraftRow(db, 'd1')).toMatchObject({ upload_issue: after });
  }
});

test('purging a project waits for running writes, revokes open drafts, and keeps the unsent work', async () => {
  const store = open();
  await store.save(testDraft('d1'));
  for (const project of ['p1', 'p11', 'P1']) await setMeta(db, 'units', [], project);
  await db.execAsync("INSERT INTO cases VALUES ('c1', 'p1', 0, '{}'), ('c2', 'p2', 0, '{}')");
  let finish = () => {};
  const write = createProjectStoreGuard(db, 'p1').runWrite(
    () =>
      new Promise<void>((resolve) => {
        finish = resolve;
      }),
  );
  const purge = purgeProjectData(db, 'p1');
  for (const refused of [store.load('d1'), store.save(testDraft('d1')), store.remove('d1')]) {
    await expect(refused).rejects.toThrow('project_access_revoked');
  }
  expect(await getMeta(db, 'units', 'p1')).toEqual([]);
  finish();
  await Promise.all([write, purge]);
  expect(await db.getAllAsync('SELECT key AS left FROM meta UNION SELECT death_id FROM cases')).toEqual([
    { left: 'c2' },
    { left: 'project:P1:units' },
    { left: 'project:p11:units' },
  ]);
  await open().remove('d1');
  expect(await getDraftRow(db, 'd1')).toBeNull();
});

test('a project never writes into the interview of another', async () => {
  await open().save(testDraft('d1'));
  await expect(open({ projectId: 'p2' }).save(testDraft('d1'))).rejects.toThrow('project_mismatch');
  expect(() => open({ binding: { projectId: 'p2' } })).toThrow('project_mismatch');
});

test.each([
  [-330, '2024-03-01T10:15:30.123+05:30'],
  [180, '2024-03-01T01:45:30.123-03:00'],
  [0, '2024-03-01T04:45:30.123+00:00'],
])('local time %i minutes west of UTC', (west, text) => {
  const date = new Date('2024-03-01T04:45:30.123Z');
  date.getTimezoneOffset = () => west;
  expect(localDateTimeWithOffset(date)).toBe(text);
});
