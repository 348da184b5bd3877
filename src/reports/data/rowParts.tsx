/** What the table and the card list show of a submission. */
import { type CSSProperties, type ReactElement, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { PAGE_FONT_FAMILY } from '../../kit/theme/webPalette';
import { t } from '../../language/i18n';
import { StatPressable } from '../controls';
import { joined, LinkText, MISSING } from './dataParts';
import { type ColumnKey, type DataColumn, type DataQuery, rowState } from './dataQuery';
import type { DmSubmissionRow } from './dataRequests';
import { workflowLabel } from './FilterPanel';

const COLUMN_LABELS: Record<ColumnKey, string> = {
  project_id: 'dataColProject',
  site_id: 'dataColSite',
  va_submission_date: 'dataColSubmitted',
  va_uniqueid_masked: 'dataColFormId',
  va_data_collector: 'dataColCollector',
  attachment_count: 'dataColAttachments',
  has_smartva: 'dataColSmartva',
  analytics_age_band: 'dataColAge',
  va_deceased_gender: 'dataColGender',
  va_odk_reviewstate: 'dataColOdkStatus',
  odk_sync_status: 'dataColSync',
  workflow_state: 'dataColWorkflow',
  coded_on: 'dataColCodedOn',
  coded_by: 'dataColCodedBy',
  va_dmreview_createdat: 'dataColFlaggedAt',
  va_consent: 'dataColConsent',
  visit_note: 'dataColVisitNote',
};

export const columnLabel = (key: ColumnKey): string => t(COLUMN_LABELS[key]);

type Tone = 'warn' | 'bad' | 'ok' | 'teal';

function Badge({ text, tone, wraps = false }: { text: string; tone?: Tone | undefined; wraps?: boolean }) {
  const {
    ui,
    typography: { caption },
  } = useTheme();
  const tones = { warn: ui.warningText, bad: ui.destructiveText, ok: ui.success, teal: ui.chart[1]?.foreground };
  const color = tone && tones[tone];
  const style: CSSProperties = {
    display: 'inline-block',
    padding: '1px 6px',
    border: `1px solid ${color ?? ui.border}`,
    borderRadius: radius.sm,
    color: color ?? ui.foreground,
    font: `${caption.fontSize}px/${caption.lineHeight}px ${PAGE_FONT_FAMILY}`,
    whiteSpace: wraps ? 'normal' : 'nowrap',
  };
  return <span style={style}>{text}</span>;
}

const badge = (textKey: string, tone?: Tone) => <Badge text={t(textKey)} tone={tone} />;

const WORKFLOW_TONES: Record<string, Tone> = {
  finalized_upstream_changed: 'warn',
  sent_back_for_revision: 'teal',
  not_codeable_by_data_manager: 'bad',
};

// Cut, never parsed: the time stays in the zone in which the server wrote it.
const dateOf = (text: string | null | undefined) => text?.slice(0, 10);
const dateTimeOf = (text: string | null | undefined) => text?.slice(0, 16).replace('T', ' ');

export function cell(row: DmSubmissionRow, key: ColumnKey): string | ReactElement {
  switch (key) {
    case 'project_id':
    case 'site_id':
      return row[key] ?? '';
    case 'va_submission_date':
      return dateOf(row[key]) || MISSING;
    case 'coded_on':
    case 'va_dmreview_createdat':
      return dateTimeOf(row[key]) || MISSING;
    case 'attachment_count':
      return String(row[key] ?? 0);
    case 'analytics_age_band':
      return row[key] ? t(`dataAge_${row[key]}`) : MISSING;
    case 'has_smartva':
      if (row.workflow_state === 'consent_refused') return badge('dataSmartvaIneligible');
      if (row.has_smartva_failed) return badge('dataSmartva_failed', 'bad');
      return row[key] ? badge('dataSmartva_available', 'ok') : badge('dataSmartva_missing');
    case 'va_odk_reviewstate':
      if (row.form_source === 'web') return MISSING;
      if (row[key] === 'hasIssues') return badge('dataOdk_hasIssues', 'warn');
      return badge(row[key] === 'approved' ? 'dataOdk_approved' : 'dataOdk_no_review_state');
    case 'odk_sync_status':
      if (row.form_source === 'web') return MISSING;
      return row[key] === 'missing_in_odk' ? badge('dataSync_missing_in_odk', 'bad') : badge('dataSync_in_sync');
    case 'workflow_state': {
      const state = rowState(row);
      return state ? <Badge wraps text={workflowLabel(state)} tone={WORKFLOW_TONES[state]} /> : MISSING;
    }
    case 'visit_note': {
      const { date, address, redacted } = row[key] ?? {};
      return redacted
        ? joined([dateOf(date), t('dataVisitNoteWithheld')], ' ')
        : joined([dateOf(date), address]) || MISSING;
    }
    default:
      return row[key] || MISSING;
  }
}

export const reviewComments = ({ va_odk_reviewstate, va_odk_reviewcomments }: DmSubmissionRow): string =>
  va_odk_reviewstate === 'hasIssues' ? joined(va_odk_reviewcomments?.map(({ body }) => body) ?? [], ' | ') : '';

export type RowAction = 'view' | 'changes' | 'cancel' | 'edit';

export function rowActions(row: DmSubmissionRow, manage: boolean): [RowAction, labelKey: string][] {
  const view: [RowAction, string] = ['view', 'dataActionView'];
  if (!manage) return [view];
  if (row.workflow_state === 'finalized_upstream_changed') {
    return [view, row.revision_requested ? ['cancel', 'dataActionCancel'] : ['changes', 'dataActionChanges']];
  }
  return row.form_source === 'web' ? [view] : [view, ['edit', 'dataActionEdit']];
}

export interface RowHandlers {
  manage: boolean;
  onAction: (action: RowAction, row: DmSubmissionRow) => void;
}

export function Actions({
  row,
  handlers,
  small = false,
}: {
  row: DmSubmissionRow;
  handlers: RowHandlers;
  small?: boolean;
}) {
  return (
    <View style={sheet.actions}>
      {rowActions(row, handlers.manage).map(([action, labelKey]) => (
        <StatPressable
          key={action}
          label={joined([t(labelKey), row.va_uniqueid_masked], ' ')}
          onPress={() => handlers.onAction(action, row)}
          style={small ? sheet.smallAction : sheet.action}
        >
          <LinkText>{t(labelKey)}</LinkText>
        </StatPressable>
      ))}
    </View>
  );
}

export interface SubmissionListProps {
  rows: readonly DmSubmissionRow[];
  /** Rows are memoised: keep the identity of `columns` and `handlers`. */
  columns: readonly DataColumn[];
  handlers: RowHandlers;
  query: DataQuery;
}

export type SubmissionProps = Pick<SubmissionListProps, 'columns' | 'handlers'> & {
  row: DmSubmissionRow;
  selected: boolean;
};

export const rowId = (sid: string): string => `data-row-${sid}`;

export function useScrollToSelection({ rows, query: { selectedSid } }: SubmissionListProps): void {
  const hasRows = rows.length > 0;
  useEffect(() => {
    if (selectedSid && hasRows) document.getElementById(rowId(selectedSid))?.scrollIntoView({ block: 'center' });
  }, [selectedSid, hasRows]);
}

const sheet = StyleSheet.create({
  actions: { flexDirection: 'row', gap: spacing.md },
  action: { minHeight: controls.minTouchTarget, minWidth: controls.minTouchTarget, justifyContent: 'center' },
  smallAction: { minHeight: 32, flexShrink: 0, justifyContent: 'center' },
});
