// The registered deaths that the phone has at hand: a copy of the server's list for each project.

import { isFilledText, isRecord, isText } from '../../lib/guards';
import type { CaseDetail } from '../../model/cases';
import type { StoreHandle } from '../../model/storeHandle';
import { INTAKE_API } from '../../server/api';
import { runInTransaction } from '../db/dbTransaction';
import { setMeta } from '../db/meta';
import { META } from '../db/metaKeys';

/** Before every listed case, until the next list gives it its place. */
const UNLISTED = -1;
const CASES_AT_ONCE = 100;

const isStructured = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
const isFlagOrAbsent = (value: unknown) => value === undefined || typeof value === 'boolean';

/** Checks a case from the server as far as the phone relies on it. */
export function isCaseDetail(value: unknown): value is CaseDetail {
  if (!isStructured(value)) return false;
  const { links } = value;
  return (
    [value.death_id, value.unique_id, value.project_id].every(isFilledText) &&
    [value.state, value.site_id].every(isText) &&
    [value.code_now, value.other_complete_interview].every(isFlagOrAbsent) &&
    (value.prefill === undefined || isStructured(value.prefill)) &&
    [value.deceased, value.household_address, value.informant].every(isStructured) &&
    isStructured(links) &&
    [links.self, links.attempts, links.visit].every(isText)
  );
}

/**
 * The server's reply to a registration by somebody who does not interview there: what the death is called, and nothing
 * that belongs to a case. Undefined for any other reply.
 */
export function registeredWithoutCase(value: unknown): Pick<CaseDetail, 'death_id' | 'unique_id'> | undefined {
  if (!isRecord(value) || 'prefill' in value || !isRecord(value.links)) return undefined;
  const { death_id, unique_id, links } = value;
  const isReduced =
    isText(links.update) && links.update.startsWith(`${INTAKE_API}/deaths/`) && Object.keys(links).length === 1;
  return isReduced && isText(death_id) && isText(unique_id) ? { death_id, unique_id } : undefined;
}

type PlacedCase = [detail: CaseDetail, position: number];

/** A case never moves to another project: that fails with "project_mismatch". */
async function writeCases(db: StoreHandle, cases: readonly PlacedCase[]): Promise<void> {
  const { changes } = await db.runAsync(
    `INSERT INTO cases (death_id, project_id, position, row) VALUES ${cases.map(() => '(?, ?, ?, ?)').join(', ')}
    ON CONFLICT (death_id) DO UPDATE SET position = excluded.position, row = excluded.row
    WHERE cases.project_id = excluded.project_id`,
    cases.flatMap(([detail, position]) => [detail.death_id, detail.project_id, position, JSON.stringify(detail)]),
  );
  if (changes !== cases.length) throw new Error('project_mismatch');
}

export const upsertCase = (db: StoreHandle, detail: CaseDetail, position = UNLISTED): Promise<void> =>
  writeCases(db, [[detail, position]]);

export async function caseIds(db: StoreHandle, projectId: string): Promise<Set<string>> {
  const rows = await db.getAllAsync<{ death_id: string }>('SELECT death_id FROM cases WHERE project_id = ?', [
    projectId,
  ]);
  return new Set(rows.map(({ death_id }) => death_id));
}

/**
 * Replaces the project's list as a whole, or not at all. `before`: the cases that the phone had when the list was asked for.
 * One that has come or gone since, because a registration or an interview was sent, is newer than the list. `unchanged`:
 * those that came from the store and need no writing.
 */
export async function replaceCases(
  db: StoreHandle,
  projectId: string,
  cases: readonly CaseDetail[],
  before?: ReadonlySet<string>,
  unchanged?: ReadonlySet<CaseDetail>,
): Promise<void> {
  if (cases.some((detail) => detail.project_id !== projectId)) throw new Error('project_mismatch');
  await runInTransaction(db, async (tx) => {
    const present = await caseIds(tx, projectId);
    const known = before ?? present;
    const changed = cases.flatMap((detail, position): PlacedCase[] => {
      const hasGone = known.has(detail.death_id) && !present.has(detail.death_id);
      return hasGone || unchanged?.has(detail) ? [] : [[detail, position]];
    });
    // One by one they would keep everybody else from the store for seconds.
    for (let at = 0; at < changed.length; at += CASES_AT_ONCE) {
      await writeCases(tx, changed.slice(at, at + CASES_AT_ONCE));
    }
    await tx.runAsync(
      `UPDATE cases SET position = listed.key FROM json_each(?) AS listed
      WHERE death_id = listed.value AND project_id = ? AND position <> listed.key`,
      [JSON.stringify(cases.map(({ death_id }) => death_id)), projectId],
    );
    const listed = new Set(cases.map(({ death_id }) => death_id));
    for (const id of present) if (known.has(id) && !listed.has(id)) await deleteCase(tx, projectId, id);
    await setMeta(tx, META.casesListed, true, projectId);
  });
}

/** Of all projects, in the order of their lists. */
export async function listCases(db: StoreHandle): Promise<CaseDetail[]> {
  const rows = await db.getAllAsync<{ row: string }>('SELECT row FROM cases ORDER BY position, death_id');
  return rows.map(({ row }) => JSON.parse(row) as CaseDetail);
}

export async function getCase(db: StoreHandle, deathId: string): Promise<CaseDetail | undefined> {
  const stored = await db.getFirstAsync<{ row: string }>('SELECT row FROM cases WHERE death_id = ?', [deathId]);
  return stored ? (JSON.parse(stored.row) as CaseDetail) : undefined;
}

export async function setCachedCaseState(db: StoreHandle, deathId: string, state: string): Promise<void> {
  await db.runAsync(
    `UPDATE cases SET row = json_set(row, '$.state', ?) WHERE death_id = ? AND json_extract(row, '$.state') <> ?`,
    [state, deathId, state],
  );
}

export async function deleteCase(db: StoreHandle, projectId: string, deathId: string): Promise<void> {
  await db.runAsync('DELETE FROM cases WHERE project_id = ? AND death_id = ?', [projectId, deathId]);
}
