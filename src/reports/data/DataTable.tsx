/** A page of submissions in a wide window. */
import { type CSSProperties, memo, useMemo, useState } from 'react';
import { Table, type TableColumn, TableRow } from '../../kit/desk/Table';
import { t } from '../../language/i18n';
import { Caption } from '../parts';
import { type DataColumn, type DataQuery, sortBy } from './dataQuery';
import type { DmSubmissionRow } from './dataRequests';
import { DATE_FIELDS, type SortField } from './dataVocabulary';
import {
  Actions,
  cell,
  columnLabel,
  RowStyles,
  reviewComments,
  rowId,
  type SubmissionListProps,
  type SubmissionProps,
  useScrollToSelection,
} from './rowParts';

const CELL: CSSProperties = { paddingTop: 4, paddingBottom: 4, verticalAlign: 'middle' };
/**
 * Spread after CELL, so an entry here can override it. A column without an entry adds nothing.
 */
const WIDTHS: Partial<Record<DataColumn['key'], CSSProperties>> = {
  workflow_state: { minWidth: 110, maxWidth: 150 },
  va_uniqueid_masked: { whiteSpace: 'nowrap' },
  visit_note: { minWidth: 140 },
};
/**
 * The upper limit keeps a long comment from stretching the column, and a long word may break at
 * any point.
 */
const COMMENTS: CSSProperties = { display: 'flex', minWidth: 120, maxWidth: 220, overflowWrap: 'anywhere' };

/**
 * A column can be sorted if it has a `sort`. The actions come last and have to stay there, because
 * `Submission` adds their cell after those of the columns.
 */
const tableColumns = (columns: readonly DataColumn[]): TableColumn[] => [
  ...columns.map(({ key, sort }) => ({
    key,
    title: columnLabel(key),
    sortable: !!sort,
    sortLabel: t('dataSortBy', { column: columnLabel(key) }),
    style: { ...CELL, ...WIDTHS[key], ...(DATE_FIELDS.includes(key) && { whiteSpace: 'nowrap' }) },
  })),
  { key: 'actions', title: t('dataColActions'), sticky: true, style: { ...CELL, minWidth: 104 } },
];

/**
 * A submission that stays in the list keeps its table row, with the focus in it. The others fill the rows of those that
 * have gone: a new page shows quicker than if it built its own.
 */
function useRowKeys(rows: readonly DmSubmissionRow[]): readonly number[] {
  // The keys are small numbers rather than submission ids. The first page gets 0, 1, 2 and so on.
  const [last, setLast] = useState({ rows, keys: rows.map((_, at) => at) });
  // Ends the extra render that `setLast` causes below: by then `last.rows` is the same array. It
  // also keeps the keys when something other than the rows has changed.
  if (last.rows === rows) return last.keys;
  const known = new Map(last.rows.map(({ va_sid }, at) => [va_sid, last.keys[at]]));
  const kept = rows.map(({ va_sid }) => known.get(va_sid));
  // Keys from 0 up to the number of rows that no remaining submission holds. There are enough for
  // the newcomers, even when the list gets shorter, because each kept submission takes at most one
  // of them.
  const free = rows.map((_, at) => at).filter((key) => !kept.includes(key));
  // From A, B, C with keys 0, 1, 2 to C, D, E: C keeps 2, the free keys are 0 and 1, and the
  // result is 2, 0, 1, so D takes over the row of A. It must be `??`, as 0 is a valid key.
  const keys = kept.map((key) => key ?? (free.shift() as number));
  // Set during the render, not in an effect, so that React starts over with the new keys before
  // anything is shown with old ones.
  setLast({ rows, keys });
  return keys;
}

/**
 * `onQuery` is taken out for sorting, and the rest goes to the scroll hook as it is. A press on a
 * heading hands on a whole new query, made by `sortBy` from the current one.
 */
export function DataTable({ onQuery, ...list }: SubmissionListProps & { onQuery: (query: DataQuery) => void }) {
  const { rows, columns, query, handlers } = list;
  const keys = useRowKeys(rows);
  useScrollToSelection(list);
  return (
    <>
      <RowStyles />
      <Table
        label={t('dataTableRegion')}
        caption={t('dataTableCaption')}
        columns={useMemo(() => tableColumns(columns), [columns])}
        sort={{ key: query.sortField, direction: query.sortDir }}
        onSort={(key) => onQuery(sortBy(query, key as SortField))}
        minWidth={320}
      >
        {rows.map((row, at) => (
          <Submission key={keys[at]} {...{ row, columns, handlers }} selected={row.va_sid === query.selectedSid} />
        ))}
      </Table>
    </>
  );
}

const Submission = memo(function Submission({ row, columns, handlers, selected }: SubmissionProps) {
  const comments = reviewComments(row);
  // One cell for each column, in the same order as the headings. The comments have no column of
  // their own: they go under the review state, and so don't appear if that column is hidden.
  const cells = columns.map(({ key }) =>
    key === 'va_odk_reviewstate' && comments ? (
      <div key={key}>
        {cell(row, key)}
        <div style={COMMENTS}>
          <Caption>{comments}</Caption>
        </div>
      </div>
    ) : (
      cell(row, key)
    ),
  );
  return (
    <TableRow
      id={rowId(row.va_sid)}
      selected={selected}
      // New buttons for each submission: the focus must not pass from one to another.
      cells={[...cells, <Actions key={row.va_sid} small row={row} handlers={handlers} />]}
    />
  );
});
