/** A page of submissions in a narrow window. */
import { Fragment, memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { joined } from '../../lib/joined';
import { Caption } from '../parts';
import type { ColumnKey } from './dataQuery';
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

/**
 * The order here, not that of the chosen columns, is the order on the card, since the filter keeps
 * it. These cells are put into a template string, so `cell` has to give plain text for them: an
 * element would print as "[object Object]".
 */
const META: ColumnKey[] = ['site_id', 'va_submission_date', 'project_id'];
/**
 * Shown in one line as label and value, and only where the row has a value. As with META, `cell`
 * must give text for these.
 */
const CODING: ColumnKey[] = ['coded_on', 'coded_by'];
/**
 * Columns that may hold text or an element. A column that is neither in these three lists nor
 * named in `Submission` doesn't appear on a card, even if the user has chosen it.
 */
const DETAILS: ColumnKey[] = [
  'has_smartva',
  'va_odk_reviewstate',
  'attachment_count',
  'analytics_age_band',
  'va_deceased_gender',
  'odk_sync_status',
  'va_consent',
  'va_dmreview_createdat',
  'va_data_collector',
];

/**
 * Cards are keyed by `va_sid`, so a submission that stays in the list keeps its card. `selected`
 * is passed as a boolean rather than the selected id, so that moving the selection changes the
 * props of two cards and not of the whole page.
 */
export function DataCardList(list: SubmissionListProps) {
  const { rows, columns, query, handlers } = list;
  const { ui } = useTheme();
  useScrollToSelection(list);
  return (
    <>
      <RowStyles />
      <View role="list" style={[sheet.list, { backgroundColor: ui.card }]}>
        {rows.map((row) => (
          <Submission key={row.va_sid} {...{ row, columns, handlers }} selected={row.va_sid === query.selectedSid} />
        ))}
      </View>
    </>
  );
}

/**
 * `memo` helps as long as `row`, `columns` and `handlers` keep their identity between renders; a
 * new `handlers` object would redraw the whole list.
 */
const Submission = memo(function Submission({ row, columns, handlers, selected }: SubmissionProps) {
  const { ui, typography } = useTheme();
  const isShown = (wanted: ColumnKey) => columns.some(({ key }) => key === wanted);
  // The captions under the details, in the order of these entries, whose names also serve as React
  // keys. An empty string draws nothing. The comments don't depend on the chosen columns, unlike
  // the other two.
  const lines = {
    coding: joined(CODING.map((key) => (isShown(key) && row[key] ? `${columnLabel(key)} ${cell(row, key)}` : ''))),
    note: isShown('visit_note') && row.visit_note ? `${columnLabel('visit_note')}: ${cell(row, 'visit_note')}` : '',
    comments: reviewComments(row),
  };
  return (
    <View
      role="listitem"
      id={rowId(row.va_sid)}
      style={[sheet.item, { borderColor: ui.separator }, selected && { backgroundColor: ui.accent }]}
    >
      <View style={[sheet.line, sheet.head]}>
        <Text style={[typography.subhead, sheet.id, { color: ui.foreground }]}>{cell(row, 'va_uniqueid_masked')}</Text>
        {isShown('workflow_state') && <Text>{cell(row, 'workflow_state')}</Text>}
      </View>
      <Caption>{joined(META.filter(isShown).map((key) => `${cell(row, key)}`))}</Caption>
      <View style={sheet.line}>
        {DETAILS.filter(isShown).map((key) => {
          // Text gets the column's label in front. An element can't go into a template string, so
          // it is drawn as it is, without a label.
          const value = cell(row, key);
          return (
            <Fragment key={key}>
              {typeof value === 'string' ? <Caption>{`${columnLabel(key)}: ${value}`}</Caption> : value}
            </Fragment>
          );
        })}
      </View>
      {Object.entries(lines).map(([key, text]) => (text ? <Caption key={key}>{text}</Caption> : null))}
      <Actions row={row} handlers={handlers} />
    </View>
  );
});

const sheet = StyleSheet.create({
  list: { borderRadius: radius.lg, overflow: 'hidden' },
  // The margin hides the first item's rule.
  item: { marginTop: -1, borderTopWidth: 1, paddingTop: spacing.sm, paddingHorizontal: spacing.sm, gap: spacing.xxs },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.xs, rowGap: spacing.xxs },
  head: { justifyContent: 'space-between' },
  id: { flexShrink: 1, fontWeight: '600' },
});
