/** The summaries under the list. Pressing a bar or a coder narrows the list. */
import { memo, type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { Table, type TableColumn, TableRow } from '../../kit/desk/Table';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { StatPressable, TextAction } from '../controls';
import { barWidth, formatCount } from '../format';
import { Caption, Spoken } from '../parts';
import { LabelledBar, MISSING, Subheading } from './dataParts';
import { countApiParams, exportApiParams, matchGender } from './dataQuery';
import { type DmFilterOptions, getDmCoderDaily, getDmDemographics, getDmSiteSubmissions } from './dataRequests';
import type { DataFilters, FilterKey } from './dataVocabulary';
import { workflowLabel } from './FilterPanel';
import { useFetched } from './useFetched';

/**
 * With 12 rows the panel shows 10 and a button that names 12. With 10 or fewer there is no button.
 */
const SITES_AT_FIRST = 10;

interface DataPanelsProps {
  request: WebWorkspaceTransport;
  filters: DataFilters;
  /**
   * Needed for the genders alone: they turn a counted sex into a value that the gender filter
   * knows.
   */
  options: DmFilterOptions | undefined;
  /** The projects that have an organisation tree. */
  treeProjects: readonly string[];
  /**
   * Undefined means that the counts are still to come, while an empty object means that there are
   * none.
   */
  workflowCounts: Record<string, number> | undefined;
  /**
   * Goes to `useFetched` along with the parameters in the three panels that fetch their own data.
   */
  reload: number;
  /**
   * Gets a patch with the one filter that was pressed. The other filters are not in it, so the
   * receiver has to merge it.
   */
  onFilter: (patch: Partial<DataFilters>) => void;
  onCoder: (name: string) => void;
}

/**
 * Each panel takes what it needs from the same props. Three fetch for themselves, so one can fail
 * or load while the others show their rows; the workflow panel draws counts that it is given.
 */
export const DataPanels = memo((props: DataPanelsProps) => (
  <View style={sheet.panels}>
    <SitePanel {...props} />
    <DemographicsPanel {...props} />
    <WorkflowPanel {...props} />
    <CoderPanel {...props} />
  </View>
));

type PanelState = 'loading' | 'failed' | 'empty' | 'ready';

/**
 * The order of the checks matters. A failure wins over loading, and the rows count only once
 * neither holds: otherwise a panel that is still waiting, with 0 rows, would claim to be empty.
 */
function stateOf({ failed, loading }: { failed?: boolean; loading: boolean }, rows: number): PanelState {
  if (failed) return 'failed';
  if (loading) return 'loading';
  return rows > 0 ? 'ready' : 'empty';
}

interface PanelProps {
  title: string;
  state: PanelState;
  style?: StyleProp<ViewStyle>;
  /**
   * The caller builds these elements in every state, though they are drawn only when ready. The
   * code that builds them must therefore cope with data that hasn't come yet.
   */
  children: ReactNode;
}

const Panel = ({ title, state, style, children }: PanelProps) => (
  <Card style={[sheet.panel, style]}>
    <Headline>{title}</Headline>
    {state === 'loading' && <Note>{t('loading')}</Note>}
    {state === 'failed' && <ErrorLine>{t('dataPanelFailed')}</ErrorLine>}
    {state === 'empty' && <Note>{t('dataPanelEmpty')}</Note>}
    {state === 'ready' && children}
  </Card>
);

interface BarRow {
  /**
   * Has to be unique among the bars of one list, as it becomes the React key.
   */
  key: string;
  label: string;
  value: number;
  detail?: string;
  /**
   * Undefined makes a bar that can be read but not pressed.
   */
  onPick: (() => void) | undefined;
}

/**
 * Sorts the array in place and returns the same one, so callers should pass an array of their own;
 * here both pass the fresh result of `map`. Rows with equal values keep their order.
 */
const largestFirst = (rows: BarRow[]) => rows.sort((a, b) => b.value - a.value);

/** Without a value there is nothing to filter by, and the bar can't be pressed. */
const picking = (onFilter: DataPanelsProps['onFilter'], key: FilterKey, value: string | null | undefined) =>
  value ? () => onFilter({ [key]: value }) : undefined;

function Bars({ rows }: { rows: readonly BarRow[] }) {
  // The 0 covers an empty list, for which `Math.max()` alone would give -Infinity. Widths are
  // relative to the largest row passed in. As the sites are sorted first, the first ten include
  // the largest, and showing the rest doesn't rescale them.
  const largest = Math.max(0, ...rows.map(({ value }) => value));
  return rows.map(({ key, label, value, detail, onPick }) => {
    // Label, figure and detail are read as one phrase, in place of separate pieces of text.
    const spoken = joined([`${label}: ${value}`, detail], ', ');
    const content = (
      <>
        <LabelledBar label={label} figure={formatCount(value)} width={barWidth(value, largest)} />
        {detail ? <Caption>{detail}</Caption> : null}
      </>
    );
    return onPick ? (
      <StatPressable key={key} label={t('dataPanelFilterBy', { row: spoken })} onPress={onPick} style={sheet.bar}>
        {content}
      </StatPressable>
    ) : (
      <Spoken key={key} label={spoken} style={sheet.bar}>
        {content}
      </Spoken>
    );
  });
}

function SitePanel({ request, filters, treeProjects, reload, onFilter }: DataPanelsProps) {
  // Kept while the panel stays mounted, so a longer list stays open when the filters change.
  const [all, setAll] = useState(false);
  // The project filter can hold several ids joined by commas. "P1" matches a project with a tree,
  // but "P1,P2" matches no entry, and the submissions are then counted by site.
  const byUnit = treeProjects.includes(filters.project);
  // Spreading `false` adds nothing, so `group_by` is left out of the request altogether when
  // counting by site.
  const params = { ...countApiParams(filters), ...(byUnit && { group_by: 'org_unit' }) };
  const fetched = useFetched(request, getDmSiteSubmissions, params, reload);
  // How a row is read depends on the `group_by` of the answer, not on `byUnit`: the parameters
  // follow the filters at once, the answer doesn't. The site key includes the project because two
  // projects can share a site id.
  const rows = largestFirst(
    (fetched.data?.stats ?? []).map(({ total_submissions: value = 0, ...stat }) =>
      fetched.data?.group_by === 'org_unit'
        ? {
            key: stat.org_unit_id ?? '',
            label: joined([stat.org_unit_code, stat.org_unit_name], ' ').trim(),
            value,
            onPick: picking(onFilter, 'org_unit', stat.org_unit_id),
          }
        : {
            key: `${stat.project_id}/${stat.site_id}`,
            label: stat.site_id ?? MISSING,
            value,
            detail: t('dataSiteDetail', {
              week: stat.this_week_submissions ?? MISSING,
              today: stat.today_submissions ?? MISSING,
            }),
            onPick: picking(onFilter, 'site', stat.site_id),
          },
    ),
  );
  return (
    <Panel title={t('dataPanelSites')} state={stateOf(fetched, rows.length)}>
      <Bars rows={all ? rows : rows.slice(0, SITES_AT_FIRST)} />
      {rows.length > SITES_AT_FIRST && (
        <TextAction
          small
          label={all ? t('dataShowFewer') : t('dataShowAll', { count: rows.length })}
          onPress={() => setAll(!all)}
        />
      )}
    </Panel>
  );
}

function DemographicsPanel({ request, filters, options, reload, onFilter }: DataPanelsProps) {
  const fetched = useFetched(request, getDmDemographics, countApiParams(filters), reload);
  // Bands without submissions are left out, and the rest keep the order of the answer rather than
  // going by size. A count without a band is labelled as unknown and can't be pressed.
  const ages = (fetched.data?.age_bands ?? [])
    .filter(({ count }) => count > 0)
    .map(({ band, count }) => ({
      key: band ?? '',
      label: t(band ? `dataAge_${band}` : 'dataAge_unknown'),
      value: count,
      onPick: picking(onFilter, 'age_group', band),
    }));
  // The sex as counted may be written differently from the filter's own value, so the filter gets
  // what `matchGender` finds among the options. Until the options are there, or if nothing
  // matches, the bar can't be pressed.
  const sexes = (fetched.data?.sex ?? [])
    .filter(({ count }) => count > 0)
    .map(({ sex, count }) => ({
      key: sex ?? '',
      label: sex || t('dataAge_unknown'),
      value: count,
      onPick: picking(onFilter, 'gender', matchGender(options?.genders ?? [], sex)),
    }));
  // The two lists share one state: the panel counts as empty only if both are. With 0 ages and 2
  // sexes it is ready, and the age heading stands over no bars.
  return (
    <Panel title={t('dataPanelDemographics')} state={stateOf(fetched, ages.length + sexes.length)}>
      <Subheading>{t('dataFilterAge')}</Subheading>
      <Bars rows={ages} />
      <Subheading>{t('dataFilterGender')}</Subheading>
      <Bars rows={sexes} />
    </Panel>
  );
}

function WorkflowPanel({ workflowCounts, onFilter }: DataPanelsProps) {
  // The state's code serves as key and filter value, and `workflowLabel` gives the same wording as
  // the filter panel. States with a count of 0 are dropped, so if all are 0 the panel says that it
  // is empty.
  const rows = Object.entries(workflowCounts ?? {})
    .filter(([, count]) => count > 0)
    .map(([state, value]) => ({
      key: state,
      label: workflowLabel(state),
      value,
      onPick: picking(onFilter, 'workflow', state),
    }));
  return (
    <Panel title={t('dataPanelWorkflow')} state={stateOf({ loading: !workflowCounts }, rows.length)}>
      <Bars rows={largestFirst(rows)} />
    </Panel>
  );
}

const CELL = { paddingTop: spacing.xxs, paddingBottom: spacing.xxs, verticalAlign: 'middle', whiteSpace: 'nowrap' };
/**
 * The two totals stand out from the daily figures by their weight.
 */
const SUM = { ...CELL, fontWeight: 600 };

function CoderPanel({ request, filters, reload, onCoder }: DataPanelsProps) {
  const { ui, typography } = useTheme();
  const fetched = useFetched(request, getDmCoderDaily, exportApiParams(filters), reload);
  // The defaults are needed even though the panel hides its content while loading, because the
  // caption below is built before there is an answer.
  const { window_days: days = MISSING, timezone: zone = MISSING } = fetched.data ?? {};
  const dates = fetched.data?.dates ?? [];
  const rows = fetched.data?.rows ?? [];
  // The order must match the cells of each row below: the coder, one cell per date, the total of
  // the window and the cumulative total. With seven dates that makes ten columns and ten cells.
  const columns: TableColumn[] = [
    { key: 'coder', title: t('dataColCoder'), rowHeader: true, style: CELL },
    ...dates.map(({ iso, label }) => ({ key: iso, title: label, numeric: true, style: CELL })),
    { key: 'window', title: t('dataColTotal'), numeric: true, style: SUM },
    { key: 'cumulative', title: t('dataColCumulative'), numeric: true, style: SUM },
  ];
  // Used for rows that have a name. The others show a plain text, since there would be nothing to
  // search for.
  const coder = (name: string) => (
    <StatPressable label={t('dataCoderSearch', { name })} onPress={() => onCoder(name)} style={sheet.coder}>
      <Text style={[typography.subhead, sheet.link, { color: ui.primary }]}>{name}</Text>
    </StatPressable>
  );
  // `daily` is looked up by the `iso` of each date, so a day that is absent from it shows 0 and
  // the later figures stay under their own dates.
  return (
    <Panel title={t('dataPanelCoders')} state={stateOf(fetched, rows.length)} style={sheet.widePanel}>
      <Caption>{t('dataCodersWindow', { days, zone })}</Caption>
      <Table label={t('dataPanelCoders')} columns={columns} minWidth={320}>
        {rows.map(({ coder_name: name, daily, window_total, cumulative_total }, at) => (
          <TableRow
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows have no id, and two coders can share a name
            key={at}
            cells={[
              name ? coder(name) : t('dataCoderUnknown'),
              ...dates.map(({ iso }) => daily?.[iso] ?? 0),
              window_total ?? 0,
              cumulative_total ?? 0,
            ]}
          />
        ))}
      </Table>
    </Panel>
  );
}

/**
 * A panel's own style comes after `panel` in the style array, so 720 replaces 280 as the basis
 * while growing and shrinking still apply.
 */
const sheet = StyleSheet.create({
  panels: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: spacing.sm },
  panel: { flexBasis: 280, flexGrow: 1, flexShrink: 1, gap: spacing.xs },
  // Ten columns: beside the three others it would show little more than the names.
  widePanel: { flexBasis: 720 },
  bar: { minHeight: 32, gap: spacing.xxs },
  link: { textDecorationLine: 'underline' },
  coder: { minHeight: 32, justifyContent: 'center', alignItems: 'flex-start' },
});
