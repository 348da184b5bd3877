/** The filter controls of the users list. They hold no copy of the filters: every press applies at once. */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Headline } from '../../browser/shell/pageParts';
import { FilterButton } from '../../cases/filters/FilterPanel';
import { ChipGroup, type ChipOption, DateField, Pill } from '../../cases/filters/filterFields';
import { useFilterStyles } from '../../cases/filters/filterStyles';
import { Button } from '../../kit/phone/phoneControls';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { keyboardDismissMode } from '../../platform/input';
import { Group, Input, Overlay, SmallButton } from '../adminParts';
import { offeredPlaces, type UserFilters } from './userFilterModel';
import type { UserListOptions } from './userRecords';
import { choices, filterChipLabel, projectChoice, roleChoice } from './userTexts';

/**
 * The role chips of the sheet appear in this order.
 */
export const ROLE_FILTERS = [
  'interviewer',
  'death_reporter',
  'coder',
  'reviewer',
  'data_manager',
  'interview_supervisor',
  'site_pi',
  'project_pi',
];

/**
 * Merged into the patch of a creation preset, so that choosing "today" also empties both ends of a
 * date range.
 */
const NO_RANGE = { created_from: '', created_to: '' };

/**
 * Each chip writes one value into one filter. Chips that share a filter exclude each other,
 * because a filter holds a single string: pressing "not verified" turns `yes` into `no`.
 */
const QUICK_CHIPS: [labelKey: string, filter: keyof UserFilters, value: string][] = [
  ['usersChipToday', 'created', 'today'],
  ['usersChipYesterday', 'created', 'yesterday'],
  ['usersChipVerified', 'email_verified', 'yes'],
  ['usersChipNotVerified', 'email_verified', 'no'],
  ['usersChipEnrolled', 'enrolment', 'enrolled'],
  ['usersChipRevoked', 'enrolment', 'revoked'],
  ['usersChipNotEnrolled', 'enrolment', 'none'],
];

/**
 * `as const` keeps the first entries as literal keys of UserFilters, which `chips` requires; plain
 * strings would not compile there.
 */
const YES_OR_NO_FILTERS = [
  ['email_verified', 'usersFilterEmailVerified'],
  ['password_set', 'usersFilterPasswordSet'],
  ['passkey', 'usersFilterPasskey'],
] as const;

interface FilterProps {
  filters: UserFilters;
  onChange: (patch: Partial<UserFilters>) => void;
}

/**
 * The count also changes what a screen reader says; at zero that falls back to the plain label.
 */
export const FiltersButton = (props: { count: number; expanded: boolean; onPress: () => void }) => (
  <FilterButton
    {...props}
    label={t('usersFilters')}
    a11yLabel={props.count > 0 ? t('usersFiltersActive', { count: props.count }) : t('usersFilters')}
    testID="users-filters-button"
  />
);

/**
 * Whether a chip is lit is worked out from the filters on each render, so a value chosen in the
 * sheet lights the matching chip here as well.
 */
export function QuickChips({ filters, onChange }: FilterProps) {
  return (
    <View role="group" aria-label={t('usersQuickFilters')} style={useFilterStyles().wrap}>
      {QUICK_CHIPS.map(([labelKey, filter, value]) => {
        const selected = filters[filter] === value;
        // A second press clears the filter. With "today" off, the patch is `created: 'today'` plus
        // an empty range; with it on, just `created: ''`. For other filters the `&&` yields false,
        // and spreading false adds nothing.
        const patch = selected ? { [filter]: '' } : { [filter]: value, ...(filter === 'created' && NO_RANGE) };
        return (
          <Pill
            key={labelKey}
            label={t(labelKey)}
            a11yLabel={filterChipLabel}
            selected={selected}
            onPress={() => onChange(patch)}
          />
        );
      })}
    </View>
  );
}

interface FilterSheetProps extends FilterProps {
  options: UserListOptions;
  wide: boolean;
  onClear: () => void;
  onClose: () => void;
}

/**
 * Lays the same fields out as a side panel on wide screens and as a bottom sheet elsewhere. Both
 * "done" buttons merely close, as there is nothing left to apply, and clearing leaves the closing
 * to the caller. What remains in `fields` goes to FilterFields unchanged.
 */
export function FilterSheet({ wide, onClear, onClose, ...fields }: FilterSheetProps) {
  const styles = useFilterStyles();
  return (
    <Overlay
      label={t('usersFiltersTitle')}
      animation={wide ? 'fade' : 'slide'}
      onClose={onClose}
      testID={wide ? 'users-filter-side' : 'users-filter-bottom'}
      layout={styles.layer}
      style={wide ? sheet.side : sheet.bottom}
    >
      <View style={styles.panelHeader}>
        <Headline>{t('usersFiltersTitle')}</Headline>
        <SmallButton label={t('usersFiltersDone')} onPress={onClose} />
      </View>
      <ScrollView
        contentContainerStyle={styles.panelBody}
        keyboardDismissMode={keyboardDismissMode}
        keyboardShouldPersistTaps="handled"
      >
        <FilterFields {...fields} />
      </ScrollView>
      <View style={styles.panelFooter}>
        <Button kind="secondary" label={t('usersFiltersClear')} onPress={onClear} />
        <Button label={t('usersFiltersDone')} onPress={onClose} />
      </View>
    </Overlay>
  );
}

/**
 * The unit search text lives here and not in the filters: it narrows the chips on offer, never
 * reaches a request, and is gone once the sheet unmounts.
 */
function FilterFields({ filters, options, onChange }: FilterProps & { options: UserListOptions }) {
  const styles = useFilterStyles();
  const [unitSearch, setUnitSearch] = useState('');
  // The empty key stands for "no restriction" in the filters that use this chip. Status does not
  // use it: its default is `active`, so it needs an explicit `all`.
  const all = { key: '', label: t('usersAll') };
  // The label shows the level as well, but the search below looks at `name` alone, so typing a
  // level finds nothing unless a unit's name contains it.
  const units = options.units.map(({ org_unit_id, unit_name, level_name }) => ({
    key: org_unit_id,
    name: unit_name,
    label: `${unit_name} (${level_name})`,
  }));
  // `also` travels in the same patch as the chosen key, so filters that depend on each other
  // change in one step. The project chips use it to empty `unit`, as a unit picked under the
  // previous project need not belong to the new one; the creation presets use it to empty the
  // range.
  const chips = (filter: keyof UserFilters, offered: ChipOption[], also = {}, a11yLabel = filterChipLabel) => (
    <ChipGroup
      options={offered}
      value={filters[filter]}
      onChange={(key) => onChange({ [filter]: key, ...also })}
      a11yLabel={a11yLabel}
    />
  );
  // The counterpart of NO_RANGE: picking either day drops the preset. The other end of the range
  // is left alone, so a range can be open on one side.
  const date = (filter: keyof UserFilters, labelKey: string) => (
    <DateField
      label={t(labelKey)}
      value={filters[filter]}
      onChange={(day) => onChange({ [filter]: day, created: '' })}
    />
  );

  return (
    <>
      {options.projects.length > 1 && (
        <Group label={t('usersFilterProject')}>
          {chips('project', [...choices(['', 'usersAllProjects']), ...options.projects.map(projectChoice)], {
            unit: '',
          })}
        </Group>
      )}
      {units.length > 0 && (
        <Group label={t('usersFilterUnit')}>
          <UnitSearch value={unitSearch} onChange={setUnitSearch} />
          {chips('unit', [all, ...offeredPlaces(units, filters.unit, unitSearch, ({ name }) => name)])}
        </Group>
      )}
      <Group label={t('usersFilterStatus')}>
        {chips('status', choices(['active', 'usersActive'], ['inactive', 'usersInactive'], ['all', 'usersAll']))}
      </Group>
      <Group label={t('usersFilterEnrolment')}>
        {chips('enrolment', [
          all,
          ...choices(['enrolled', 'usersEnrolled'], ['revoked', 'usersEnrolRevoked'], ['none', 'usersEnrolNone']),
        ])}
      </Group>
      <Group label={t('usersFilterRole')}>{chips('role', [all, ...ROLE_FILTERS.map(roleChoice)])}</Group>
      <Group label={t('usersFilterCreated')}>
        {chips(
          'created',
          [all, ...choices(['today', 'usersChipToday'], ['yesterday', 'usersChipYesterday'])],
          NO_RANGE,
        )}
        <View style={styles.pair}>
          {date('created_from', 'usersFilterCreatedFrom')}
          {date('created_to', 'usersFilterCreatedTo')}
        </View>
      </Group>
      {YES_OR_NO_FILTERS.map(([filter, titleKey]) => (
        <Group key={filter} label={t(titleKey)}>
          {chips(filter, [all, ...choices(['yes', 'usersYes'], ['no', 'usersNo'])], {}, (label) =>
            filterChipLabel(`${t(titleKey)} ${label}`),
          )}
        </Group>
      ))}
    </>
  );
}

/**
 * Controlled by its caller, which keeps the text and does the matching.
 */
export const UnitSearch = ({ value, onChange }: { value: string; onChange: (text: string) => void }) => (
  <Input
    accessibilityLabel={t('usersUnitSearch')}
    placeholder={t('usersUnitSearch')}
    value={value}
    onChangeText={onChange}
    style={sheet.unitSearch}
  />
);

/**
 * The side panel is 400 wide but shrinks with a narrower window. The bottom sheet grows with its
 * content up to 88% of the height, leaving a strip of the page visible above it.
 */
const sheet = StyleSheet.create({
  side: { flex: 1, width: 400, maxWidth: '100%' },
  bottom: { maxHeight: '88%', borderTopLeftRadius: spacing.md, borderTopRightRadius: spacing.md },
  unitSearch: { marginBottom: spacing.xxs },
});
