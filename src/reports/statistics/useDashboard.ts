/** Everything that the dashboard loads for a view, except the case lists. */
import { useEffect } from 'react';
import { prefetchStats, type StatsEntry } from '../../server/browser/statsCache';
import {
  type Area,
  type AreaProject,
  casesEntry,
  NO_AREA,
  stageCountsEntry,
  summaryEntry,
  type Transport,
} from './areaRequests';
import { casesQuery, isCaseTab, projectsInView, type StatsView, stageCountsQuery, TABS, withTab } from './statsView';
import { useStats } from './useStats';
import { loadCounts, loadedSummaries, useSummaries } from './useSummaries';

/** What the other tabs would ask for. */
function likelyNext(transport: Transport, view: StatsView, projects: readonly AreaProject[]): StatsEntry[] {
  const now = Date.now();
  const { period, unit, site } = view;
  const inView = projectsInView(view, projects);
  const figures = (ids: readonly string[], area: Area) => [
    stageCountsEntry(transport, stageCountsQuery(ids, area, period, now)),
    ...ids.map((project) => summaryEntry(transport, { project, ...area, period })),
  ];
  return [
    ...TABS.filter(isCaseTab)
      .filter((tab) => tab !== view.tab)
      .map((tab) => casesEntry(transport, casesQuery(withTab(view, tab), inView, now))),
    ...figures(inView, { unit, site }),
    ...figures(projectsInView({ projects: [] }, projects), NO_AREA),
  ];
}

export interface DashboardInput {
  transport: Transport;
  projects: readonly AreaProject[];
  view: StatsView;
  /** Incremented by "Try again". */
  version: number;
  /** The server's answer has changed the area of the view. */
  onCorrect: (area: Area) => void;
}

export function useDashboard({ transport, projects, view, version, onCorrect }: DashboardInput) {
  const { tab, period } = view;
  const ids = projectsInView(tab === 'projects' ? { projects: [] } : view, projects);
  const area = tab !== 'projects' && ids.length === 1 ? { unit: view.unit, site: view.site } : null;

  const stagesQuery = stageCountsQuery(ids, area ?? NO_AREA, period, Date.now());
  const stages = useStats(transport, isCaseTab(tab) ? null : stageCountsEntry(transport, stagesQuery), version);
  const { loads, soleRoot, retry } = useSummaries(transport, { ids, area, period, version, onCorrect });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the view is a new object on every render
  useEffect(() => prefetchStats(likelyNext(transport, view, projects)), [transport, projects, JSON.stringify(view)]);

  const single = area ? loads[ids[0] ?? ''] : undefined;
  return {
    ids,
    loads,
    soleRoot,
    retry,
    stages: stages.value,
    summaries: loadedSummaries(ids, loads),
    sole: single?.summary ?? undefined,
    busy: ids.some((id) => loads[id]?.fetching),
    error: single?.error || stages.error,
    ...loadCounts(ids.length > 1 ? ids : [], loads),
  };
}
