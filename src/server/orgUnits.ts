/** The names of organisation units, as every list and picker shows them. */

export interface OrgUnit {
  org_unit_id: string;
  unit_name: string;
  unit_code: string;
  /** From the root to the unit itself, joined by dots. */
  path: string;
}

export interface OrgUnitChain {
  name: string;
  /** The units above it, nearest first; empty at the root. */
  trail: string;
  label: string;
  /** Puts a unit behind the one above it. */
  sortKey: string;
}

const UPWARDS = ' < ';
const SORT_SEPARATOR = '\u0001';

/** The server's own names for places that users do not know. */
export const isInternalPlaceholderUnit = (name: string | null | undefined): boolean =>
  !name || name.trim().toLowerCase().startsWith('sites_in_project_');

const nameOf = ({ unit_name, unit_code, org_unit_id }: OrgUnit) => unit_name || unit_code || org_unit_id;

/** By unit id. */
export function orgUnitChains(units: readonly OrgUnit[]): Map<string, OrgUnitChain> {
  const byPath = new Map(units.filter(({ path }) => path).map((unit) => [unit.path, unit]));
  return new Map(
    units.map((unit) => {
      const steps = unit.path.split('.').filter(Boolean);
      const above = steps.slice(0, -1).flatMap((_, index) => {
        const ancestor = byPath.get(steps.slice(0, index + 1).join('.'));
        return ancestor && !isInternalPlaceholderUnit(ancestor.unit_name) ? [nameOf(ancestor)] : [];
      });
      const name = nameOf(unit);
      const trail = [...above].reverse().join(UPWARDS);
      const label = trail ? name + UPWARDS + trail : name;
      return [unit.org_unit_id, { name, trail, label, sortKey: [...above, name].join(SORT_SEPARATOR) }];
    }),
  );
}

export const orgUnitChainLabel = (unit: OrgUnit, units: readonly OrgUnit[]): string =>
  orgUnitChains([...units, unit]).get(unit.org_unit_id)?.label ?? nameOf(unit);
