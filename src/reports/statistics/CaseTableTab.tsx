/** The cases behind the dashboard's counts: a table in a wide window, cards in a narrow one. */
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Card, ErrorLine, Note } from '../../browser/shell/pageParts';
import { CaseCard } from '../../cases/caseCard';
import { Table, type TableColumn, TableRow } from '../../kit/desk/Table';
import { Button } from '../../kit/phone/phoneControls';
import { controls } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { ChoiceRow } from '../controls';
import { Caption } from '../parts';
import type { CaseRow, Causes, Transport } from './areaRequests';
import { CausesList } from './bars';
import { type CaseColumn, cardFacts, columnsOf, daysText, rowKey, statusText } from './caseColumns';
import { LoadFailed } from './statsParts';
import { allStatuses, type CaseTab, type CaseView, casesQuery, chipCount, STATUS_CHIPS, TAB_LABELS } from './statsView';
import { useCasePages } from './useCasePages';

/**
 * The first width that gets the table: 1024 shows it, 1023 still shows cards.
 */
const TABLE_FROM = 1024;
/**
 * Fixed, unlike the other columns, whose percentages already add up to 100 without it.
 */
const ACTION_WIDTH = 88;
/**
 * Stands for a null status, since the choice row needs a string as its value. No status chip may
 * use this key, or choosing it would clear the filter.
 */
const ALL = 'all';

type Open = (() => void) | undefined;

export interface CaseTableTabProps {
  view: CaseView;
  projectIds: readonly string[];
  request: Transport;
  /** Of the only project in view. */
  causes: Causes | undefined;
  /**
   * Null means all statuses of the tab.
   */
  onStatus: (status: string | null) => void;
  /** Absent when the user may not open cases. */
  onOpen: ((vaSid: string) => void) | undefined;
}

/**
 * An empty page counts as "no cases" only when there is no further cursor; otherwise the button
 * for more stays, as later pages may still hold rows. The error of a further page is shown next to
 * that button, so the rows already loaded stay in place.
 */
export function CaseTableTab({ view, projectIds, request, causes, onStatus, onOpen }: CaseTableTabProps) {
  const { tab } = view;
  const asTable = useWindowDimensions().width >= TABLE_FROM;
  const { page, error, moreError, loadingMore, loadMore, retry } = useCasePages(
    request,
    casesQuery(view, projectIds, Date.now()),
  );
  const rows = page?.cases ?? [];
  // The first chip carries all statuses of the tab, so its count is worked out in the same way as
  // that of the others.
  const chips = [{ key: ALL, labelKey: 'statsChipAll', statuses: allStatuses(tab) }, ...STATUS_CHIPS[tab]];
  // Three things must hold: the user may open cases, the row allows it and it has an id. The same
  // function decides on the table's extra column, its cells and the cards, so they cannot
  // disagree.
  const opener = ({ can_open, va_sid }: CaseRow): Open =>
    onOpen && can_open && va_sid ? () => onOpen(va_sid) : undefined;

  return (
    <>
      <ChoiceRow
        label={t('statsStatusFilter')}
        options={chips.map(({ key, labelKey, statuses }) => {
          const label = t(labelKey);
          const count = chipCount(page?.counts, statuses);
          // A server may send no counts, and "All (0)" would stand above a full list.
          return { value: key, label: page?.counts ? t('statsChipCount', { label, count }) : label };
        })}
        value={view.status ?? ALL}
        onChange={(key) => onStatus(key === ALL ? null : key)}
      />
      {view.overdue && <Caption>{t('statsOverdueAllTime')}</Caption>}
      <LoadFailed error={error} onRetry={retry} />
      {page && rows.length === 0 && !page.next_cursor && <Note>{t('statsNoCases')}</Note>}
      {!page && !error && <Note>{t('loading')}</Note>}
      {asTable
        ? rows.length > 0 && <CaseTable tab={tab} columns={columnsOf(tab, rows)} rows={rows} opener={opener} />
        : rows.map((row) => <CaseRowCard key={rowKey(row)} tab={tab} row={row} open={opener(row)} />)}
      {page?.next_cursor ? (
        <>
          <ErrorLine>{moreError}</ErrorLine>
          <Button kind="secondary" label={t('loadMore')} loading={loadingMore} onPress={loadMore} />
        </>
      ) : null}
      {tab === 'codings' && causes && (
        <Card>
          <CausesList causes={causes} />
        </Card>
      )}
    </>
  );
}

interface CaseTableProps {
  tab: CaseTab;
  columns: readonly CaseColumn[];
  rows: readonly CaseRow[];
  opener: (row: CaseRow) => Open;
}

/**
 * Draws the rows it is given in their order; the columns were already chosen by columnsOf from the
 * tab and the rows.
 */
function CaseTable({ tab, columns, rows, opener }: CaseTableProps) {
  // A column without a weight counts as 1. Weights of 2, 1 and 1 add up to 4 and give widths of
  // 50%, 25% and 25%.
  const weights = columns.reduce((sum, { weight = 1 }) => sum + weight, 0);
  const headers: TableColumn[] = columns.map(({ key, headerKey, weight = 1 }) => ({
    key,
    title: t(headerKey),
    width: `${(100 * weight) / weights}%`,
    rowHeader: key === 'id',
  }));
  // One row that can be opened is enough for the column. Its title is hidden, as the buttons in it
  // speak for themselves.
  if (rows.some(opener)) {
    headers.push({ key: 'view', title: t('dataActionView'), width: ACTION_WIDTH, titleHidden: true });
  }
  return (
    <Table label={t(TAB_LABELS[tab])} columns={headers} centred>
      {rows.map((row) => {
        const open = opener(row);
        // The days of an overdue row are set in bold. The span needs a key because it stands in an
        // array of cells.
        const cells = columns.map(({ key, cell }) =>
          key === 'days' && row.overdue ? (
            <span key={key} style={{ fontWeight: 600 }}>
              {cell(row)}
            </span>
          ) : (
            cell(row)
          ),
        );
        // Undefined for a row that cannot be opened; it is still appended below, so every row has
        // the same number of cells.
        const action = open && (
          <View key="view" style={sheet.action}>
            <ViewButton row={row} open={open} />
          </View>
        );
        return <TableRow key={rowKey(row)} warning={row.overdue} cells={[...cells, action]} />;
      })}
    </Table>
  );
}

/**
 * Without a name the id moves up to be the title and is then left out as the case id, so it does
 * not show twice. An empty name counts as missing too. An overdue case gets a second badge with
 * its days beside the status.
 */
function CaseRowCard({ tab, row, open }: { tab: CaseTab; row: CaseRow; open: Open }) {
  return (
    <CaseCard
      title={row.deceased_name || row.unique_id}
      caseId={row.deceased_name ? row.unique_id : undefined}
      ageYears={row.age_years}
      sex={row.deceased_sex}
      dateOfDeath={row.date_of_death}
      area={row.unit_name}
      extra={cardFacts(tab, row)}
      badges={[{ label: statusText(row) }, ...(row.overdue ? [{ label: daysText(tab, row), tone: 'warning' }] : [])]}
      actions={open && <ViewButton row={row} open={open} />}
    />
  );
}

/**
 * The visible label is the same in every row, so the spoken one adds the case's id to tell the
 * buttons apart.
 */
const ViewButton = ({ row, open }: { row: CaseRow; open: () => void }) => (
  <Button
    kind="secondary"
    size="sm"
    label={t('dataActionView')}
    accessibilityLabel={`${t('dataActionView')} ${row.unique_id}`}
    onPress={open}
    style={sheet.view}
  />
);

/**
 * The minimum height overrides the small size of the button, for touch.
 */
const sheet = StyleSheet.create({
  view: { minHeight: controls.minTouchTarget },
  // Into the cell's padding, so that a row with a button is hardly higher than one without.
  action: { marginVertical: -6 },
});
