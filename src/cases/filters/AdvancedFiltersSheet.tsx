/*
 * Lets a user narrow a case list by project, area, dates, sex and age in a panel, and hands the
 * choices over in one step. The outer component mounts the inner one only while the panel is open,
 * so each opening starts from the values in force and closing drops unapplied edits. Every field
 * reads from one working state and writes back through the same merge helper. Applying passes the
 * filter and the place to the owner, which has to close the panel itself.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { Select, type SelectOption } from '../../kit/Select';
import { t } from '../../language/i18n';
import {
  type AdvancedFilter,
  AGE_BANDS,
  ageBandLabel,
  EMPTY_ADVANCED,
  sexFilterLabel,
  WITHIN_AREA,
} from './advancedFilter';
import { FilterPanel, FilterSection } from './FilterPanel';
import { ChipGroup, DateField, NumberField } from './filterFields';
import { useFilterStyles } from './filterStyles';

/**
 * Project and area travel apart from the advanced filter because the owner keeps them as separate
 * values. An undefined field means no restriction.
 */
export interface FilterPlace {
  project?: string | undefined;
  /** A unit's name, or `WITHIN_AREA`. */
  unit?: string | undefined;
}

export interface AdvancedFiltersSheetProps {
  open: boolean;
  /** Another object resets the working copy. */
  value: AdvancedFilter;
  place: FilterPlace;
  projects?: readonly SelectOption[] | undefined;
  /**
   * The area section is shown only for two or more units. An area already in force still goes out
   * with "Apply" when the section is hidden.
   */
  units: readonly string[];
  unitTrail?: ((name: string) => string | undefined) | undefined;
  reportedLabel: string;
  onApply: (filter: AdvancedFilter, place: FilterPlace) => void;
  onClose: () => void;
}

/**
 * The area is one string that holds either a unit's name or the WITHIN_AREA marker, so the marker
 * has to be ruled out before the value is used as a name.
 */
const unitNameOf = (unit: string | undefined) => (unit && unit !== WITHIN_AREA ? unit : undefined);
const spoken = (key: string) => (label: string) => t(key, { label });

/** Edits a working copy: nothing reaches the list before "Apply". */
export const AdvancedFiltersSheet = (props: AdvancedFiltersSheetProps) => (props.open ? <Sheet {...props} /> : null);

function Sheet({ value, place, projects = [], units, unitTrail, reportedLabel, ...on }: AdvancedFiltersSheetProps) {
  const styles = useFilterStyles();
  // The flag oneUnit lives only in the working copy. It records that "one unit" was chosen while
  // no unit has been picked yet, a state that the unit value alone can't tell from "all areas".
  const applied = { filter: value, project: place.project, unit: place.unit, oneUnit: false };
  const [base, setBase] = useState(applied);
  const [working, setWorking] = useState(applied);
  // State is set during rendering, so React renders again at once and no stale field is painted.
  // The filter is compared by identity but project and unit by value, so a fresh place object with
  // equal contents keeps the edits, while a fresh filter object discards them. Updating base
  // together with the working copy is what ends the repetition.
  if (base.filter !== value || base.project !== place.project || base.unit !== place.unit) {
    setBase(applied);
    setWorking(applied);
  }
  const { filter, project, unit, oneUnit } = working;
  const change = (changes: Partial<typeof working>) => setWorking((before) => ({ ...before, ...changes }));
  // Gives a field its value and its handler, ready to be spread into the component. The handler
  // replaces one key and keeps the rest of the filter.
  const bound = (name: keyof AdvancedFilter) => ({
    value: filter[name],
    onChange: (text: string) => change({ filter: { ...filter, [name]: text } }),
  });

  // For example, choosing "one unit" from "all areas" gives oneUnit true and unit undefined. The
  // mode is then 'unit' and the unit list appears, yet applying without a pick sends no area at
  // all.
  const areaMode = oneUnit || unitNameOf(unit) ? 'unit' : unit === WITHIN_AREA ? 'mine' : 'all';
  // The lookup keeps a real unit name when the mode stays 'unit'. Coming from 'mine' it yields
  // undefined, so the marker never ends up as the picked unit.
  const chooseAreaMode = (mode: typeof areaMode) =>
    change({ oneUnit: mode === 'unit', unit: { all: undefined, mine: WITHIN_AREA, unit: unitNameOf(unit) }[mode] });
  // The unit in force stays on offer after the list's units have changed.
  const unitOptions = [...new Set([...units, unitNameOf(place.unit) ?? []].flat())]
    .sort((one, other) => one.localeCompare(other))
    .map((name) => ({ value: name, label: name, detail: unitTrail?.(name) || undefined }));

  const dateRange = (label: string, from: keyof AdvancedFilter, to: keyof AdvancedFilter) => (
    <View style={styles.section}>
      <Text style={styles.buttonText}>{label}</Text>
      <View style={styles.pair}>
        <DateField label={`${label} ${t('filterFrom')}`} {...bound(from)} />
        <DateField label={`${label} ${t('filterTo')}`} {...bound(to)} />
      </View>
    </View>
  );
  // The empty key equals an unset field, so this chip shows as selected until another is chosen,
  // and pressing it unsets the field.
  const any = { key: '', label: t('filterAll') };
  // Empties the working copy only, so the list stays filtered until "Apply" is pressed. Resetting
  // oneUnit also matters: otherwise the area would stay in 'unit' mode.
  const clear = () => change({ filter: EMPTY_ADVANCED, project: undefined, unit: undefined, oneUnit: false });

  return (
    <FilterPanel
      open
      title={t('advancedFilters')}
      onClose={on.onClose}
      footer={
        <>
          <Button kind="secondary" label={t('clearAll')} onPress={clear} />
          <Button label={t('applyFilters')} onPress={() => on.onApply(filter, { project, unit })} />
        </>
      }
    >
      {projects.length > 1 && (
        <FilterSection title={t('filterProject')}>
          <ChipGroup
            options={[
              { key: '', label: t('filterAllProjects') },
              ...projects.map(({ value: key, label }) => ({ key, label })),
            ]}
            value={project ?? ''}
            onChange={(key) => change({ project: key || undefined })}
            a11yLabel={spoken('filterProjectLabel')}
          />
        </FilterSection>
      )}
      {units.length > 1 && (
        <FilterSection title={t('filterArea')}>
          <ChipGroup
            options={[
              { key: 'all', label: t('filterAllAreas') },
              { key: 'mine', label: t('filterWithinArea') },
              { key: 'unit', label: t('filterOneUnit') },
            ]}
            value={areaMode}
            onChange={chooseAreaMode}
            a11yLabel={spoken('filterAreaLabel')}
          />
          {areaMode === 'unit' && (
            <Select
              searchable
              label={t('filterOneUnit')}
              placeholder={t('filterUnitPick')}
              searchLabel={t('filterUnitSearch')}
              options={unitOptions}
              value={unitNameOf(unit) ?? ''}
              onChange={(name) => change({ unit: name })}
            />
          )}
        </FilterSection>
      )}
      <FilterSection title={t('filterDates')}>
        {dateRange(t('filterDateOfDeath'), 'dodFrom', 'dodTo')}
        {dateRange(reportedLabel, 'reportedFrom', 'reportedTo')}
      </FilterSection>
      <FilterSection title={t('filterSex')}>
        <ChipGroup
          options={[any, ...['male', 'female', 'other'].map((key) => ({ key, label: sexFilterLabel(key) }))]}
          a11yLabel={spoken('filterSexLabel')}
          {...bound('sex')}
        />
      </FilterSection>
      <FilterSection title={t('filterAge')}>
        <ChipGroup
          options={[any, ...AGE_BANDS.map(({ key }) => ({ key, label: ageBandLabel(key) }))]}
          a11yLabel={spoken('filterAgeLabel')}
          {...bound('ageBand')}
        />
        <View style={styles.pair}>
          <NumberField label={t('filterAgeMin')} {...bound('ageMin')} />
          <NumberField label={t('filterAgeMax')} {...bound('ageMax')} />
        </View>
      </FilterSection>
    </FilterPanel>
  );
}
