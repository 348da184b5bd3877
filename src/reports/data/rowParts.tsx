/** What the table and the card list show of a submission. */
import { type CSSProperties, type ReactElement, useEffect } from 'react';
import { StyleRules } from '../../kit/desk/StyleRules';
import { controls, radius, spacing, type Theme, useTheme } from '../../kit/theme/theme';
import { PAGE_FONT_FAMILY } from '../../kit/theme/webPalette';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { MISSING } from './dataParts';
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

const rulesOf = ({ ui, focusWidth, typography: { caption, subhead } }: Theme): Record<string, CSSProperties> => ({
  '.data-badge': {
    display: 'inline-block',
    padding: '1px 6px',
    border: `1px solid ${ui.border}`,
    borderRadius: radius.sm,
    color: ui.foreground,
    font: `${caption.fontSize}px/${caption.lineHeight}px ${PAGE_FONT_FAMILY}`,
    whiteSpace: 'nowrap',
  },
  '.data-badge.wraps': { whiteSpace: 'normal' },
  '.data-badge[data-tone]': { borderColor: 'currentColor' },
  '.data-badge[data-tone=warn]': { color: ui.warningText },
  '.data-badge[data-tone=bad]': { color: ui.destructiveText },
  '.data-badge[data-tone=ok]': { color: ui.success },
  '.data-badge[data-tone=teal]': { color: ui.chart[1]?.foreground ?? ui.foreground },
  '.data-actions': { display: 'flex', gap: spacing.md },
  '.data-actions button': {
    minHeight: controls.minTouchTarget,
    minWidth: controls.minTouchTarget,
    flexShrink: 0,
    padding: 0,
    border: 0,
    background: 'none',
    color: ui.primary,
    font: `${subhead.fontSize}px/${subhead.lineHeight}px ${PAGE_FONT_FAMILY}`,
    textAlign: 'left',
    textDecoration: 'underline',
    whiteSpace: 'nowrap',
    cursor: 'pointer',
  },
  '.data-actions button:focus-visible': { outline: `${focusWidth}px solid ${ui.ring}`, outlineOffset: 2 },
  '.data-actions.small button': { minHeight: 32, minWidth: 32 },
});

/** Once per list. Badges and actions are plain elements with these classes, so that a hundred rows paint quickly. */
export const RowStyles = () => <StyleRules rules={rulesOf(useTheme())} />;

const Badge = ({ text, tone, wraps = false }: { text: string; tone?: Tone | undefined; wraps?: boolean }) => (
  <span className={wraps ? 'data-badge wraps' : 'data-badge'} data-tone={tone}>
    {text}
  </span>
);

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
    <div className={small ? 'data-actions small' : 'data-actions'}>
      {rowActions(row, handlers.manage).map(([action, labelKey]) => (
        <button
          key={action}
          type="button"
          aria-label={joined([t(labelKey), row.va_uniqueid_masked], ' ')}
          onClick={() => handlers.onAction(action, row)}
        >
          {t(labelKey)}
        </button>
      ))}
    </div>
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
