/*
 * Checks how places become the picker's groups of rows, how a search narrows them and when the
 * last place is offered again. Two builders make targets for whole sites and for units within
 * them. Most checks then go through pickerModel, some with a chain lookup that adds the units
 * above a place.
 */
import { chainLookup, pickerModel, recentTarget, rowLabel, type SiteTarget } from './sitePicker';

const site = (siteId: string, siteName = siteId): SiteTarget => ({
  ...{ key: siteId, label: `label of ${siteId}`, projectId: 'P', siteId, siteName },
});
/**
 * Starts from the site and replaces its key, but keeps its label, which therefore still names the
 * site.
 */
const unit = (orgUnitId: string, unitName: string, siteId = 'A'): SiteTarget => ({
  ...site(siteId, `Site ${siteId}`),
  ...{ key: `${siteId}:${orgUnitId}`, orgUnitId, unitName },
});
/**
 * Reduces the model to one array per group, the title first and then the labels of its rows.
 */
const labels = (targets: SiteTarget[], search?: string) =>
  pickerModel(targets, search).groups.map(({ title, rows }) => [title, ...rows.map(({ label }) => label)]);

test("the server's own names for places are hidden while others exist", () => {
  // The blank in front and the capitals do not keep the name from being recognised as a
  // placeholder.
  const placeholder = site('A', ' SITES_IN_PROJECT_7');
  const model = pickerModel([placeholder, site('B', 'Hospital')]);
  expect(model).toMatchObject({
    headers: false,
    total: 1,
    groups: [{ title: undefined, rows: [{ label: 'Hospital' }] }],
  });
  // Nothing is hidden here. The placeholder and the unit with an empty name both fall back to
  // their target's label.
  expect(labels([placeholder, unit('u', '')])).toEqual([[undefined, 'label of A', 'label of A']]);
  expect(rowLabel(site('C', '  '))).toBe('  ');
});

test('places are grouped by site, in the order in which the sites first come', () => {
  const targets = [unit('1', 'North'), unit('2', 'South', 'B'), unit('3', 'West')];
  expect(labels(targets)).toEqual([
    ['Site A', 'North', 'West'],
    ['Site B', 'South'],
  ]);
  // The words are matched one by one, and against different names: site comes from the site's
  // name, west from the unit's.
  expect(labels(targets, 'site west')).toEqual([['Site A', 'West']]);
  // Headers and total describe all targets, not just those found, so they hold even without a
  // match.
  expect(pickerModel(targets, 'nowhere')).toEqual({ groups: [], headers: true, total: 3 });
});

test('a unit is shown, and found, with the units above it', () => {
  // The path lists unit codes from the top down to the unit itself. Above the village stand a
  // placeholder and a unit without a name, above the ward a code that no unit has; all three are
  // passed over, which leaves the district.
  const units = [
    { org_unit_id: 'd', unit_code: 'D', unit_name: 'District', path: 'D' },
    { org_unit_id: 'hidden', unit_code: 'S', unit_name: 'sites_in_project_1', path: 'D.S' },
    { org_unit_id: 'b', unit_code: 'B', unit_name: '', path: 'D.S.B' },
    { org_unit_id: 'v', unit_code: 'V', unit_name: 'Village', path: 'D.S.B.V' },
    { org_unit_id: 'w', unit_code: 'W', unit_name: 'Ward', path: 'D.missing.W' },
  ];
  const chainOf = chainLookup([{ projectId: 'P', units }, { projectId: 'Q' }]);
  const targets = [unit('v', 'Village'), unit('w', 'Ward'), unit('d', 'District')];
  const details = (search = '') =>
    pickerModel(targets, search, chainOf).groups.flatMap(({ rows }) => rows.map(({ detail }) => detail));
  expect(details()).toEqual(['District', 'District', undefined]);
  // Two are found by the unit above them, the district by its own name.
  expect(details('district')).toHaveLength(3);
  // Units are looked up within the target's own project, and project Q came without units.
  expect(chainOf({ ...unit('v', 'Village'), projectId: 'Q' })).toBeUndefined();
  expect(chainOf(site('A'))).toBeUndefined();
});

test('the place last used is offered again only if it is exactly that place', () => {
  // A null unit and a missing one both mean the whole site.
  const whole = { ...site('A'), orgUnitId: null };
  const targets = [unit('1', 'North'), whole];
  expect(recentTarget(targets, { siteId: 'A' })).toBe(whole);
  expect(recentTarget(targets, { siteId: 'A', orgUnitId: '1' })).toBe(targets[0]);
  // An unknown unit does not fall back to its site, though that site is on offer.
  expect(recentTarget(targets, { siteId: 'A', orgUnitId: '2' })).toBeUndefined();
  expect(recentTarget(targets, undefined)).toBeUndefined();
});
