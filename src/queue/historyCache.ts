// "My coded cases" without a network: the pages that loaded last, in the account's store. Only what lists a case is
// kept, and only for as long as the coder's access stays the same.
import type { CoderHistoryCase, CoderHistoryPage } from '../coding/contracts/queue';
import { type Check, createChecks } from '../lib/check';
import { isCount, isFilledText, isRecord, isSha256 } from '../lib/guards';
import type { SqlValue, StoreHandle } from '../model/storeHandle';

export interface CodingHistoryIdentity {
  mode: 'demo' | 'enrolled';
  serverOrigin: string;
  userId: string;
}

export interface CachedHistoryPage {
  page: CoderHistoryPage;
  fetchedAt: string;
  accessFingerprint: string;
}

export type CodingHistoryCache = Awaited<ReturnType<typeof createNativeCodingHistoryCache>>;

const MAX_PAGES = 10;
const MAX_CASES = 500;
const MAX_PROJECTS = 10;

const TABLE = 'coding_history_cache';
/**
 * Holds three placeholders, so a statement that uses it binds `own` at that place, once for each
 * use.
 */
const OWN = 'mode = ? AND server_origin = ? AND user_id = ?';

interface StoredPage {
  access_fingerprint: string;
  page_limit: number;
  total_count: number;
  has_more: number;
  fetched_at: string;
  cases_json: string;
}

const pages = createChecks(() => new Error('coding_history_cache_invalid_page'));
const { guard, oneOf, shape, string, nullableString } = createChecks(
  () => new Error('coding_history_cache_invalid_case'),
);

/**
 * The limit has to be at least 1 because readPage looks for the next page at offset + limit; with
 * 0 a page would be its own successor.
 */
const safePage = pages.shape({
  history: pages.guard(Array.isArray),
  count: pages.guard(isCount),
  limit: pages.where(pages.guard(isCount), (limit) => limit >= 1),
  offset: pages.guard(isCount),
  has_more: pages.boolean,
});

/**
 * Used for writing and for reading alike, so a stored row passes the same checks as a reply. Only
 * the fields named here get through, and a case of another project makes the whole page fail.
 */
function reducedCases(cases: unknown, projectId: string) {
  const listed = shape({
    va_sid: guard(isFilledText),
    va_uniqueid_masked: string,
    project_id: oneOf(projectId) as Check<string>,
    site_id: string,
    va_submission_date: string,
    va_coding_date: string,
    va_code_status: string,
  });
  return pages.array(cases, '', (row) => {
    const reduced = listed(row, '');
    // A missing recode_until counts as null, and null is left out of the stored case.
    const until = nullableString((row as CoderHistoryCase).recode_until ?? null, '');
    return { ...reduced, ...(until !== null && { recode_until: until }) };
  });
}

/**
 * Text that cannot be parsed, or is no list, counts as holding the case: invalidateCase then
 * removes the row instead of keeping one where the case cannot be ruled out.
 */
function mayHold(casesJson: string, vaSid: string): boolean {
  try {
    const cases: unknown = JSON.parse(casesJson);
    return !Array.isArray(cases) || cases.some((row) => isRecord(row) && row.va_sid === vaSid);
  } catch {
    return true;
  }
}

export async function createNativeCodingHistoryCache(
  db: StoreHandle,
  owner: CodingHistoryIdentity,
  accessFingerprint: string | undefined,
) {
  // With anything but a SHA-256 the fingerprint is undefined. The cache then writes nothing, and
  // as no stored page matches, a read finds nothing either.
  const fingerprint = isSha256(accessFingerprint) ? accessFingerprint : undefined;
  const own = [owner.mode, owner.serverOrigin, owner.userId];
  const isOwner = ({ mode, serverOrigin, userId }: CodingHistoryIdentity) =>
    mode === owner.mode && serverOrigin === owner.serverOrigin && userId === owner.userId;

  async function remove(condition: string, ...values: SqlValue[]): Promise<void> {
    await db.runAsync(`DELETE FROM ${TABLE} WHERE ${OWN} AND ${condition}`, [...own, ...values]);
  }
  async function removeRows(ids: number[]): Promise<void> {
    // Without ids there is nothing to delete. The array of question marks turns into "?,?,?"
    // inside the template.
    if (ids.length > 0) await db.runAsync(`DELETE FROM ${TABLE} WHERE rowid IN (${ids.map(() => '?')})`, ids);
  }

  // Goes from the newest page to the oldest and keeps what still fits both limits. A page that
  // does not fit is skipped without ending the loop: after 490 kept cases a page of 50 goes, but
  // an older one of 10 stays and makes 500. Rows are chosen by user id alone, so this user's pages
  // from another mode or server count too.
  async function trim(): Promise<void> {
    const rows = await db.getAllAsync<{ id: number; case_count: unknown }>(
      `SELECT rowid AS id, case_count FROM ${TABLE} WHERE user_id = ? ORDER BY fetched_at DESC, rowid DESC`,
      [owner.userId],
    );
    const kept = { pages: 0, cases: 0 };
    const surplus: number[] = [];
    for (const { id, case_count } of rows) {
      const cases = kept.cases + (isCount(case_count) ? case_count : 0);
      if (kept.pages < MAX_PAGES && cases <= MAX_CASES) Object.assign(kept, { pages: kept.pages + 1, cases });
      else surplus.push(id);
    }
    await removeRows(surplus);
  }

  const storedPage = (projectId: string, offset: number) =>
    db.getFirstAsync<StoredPage>(
      `SELECT * FROM ${TABLE} WHERE ${OWN} AND project_id = ? AND offset = ? ORDER BY fetched_at DESC LIMIT 1`,
      [...own, projectId, offset],
    );

  if (fingerprint) {
    // One page under another fingerprint condemns its whole project, including pages that are up
    // to date. The owner is bound twice, by remove for the outer condition and here for the inner
    // one.
    const outdated = `SELECT project_id FROM ${TABLE} WHERE ${OWN} AND access_fingerprint <> ?`;
    await remove(`project_id IN (${outdated})`, ...own, fingerprint);
  }

  return {
    fingerprintForProject: (_projectId: string): string | undefined => fingerprint,

    /** The one read last comes first. */
    async cachedProjects(identity: CodingHistoryIdentity): Promise<string[]> {
      if (!isOwner(identity)) return [];
      // Only first pages count, so a project of which just later pages are left is not listed.
      const rows = await db.getAllAsync<{ project_id: string }>(
        `SELECT project_id FROM ${TABLE} WHERE ${OWN} AND offset = 0
         GROUP BY project_id ORDER BY MAX(fetched_at) DESC LIMIT ${MAX_PROJECTS}`,
        own,
      );
      return rows.map((row) => row.project_id);
    },

    async readPage(
      identity: CodingHistoryIdentity,
      projectId: string,
      offset: number,
    ): Promise<CachedHistoryPage | null> {
      // Another identity gets the same answer as an empty cache, and no row is touched for it.
      const row = isOwner(identity) ? await storedPage(projectId, offset) : null;
      if (!row) return null;
      // Access is judged for the project as a whole, so its other pages go along with this one.
      if (row.access_fingerprint !== fingerprint) {
        await remove('project_id = ?', projectId);
        return null;
      }
      try {
        // Fields that were never stored come back empty, and recodeable is false whatever the
        // server once said, so a cached case does not offer recoding.
        const unstored = { va_form_id: '', va_deceased_age: null, va_deceased_gender: null, recodeable: false };
        const history = reducedCases(JSON.parse(row.cases_json), projectId).map((item) => ({ ...item, ...unstored }));
        // More is promised only if the next page can be read as well: for offset 0 and limit 50
        // there has to be a page at 50 under the same fingerprint. The server's own has_more is
        // not enough.
        const next = row.has_more === 1 ? await storedPage(projectId, offset + row.page_limit) : null;
        const has_more = next?.access_fingerprint === fingerprint;
        const page = { history, count: row.total_count, limit: row.page_limit, offset, has_more };
        return { page, fetchedAt: row.fetched_at, accessFingerprint: row.access_fingerprint };
      } catch {
        // A damaged row is removed so that it is not met again; the project's other pages stay.
        await remove('project_id = ? AND offset = ?', projectId, offset);
        return null;
      }
    },

    async writePage(
      identity: CodingHistoryIdentity,
      projectId: string,
      page: CoderHistoryPage,
      writtenUnder: string,
    ): Promise<void> {
      // A page that was fetched under other access than this cache was opened with is dropped
      // silently.
      if (!isOwner(identity) || writtenUnder !== fingerprint) return;
      // Both checks throw before the table is touched, so a malformed page leaves the stored ones
      // as they were.
      const { history, count, limit, offset, has_more } = safePage(page, '');
      const cases = reducedCases(history, projectId);
      // Clears pages of other access first, so that a project does not mix two fingerprints.
      await remove('project_id = ? AND access_fingerprint <> ?', projectId, writtenUnder);
      const paging = [offset, limit, count, Number(has_more)];
      await db.runAsync(
        `INSERT OR REPLACE INTO ${TABLE} (mode, server_origin, user_id, project_id, access_fingerprint, offset,
           page_limit, total_count, has_more, fetched_at, case_count, cases_json)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        [...own, projectId, writtenUnder, ...paging, new Date().toISOString(), cases.length, JSON.stringify(cases)],
      );
      await trim();
    },

    async invalidateCase(identity: CodingHistoryIdentity, vaSid: string): Promise<void> {
      if (!isOwner(identity)) return;
      // The case id does not tell the project, so the owner's pages of all projects are searched.
      const rows = await db.getAllAsync<{ id: number; cases_json: string }>(
        `SELECT rowid AS id, cases_json FROM ${TABLE} WHERE ${OWN}`,
        own,
      );
      await removeRows(rows.filter((row) => mayHold(row.cases_json, vaSid)).map((row) => row.id));
    },

    async invalidateProject(identity: CodingHistoryIdentity, projectId?: string): Promise<void> {
      // Without a project the bound value is null, COALESCE compares project_id with itself, and
      // the owner's pages of all projects go.
      if (isOwner(identity)) await remove('project_id = COALESCE(?, project_id)', projectId ?? null);
    },
  };
}
