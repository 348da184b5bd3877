import type { AccessUnit } from '../../model/access';
import type { ProjectUnits, ReferenceProject } from '../../model/referenceData';
import { draftSyncDefaults, registersDeaths, startsDirectly, targetsFrom } from './interviewTargets';

const project: ReferenceProject = {
  project_id: 'p1',
  project_name: 'River',
  web_intake_mode: 'direct',
  sites: [
    { project_id: 'p1', site_id: 's1', site_name: 'Ferry' },
    { project_id: 'p1', site_id: 's2', web_intake_mode: 'death_register' },
  ],
  form_options: {},
  prefill_policy: {},
};
const unit = (org_unit_id: string, more: Partial<AccessUnit> = {}): AccessUnit => ({
  org_unit_id,
  unit_code: org_unit_id,
  unit_name: `Unit ${org_unit_id}`,
  path: org_unit_id,
  level_code: 'block',
  roles: [],
  selectable: true,
  can_code: false,
  is_active: true,
  ...more,
});
const level = { level_code: 'block', level_name: 'Block', depth: 0 };

test('interviews start at sites, or at the units of a project that has them', () => {
  const flat: ProjectUnits = { scoped: false, levels: [], units: [] };
  expect(targetsFrom(project, flat).map(({ key, label }) => [key, label])).toEqual([
    ['p1:s1', 'Ferry'],
    ['p1:s2', 's2'],
  ]);
  const units = [unit('a'), unit('b', { selectable: false }), unit('c', { is_active: false })];
  const targets = targetsFrom(
    { ...project, sites: project.sites.slice(0, 1) },
    { scoped: true, levels: [level], units },
  );
  expect(targets).toEqual([
    {
      key: 'p1:s1:a',
      label: 'Ferry · Unit a',
      projectId: 'p1',
      siteId: 's1',
      orgUnitId: 'a',
      siteName: 'Ferry',
      unitName: 'Unit a',
    },
  ]);
  expect(targetsFrom(project, { scoped: true, levels: [level], units: units.slice(1) })).toEqual([]);
  expect(targetsFrom(undefined, flat)).toEqual([]);
});

test('a site’s own way of intake counts before the project’s', () => {
  const ways = (siteId?: string) => [startsDirectly(project, siteId), registersDeaths(project, siteId)];
  expect([ways(), ways('s1'), ways('s2'), ways('s3')]).toEqual([
    [true, true],
    [true, false],
    [false, true],
    [false, false],
  ]);
  expect(startsDirectly(undefined)).toBe(false);
});

test('a new interview begins in the first section of the project’s questionnaire', async () => {
  expect((await draftSyncDefaults(project)).currentSection).toBeTruthy();
  const form_options = { form_types: [{ instrument_code: 'OTHER', is_default: true }] };
  await expect(draftSyncDefaults({ form_options })).rejects.toThrow('instrument_incompatible');
});
