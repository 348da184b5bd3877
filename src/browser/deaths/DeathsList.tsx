/*
 * Shows the loaded death cases under a filter bar, with notes, errors and a button for more.
 * Filtering happens here in the browser, over the rows that useDeathCases has loaded, whereas the
 * project is changed through the list itself. The filters are kept together with the session start
 * they were chosen under, so a new bootstrap brings back the starting filters.
 */
import { type ReactNode, useMemo, useState } from 'react';
import {
  type AdvancedFilter,
  appliedAdvancedChips,
  EMPTY_ADVANCED,
  matchesAdvanced,
  matchesSearchText,
  withinLastDays,
} from '../../cases/filters/advancedFilter';
import { type AreaFilter, findUnit, useAreaFilter } from '../../cases/filters/areaFilter';
import { CaseFilterBar } from '../../cases/filters/CaseFilterBar';
import { Button } from '../../kit/phone/phoneControls';
import { Row } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { useAppState } from '../session/appState';
import { ErrorLine, Note } from '../shell/pageParts';
import { DeathCard } from './DeathCard';
import {
  type CaseListRow,
  type DeathStatus,
  deathListContext,
  deathRightsOf,
  hasStatus,
  projectOptionsOf,
  reporterOnly,
  unitNameOf,
} from './deathRows';
import type { DeathCaseList } from './useDeathCases';
import { useWebWorkspaceApi } from './useWebWorkspaceApi';

interface DeathFilters {
  search: string;
  status: DeathStatus;
  unit: string | undefined;
  advanced: AdvancedFilter;
  mine: boolean;
  last30: boolean;
}

const STATUS_LABELS: [DeathStatus, string][] = [
  ['all', 'filterAll'],
  ['to_visit', 'filterToVisit'],
  ['in_progress', 'filterInProgress'],
  ['submitted', 'filterSubmitted'],
  ['ready_to_code', 'filterReadyToCode'],
];

const TOGGLES = [
  { key: 'mine', onKey: 'filterMine', spokenKey: 'filterWhoseLabel' },
  { key: 'last30', onKey: 'filterLast30Days', spokenKey: 'filterPeriodLabel' },
] as const;

/**
 * Someone who just reports deaths begins with their own; others begin with the whole list.
 */
const startFilters = (bootstrap: ClientBootstrap | undefined): DeathFilters => ({
  search: '',
  status: 'all',
  unit: undefined,
  advanced: EMPTY_ADVANCED,
  mine: reporterOnly(bootstrap),
  last30: false,
});

/**
 * Blank text in the search does not count. A reporter's preset mine does, so the note on loaded
 * cases can appear for them from the start.
 */
const isFiltering = ({ search, status, unit, advanced, mine, last30 }: DeathFilters): boolean =>
  Boolean(search.trim() || status !== 'all' || unit || mine || last30 || appliedAdvancedChips(advanced, '').length);

/**
 * A row has to pass each filter. The search also covers the unit's breadcrumb and code from the
 * lookup, so a case can be found by more than the texts in its own row.
 */
function filterDeaths(rows: readonly CaseListRow[], filters: DeathFilters, area: AreaFilter): CaseListRow[] {
  // Taken once, so that the rows are measured against the same moment.
  const now = new Date();
  return rows.filter((row) => {
    const unitName = unitNameOf(row).trim();
    const entry = findUnit(area.orgLookup, row.org_unit_id, unitName);
    const place = [row.unit_name, row.org_unit_name, entry?.breadcrumb, entry?.code, row.site_name];
    return (
      hasStatus(row, filters.status) &&
      (!filters.mine || row.registered_by_me === true) &&
      (!filters.last30 || withinLastDays(row.created_at, 30, now)) &&
      area.unitMatches(filters.unit, row.org_unit_id, unitName) &&
      matchesAdvanced(row, filters.advanced) &&
      matchesSearchText(filters.search, [row.deceased_name, row.unique_id, ...place, row.date_of_death])
    );
  });
}

export interface DeathsListProps {
  list: DeathCaseList;
  headerAction?: ReactNode;
  /** False where a toolbar holds the choice of project. */
  showProject?: boolean | undefined;
}

export function DeathsList({ list, headerAction, showProject = true }: DeathsListProps) {
  const { cases, busy, message, moreFailed, nextCursor, project } = list;
  const { bootstrap } = useAppState();
  const api = useWebWorkspaceApi(bootstrap?.csrf);
  const rights = useMemo(() => deathRightsOf(bootstrap), [bootstrap]);
  const contexts = useMemo(() => deathListContext(bootstrap), [bootstrap]);
  // Its identity marks the session: a new bootstrap gives a new object, even with equal values.
  const start = useMemo(() => startFilters(bootstrap), [bootstrap]);
  const [chosen, setChosen] = useState({ start, filters: start });
  // Filters chosen under another session no longer count.
  const filtersIn = (held: typeof chosen) => (held.start === start ? held.filters : start);
  const filters = filtersIn(chosen);
  // Builds on the held filters rather than the rendered ones, so two changes in a row add up. If
  // the held ones belong to an earlier session, the change goes on top of start: an old status
  // 'submitted' is gone after the first key typed into the search.
  const change = (changes: Partial<DeathFilters>) =>
    setChosen((held) => ({ start, filters: { ...filtersIn(held), ...changes } }));

  const caseUnits = useMemo(() => cases.map((row) => ({ id: row.org_unit_id, name: unitNameOf(row) })), [cases]);
  const area = useAreaFilter(bootstrap?.access.projects, contexts, caseUnits, project);
  const shown = useMemo(() => filterDeaths(cases, filters, area), [cases, filters, area]);
  // Looks at the loaded cases, not the shown ones, so the chip for ready_to_code stays while other
  // filters hide those cases.
  const anyToCode = cases.some((row) => row.code_now === true);

  // The bar stays over an empty list when a project, mine or last30 is set, since the last two are
  // undone there. If loading more failed, the error stands at the end beside the button; other
  // errors stand above the cards. With 50 cases loaded, 3 matching and a cursor left, a note gives
  // both numbers, because further matches may not be loaded yet.
  return (
    <>
      {headerAction ? <Row>{headerAction}</Row> : null}
      {(cases.length > 0 || project || filters.mine || filters.last30) && (
        <CaseFilterBar
          search={filters.search}
          onSearch={(search) => change({ search })}
          statusChips={STATUS_LABELS.filter(([key]) => key !== 'ready_to_code' || anyToCode).map(([key, labelKey]) => ({
            key,
            label: t(labelKey),
          }))}
          status={filters.status}
          onStatus={(status) => change({ status })}
          allStatus="all"
          toggles={TOGGLES.map(({ key, onKey, spokenKey }) => ({
            key,
            on: filters[key],
            onLabel: t(onKey),
            offLabel: t('filterAll'),
            // The spoken label names the group too, as both toggles share the same off label.
            a11yLabel: (label) => t(spokenKey, { label }),
            onChange: (on) => change({ [key]: on }),
          }))}
          {...(showProject && { projects: projectOptionsOf(contexts), project, onProject: list.changeProject })}
          units={area.unitOptions}
          unitTrail={(name) => area.orgLookup.byName.get(name)?.trail}
          unit={filters.unit}
          onUnit={(unit) => change({ unit })}
          advanced={filters.advanced}
          onAdvanced={(advanced) => change({ advanced })}
          reportedLabel={t('filterDateReported')}
          onClearAll={() => {
            // start holds each field, so it replaces the whole set; a reporter gets mine back as
            // true.
            change(start);
            // A project chosen in an outer toolbar is left alone.
            if (showProject) list.changeProject(undefined);
          }}
        />
      )}
      {!moreFailed && <ErrorLine>{message}</ErrorLine>}
      {nextCursor && isFiltering(filters) && (
        <Note>{t('filteringLoadedCases', { shown: shown.length, loaded: cases.length })}</Note>
      )}
      {cases.length === 0 && !message && <Note>{t(busy ? 'loading' : 'noReportedDeaths')}</Note>}
      {cases.length > 0 && shown.length === 0 && <Note>{t('noMatchingCases')}</Note>}
      {shown.map((row) => (
        <DeathCard key={row.death_id} row={row} rights={rights} api={api} onChanged={list.refreshInPlace} />
      ))}
      {moreFailed && <ErrorLine>{message}</ErrorLine>}
      {nextCursor && <Button kind="secondary" label={t('loadMore')} loading={busy} onPress={list.loadMore} />}
    </>
  );
}
