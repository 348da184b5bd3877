import type { AccessProject, AccessSummary, AccessUnit, SmartVaTarget } from '../model/access';
import {
  accessCapabilities,
  hasInterviewRegistrationAccess,
  intakeContextFromAccess,
  parseAccessSummary,
  parseRegisteredDeathPage,
  readLastChange,
} from './accessSummary';
import { withTrainingCollection } from './training';

const unit = (path: string, selectable = true): AccessUnit => ({
  org_unit_id: path,
  unit_code: path,
  unit_name: path,
  level_code: 'L',
  path,
  roles: ['interviewer'],
  selectable,
  can_code: false,
  is_active: true,
});
const actionUnit = ({ org_unit_id, unit_code, unit_name, path }: AccessUnit) => ({
  org_unit_id,
  unit_code,
  unit_name,
  path,
});

const project = (id: string, change: Partial<AccessProject> = {}): AccessProject => ({
  project_id: id,
  project_name: `Project ${id}`,
  has_tree: true,
  grants: [{ role: 'interviewer', scope: 'project', active: true, source: 'assigned' }],
  sites: [{ site_id: 'S', site_name: 'Site', roles: [] }],
  actions: {
    interview: [{ site_id: 'S', site_name: 'Site', web_intake_mode: 'both', org_units: [actionUnit(unit('a.b'))] }],
    register_death: [],
  },
  units: [unit('a'), unit('a.b'), unit('a.b.c', false), unit('a.bb'), unit('a.b.d')],
  levels: [{ level_code: 'L', level_name: 'Level', depth: 1 }],
  ...change,
});
const summary = (change: Record<string, unknown> = {}): AccessSummary =>
  ({
    user: { user_id: '7', name: 'Asha' },
    is_admin: false,
    roles: [],
    demo_coding: { available: false, project_ids: [] },
    projects: [project('P')],
    ...change,
  }) as AccessSummary;
const target = (org_unit_id: string | null, change = {}): SmartVaTarget => ({
  schema_version: 1,
  site_id: 'S',
  org_unit_id,
  form_id: 'f',
  form_updated_at: '2024-03-05T10:00:00.5+05:30',
  options: { country: 'IND', hiv: true, malaria: true, hce: true, freetext: false },
  options_digest: `sha256:${'0a'.repeat(32)}`,
  ...change,
});
const withGrant = (grant: object) =>
  summary({
    projects: [project('P', { grants: [{ scope: 'project', active: true, source: 'assigned', ...grant } as never] })],
  });
const withTargets = (smartva_targets: SmartVaTarget[], change = {}) =>
  summary({ projects: [project('P', { smartva_targets, ...change })] });
const settings = (value: object) => summary({ projects: [project('P', { settings: value as never })] });

test.each([
  ['plain', summary()],
  ['training null', summary({ training: null })],
  ['no coding scope set', settings({ web_intake_mode: 'off', coding_scope: null })],
  ['interviewer grant without codes', withGrant({ role: 'interviewer' })],
  ['SmartVA for units of the site', withTargets([target('a.b'), target('a.b.d')])],
  ['SmartVA for a site without a tree', withTargets([target(null)], { has_tree: false })],
])('accepted: %s', (_, value) => {
  expect(parseAccessSummary(value)).toBe(value);
});

test.each([
  ['a list', []],
  ['account null', summary({ account: null })],
  ['coding scope missing', settings({ web_intake_mode: 'off' })],
  ['reviewer grant without codes', withGrant({ role: 'reviewer' })],
  ['unit grant without a unit', withGrant({ role: 'interviewer', scope: 'org_unit' })],
  ['tree without units', summary({ projects: [project('P', { units: undefined })] })],
  [
    'an allowed place with intake off',
    summary({
      projects: [
        project('P', {
          actions: {
            register_death: [],
            interview: [{ site_id: 'S', site_name: 'S', web_intake_mode: 'off' as never, org_units: [] }],
          },
        }),
      ],
    }),
  ],
  ['SmartVA twice', withTargets([target('a.b'), target('a.b')])],
  ['SmartVA elsewhere', withTargets([target('a.b', { site_id: 'T' })])],
  ['SmartVA for a unit outside the place', withTargets([target('a.bb')])],
  ['SmartVA for a unit without a tree', withTargets([target('a.b')], { has_tree: false })],
  ['SmartVA without a time zone', withTargets([target('a.b', { form_updated_at: '2024-03-05T10:00:00' })])],
])('refused as a whole: %s', (_, value) => {
  expect(() => parseAccessSummary(value)).toThrow('malformed_response');
});

test('what the user may do anywhere', () => {
  const nothing = {
    intake: false,
    registerDeath: false,
    registeredDeaths: false,
    coding: false,
    reviewing: false,
    supervision: false,
  };
  expect(accessCapabilities(summary({ projects: [] }))).toEqual(nothing);
  const demo = summary({
    projects: [project('P', { supervises_deaths: true })],
    demo_coding: { available: true, project_ids: [] },
    account: { mentor: { member: false, admin_of: [{}] } },
  });
  expect(accessCapabilities(demo)).toEqual({
    ...nothing,
    intake: true,
    coding: true,
    supervision: true,
    mentoring: true,
  });
});

test('units above an allowed one are offered but cannot be chosen', () => {
  const [context] = intakeContextFromAccess(summary());
  expect(context).toMatchObject({ project_name: 'Project P', site_id: 'S', web_intake_mode: 'both' });
  expect(context?.org_units.map(({ path, selectable }) => [path, selectable])).toEqual([
    ['a', false],
    ['a.b', true],
    ['a.b.c', false],
    ['a.b.d', true],
  ]);
  const flat = summary({ projects: [project('P', { has_tree: false, units: undefined })] });
  expect(intakeContextFromAccess(flat)[0]?.org_units).toEqual([{ ...actionUnit(unit('a.b')), selectable: true }]);
});

test('the training project is a place of its own, and one without places is no place', () => {
  const training = { areas: [], pending: false, project_id: 'T', project: project('T'), session_types: [] };
  const access = summary({ training });
  const places = (scope: 'normal' | 'training' | 'all') =>
    intakeContextFromAccess(access, 'interview', scope).map(({ project_id }) => project_id);
  expect([places('normal'), places('training'), places('all')]).toEqual([['P'], ['T'], ['P', 'T']]);
  expect(intakeContextFromAccess(summary(), 'interview', 'training')).toEqual([]);
  expect(hasInterviewRegistrationAccess(access, 'T', 'S', 'a.b.d')).toBe(true);
  expect(hasInterviewRegistrationAccess(access, 'T', 'S', 'a')).toBe(false);
  expect(hasInterviewRegistrationAccess(access, 'T', 'other')).toBe(false);

  const bare = parseAccessSummary(summary({ projects: [], training: { ...training, project: { project_id: 'T' } } }));
  expect(accessCapabilities(withTrainingCollection(bare)).intake).toBe(false);
  expect(intakeContextFromAccess(bare, 'interview', 'all')).toEqual([]);
});

test('a page of registered deaths names each death once', () => {
  const death = { death_id: 'd1', unique_id: 'u1', age_years: null };
  const page = { deaths: [death, { ...death, death_id: 'd2' }], next_cursor: null, more: 1 };
  expect(parseRegisteredDeathPage(page)).toEqual({ deaths: page.deaths, next_cursor: null });
  for (const deaths of [[death, death], [{ ...death, unique_id: ' ' }], [{ ...death, age_years: '3' }]]) {
    expect(() => parseRegisteredDeathPage({ deaths, next_cursor: null })).toThrow('malformed_response');
  }
});

test('the last change of a draft is read as far as it is readable', () => {
  const at = '2024-03-05T10:00:00Z';
  expect(readLastChange({ at, via: 'tablet', by_you: 1, name: '  ', refusal: 'yes' })).toEqual({
    at,
    via: null,
    by_you: null,
    name: null,
    refusal: false,
  });
  expect(readLastChange({ at, via: 'phone', by_you: true, name: 'x'.repeat(200), refusal: true })?.name).toHaveLength(
    128,
  );
  expect(readLastChange({ at: 'soon' })).toBeUndefined();
});
