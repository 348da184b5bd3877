/** Which organisation units a case list offers as areas, and whether a case lies in one. */
import { useMemo } from 'react';
import type { AccessGrant } from '../../model/access';
import { isInternalPlaceholderUnit, type OrgUnit, orgUnitChains } from '../../server/orgUnits';
import { WITHIN_AREA } from './advancedFilter';

export interface AreaUnit extends OrgUnit {
  /**
   * Only an explicit false counts as not selectable.
   */
  selectable?: boolean | undefined;
  is_active?: boolean | undefined;
  /**
   * Makes the unit one of the user's own field areas, even without a grant that names it.
   */
  can_register_death?: boolean | undefined;
}

interface AreaProject {
  project_id: string;
  units?: readonly AreaUnit[] | undefined;
  grants?: readonly Pick<AccessGrant, 'active' | 'role' | 'unit_name'>[] | undefined;
}

/**
 * Several contexts may belong to one project and repeat its units.
 */
interface AreaContext {
  project_id: string;
  org_units: readonly AreaUnit[];
}

type Text = string | null | undefined;

export interface CaseUnit {
  id: Text;
  name: Text;
}

export interface OrgUnitEntry {
  code: string;
  name: string;
  /**
   * Codes from the root down to the unit, joined by dots. The test whether one unit lies in
   * another rests on it.
   */
  path: string;
  /** Root first, ending with the unit's own name. */
  breadcrumb: string;
  /** The units above it, nearest first. */
  trail: string;
}

export interface OrgLookup {
  byId: ReadonlyMap<string, OrgUnitEntry>;
  /**
   * Names need not be unique: the unit entered last under a name is the one found.
   */
  byName: ReadonlyMap<string, OrgUnitEntry>;
}

export interface AreaFilter {
  orgLookup: OrgLookup;
  unitOptions: string[];
  /** `area` is a unit's name or `WITHIN_AREA`; without one every case matches. */
  unitMatches(area: Text, unitId: Text, unitName: string): boolean;
}

const FIELD_ROLES = ['interviewer', 'death_reporter', 'interview_supervisor'];
/**
 * One shared array as the default, since a new [] on each render would make the memos below
 * rebuild every time.
 */
const NONE: readonly never[] = [];

/**
 * The added dots make whole steps match: "A.1" contains "A.1.3" and itself, but not "A.10". A
 * missing path on either side gives false.
 */
const contains = (above: Text, below: Text): boolean => Boolean(above && below) && `${below}.`.startsWith(`${above}.`);

const realNames = (names: Text[]): string[] => [
  ...new Set(names.filter((name): name is string => !isInternalPlaceholderUnit(name))),
];

/** Each unit of the project once, whichever of its sites name it. */
export function unitsOfProject(contexts: readonly AreaContext[], projectId: string | undefined): AreaUnit[] {
  // A repeated unit keeps the place of its first mention and the data of its last.
  const units = contexts.filter(({ project_id }) => project_id === projectId).flatMap(({ org_units }) => org_units);
  return [...new Map(units.map((unit) => [unit.org_unit_id, unit])).values()];
}

/**
 * The id decides where it is known; the trimmed name is only the fallback.
 */
export const findUnit = ({ byId, byName }: OrgLookup, id: Text, name: Text): OrgUnitEntry | undefined =>
  (id ? byId.get(id) : undefined) ?? byName.get(name?.trim() ?? '');

export function buildOrgLookup(projects: readonly AreaProject[], contexts: readonly AreaContext[]): OrgLookup {
  const all = [...projects.flatMap(({ units = [] }) => units), ...contexts.flatMap(({ org_units }) => org_units)];
  // Units without a name are left out, so that a breadcrumb shows their code instead.
  const names = new Map(all.filter((unit) => unit.unit_name).map((unit) => [unit.unit_code, unit.unit_name]));
  const byId = new Map<string, OrgUnitEntry>();
  const byName = new Map<string, OrgUnitEntry>();

  function enter(units: readonly AreaUnit[], isWanted: (id: string) => boolean): void {
    // Chains are built from the full list before filtering, so that a newly entered unit can still
    // find ancestors that were entered earlier.
    const chains = orgUnitChains(units);
    for (const unit of units.filter(({ org_unit_id }) => isWanted(org_unit_id))) {
      const name = unit.unit_name || unit.unit_code || unit.org_unit_id;
      const code = unit.unit_code || name;
      const path = unit.path || code;
      // The last step is the unit itself. With path "N.N1.N12", the steps above are "N" and "N1";
      // if only "N" has a name, "North", the breadcrumb reads "North › N1 › " and then the unit's
      // own name.
      const above = path.split('.').filter(Boolean).slice(0, -1);
      const breadcrumb = [...above.map((step) => names.get(step) ?? step), name].join(' › ');
      const entry = { code, name, path, breadcrumb, trail: chains.get(unit.org_unit_id)?.trail ?? '' };
      byId.set(unit.org_unit_id, entry);
      byName.set(name, entry);
    }
  }
  // Projects go first and take precedence: the contexts then add only units whose id is not yet
  // known.
  for (const { units = [] } of projects) enter(units, () => true);
  for (const projectId of new Set(contexts.map(({ project_id }) => project_id))) {
    enter(unitsOfProject(contexts, projectId), (id) => !byId.has(id));
  }
  return { byId, byName };
}

/**
 * Collects names from all projects, whatever project is being filtered. Grants count only while
 * active and with a field role.
 */
const fieldAreasOf = (projects: readonly AreaProject[]): string[] =>
  realNames(
    projects.flatMap(({ grants = [], units = [] }) =>
      [
        ...grants.filter(({ active, role }) => active && FIELD_ROLES.includes(role)),
        ...units.filter((unit) => unit.can_register_death),
      ].map(({ unit_name }) => unit_name),
    ),
  );

export function buildAreaFilter(
  orgLookup: OrgLookup,
  projects: readonly AreaProject[],
  caseUnits: readonly CaseUnit[],
  projectFilter?: string,
): AreaFilter {
  // A case whose unit is unknown keeps its name without a path, so it can still be offered and
  // matched by that name.
  const resolved = caseUnits.map(({ id, name }) => findUnit(orgLookup, id, name) ?? { name, path: undefined });
  const casePaths = [...new Set(resolved.map(({ path }) => path))];
  // Offers a unit if a case lies in it or anywhere below it, so a region appears even when its
  // cases are all recorded at villages.
  const withCases = projects
    .filter(({ project_id }) => !projectFilter || project_id === projectFilter)
    .flatMap(({ units = [] }) => units)
    .filter((unit) => unit.selectable !== false && casePaths.some((path) => contains(unit.path, path)));
  const unitOptions = realNames([
    ...withCases.map((unit) => unit.unit_name),
    ...resolved.map(({ name }) => name?.trim()),
  ]);
  const fieldAreas = fieldAreasOf(projects);
  // Without field areas the first option stands in for them. If there are no options either,
  // WITHIN_AREA matches no case.
  const ownAreas = fieldAreas.length > 0 ? fieldAreas : unitOptions.slice(0, 1);
  return {
    orgLookup,
    unitOptions,
    unitMatches(area, unitId, unitName) {
      if (!area) return true;
      const path = findUnit(orgLookup, unitId, unitName)?.path;
      const candidates = area === WITHIN_AREA ? ownAreas : [area];
      // Equal names match even when no path is known. Otherwise the area's path must contain the
      // case's: "N" takes in "N.N1" but not "N1".
      return candidates.some((name) => name === unitName || contains(orgLookup.byName.get(name)?.path, path));
    },
  };
}

export function useAreaFilter(
  projects: readonly AreaProject[] = NONE,
  contexts: readonly AreaContext[] = NONE,
  caseUnits: readonly CaseUnit[] = NONE,
  projectFilter?: string,
): AreaFilter {
  // Kept apart from the filter so that new cases or another project choice don't rebuild the whole
  // lookup.
  const lookup = useMemo(() => buildOrgLookup(projects, contexts), [projects, contexts]);
  return useMemo(
    () => buildAreaFilter(lookup, projects, caseUnits, projectFilter),
    [lookup, projects, caseUnits, projectFilter],
  );
}
