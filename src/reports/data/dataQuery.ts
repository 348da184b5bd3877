/** The data-management view as the page's address holds it. */
import { quietly } from '../../lib/quietly';
import { type RouteParams, routeParam } from '../../shell/navigation';
import type { DmSubmissionRow } from './dataRequests';
import {
  AGE_GROUPS,
  COUNT_KEYS,
  DATE_FIELDS,
  type DataCard,
  type DataFilters,
  DEFAULT_ODK_SYNC,
  DEFAULT_SIZE,
  DEFAULT_SORT,
  EXPORT_KEYS,
  FILTER_KEYS,
  type FilterKey,
  MAX_SEARCH_LENGTH,
  ODK_STATUSES,
  ODK_SYNC_VALUES,
  PAGE_SIZES,
  SMARTVA_VALUES,
  SORT_FIELDS,
  type SortField,
  WORKFLOW_VALUES,
} from './dataVocabulary';

const MAX_PAGE = 100_000;

export interface DataQuery {
  filters: DataFilters;
  page: number;
  size: number;
  sortField: SortField;
  sortDir: 'asc' | 'desc';
  /** The row to highlight. */
  selectedSid: string;
}

export const defaultFilter = (key: string): string => (key === 'odk_sync' ? DEFAULT_ODK_SYNC : '');
const filtersBy = (value: (key: FilterKey) => string) =>
  Object.fromEntries(FILTER_KEYS.map((key) => [key, value(key)])) as DataFilters;
export const emptyFilters = (): DataFilters => filtersBy(defaultFilter);

// Reading the address

const CODE = /^[\w .,:/-]+$/;
const matching = (pattern: RegExp) => (text: string) => (pattern.test(text) ? text : '');
const oneOf = (values: readonly string[]) => (text: string) => (values.includes(text) ? text : '');
const day = matching(/^\d{4}-\d{2}-\d{2}$/);

export const listOf = (text: string): string[] => text.split(',').flatMap((item) => item.trim() || []);

/** A list that is too long, or holds anything but codes, is dropped whole. */
export function codeList(text: string): string {
  const items = listOf(text);
  return text.length <= 200 && items.length <= 20 && items.every((item) => CODE.test(item)) ? items.join(',') : '';
}

const READERS: Record<FilterKey, (text: string) => string> = {
  search: (text) => text.slice(0, MAX_SEARCH_LENGTH),
  project: codeList,
  site: codeList,
  date_from: day,
  date_to: day,
  odk_status: oneOf(ODK_STATUSES),
  smartva: oneOf(SMARTVA_VALUES),
  age_group: oneOf(AGE_GROUPS),
  gender: (text) => (text.length <= 40 && CODE.test(text) ? text : ''),
  odk_sync: oneOf(ODK_SYNC_VALUES),
  workflow: oneOf(WORKFLOW_VALUES),
  visit_note: oneOf(['1']),
  org_unit: matching(/^[\w-]{1,64}$/),
};

export const paramText = (params: RouteParams, name: string): string => routeParam(params, name)?.trim() ?? '';

export function parseDataQuery(params: RouteParams, redacted = false): DataQuery {
  const text = (name: string) => paramText(params, name);
  const page = Number.parseInt(text('page'), 10);
  const size = Number.parseInt(text('size'), 10);
  const sortField = SORT_FIELDS.find((field) => field === text('sort_field') && !(redacted && field === 'coded_by'));
  return {
    filters: filtersBy((key) => READERS[key](text(key)) || defaultFilter(key)),
    page: page >= 1 ? Math.min(page, MAX_PAGE) : 1,
    size: PAGE_SIZES.includes(size) ? size : DEFAULT_SIZE,
    sortField: sortField ?? DEFAULT_SORT.field,
    sortDir: sortField && text('sort_dir').toLowerCase() === 'asc' ? 'asc' : 'desc',
    selectedSid: text('selected_sid').slice(0, 128),
  };
}

// Writing the address and the requests

export const activeFilters = (filters: DataFilters): { key: FilterKey; value: string }[] =>
  FILTER_KEYS.map((key) => ({ key, value: filters[key] })).filter(
    ({ key, value }) => value && value !== defaultFilter(key),
  );

export function queryParams({ filters, page, size, sortField, sortDir, selectedSid }: DataQuery) {
  const isDefaultSort = sortField === DEFAULT_SORT.field && sortDir === DEFAULT_SORT.dir;
  const params: Record<string, string> = {
    ...Object.fromEntries(activeFilters(filters).map(({ key, value }) => [key, value])),
    ...(page > 1 && { page: String(page) }),
    ...(size !== DEFAULT_SIZE && { size: String(size) }),
    ...(!isDefaultSort && { sort_field: sortField, sort_dir: sortDir }),
    ...(selectedSid && { selected_sid: selectedSid }),
  };
  return params;
}

/** Names every key, since the router removes only those that it is given without a value. */
export function paramsPatch(query: DataQuery): Record<string, string | undefined> {
  const params = queryParams(query);
  const keys = [...FILTER_KEYS, 'page', 'size', 'sort_field', 'sort_dir', 'selected_sid'];
  return Object.fromEntries(keys.map((key) => [key, params[key]]));
}

const picked = (filters: DataFilters, keys: readonly FilterKey[]): Record<string, string> =>
  Object.fromEntries(keys.filter((key) => filters[key]).map((key) => [key, filters[key]]));

export const countApiParams = (filters: DataFilters) => picked(filters, COUNT_KEYS);
export const exportApiParams = (filters: DataFilters) => picked(filters, EXPORT_KEYS);
export const listApiParams = (query: DataQuery): Record<string, string> => ({
  ...picked(query.filters, FILTER_KEYS),
  page: String(query.page),
  size: String(query.size),
  'sort[0][field]': query.sortField,
  'sort[0][dir]': query.sortDir,
});

// Changes

export const onPage = (query: DataQuery, page: number): DataQuery => ({ ...query, page, selectedSid: '' });

export const withFilters = (query: DataQuery, patch: Partial<DataFilters>): DataQuery => ({
  ...onPage(query, 1),
  filters: { ...query.filters, ...patch },
});

export const clearFilters = (query: DataQuery): DataQuery => withFilters(query, emptyFilters());

export const withCoder = (query: DataQuery, name: string): DataQuery =>
  name ? { ...query, filters: { ...query.filters, search: name } } : query;

export function sortBy(query: DataQuery, field: SortField): DataQuery {
  const descends = field === query.sortField ? query.sortDir === 'asc' : DATE_FIELDS.includes(field);
  return { ...onPage(query, 1), sortField: field, sortDir: descends ? 'desc' : 'asc' };
}

// Cards

export const cardActive = ({ filter }: DataCard, filters: DataFilters): boolean =>
  !!filter && Object.entries(filter).every(([key, value]) => filters[key as FilterKey] === value);

export function applyCard(query: DataQuery, card: DataCard): DataQuery {
  if (!card.filter) return query;
  const lifted = Object.fromEntries(Object.keys(card.filter).map((key) => [key, defaultFilter(key)]));
  return withFilters(query, cardActive(card, query.filters) ? lifted : card.filter);
}

// Columns

const COLUMN_KEYS = [
  'project_id',
  'site_id',
  'va_submission_date',
  'va_uniqueid_masked',
  'va_data_collector',
  'attachment_count',
  'has_smartva',
  'analytics_age_band',
  'va_deceased_gender',
  'va_odk_reviewstate',
  'odk_sync_status',
  'workflow_state',
  'coded_on',
  'coded_by',
  'va_dmreview_createdat',
  'va_consent',
  'visit_note',
] as const satisfies readonly (keyof DmSubmissionRow)[];
export type ColumnKey = (typeof COLUMN_KEYS)[number];

const SHOWN_AT_FIRST: readonly ColumnKey[] = [
  'site_id',
  'va_submission_date',
  'va_uniqueid_masked',
  'has_smartva',
  'va_odk_reviewstate',
  'workflow_state',
  'coded_on',
  'coded_by',
  'visit_note',
];

export interface DataColumn {
  key: ColumnKey;
  sort: SortField | undefined;
  defaultVisible: boolean;
  /** It names people, and is never offered to a redacted viewer. */
  staff: boolean;
}
export type ColumnChoices = Partial<Record<ColumnKey, boolean>>;

export const COLUMNS: readonly DataColumn[] = COLUMN_KEYS.map((key) => ({
  key,
  sort: SORT_FIELDS.find((field) => field === key),
  defaultVisible: SHOWN_AT_FIRST.includes(key),
  staff: key === 'va_data_collector' || key === 'coded_by',
}));

export const columnsFor = (redacted: boolean): DataColumn[] => COLUMNS.filter(({ staff }) => !(redacted && staff));

export const visibleColumns = (redacted: boolean, choices: ColumnChoices = {}): DataColumn[] =>
  columnsFor(redacted).filter(({ key, defaultVisible }) => (choices[key] ?? defaultVisible) === true);

export const rowState = ({ workflow_state, revision_requested }: DmSubmissionRow): string | undefined =>
  workflow_state === 'finalized_upstream_changed' && revision_requested ? 'sent_back_for_revision' : workflow_state;

export const genderKey = (value: string | null | undefined): string => (value ?? '').trim().toLowerCase();

export const matchGender = (options: readonly string[], value: string | null | undefined): string =>
  options.find((option) => genderKey(option) === genderKey(value)) ?? '';

/** Whether what is shown belongs to an earlier request than the one that failed. */
export const isStaleResult = (heldKey: string | undefined, currentKey: string, error: string): boolean =>
  error !== '' && heldKey !== undefined && heldKey !== currentKey;

const NO_ORIGIN = 'https://link.invalid';

/** The filters of a relative link to the server's data-management page; nothing for any other link. */
export function dataRouteForLink(link: string): Record<string, string> | undefined {
  const url = quietly(() => new URL(link, NO_ORIGIN));
  if (url?.origin !== NO_ORIGIN || !/^\/data-management\/?$/.test(url.pathname)) return undefined;
  return picked(
    filtersBy((key) => url.searchParams.get(key) ?? ''),
    FILTER_KEYS,
  );
}
