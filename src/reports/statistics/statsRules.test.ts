import type { RouteParams } from '../../shell/navigation';
import { barWidth, countKey, formatDays } from '../format';
import {
  type AreaProject,
  type AreaSummary,
  type CaseRow,
  listCases,
  NO_STAGES,
  parseCaseListPage,
  parseStageCounts,
} from './areaRequests';
import { areaOptions } from './areas';
import { columnsOf, daysText } from './caseColumns';
import { type CaseTab, type CaseView, casesQuery, parseView, type StatsView, viewParams } from './statsView';

const PROJECTS: AreaProject[] = [
  { project_id: 'a', project_name: 'A', mode: 'organization' },
  { project_id: 'b', project_name: 'B', mode: 'sites' },
  { project_id: 'c', project_name: 'C', mode: 'sites' },
];

test.each<[RouteParams, Record<string, string>]>([
  [{ tab: 'Deaths', period: '7d', status: 'coded', overdue: 'interview', project: 'x' }, {}],
  [{ project: ['c, a', 'x'], unit: 'u' }, { project: 'a,c' }],
  [{ project: ['a,b', 'c'], tab: [' deaths ', 'codings'] }, { tab: 'deaths' }],
  [
    { project: 'a', unit: 'u', site: 's' },
    { project: 'a', unit: 'u' },
  ],
  [
    { project: 'b', unit: 'u', site: 's' },
    { project: 'b', site: 's' },
  ],
  [{ project: 'a', unit: 'u'.repeat(65) }, { project: 'a' }],
  [
    { tab: 'deaths', overdue: 'coding', source: 'direct' },
    { tab: 'deaths', source: 'direct' },
  ],
  [
    { tab: 'codings', overdue: 'coding', source: 'direct', status: 'pending' },
    { tab: 'codings', overdue: 'coding' },
  ],
])('the address %j is the view %j', (address, written) => {
  expect(viewParams(parseView(address, PROJECTS) as StatsView)).toEqual(written);
});

test.each<[RouteParams, string]>([
  [
    { tab: 'deaths', period: '30d', source: 'direct', project: 'a', unit: 'u 1' },
    'preset=deaths&project_id=a%2Cb&reported_from=2026-01-30&source=direct%2Codk&org_unit_id=u%201&unregistered=1',
  ],
  [
    { tab: 'deaths', period: '30d', source: 'reported', overdue: 'interview', status: 'interviewed' },
    'preset=deaths&project_id=a%2Cb&status=submitted_awaiting_coding%2Cin_coding&source=register&overdue=interview&unregistered=1',
  ],
  [
    { tab: 'codings', period: '12m' },
    'preset=coding&project_id=a%2Cb&status=submitted_awaiting_coding%2Cin_coding%2Ccoded%2Cnot_codeable&submitted_from=2025-03-01&unregistered=1&interviewed=1',
  ],
])('the view %j asks for its cases', async (address, query) => {
  const transport = vi.fn(async () => ({ cases: [], next_cursor: null }));
  const view = parseView(address, PROJECTS) as CaseView;
  await listCases(transport, casesQuery(view, ['a', 'b'], Date.parse('2026-03-01T23:30:00Z')));
  expect(transport).toHaveBeenCalledWith(`/api/v1/cases?${query}&limit=50`);
});

test('replies that would show wrong numbers or rows without identity are refused', () => {
  const page = { cases: [{ unique_id: 'A-1', status: 'coded', death_id: null, va_sid: 's' }], next_cursor: null };
  expect(parseCaseListPage(page)).toEqual(page);
  for (const fault of [{ counts: null }, { next_cursor: 5 }, { cases: [{ ...page.cases[0], va_sid: null }] }]) {
    expect(() => parseCaseListPage({ ...page, ...fault })).toThrow('malformed_response');
  }
  const stages = { projects: { a: NO_STAGES }, total: NO_STAGES, thresholds: { interview_days: 1, coding_days: 2 } };
  expect(parseStageCounts(stages)).toEqual(stages);
  for (const fault of [{ thresholds: { interview_days: 1 } }, { projects: { a: { ...NO_STAGES, coded: '1' } } }]) {
    expect(() => parseStageCounts({ ...stages, ...fault })).toThrow('malformed_response');
  }
});

test('the area list leads down to the chosen unit and on: to every unit below, or to the rows that open', () => {
  const row = (key: string, has_children: boolean) => ({ key, name: key, kind: 'unit', has_children });
  const summary = {
    mode: 'organization',
    breadcrumb: [{ org_unit_id: 'h.n', name: 'North' }],
    rows: [row('h.n.1', true), row('h.n.2', false)],
  } as AreaSummary;
  const units = ['h.n.2', 'h.n.1.x', 'h.n', 'h.n.1', 'h.north', 'h.n.closed', 'h.n.made'].map((path) => ({
    org_unit_id: path,
    path,
    unit_name: path === 'h.n.made' ? 'sites_in_project_1' : path,
    is_active: path !== 'h.n.closed',
  }));
  const listed = (...given: Parameters<typeof areaOptions>) =>
    areaOptions(...given).map(({ depth, value }) => `${depth} ${value}`);
  expect(listed(summary, null)).toEqual(['0 ', '0 h.n', '1 h.n.1']);
  expect(listed(summary, 'h.n', units)).toEqual(['0 h.n', '1 h.n.1', '2 h.n.1.x', '1 h.n.2']);
});

const CASE: CaseRow = { death_id: 'd', unique_id: 'A-1', status: 'coded' };

test.each<[CaseTab, Partial<CaseRow>, string]>([
  ['deaths', { days_waiting: 0 }, '0'],
  ['deaths', { overdue: true }, 'Overdue'],
  ['codings', { overdue: true, days_waiting: 12 }, 'Overdue · 12 days'],
  ['codings', { submitted_at: '2026-01-01T01:00:00Z', coded_at: '2026-01-03T00:00:00Z' }, '1 to code'],
  ['codings', { submitted_at: '2026-01-03T00:00:00Z', coded_at: '2026-01-01T00:00:00Z' }, '0 to code'],
  ['codings', { submitted_at: 'unknown', coded_at: '2026-01-01T00:00:00Z', days_waiting: 3 }, '3 waiting'],
])('days on the tab %s for %j: %s', (tab, row, text) => {
  expect(daysText(tab, { ...CASE, ...row })).toBe(text);
});

test('a column of names shows when one row has the field, even empty', () => {
  const keys = columnsOf('codings', [CASE, { ...CASE, coder_name: null }]).map(({ key }) => key);
  expect(keys).toEqual(['id', 'interviewed', 'coded', 'coder', 'status', 'days']);
});

test('halves round upward, one case stays visible, and "1" is singular', () => {
  expect([2.25, 3.04, 0.96, 0, null].map(formatDays)).toEqual(['2.3', '3', '1', '0', null]);
  expect([barWidth(1, 1000), barWidth(3, 7), barWidth(199, 200), barWidth(5, 0)]).toEqual([1, 43, 100, 0]);
  expect([countKey('k', formatDays(1.04) ?? ''), countKey('k', '1.5'), countKey('k', 0)]).toEqual(['kOne', 'k', 'k']);
});
