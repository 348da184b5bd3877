/** Who holds which role where in one project, edited one account at a time. */
import { StyleSheet, View } from 'react-native';
import { guardedNavigate } from '../../browser/shell/navigationGuard';
import { Card, Note } from '../../browser/shell/pageParts';
import { ChipGroup, type ChipOption, DateField } from '../../cases/filters/filterFields';
import { Table } from '../../kit/desk/Table';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { Group, Input } from '../adminParts';
import type { Transport } from '../adminRequest';
import { GridRow } from './GridRow';
import { PagedUsers } from './PagedUsers';
import { WHOLE_PROJECT } from './useGridRow';
import type { GridFilters } from './userFilterModel';
import { GRID_ROLES, type GridUser, type ProjectOption } from './userRecords';
import { getGrid } from './userRequests';
import { choices, filterChipLabel, projectChoice, roleChoice } from './userTexts';
import { useSearchFilters, useUserPages } from './useUserPages';

/**
 * An empty `project` means none is chosen, and the grid is not drawn. "All" is the empty string
 * for the role but `'all'` for the status; the chip keys below must use the same values.
 */
const NO_FILTERS: GridFilters = { project: '', from: '', to: '', q: '', role: '', status: 'all' };
/**
 * The last two roles can be filtered by but have no checkbox in a row, where `GridRow` lists them
 * as text.
 */
const FILTER_ROLES = [...GRID_ROLES, 'site_pi', 'project_pi'];

interface GrantGridProps {
  request: Transport;
  projects: readonly ProjectOption[];
  wide: boolean;
  onIssue: (user: GridUser) => void;
}

/**
 * The filters decide which pages `useUserPages` loads through `getGrid`, and each row keeps and
 * saves its own edit. A saved account comes back through `showSaved`, which replaces it in place
 * and raises `gone` by one, so two saves raise it by two even if both were of the same account.
 */
export function GrantGrid({ request, projects, wide, onIssue }: GrantGridProps) {
  // `narrowing` keeps the unguarded `change` and `setSearch`. Use the wrapped versions below, or a
  // filter could remove a row with unsaved changes without going through the guard.
  const { filters, search, ...narrowing } = useSearchFilters(() => NO_FILTERS);
  const { project } = filters;
  /** A row that no longer matches goes, with whatever was changed in it. */
  const change = (patch: Partial<GridFilters>) => guardedNavigate(() => narrowing.change(patch));
  // Typing narrows the list just as a chip does, so it takes the same guard. The box shows
  // `search`, not `filters.q`.
  const setSearch = (text: string) => guardedNavigate(() => narrowing.setSearch(text));
  // The first argument is null until a project is chosen, and names the project after that.
  const pages = useUserPages(project ? [project] : null, request, filters, getGrid);
  // `options` can be missing, for instance before a reply has come. The defaults then leave the
  // whole project as the only place and no cadres to choose from.
  const { mode, units = [], cadres = [] } = pages.options ?? {};
  // The whole project always comes first, followed by the units in the order received.
  const places = [...choices([WHOLE_PROJECT, 'usersGridWholeProject']), ...units];

  // The reply may come after another project was chosen, whose row must not get this project's roles.
  const showSaved = (saved: GridUser) =>
    pages.update((held) =>
      held.filters.project === project
        ? {
            ...held,
            users: held.users.map((user) => (user.user_id === saved.user_id ? saved : user)),
            // It may not fit the filters any more.
            gone: held.gone + 1,
          }
        : held,
    );

  // Builds the project, role and status filters alike. The key of the pressed chip becomes the
  // value of the named filter: pressing `coder` in the role group calls `change({ role: 'coder'
  // })`.
  const chips = (labelKey: string, filter: keyof GridFilters, options: ChipOption[]) => (
    <Group label={t(labelKey)} style={sheet.chips}>
      <ChipGroup
        options={options}
        value={filters[filter]}
        onChange={(key) => change({ [filter]: key })}
        a11yLabel={filterChipLabel}
      />
    </Group>
  );
  // The project is part of the key because one account can appear in several projects. With the
  // user id alone, React could keep a row's state, including a started edit, when the project
  // changes.
  const rows = pages.users.map((user) => (
    <GridRow
      key={`${project} ${user.user_id}`}
      user={user}
      project={project}
      places={places}
      cadres={cadres}
      request={request}
      wide={wide}
      onSaved={showSaved}
      onIssue={onIssue}
    />
  ));
  // `GridRow` fills its cells by position, so this order must stay name, unit, roles, status. The
  // widths add up to 100%.
  const columns = [
    { key: 'name', title: t('usersColName'), width: '20%', rowHeader: true },
    { key: 'unit', title: t('usersGridColUnit'), width: '20%' },
    { key: 'roles', title: t('usersColRoles'), width: '40%' },
    { key: 'status', title: t('usersColStatus'), width: '20%' },
  ];

  // Until a project is chosen only its chips and a hint are drawn. The table needs both a wide
  // screen and at least one row, so an empty page has no headings. The rows draw themselves as
  // cards or table rows by the same `wide` flag, which must therefore agree with the choice made
  // here.
  return (
    <View testID="grant-grid" style={sheet.grid}>
      <Card>
        {chips('usersFilterProject', 'project', projects.map(projectChoice))}
        {project !== '' && (
          <>
            <View style={sheet.fields}>
              <Input
                accessibilityLabel={t('usersGridSearchLabel')}
                placeholder={t('usersGridSearchPlaceholder')}
                autoCapitalize="none"
                value={search}
                onChangeText={setSearch}
                style={sheet.search}
              />
              <View style={sheet.date}>
                <DateField
                  label={t('usersGridCreatedFrom')}
                  value={filters.from}
                  onChange={(from) => change({ from })}
                />
              </View>
              <View style={sheet.date}>
                <DateField label={t('usersGridCreatedTo')} value={filters.to} onChange={(to) => change({ to })} />
              </View>
            </View>
            <View style={sheet.fields}>
              {chips('usersFilterRole', 'role', [...choices(['', 'usersAll']), ...FILTER_ROLES.map(roleChoice)])}
              {chips(
                'usersFilterStatus',
                'status',
                choices(['all', 'usersAll'], ['active', 'usersActive'], ['inactive', 'usersInactive']),
              )}
            </View>
          </>
        )}
      </Card>
      {project === '' ? (
        <Note>{t('usersGridChooseProject')}</Note>
      ) : (
        <PagedUsers pages={pages}>
          {mode === 'sites' && <Note>{t('usersGridSitesNote')}</Note>}
          {wide && rows.length > 0 ? (
            <Table label={t('usersViewGrid')} columns={columns} testID="grid-table">
              {rows}
            </Table>
          ) : (
            rows
          )}
        </PagedUsers>
      )}
    </View>
  );
}

/**
 * Spare width on a line is shared 4 to 1 between the search box and each date field: with 60
 * pixels left beside two dates, the search gets 40 and each date 10. When the base widths do not
 * fit, the fields wrap.
 */
const sheet = StyleSheet.create({
  grid: { gap: spacing.sm },
  fields: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: spacing.sm },
  search: { flexGrow: 4, flexShrink: 1, flexBasis: 240, minWidth: 0 },
  // Narrower, a browser cuts off the year.
  date: { flexGrow: 1, flexBasis: 150, flexDirection: 'row' },
  chips: { maxWidth: '100%' },
});
