/** What the case lists say about a case: the columns of the table, and the facts of a card. */
import { formatDisplayTimestamp } from '../../language/dateText';
import { t } from '../../language/i18n';
import { sexLabel } from '../../language/sexLabel';
import { DAY_MS, parseTime } from '../../lib/dates';
import type { CaseRow } from './areaRequests';
import type { CaseTab } from './statsView';

export const rowKey = (row: CaseRow): string => row.death_id ?? row.va_sid ?? row.unique_id;

export function statusText({ status }: CaseRow): string {
  const key = `caseStatus_${status}`;
  return t(key) === key ? status : t(key);
}

/** Whole days, never below 0. */
export function daysBetween(from: string | null | undefined, to: string | null | undefined): number | null {
  const days = Math.floor((parseTime(to) - parseTime(from)) / DAY_MS);
  return Number.isNaN(days) ? null : Math.max(0, days);
}

export function daysText(tab: CaseTab, row: CaseRow): string {
  const days = row.days_waiting ?? null;
  if (row.overdue) return days === null ? t('statsOverdue') : t('statsOverdueDays', { days });
  if (tab !== 'codings') return String(days ?? '');
  const toCode = row.status === 'coded' ? daysBetween(row.submitted_at, row.coded_at) : null;
  if (toCode !== null) return t('statsDaysToCodeValue', { days: toCode });
  return days === null ? '' : t('statsDaysWaitingValue', { days });
}

export interface CaseColumn {
  key: string;
  headerKey: string;
  cell: (row: CaseRow) => string;
  weight?: number;
  /** The server leaves out what the user may not see; the column needs a row that has one of these. */
  gate?: readonly (keyof CaseRow)[];
}

const nameText = (row: CaseRow) => row.deceased_name || (row.name_recorded === false ? t('statsNameNotRecorded') : '');

type Cell = Omit<CaseColumn, 'key'>;

const person = (headerKey: string, field: 'reporter_name' | 'interviewer_name' | 'coder_name'): Cell => ({
  headerKey,
  cell: (row) => row[field] ?? '',
  gate: [field],
});

const time = (headerKey: string, field: 'date_of_death' | 'submitted_at' | 'coded_at'): Cell => ({
  headerKey,
  cell: (row) => formatDisplayTimestamp(row[field]),
});

const COLUMNS = {
  id: { headerKey: 'statsColId', cell: (row) => row.unique_id, weight: 1.2 },
  name: { headerKey: 'statsColName', cell: nameText, weight: 1.4, gate: ['deceased_name', 'name_recorded'] },
  age: { headerKey: 'statsColAge', cell: (row) => String(row.age_years ?? ''), weight: 0.6 },
  sex: { headerKey: 'statsColSex', cell: (row) => sexLabel(row.deceased_sex), weight: 0.7 },
  died: time('statsColDeath', 'date_of_death'),
  facility: { headerKey: 'statsColFacility', cell: (row) => row.unit_name ?? '', weight: 1.3 },
  status: { headerKey: 'statsColStatus', cell: statusText },
  interviewed: time('statsColInterviewedOn', 'submitted_at'),
  reporter: person('statsColReporter', 'reporter_name'),
  interviewer: person('statsColInterviewer', 'interviewer_name'),
  coded: time('statsColCodedOn', 'coded_at'),
  coder: person('statsColCoder', 'coder_name'),
} satisfies Record<string, Cell>;

const TAB_COLUMNS: Record<CaseTab, readonly (keyof typeof COLUMNS)[]> = {
  deaths: ['id', 'name', 'age', 'sex', 'died', 'facility', 'reporter', 'status'],
  interviews: ['id', 'name', 'age', 'sex', 'died', 'interviewed', 'interviewer', 'facility', 'status'],
  codings: ['id', 'name', 'interviewed', 'coded', 'coder', 'status'],
};
const DAYS_HEADERS: Record<CaseTab, string> = {
  deaths: 'statsColDaysWaiting',
  interviews: 'statsColDaysSinceInterview',
  codings: 'statsColDaysToCode',
};

export function columnsOf(tab: CaseTab, rows: readonly CaseRow[]): CaseColumn[] {
  const columns: CaseColumn[] = [
    ...TAB_COLUMNS[tab].map((key) => ({ key, ...COLUMNS[key] })),
    { key: 'days', headerKey: DAYS_HEADERS[tab], cell: (row) => daysText(tab, row) },
  ];
  return columns.filter(({ gate }) => !gate || rows.some((row) => gate.some((field) => field in row)));
}

export function cardFacts(tab: CaseTab, row: CaseRow): { key: string; text: string }[] {
  const values = {
    statsFactName: row.name_recorded === false && t('statsNameNotRecorded'),
    statsFactInterviewed: formatDisplayTimestamp(row.submitted_at),
    statsFactCoded: formatDisplayTimestamp(row.coded_at),
    statsFactReporter: tab === 'deaths' && row.reporter_name,
    statsFactInterviewer: tab === 'interviews' && row.interviewer_name,
    statsFactCoder: tab === 'codings' && row.coder_name,
    statsFactDays: !row.overdue && daysText(tab, row),
  };
  return Object.entries(values).flatMap(([key, value]) => (value ? { key, text: t(key, { value }) } : []));
}
