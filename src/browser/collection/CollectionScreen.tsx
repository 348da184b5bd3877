/** Where interviewers work: their own interviews, the reported deaths, and the ways to begin something new. */
import { type Href, useLocalSearchParams, usePathname, useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { Touchable } from '../../kit/Touchable';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { routeParam } from '../../shell/navigation';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { CaseToolbar, projectChoicesOf } from '../deaths/CaseToolbar';
import { DeathsList } from '../deaths/DeathsList';
import { allowsRegistration, deathListContext, projectOptionsOf } from '../deaths/deathRows';
import { intakeHref } from '../deaths/intakeRoutes';
import type { DeathCaseList } from '../deaths/useDeathCases';
import { useAppState } from '../session/appState';
import { ErrorLine, Note } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { CollectionBanners } from './CollectionBanners';
import { DirectInterviewPanel } from './DirectInterviewPanel';
import { directInterviewTargets } from './directInterviewTargets';
import { InterviewList, NO_FILTERS } from './InterviewList';
import { useCollection } from './useCollection';

/**
 * The panel first settles access and training, then `Collection` loads interviews and deaths
 * together and shows one of them in a tab. Project and tab live in the address, so they are read
 * from there and changed through the router, while filters and the open state of the direct
 * interview panel are held in `Collection` and outlast a change of tab. This list gives both the
 * order of the tabs and the names accepted from the address.
 */
const TABS = ['interviews', 'deaths'] as const;
type Tab = (typeof TABS)[number];

export const CollectionScreen = () => (
  <WebShell title={t('navVaInterview')}>
    <ContextualHelpBanner screen="collection" />
    <CollectionPanel />
  </WebShell>
);

export function CollectionPanel({ training = false }: { training?: boolean }) {
  const { bootstrap } = useAppState();
  if (!bootstrap) return null;
  // Any one of the three signs is enough. Training also lets in users without the intake
  // capability, as the next check shows.
  const inTraining = training || bootstrap.scope === 'training' || bootstrap.csrf.training === true;
  // The banners still appear for a user without access, who may arrive here with a message in the
  // address.
  if (!bootstrap.capabilities.intake && !inTraining) {
    return (
      <>
        <CollectionBanners shownCases={[]} training={false} />
        <ErrorLine>{t('noCollectionAccess')}</ErrorLine>
      </>
    );
  }
  // The key discards filters and the open panel when another user signs in, so nothing carries
  // over from one account to the next.
  return <Collection key={bootstrap.user.user_id} bootstrap={bootstrap} training={inTraining} />;
}

/** Nothing for a list that failed to load. */
function deathCount({ counts, cases, message, nextCursor }: DeathCaseList): string {
  // Cases that were loaded before the failure are still counted; only a failure with nothing to
  // show leaves the label bare.
  if (message && cases.length === 0) return '';
  const perState = Object.values(counts);
  // Counts of 3 and 4 give " (7)". Without counts the loaded cases are used: 20 of them with a
  // next page give " (20+)", because the true total is not known.
  const total = perState.reduce((sum, count) => sum + count, 0) || cases.length;
  return nextCursor && perState.length === 0 ? ` (${total}+)` : ` (${total})`;
}

function Collection({ bootstrap, training }: { bootstrap: ClientBootstrap; training: boolean }) {
  const router = useRouter();
  const pathname = usePathname();
  const params = useLocalSearchParams();
  const projects = useMemo(() => projectChoicesOf(projectOptionsOf(deathListContext(bootstrap))), [bootstrap]);
  // A project in the address counts only if it is among the user's choices. Anything else becomes
  // undefined, which means all projects.
  const project = projects.find(({ id }) => id === params.project)?.id;
  const { lists, deaths, refreshing, error, refresh } = useCollection(bootstrap, training, project);
  const { contexts = [], items = [] } = lists ?? {};
  // True for the first load only. A later refresh keeps the lists on the page, and so does a
  // failed load once `refreshing` ends.
  const loading = !lists && refreshing;
  // Which tab comes first depends on the drafts, and a list that failed to load must not pass for an empty one.
  const showsTabs = lists !== undefined || (!loading && deaths.cases.length > 0);
  const [filters, setFilters] = useState(NO_FILTERS);
  const [directOpen, setDirectOpen] = useState(false);

  const chosenTab = TABS.find((name) => name === routeParam(params, 'tab'));
  // A valid tab in the address wins. Otherwise one draft is enough to open the interviews; with
  // submitted interviews alone, or none, the deaths come first.
  const tab = chosenTab ?? (items.some(({ kind }) => kind === 'draft') ? 'interviews' : 'deaths');
  // Narrowed to the chosen project. If no target is left, both the button and an open panel
  // disappear, though `directOpen` keeps its value.
  const targets = directInterviewTargets(contexts).filter(({ projectId }) => !project || projectId === project);

  // On a narrow screen the buttons grow to fill the row.
  const actionStyle = [sheet.action, useTheme().narrow && sheet.grow];
  const actions = (
    <>
      {contexts.some(allowsRegistration) && (
        <Button
          label={t(training ? 'trainingReportDeath' : 'recordDeath')}
          style={actionStyle}
          onPress={() => router.push(intakeHref('registration', training))}
        />
      )}
      {targets.length > 0 && (
        <Button
          kind="secondary"
          label={t('directVaInterview')}
          expanded={directOpen}
          style={actionStyle}
          onPress={() => setDirectOpen(!directOpen)}
        />
      )}
    </>
  );

  // The banners get undefined while loading, the deaths when their tab is open, and an empty list
  // on the interviews tab, where no death has a card of its own. Choosing a project pushes an
  // address with just the tab and the project, so the parameters behind the banners are dropped.
  // Changing the tab uses `setParams` instead, which keeps them.
  return (
    <>
      <CollectionBanners shownCases={loading ? undefined : tab === 'deaths' ? deaths.cases : []} training={training} />
      <CaseToolbar
        actions={actions}
        projects={projects}
        project={project}
        onProject={(id) => router.push({ pathname, params: { tab, ...(id && { project: id }) } } as Href)}
        refreshing={refreshing}
        onRefresh={refresh}
      >
        {directOpen && targets.length > 0 && (
          <DirectInterviewPanel
            targets={targets}
            context={contexts}
            projectFixed={project !== undefined}
            onStart={({ projectId, siteId, orgUnitId }) =>
              router.push(intakeHref('interview', training, { projectId, siteId, orgUnitId }))
            }
          />
        )}
      </CaseToolbar>
      <ErrorLine>{error}</ErrorLine>
      {loading && <Note>{t('loading')}</Note>}
      {showsTabs && (
        <>
          <TabBar
            tab={tab}
            labels={{
              interviews: t('myInterviews') + (lists ? ` (${items.length})` : ''),
              deaths: t('reportedDeaths') + deathCount(deaths),
            }}
            onTab={(name) => router.setParams({ tab: name })}
          />
          {tab === 'deaths' ? (
            <DeathsList list={deaths} showProject={false} />
          ) : lists ? (
            <InterviewList
              items={items}
              contexts={contexts}
              project={project}
              training={training}
              filters={filters}
              onFilters={(changes) => setFilters((before) => ({ ...before, ...changes }))}
            />
          ) : null}
        </>
      )}
    </>
  );
}

function TabBar({ tab, labels, onTab }: { tab: Tab; labels: Record<Tab, string>; onTab: (tab: Tab) => void }) {
  const { colors, typography, narrow } = useTheme();
  // Narrow screens take the smaller type, as both labels carry a count and must share one row.
  const text = [narrow ? typography.subhead : typography.body, sheet.tabText];
  return (
    <View role="tablist" style={[sheet.tabs, { borderColor: colors.border }]}>
      {TABS.map((name) => (
        <Touchable
          key={name}
          accessibilityRole="tab"
          accessibilityLabel={labels[name]}
          accessibilityState={{ selected: name === tab }}
          onPress={() => onTab(name)}
          style={[sheet.tab, narrow && sheet.narrowTab, { borderColor: name === tab ? colors.accent : 'transparent' }]}
        >
          <Text style={[text, { color: name === tab ? colors.accent : colors.textMuted }]}>{labels[name]}</Text>
        </Touchable>
      ))}
    </View>
  );
}

/**
 * The tabs' bottom margin of -1 lays their thick underline over the thin border of the row. Tabs
 * that are not selected keep an underline of the same width in a transparent colour, so the text
 * does not move when the selection changes.
 */
const sheet = StyleSheet.create({
  action: { minHeight: controls.minTouchTarget, paddingHorizontal: spacing.md },
  grow: { flexGrow: 1 },
  tabs: { flexDirection: 'row', borderBottomWidth: 1 },
  tab: {
    flexShrink: 1,
    minHeight: controls.minHeight,
    justifyContent: 'center',
    marginBottom: -1,
    paddingHorizontal: spacing.sm,
    borderBottomWidth: 3,
  },
  narrowTab: { flexGrow: 1, paddingHorizontal: 2 },
  tabText: { fontWeight: '600', textAlign: 'center' },
});
