import { accessOf, sessionReply } from './access';
import { PRACTICE } from './accounts';
import { type Check, count, fields, flag, nullable, oneOf, optional, text, uuid } from './checks';
import { validCode } from './office/issuedCodes';
import {
  bodyOf,
  hashPassword,
  hostOf,
  isPassword,
  newId,
  newSecret,
  type Practice,
  projectOf,
  Refused,
  type Routes,
  sha256,
  signedIn,
} from './practice';
import type { Device, Host, Session, User } from './state';

// Enrolment of phones, signing in and out, and the tokens in between.

const ACCESS_MS = 30 * 60_000;
const REFRESH_MS = 30 * 24 * 3_600_000;
/** A refresh token may come twice when the answer to the first was lost. */
const RETRY_MS = 60_000;
const MOST_PHONES = 3;

const phone = {
  device_name: text(),
  platform: oneOf('android'),
  app_version: text(),
  client_device_uuid: optional(uuid),
};
const replaces = { replace_device_id: optional(text()) };
const deviceProof = { device_id: text(), device_secret: text() };

const inMs = (practice: Practice, ms: number) => new Date(practice.now() + ms).toISOString();

export function findUser(practice: Practice, host: Host, identifier: string): User | undefined {
  const typed = identifier.trim().toLowerCase();
  return [...practice.state.users.values()].find((user) => user.host === host && user.identifiers.includes(typed));
}

export function startSession(practice: Practice, user: User, device: Device | null) {
  const session: Session = {
    session_id: newId(),
    user_id: user.user_id,
    device_id: device?.device_id ?? null,
    access_sha256: '',
    access_expires_at: '',
    refresh_sha256: '',
    refresh_expires_at: '',
    spent_sha256: null,
    csrf: device ? null : newSecret(),
    last_seen_at: inMs(practice, 0),
    ended: false,
  };
  practice.state.sessions.set(session.session_id, session);
  return { session, tokens: renew(practice, session, device ? ACCESS_MS : REFRESH_MS) };
}

function renew(practice: Practice, session: Session, accessMs = ACCESS_MS) {
  const access_token = `${session.session_id}.${newSecret()}`;
  const refresh_token = `${session.session_id}.${newSecret()}`;
  Object.assign(session, {
    access_sha256: sha256(access_token),
    access_expires_at: inMs(practice, accessMs),
    spent_sha256: session.refresh_sha256 || null,
    refresh_sha256: sha256(refresh_token),
    refresh_expires_at: inMs(practice, REFRESH_MS),
    last_seen_at: inMs(practice, 0),
  });
  return { access_token, refresh_token };
}

/** The phones on which the user is signed in. */
export function phonesOf(practice: Practice, user: User): Device[] {
  const { sessions, devices } = practice.state;
  const ids = new Set(
    [...sessions.values()]
      .filter((session) => session.user_id === user.user_id && !session.ended)
      .flatMap((session) => session.device_id ?? []),
  );
  return [...ids].flatMap((id) => devices.get(id) ?? []);
}

export function endSessions(practice: Practice, ends: (session: Session) => boolean): number {
  const ended = [...practice.state.sessions.values()].filter((session) => !session.ended && ends(session));
  for (const session of ended) session.ended = true;
  return ended.length;
}

/** What a user is told about the phones of an account. */
export const phoneList = (practice: Practice, user: User) =>
  phonesOf(practice, user).map(({ device_id, name, platform, app_version }) => ({
    device_id,
    name,
    platform,
    app_version,
  }));

/** Strikes a user's phone off: it has to enrol again. */
export function removePhone(practice: Practice, user: User, deviceId: string) {
  const device = phonesOf(practice, user).find((phone) => phone.device_id === deviceId);
  if (!device) throw new Refused(404, 'not_found');
  device.revoked = true;
  const sessions_ended = endSessions(practice, (session) => session.device_id === deviceId);
  return { decommissioned: true, sessions_ended };
}

/** Makes room for one more phone, by signing out the one that the user picked. */
function makeRoom(practice: Practice, user: User, deviceId: string | null, replaced: string | undefined): void {
  const others = () => phonesOf(practice, user).filter((device) => device.device_id !== deviceId);
  if (replaced && others().some((device) => device.device_id === replaced)) {
    endSessions(practice, (session) => session.user_id === user.user_id && session.device_id === replaced);
  }
  const lastSeen = (device: Device) =>
    [...practice.state.sessions.values()]
      .filter((session) => session.device_id === device.device_id && session.user_id === user.user_id)
      .map((session) => session.last_seen_at)
      .sort()
      .at(-1) ?? null;
  if (others().length >= MOST_PHONES) {
    const devices = others().map((device) => ({
      device_id: device.device_id,
      label: device.name,
      last_seen_at: lastSeen(device),
      unsent_count: device.unsent_count,
    }));
    throw new Refused(409, 'device_limit', { devices });
  }
}

type Phone = { device_name: string; platform: string; app_version: string; client_device_uuid: string | undefined };

function enrol(practice: Practice, host: Host, sent: Phone, projectId: string) {
  const secret = newSecret();
  const device: Device = {
    device_id: newId(),
    host,
    secret_sha256: sha256(secret),
    name: sent.device_name,
    platform: sent.platform,
    app_version: sent.app_version,
    client_device_uuid: sent.client_device_uuid ?? null,
    project_id: projectId,
    unsent_count: null,
    revoked: false,
  };
  practice.state.devices.set(device.device_id, device);
  const name = practice.state.projects.get(projectId)?.project_name ?? projectId;
  const reply = { device_id: device.device_id, device_secret: secret, project: { project_id: projectId, name } };
  return { device, reply };
}

function knownDevice(practice: Practice, host: Host, proof: { device_id: string; device_secret: string }) {
  const device = practice.state.devices.get(proof.device_id);
  return device?.host === host && device.secret_sha256 === sha256(proof.device_secret) ? device : undefined;
}

function passwordUser(practice: Practice, host: Host, identifier: string, password: string): User {
  const user = findUser(practice, host, identifier);
  if (!user || user.deactivated || !isPassword(password, user.password)) throw new Refused(401, 'invalid_credentials');
  if (user.email_unverified) throw new Refused(403, 'email_unverified');
  if (user.grants.length === 0) throw new Refused(403, 'no_interviewer_grant');
  return user;
}

const realProjects = (practice: Practice, user: User) =>
  accessOf(practice, user).projects.map(({ project_id, project_name }) => ({ project_id, name: project_name }));

/** Enrolment and first sign-in in one step. */
function enrolAndSignIn(practice: Practice, user: User, sent: Phone & { replace_device_id: string | undefined }) {
  makeRoom(practice, user, null, sent.replace_device_id);
  const projects = realProjects(practice, user);
  const { device, reply } = enrol(
    practice,
    user.host,
    sent,
    projects[0]?.project_id ?? user.grants[0]?.project_id ?? '',
  );
  const { session, tokens } = startSession(practice, user, device);
  return { ...reply, ...sessionReply(practice, user, session, tokens), projects };
}

export const addAuth: Routes = (app, practice) => {
  const path = (end: string) => `/api/v1/auth${end}`;
  const post = <T>(end: string, check: Check<T>, answer: (sent: T, host: Host) => object) =>
    app.post(path(end), async (c) => c.json(answer(await bodyOf(c, check), hostOf(c))));

  post('/enroll', fields({ code: text(), ...phone }), (sent, host) => {
    const issued = validCode(practice, 'enrolment', sent.code);
    if (host !== 'project' || !(issued || sent.code === PRACTICE.enrolmentCode))
      throw new Refused(400, 'enrolment_invalid');
    if (issued) issued.used_at = inMs(practice, 0);
    return enrol(practice, host, sent, issued?.project_id ?? PRACTICE.projects.flat.projectId).reply;
  });

  post('/demo-enroll', fields({ username: text(), password: text(), ...phone, ...replaces }), (sent, host) => {
    if (host !== 'demo') throw new Refused(404, 'wrong_database');
    const user = passwordUser(practice, host, sent.username, sent.password);
    makeRoom(practice, user, null, sent.replace_device_id);
    return enrol(practice, host, sent, PRACTICE.projects.demo.projectId).reply;
  });

  post('/password-enroll', fields({ identifier: text(), password: text(), ...phone, ...replaces }), (sent, host) =>
    enrolAndSignIn(practice, passwordUser(practice, host, sent.identifier, sent.password), sent),
  );

  post('/sign-in-qr/redeem', fields({ token: text(), ...phone, ...replaces }), (sent) => {
    const { signInTokens, users } = practice.state;
    const issued = validCode(practice, 'sign_in', sent.token);
    const user = users.get((issued ?? signInTokens.get(sent.token))?.user_id ?? '');
    if (!user || user.deactivated) throw new Refused(400, 'invalid_code');
    const reply = enrolAndSignIn(practice, user, sent);
    if (issued) issued.used_at = inMs(practice, 0);
    signInTokens.delete(sent.token);
    return reply;
  });

  post(
    '/sessions',
    fields({ ...deviceProof, email: text(), password: text(), app_version: text(), ...replaces }),
    (sent, host) => {
      const device = knownDevice(practice, host, sent);
      if (!device || device.revoked) throw new Refused(403, 'device_revoked');
      const user = passwordUser(practice, host, sent.email, sent.password);
      makeRoom(practice, user, device.device_id, sent.replace_device_id);
      device.app_version = sent.app_version;
      if (user.revoked) endSessions(practice, (session) => session.user_id === user.user_id);
      user.revoked = false;
      const { session, tokens } = startSession(practice, user, device);
      return sessionReply(practice, user, session, tokens);
    },
  );

  post('/sessions/refresh', fields({ refresh_token: text(), ...deviceProof, app_version: text() }), (sent, host) => {
    const device = knownDevice(practice, host, sent);
    const session = practice.state.sessions.get(sent.refresh_token.split('.')[0] ?? '');
    const user = practice.state.users.get(session?.user_id ?? '');
    if (user?.revoked) throw new Refused(401, 'session_revoked');
    if (!device || device.revoked || !session || !user || session.ended || session.device_id !== device.device_id) {
      throw new Refused(401, 'unauthorized');
    }
    const hash = sha256(sent.refresh_token);
    const renewedAt = Date.parse(session.refresh_expires_at) - REFRESH_MS;
    if (hash === session.spent_sha256 && practice.now() - renewedAt < RETRY_MS) {
      throw new Refused(409, 'refresh_retry_race');
    }
    if (hash !== session.refresh_sha256 || Date.parse(session.refresh_expires_at) <= practice.now()) {
      throw new Refused(401, 'unauthorized');
    }
    device.app_version = sent.app_version;
    return sessionReply(practice, user, session, renew(practice, session));
  });

  app.delete(path('/sessions/current'), (c) => {
    signedIn(c, practice).session.ended = true;
    return c.body(null, 204);
  });

  post(
    '/sign-in-code/redeem',
    fields({
      identifier: text(),
      code: text(/^[A-Z0-9]{4}-[A-Z0-9]{2,4}$/, 'a sign-in code'),
      accept_terms: oneOf(true),
    }),
    (sent, host) => {
      const user = findUser(practice, host, sent.identifier);
      if (!user?.sign_in_code || user.deactivated || user.sign_in_code !== sent.code)
        throw new Refused(400, 'invalid_code');
      const password = newSecret().slice(0, 12);
      Object.assign(user, { password: hashPassword(password), sign_in_code: null, terms_required: false });
      return { password };
    },
  );

  post('/forgot-password', fields({ identifier: text() }), () => ({
    message: 'If this account exists, its data manager has been asked to send a new sign-in code.',
  }));

  app.post(path('/devices/current/project'), async (c) => {
    const who = signedIn(c, practice);
    const { project_id } = await bodyOf(c, fields({ project_id: text() }));
    const project = projectOf(c, practice, who, project_id);
    const device = practice.state.devices.get(who.session.device_id ?? '');
    if (device) device.project_id = project_id;
    return c.json({ project: { name: project.project_name } });
  });

  const deletion = { user_id: text(), unsent_count: nullable(count), loss_confirmed: flag };
  post('/profile-deletions', fields({ ...deviceProof, ...deletion }), ({ device_secret, ...report }, host) => {
    const device = knownDevice(practice, host, { ...report, device_secret });
    if (!device) throw new Refused(401, 'unauthorized');
    if (!practice.state.users.has(report.user_id)) throw new Refused(400, 'invalid_request');
    if (report.unsent_count === null ? !report.loss_confirmed : report.unsent_count > 0) {
      throw new Refused(409, 'conflict');
    }
    endSessions(practice, (session) => session.user_id === report.user_id && session.device_id === report.device_id);
    practice.state.reports.set(`profile-deletion:${report.device_id}:${report.user_id}`, report);
    return { received: true };
  });
};
