/*
 * Answers two requests about the organization: where the asking user stands in their projects, and
 * who works at one chosen unit. Parentage is worked out from the dotted `path` of the units, and a
 * person's place from their grants, so nothing about the tree is stored or changed here. A user's
 * units are found first, then sorted around them into above, same level and below, each list
 * leaving out what an earlier one took. The second request serves to walk further down, one unit
 * at a time.
 */
import { atWork, covers, type Practice, Refused, type Routes } from '../practice';
import type { Project, Unit, User } from '../state';
import { grantsIn } from './accountRecords';

// Where a user stands among a project's units, and who else works there.

export const levelName = ({ levels }: Project, { level_code }: Unit): string =>
  levels.find((level) => level.level_code === level_code)?.level_name ?? level_code;

/**
 * Cuts the last segment off the path: the parent of 'a.b.c' is the unit whose path is 'a.b'.
 * Without such a unit the result is undefined.
 */
const parentOf = ({ units }: Project, { path }: Unit) =>
  units.find((unit) => unit.path === path.split('.').slice(0, -1).join('.'));
/**
 * An undefined parent gives the top units. Units are compared as objects, so `parent` must come
 * from this same project's list.
 */
const childrenOf = (project: Project, parent: Unit | undefined) =>
  project.units.filter((unit) => parentOf(project, unit) === parent);
/**
 * Counts grants given at this very unit; one at a higher unit doesn't show here, though it may
 * cover the unit.
 */
const grantsAt = (user: User, project: Project, unit: Unit) =>
  grantsIn([project], user).filter((grant) => grant.org_unit_id === unit.org_unit_id);

const labelOf = (role: string) => role.replaceAll('_', ' ').replace(/^./, (first) => first.toUpperCase());

const peopleAt = ({ state }: Practice, project: Project, unit: Unit) =>
  [...state.users.values()]
    .filter((user) => !user.deactivated)
    .map((user) => ({ name: user.name, roles: grantsAt(user, project, unit).map(({ role }) => labelOf(role)) }))
    .filter(({ roles }) => roles.length > 0);

const unitReply = (project: Project, unit: Unit) => ({
  org_unit_id: unit.org_unit_id,
  unit_name: unit.unit_name,
  level_name: levelName(project, unit),
  parent_org_unit_id: parentOf(project, unit)?.org_unit_id ?? null,
});

const lowerUnit = (practice: Practice, project: Project, unit: Unit) => ({
  ...unitReply(project, unit),
  people_count: peopleAt(practice, project, unit).length,
  has_children: childrenOf(project, unit).length > 0,
});

function placementIn(practice: Practice, user: User, project: Project) {
  const { project_id, project_name, units, sites } = project;
  // Called with undefined, it finds the grants that name neither unit nor site, which are the
  // project-wide roles.
  const rolesAtSite = (siteId: string | undefined) =>
    grantsIn([project], user).flatMap((grant) => (!grant.org_unit_id && grant.site_id === siteId ? grant.role : []));
  const own = units.filter((unit) => grantsAt(user, project, unit).length > 0);
  // Every unit is in one list at most: a unit of the user's own above another one counts to their level.
  const above = units.filter((unit) => !own.includes(unit) && own.some((lower) => covers(unit, lower)));
  // Siblings share a parent, so the user's own units are in this list too. Top units share the
  // parent undefined and count as siblings.
  const level = units.filter(
    (unit) => !above.includes(unit) && own.some((mine) => parentOf(project, mine) === parentOf(project, unit)),
  );
  // With no unit of their own, the user starts from the top units. The filter matters when own
  // units are nested: with 'a' and 'a.b', the child 'a.b' is already in `level`.
  const below = (own.length > 0 ? own : [undefined])
    .flatMap((parent) => childrenOf(project, parent))
    .filter((unit) => !above.includes(unit) && !level.includes(unit));
  const withPeople = (unit: Unit) => ({ ...unitReply(project, unit), people: peopleAt(practice, project, unit) });
  return {
    project_id,
    project_name,
    has_tree: units.length > 0,
    my_positions: {
      project_roles: rolesAtSite(undefined),
      sites: sites
        .map(({ site_id, site_name }) => ({ site_id, site_name, roles: rolesAtSite(site_id) }))
        .filter(({ roles }) => roles.length > 0),
    },
    my_units: own.map((unit) => ({
      ...unitReply(project, unit),
      roles: grantsAt(user, project, unit).map(({ role, cadre }) => ({ role, cadre })),
    })),
    above: above.map(withPeople),
    my_level: level.map(withPeople),
    below: below.map((unit) => lowerUnit(practice, project, unit)),
  };
}

export const placementOf = (practice: Practice, user: User, projects: Project[]) =>
  projects
    .filter((project) => !project.training && grantsIn([project], user).length > 0)
    .map((project) => placementIn(practice, user, project));

export const addOrganization: Routes = (app, practice) => {
  app.get('/api/v1/organization/me', (c) =>
    c.json({ projects: placementOf(practice, atWork(c, practice).user, [...practice.state.projects.values()]) }),
  );

  app.get('/api/v1/organization/units/:id/people', (c) => {
    const { user } = atWork(c, practice);
    for (const project of practice.state.projects.values()) {
      const unitOf = (id: string | undefined) => project.units.find(({ org_unit_id }) => org_unit_id === id);
      const unit = unitOf(c.req.param('id'));
      if (!unit) continue;
      // A grant without a unit falls back to the unit asked for, and so reaches any unit of the
      // project.
      const reaches = grantsIn([project], user).some((grant) => covers(unitOf(grant.org_unit_id) ?? unit, unit));
      // Ends in the same 404 as an unknown id, so the reply doesn't tell that the unit exists.
      if (!reaches && !user.is_admin) break;
      const children = childrenOf(project, unit).map((child) => lowerUnit(practice, project, child));
      return c.json({ people: peopleAt(practice, project, unit), children });
    }
    throw new Refused(404, 'not_found');
  });
};
