import { activeFilterCount, filtersFromSearch, filtersToSearch, offeredPlaces, usersQuery } from './userFilterModel';
import { enrolmentProjects, primaryUnit, signInQrCandidate } from './userRecords';
import { formatCountdown } from './userTexts';

test.each([
  ['', '', 'status=active', 0],
  ['?role=coder&status=bogus&page=3', 'role=coder', 'role=coder&status=active', 1],
  ['?status=all&q=+a+b+', 'q=a+b&status=all', 'q=a+b', 1],
  [`?q=${'x'.repeat(100)}`, `q=${'x'.repeat(64)}`, `q=${'x'.repeat(64)}&status=active`, 0],
  ['?created_from=2024-1-05&created_to=2024-13-40', 'created_to=2024-13-40', 'status=active&created_to=2024-13-40', 1],
])('the address "%s" is written back as "%s" and asks for "%s"', (opened, written, asked, count) => {
  const filters = filtersFromSearch(opened);
  expect(filtersToSearch(filters)).toBe(written);
  expect(usersQuery(filters, 50)).toBe(`/api/v1/users?${asked}&limit=50&offset=50`);
  expect(activeFilterCount(filters)).toBe(count);
});

test('the chosen place comes first whatever the search, and twenty are offered at most', () => {
  const places = ['East', 'North Block', 'Manor Ward', 'West'].map((key) => ({ key }));
  expect(offeredPlaces(places, 'West', ' NOR ', ({ key }) => key)).toEqual([places[3], places[1], places[2]]);
  expect(offeredPlaces(Array(50).fill({ key: 'a' }), '', '', () => '')).toHaveLength(20);
});

test.each<[string[], projects: string, qr: boolean, place: string]>([
  [[], '', false, 'fallback'],
  [['coder A', 'interviewer B'], 'A B', true, 'A'],
  [['interviewer A', 'coder B', 'reviewer B'], 'A B', false, 'B'],
  [['project_pi A'], '', false, 'fallback'],
])('an account with %j', (held, projects, qr, place) => {
  const grants = held
    .map((text) => text.split(' '))
    .map(([role = '', at = '']) => ({ role, project_id: at, unit: at }));
  expect(
    enrolmentProjects({ grants })
      .map(({ project_name }) => project_name)
      .join(' '),
  ).toBe(projects);
  expect(signInQrCandidate({ active: true, grants })).toBe(qr);
  expect(primaryUnit({ grants }, 'fallback')).toBe(place);
});

test('the countdown pads minutes and seconds only', () => {
  expect([21_600, 3599, 7].map(formatCountdown)).toEqual(['6:00:00', '0:59:59', '0:00:07']);
});
