/** The data-management page. Its whole view lives in the address: every control writes there, and the page reads it back. */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { type KeyboardEvent, useMemo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../browser/session/appState';
import { Paragraph } from '../../browser/shell/pageParts';
import { WebShell } from '../../browser/shell/WebShell';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Touchable } from '../../kit/Touchable';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { routeParam } from '../../shell/navigation';
import { dataAccess } from '../../shell/roles';
import { CausesTab } from './CausesTab';
import { causesPatch, parseCausesQuery } from './causesQuery';
import { type DataQuery, paramsPatch, parseDataQuery } from './dataQuery';
import { getDmFilterOptions } from './dataRequests';
import { Overview } from './Overview';
import { UpstreamChangesDialog } from './UpstreamChangesDialog';
import { useOverview } from './useOverview';

/**
 * The name that goes into the address, and the key of the text. The order is that on the screen. A
 * third tab would also need a change in `switchByArrow`, which takes for granted that there are
 * two.
 */
const TABS = [
  ['overview', 'dataTabOverview'],
  ['causes', 'dataTabCauses'],
] as const;
type Tab = (typeof TABS)[number][0];
/**
 * Three places must agree on this id: the tab itself, the panel's `aria-labelledby`, and the
 * search for the tab to focus.
 */
const tabId = (tab: Tab) => `data-tab-${tab}`;

export function DataScreen() {
  const { bootstrap } = useAppState();
  // Undefined until the bootstrap is there. In that time the shell stands empty, so that neither
  // the refusal nor the page flashes up too early. The user's id as key gives another user a new
  // `Data`, without the state of the last one.
  const refused = bootstrap && !dataAccess(bootstrap).allowed;
  return (
    <WebShell title={t('dataTitle')} wide={!refused}>
      {refused ? (
        <Paragraph>{t('dataNoAccess')}</Paragraph>
      ) : (
        bootstrap && <Data key={bootstrap.user.user_id} bootstrap={bootstrap} />
      )}
    </WebShell>
  );
}

function Data({ bootstrap }: { bootstrap: ClientBootstrap }) {
  const router = useRouter();
  const { restored } = useAppState();
  const { manage, redacted } = dataAccess(bootstrap);
  // The transport is a dependency of the `useLoad` below, so it must stay the same object between
  // renders. It is built anew when the token changes.
  const request = useMemo(() => createWebWorkspaceTransport(bootstrap.csrf), [bootstrap.csrf]);
  // A string compares by its content. The memo below thus returns the same query objects while the
  // parameters are the same, even if the hook hands out a new object.
  const address = JSON.stringify(useLocalSearchParams());
  const { query, causes, asked } = useMemo(() => {
    const params = JSON.parse(address);
    return {
      query: parseDataQuery(params, redacted),
      causes: parseCausesQuery(params),
      asked: routeParam(params, 'tab'),
    };
  }, [address, redacted]);
  // The address can ask for the causes tab without the user having the right to it. Without
  // `manage`, or with an unknown name, the overview is shown.
  const tab = manage && asked === 'causes' ? 'causes' : 'overview';

  // Without them the filters offer less, so a failure is not shown.
  const options = useLoad([request], () => getDmFilterOptions(request)).data;
  const onQuery = useStableCallback((next: DataQuery) => router.setParams(paramsPatch(next)));
  // Called on both tabs, since a hook can't be left out of a render. On the causes tab it is
  // paused instead.
  const overview = useOverview({
    ...{ bootstrap, request, query },
    onQuery,
    // "Back" from a case can restore the page as it was left; what was done there shows once it loads again.
    paused: tab !== 'overview' || restored,
  });
  // Both dialogs are drawn outside the tab panel, next to it.
  const { changesDialog, confirmation } = overview.actions;

  // Without `manage` there are no tabs, and the panel then has no role either, as there would be
  // no tab to name it. The overview is the default, so choosing it clears `tab` in the address.
  return (
    <>
      {manage && <Tabs tab={tab} onTab={(next) => router.setParams({ tab: next === 'causes' ? next : undefined })} />}
      <View {...(manage && { role: 'tabpanel', 'aria-labelledby': tabId(tab) })} style={sheet.panel}>
        {tab === 'causes' ? (
          <CausesTab
            {...{ request, options }}
            query={causes}
            onQuery={(next) => router.setParams(causesPatch(next, causes))}
          />
        ) : (
          <Overview {...overview} options={options} />
        )}
      </View>
      {changesDialog && <UpstreamChangesDialog {...changesDialog} />}
      {confirmation && <ConfirmDialog {...confirmation} />}
    </>
  );
}

function Tabs({ tab, onTab }: { tab: Tab; onTab: (tab: Tab) => void }) {
  const { ui, typography } = useTheme();
  // Only the selected tab can be reached with the Tab key, so the arrows have to lead to the other
  // one.
  function switchByArrow(event: KeyboardEvent): void {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    // Keeps the browser from scrolling sideways as well. Other keys have returned above and keep
    // their usual effect.
    event.preventDefault();
    // With two tabs, left and right both lead to the other one, which also makes the selection
    // wrap around.
    const other = tab === 'causes' ? 'overview' : 'causes';
    onTab(other);
    // Both tabs are in the page whichever is selected, so the other can take the focus at once,
    // before the address has changed. Its `tabIndex` of -1 doesn't prevent focus from code.
    document.getElementById(tabId(other))?.focus();
  }
  return (
    <div
      role="tablist"
      aria-label={t('dataTabsLabel')}
      onKeyDown={switchByArrow}
      style={{ display: 'flex', borderBottom: `1px solid ${ui.border}` }}
    >
      {TABS.map(([name, labelKey]) => {
        const selected = name === tab;
        return (
          <Touchable
            key={name}
            id={tabId(name)}
            accessibilityRole="tab"
            accessibilityState={{ selected }}
            tabIndex={selected ? 0 : -1}
            onPress={() => onTab(name)}
            style={[sheet.tab, { borderColor: selected ? ui.primary : 'transparent' }]}
          >
            <Text
              style={[
                typography.body,
                selected ? { color: ui.foreground, fontWeight: '600' } : { color: ui.mutedForeground },
              ]}
            >
              {t(labelKey)}
            </Text>
          </Touchable>
        );
      })}
    </div>
  );
}

/**
 * The 3px border is there on both tabs, transparent on the one not selected, so that switching
 * doesn't shift the text.
 */
const sheet = StyleSheet.create({
  panel: { gap: spacing.sm },
  tab: {
    minHeight: controls.minTouchTarget,
    paddingHorizontal: spacing.sm,
    justifyContent: 'center',
    borderBottomWidth: 3,
  },
});
