/** The overview's filter controls, and the chips of the filters in force. Every change applies at once. */
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Card } from '../../browser/shell/pageParts';
import { Checkbox, RemovableChip } from '../../kit/choices';
import { Row } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { capitalised } from '../../workspace/panels/answerText';
import { Labelled, type Option, SelectRow, TextAction, useFieldStyle } from '../controls';
import {
  activeFilters,
  clearFilters,
  codeList,
  type DataQuery,
  defaultFilter,
  genderKey,
  listOf,
  matchGender,
  withFilters,
} from './dataQuery';
import type { DmFilterOptions } from './dataRequests';
import {
  AGE_GROUPS,
  type FilterKey,
  ODK_STATUSES,
  ODK_SYNC_VALUES,
  SMARTVA_VALUES,
  WORKFLOW_VALUES,
} from './dataVocabulary';

/**
 * The `Record` type makes the compiler ask for a label as soon as a filter is added.
 */
const LABELS: Record<FilterKey, string> = {
  search: 'dataFilterSearch',
  project: 'dataFilterProject',
  site: 'dataFilterSite',
  date_from: 'dataFilterDateFrom',
  date_to: 'dataFilterDateTo',
  odk_status: 'dataFilterOdkStatus',
  smartva: 'dataFilterSmartva',
  age_group: 'dataFilterAge',
  gender: 'dataFilterGender',
  odk_sync: 'dataFilterSync',
  workflow: 'dataFilterWorkflow',
  visit_note: 'dataFilterVisitNote',
  org_unit: 'dataFilterOrgUnit',
};

/**
 * Filters whose values are codes with a text of their own. The value is appended to the prefix, so
 * a new code needs a text under the joined key. Filters that are not listed show the value itself.
 */
const TEXT_PREFIXES: Partial<Record<FilterKey, string>> = {
  workflow: 'dataWf_',
  odk_status: 'dataOdk_',
  smartva: 'dataSmartva_',
  age_group: 'dataAge_',
  odk_sync: 'dataSync_',
};

function valueText(key: FilterKey, value: string): string {
  const prefix = TEXT_PREFIXES[key];
  if (prefix) return t(prefix + value);
  // Genders come from the data and have no texts, so they are shown as they are apart from the
  // capital.
  return key === 'gender' ? capitalised(value) : value;
}

/**
 * Lets the workflow bars use the same words as the filter and its chip.
 */
export const workflowLabel = (state: string): string => valueText('workflow', state);

/**
 * For these two filters the chip gives the name alone and leaves out the value. Others show both,
 * as in "Site: S1".
 */
export const chipText = (key: FilterKey, value: string): string =>
  key === 'visit_note' || key === 'org_unit' ? t(LABELS[key]) : `${t(LABELS[key])}: ${valueText(key, value)}`;

/** A select's label and options. A filter that may be empty starts with "All". */
export const filterChoices = (key: FilterKey, values: readonly string[]) => ({
  label: t(LABELS[key]),
  options: [
    ...(defaultFilter(key) ? [] : [{ value: '', label: t('dataAll') }]),
    ...values.map((value) => ({ value, label: valueText(key, value) })),
  ],
});

/** Controls in columns of equal width, as many as fit. */
export const FieldGrid = ({ minWidth = 170, children }: { minWidth?: number; children: ReactNode }) => (
  <div
    style={{
      display: 'grid',
      gridTemplateColumns: `repeat(auto-fill, minmax(min(${minWidth}px, 100%), 1fr))`,
      alignItems: 'start',
      gap: spacing.sm,
    }}
  >
    {children}
  </div>
);

export interface QueryProps {
  query: DataQuery;
  /**
   * Gets the complete next query, not a patch.
   */
  onQuery: (query: DataQuery) => void;
}

export function FilterPanel({ query, options, onQuery }: QueryProps & { options: DmFilterOptions | undefined }) {
  const { ui } = useTheme();
  const { filters } = query;
  // Called with a key, it returns the handler for that control. The other filters are handed to
  // `withFilters` in the current query.
  const set = (key: FilterKey) => (value: string) => onQuery(withFilters(query, { [key]: value }));

  // Before the options are there, or if they fail to load, the lists are empty, but the dates and
  // the selects with fixed values still work.
  const projects = options?.projects ?? [];
  const checked = listOf(filters.project);
  // With no project checked the sites of all of them are listed, so the label has to name the
  // project, as in "P1 / S1".
  const namesProject = projects.length > 1 && checked.length === 0;
  // The key includes the project, but the value is the site id alone. If P1 and P2 both have a
  // site S1, there are two boxes with one value, and they are checked and cleared together.
  const sites = (options?.sites ?? [])
    .filter(({ project_id }) => checked.length === 0 || checked.includes(project_id))
    .map(({ project_id, site_id }) => ({
      key: `${project_id}/${site_id}`,
      value: site_id,
      label: namesProject ? `${project_id} / ${site_id}` : site_id,
    }));
  // The filter may hold a gender in another spelling than the options. The option's spelling is
  // preferred, and without a match the filter's own value stays.
  const gender = matchGender(options?.genders ?? [], filters.gender) || filters.gender;
  // The current gender is added so that the select has an option for it even if the options lack
  // it. Of the values with the same `genderKey` the first stays, so the options' spelling wins
  // over the added one.
  const genders = [...(options?.genders ?? []), ...(gender ? [gender] : [])].filter(
    (value, at, all) => all.findIndex((other) => genderKey(other) === genderKey(value)) === at,
  );

  // A filter holds its list as one string: S1 and S2 become "S1,S2". Clearing the last box gives
  // an empty string, which is no filter.
  const checkList = (key: 'project' | 'site', boxes: CheckListProps['options']) => (
    <CheckList
      label={t(LABELS[key])}
      options={boxes}
      selected={listOf(filters[key])}
      onChange={(list) => set(key)(list.join(','))}
    />
  );
  // The third argument is for the gender, whose value must be spelled like one of the options for
  // the select to show it.
  const select = (key: FilterKey, values: readonly string[], value = filters[key]) => (
    <SelectRow {...filterChoices(key, values)} value={value} onChange={set(key)} />
  );
  return (
    <Card style={[sheet.panel, { borderColor: ui.border }]}>
      <FieldGrid minWidth={352}>
        {projects.length > 1 &&
          checkList(
            'project',
            projects.map((id) => ({ value: id, label: id })),
          )}
        {checkList('site', sites)}
      </FieldGrid>
      <FieldGrid>
        <DateInput label={t(LABELS.date_from)} value={filters.date_from} onChange={set('date_from')} />
        <DateInput label={t(LABELS.date_to)} value={filters.date_to} onChange={set('date_to')} />
      </FieldGrid>
      <FieldGrid>
        {select('workflow', WORKFLOW_VALUES)}
        {select('odk_status', ODK_STATUSES)}
        {select('smartva', SMARTVA_VALUES)}
        {select('age_group', AGE_GROUPS)}
        {select('gender', genders, gender)}
        {select('odk_sync', ODK_SYNC_VALUES)}
      </FieldGrid>
    </Card>
  );
}

interface CheckListProps {
  label: string;
  /** Sites of two projects can share a value, and then need keys. */
  options: readonly (Option & { key?: string })[];
  selected: readonly string[];
  /**
   * Gets the whole new list, not the box that changed.
   */
  onChange: (selected: string[]) => void;
}

export function CheckList({ label, options, selected, onChange }: CheckListProps) {
  const { ui } = useTheme();
  return (
    <Labelled label={label}>
      <ScrollView role="group" aria-label={label} style={[sheet.boxes, { borderColor: ui.input }]}>
        {options.map(({ key, value, label }) => {
          const checked = selected.includes(value);
          // Clearing a box removes its value, and checking one appends it, so the list is in the
          // order of checking. It is worked out before the press because the box is disabled if
          // the result would be too much. A checked box isn't disabled, so a full list can still
          // be shortened.
          const next = checked ? selected.filter((other) => other !== value) : [...selected, value];
          return (
            <Checkbox
              key={key ?? value}
              label={label}
              checked={checked}
              // A list that the address can't hold would read as no filter, and the exports would cover everything.
              disabled={!checked && !codeList(next.join(','))}
              onChange={() => onChange(next)}
              style={sheet.box}
            />
          );
        })}
      </ScrollView>
    </Labelled>
  );
}

interface DateInputProps {
  label: string;
  value: string;
  /**
   * Gets the date as yyyy-mm-dd, or an empty string while the date is cleared or incomplete.
   */
  onChange: (text: string) => void;
}

export function DateInput({ label, value, onChange }: DateInputProps) {
  const field = useFieldStyle();
  // The address answers a moment later, and a field that is set back meanwhile forgets the digits typed so far.
  const [typed, setTyped] = useState<string>();
  return (
    <Labelled label={label}>
      {/* Without `max` the year takes six digits, which no reader of the address accepts. */}
      <input
        type="date"
        max="9999-12-31"
        aria-label={label}
        value={typed ?? value}
        onChange={({ target }) => {
          // From the first change until the field loses focus, this text is shown in place of
          // `value`. An empty one counts too, hence the `??`: a date that is half typed reads as
          // empty, and falling back to `value` would overwrite it. On blur the field shows the
          // address's value again.
          setTyped(target.value);
          onChange(target.value);
        }}
        onBlur={() => setTyped(undefined)}
        style={field}
      />
    </Labelled>
  );
}

export function FilterChips({ query, onQuery }: QueryProps) {
  const active = activeFilters(query.filters);
  // Without active filters the whole bar is left out, including the button that clears them.
  if (active.length === 0) return null;
  // Removing a chip sets the filter to its default, which need not be empty.
  return (
    <View role="toolbar" aria-label={t('dataChipsLabel')}>
      <Row>
        {active.map(({ key, value }) => (
          <RemovableChip
            key={key}
            label={chipText(key, value)}
            removeLabel={t('dataChipRemove', { filter: chipText(key, value) })}
            onRemove={() => onQuery(withFilters(query, { [key]: defaultFilter(key) }))}
          />
        ))}
        <View>
          <TextAction small label={t('dataClearFilters')} onPress={() => onQuery(clearFilters(query))} />
        </View>
      </Row>
    </View>
  );
}

/**
 * The box of 132px has a 1px border above and below, which leaves 130px, or about 3.6 rows of
 * 36px.
 */
const sheet = StyleSheet.create({
  panel: { borderWidth: 1 },
  boxes: { minHeight: 34, maxHeight: 132, borderWidth: 1, borderRadius: radius.md },
  // A row cut in half shows that the list goes on.
  box: { minHeight: 36, marginHorizontal: spacing.xs },
});
