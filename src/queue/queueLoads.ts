// The queue's requests, and what stands in for them without a network.
import type { CoderHistoryPage, CoderProjects, ProjectOptions } from '../coding/contracts/queue';
import type { WorkspaceApi } from '../coding/workspaceApi';
import type { JsonObject } from '../lib/guards';
import type { IsCurrent } from '../lib/useLatest';
import { isOutOfReach } from '../server/network';
import type { CodingHistoryCache, CodingHistoryIdentity } from './historyCache';
import { type Modes, QUEUE_PAGE_SIZE, type QueueMode, type QueuePosition, type QueueRow } from './queueRules';

export interface QueueSource {
  /** Another object is another queue: everything loads again. */
  api: WorkspaceApi;
  mode: QueueMode;
  historyCache?: CodingHistoryCache | undefined;
  historyIdentity?: CodingHistoryIdentity | undefined;
}

/** The modes last seen, by mode and project, so that a queue that opens again has its layout at once. */
export const queueAvailability = new Map<string, Modes>();
export const availabilityKey = (mode: QueueMode, projectId: string | undefined) => `${mode}:${projectId ?? ''}`;

export interface QueueProjects extends Pick<CoderProjects, 'project_options' | 'station_coding_disabled'> {
  preferred?: string | undefined;
  fromCache?: true;
  /** The server's own list could not be loaded. */
  isStandIn?: true;
}

async function firstWithWork(api: WorkspaceApi, { project_options }: ProjectOptions): Promise<string | undefined> {
  const stats = await Promise.all(project_options.map((one) => api.getReviewerStats(one.project_id).catch(() => null)));
  return project_options.find((_, at) => (stats[at]?.available ?? 0) > 0)?.project_id;
}

/** Never rejects: without a list of projects the queue shows all of them. */
export async function loadProjects(
  { api, mode, historyCache, historyIdentity }: QueueSource,
  requested: { all: boolean; one: boolean },
): Promise<QueueProjects> {
  try {
    const reply = await (mode === 'coding' ? api.getCodingProjects() : api.getReviewerProjects());
    if (requested.all) return reply;
    // A coder can't choose an only project, and a phone keeps the history only of a chosen one.
    const isOnly = mode === 'coding' && !reply.last_project_id && reply.project_options.length === 1;
    const last = reply.project_options.find(
      (option) => isOnly || option.project_id === reply.last_project_id,
    )?.project_id;
    const looksForWork = mode === 'reviewing' && !last && !requested.one && reply.project_options.length > 1;
    return { ...reply, preferred: looksForWork ? await firstWithWork(api, reply) : last };
  } catch (error) {
    const readsCache = mode === 'coding' && isOutOfReach(error) && historyCache && historyIdentity;
    const ids = readsCache ? await historyCache.cachedProjects(historyIdentity).catch(() => []) : [];
    const project_options = ids.map((id) => ({ project_id: id, project_name: id }));
    const standIn = { project_options, isStandIn: true } as const;
    return ids.length > 0 ? { ...standIn, preferred: ids[0], fromCache: true } : standIn;
  }
}

export interface QueuePage {
  stats?: JsonObject;
  /** None where the project hands out random cases only. */
  rows?: QueueRow[];
  hasMore?: boolean;
  /** When the page was stored, if it comes from the cache. */
  cachedHistoryAt?: string;
}

const pagingOf = ({ projectId, offset }: QueuePosition) => ({ projectId, limit: QUEUE_PAGE_SIZE, offset });

async function reviewingPage(api: WorkspaceApi, position: QueuePosition): Promise<QueuePage> {
  const list = position.showHistory ? api.getReviewerHistory : api.getReviewerAvailable;
  const [stats, page] = await Promise.all([api.getReviewerStats(position.projectId), list(pagingOf(position))]);
  return { stats, rows: 'cases' in page ? page.cases : page.history, hasMore: page.has_more };
}

async function availablePage(api: WorkspaceApi, position: QueuePosition): Promise<QueuePage> {
  const counting = api.getCodingStats(position.projectId);
  const list = () => api.getCodingAvailable(pagingOf(position));
  // Without pick mode the server may refuse the list. What is remembered may be outdated, so it only saves the wait.
  const early = queueAvailability.get(availabilityKey('coding', position.projectId))?.pick ? list() : undefined;
  early?.catch(() => {});
  const stats = await counting;
  if (stats.has_pick_mode === false) return { stats };
  const page = await (early ?? list());
  return { stats, rows: page.forms, hasMore: page.has_more };
}

const historyRows = ({ history, has_more }: CoderHistoryPage) => ({ rows: history, hasMore: has_more });

export async function loadPage(source: QueueSource, position: QueuePosition, isCurrent: IsCurrent): Promise<QueuePage> {
  const { api, mode, historyCache: cache, historyIdentity: identity } = source;
  const { projectId, offset, showHistory } = position;
  if (mode === 'reviewing') return reviewingPage(api, position);
  const isCached = cache && identity && projectId !== undefined;
  try {
    if (!showHistory) return await availablePage(api, position);
    const [stats, page] = await Promise.all([api.getCodingStats(projectId), api.getCodingHistory(pagingOf(position))]);
    const fingerprint = isCached && isCurrent() && cache.fingerprintForProject(projectId);
    if (isCached && fingerprint) cache.writePage(identity, projectId, page, fingerprint).catch(() => {});
    return { stats, ...historyRows(page) };
  } catch (error) {
    if (!isCached || !isCurrent()) throw error;
    if (!showHistory || !isOutOfReach(error)) {
      cache.invalidateProject(identity, projectId).catch(() => {});
      throw error;
    }
    const stored = await cache.readPage(identity, projectId, offset).catch(() => null);
    if (!stored) throw error;
    return { ...historyRows(stored.page), cachedHistoryAt: stored.fetchedAt };
  }
}
