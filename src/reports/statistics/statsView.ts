/** What the statistics page shows, how its address says so, and the queries that follow from it. */
import { DAY_MS, utcIsoDay } from '../../lib/dates';
import { type RouteParams, routeParam } from '../../shell/navigation';
import type { Area, AreaProject, Query } from './areaRequests';

export const TABS = ['overview', 'deaths', 'interviews', 'codings', 'projects'] as const;
export type Tab = (typeof TABS)[number];
export type CaseTab = Exclude<Tab, 'overview' | 'projects'>;
export const isCaseTab = (tab: Tab): tab is CaseTab => tab !== 'overview' && tab !== 'projects';

export const TAB_LABELS: Record<Tab, string> = {
  overview: 'statsTabOverview',
  deaths: 'statsTabDeaths',
  interviews: 'statsTabInterviews',
  codings: 'statsTabCodings',
  projects: 'statsTabProjects',
};

export const PERIODS = ['30d', '90d', '12m', 'all'] as const;
export type Period = (typeof PERIODS)[number];
export const DEFAULT_PERIOD: Period = 'all';
const PERIOD_DAYS = { '30d': 30, '90d': 90, '12m': 365 };

export const SOURCES = ['reported', 'direct'] as const;
type Source = (typeof SOURCES)[number];
const SENT_SOURCE = { reported: 'register', direct: 'direct,odk' };

export interface StatsView extends Area {
  tab: Tab;
  /** Empty: every project. */
  projects: readonly string[];
  period: Period;
  /** The key of a status chip. */
  status: string | null;
  overdue: boolean;
  source: Source | null;
}
export type CaseView = StatsView & { tab: CaseTab };

export interface StatusChip {
  key: string;
  labelKey: string;
  statuses: readonly string[];
}

const chip = (key: string, labelKey: string, statuses = [key]): StatusChip => ({ key, labelKey, statuses });
const AWAITING = 'submitted_awaiting_coding';
const IN_CODING = chip('in_coding', 'statsChipInCoding');
const CODED = chip('coded', 'statsChipCoded');
const NOT_CODEABLE = chip('not_codeable', 'statsChipNotCodeable');
const REFUSED = chip('refused', 'statsChipRefused');

export const STATUS_CHIPS: Record<CaseTab, readonly StatusChip[]> = {
  deaths: [
    chip('pending', 'statsChipPending', ['reported', 'interview_pending', 'interview_in_progress']),
    chip('interviewed', 'statsChipInterviewed', [AWAITING, 'in_coding']),
    CODED,
    REFUSED,
    NOT_CODEABLE,
  ],
  interviews: [chip('awaiting', 'statsChipAwaitingCoding', [AWAITING]), IN_CODING, CODED, NOT_CODEABLE, REFUSED],
  codings: [chip('not_started', 'statsChipNotStarted', [AWAITING]), IN_CODING, CODED, NOT_CODEABLE],
};

export const allStatuses = (tab: CaseTab): string[] => STATUS_CHIPS[tab].flatMap(({ statuses }) => statuses);

export const chipCount = (counts: Readonly<Record<string, number>> | undefined, statuses: readonly string[]): number =>
  statuses.reduce((sum, status) => sum + (counts?.[status] ?? 0), 0);

export const OVERDUE_KIND = { deaths: 'interview', interviews: 'coding', codings: 'coding' } as const;
const PRESETS = { deaths: 'deaths', interviews: 'interview', codings: 'coding' };

export const VIEW_KEYS = ['tab', 'project', 'period', 'unit', 'site', 'status', 'overdue', 'source'] as const;
const MAX_AREA_LENGTH = 64;

export const projectsInView = (view: Pick<StatsView, 'projects'>, projects: readonly AreaProject[]) =>
  view.projects.length > 0 ? view.projects : projects.map(({ project_id }) => project_id);

/** Never fails: what can't be used falls back to its default. Null without projects. */
export function parseView(searchParams: RouteParams, projects: readonly AreaProject[]): StatsView | null {
  if (projects.length === 0) return null;
  const first = (key: string) => routeParam(searchParams, key)?.trim() ?? '';
  const oneOf = <Value extends string>(key: string, values: readonly Value[]) =>
    values.find((value) => value === first(key)) ?? null;

  const named = [searchParams.project ?? []].flat().flatMap((list) => list.split(',').map((id) => id.trim()));
  const kept = projects.filter(({ project_id }) => named.includes(project_id));
  const inView = kept.length > 0 ? kept : projects;
  const mode = inView.length === 1 ? inView[0]?.mode : undefined;
  const area = (key: string) => (first(key) && first(key).length <= MAX_AREA_LENGTH ? first(key) : null);
  const tab = oneOf('tab', TABS) ?? 'overview';
  const chipKeys = isCaseTab(tab) ? STATUS_CHIPS[tab].map(({ key }) => key) : [];

  return {
    tab,
    projects: kept.length === projects.length ? [] : kept.map(({ project_id }) => project_id),
    period: oneOf('period', PERIODS) ?? DEFAULT_PERIOD,
    unit: mode === 'organization' ? area('unit') : null,
    site: mode === 'sites' ? area('site') : null,
    status: oneOf('status', chipKeys),
    overdue: isCaseTab(tab) && first('overdue') === OVERDUE_KIND[tab],
    source: tab === 'deaths' ? oneOf('source', SOURCES) : null,
  };
}

/** Leaves out every default. */
export const viewParams = ({ tab, projects, period, unit, site, ...view }: StatsView): Record<string, string> => ({
  ...(tab !== 'overview' && { tab }),
  ...(projects.length > 0 && { project: projects.join(',') }),
  ...(period !== DEFAULT_PERIOD && { period }),
  ...(unit && { unit }),
  ...(site && { site }),
  ...(isCaseTab(tab) && view.status && { status: view.status }),
  ...(isCaseTab(tab) && view.overdue && { overdue: OVERDUE_KIND[tab] }),
  ...(tab === 'deaths' && view.source && { source: view.source }),
});

export const withTab = <To extends Tab>(view: StatsView, tab: To): StatsView & { tab: To } => ({
  ...view,
  tab,
  status: null,
  overdue: false,
  source: null,
});

export const periodStart = (period: Period, now: number): string | null =>
  period === 'all' ? null : utcIsoDay(new Date(now - PERIOD_DAYS[period] * DAY_MS));

export function casesQuery(view: CaseView, projectIds: readonly string[], now: number, cursor?: string): Query {
  const { tab, overdue, source } = view;
  const isDeaths = tab === 'deaths';
  const chosen = STATUS_CHIPS[tab].find(({ key }) => key === view.status);
  return {
    preset: PRESETS[tab],
    project_id: projectIds.join(','),
    status: (chosen?.statuses ?? (isDeaths ? null : allStatuses(tab)))?.join(','),
    // Work is overdue however long ago it began.
    [isDeaths ? 'reported_from' : 'submitted_from']: overdue ? null : periodStart(view.period, now),
    source: isDeaths && source ? SENT_SOURCE[source] : null,
    org_unit_id: view.unit,
    site_id: view.site,
    overdue: overdue ? OVERDUE_KIND[tab] : null,
    unregistered: '1',
    interviewed: isDeaths ? null : '1',
    limit: '50',
    cursor,
  };
}

export function stageCountsQuery(projectIds: readonly string[], area: Area, period: Period, now: number): Query {
  const from = periodStart(period, now);
  return {
    project_id: projectIds.join(','),
    org_unit_id: area.unit,
    site_id: area.site,
    reported_from: from,
    submitted_from: from,
  };
}
