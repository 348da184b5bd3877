/*
 * Runs the history cache on a newly opened store for each test, with one owner and one access
 * fingerprint, and checks what is stored, what trimming drops and what can no longer be read. Some
 * tests go past the cache to the table itself, to look at the raw rows or to damage one.
 */
import type { CoderHistoryCase } from '../coding/contracts/queue';
import type { StoreHandle } from '../model/storeHandle';
import { openTestStore } from '../testing/testStore';
import { type CodingHistoryCache, createNativeCodingHistoryCache } from './historyCache';

const ME = { mode: 'enrolled', serverOrigin: 'https://a.example', userId: 'u' } as const;
const ACCESS = 'a'.repeat(64);

let db: StoreHandle;
let cache: CodingHistoryCache;
beforeEach(async () => {
  db = await openTestStore();
  cache = await createNativeCodingHistoryCache(db, ME, ACCESS);
});
afterEach(() => db.closeAsync());

/**
 * The values marked 'secret' and the age belong to fields that must not be stored, so a search of
 * the raw rows finds a leak.
 */
const row = (project_id: string, va_sid: string): CoderHistoryCase => ({
  va_sid,
  va_uniqueid_masked: va_sid,
  va_form_id: 'secret form',
  project_id,
  site_id: 'S',
  va_submission_date: '2026-01-01',
  va_deceased_age: 71,
  va_deceased_gender: 'secret sex',
  va_coding_date: '2026-01-02',
  va_code_status: 'Coded',
  recodeable: true,
});
/**
 * Passing another owner gives cases that do not belong to the page's project. With a limit of 50,
 * offset 50 is the page after offset 0.
 */
function write(project: string, count: number, offset = 0, owner = project) {
  const history = Array.from({ length: count }, (_, at) => row(owner, `${project}${offset + at}`));
  return cache.writePage(ME, project, { history, count, limit: 50, offset, has_more: true }, ACCESS);
}
const projects = async () => (await cache.cachedProjects(ME)).sort();

test('only what lists a case is stored, and more follows only if that is stored too', async () => {
  await write('A', 1);
  await write('A', 1, 50);
  expect(JSON.stringify(await db.getAllAsync('SELECT * FROM coding_history_cache'))).not.toMatch(/secret|_age/);
  expect((await cache.readPage(ME, 'A', 0))?.page).toMatchObject({ has_more: true, history: [{ recodeable: false }] });
  // A50 is on the second page, so that page goes and the first one has no successor left.
  await cache.invalidateCase(ME, 'A50');
  expect((await cache.readPage(ME, 'A', 0))?.page.has_more).toBe(false);
  expect(await cache.readPage({ ...ME, userId: 'other' }, 'A', 0)).toBeNull();
  await expect(write('B', 1, 0, 'A')).rejects.toThrow('coding_history_cache_invalid_case');
});

test('trimming skips a page that does not fit and keeps an older one that does', async () => {
  // Newest first, E, D and C add up to 500. B would make 550 and goes, while the older A adds 0
  // and stays.
  for (const [project, count] of Object.entries({ A: 0, B: 50, C: 200, D: 200, E: 100 })) await write(project, count);
  expect(await projects()).toEqual(['A', 'C', 'D', 'E']);
});

test('other access, or a damaged row, leaves nothing to read', async () => {
  await write('A', 1);
  await write('B', 1);
  await db.runAsync("UPDATE coding_history_cache SET cases_json = '[' WHERE project_id = 'B'");
  expect([await cache.readPage(ME, 'B', 0), await projects()]).toEqual([null, ['A']]);
  // Opening the cache under another fingerprint is what deletes the rows; nothing has to be read
  // first.
  await createNativeCodingHistoryCache(db, ME, 'b'.repeat(64));
  expect(await projects()).toEqual([]);
});
