import {
  ageKey,
  buildTree,
  type CauseNode,
  causesApiParams,
  causesPatch,
  parseCausesQuery,
  scopeSections,
  topCausesFor,
} from './causesQuery';
import {
  applyCard,
  countApiParams,
  dataRouteForLink,
  exportApiParams,
  listApiParams,
  parseDataQuery,
  queryParams,
  sortBy,
  visibleColumns,
} from './dataQuery';
import { dmExportUrl, dmQuery } from './dataRequests';
import { CARDS, type DataCard } from './dataVocabulary';

const codes = (count: number) => Array.from({ length: count }, (_, at) => `S${at}`).join(',');

describe('the overview in the address', () => {
  test.each([
    [{}, {}],
    [
      { project: ' A , ,B', site: codes(20) },
      { project: 'A,B', site: codes(20) },
    ],
    [{ project: 'A,B;C', site: codes(21), org_unit: 'u'.repeat(65), visit_note: 'true' }, {}],
    [{ search: 'x'.repeat(250) }, { search: 'x'.repeat(200) }],
    [{ date_from: '2026-13-45', date_to: '2026-1-05' }, { date_from: '2026-13-45' }],
    [{ odk_sync: 'ALL', workflow: ['coded', 'pending_coding'] }, { workflow: 'coded' }],
    [{ page: '2.9', size: '30' }, { page: '2' }],
    [
      { page: '999999', size: '100' },
      { page: '100000', size: '100' },
    ],
    [{ page: '-3', sort_field: 'name', sort_dir: 'asc' }, {}],
    [
      { sort_field: 'coded_by', sort_dir: 'ASC' },
      { sort_field: 'coded_by', sort_dir: 'asc' },
    ],
  ])('%j is written back as %j', (address, written) => {
    expect(queryParams(parseDataQuery(address))).toEqual(written);
  });

  test('a redacted viewer can neither sort by coder nor choose a column of names', () => {
    expect(queryParams(parseDataQuery({ sort_field: 'coded_by', sort_dir: 'asc' }, true))).toEqual({});
    expect(visibleColumns(true, { coded_by: true, va_data_collector: true }).filter(({ staff }) => staff)).toEqual([]);
  });

  test('list, counts and exports each take their own filters, and always the sync state', () => {
    const query = parseDataQuery({ search: 'Dr K', site: 'A,B', visit_note: '1', org_unit: 'u1' });
    expect(dmQuery(listApiParams(query))).toBe(
      '?search=Dr+K&site=A%2CB&odk_sync=in_sync&visit_note=1&org_unit=u1&page=1&size=25' +
        '&sort%5B0%5D%5Bfield%5D=va_submission_date&sort%5B0%5D%5Bdir%5D=desc',
    );
    expect(dmQuery(countApiParams(query.filters))).toBe('?site=A%2CB&odk_sync=in_sync');
    expect(dmExportUrl('data', exportApiParams(query.filters))).toBe(
      '/api/v1/data-management/submissions/export.csv?search=Dr+K&site=A%2CB&odk_sync=in_sync',
    );
  });

  test('sorting flips the same field, starts dates with the newest and returns to the first page', () => {
    const query = parseDataQuery({ sort_field: 'site_id', sort_dir: 'asc', page: '4', selected_sid: 's' });
    expect((['site_id', 'coded_on', 'project_id'] as const).map((field) => queryParams(sortBy(query, field)))).toEqual([
      { sort_field: 'site_id', sort_dir: 'desc' },
      { sort_field: 'coded_on', sort_dir: 'desc' },
      { sort_field: 'project_id', sort_dir: 'asc' },
    ]);
  });

  test('a card that is pressed again returns its filter to the default', () => {
    const card = CARDS.find(({ key }) => key === 'missingOdk') as DataCard;
    const pressed = applyCard(parseDataQuery({}), card);
    expect([pressed, applyCard(pressed, card)].map(({ filters }) => filters.odk_sync)).toEqual([
      'missing_in_odk',
      'in_sync',
    ]);
  });

  test.each([
    ['/data-management/?workflow=coded&page=3', { workflow: 'coded' }],
    ['/data-management', {}],
    ['/data-management/view/s1', undefined],
    ['//elsewhere.example/data-management', undefined],
  ])('the link %s gives the filters %j', (link, filters) => {
    expect(dataRouteForLink(link)).toEqual(filters);
  });
});

describe('the causes', () => {
  test('read the shared keys by their own rules, and never send the age', () => {
    const address = { project: 'A,B', site: 'S1', gender: 'not known', date_from: '1/2/2026', age: 'child' };
    expect(causesApiParams(parseCausesQuery(address))).toEqual({ site_id: 'S1', date_from: '1/2/2026' });
  });

  test.each([
    [{ age: 'child' }, { age: 'child' }],
    [{ project: 'C' }, { project: 'C', site: undefined }],
  ])("the choice %j leaves the overview's other filters alone", (choice, patch) => {
    const shown = parseCausesQuery({ project: 'A,B', site: 'S1,S2', gender: 'not known' });
    expect(causesPatch({ ...shown, ...choice }, shown)).toStrictEqual(patch);
  });

  test('an age that has no list shows all ages, one with an empty list nothing', () => {
    const top_causes = [{ rank: 1, display_label: 'Stroke', coded_count: 1, percent: 100 }];
    const summary = { top_causes, top_causes_by_age: { child: [] } };
    expect([topCausesFor(summary, 'adult'), topCausesFor(summary, 'child')]).toEqual([top_causes, []]);
    expect(ageKey('adult', [{ key: 'child' }])).toBe('all');
  });

  test('the tree sums upwards and keeps subcategories and leaves in the order of the rows', () => {
    const lines = (nodes: CauseNode[]): string[] =>
      nodes.flatMap((node) => [`${node.key} ${node.label} ${node.male}/${node.total}`, ...lines(node.children)]);
    const tree = buildTree([
      { bucket_category: 'A', bucket_subcategory: 'x', bucket_field: 'one', male_count: 1, coded_count: 2 },
      { bucket_category: ' ', bucket_subcategory: ' ' },
      { bucket_category: 'A ', bucket_subcategory: '', bucket_field: 'x', coded_count: 3 },
      { bucket_category: 'A', bucket_subcategory: 'x', bucket_field: 'one', male_count: 4, coded_count: 4 },
    ]);
    expect(lines(tree)).toEqual([
      ...['A A 5/9', 'A/x x 5/6', 'A/x/0 one 1/2', 'A/x/1 one 4/4', 'A/1 x 0/3'],
      ...['Unknown Unknown 0/0', 'Unknown/Unknown Unknown 0/0', 'Unknown/Unknown/0 Unknown 0/0'],
    ]);
  });

  test('sections begin with the deaths without a scope; order 0 comes last, and unmatched deaths alone make one', () => {
    const sections = scopeSections({
      data: [
        { age_scope: 'zero', age_scope_sort_order: 0, coded_count: 1 },
        { age_scope: 7, age_scope_label: 'Child', age_scope_sort_order: '2', coded_count: 2 },
        { age_scope_sort_order: 50, coded_count: 3 },
      ],
      summary: {
        unmatched_by_age_scope: [
          { age_scope: 'a', age_scope_label: 'Adult', age_scope_sort_order: 2, unmatched_count: 4 },
        ],
        unmatched_icd_breakdown: [{ age_scope: '7' }],
      },
    });
    expect(sections.map(({ label, total, unmatched, dropped }) => [label, total, unmatched, dropped.length])).toEqual([
      ['All ages', 3, 0, 0],
      ['Adult', 0, 4, 0],
      ['Child', 2, 0, 1],
      ['zero', 1, 0, 0],
    ]);
  });
});
