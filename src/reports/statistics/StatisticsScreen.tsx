/** The statistics dashboard: from reported death to interview to final cause, by project, area and period. */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAppState } from '../../browser/session/appState';
import { Note, Paragraph } from '../../browser/shell/pageParts';
import { WebShell } from '../../browser/shell/WebShell';
import { t } from '../../language/i18n';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { setStatsScope } from '../../server/browser/statsCache';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { routeParam } from '../../shell/navigation';
import { caseViewPath, dataAccess, openServerPage } from '../../shell/roles';
import { dataRouteForLink } from '../data/dataQuery';
import { type AreaProject, NO_AREA, projectsEntry, type Transport } from './areaRequests';
import { areaOptions } from './areas';
import { CaseTableTab } from './CaseTableTab';
import { FilterBar } from './FilterBar';
import { filterSelects } from './filterSelects';
import { OverviewTab } from './OverviewTab';
import { ProjectsTab } from './ProjectsTab';
import { LoadFailed } from './statsParts';
import {
  DEFAULT_PERIOD,
  isCaseTab,
  parseView,
  type StatsView,
  TABS,
  VIEW_KEYS,
  viewParams,
  withTab,
} from './statsView';
import { useDashboard } from './useDashboard';
import { useStats } from './useStats';

/** Room for two cards side by side. */
const DASHBOARD_WIDTH = 1280;

export function StatisticsScreen() {
  const { bootstrap } = useAppState();
  const asked = routeParam(useLocalSearchParams(), 'tab')?.trim();
  const wide = TABS.some((tab) => tab === asked && isCaseTab(tab));
  const scope = bootstrap
    ? JSON.stringify([bootstrap.user.user_id, bootstrap.access, bootstrap.capabilities, bootstrap.scope])
    : '';
  // While rendering, since the children read the cache before any effect runs. The key drops what they hold.
  setStatsScope(scope);
  return (
    <WebShell title={t('statsTitle')} wide={wide} maxWidth={DASHBOARD_WIDTH}>
      {bootstrap && <Statistics key={scope} bootstrap={bootstrap} />}
    </WebShell>
  );
}

const Loading = () => (
  <View style={sheet.loading}>
    <Note>{t('loading')}</Note>
  </View>
);

function Statistics({ bootstrap }: { bootstrap: ClientBootstrap }) {
  const transport = useMemo(() => createWebWorkspaceTransport(bootstrap.csrf), [bootstrap]);
  const params = useLocalSearchParams();
  const [version, setVersion] = useState(0);
  const reload = () => setVersion(version + 1);
  const { value: projects, error } = useStats(transport, projectsEntry(transport), version);
  if (!projects) {
    return (
      <>
        <LoadFailed error={error} onRetry={reload} />
        <Loading />
      </>
    );
  }
  const view = parseView(params, projects);
  if (!view) return <Paragraph>{t('statsNoProjects')}</Paragraph>;
  return <Dashboard {...{ bootstrap, transport, projects, view, version }} onReload={reload} />;
}

interface DashboardProps {
  bootstrap: ClientBootstrap;
  transport: Transport;
  projects: readonly AreaProject[];
  view: StatsView;
  version: number;
  onReload: () => void;
}

function Dashboard({ bootstrap, transport, projects, view, version, onReload }: DashboardProps) {
  const router = useRouter();
  const params = useLocalSearchParams();
  // Also for corrections: `router.replace` would mount the page anew, and it would forget which unit was refused.
  const change = (changes: Partial<StatsView>, dropped: readonly string[] = VIEW_KEYS) =>
    router.setParams({
      ...Object.fromEntries(dropped.map((key) => [key, undefined])),
      ...viewParams({ ...view, ...changes }),
    });
  const { ids, loads, stages, summaries, sole, soleRoot, busy, error, pending, failedIds, retry } = useDashboard({
    transport,
    projects,
    view,
    version,
    onCorrect: (area) => change(area, Object.keys(params)),
  });

  const { tab } = view;
  const userId = bootstrap.user.user_id;
  const access = dataAccess(bootstrap);
  const units = bootstrap.access.projects.find(({ project_id }) => project_id === sole?.project_id)?.units;
  const areas = sole && areaOptions(sole, soleRoot, isCaseTab(tab) ? units : undefined);

  function openLink(link: string): void {
    const filters = dataRouteForLink(link);
    if (filters) router.push({ pathname: '/data', params: filters });
    else openServerPage(userId, link);
  }

  return (
    <>
      <FilterBar
        projects={projects}
        chosen={view.projects}
        onProjects={(chosen) => change({ projects: chosen, ...NO_AREA })}
        period={view.period}
        onPeriod={(period) => change({ period })}
        selects={filterSelects(view, areas, change)}
        tab={tab}
        onTab={(next) => change(withTab(view, next))}
        onClearAll={() => change({ period: DEFAULT_PERIOD, ...NO_AREA, source: null, overdue: false })}
      />
      <LoadFailed error={error} onRetry={onReload} />
      {isCaseTab(tab) ? (
        <CaseTableTab
          view={{ ...view, tab }}
          projectIds={ids}
          request={transport}
          causes={sole?.card.causes}
          onStatus={(status) => change({ status })}
          onOpen={access.allowed ? (vaSid) => openServerPage(userId, caseViewPath(access, vaSid)) : undefined}
        />
      ) : tab === 'projects' ? (
        <ProjectsTab
          projects={projects}
          stages={stages}
          loads={loads}
          onOpen={(id) => change({ ...withTab(view, 'overview'), projects: [id], ...NO_AREA })}
          onRetry={(id) => retry([id])}
        />
      ) : summaries.length > 0 || stages || error || failedIds.length > 0 ? (
        <OverviewTab
          {...{ stages, summaries, sole, soleRoot, busy, pending }}
          unit={view.unit}
          site={view.site}
          failedCount={failedIds.length}
          onRetryFailed={() => retry(failedIds)}
          request={transport}
          onDrill={(area) => change({ ...NO_AREA, ...area })}
          onAttention={(next) => change({ ...withTab(view, next), overdue: true })}
          onOpenLink={openLink}
        />
      ) : (
        <Loading />
      )}
    </>
  );
}

const sheet = StyleSheet.create({ loading: { minHeight: 240 } });
