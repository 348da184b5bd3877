/*
 * Shows the search field, status chips, toggles and advanced filter button above a case list, with
 * a removable chip for each project, area or advanced criterion in use. Values come in through
 * props and changes go out through callbacks; the only state kept here is whether the advanced
 * panel is open. The chips are derived again on each render, and their number is also the count on
 * the button. Applying the panel closes it and then reports the new filter, project and area.
 */
import { useState } from 'react';
import { TextInput, View } from 'react-native';
import type { SelectOption } from '../../kit/Select';
import { useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { AdvancedFiltersSheet, type FilterPlace } from './AdvancedFiltersSheet';
import { type AdvancedFilter, appliedAdvancedChips, WITHIN_AREA } from './advancedFilter';
import { AppliedChips, FilterButton, type FilterChip } from './FilterPanel';
import { ChipGroup, type ChipOption, type FilterToggle, SegmentedToggle } from './filterFields';
import { useFilterStyles } from './filterStyles';

export interface CaseFilterBarProps<Status extends string> {
  search: string;
  onSearch: (text: string) => void;
  /**
   * Status has its own row of chips, so it adds nothing to the button's count or to the removable
   * chips.
   */
  statusChips: readonly ChipOption<Status>[];
  status: Status;
  onStatus: (key: Status) => void;
  /** The status that filters nothing. */
  allStatus: Status;
  toggles?: readonly FilterToggle[] | undefined;
  /** Without them the bar has nothing to do with projects. */
  projects?: readonly SelectOption[] | undefined;
  project?: string | undefined;
  /**
   * Takes undefined to lift the project filter, both from the chip and from the panel.
   */
  onProject?: ((id: string | undefined) => void) | undefined;
  units: readonly string[];
  unitTrail?: ((name: string) => string | undefined) | undefined;
  unit: string | undefined;
  onUnit: (unit: string | undefined) => void;
  /**
   * Keep passing the same object while nothing has changed: the open panel treats another object
   * as a new filter and drops the edits made so far.
   */
  advanced: AdvancedFilter;
  onAdvanced: (filter: AdvancedFilter) => void;
  /** The list's name for its second date range. */
  reportedLabel: string;
  onClearAll: () => void;
}

/** Holds no filter itself: the list owns the values and does the filtering. */
export function CaseFilterBar<Status extends string>(props: CaseFilterBarProps<Status>) {
  const { search, status, toggles = [], projects, project, onProject, unit, onUnit, advanced, onAdvanced } = props;
  const styles = useFilterStyles();
  const { colors } = useTheme();
  const [open, setOpen] = useState(false);

  const chips: FilterChip[] = [];
  if (projects && project) {
    // A project that is not in the list is shown by its id, so the filter in force stays visible
    // and can still be removed.
    const name = projects.find(({ value }) => value === project)?.label ?? project;
    chips.push({ key: 'project', label: `${t('filterProject')}: ${name}`, clear: () => onProject?.(undefined) });
  }
  if (unit) {
    const name = unit === WITHIN_AREA ? t('filterWithinArea') : unit;
    chips.push({ key: 'unit', label: `${t('filterArea')}: ${name}`, clear: () => onUnit(undefined) });
  }
  // Each criterion brings the fields that it must empty, and these are merged over the current
  // filter. Removing the date of death chip empties dodFrom and dodTo together and leaves sex and
  // age alone.
  for (const { key, label, clear } of appliedAdvancedChips(advanced, props.reportedLabel)) {
    chips.push({ key, label, clear: () => onAdvanced({ ...advanced, ...clear }) });
  }
  // Counts chips, not filled fields: a date range with both ends counts once, so with a sex chosen
  // as well the button shows 2.
  const count = chips.length;

  // The filter is always reported, project and area only when they differ from the current values.
  // An unchanged project therefore doesn't run the owner's handler, which may do more than store
  // the id.
  function apply(filter: AdvancedFilter, place: FilterPlace): void {
    setOpen(false);
    onAdvanced(filter);
    if (projects && place.project !== project) onProject?.(place.project);
    if (place.unit !== unit) onUnit(place.unit);
  }

  // The row of applied chips also appears for a search text or a status alone. It then has no
  // chips and offers just the link that clears everything. A search of blanks only doesn't count,
  // and neither do the toggles.
  return (
    <View style={styles.card}>
      <View style={styles.wrap}>
        <TextInput
          accessibilityLabel={t('searchCases')}
          placeholder={t('searchCasesPlaceholder')}
          placeholderTextColor={colors.textMuted}
          autoComplete="off"
          value={search}
          onChangeText={props.onSearch}
          style={[styles.input, styles.search]}
        />
        <FilterButton
          label={t('advancedFilters')}
          a11yLabel={count > 0 ? t('advancedFiltersActive', { count }) : t('advancedFilters')}
          count={count}
          expanded={open}
          onPress={() => setOpen(true)}
        />
      </View>
      <View testID="case-filter-status-row" style={styles.spread}>
        <View testID="case-filter-status-left" style={styles.shrink}>
          <ChipGroup
            options={props.statusChips}
            value={status}
            onChange={props.onStatus}
            a11yLabel={(label) => t('filterStatusLabel', { label })}
          />
        </View>
        {toggles.length > 0 && (
          <View testID="case-filter-status-right" style={[styles.wrap, styles.shrink]}>
            {toggles.map((toggle) => (
              <SegmentedToggle key={toggle.key} toggle={toggle} />
            ))}
          </View>
        )}
      </View>
      {(search.trim() !== '' || status !== props.allStatus || count > 0) && (
        <AppliedChips chips={chips} onClearAll={props.onClearAll} />
      )}
      <AdvancedFiltersSheet
        open={open}
        value={advanced}
        place={{ project, unit }}
        projects={projects}
        units={props.units}
        unitTrail={props.unitTrail}
        reportedLabel={props.reportedLabel}
        onApply={apply}
        onClose={() => setOpen(false)}
      />
    </View>
  );
}
