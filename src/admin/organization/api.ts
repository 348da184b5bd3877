import { replyOf, type Transport } from '../adminRequest';

export interface OrgPerson {
  name: string;
  /** Labels, not codes. */
  roles?: string[];
}

export interface HeldRole {
  role: string;
  cadre?: string | undefined;
}

export interface UnitPlacement {
  org_unit_id: string;
  unit_name: string;
  level_name: string;
  roles?: HeldRole[];
}

export interface OrgUnit {
  org_unit_id: string;
  unit_name: string;
  level_name?: string;
  /** An older server leaves it out. */
  parent_org_unit_id?: string | null;
  /** At and above the person's level the people come with the unit; below it only their number does. */
  people?: OrgPerson[];
  people_count?: number;
  has_children?: boolean;
}

/** Where one person stands in a project. */
export interface OrgProject {
  project_id: string;
  project_name: string;
  has_tree?: boolean;
  my_positions?: { project_roles?: string[]; sites?: { site_id: string; site_name: string; roles?: string[] }[] };
  my_units?: UnitPlacement[];
  /** From the top down. */
  above?: OrgUnit[];
  my_level?: OrgUnit[];
  below?: OrgUnit[];
}

export interface UnitPeople {
  people?: OrgPerson[];
  children?: OrgUnit[];
}

export const getMyOrganization = async (request: Transport) =>
  (await replyOf<{ projects?: OrgProject[] }>(request('/api/v1/organization/me'))).projects ?? [];

export const getUnitPeople = (request: Transport, unitId: string) =>
  replyOf<UnitPeople>(request(`/api/v1/organization/units/${encodeURIComponent(unitId)}/people`));
