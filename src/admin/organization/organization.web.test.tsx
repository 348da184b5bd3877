/*
 * Checks how a project's units become a tree with inherited roles, how null lists in a reply are
 * read, and how units open and close. The tree tests run the nodes through `outline`, so a whole
 * tree can be compared as one string. The hook test keeps its requests pending in an array and
 * settles them by index, so the order of the `toggle` calls decides which reply belongs to which
 * unit.
 */
import { act, renderHook } from '@testing-library/react';
import { ApiError } from '../../model/errors';
import type { Transport } from '../adminRequest';
import { getMyOrganization, type OrgProject, type OrgUnit } from './api';
import { type OrgNode, orgNodes, roleSummary } from './orgModel';
import { useOpenedUnits } from './useOpenedUnits';

/**
 * Null and undefined differ here: `unit('state', null)` carries a null parent, while
 * `unit('block')` has no parent key at all.
 */
const unit = (id: string, parent?: string | null): OrgUnit => ({
  org_unit_id: id,
  unit_name: id,
  ...(parent !== undefined && { parent_org_unit_id: parent }),
});

/** "name<where its inherited roles come from>(children)" */
const outline = (nodes: OrgNode[]): string =>
  nodes
    .map(({ unit, via, children }) => {
      const from = via.map((held) => `<${held.unit ?? 'project'}>`).join('');
      return unit.unit_name + from + (children.length > 0 ? `(${outline(children)})` : '');
    })
    .join(' ');

// A parent that is not in the project, or the unit itself as parent, makes `block` a root beside
// `state`, still with the project's role. With no parent key it lands under `north`, and no
// origins are expected anywhere.
test.each([
  ['north', 'state<project>(south<project> north<project>(block<project><north>))'],
  ['unknown', 'state<project>(south<project> north<project>) block<project>'],
  ['block', 'state<project>(south<project> north<project>) block<project>'],
  [undefined, 'state(south north(block))'],
])('with the parent %s the tree is %s', (parent, expected) => {
  // With `reviewer` on the project and `coder` on `north`, a unit below `north` inherits from two
  // places, hence `block<project><north>`. `north` shows only `<project>`, as its own role is not
  // inherited.
  const project: OrgProject = {
    project_id: 'P',
    project_name: 'P',
    my_positions: { project_roles: ['reviewer'] },
    my_units: [{ org_unit_id: 'north', unit_name: 'north', level_name: 'District', roles: [{ role: 'coder' }] }],
    above: [unit('state', null)],
    my_level: [unit('south', 'state'), unit('north', 'state')],
    below: [unit('block', parent)],
  };
  expect(outline(orgNodes(project, new Map()))).toBe(expected);
});

test('null reads as no list, but for a parent as the top', async () => {
  const lists = { my_units: null, my_level: null, my_positions: { project_roles: null, sites: null } };
  // `coast` comes in the `below` list, yet its null parent puts it at the top beside `state`.
  const units = { above: [unit('state', null)], below: [unit('north', 'state'), unit('coast', null)] };
  const projects = await getMyOrganization(async () => ({ projects: [{ project_id: 'P', ...lists, ...units }] }));
  expect(projects.map((project) => outline(orgNodes(project, new Map())))).toEqual(['state(north) coast']);
  expect(projects.flatMap(roleSummary)).toEqual([]);
});

test('closing a unit forgets what was opened under it, and a refused unit can be tried again', async () => {
  // Filled in request order: 0 is `north`, 1 is `block`, 2 and 3 are the two tries of `south`.
  // Closing a unit adds no entry.
  const waiting: { resolve: (reply: Awaited<ReturnType<Transport>>) => void; reject: (error: Error) => void }[] = [];
  const { result } = renderHook(() =>
    useOpenedUnits(() => new Promise((resolve, reject) => waiting.push({ resolve, reject }))),
  );
  const toggle = (id: string) => act(() => void result.current.toggle(id));

  toggle('north');
  await act(async () => waiting[0]?.resolve({ children: [unit('block')] }));
  toggle('block');
  toggle('north');
  // `block` was dropped along with `north` while its reply was pending, so this late reply must
  // not bring it back.
  await act(async () => waiting[1]?.resolve({ people: [] }));
  expect(result.current.opened.size).toBe(0);

  toggle('south');
  await act(async () => waiting[2]?.reject(new ApiError(404)));
  expect(result.current.opened.get('south')?.error).toBe('You cannot open this unit.');
  // A unit that ended in an error does not count as open, so this press sends a new request
  // instead of closing it.
  toggle('south');
  // The page of a proxy while the server restarts.
  await act(async () => waiting[3]?.reject(new ApiError(404, 'redirected_response')));
  expect(result.current.opened.get('south')?.error).toMatch(/^The server is unavailable/);
});
