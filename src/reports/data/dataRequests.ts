/** The requests of the data-management page. Replies are not checked, so their types leave nearly everything optional. */

import { withoutNulls } from '../../lib/guards';
import { queryString } from '../../lib/queryString';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { type CountField, EXPORT_KINDS, type ExportKind } from './dataVocabulary';

type Params = Readonly<Record<string, string>>;
type Loose<Shape> = { [Key in keyof Shape]?: Shape[Key] | null };
type Counts<Name extends string> = Partial<Record<Name, number>>;

export interface DmKpi extends Counts<CountField> {
  not_analysable_by_reason?: Counts<'refused' | 'respondent_unavailable' | 'partially_completed'>;
  workflow_counts?: Record<string, number>;
}

export type DmSubmissionRow = { va_sid: string; workflow_state?: string } & Loose<{
  va_uniqueid_masked: string;
  project_id: string;
  site_id: string;
  va_submission_date: string;
  va_data_collector: string;
  attachment_count: number;
  has_smartva: boolean;
  has_smartva_failed: boolean;
  va_odk_reviewstate: string;
  va_odk_reviewcomments: { body?: string }[];
  analytics_age_band: string;
  va_deceased_gender: string;
  odk_sync_status: string;
  /** "web": made with our own form, so ODK knows nothing of it. */
  form_source: string;
  revision_requested: boolean;
  coded_on: string;
  coded_by: string;
  va_dmreview_createdat: string;
  va_consent: string;
  visit_note: Loose<{ date: string; address: string; redacted: boolean }>;
}>;

export interface DmSubmissionPage extends Counts<'total' | 'last_page'> {
  data?: DmSubmissionRow[];
}

export interface DmFilterOptions {
  projects?: string[];
  sites?: { project_id: string; site_id: string }[];
  genders?: string[];
}

export interface DmSiteSubmissions {
  /** "org_unit": the rows are units, not sites. */
  group_by?: string;
  stats?: (Loose<Record<'project_id' | 'site_id' | 'org_unit_id' | 'org_unit_code' | 'org_unit_name', string>> &
    Counts<'total_submissions' | 'this_week_submissions' | 'today_submissions'>)[];
}

export interface DmDemographics {
  age_bands?: { band?: string | null; count: number }[];
  sex?: { sex?: string | null; count: number }[];
}

export interface DmCoderDaily {
  window_days?: number;
  timezone?: string;
  dates?: { iso: string; label: string }[];
  rows?: ({ coder_name?: string | null; daily?: Record<string, number> } & Counts<
    'window_total' | 'cumulative_total'
  >)[];
}

export interface UpstreamFieldChange {
  field_id: string;
  field_label?: string;
  category_code?: string;
  subcategory_code?: string;
  previous_value_display?: string;
  current_value_display?: string;
}

export interface UpstreamChangeDetails {
  changed_fields?: UpstreamFieldChange[];
  non_substantive_changed_fields?: UpstreamFieldChange[];
  formatting_only_changed_fields?: UpstreamFieldChange[];
}

export interface CodScheme {
  scheme_code: string;
  scheme_name: string;
}
export interface CodSchemeList {
  data?: CodScheme[];
}

export type SexCounts = Counts<'male_count' | 'female_count' | 'unknown_count'>;
export type AgeScope = Loose<{
  age_scope: string | number;
  age_scope_label: string;
  age_scope_sort_order: number | string;
}>;

export type CodBucketRow = AgeScope &
  SexCounts &
  Counts<'coded_count'> &
  Loose<Record<'bucket_category' | 'bucket_subcategory' | 'bucket_field', string>>;

interface TopCause {
  rank: number;
  display_label: string;
  coded_count: number;
  /** From 0 to 100, as every share. */
  percent: number;
}
export type CauseGroup = Pick<TopCause, 'coded_count' | 'percent'> & { label: string };
export type AgeSexRow = { age_band: string } & SexCounts & Counts<'total_count' | 'total_percent'>;
export type DroppedCause = AgeScope & { category?: string; icd_code?: string | null; unmatched_count?: number };

export interface CodSummary {
  matched_total?: number;
  scheme_used?: string;
  age_filters?: { key: string; label: string }[];
  top_causes?: TopCause[];
  top_causes_by_age?: Record<string, TopCause[]>;
  first_level_counts?: CauseGroup[];
  first_level_counts_by_age?: Record<string, CauseGroup[]>;
  age_sex_distribution?: AgeSexRow[];
  unmatched_by_age_scope?: (AgeScope & Counts<'unmatched_count'>)[];
  unmatched_icd_breakdown?: DroppedCause[];
}

export interface CodAggregates {
  data?: CodBucketRow[];
  filters?: { scheme_code?: string };
  summary?: CodSummary;
}

const DATA = '/api/v1/data-management';
const ANALYTICS = '/api/v1/analytics';
const BUCKETS = '/api/v1/cod-buckets';

export const dmQuery = (params: Params): string => queryString(params);

const submission = (sid: string, rest: string) => `${DATA}/submissions/${encodeURIComponent(sid)}/${rest}`;

/** An empty reply reads as an empty object, and null in it as missing. */
const get = async <Reply>(request: WebWorkspaceTransport, path: string) =>
  withoutNulls((await request(path)) ?? {}) as Reply;

const reading =
  <Reply>(path: string) =>
  (request: WebWorkspaceTransport, params: Params = {}) =>
    get<Reply>(request, path + dmQuery(params));

export const getDmKpi = reading<DmKpi>(`${DATA}/kpi`);
export const getDmSubmissions = reading<DmSubmissionPage>(`${DATA}/submissions`);
export const getDmFilterOptions = reading<DmFilterOptions>(`${DATA}/filter-options`);
export const getDmCoderDaily = reading<DmCoderDaily>(`${DATA}/coder-daily-stats`);
export const getDmSiteSubmissions = reading<DmSiteSubmissions>(`${DATA}/project-site-submissions`);
export const getDmDemographics = reading<DmDemographics>(`${ANALYTICS}/demographics`);
export const getCodSchemes = reading<CodSchemeList>(`${BUCKETS}/schemes`);
export const getCodAggregates = reading<CodAggregates>(`${BUCKETS}/aggregates`);

export const getUpstreamChangeDetails = (request: WebWorkspaceTransport, sid: string) =>
  get<UpstreamChangeDetails>(request, submission(sid, 'upstream-change-details'));

export const refreshDmAnalytics = (request: WebWorkspaceTransport) =>
  request(`${ANALYTICS}/mv/refresh`, { method: 'POST' });

const deciding = (decision: string) => (request: WebWorkspaceTransport, sid: string) =>
  request(submission(sid, decision), { method: 'POST' });

export const acceptUpstreamChange = deciding('accept-upstream-change');
export const rejectUpstreamChange = deciding('reject-upstream-change');
export const cancelRevisionRequest = deciding('cancel-revision-request');

export const dmExportUrl = (kind: ExportKind, params: Params): string =>
  `${DATA}/${EXPORT_KINDS[kind]}${dmQuery(params)}`;

export const codExportUrl = (params: Params): string => `${BUCKETS}/export.csv${dmQuery(params)}`;
