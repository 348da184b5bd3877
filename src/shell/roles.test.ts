/*
 * Pins the rules that turn a user's roles, capabilities and grants into role names, grant lines,
 * project actions, a landing page and data rights. Small builders supply a plain user or grant,
 * and the tests override the fields that a rule reads. Grant lines go through the real translation
 * function, so a changed text fails here just as a changed rule does.
 */
import { t } from '../language/i18n';
import type { AccessGrant, AccessProject } from '../model/access';
import {
  claimFirstHomeLoad,
  dataAccess,
  describeProjectGrants,
  homeLanding,
  type Permissions,
  projectActionItems,
  resetFirstHomeLoad,
  roleCodeOfLabel,
  roleLabelKey,
} from './roles';

/**
 * Being an administrator is separate from the role list, so a test can build one who holds no role
 * at all.
 */
const user = (roles: string[], capabilities: Permissions['capabilities'] = {}, isAdmin = false): Permissions => ({
  access: { is_admin: isAdmin, roles, projects: [] },
  capabilities,
});
/**
 * An active grant on the whole project unless `more`, spread last, says otherwise. `codes` stays
 * unset, which still permits coding: only an explicit false takes it away.
 */
const grant = (role: string, more: Partial<AccessGrant> = {}): AccessGrant => ({
  role,
  scope: 'project',
  active: true,
  source: 'assigned',
  ...more,
});

test('grants read as one line for each role, with the places they are for', () => {
  const sites = [
    { site_id: 's1', site_name: 'North clinic' },
    { site_id: 's2', site_name: 'Sites_In_Project_7' },
  ];
  const unit = (name: string, more: Partial<AccessGrant> = {}) =>
    grant('coder', { scope: 'org_unit', org_unit_id: `u-${name}`, unit_name: name, ...more });
  const lines = (...grants: AccessGrant[]) => describeProjectGrants(grants, sites, t);

  // Active and inactive grants of one role are grouped apart, under the keys coder:1 and coder:0.
  // The first group holds Alpha, Beta and Alpha, and a Set drops the repeat; the second holds
  // Gamma alone and takes the suffix.
  expect(lines(unit('Alpha'), unit('Beta'), unit('Alpha'), unit('Gamma', { active: false }))).toEqual([
    'Coder (Within Area: Alpha, Beta)',
    'Coder (Within Area: Gamma) (pending active form)',
  ]);
  expect(lines(grant('reviewer', { scope: 'project_site', site_id: 's1' }))).toEqual([
    'Reviewer (Within Area: North clinic)',
  ]);
  // A site that stands for all of them, or none at all, makes the whole project.
  for (const site_id of ['s2', '', undefined]) {
    // One grant without a place of its own widens the whole row: its area is undefined, and that
    // outranks the Alpha beside it.
    expect(lines(unit('Alpha'), grant('coder', { scope: 'project_site', site_id }))).toEqual(['Coder (All)']);
  }
  // An unknown role keeps its raw code in a grant line, unlike in roleLabelKey, which falls back
  // to the collaborator's name.
  expect(lines(grant('night_watch'))).toEqual(['night_watch (All)']);
  expect(describeProjectGrants(undefined, undefined, t)).toEqual([]);
});

// Labels are trimmed and lowercased first. Apart from the two viewer names, a label must equal a
// whole code with its underscores read as spaces, so "Supervisor" does not find
// interview_supervisor.
test.each([
  [' VIEWER (with PII) ', 'collaborator_pii'],
  ['viewer', 'collaborator'],
  ['Coding tester', 'coding_tester'],
  ['Supervisor', null],
])('the role that lists call "%s"', (label, code) => {
  expect(roleCodeOfLabel(label)).toBe(code);
});

test('a role that the app does not know is named like the one with the fewest rights', () => {
  // toString is inherited by plain objects, so a bare lookup would find it; the own-property check
  // makes it unknown.
  expect([roleLabelKey('coder'), roleLabelKey('night_watch'), roleLabelKey('toString')]).toEqual([
    'role_coder',
    'role_collaborator',
    'role_collaborator',
  ]);
});

test('a project offers what its contexts and grants allow', () => {
  const context = { site_id: 's1', site_name: 'S', web_intake_mode: 'both' as const, org_units: [] };
  // The base project offers nothing, so a key in the result comes from what the test passes in.
  const keys = (project: Partial<AccessProject>, roles: string[] = []) =>
    projectActionItems(
      { project_id: 'P', has_tree: false, actions: { interview: [], register_death: [] }, grants: [], ...project },
      roles,
    ).map(({ key }) => key);
  const both = { interview: [context], register_death: [context] };

  expect(keys({ actions: both, has_tree: true })).toEqual(['registerDeath', 'collection', 'organization']);
  // The list of one's own registered deaths is offered only to those who register without
  // interviewing, which is why it is absent above.
  expect(keys({ actions: { ...both, interview: [] } })).toEqual(['registerDeath', 'myRegisteredDeaths']);
  expect(keys({ grants: [grant('coder', { codes: false }), grant('reviewer')] })).toEqual(['reviewing']);
  const sitePi = (scope: AccessGrant['scope']) => ({ grants: [grant('site_pi', { scope })] });
  // Supervision needs both a supervising grant and a fitting role of the user. A site_pi grant
  // supervises only at org_unit scope, so this case fails on the grant and the last one on the
  // roles.
  expect(keys(sitePi('project'), ['interview_supervisor'])).toEqual([]);
  expect(keys(sitePi('org_unit'), ['interview_supervisor'])).toEqual(['supervision']);
  expect(keys(sitePi('org_unit'))).toEqual([]);
});

// A remembered page counts only while it is among the user's pages; otherwise the first of them
// wins. '/area/' is read as '/statistics' beforehand, which a collaborator may open and a coder
// alone may not.
test.each<[string, Permissions, string | undefined, string | undefined]>([
  ['the page visited last', user(['coder', 'reviewer']), '/reviewing', '/reviewing'],
  ['the first page of the role, when the last one is no longer theirs', user(['coder']), '/mentoring', '/coding'],
  ['statistics for the server page about areas', user(['coder', 'collaborator']), '/area/', '/statistics'],
  ['a role page when statistics are not theirs', user(['coder']), '/area/', '/coding'],
  ['deaths for a supervisor', user([], { supervision: true }), undefined, '/death-registration'],
  ['nowhere without any role', user([]), '/coding', undefined],
])('home is %s', (_, permissions, last, landing) => {
  expect(homeLanding(permissions, last)).toBe(landing);
});

test('who sees data, and whose names', () => {
  const rights = (...args: Parameters<typeof user>) => {
    const { allowed, manage, redacted } = dataAccess(user(...args));
    return [allowed && 'allowed', manage && 'manage', redacted && 'redacted'].filter(Boolean).join(' ');
  };
  expect([
    rights(['collaborator']),
    rights(['collaborator_pii']),
    rights(['data_manager']),
    rights(['interview_supervisor']),
    rights([], {}, true),
  ]).toEqual(['allowed redacted', 'allowed', 'allowed manage', 'redacted', 'allowed manage']);
});

test('without browser storage every visit is the first', () => {
  // With storage, the first claim would leave a mark and the second would return false. Here the
  // fallback answers true both times.
  expect([claimFirstHomeLoad('u'), claimFirstHomeLoad('u')]).toEqual([true, true]);
  expect(resetFirstHomeLoad).not.toThrow();
});
