/** The tabs and filters at the top of the statistics page. It holds no view: every choice goes back to the screen. */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { STICKY } from '../../browser/shell/pageParts';
import { AppliedChips, FilterButton, type FilterChip, FilterPanel } from '../../cases/filters/FilterPanel';
import { Button } from '../../kit/phone/phoneControls';
import { ProjectSelect } from '../../kit/Select';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { SelectRow, StatPressable } from '../controls';
import type { AreaProject } from './areaRequests';
import type { FilterSelect } from './filterSelects';
import { DEFAULT_PERIOD, PERIODS, type Period, TAB_LABELS, TABS, type Tab } from './statsView';

/**
 * From this width on, the tabs and the choosers share one line.
 */
const WIDE_BAR = 900;
/**
 * Typed as a full record, so that a new period does not compile without its label.
 */
const PERIOD_LABELS: Record<Period, string> = {
  '30d': 'statsPeriod30d',
  '90d': 'statsPeriod90d',
  '12m': 'statsPeriod12m',
  all: 'statsPeriodAll',
};

export interface FilterBarProps {
  projects: readonly AreaProject[];
  chosen: readonly string[];
  onProjects: (ids: string[]) => void;
  period: Period;
  onPeriod: (period: Period) => void;
  /**
   * An empty string as a select's value means that it filters nothing; choosing it is also how a
   * chip clears its filter.
   */
  selects: readonly FilterSelect[];
  tab: Tab;
  onTab: (tab: Tab) => void;
  onClearAll: () => void;
}

/**
 * One chip for each filter that is set. Its text uses the option's label without surrounding
 * spaces, or the raw value if the options do not contain it: "Sex" with the unlisted value "x"
 * reads "Sex: x". The chosen projects get no chip.
 */
function appliedChips({ period, onPeriod, selects }: FilterBarProps): FilterChip[] {
  const chips = selects
    .filter(({ value }) => value !== '')
    .map(({ key, label, options, value, onChange }) => ({
      key,
      label: `${label}: ${options.find((option) => option.value === value)?.label.trim() ?? value}`,
      clear: () => onChange(''),
    }));
  // The default period is not counted as a filter. A period has no empty value, so clearing its
  // chip goes back to the default instead.
  if (period === DEFAULT_PERIOD) return chips;
  const label = `${t('statsPeriod')}: ${t(PERIOD_LABELS[period])}`;
  return [{ key: 'period', label, clear: () => onPeriod(DEFAULT_PERIOD) }, ...chips];
}

/**
 * The only state kept here is whether the panel is open. Choices in the panel take effect at once
 * through their callbacks, so "done" merely closes it, and "clear all" leaves it open.
 */
export function FilterBar(props: FilterBarProps) {
  const { projects, chosen, onProjects, period, onPeriod, selects, tab, onTab, onClearAll } = props;
  const { ui } = useTheme();
  const oneLine = useWindowDimensions().width >= WIDE_BAR;
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  // The button's count and spoken label come from the same list as the chips, so the number always
  // matches what is shown.
  const chips = appliedChips(props);

  // Built once and placed after the tabs on one line, or above them in a narrow window. Crossing
  // that width mounts the choosers anew, but the open state lives outside them, so the panel stays
  // as it was.
  const choosers = (
    <View style={sheet.choosers}>
      <View style={sheet.projects}>
        <ProjectSelect
          multiple
          projects={projects.map(({ project_id, project_name }) => ({ id: project_id, name: project_name }))}
          value={chosen}
          onChange={onProjects}
        />
      </View>
      <FilterButton
        label={t('statsFilters')}
        a11yLabel={chips.length > 0 ? t('statsFiltersActive', { count: chips.length }) : t('statsFilters')}
        count={chips.length}
        expanded={open}
        onPress={() => setOpen(true)}
      />
    </View>
  );

  return (
    <View style={[STICKY, sheet.bar, { backgroundColor: ui.page }]}>
      <View style={[sheet.first, oneLine && sheet.oneLine, { borderColor: ui.border }]}>
        {!oneLine && choosers}
        <TabStrip tab={tab} onTab={onTab} />
        {oneLine && choosers}
      </View>
      {chips.length > 0 && <AppliedChips chips={chips} onClearAll={onClearAll} />}
      {/* A modal window gives the focus back to the button that opened it. */}
      <FilterPanel
        open={open}
        title={t('statsFilters')}
        onClose={close}
        footer={
          <>
            <Button kind="secondary" label={t('clearAll')} onPress={onClearAll} />
            <Button label={t('statsProjectDone')} onPress={close} />
          </>
        }
      >
        <SelectRow
          label={t('statsPeriod')}
          options={PERIODS.map((value) => ({ value, label: t(PERIOD_LABELS[value]) }))}
          value={period}
          onChange={onPeriod}
        />
        {selects.map(({ key, ...select }) => (
          <SelectRow key={key} {...select} />
        ))}
      </FilterPanel>
    </View>
  );
}

/**
 * Keeps the selected tab in sight when the strip is wider than the window, also when the tab was
 * changed from elsewhere on the page.
 */
function TabStrip({ tab, onTab }: Pick<FilterBarProps, 'tab' | 'onTab'>) {
  const { ui, typography } = useTheme();
  const strip = useRef<ScrollViewInstance>(null);
  // Left edge of each tab, filled in as the tabs report their layout. The edges are relative to
  // the tab list, which starts where the scrolled content does, so they serve as scroll positions.
  const [starts, setStarts] = useState<Partial<Record<Tab, number>>>({});
  // Stays 0 until the selected tab has been measured. Measurements of other tabs do not change it
  // and so cause no scrolling.
  const start = starts[tab] ?? 0;
  // Stops a little before the tab, so that the end of the one before it can show, but not below 0.
  // The `void` keeps the effect from returning anything, since React would take a returned value
  // for a cleanup function.
  useEffect(() => void strip.current?.scrollTo({ x: Math.max(0, start - spacing.lg), animated: false }), [start]);
  return (
    <ScrollView ref={strip} horizontal showsHorizontalScrollIndicator={false}>
      <View role="tablist" aria-label={t('statsTabsLabel')} style={sheet.tabs}>
        {TABS.map((name) => {
          // Unselected tabs keep a transparent border of the same width, so the text does not move
          // when the selection changes.
          const selected = name === tab;
          const label = t(TAB_LABELS[name]);
          return (
            <View
              key={name}
              onLayout={({ nativeEvent: { layout } }) => setStarts((before) => ({ ...before, [name]: layout.x }))}
            >
              <StatPressable
                role="tab"
                label={label}
                selected={selected}
                onPress={() => onTab(name)}
                style={[sheet.tab, { borderColor: selected ? ui.primary : 'transparent' }]}
              >
                <Text
                  style={[
                    typography.body,
                    selected ? { color: ui.foreground, fontWeight: '600' } : { color: ui.mutedForeground },
                  ]}
                >
                  {label}
                </Text>
              </StatPressable>
            </View>
          );
        })}
      </View>
    </ScrollView>
  );
}

/**
 * On one line, both halves are aligned to the lower edge, which keeps the selected tab's underline
 * next to the bar's border. The project select may shrink, leaving room for the filter button.
 */
const sheet = StyleSheet.create({
  // React Native's types lack the browser's "sticky".
  bar: { gap: spacing.xs, paddingBottom: spacing.xxs },
  first: { borderBottomWidth: 1, paddingTop: spacing.xxs },
  oneLine: { flexDirection: 'row', alignItems: 'flex-end', gap: spacing.md },
  choosers: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    alignItems: 'center',
    gap: spacing.xs,
    paddingBottom: spacing.xxs,
  },
  projects: { flexShrink: 1 },
  // The padding keeps the focus ring inside the scrolling strip.
  tabs: { flexDirection: 'row', paddingHorizontal: spacing.xxs, paddingTop: spacing.xxs },
  tab: {
    minHeight: controls.minTouchTarget,
    // So little that at 360 the fourth tab shows in part, and with it that the strip scrolls.
    paddingHorizontal: spacing.xs,
    justifyContent: 'center',
    borderBottomWidth: 3,
  },
});
