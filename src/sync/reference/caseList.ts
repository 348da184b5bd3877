/** Brings the phone's copy of the registered deaths into line with the server's lists. */
import { authedRequest } from '../../accounts/authedRequest';
import { isRecord } from '../../lib/guards';
import type { CaseDetail } from '../../model/cases';
import { ApiError, isMissing, isSessionEnd } from '../../model/errors';
import type { IdentifierType } from '../../model/identifiers';
import type { ReferencePack } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { INTAKE_API } from '../../server/api';
import { isOutOfReach } from '../../server/network';
import {
  caseIds,
  deleteCase,
  getCase,
  isCaseDetail,
  listCases,
  replaceCases,
  upsertCase,
} from '../../store/cases/cases';
import { ACTIVE_CASE_STATES, isActiveCaseState } from '../../store/cases/deathActions';
import { getMeta, setMeta } from '../../store/db/meta';
import { refreshConsentConfig } from './consentConfig';
import { getCachedReferenceData } from './referencePack';

/** The largest page the server gives. */
export const CASE_PAGE_SIZE = 200;
/** Pages of one project in one refresh. */
export const CASE_PAGES_MAX = 25;
/** One after another, a hundred cases take minutes on a slow network, while the user waits for the first download. */
const DETAILS_AT_ONCE = 6;
const IDENTIFIER_TYPES = 'identifierTypes';

export interface CasePage {
  /** List lines, unchecked. */
  cases: unknown[];
  counts: unknown;
  next_cursor: string | null;
}

export interface CasePageOptions {
  limit?: number | undefined;
  /** States, joined by commas. */
  state?: string | undefined;
  mine?: boolean | undefined;
  cursor?: string | null | undefined;
}

export async function fetchCasePage(
  accountId: string,
  projectId: string,
  { limit = CASE_PAGE_SIZE, state, mine, cursor }: CasePageOptions = {},
): Promise<CasePage> {
  if (!Number.isInteger(limit) || limit < 1 || limit > CASE_PAGE_SIZE) throw new Error('case_page_limit');
  const query = new URLSearchParams({ project_id: projectId, limit: String(limit) });
  if (state) query.append('state', state);
  if (mine !== undefined) query.append('mine', String(mine));
  if (cursor) query.append('cursor', cursor);
  const { body } = await authedRequest(accountId, `${INTAKE_API}/cases?${query}`, { projectId });
  if (!Array.isArray(body?.cases)) throw new Error('invalid_case_page');
  const { cases, counts, next_cursor } = body;
  return { cases, counts, next_cursor: typeof next_cursor === 'string' && next_cursor ? next_cursor : null };
}

const listsProject = (pack: ReferencePack | undefined, projectId: string | undefined) =>
  pack?.projects.some(({ project }) => project.project_id === projectId) ?? false;

export interface CaseDetailOptions {
  expectedProjectId?: string | undefined;
  /** Set to false to leave the phone's copy as it is. */
  persist?: boolean | undefined;
}

/** One case from the server. Without a connection, or while it is too busy, the phone's copy of one still worked on. */
export async function fetchCaseDetail(
  accountId: string,
  db: StoreHandle,
  deathId: string,
  { expectedProjectId, persist = true }: CaseDetailOptions = {},
): Promise<CaseDetail> {
  const cached = await getCase(db, deathId);
  const projectId = expectedProjectId ?? cached?.project_id;
  let detail: unknown;
  try {
    const { body } = await authedRequest(accountId, `${INTAKE_API}/cases/${encodeURIComponent(deathId)}`, {
      projectId,
    });
    detail = body?.case;
  } catch (error) {
    if (isMissing(error) && cached) await deleteCase(db, cached.project_id, deathId);
    // A refresh of all cases ends there, instead of asking on for hundreds and calling the list refreshed.
    const isBusy = persist && error instanceof ApiError && error.status === 429;
    const usable =
      (isBusy || isOutOfReach(error)) &&
      cached?.project_id === projectId &&
      isActiveCaseState(cached?.state) &&
      listsProject(await getCachedReferenceData(db), projectId);
    if (cached && usable) return cached;
    throw error;
  }
  if (!isCaseDetail(detail) || detail.death_id !== deathId) throw new Error('invalid_case_detail');
  if (expectedProjectId !== undefined && detail.project_id !== expectedProjectId) throw new Error('project_mismatch');
  if (persist) {
    if (!listsProject(await getCachedReferenceData(db), detail.project_id)) throw new Error('project_forbidden');
    if (isActiveCaseState(detail.state)) await upsertCase(db, detail);
    else await deleteCase(db, detail.project_id, deathId);
  }
  return detail;
}

/** The lines of all pages; a project with more is refused rather than shown in part. */
async function listActiveCases(accountId: string, projectId: string): Promise<Record<string, unknown>[]> {
  const lines: Record<string, unknown>[] = [];
  let cursor: string | null = null;
  for (let page = 1; page === 1 || cursor; page += 1) {
    if (page > CASE_PAGES_MAX) throw new Error('case_page_limit');
    const state = ACTIVE_CASE_STATES.join(',');
    const { cases, next_cursor }: CasePage = await fetchCasePage(accountId, projectId, { state, cursor });
    for (const line of cases) {
      if (!isRecord(line) || line.project_id !== projectId) throw new Error('project_mismatch');
      lines.push(line);
    }
    cursor = next_cursor;
  }
  return lines;
}

/** The case in full, from the phone when its line has not changed; undefined when it is no longer active. */
async function detailOf(
  accountId: string,
  db: StoreHandle,
  projectId: string,
  line: Record<string, unknown>,
  cached: CaseDetail | undefined,
): Promise<CaseDetail | undefined> {
  const list_sig = JSON.stringify(line);
  if (cached?.project_id === projectId && cached.list_sig === list_sig && isActiveCaseState(cached.state)) {
    return cached;
  }
  try {
    const options = { expectedProjectId: projectId, persist: false };
    const detail = await fetchCaseDetail(accountId, db, String(line.death_id), options);
    // The phone's own copy, in the place of one that could not be fetched, keeps its old signature and is not taken as new.
    return isActiveCaseState(detail.state) ? { list_sig, ...detail } : undefined;
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

async function refreshCasesOnce(
  accountId: string,
  db: StoreHandle,
  pack: ReferencePack | null | undefined,
): Promise<CaseDetail[]> {
  const reference = pack ?? (await getCachedReferenceData(db));
  if (!reference) throw new Error('reference_data_required');
  // First, as the first case that fails ends the refresh: without a notice no respondent can be asked for consent.
  await Promise.all(
    reference.projects.flatMap(({ project: { project_id: projectId } }): Promise<unknown>[] => [
      refreshIdentifierTypes(accountId, db, projectId),
      refreshConsentConfig(accountId, db, projectId),
    ]),
  );
  const all: CaseDetail[] = [];
  for (const { project } of reference.projects) {
    const { project_id: projectId } = project;
    const before = await caseIds(db, projectId);
    const lines = await listActiveCases(accountId, projectId);
    const cached = new Map((await listCases(db)).map((detail) => [detail.death_id, detail]));
    const kept: CaseDetail[] = [];
    for (let at = 0; at < lines.length; at += DETAILS_AT_ONCE) {
      const details = await Promise.all(
        lines
          .slice(at, at + DETAILS_AT_ONCE)
          .map((line) => detailOf(accountId, db, projectId, line, cached.get(String(line.death_id)))),
      );
      kept.push(...details.filter((detail) => detail !== undefined));
    }
    await replaceCases(db, projectId, kept, before, new Set(cached.values()));
    all.push(...kept);
  }
  return all;
}

const underWay = new WeakMap<StoreHandle, Promise<CaseDetail[]>>();

/**
 * Refreshes the active cases of every project, with its identifier types and consent configuration. Only cases whose
 * line changed are fetched in full. Ends at the first project that fails; what was refreshed before stays. With `join`, a
 * refresh that is already under way will do: for whoever has changed nothing on the server.
 */
export function refreshCases(
  accountId: string,
  db: StoreHandle,
  pack?: ReferencePack | null,
  { join = false } = {},
): Promise<CaseDetail[]> {
  const running = underWay.get(db);
  if (join && running) return running;
  const refresh = refreshCasesOnce(accountId, db, pack).finally(() => {
    if (underWay.get(db) === refresh) underWay.delete(db);
  });
  underWay.set(db, refresh);
  return refresh;
}

/** Undefined when the server did not give them; the phone keeps those it has. */
export async function refreshIdentifierTypes(
  accountId: string,
  db: StoreHandle,
  projectId: string,
): Promise<IdentifierType[] | undefined> {
  try {
    const path = `${INTAKE_API}/identifier-types?project_id=${encodeURIComponent(projectId)}`;
    const { body } = await authedRequest(accountId, path, { projectId });
    if (!Array.isArray(body?.identifier_types)) return undefined;
    await setMeta(db, IDENTIFIER_TYPES, body.identifier_types, projectId);
    return body.identifier_types as IdentifierType[];
  } catch (error) {
    if (isSessionEnd(error)) throw error;
    return undefined;
  }
}

export const getCachedIdentifierTypes = async (db: StoreHandle, projectId: string): Promise<IdentifierType[]> =>
  (await getMeta<IdentifierType[]>(db, IDENTIFIER_TYPES, projectId)) ?? [];
