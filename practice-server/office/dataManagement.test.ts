/*
 * Checks that the counts, list, panels and downloads of the data-management page tell the same
 * story, and that rights and decisions on changed interviews hold. The tests run against practice
 * servers created in the same process, so they can both send requests as a signed-in person and
 * read or alter server.state directly. officeOf signs that person in and wraps the paths; the
 * tests then compare its replies with one another or with the state. Apart from the first block,
 * whose tests share one server, each test makes its own and may change it freely.
 */
import { CARDS, EXPORT_KINDS, WORKFLOW_STATES } from '../../src/reports/data/dataVocabulary';
import { PRACTICE } from '../accounts';
import { allocate, finalCause, queueOf, saveFinal } from '../coding/workflow';
import { createPracticeServer, type PracticeServer } from '../server';
import type { Interview, User } from '../state';
import { signIn } from '../testPhone';

type Params = Record<string, string>;
const DATA = '/data-management';
/**
 * The list asks for a page, a size and a sort order in every request, so these are sent unless a
 * test overrides them. Comparing list.data with an export works only while the rows found fit on
 * this one page of 100.
 */
const FIRST_PAGE = { page: '1', size: '100', 'sort[0][field]': 'va_submission_date', 'sort[0][dir]': 'desc' };
const sum = (numbers: number[]) => numbers.reduce((a, b) => a + b, 0);
/**
 * A row without the field counts as 0.
 */
const sumOf = (rows: Record<string, number>[], field: string) => sum(rows.map((row) => row[field] ?? 0));

/**
 * Signs in as the data manager unless told otherwise. The reply's get returns the body alone,
 * whatever the status, so tests of refusals use phone. In lines, the last piece is dropped with
 * the first because each CSV row ends with a line break, which leaves an empty string after the
 * split.
 */
async function officeOf(server: PracticeServer, person: { email: string } = PRACTICE.dataManager) {
  const phone = await signIn(server, person);
  const get = async (path: string, params: Params = {}) =>
    (await phone.get(`${path}?${new URLSearchParams(params)}`)).body;
  return {
    phone,
    get,
    kpi: (params?: Params) => get(`${DATA}/kpi`, params),
    list: (params: Params = {}) => get(`${DATA}/submissions`, { ...FIRST_PAGE, ...params }),
    /** Without the header. No seeded cell holds a line break. */
    lines: async (path: string, params?: Params): Promise<string[]> =>
      (await get(path, params)).split('\r\n').slice(1, -1),
    // The id is encoded because it becomes one segment of the path. The status alone tells whether
    // the decision was taken.
    decide: async ({ va_sid }: Interview, decision: string) =>
      (await phone.post(`${DATA}/submissions/${encodeURIComponent(va_sid)}/${decision}`)).status,
  };
}

/**
 * Interviews that have no odk record are passed over, so the condition may read its fields without
 * a check. The result keeps the order of the state's map.
 */
const withOdk = (server: PracticeServer, wanted: (odk: NonNullable<Interview['odk']>) => unknown) =>
  [...server.state.interviews.values()].filter(({ odk }) => odk && wanted(odk));

// Signing in once is enough for the whole block, as its tests only send GET requests afterwards
// and leave no change behind for the next one.
describe('cards, list, panels and exports agree', async () => {
  const office = await officeOf(createPracticeServer({ deaths: 60 }));
  // Gives the UTC day as YYYY-MM-DD, counted back from the real clock, so the date filters move
  // along with the day on which the tests run.
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);

  test.each<Params>([
    {},
    { project: 'RIVER,PLAINS', site: 'R2,P1' },
    { date_from: daysAgo(12), date_to: daysAgo(3), gender: 'Female' },
    { odk_status: 'hasIssues' },
    { smartva: 'missing', age_group: '50_64y' },
    { odk_sync: 'all', workflow: 'coded' },
    { workflow: 'consent_refused' },
  ])('for %j', async (filters) => {
    const [kpi, list] = [await office.kpi(filters), await office.list(filters)];
    // Without this, a filter that finds nothing would let the comparisons below pass with 0 on
    // both sides.
    expect(list.total).toBeGreaterThan(0);
    const demographics = await office.get('/analytics/demographics', filters);
    // Five separate ways to count the same submissions: the card, the workflow states, the sites,
    // the age bands and the sexes. A submission that falls into no group, or into two, makes one
    // of the sums differ from the list's total.
    expect([
      kpi.total_submissions,
      sum(Object.values(kpi.workflow_counts)),
      sumOf((await office.get(`${DATA}/project-site-submissions`, filters)).stats, 'total_submissions'),
      sumOf(demographics.age_bands, 'count'),
      sumOf(demographics.sex, 'count'),
    ]).toEqual(Array(5).fill(list.total));
    // The id is the first column of this export, so the text before the first comma is enough.
    // Both sides are sorted because the download does not follow the sort order of the list.
    const exported = await office.lines(`${DATA}/${EXPORT_KINDS.data}`, filters);
    expect(exported.map((line) => line.split(',')[0]).sort()).toEqual(
      list.data.map((row: Params) => row.va_sid).sort(),
    );

    // Each card must show the total that the list gives once the card's own filter is added.
    for (const { count, filter = {} } of CARDS) {
      // Spreading the card's filter would replace a filter of the same key instead of narrowing it
      // further. With workflow already set to 'coded', a card that filters by workflow would be
      // compared with a different selection, so it is passed over.
      if (Object.keys(filter).some((key) => key in filters)) continue;
      // The card's name stands on both sides so that a failure says which card is wrong.
      expect([count, kpi[count]]).toEqual([count, (await office.list({ ...filters, ...filter })).total]);
    }
    // Each refused submission has exactly one reason, so the reasons must add up to the card.
    expect(sum(Object.values(kpi.not_analysable_by_reason))).toBe(kpi.not_analysable_submissions);
    expect(await office.lines(`${DATA}/${EXPORT_KINDS.coded_cod_snapshot}`, filters)).toHaveLength(
      kpi.coded_submissions,
    );
    // cumulative_total covers all coded cases under the filters, not just those of the last seven
    // days, so its sum can equal the card.
    expect(sumOf((await office.get(`${DATA}/coder-daily-stats`, filters)).rows, 'cumulative_total')).toBe(
      kpi.coded_submissions,
    );
  });

  test('with the cause tables and the SmartVA exports', async () => {
    const shared = { gender: 'male', date_from: daysAgo(10) };
    const filters = { ...shared, project: 'PLAINS' };
    const { coded_submissions, total_submissions } = await office.kpi(filters);
    // The cause tables name their project parameter project_id, where the data-management paths
    // call it project. Hence the shared filters are spread into two objects.
    const causes = { ...shared, project_id: 'PLAINS', scheme_code: 'BROAD' };
    const { data, summary } = await office.get('/cod-buckets/aggregates', causes);
    expect(coded_submissions).toBeGreaterThan(0);
    // The filter keeps male cases only, so male_count must account for all of them. Causes that
    // the scheme does not hold are added to the matched ones, since they are coded cases too.
    expect([
      summary.matched_total + sumOf(summary.unmatched_by_age_scope, 'unmatched_count'),
      sumOf(data, 'male_count'),
      sumOf(summary.first_level_counts, 'coded_count'),
      sumOf(summary.age_sex_distribution, 'total_count'),
      (await office.lines('/cod-buckets/export.csv', causes)).length,
    ]).toEqual(Array(5).fill(coded_submissions));

    const scored = (await office.list({ ...filters, smartva: 'available' })).total;
    const lines = async (path: string) => (await office.lines(`${DATA}/${path}`, filters)).length;
    // That export leaves out interviews that were not completed, so the equality also requires
    // every case selected here to be completed.
    expect(await lines(EXPORT_KINDS.smartva_input)).toBe(total_submissions);
    expect([await lines(EXPORT_KINDS.smartva_results), await lines(EXPORT_KINDS.smartva_likelihoods)]).toEqual([
      scored,
      scored,
    ]);
    // The text has the form of a date, but February has no 30th day. The reply must be an error
    // and not the figures of some day in March.
    expect(await office.get('/cod-buckets/aggregates', { date_to: '2026-02-30' })).toEqual({ code: 'invalid_date' });
  });

  test('and the seeds leave no card and no state empty', async () => {
    const kpi = await office.kpi();
    // Lists the cards that stand at 0, so a failure names them.
    expect(CARDS.filter(({ count }) => !kpi[count])).toEqual([]);
    // These two states are the only ones that the seeds may leave without a submission. The result
    // follows the order of WORKFLOW_STATES, and so must this list.
    expect(WORKFLOW_STATES.filter((state) => !kpi.workflow_counts[state])).toEqual([
      'screening_pending',
      'coding_in_progress',
    ]);
  });
});

test('a case counts as soon as it is coded, among the dropped causes if no scheme has its code', async () => {
  const server = createPracticeServer({ deaths: 3 });
  const office = await officeOf(server);
  const before = await office.kpi();
  // Takes a waiting case of one project from the coders' queue. If there were none, the cast would
  // hide it here and allocate would receive undefined.
  const interview = queueOf(server.state, 'coder').find(({ project_id }) => project_id === 'RIVER') as Interview;
  const act = { at: new Date().toISOString(), user_id: PRACTICE.coder.userId, role: 'coder' } as const;
  allocate(interview, act);
  // Coding happens directly on the state, without a request, so the figures below show that they
  // are worked out anew and not remembered from the first call.
  saveFinal(server.state, interview, act, { conclusive_cod: 'QA00.0' });

  // The case must move from one card to the other: one more coded, one fewer pending.
  expect(await office.kpi()).toMatchObject({
    coded_submissions: before.coded_submissions + 1,
    pending_submissions: before.pending_submissions - 1,
  });
  // Overrides the sort field alone; the direction stays 'desc' from FIRST_PAGE, so the latest
  // coding comes first.
  expect((await office.list({ 'sort[0][field]': 'coded_on' })).data[0].va_sid).toBe(interview.va_sid);
  // The code belongs to no scheme, yet the case must not vanish from the cause tables: it is
  // counted among the unmatched.
  expect((await office.get('/cod-buckets/aggregates')).summary.unmatched_icd_breakdown).toMatchObject([
    { icd_code: 'QA00.0', category: 'icd11_not_included_in_scheme', unmatched_count: 1 },
  ]);
});

test('an interviewer gets nothing; a viewer only counts and list of their project, without names', async () => {
  const server = createPracticeServer({ deaths: 40 });
  const changed = withOdk(server, ({ edited }) => edited)[0] as Interview;
  const forViewers = ['kpi', 'filter-options', `submissions?${new URLSearchParams(FIRST_PAGE)}`].map(
    (path) => `${DATA}/${path}`,
  );
  // Paths that a viewer must not read. They include all five downloads, taken from EXPORT_KINDS,
  // so a new kind is covered without a change here.
  const forManagers = [
    ...['coder-daily-stats', 'project-site-submissions', ...Object.values(EXPORT_KINDS)].map(
      (path) => `${DATA}/${path}`,
    ),
    `${DATA}/submissions/${encodeURIComponent(changed.va_sid)}/upstream-change-details`,
    ...['/analytics/demographics', '/cod-buckets/schemes', '/cod-buckets/aggregates', '/cod-buckets/export.csv'],
  ];
  const [interviewer, viewer] = [await officeOf(server, PRACTICE.interviewer), await officeOf(server, PRACTICE.viewer)];
  for (const [office, paths] of [
    [interviewer, [...forViewers, ...forManagers]],
    [viewer, forManagers],
  ] as const) {
    // The path is part of the compared value so that a failure names it.
    for (const path of paths) expect([path, (await office.phone.get(path)).status]).toEqual([path, 403]);
    expect(await office.decide(changed, 'accept-upstream-change')).toBe(403);
    expect((await office.phone.post('/analytics/mv/refresh')).status).toBe(403);
  }

  // The viewer's list is then checked for its scope and for what it gives away, as permission to
  // read it does not extend to names and addresses.
  const { data } = await viewer.list();
  expect(new Set(data.map((row: Params) => row.project_id))).toEqual(new Set(['RIVER']));
  expect(JSON.stringify(data)).not.toMatch(/Namuna|Udaharan|Nidarshan|Misal/);
  expect((await viewer.list({ visit_note: '1' })).data[0].visit_note).toMatchObject({ address: null, redacted: true });
  // A total above 0 would tell the viewer that a name exists, even though the rows leave it out.
  expect((await viewer.list({ search: 'Kiran' })).total).toBe(0);

  // Replaces the stored grants by one that is limited to a single site, then signs in again as
  // that person.
  (server.state.users.get(PRACTICE.dataManager.userId) as User).grants = [
    { project_id: 'RIVER', role: 'data_manager', site_id: 'R2' },
  ];
  const local = await officeOf(server);
  expect((await local.get(`${DATA}/filter-options`)).sites).toEqual([{ project_id: 'RIVER', site_id: 'R2' }]);
  // A case outside the site answers 404, as if it did not exist, and not 403. This relies on the
  // changed case belonging to another site than R2.
  expect(await local.decide(changed, 'accept-upstream-change')).toBe(404);
});

test('an upstream change is accepted or kept once, and a revision request cancelled', async () => {
  const server = createPracticeServer({ deaths: 40 });
  const office = await officeOf(server);
  // Needs at least two edited interviews among the seeds: one whose change is accepted and one
  // whose coding is kept.
  const [accepted, kept] = withOdk(server, ({ edited }) => edited) as [Interview, Interview];
  const requested = withOdk(server, (odk) => odk.revision_requested)[0] as Interview;
  // toMatchObject compares the length of arrays too, so the change must consist of exactly two
  // substantive fields, one that is not substantive and one that differs in formatting alone.
  expect(
    await office.get(`${DATA}/submissions/${encodeURIComponent(accepted.va_sid)}/upstream-change-details`),
  ).toMatchObject({
    changed_fields: [
      { field_id: 'Id10126', previous_value_display: 'No', current_value_display: 'Yes' },
      { field_id: 'Id10476' },
    ],
    non_substantive_changed_fields: [{ field_id: 'Id10481' }],
    formatting_only_changed_fields: [{ field_id: 'Id10057' }],
  });

  // Read before any decision, to show afterwards that rejecting the change left this cause in
  // place.
  const cause = finalCause(kept);
  expect(await office.decide(accepted, 'accept-upstream-change')).toBe(204);
  expect(await office.decide(kept, 'reject-upstream-change')).toBe(204);
  // A decision is final: once the change has been rejected, accepting it is a conflict. The next
  // line gets the same answer for a case that only has a revision request.
  expect(await office.decide(kept, 'accept-upstream-change')).toBe(409);
  expect(await office.decide(requested, 'accept-upstream-change')).toBe(409);
  expect(await office.decide(requested, 'cancel-revision-request')).toBe(204);

  // Accepting sends the case back to the coders without a final cause. Rejecting keeps both its
  // state and its cause. The answer reads 'yes' in both cases.
  expect(
    [accepted, kept].map((one) => [one.workflow_state, finalCause(one), JSON.parse(one.answers_json).Id10126]),
  ).toEqual([
    ['ready_for_coding', null, 'yes'],
    ['reviewer_finalized', cause, 'yes'],
  ]);
  expect(requested.workflow_state).toBe('reviewer_eligible');
  expect((await office.kpi()).revoked_submissions).toBe(0);
});

test('no exported cell runs as a formula', async () => {
  const server = createPracticeServer({ deaths: 3 });
  // Changes the stored user, whose name then turns up in the interviewer or coded_by column of the
  // export.
  const rename = ({ userId }: { userId: string }, name: string) =>
    Object.assign(server.state.users.get(userId) as User, { name });
  rename(PRACTICE.surveyor, '=HYPERLINK("http://x",A1)');
  rename(PRACTICE.coder, ' +1;@SUM(A1)');
  const csv = await (await officeOf(server)).get(`${DATA}/${EXPORT_KINDS.data}`);
  // The name begins with =, so it gets a leading apostrophe. It also holds quotes and a comma, so
  // the cell is wrapped in quotes and those inside are doubled.
  expect(csv).toContain(`,"'=HYPERLINK(""http://x"",A1)",`);
  // Here a space precedes the +, which must not hide it. The semicolon is what makes this cell
  // need quotes.
  expect(csv).toContain(`,"' +1;@SUM(A1)",`);
});
