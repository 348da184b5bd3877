/** The statistics page's requests, their replies, and their entries in the cache. */
import { type Checked, createChecks } from '../../lib/check';
import type { StatsEntry } from '../../server/browser/statsCache';

export type Transport = (path: string) => Promise<unknown>;
export type Query = Readonly<Record<string, string | null | undefined>>;

export interface Area {
  unit: string | null;
  site: string | null;
}
export const NO_AREA: Area = { unit: null, site: null };

export interface AreaQuery extends Partial<Area> {
  project: string;
  period?: string;
}

export interface AreaProject {
  project_id: string;
  project_name: string;
  /** Whether its areas are organisation units or sites. */
  mode: 'organization' | 'sites';
}

export interface AreaCounts {
  deaths_reported: number;
  submitted: number;
  final_cod: number;
  pending_over_7_days: number;
  pending_over_30_days: number;
  smartva_failed: number;
}

export interface AreaSummaryRow {
  key: string;
  kind: 'unit' | 'site';
  name: string;
  has_children: boolean;
  counts: AreaCounts;
  links?: { submitted?: string };
}

export interface Causes {
  /** Too few deaths are coded to show causes without pointing at a family. */
  hidden: boolean;
  coded: number;
  rows: { label: string; coded_count: number; percent: number; suppressed: boolean }[];
}

export interface AreaSummary extends AreaProject {
  period: string;
  project_wide: boolean;
  unit: { name: string } | null;
  /** Outermost first, the chosen unit last. */
  breadcrumb: { org_unit_id: string; name: string }[];
  rows: AreaSummaryRow[];
  card: {
    counts: AreaCounts;
    medians?: { death_to_interview_days?: number | null; interview_to_final_cod_days?: number | null };
    links?: Record<string, string>;
    causes: Causes;
  };
  freshness?: { live_at_display?: string; snapshot_refreshed_display?: string };
  project_card?: {
    stations?: {
      active: number;
      never_synced: number;
      latest_bundle_at_display?: string;
      oldest_last_bundle_at_display?: string;
    };
  };
}

export interface AreaStaff {
  staff_identity_redacted: boolean;
  interviewers: {
    name: string;
    cases_registered: number;
    interviews_started: number;
    submitted: number;
    in_progress: number;
    contact_attempts_30_days: number;
  }[];
  truncated: boolean;
}

/** A name that the user may not see is absent; one that nobody recorded is null. */
export interface CaseRow {
  /** Null for a direct interview, which then has a `va_sid`. */
  death_id: string | null;
  unique_id: string;
  status: string;
  va_sid?: string | null;
  can_open?: boolean;
  overdue?: boolean;
  days_waiting?: number | null;
  submitted_at?: string | null;
  coded_at?: string | null;
  deceased_name?: string | null;
  name_recorded?: boolean;
  age_years?: number | null;
  deceased_sex?: string | null;
  date_of_death?: string | null;
  unit_name?: string | null;
  reporter_name?: string | null;
  interviewer_name?: string | null;
  coder_name?: string | null;
}

export interface CaseListPage {
  cases: CaseRow[];
  next_cursor: string | null;
  /** By status, whichever status was asked for. */
  counts?: Record<string, number>;
}

const { listOf, mapOf, nullableString, number, openShape, optional, record, shape, string, where } = createChecks(
  () => new Error('malformed_response'),
);

const caseRow = where(
  openShape({ unique_id: string, status: string, death_id: nullableString }),
  (row) => row.death_id !== null || typeof row.va_sid === 'string',
);
const casePage = shape({ cases: listOf(caseRow), next_cursor: nullableString, counts: optional(record) });
export const parseCaseListPage = (reply: unknown) => casePage(reply, '') as CaseListPage;

const stageCountSet = shape({
  reported: number,
  interviewed: number,
  coded: number,
  overdue_interview: number,
  overdue_coding: number,
});
const stageCounts = shape({
  projects: mapOf(stageCountSet),
  total: stageCountSet,
  thresholds: shape({ interview_days: number, coding_days: number }),
});
export type StageCountSet = Checked<typeof stageCountSet>;
export type StageCounts = Checked<typeof stageCounts>;
export const parseStageCounts = (reply: unknown): StageCounts => stageCounts(reply, '');

export const NO_STAGES: StageCountSet = {
  reported: 0,
  interviewed: 0,
  coded: 0,
  overdue_interview: 0,
  overdue_coding: 0,
};
export const projectStages = ({ projects }: StageCounts, projectId: string): StageCountSet =>
  projects[projectId] ?? NO_STAGES;

const pairsOf = (parameters: Query) => Object.entries(parameters).filter((pair): pair is [string, string] => !!pair[1]);

/** With its "?", or empty. */
function query(parameters: Query): string {
  const pairs = pairsOf(parameters).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}

const listIn = <Item>(list: Item[] | undefined): Item[] => (Array.isArray(list) ? list : []);

const summaryPath = ({ project, unit, site, period = 'all' }: AreaQuery, format?: 'csv') =>
  `/api/v1/area/summary${query({ project, unit, site, period, format })}`;

export const areaCsvUrl = (area: AreaQuery): string => summaryPath(area, 'csv');

export async function getAreaProjects(transport: Transport): Promise<AreaProject[]> {
  const reply = (await transport('/api/v1/area/projects')) as { projects?: AreaProject[] };
  return listIn(reply.projects);
}

/** Missing lists are empty. A reply without its counts fails here, not while it is rendered. */
export async function getAreaSummary(transport: Transport, area: AreaQuery): Promise<AreaSummary> {
  const reply = (await transport(summaryPath(area))) as AreaSummary;
  const { card } = reply;
  const rows = listIn(reply.rows);
  for (const counted of [card, ...rows]) record(counted?.counts, '');
  const causes = { ...card.causes, rows: listIn(card.causes?.rows) };
  return { ...reply, breadcrumb: listIn(reply.breadcrumb), rows, card: { ...card, causes } };
}

export async function getAreaStaff(transport: Transport, { project, unit, site }: AreaQuery): Promise<AreaStaff> {
  const reply = (await transport(`/api/v1/area/staff${query({ project, unit, site })}`)) as AreaStaff;
  return { ...reply, interviewers: listIn(reply.interviewers) };
}

export const listCases = async (transport: Transport, asked: Query): Promise<CaseListPage> =>
  parseCaseListPage(await transport(`/api/v1/cases${query(asked)}`));

export const getStageCounts = async (transport: Transport, asked: Query): Promise<StageCounts> =>
  parseStageCounts(await transport(`/api/v1/cases/stage-counts${query(asked)}`));

function entry<Value>(kind: string, parameters: Query, fetch: () => Promise<Value>): StatsEntry<Value> {
  const sorted = pairsOf(parameters).sort(([one], [other]) => (one < other ? -1 : 1));
  return { key: JSON.stringify([kind, sorted]), fetch };
}

export const projectsEntry = (transport: Transport) => entry('projects', {}, () => getAreaProjects(transport));

export const summaryEntry = (transport: Transport, area: AreaQuery) =>
  entry('summary', { ...area }, () => getAreaSummary(transport, area));

export const stageCountsEntry = (transport: Transport, asked: Query) =>
  entry('stage-counts', asked, () => getStageCounts(transport, asked));

export const casesEntry = (transport: Transport, asked: Query) =>
  entry('cases', asked, () => listCases(transport, asked));
