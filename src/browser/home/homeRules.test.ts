import { t } from '../../language/i18n';
import type { AccessProject } from '../../model/access';
import type { Permissions } from '../../shell/roles';
import { type HomeBlocks, projectSubline, quickLinks, roleBlocks } from './homeRules';

test.each<[HomeBlocks, string, number[]]>([
  [{ interviewer: { drafts_in_progress: 0, needing_visit: 4 } }, 'homeCtaStartInterview', [0, 4]],
  [{ interviewer: { drafts_in_progress: 1, needing_visit: 4 } }, 'homeCtaResumeDraft', [1, 4]],
  [{ coder: { ready: 2 } }, 'homeCtaCodeNext', [2, 0, 0]],
  [{ coder: { ready: 2, completed: 5, practice: true } }, 'homeCtaPracticeNext', [2]],
])('the counts %j lead on with %s', (blocks, ctaKey, values) => {
  const shown = roleBlocks(blocks, () => {}).map(({ cta, metrics }) => [cta, metrics.map(({ value }) => value)]);
  expect(shown).toEqual([[t(ctaKey), values]]);
});

test('a block names up to three projects in which the role is in force', () => {
  const project = (project_name: string, role = 'coder', active = true) =>
    ({ project_name, grants: [{ role, active }] }) as AccessProject;
  const projects = [project('A'), project('B', 'reviewer'), project('C', 'coder', false), project('D'), project('E')];
  expect(projectSubline(projects, ['coder'])).toBe('A · D · E');
  expect(projectSubline([...projects, project('F')], ['coder'])).toBe(t('homeProjectsCount', { count: 4 }));
});

test.each([
  [{ roles: ['collaborator'] }, {}, '/data'],
  [{ roles: ['project_pi', 'site_pi'] }, {}, '/sitepi/'],
  [{ is_admin: true }, {}, '/data /admin/ /mentoring /people-roles'],
  [{ is_admin: true, roles: ['data_manager'] }, { mentoring: true as const }, '/admin/ /people-roles'],
])('the access %j with %j has the quick links %s', (access, capabilities, expected) => {
  const user: Permissions = { access: { is_admin: false, roles: [], projects: [], ...access }, capabilities };
  expect(quickLinks(user).map(({ path }) => path)).toEqual(expected.split(' '));
});
