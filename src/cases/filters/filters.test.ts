import {
  type AdvancedFilter,
  appliedAdvancedChips,
  EMPTY_ADVANCED,
  type FilterableRow,
  matchesAdvanced,
  WITHIN_AREA,
  withinLastDays,
} from './advancedFilter';
import { buildAreaFilter, buildOrgLookup } from './areaFilter';

test.each<[Partial<AdvancedFilter>, FilterableRow, boolean]>([
  [{}, {}, true],
  [{ dodFrom: '2024-03-05' }, { date_of_death: '2024-03-05' }, true],
  [{ dodFrom: '2024-03-05' }, { date_of_death: '2024-03-04' }, false],
  [{ dodFrom: '2024-03-05' }, {}, false],
  [{ dodFrom: '2024-3-5' }, {}, true],
  [{ reportedTo: '2024-03-05' }, { created_at: new Date(2024, 2, 5, 23, 59).toISOString() }, true],
  [{ reportedTo: '2024-03-05' }, { created_at: new Date(2024, 2, 6, 0, 1).toISOString() }, false],
  [{ reportedTo: '2024-03-05' }, { created_at: 'soon' }, false],
  [{ sex: 'female' }, { deceased_sex: 'FEMALE' }, true],
  [{ sex: 'other' }, { deceased_sex: 'm' }, true],
  [{ ageBand: 'lt1' }, { age_years: 0 }, true],
  [{ ageMin: ' 0 ' }, { age_years: null }, false],
  [{ ageBand: '1-14', ageMax: '10' }, { age_years: 11 }, false],
  [{ ageBand: '70+', ageMin: '1000' }, { age_years: 110 }, true],
])('the filter %j on %j gives %s', (filter, row, expected) => {
  expect(matchesAdvanced(row, { ...EMPTY_ADVANCED, ...filter })).toBe(expected);
});

test('each criterion in use has a chip that removes just it', () => {
  const filter = { ...EMPTY_ADVANCED, ageMin: '007', sex: 'other', dodTo: '2024-05-31', reportedFrom: 'May' };
  const chips = appliedAdvancedChips(filter, 'Date reported');
  expect(chips.map(({ label }) => label)).toEqual([
    'Date of death: … – 2024-05-31',
    'Sex: Other/unknown',
    'Age (years): 7 – …',
  ]);
  expect(appliedAdvancedChips({ ...filter, ...chips[1]?.clear }, '').map(({ key }) => key)).toEqual([
    'dod',
    'ageRange',
  ]);
});

test('the last 30 days are today, the 29 before it and the future', () => {
  const within = (day: string) => withinLastDays(day, 30, new Date(2024, 2, 10, 0, 5));
  expect(['2024-02-09', '2024-02-10', '2030-01-01', 'never'].map(within)).toEqual([false, true, true, false]);
});

describe('areas', () => {
  const unit = (path: string, selectable = true) => ({
    org_unit_id: path,
    unit_code: path.split('.').at(-1) ?? '',
    unit_name: `Unit ${path}`,
    path,
    selectable,
  });
  const units = [unit('A', false), unit('A.B'), unit('A.BC'), unit('A.B.C'), unit('A.D')];
  const filterOf = (grants: { active: boolean; role: string; unit_name: string }[] = []) => {
    const projects = [{ project_id: 'P', units, grants }];
    const cases = [
      { id: 'A.B.C', name: '' },
      { id: 'A.BC', name: '' },
      { id: null, name: ' Elsewhere ' },
      { id: null, name: 'sites_in_project_P' },
    ];
    return buildAreaFilter(buildOrgLookup(projects, []), projects, cases);
  };

  test('only units that hold a loaded case are offered', () => {
    expect(filterOf().unitOptions).toEqual(['Unit A.B', 'Unit A.BC', 'Unit A.B.C', 'Elsewhere']);
    expect(filterOf().orgLookup.byId.get('A.B.C')?.breadcrumb).toBe('Unit A › Unit A.B › Unit A.B.C');
  });

  test('an area holds itself and what is below it, not a unit whose code begins alike', () => {
    const inside = (area: string, filter = filterOf()) =>
      units.map(({ path }) => path).filter((id) => filter.unitMatches(area, id, ''));
    expect(inside('Unit A.B')).toEqual(['A.B', 'A.B.C']);
    expect(inside(WITHIN_AREA)).toEqual(['A.B', 'A.B.C']);
    expect(inside(WITHIN_AREA, filterOf([{ active: true, role: 'interviewer', unit_name: 'Unit A.D' }]))).toEqual([
      'A.D',
    ]);
  });
});
