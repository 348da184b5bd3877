import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { useState } from 'react';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { retryFailedLoads } from '../../lib/useLoad';
import { ApiError } from '../../model/errors';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { CausesTab } from './CausesTab';
import { parseCausesQuery } from './causesQuery';
import { readColumnChoices } from './columnChoices';
import { DataTable } from './DataTable';
import { type ColumnKey, parseDataQuery, queryParams } from './dataQuery';
import type { DmFilterOptions, DmSubmissionRow } from './dataRequests';
import { Overview } from './Overview';
import { cell, rowActions } from './rowParts';
import { UpstreamChangesDialog } from './UpstreamChangesDialog';
import { useOverview } from './useOverview';

/** A server whose replies the test gives, in any order. */
function slowServer() {
  const calls: { path: string; settle: (reply: object) => void }[] = [];
  const request: WebWorkspaceTransport = (path) =>
    new Promise((resolve, reject) => {
      calls.push({ path, settle: (reply) => (reply instanceof Error ? reject(reply) : resolve({ ...reply })) });
    });
  const callsTo = (part: string) => calls.filter(({ path }) => path.includes(part));
  return {
    request,
    asked: (part: string) => callsTo(part).map(({ path }) => path),
    /** Answers the latest such request, or the one at that place. */
    answer: (part: string, reply: object, at = -1) => act(async () => callsTo(part).at(at)?.settle(reply)),
  };
}

const LIST = '/submissions?';
const OFFLINE = /^Could not reach the server/;
const offline = () => new TypeError('Failed to fetch');
const manager = {
  user: { user_id: '1' },
  access: { roles: ['data_manager'], projects: [{ project_id: 'TREE', has_tree: true }] },
} as ClientBootstrap;

interface TestPage extends ReturnType<typeof slowServer> {
  address: Record<string, string>;
}

/** The overview as the screen hosts it, with `page.address` in the place of the router. */
function Page({ page, options }: { page: TestPage; options: DmFilterOptions | undefined }) {
  const [address, setAddress] = useState(page.address);
  const overview = useOverview({
    bootstrap: manager,
    request: page.request,
    query: parseDataQuery(address),
    onQuery(query) {
      page.address = queryParams(query);
      setAddress(page.address);
    },
    paused: false,
  });
  const { changesDialog, confirmation } = overview.actions;
  return (
    <>
      <Overview {...overview} options={options} />
      {changesDialog && <UpstreamChangesDialog {...changesDialog} />}
      {confirmation && <ConfirmDialog {...confirmation} />}
    </>
  );
}

function openOverview(address: TestPage['address'] = {}, options?: DmFilterOptions): TestPage {
  const page = { ...slowServer(), address };
  render(<Page page={page} options={options} />);
  // The test's window is narrow.
  fireEvent.click(screen.getByText('Show summaries'));
  return page;
}

function Causes({ request, scheme_code = 'OLD' }: { request: WebWorkspaceTransport; scheme_code?: string }) {
  const [query, setQuery] = useState(parseCausesQuery({ scheme_code }));
  return <CausesTab request={request} query={query} options={undefined} onQuery={setQuery} />;
}

const press = (name: string) =>
  act(async () => void fireEvent.click(screen.getByLabelText(name, { selector: 'button' })));
const isShown = (text: string | RegExp) => screen.queryAllByText(text).length > 0;
const pageOf = (...ids: string[]) => ({
  data: ids.map((id) => ({
    va_sid: `sid/${id}`,
    va_uniqueid_masked: id,
    workflow_state: 'finalized_upstream_changed',
  })),
  total: ids.length,
});

afterEach(() => localStorage.clear());

describe('the list', () => {
  test('drops a late reply, and calls its rows previous ones once the latest request has failed', async () => {
    const { answer } = openOverview();
    await answer(LIST, pageOf('first'));
    await press('Coded: –. Show these cases.');
    await press('Pending coding: –. Show these cases.');
    await answer(LIST, offline());
    await answer(LIST, pageOf('late'), 1);
    expect(['first', 'late', /^Showing previous results/, /submissions · page/].map(isShown)).toEqual([
      true,
      false,
      true,
      false,
    ]);
    await press('Try again');
    await answer(LIST, pageOf());
    expect(['first', OFFLINE, 'No submissions match these filters.'].map(isShown)).toEqual([false, false, true]);
  });

  test('moves from a page beyond the end to the last one, without counting again', async () => {
    const page = openOverview({ page: '9' });
    await page.answer(LIST, { data: [], total: 60, last_page: 3 });
    expect(page.address).toEqual({ page: '3' });
    expect([page.asked(LIST).length, page.asked('/kpi').length]).toEqual([2, 1]);
  });

  test('a picked coder replaces the search in list and exports only, until the next search', async () => {
    const page = openOverview({ search: 'R1', page: '2' });
    await page.answer('/coder-daily-stats', { rows: [{ coder_name: 'Ila' }] });
    await press('Search the list for Ila');
    await press('Export my records');
    expect(page.asked(LIST).at(-1)).toContain('search=Ila&odk_sync=in_sync&page=1');
    expect(screen.getByText('SmartVA input').getAttribute('href')).toContain('search=Ila');
    expect(page.address).toEqual({ search: 'R1' });
    expect([page.asked('/kpi').length, page.asked('/coder-daily-stats').length]).toEqual([1, 1]);
    await press('Search');
    expect(page.asked(LIST).at(-1)).toContain('search=R1');
  });

  test.each([
    ['a 21st site', Array.from({ length: 21 }, (_, at) => `S${at}`)],
    ['a site that makes the list too long', ['A'.repeat(100), 'B'.repeat(100)]],
    ['a site with an odd sign', ['A', 'B;C']],
  ])('%s cannot be ticked, since it would lift the whole filter', async (_, ids) => {
    const site = ids.slice(0, -1).join(',');
    const page = openOverview({ site }, { sites: ids.map((site_id) => ({ project_id: 'P', site_id })) });
    await press('Filters');
    const boxes = within(screen.getByLabelText('Site')).getAllByRole('checkbox');
    fireEvent.click(boxes.at(-1) as HTMLElement);
    expect(page.address).toEqual({ site });
    fireEvent.click(boxes[0] as HTMLElement);
    expect(page.address.site ?? '').toBe(ids.slice(1, -1).join(','));
  });

  test('a submission that stays keeps the focus; a new page fills the rows that are there', () => {
    const handlers = { manage: true, onAction: () => {} };
    const table = (...ids: string[]) => (
      <DataTable
        rows={pageOf(...ids).data}
        columns={[]}
        handlers={handlers}
        query={parseDataQuery({})}
        onQuery={() => {}}
      />
    );
    const { container, rerender } = render(table('A', 'B', 'C'));
    const button = screen.getByLabelText('View changes C');
    button.focus();
    rerender(table('B', 'C'));
    expect(document.activeElement === button).toBe(true);
    const rows = [...container.querySelectorAll('tbody')];
    rerender(table('D', 'E', 'F'));
    expect(rows.map((row) => row.isConnected)).toEqual([true, true]);
    expect(document.activeElement).toBe(document.body);
  });

  test.each<[ColumnKey, Partial<DmSubmissionRow>, string]>([
    ['coded_on', { coded_on: '2024-03-05T23:22:31+05:30' }, '2024-03-05 23:22'],
    ['attachment_count', {}, '0'],
    ['has_smartva', { has_smartva: true, has_smartva_failed: true }, 'Failed'],
    ['has_smartva', { has_smartva: true, workflow_state: 'consent_refused' }, 'Ineligible'],
    ['odk_sync_status', { form_source: 'web' }, '–'],
    [
      'workflow_state',
      { workflow_state: 'finalized_upstream_changed', revision_requested: true },
      'Sent back for revision',
    ],
    ['visit_note', { visit_note: { address: 'Mill lane', redacted: true } }, '(address withheld)'],
    ['visit_note', { visit_note: { date: '2024-03-05T10:00', address: 'Mill lane' } }, '2024-03-05 · Mill lane'],
  ])('the cell %s of %j reads "%s"', (key, row, text) => {
    expect(render(<p>{cell({ va_sid: 's', ...row }, key)}</p>).container.textContent).toBe(text);
  });

  test('only a manager edits in ODK, and only what came from there', () => {
    const names = (form_source: string, manage: boolean) =>
      rowActions({ va_sid: 's', form_source }, manage).map(([name]) => name);
    expect([names('odk', true), names('web', true), names('odk', false)]).toEqual([
      ['view', 'edit'],
      ['view'],
      ['view'],
    ]);
  });

  test.each(['{', '[true]', '7'])('the stored column choices %s count as none', (stored) => {
    localStorage.setItem('tamsel.data.columns.v1', stored);
    expect(readColumnChoices()).toEqual({});
  });
});

describe('a change from ODK', () => {
  const DETAILS = '/upstream-change-details';
  const detailsOf = (field_label: string) => ({ changed_fields: [{ field_id: 'f', field_label }] });

  test("is never shown under another form's id", async () => {
    const { answer } = openOverview();
    await answer(LIST, pageOf('A', 'B'));
    await press('View changes A');
    fireEvent.keyUp(document, { key: 'Escape' });
    expect(isShown('Changes from ODK')).toBe(false);
    await press('View changes B');
    await answer(DETAILS, detailsOf('Fever of A'), 0);
    expect(['VA form ID B', 'Fever of A', 'Accept and recode'].map(isShown)).toEqual([true, false, false]);
  });

  test('is shown as it is now to a manager who returns to the tab', async () => {
    const { answer } = openOverview();
    await answer(LIST, pageOf('A'));
    await press('View changes A');
    await answer(DETAILS, detailsOf('Fever'));
    const visibility = vi.spyOn(document, 'visibilityState', 'get');
    onTestFinished(() => visibility.mockRestore());
    for (const state of ['hidden', 'visible'] as const) {
      visibility.mockReturnValue(state);
      fireEvent(document, new Event('visibilitychange'));
    }
    expect(isShown('Keep current decision')).toBe(false);
    await answer(DETAILS, detailsOf('Cough'));
    expect(['Cough', 'Keep current decision'].map(isShown)).toEqual([true, true]);
  });

  test('is decided once; after a failure the dialog is back with its details', async () => {
    const { answer, asked } = openOverview();
    await answer(LIST, pageOf('A'));
    await press('View changes A');
    await answer(DETAILS, detailsOf('Fever'));
    for (const _ of ['opens the confirmation', 'confirms', 'is ignored']) await press('Keep current decision');
    // It can't be cancelled any more, or its outcome would be taken for the next decision's.
    await press('Cancel');
    fireEvent.keyUp(document, { key: 'Escape' });
    expect(['Fever', 'Keep current decision'].map(isShown)).toEqual([false, true]);
    expect(asked('/reject')).toEqual(['/api/v1/data-management/submissions/sid%2FA/reject-upstream-change']);

    await answer('/reject', offline());
    expect(['Fever', OFFLINE].map(isShown)).toEqual([true, true]);
    expect([asked(DETAILS).length, asked(LIST).length]).toEqual([1, 1]);

    for (const _ of ['opens the confirmation', 'confirms']) await press('Keep current decision');
    await answer('/reject', {});
    expect(['Fever', OFFLINE, /^Done\. The current decision/].map(isShown)).toEqual([false, false, true]);
    expect([LIST, '/kpi', '/demographics'].map((part) => asked(part).length)).toEqual([2, 2, 2]);
  });

  test('brings the list up to date when it was decided already', async () => {
    const { answer, asked } = openOverview();
    await answer(LIST, pageOf('A'));
    await press('View changes A');
    await answer(DETAILS, detailsOf('Fever'));
    for (const _ of ['opens the confirmation', 'confirms']) await press('Keep current decision');
    await answer('/reject', new ApiError(422));
    await answer(LIST, pageOf());
    expect([asked(LIST).length, isShown('No submissions match these filters.')]).toEqual([2, true]);
  });

  test('brings the list up to date when a colleague decided it before the dialog was opened', async () => {
    const { answer, asked } = openOverview();
    await answer(LIST, pageOf('A'));
    await press('View changes A');
    await answer(DETAILS, new ApiError(409, 'conflict'));
    expect(asked(LIST)).toHaveLength(2);
  });
});

describe('the summaries', () => {
  test('a refresh that comes too soon says so and reloads nothing', async () => {
    const { answer, asked } = openOverview();
    await press('Refresh counts');
    await answer('/mv/refresh', new ApiError(429));
    expect(isShown(/^Counts were refreshed just now/)).toBe(true);
    expect(asked('/kpi')).toHaveLength(1);
  });

  test('nobody is asked for a new sign-in after one', async () => {
    const { answer } = openOverview();
    await press('Refresh counts');
    await answer('/mv/refresh', new ApiError(401));
    const isAsked = () => isShown(/Sign in again/);
    expect(isAsked()).toBe(true);
    act(retryFailedLoads);
    expect(isAsked()).toBe(false);
  });

  test('a project with a tree is counted by unit, ten at first; a failed panel leaves the others alone', async () => {
    const page = openOverview({ project: 'TREE' });
    const stats = Array.from({ length: 11 }, (_, at) => ({
      org_unit_id: `u${at}`,
      org_unit_name: `Block ${at}`,
      total_submissions: at || null,
    }));
    await page.answer('group_by=org_unit', { group_by: 'org_unit', stats });
    await page.answer('/demographics', offline());
    expect(screen.getAllByText('This summary could not be loaded.')).toHaveLength(1);
    expect(isShown('Block 0')).toBe(false);
    await press('Show all 11');
    await press('Block 0: 0. Filter the list by this.');
    expect(page.address).toEqual({ project: 'TREE', org_unit: 'u0' });
  });
});

test('the causes are exported for the form ID that its field shows', () => {
  const { request } = slowServer();
  const tab = (form_id: string) => (
    <CausesTab request={request} query={parseCausesQuery({ form_id })} options={undefined} onQuery={() => {}} />
  );
  const { rerender } = render(tab('R1'));
  const address = () => screen.getByText('Export CSV').getAttribute('href');
  fireEvent.change(screen.getByLabelText('Form ID'), { target: { value: ' R2 ' } });
  expect(address()).toMatch(/\?form_id=R2$/);
  rerender(tab(''));
  expect(address()).not.toContain('form_id');
});

test('the causes tab explains a refusal, and switches the age without a request', async () => {
  const { request, answer, asked } = slowServer();
  render(<Causes request={request} />);
  await answer('/aggregates', new ApiError(400, 'unknown_scheme'));
  await press('Try again');
  expect(isShown(/^That scheme is not available/)).toBe(true);
  // Perhaps the list of schemes had failed too.
  expect(asked('/schemes')).toHaveLength(2);

  await answer('/aggregates', {
    data: [{ bucket_category: 'Infections', bucket_field: 'Measles', coded_count: 3 }],
    summary: {
      age_filters: [
        { key: 'all', label: 'All ages' },
        { key: 'child', label: 'Child' },
      ],
      top_causes_by_age: { child: [{ rank: 1, display_label: 'Measles', coded_count: 2, percent: 66.66 }] },
      unmatched_by_age_scope: [{ unmatched_count: 1 }],
      unmatched_icd_breakdown: [{ category: 'not_eligible_for_coding', icd_code: 'R99', unmatched_count: 1 }],
    },
  });
  for (const name of ['Child', 'Expand Infections', 'Show dropped CODs (1)']) await press(name);
  expect(['1. Measles', '2 · 66.7%', 'Measles', 'R99', 'None.'].filter((text) => !isShown(text))).toEqual([]);
  expect(isShown(/^ICD-11 codes/)).toBe(false);
  expect(asked('/aggregates')).toHaveLength(2);
});

test('no scheme looks chosen in the causes tab while none is in force', async () => {
  const { request, answer } = slowServer();
  render(<Causes request={request} scheme_code="" />);
  const scheme = () => screen.getByLabelText<HTMLSelectElement>('Scheme').value;
  await answer('/schemes', { data: [{ scheme_code: 'VA', scheme_name: 'VA causes' }] });
  await answer('/aggregates', { filters: { scheme_code: 'VA' } });
  fireEvent.change(screen.getByLabelText('From date'), { target: { value: '2026-01-05' } });
  expect([scheme(), isShown('Loading…')]).toEqual(['VA', true]);
  await answer('/aggregates', new ApiError(400, 'no_active_scheme'));
  expect(scheme()).toBe('');
});
