/*
 * Checks that the figures of the statistics page agree with one another, and that a user sees no
 * more than their grants allow. Requests are built by the page's own query functions and sent by a
 * signed-in test phone to a practice server, so both sides are tested together. `pageOf` does the
 * signing in and gives the tests their ways of asking. The tests of a `describe` share one server,
 * so a change that one makes to its state is there for those after it.
 */
import { DAY_MS, utcIsoDay } from '../../src/lib/dates';
import { dataRouteForLink } from '../../src/reports/data/dataQuery';
import {
  type Area,
  areaCsvUrl,
  type CaseRow,
  getAreaProjects,
  getAreaStaff,
  getAreaSummary,
  getStageCounts,
  listCases,
  NO_AREA,
} from '../../src/reports/statistics/areaRequests';
import { soleOpenUnit } from '../../src/reports/statistics/areas';
import {
  allStatuses,
  type CaseView,
  casesQuery,
  chipCount,
  type Period,
  stageCountsQuery,
} from '../../src/reports/statistics/statsView';
import { PRACTICE } from '../accounts';
import { allocate, queueOf, saveFinal } from '../coding/workflow';
import { createPracticeServer, type PracticeServer } from '../server';
import type { Interview, User } from '../state';
import { signIn } from '../testPhone';

const sum = (numbers: number[]) => numbers.reduce((a, b) => a + b, 0);
/**
 * The widest view: no area, status or source, and any time. A test overrides just the fields it is
 * about.
 */
const VIEW = { projects: [], period: 'all', ...NO_AREA, status: null, overdue: false, source: null } as const;

/** Asks as the statistics page does. A refusal is thrown as its status. */
async function pageOf(server: PracticeServer, person: { email: string } = PRACTICE.dataManager) {
  const phone = await signIn(server, person);
  async function get(path: string) {
    const { status, body } = await phone.get(path.replace('/api/v1', ''));
    // Throwing the bare number lets a test compare a refusal directly with 403 or 404.
    if (status !== 200) throw status;
    return body;
  }
  return {
    get,
    stages: async (project: string, area: Area = NO_AREA, period: Period = 'all') =>
      (await getStageCounts(get, stageCountsQuery([project], area, period, Date.now()))).total,
    /** Every page of a list. */
    async list(project: string, view: Partial<CaseView> & Pick<CaseView, 'tab'>) {
      // Built once, so that the pages of a list share one reading of the clock and the period
      // can't shift between them.
      const query = casesQuery({ ...VIEW, ...view }, [project], Date.now());
      let page = await listCases(get, query);
      // The counts are those of the first page; later pages add rows alone.
      const { counts } = page;
      const rows: CaseRow[] = page.cases;
      while (page.next_cursor) {
        page = await listCases(get, { ...query, cursor: page.next_cursor });
        rows.push(...page.cases);
      }
      return { rows, counts };
    },
  };
}

// The server is filled and signed into once, and the tests in this block only read from it.
describe("a year's work", async () => {
  const server = createPracticeServer({ deaths: 500 });
  const { get, stages, list } = await pageOf(server);

  // A whole project, a site and a unit are each tried, with different periods, since area and
  // period are filtered together.
  test.each<[string, Partial<Area>, Period]>([
    ['RIVER', {}, 'all'],
    ['RIVER', { site: 'R2' }, '90d'],
    ['HILLS', { unit: 'H-NORTH' }, '12m'],
    ['PLAINS', {}, '30d'],
  ])('%s %j %s: stage line, bars, lists, spreadsheet and data management agree', async (project, given, period) => {
    const area = { ...NO_AREA, ...given };
    const view = { ...area, period };
    const { reported, interviewed, coded, overdue_interview, overdue_coding } = await stages(project, area, period);
    const { card, rows } = await getAreaSummary(get, { project, ...view });
    // Without this, an area with no codings would pass the comparisons of `coded` as zero equals
    // zero.
    expect(coded).toBeGreaterThan(0);
    expect(card.counts).toMatchObject({ deaths_reported: reported, submitted: interviewed, final_cod: coded });
    expect(sum(rows.map(({ counts }) => counts.deaths_reported))).toBe(reported);
    // Hidden causes come with a total alone. Otherwise the rows, suppressed ones included, must
    // add up to the same number.
    expect(card.causes.hidden ? card.causes.coded : sum(card.causes.rows.map((row) => row.coded_count))).toBe(coded);
    expect(await get(areaCsvUrl({ project, ...view }))).toContain(
      `Total,${period},${reported},${interviewed},${coded}`,
    );

    const deaths = await list(project, { tab: 'deaths', ...view });
    // Counting distinct ids as well as rows shows a death that is listed twice, say once as a
    // report and once by its interview.
    expect(new Set(deaths.rows.map(({ unique_id }) => unique_id)).size).toBe(reported);
    expect([deaths.rows.length, chipCount(deaths.counts, allStatuses('deaths'))]).toEqual([reported, reported]);
    const codings = await list(project, { tab: 'codings', status: 'coded', ...view });
    // The chips ignore the chosen status: the list holds the coded cases, while its chips still
    // add up to all the interviewed ones.
    expect([codings.rows.length, chipCount(codings.counts, allStatuses('codings'))]).toEqual([coded, interviewed]);
    expect((await list(project, { tab: 'deaths', overdue: true, ...view })).rows).toHaveLength(overdue_interview);
    expect((await list(project, { tab: 'codings', overdue: true, ...view })).rows).toHaveLength(overdue_coding);

    // Data management also lists refused and broken-off interviews; the coded ones must be the very same.
    const filters = { ...dataRouteForLink(card.links?.submitted ?? ''), workflow: 'coded' };
    // One page is enough however many cases there are, because only `total` is compared.
    const paging = { page: '1', size: '100', 'sort[0][field]': 'va_submission_date', 'sort[0][dir]': 'desc' };
    const found = await get(`/data-management/submissions?${new URLSearchParams({ ...filters, ...paging })}`);
    expect(found.total).toBe(coded);
  });

  test('has work in every block and quarter, and causes of unequal weight', async () => {
    for (const unit of ['H-NORTH-1', 'H-NORTH-2', 'H-SOUTH-1']) {
      expect((await stages('HILLS', { unit, site: null })).coded).toBeGreaterThan(5);
    }
    const { rows } = await list('RIVER', { tab: 'codings' });
    // Age in blocks of 92 days: 100 days give 1 and 300 days give 3. A submission 368 or more days
    // old would give 4 and fail the test, as would one without a time, which gives NaN.
    const quarters = rows.map((row) => Math.floor((Date.now() - Date.parse(row.submitted_at ?? '')) / (92 * DAY_MS)));
    expect(new Set(quarters)).toEqual(new Set([0, 1, 2, 3]));
    const named = (await getAreaSummary(get, { project: 'RIVER' })).card.causes.rows.filter((row) => !row.suppressed);
    // The first named cause must have more than twice the share of the last. With no named cause,
    // or just one, this fails too.
    expect(named[0]?.percent).toBeGreaterThan(2 * (named.at(-1)?.percent ?? 100));
  });

  test("an area's deaths are those registered there that still stand, and its direct interviews", async () => {
    const from = utcIsoDay(new Date(Date.now() - 90 * DAY_MS));
    // The expected deaths are picked straight from the state, not through the statistics' own
    // code. Comparing text works because a time such as '2024-05-01T08:00' sorts after its bare
    // day '2024-05-01', so the first day counts in full.
    const registered = [...server.state.deaths.values()].filter(
      ({ org_unit_id, registered_at, state }) =>
        org_unit_id === 'H-NORTH-2' && registered_at >= from && !['cancelled', 'duplicate'].includes(state),
    );
    const ids = async (source: 'reported' | 'direct') =>
      (await list('HILLS', { tab: 'deaths', unit: 'H-NORTH-2', period: '90d', source })).rows.map(
        (row) => row.death_id,
      );
    expect(new Set(await ids('reported'))).toEqual(new Set(registered.map(({ death_id }) => death_id)));
    // A direct interview has no registered death, so its row must carry no `death_id`.
    expect((await ids('direct')).filter(Boolean)).toEqual([]);
  });
});

test('a case counts as soon as it is coded; a handful of causes stays hidden', async () => {
  const server = createPracticeServer({ deaths: 3 });
  const { get, stages, list } = await pageOf(server);
  const before = await stages('RIVER');
  // The cast relies on the three deaths leaving at least one RIVER interview in the coder's queue.
  const interview = queueOf(server.state, 'coder').find(({ project_id }) => project_id === 'RIVER') as Interview;
  const act = { at: new Date().toISOString(), user_id: PRACTICE.coder.userId, role: 'coder' } as const;
  // Coded in the state itself, between two requests of the same signed-in page, so the second must
  // show the change at once.
  allocate(interview, act);
  saveFinal(server.state, interview, act, { conclusive_cod: '1B10.Z' });

  // Comparing the entire stage line shows that `coded` alone rises; the interview was already
  // counted as submitted.
  expect(await stages('RIVER')).toEqual({ ...before, coded: before.coded + 1 });
  expect((await list('RIVER', { tab: 'codings', status: 'coded' })).rows).toContainEqual(
    expect.objectContaining({ va_sid: interview.va_sid, coder_name: PRACTICE.coder.name, coded_at: act.at }),
  );
  const { causes } = (await getAreaSummary(get, { project: 'RIVER' })).card;
  expect(causes).toEqual({ hidden: true, coded: before.coded + 1, rows: [] });
});

describe('rights', () => {
  const server = createPracticeServer({ deaths: 40 });
  // Turns each refusal into an ordinary value, so that the five answers can be compared together.
  // A request that is wrongly granted leaves its body in the list, which then differs from 403.
  const refusals = ({ get, stages, list }: Awaited<ReturnType<typeof pageOf>>, project: string) =>
    Promise.all(
      [
        getAreaSummary(get, { project }),
        get(areaCsvUrl({ project })),
        getAreaStaff(get, { project }),
        stages(project),
        list(project, { tab: 'deaths' }),
      ].map((asked) => asked.catch((status) => status)),
    );

  test('an interviewer gets no statistics', async () => {
    const page = await pageOf(server, PRACTICE.interviewer);
    // The list of projects is answered, but empty; it is the requests for a given project that are
    // refused.
    expect(await getAreaProjects(page.get)).toEqual([]);
    expect(await refusals(page, 'RIVER')).toEqual(Array(5).fill(403));
  });

  test("a viewer gets their own project, without anybody's name", async () => {
    const page = await pageOf(server, PRACTICE.viewer);
    expect(await refusals(page, 'HILLS')).toEqual(Array(5).fill(403));
    const { rows } = await page.list('RIVER', { tab: 'interviews' });
    // The search for names below would prove nothing on an empty list.
    expect(rows.length).toBeGreaterThan(0);
    expect(JSON.stringify(rows)).not.toMatch(/Namuna|Udaharan|Nidarshan|Misal|Drishtant|name_recorded/);
    expect(await getAreaStaff(page.get, { project: 'RIVER' })).toMatchObject({
      staff_identity_redacted: true,
      interviewers: [],
    });
  });

  test('somebody in charge of a district gets that district and can open no case', async () => {
    // Replaces the supervisor's grants on the shared server, before signing in. A test added after
    // this one would find them changed.
    (server.state.users.get(PRACTICE.supervisor.userId) as User).grants = [
      { project_id: 'HILLS', role: 'interview_supervisor', org_unit_id: 'H-SOUTH' },
    ];
    const { get, list, stages } = await pageOf(server, PRACTICE.supervisor);
    const summary = await getAreaSummary(get, { project: 'HILLS' });
    expect([soleOpenUnit(summary, NO_AREA), summary.card.links]).toEqual(['H-SOUTH', {}]);
    // The unit above, the neighbouring one and one that doesn't exist must be refused alike.
    for (const unit of ['H', 'H-NORTH', 'nowhere']) {
      await expect(getAreaSummary(get, { project: 'HILLS', unit })).rejects.toBe(404);
    }
    // The stage counts don't refuse a unit out of reach; they count nothing there.
    expect((await stages('HILLS', { unit: 'H-NORTH', site: null })).reported).toBe(0);
    const { rows } = await list('HILLS', { tab: 'deaths' });
    // A set of one value shows that there are rows, that they all lie in the same block, and that
    // none can be opened.
    expect(new Set(rows.map((row) => `${row.unit_name} ${row.can_open}`))).toEqual(new Set(['Fern block false']));
  });
});
