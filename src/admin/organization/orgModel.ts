/** The rules of the organisation tree: which unit stands where, in which colour, and which roles reach it. */
import { t } from '../../language/i18n';
import type { HeldRole, OrgProject, OrgUnit, UnitPeople } from './api';

export interface OpenedUnit {
  loading: boolean;
  /** A unit with an error counts as closed; one that still loads as open. */
  error: string;
  detail?: UnitPeople;
}
export type OpenedUnits = ReadonlyMap<string, OpenedUnit>;

export const isOpen = (entry: OpenedUnit | undefined): boolean => !!entry && !entry.error;
const childrenOf = (opened: OpenedUnits, unitId: string) => opened.get(unitId)?.detail?.children ?? [];

export function dropUnitAndBelow(opened: OpenedUnits, unitId: string): OpenedUnits {
  const left = new Map(opened);
  const stack = [unitId];
  for (let id = stack.pop(); id !== undefined; id = stack.pop()) {
    stack.push(...childrenOf(left, id).map((child) => child.org_unit_id));
    left.delete(id);
  }
  return left;
}

/** Each level's index into the chart palette, by first appearance. */
export const levelTints = (names: readonly (string | undefined)[]): Map<string | undefined, number> =>
  new Map([...new Set(names.filter(Boolean))].map((name, index) => [name, index]));

export function levelNames({ above = [], my_units = [], below = [] }: OrgProject, opened: OpenedUnits) {
  // A set grows while it is walked, which makes the walk breadth-first.
  const lower = new Set(below);
  for (const unit of lower) for (const child of childrenOf(opened, unit.org_unit_id)) lower.add(child);
  return [...above, ...my_units, ...lower].map((unit) => unit.level_name);
}

/** Roles held higher up: at a unit, or without one for the whole project. */
export interface ViaRole {
  roles: HeldRole[];
  unit?: string;
}

export interface OrgNode {
  unit: OrgUnit;
  title: string;
  level: string | undefined;
  /** The person's roles, if this is one of their own units. */
  own?: HeldRole[] | undefined;
  via: ViaRole[];
  /** Its people and sub-units are fetched when it is opened. */
  lazy: boolean;
  children: OrgNode[];
}

export const asRoles = (codes: readonly string[] = []): HeldRole[] => codes.map((role) => ({ role }));
const withoutCadres = (roles: readonly HeldRole[] = []) => asRoles(roles.map(({ role }) => role));

function nodeOf(unit: OrgUnit, level: string | undefined, more: Partial<OrgNode> = {}): OrgNode {
  const title = level ? t('orgUnitLine', { unit: unit.unit_name, level }) : unit.unit_name;
  return { unit, title, level, via: [], lazy: false, children: [], ...more };
}

function belowNode(unit: OrgUnit, via: ViaRole[], opened: OpenedUnits): OrgNode {
  const children = childrenOf(opened, unit.org_unit_id).map((child) => belowNode(child, via, opened));
  return nodeOf(unit, unit.level_name, { via, lazy: true, children });
}

const placementAt = ({ my_units }: OrgProject, { org_unit_id }: OrgUnit) =>
  my_units?.find((placement) => placement.org_unit_id === org_unit_id);

function levelNode(project: OrgProject, unit: OrgUnit): OrgNode {
  const placement = placementAt(project, unit);
  return placement
    ? nodeOf(unit, placement.level_name, { own: placement.roles ?? [] })
    : nodeOf(unit, project.my_units?.[0]?.level_name, { title: unit.unit_name });
}

function nestedTree(project: OrgProject, units: OrgUnit[], opened: OpenedUnits): OrgNode[] {
  const { above = [], below = [] } = project;
  const ids = new Set(units.map((unit) => unit.org_unit_id));
  const parentOf = ({ org_unit_id, parent_org_unit_id: parent }: OrgUnit) =>
    parent && parent !== org_unit_id && ids.has(parent) ? parent : null;

  const nodesUnder = (parent: string | null, via: ViaRole[]): OrgNode[] =>
    units
      .filter((unit) => parentOf(unit) === parent)
      .map((unit) => {
        if (below.includes(unit)) return belowNode(unit, via, opened);
        const roles = withoutCadres(placementAt(project, unit)?.roles);
        const handedDown = roles.length > 0 ? [...via, { roles, unit: unit.unit_name }] : via;
        const node = above.includes(unit) ? nodeOf(unit, unit.level_name) : levelNode(project, unit);
        return { ...node, via, children: nodesUnder(unit.org_unit_id, handedDown) };
      });

  const roles = asRoles(project.my_positions?.project_roles);
  return nodesUnder(null, roles.length > 0 ? [{ roles }] : []);
}

/** Without parents: the units above form a chain, and those below hang under the person's first unit. */
function flatTree(project: OrgProject, opened: OpenedUnits): OrgNode[] {
  const { above = [], my_level = [], below = [] } = project;
  const lower = below.map((unit) => belowNode(unit, [], opened));
  const anchor = my_level.find((unit) => placementAt(project, unit)) ?? my_level[0];
  const level = my_level.map((unit): OrgNode => {
    const node = levelNode(project, unit);
    return { ...node, own: node.own && [], children: unit === anchor ? lower : [] };
  });
  return above.reduceRight((children, unit) => [nodeOf(unit, unit.level_name, { children })], anchor ? level : lower);
}

export function orgNodes(project: OrgProject, opened: OpenedUnits): OrgNode[] {
  const { above = [], my_level = [], below = [] } = project;
  const units = [...above, ...my_level, ...below];
  return units.every((unit) => unit.parent_org_unit_id !== undefined)
    ? nestedTree(project, units, opened)
    : flatTree(project, opened);
}

export interface RoleLine {
  k: string;
  params?: { place: string };
  roles: HeldRole[];
}

/** One line for each place where the person holds roles. */
export function roleSummary({ my_positions, my_units = [] }: OrgProject): RoleLine[] {
  const { project_roles = [], sites = [] } = my_positions ?? {};
  const at = (place: string, roles: HeldRole[]) => ({ k: 'orgRolesAt', params: { place }, roles });
  return [
    ...(project_roles.length > 0 ? [{ k: 'orgWholeProject', roles: asRoles(project_roles) }] : []),
    ...my_units.filter(({ roles }) => roles?.length).map(({ unit_name, roles }) => at(unit_name, withoutCadres(roles))),
    ...sites.map(({ site_name, roles }) => at(site_name, asRoles(roles))),
  ];
}

export const projectHeader = ({ project_name, project_id }: OrgProject): string =>
  t('orgProjectHeader', { name: project_name, code: project_id });

/** With roles only for the whole project, the header says it all. */
export const startsFolded = ({ my_positions, my_units }: OrgProject): boolean =>
  !!my_positions && !my_units?.length && !my_positions.sites?.length;
