// Interviews as lists, lookups and counts: for the home screens, the upload and the synchronisation of drafts.
import { reduceNationalIdData } from '@corvelle/quellform/surface';
import type { CompletedDraft, DraftCompletion, DraftEnvelope, DraftRow, InterviewPrefill } from '../../model/draft';
import { holdOf } from '../../model/draftHolds';
import type { SqlValue, StoreHandle } from '../../model/storeHandle';
import { META } from '../db/metaKeys';
import { sendRefusal } from '../sendErrors';

const WAS_SENT = `EXISTS (SELECT 1 FROM meta WHERE key = '${META.codingLeft}' || drafts.id)`;

const CASE = 'SELECT 1 FROM cases WHERE cases.death_id = drafts.death_id';
/** After a refusal elsewhere the case stays listed: the family may agree one day. */
const IS_CASE_GONE = `(death_id IS NOT NULL AND (
  (NOT EXISTS (${CASE}) AND EXISTS (SELECT 1 FROM meta WHERE key = 'project:' || drafts.project_id || ':${META.casesListed}'))
  OR (draft_sync_blocked = 1 AND EXISTS (${CASE} AND json_extract(cases.row, '$.state') = 'refused'))))`;

/** A draft's row without envelope, completion and prefill. */
const ROW = `id, project_id, site_id, org_unit_id, completed, updated_at, death_id, unique_id, client_death_id,
  upload_issue, upload_issue_unique_id, server_draft_id, base_updated_at, draft_sync_dirty, draft_sync_blocked,
  ${WAS_SENT} AS is_sent, ${IS_CASE_GONE} AS is_case_gone`;

const PAGE_SIZE = 100;
const MAX_PAGE_SIZE = 200;

/** SQL conditions with their parameters; a condition without a value is left out. */
function where(...conditions: [sql: string, value: string | null | undefined][]) {
  const given = conditions.filter(([, value]) => value);
  return {
    sql: given.map(([sql]) => ` AND ${sql}`).join(''),
    params: given.map(([, value]) => value as SqlValue),
  };
}

/** The server has the interview as it stands here: nothing but its coding is left to send. */
export const isSentCopy = ({ completed, upload_issue, is_sent }: DraftRow): boolean =>
  Boolean(completed && is_sent && !upload_issue);
/** The same in SQL, for rows of `drafts`. */
export const IS_SENT_COPY = `(completed = 1 AND upload_issue IS NULL AND ${WAS_SENT})`;

/** Still in progress here, while the server no longer asks for it. A case that is opened again is listed again. */
export const isCaseGone = (row: Pick<DraftRow, 'completed' | 'is_case_gone'> | null): boolean =>
  row?.is_case_gone === 1 && row.completed === 0;

/** Still in progress here, while the server takes no more changes. */
export const isClosedOnServer = (row: DraftRow | null): boolean =>
  isCaseGone(row) || (row?.draft_sync_blocked === 1 && row.completed === 0);

/** The server doesn't take it, or it is damaged: it may be beyond opening, but its interviewer can delete it. */
export function mayGiveUp(row: DraftRow): boolean {
  const hold = holdOf(row.upload_issue);
  return hold?.solvedBy === 'nothing' || (row.completed ? hold?.mayGiveUp === true : isClosedOnServer(row));
}

export const getDraftRow = (db: StoreHandle, draftId: string): Promise<DraftRow | null> =>
  db.getFirstAsync(`SELECT ${ROW} FROM drafts WHERE id = ?`, [draftId]);

export async function getDraftPrefill(db: StoreHandle, draftId: string): Promise<InterviewPrefill | null | undefined> {
  const row = await db.getFirstAsync<{ prefill: string | null }>('SELECT prefill FROM drafts WHERE id = ?', [draftId]);
  return row?.prefill ? (JSON.parse(row.prefill) as InterviewPrefill | null) : undefined;
}

export interface ListedDraft extends DraftRow {
  started_at: string | null;
  completed_at: string | null;
}

const LISTED = `${ROW}, json_extract(envelope, '$.startedAt') AS started_at,
  json_extract(envelope, '$.completedAt') AS completed_at`;

export const listDrafts = (db: StoreHandle): Promise<ListedDraft[]> =>
  db.getAllAsync(`SELECT ${LISTED} FROM drafts ORDER BY updated_at DESC`);

const textAnswer = (name: string) =>
  `CASE json_type(envelope, '$.data.${name}') WHEN 'text' THEN json_extract(envelope, '$.data.${name}') END`;

/** The same with the name of the deceased, as far as the interview has it. */
export async function listDraftsNamed(db: StoreHandle): Promise<(ListedDraft & { deceased_name: string | null })[]> {
  const rows = await db.getAllAsync<ListedDraft & { given: string | null; surname: string | null }>(
    `SELECT ${LISTED}, ${textAnswer('Id10017')} AS given, ${textAnswer('Id10018')} AS surname
    FROM drafts ORDER BY updated_at DESC`,
  );
  return rows.map(({ given, surname, ...row }) => ({
    ...row,
    deceased_name:
      [given, surname]
        .map((part) => part?.trim())
        .filter(Boolean)
        .join(' ') || null,
  }));
}

export type SyncableDraft = DraftRow & { envelope: string; draft: DraftEnvelope };

/** One page of the unfinished interviews of registered cases, by id; the next page starts after the last id. */
export async function unfinishedDraftsForSync(
  db: StoreHandle,
  projectId?: string | null,
  after?: string | null,
  limit = PAGE_SIZE,
): Promise<SyncableDraft[]> {
  const size = Math.max(1, Math.min(MAX_PAGE_SIZE, Math.trunc(limit) || PAGE_SIZE));
  const { sql, params } = where(['project_id = ?', projectId], ['id > ?', after]);
  const rows = await db.getAllAsync<DraftRow & { envelope: string }>(
    `SELECT ${ROW}, envelope FROM drafts
    WHERE completed = 0 AND project_id IS NOT NULL AND death_id IS NOT NULL
      AND draft_sync_blocked = 0 AND upload_issue IS NULL${sql}
    ORDER BY id LIMIT ?`,
    [...params, size],
  );
  return rows.map((row) => ({ ...row, draft: JSON.parse(row.envelope) as DraftEnvelope }));
}

/** The latest interview of a case, or of a registration that is still queued. One that was sent stands in nobody's way. */
export async function draftForCase(
  db: StoreHandle,
  { deathId, clientDeathId }: { deathId?: string | null | undefined; clientDeathId?: string | null | undefined },
): Promise<DraftRow | null> {
  if (deathId) {
    return db.getFirstAsync(
      `SELECT ${ROW} FROM drafts WHERE death_id = ? AND NOT ${IS_SENT_COPY} ORDER BY updated_at DESC, id LIMIT 1`,
      [deathId],
    );
  }
  if (!clientDeathId) return null;
  return db.getFirstAsync(`SELECT ${ROW} FROM drafts WHERE client_death_id = ? ORDER BY updated_at DESC LIMIT 1`, [
    clientDeathId,
  ]);
}

type CompletedRow = Omit<CompletedDraft, 'draft' | 'completion'> & { completion: string | null };

const COMPLETED = `SELECT id, project_id, site_id, org_unit_id, death_id, client_death_id, base_updated_at, completion,
  base_answers, envelope FROM drafts WHERE completed = 1`;

function parseCompleted(row: CompletedRow): CompletedDraft {
  const draft = JSON.parse(row.envelope) as DraftEnvelope;
  const data = draft.data && reduceNationalIdData(draft.data);
  return {
    ...row,
    draft: data === draft.data ? draft : { ...draft, data },
    completion: row.completion ? (JSON.parse(row.completion) as DraftCompletion) : null,
  };
}

/** What is ready to be sent, longest waiting first. */
export async function completedDrafts(db: StoreHandle, projectId?: string | null): Promise<CompletedDraft[]> {
  const { sql, params } = where(['project_id = ?', projectId]);
  const rows = await db.getAllAsync<CompletedRow>(
    `${COMPLETED} AND upload_issue IS NULL${sql} ORDER BY updated_at`,
    params,
  );
  return rows.map(parseCompleted);
}

/** A completed interview, held back or not. */
export async function completedDraft(db: StoreHandle, draftId: string): Promise<CompletedDraft | null> {
  const row = await db.getFirstAsync<CompletedRow>(`${COMPLETED} AND id = ?`, [draftId]);
  return row && parseCompleted(row);
}

async function column(db: StoreHandle, select: string, order: string, projectId: string | null | undefined) {
  const { sql, params } = where(['project_id = ?', projectId]);
  const rows = await db.getAllAsync<{ value: string }>(
    `SELECT ${select} AS value FROM drafts WHERE ${order} IS NOT NULL${sql} ORDER BY ${order}`,
    params,
  );
  return rows.map(({ value }) => value);
}

export const draftIds = (db: StoreHandle, projectId?: string | null): Promise<string[]> =>
  column(db, 'id', 'id', projectId);

export const draftUniqueIds = (db: StoreHandle, projectId?: string | null): Promise<string[]> =>
  column(db, 'DISTINCT unique_id', 'unique_id', projectId);

export async function countDrafts(db: StoreHandle, projectId?: string | null): Promise<number> {
  const { sql, params } = where(['project_id = ?', projectId]);
  const row = await db.getFirstAsync<{ n: number }>(`SELECT COUNT(*) AS n FROM drafts WHERE 1${sql}`, params);
  return row?.n ?? 0;
}

/** True only when the server cannot know of the interview in any way, not even by a failed attempt. */
export async function isNeverSentDraft(db: StoreHandle, draftId: string): Promise<boolean> {
  const row = await db.getFirstAsync(
    `SELECT id FROM drafts WHERE id = ? AND completed = 0
      AND COALESCE(server_draft_id, '') = '' AND COALESCE(base_updated_at, '') = '' AND COALESCE(upload_issue, '') = ''
      AND NOT EXISTS (SELECT 1 FROM attachments WHERE draft_id = drafts.id AND uploaded_at IS NOT NULL)
      AND NOT ${WAS_SENT}`,
    [draftId],
  );
  return row !== null && (await sendRefusal(db, draftId)) === undefined;
}

export interface UnsentWorkCounts {
  interviews: number;
  registrations: number;
  actions: number;
  revisions: number;
}

/** The whole store's counts include a registration form that is being filled in. */
export async function countUnsentWorkByKind(db: StoreHandle, projectId?: string | null): Promise<UnsentWorkCounts> {
  const { sql, params } = where(['project_id = ?', projectId]);
  const count = (table: string) => `(SELECT COUNT(*) FROM ${table} WHERE 1${sql})`;
  const inProgress = projectId ? '0' : "(SELECT COUNT(*) FROM meta WHERE key = 'registration-in-progress')";
  const counts = await db.getFirstAsync<UnsentWorkCounts>(
    `SELECT ${count('drafts')} AS interviews, ${count('registrations')} + ${inProgress} AS registrations,
      ${count('case_actions')} AS actions, ${count('revision_drafts')} AS revisions`,
    [...params, ...params, ...params, ...params],
  );
  return counts ?? { interviews: 0, registrations: 0, actions: 0, revisions: 0 };
}

export async function countUnsentWork(db: StoreHandle, projectId?: string | null): Promise<number> {
  const { interviews, registrations, actions, revisions } = await countUnsentWorkByKind(db, projectId);
  return interviews + registrations + actions + revisions;
}

/** Every project that has any local data, work or cached. */
export async function projectIds(db: StoreHandle): Promise<string[]> {
  const rows = await db.getAllAsync<{ id: unknown }>(`
    SELECT project_id AS id FROM drafts UNION SELECT project_id FROM cases UNION SELECT project_id FROM registrations
    UNION SELECT project_id FROM case_actions UNION SELECT project_id FROM revision_drafts`);
  const records = await db.getAllAsync<{ key: string; id: unknown }>(
    `SELECT key, CASE WHEN json_valid(value) THEN
        COALESCE(json_extract(value, '$.projectId'), json_extract(value, '$.project_id')) END AS id
      FROM meta WHERE substr(key, 1, 8) = 'project:' OR substr(key, 1, ${META.draftConfig.length}) = ?`,
    [META.draftConfig],
  );
  const ids = [...rows, ...records].map(({ id }) => id);
  const scoped = records.map(({ key }) => /^project:([^:]+):/.exec(key)?.[1]);
  return [...new Set([...ids, ...scoped])].filter((id): id is string => typeof id === 'string' && id !== '').sort();
}
