/** The filters, cards and exports of the data-management page. The practice server reads them too. */

export const COUNT_KEYS = [
  'project',
  'site',
  'date_from',
  'date_to',
  'odk_status',
  'smartva',
  'age_group',
  'gender',
  'odk_sync',
  'workflow',
] as const;
export const EXPORT_KEYS = ['search', ...COUNT_KEYS] as const;
export const FILTER_KEYS = [...EXPORT_KEYS, 'visit_note', 'org_unit'] as const;
export type FilterKey = (typeof FILTER_KEYS)[number];
/** An empty value is no filter. `odk_sync` is never empty. */
export type DataFilters = Record<FilterKey, string>;

export const ODK_STATUSES = ['hasIssues', 'approved', 'no_review_state'];
export const SMARTVA_VALUES = ['available', 'missing', 'failed'];
export const AGE_GROUPS = ['neonate', 'child', '15_49y', '50_64y', '65_plus', 'unknown'];
export const ODK_SYNC_VALUES = ['in_sync', 'missing_in_odk', 'all'];
export const WORKFLOW_GROUPS = ['pending_coding', 'coded'];
export const WORKFLOW_STATES = [
  'attachment_sync_pending',
  'ready_for_coding',
  'smartva_pending',
  'screening_pending',
  'coding_in_progress',
  'coder_step1_saved',
  'not_codeable_by_coder',
  'coder_finalized',
  'reviewer_eligible',
  'reviewer_coding_in_progress',
  'reviewer_finalized',
  'finalized_upstream_changed',
  'sent_back_for_revision',
  'not_codeable_by_data_manager',
  'consent_refused',
];
export const WORKFLOW_VALUES = [...WORKFLOW_GROUPS, ...WORKFLOW_STATES];

export const SORT_FIELDS = [
  'va_uniqueid_masked',
  'project_id',
  'site_id',
  'workflow_state',
  'va_dmreview_createdat',
  'va_submission_date',
  'coded_on',
  'coded_by',
] as const;
export type SortField = (typeof SORT_FIELDS)[number];
export const DATE_FIELDS: readonly string[] = ['va_submission_date', 'coded_on', 'va_dmreview_createdat'];

export const PAGE_SIZES = [10, 25, 50, 100];
export const DEFAULT_SIZE = 25;
export const DEFAULT_SORT = { field: 'va_submission_date', dir: 'desc' } as const;
export const DEFAULT_ODK_SYNC = 'in_sync';
export const MAX_SEARCH_LENGTH = 200;

export type CountField = `${
  | 'total'
  | 'pending'
  | 'smartva_pending'
  | 'coded'
  | 'revoked'
  | 'odk_has_issues'
  | 'flagged'
  | 'not_analysable'
  | 'missing_in_odk'
  | 'smartva_missing'
  | 'smartva_failed'}_submissions`;

export interface DataCard {
  key: string;
  count: CountField;
  filter?: Partial<DataFilters>;
}

export const CARDS: readonly DataCard[] = [
  { key: 'total', count: 'total_submissions' },
  { key: 'pending', count: 'pending_submissions', filter: { workflow: 'pending_coding' } },
  { key: 'smartvaPending', count: 'smartva_pending_submissions', filter: { workflow: 'smartva_pending' } },
  { key: 'coded', count: 'coded_submissions', filter: { workflow: 'coded' } },
  { key: 'upstream', count: 'revoked_submissions', filter: { workflow: 'finalized_upstream_changed' } },
  { key: 'attention', count: 'odk_has_issues_submissions', filter: { odk_status: 'hasIssues' } },
  { key: 'notCodeable', count: 'flagged_submissions', filter: { workflow: 'not_codeable_by_data_manager' } },
  { key: 'notAnalysable', count: 'not_analysable_submissions', filter: { workflow: 'consent_refused' } },
  { key: 'missingOdk', count: 'missing_in_odk_submissions', filter: { odk_sync: 'missing_in_odk' } },
  { key: 'smartvaMissing', count: 'smartva_missing_submissions', filter: { smartva: 'missing' } },
  { key: 'smartvaFailed', count: 'smartva_failed_submissions', filter: { smartva: 'failed' } },
];

export const EXPORT_KINDS = {
  data: 'submissions/export.csv',
  coded_cod_snapshot: 'submissions/export-coded-cod-snapshot.csv',
  smartva_input: 'submissions/export-smartva-input.csv',
  smartva_results: 'submissions/export-smartva-results.csv',
  smartva_likelihoods: 'submissions/export-smartva-likelihoods.csv',
} as const;
export type ExportKind = keyof typeof EXPORT_KINDS;
