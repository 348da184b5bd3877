import type { Context } from 'hono';
import { phonesOf } from '../auth';
import { atWork, type Practice, Refused } from '../practice';
import type { Grant, Project, User } from '../state';

// Who may see and manage which accounts, and how an account is described to them.

export interface Office {
  user: User;
  /** Every project for an administrator; a data manager's or investigator's own. */
  projects: Project[];
}

export function officeOf(c: Context, practice: Practice): Office {
  const { user } = atWork(c, practice);
  const manages = ({ project_id }: Project) =>
    user.is_admin || user.grants.some((grant) => grant.project_id === project_id && isProjectManager(grant));
  const projects = [...practice.state.projects.values()].filter((one) => one.host === user.host && manages(one));
  if (projects.length === 0) throw new Refused(403, 'forbidden');
  return { user, projects };
}

const isProjectManager = ({ role, site_id, org_unit_id }: Grant) =>
  ['data_manager', 'project_pi'].includes(role) && !site_id && !org_unit_id;

export function adminOffice(c: Context, practice: Practice): Office {
  const office = officeOf(c, practice);
  if (!office.user.is_admin) throw new Refused(403, 'forbidden');
  return office;
}

export const grantsIn = (projects: Project[], user: User): Grant[] =>
  user.grants.filter((grant) => projects.some(({ project_id }) => project_id === grant.project_id));

export const sees = (office: Office, other: User): boolean =>
  other.host === office.user.host && (office.user.is_admin || grantsIn(office.projects, other).length > 0);

/** The account of the path. One outside the office's projects is as good as none. */
export function accountOfPath(c: Context, practice: Practice, office = officeOf(c, practice)) {
  const account = practice.state.users.get(c.req.param('id') ?? '');
  if (!account || !sees(office, account)) throw new Refused(404, 'not_found');
  return { office, account };
}

export const emailOf = (user: User) => user.identifiers.find((text) => text.includes('@')) ?? null;
export const phoneOf = (user: User) => user.identifiers.find((text) => /^\+\d+$/.test(text)) ?? null;
export const isVerified = (user: User): boolean => !!emailOf(user) && !user.email_unverified;

export const ownerOf = ({ state }: Practice, identifier: string): User | undefined =>
  [...state.users.values()].find((user) => user.host === 'project' && user.identifiers.includes(identifier));

/** A mobile number as its owner signs in with it; undefined if it is none. */
export function readPhone(typed: string): string | undefined {
  const [, digits] = /^(?:\+?91)?(\d{10})$/.exec(typed.replace(/[\s-]/g, '')) ?? [];
  return digits && `+91${digits}`;
}

export const sessionsOf = ({ state }: Practice, user: User) =>
  [...state.sessions.values()].filter((session) => session.user_id === user.user_id);

export const latest = (times: string[]): string | null => times.sort().at(-1) ?? null;

export function enrolmentOf(practice: Practice, user: User) {
  const sessions = sessionsOf(practice, user).filter((session) => session.device_id);
  const used = new Set(sessions.map((session) => practice.state.devices.get(session.device_id ?? '')));
  const devices = phonesOf(practice, user).length;
  const revoked_devices = [...used].filter((device) => device?.revoked).length;
  return {
    status: devices > 0 ? 'enrolled' : revoked_devices > 0 ? 'revoked' : 'none',
    devices,
    revoked_devices,
    last_seen_at: latest(sessions.map((session) => session.last_seen_at)),
  };
}

/** What the grant grid calls the place of a grant. */
export const placeKey = ({ org_unit_id, site_id }: Pick<Grant, 'org_unit_id' | 'site_id'>): string =>
  org_unit_id ? `unit:${org_unit_id}` : site_id ? `site:${site_id}` : 'project';

/** With the grants of these projects only. */
export function accountReply(practice: Practice, user: User, projects: Project[]) {
  return {
    user_id: user.user_id,
    name: user.name,
    email: emailOf(user),
    phone: phoneOf(user),
    active: !user.deactivated,
    created_at: user.created_at ?? null,
    enrolment: enrolmentOf(practice, user),
    grants: grantsIn(projects, user).map((grant) => {
      const { role, project_id, site_id, org_unit_id } = grant;
      const project = practice.state.projects.get(project_id);
      return {
        role,
        project_id,
        project_name: project?.project_name,
        scope: org_unit_id ? 'org_unit' : site_id ? 'project_site' : 'project',
        site_id,
        site_name: project?.sites.find((site) => site.site_id === site_id)?.site_name,
        unit_name: project?.units.find((unit) => unit.org_unit_id === org_unit_id)?.unit_name,
        unit: placeKey(grant),
      };
    }),
  };
}

const FIELD_ROLES = ['interviewer', 'death_reporter', 'coder'];

export const mayScanToSignIn = ({ deactivated, is_admin, grants }: User): boolean =>
  !deactivated && !is_admin && grants.length > 0 && grants.every(({ role }) => FIELD_ROLES.includes(role));
