import { createHash, randomBytes, randomUUID, scryptSync, timingSafeEqual } from 'node:crypto';
import type { Context, Hono } from 'hono';
import { type Check, type Checked, fields, type Json, oneOf, optional, text, WrongRequest } from './checks';
import type { Death, Host, Notification, PracticeState, Project, Role, Session, User } from './state';

// What every area of the practice server works with: the records, the clock, and who is asking.

export interface Practice {
  state: PracticeState;
  /** Milliseconds since the epoch. */
  now(): number;
  /** The current time, later than every time given before: `updated_at` must rise with every change. */
  stamp(): string;
  log(line: string): void;
}
export type App = Hono;
export type Routes = (app: App, practice: Practice) => void;

type Status = 400 | 401 | 403 | 404 | 409 | 413 | 415 | 422 | 429 | 503;

/** An answer that a client of ours knows how to take. */
export class Refused extends Error {
  readonly status: Status;
  readonly body: Json;
  constructor(status: Status, code: string, more: Json = {}) {
    super(code);
    this.status = status;
    this.body = { code, ...more };
  }
}

/** Of every project, on the server and on its phones. */
export const SMARTVA_OPTIONS = { country: 'IND', hiv: false, malaria: true, hce: true, freetext: true };

export const sha256 = (data: string | Uint8Array): string => createHash('sha256').update(data).digest('hex');
export const newSecret = (): string => randomBytes(24).toString('base64url');
export const newId = (): string => randomUUID();

const WORK = { N: 1024 };
export function hashPassword(password: string): string {
  const salt = randomBytes(12).toString('hex');
  return `${salt}:${scryptSync(password, salt, 32, WORK).toString('hex')}`;
}
export function isPassword(password: string, stored: string | null): boolean {
  const [salt, hash] = stored?.split(':') ?? [];
  return !!salt && !!hash && timingSafeEqual(scryptSync(password, salt, 32, WORK), Buffer.from(hash, 'hex'));
}

export async function bodyOf<T>(c: Context, check: Check<T>): Promise<T> {
  if (!c.req.header('content-type')?.startsWith('application/json')) {
    throw new WrongRequest('The body must be sent as application/json');
  }
  let body: unknown;
  try {
    body = JSON.parse(await c.req.text());
  } catch {
    throw new WrongRequest('The body is not JSON');
  }
  return check(body, 'The body');
}

/** What the query says. A misspelt parameter would otherwise look like one that was left out. */
export const queryOf = <S extends Record<string, Check<unknown>>>(
  c: Context,
  shape: S,
): { [K in keyof S]: Checked<S[K]> } =>
  fields({
    ...shape,
    training: optional(oneOf('1')),
    // Phones add the time to keep copies out of the way.
    _: optional(text()),
  })(c.req.query(), 'The query') as never;

export const hostOf = (c: Context): Host => (c.req.header('x-practice-host')?.startsWith('demo.') ? 'demo' : 'project');
export const isTraining = (c: Context): boolean => c.req.query('training') === '1';

export interface Who {
  user: User;
  session: Session;
  via: 'phone' | 'browser';
}

export const SESSION_COOKIE = 'tamsel_session';
const cookieOf = (c: Context): string | undefined =>
  c.req
    .header('cookie')
    ?.split(/; */)
    .find((part) => part.startsWith(`${SESSION_COOKIE}=`))
    ?.slice(SESSION_COOKIE.length + 1);

/** Tokens begin with the id of their session. */
function sessionOfToken(practice: Practice, token: string): Session | undefined {
  const session = practice.state.sessions.get(token.split('.')[0] ?? '');
  return session && session.access_sha256 === sha256(token) ? session : undefined;
}

const BROWSER_HEADERS = ['x-csrftoken', 'x-tamsel-launch-token', 'x-tamsel-background'];

/** Who is asking, whatever the server still wants of that user. */
export function signedIn(c: Context, practice: Practice): Who {
  const bearer = c.req.header('authorization')?.match(/^Bearer (.+)$/)?.[1];
  const token = bearer ?? cookieOf(c);
  const session = token ? sessionOfToken(practice, token) : undefined;
  const user = session && practice.state.users.get(session.user_id);
  if (!session || !user || user.host !== hostOf(c) || (session.device_id === null) === !!bearer) {
    throw new Refused(401, 'unauthorized');
  }
  if (user.revoked) throw new Refused(401, 'session_revoked');
  if (session.ended || Date.parse(session.access_expires_at) <= practice.now()) throw new Refused(401, 'unauthorized');
  if (bearer && BROWSER_HEADERS.some((name) => c.req.header(name))) {
    throw new WrongRequest('A request with a bearer token carries no browser headers');
  }
  if (!bearer && !['GET', 'HEAD'].includes(c.req.method) && c.req.header('x-csrftoken') !== session.csrf) {
    throw new Refused(400, 'csrf_failed');
  }
  session.last_seen_at = new Date(practice.now()).toISOString();
  return { user, session, via: bearer ? 'phone' : 'browser' };
}

/** Who is asking, once nothing stands between the user and the work. */
export function atWork(c: Context, practice: Practice): Who {
  const who = signedIn(c, practice);
  if (who.user.access_blocked) throw new Refused(403, 'maintenance');
  if (who.user.terms_required) throw new Refused(403, 'terms_required');
  if (who.user.password_change_required) throw new Refused(403, 'password_change_required');
  return who;
}

/** A project the user has a part in. Requests about the training project are marked, all others are not. */
export function projectOf(c: Context, practice: Practice, { user }: Who, projectId: string): Project {
  const project = practice.state.projects.get(projectId);
  if (!project || project.host !== user.host || !user.grants.some((grant) => grant.project_id === projectId)) {
    throw new Refused(403, 'project_forbidden');
  }
  if (project.training !== isTraining(c)) {
    throw new WrongRequest(project.training ? 'Training work needs training=1' : 'training=1 marks training work only');
  }
  return project;
}

/** Whether a unit is the other one or lies below it. */
export const covers = (above: { path: string }, unit: { path: string }): boolean =>
  unit.path === above.path || unit.path.startsWith(`${above.path}.`);

export function mayAct(user: User, project: Project, roles: Role[], siteId: string, orgUnitId: string | null): boolean {
  const unit = project.units.find((candidate) => candidate.org_unit_id === orgUnitId);
  return user.grants.some((grant) => {
    if (grant.project_id !== project.project_id || !roles.includes(grant.role)) return false;
    if (grant.site_id && grant.site_id !== siteId) return false;
    const granted = project.units.find((candidate) => candidate.org_unit_id === grant.org_unit_id);
    return !grant.org_unit_id || (!!unit && !!granted && covers(granted, unit));
  });
}

/** Tells everybody else with a part in the project, and the user's other phones. */
export function notify(
  practice: Practice,
  who: Who | null,
  kind: string,
  about: { project_id: string } & Partial<Pick<Notification, 'death_id' | 'draft_id' | 'va_sid'>>,
  only?: string,
): void {
  const { notifications, users } = practice.state;
  for (const user of users.values()) {
    if (only ? user.user_id !== only : !user.grants.some((grant) => grant.project_id === about.project_id)) continue;
    const id = notifications.size + 1;
    notifications.set(String(id), {
      id,
      user_id: user.user_id,
      session_id: who?.session.session_id ?? null,
      kind,
      project_id: about.project_id,
      created_at: new Date(practice.now()).toISOString(),
      death_id: about.death_id ?? null,
      draft_id: about.draft_id ?? null,
      va_sid: about.va_sid ?? null,
    });
  }
}

/** The next number of a project's cases, as the family of the case may hear it: "RIVER-0042". */
export function nextUniqueId(practice: Practice, projectId: string): string {
  const { deaths, drafts } = practice.state;
  const used = [...deaths.values(), ...drafts.values()]
    .filter((record) => record.project_id === projectId)
    .map((record) => Number(record.unique_id.split('-').at(-1)));
  return `${projectId}-${String(Math.max(0, ...used) + 1).padStart(4, '0')}`;
}

export const ACTIVE_STATES: readonly Death['state'][] = [
  'registered',
  'scheduled',
  'in_progress',
  'paused',
  'not_reachable',
  'refused',
];
