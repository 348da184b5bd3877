import { DEMO_SERVER, enrolmentQr, PRACTICE, PROJECT_SERVER, signInQr } from '../../practice-server/accounts';
import { answerRequestsWith } from '../platform/http.node';
import { setSecureItem } from '../platform/secureStore';
import { secureItems, secureStoreFault } from '../platform/secureStore.node';
import { connectTestPhone } from '../testing/testPhone';
import { parseScannedQr } from './accountServer';
import { forgetDevice, loadAccounts, loadActiveSlot, loadDevice, loadTokens, setActiveSlot } from './accounts';
import { authedRequest } from './authedRequest';
import {
  enrolDemoDevice,
  enrolDevice,
  passwordEnrolAndSignIn,
  redeemSignInQr,
  setDeviceHomeProject,
  takePickedHomeProject,
} from './enrolment';
import { signIn } from './signIn';

const { interviewer, colleague, severalProjects, demo, password, projects } = PRACTICE;
const PHONE = ['Test phone', '0.3.31'] as const;

let phone: ReturnType<typeof connectTestPhone>;
beforeEach(() => {
  phone = connectTestPhone();
});
afterEach(() => phone.disconnect());

const ids = async () => (await loadAccounts()).map(({ user_id }) => user_id);

test('a scanned code enrols the phone, and two colleagues sign in on it', async () => {
  const code = parseScannedQr(enrolmentQr());
  if (code.kind !== 'enroll') throw new Error('not an enrolment code');
  const device = await enrolDevice(code.server, code.code, ...PHONE);
  expect(device).toMatchObject({ server: PROJECT_SERVER, project_id: projects.flat.projectId });

  expect(await signIn(interviewer.email, password)).toEqual({
    user_id: interviewer.userId,
    name: interviewer.name,
    server: PROJECT_SERVER,
  });
  await signIn(colleague.email, password);
  expect(await loadAccounts()).toMatchObject([
    { user_id: interviewer.userId, collection_access: true, registration_access: true, coding_access: false },
    { user_id: colleague.userId, coding_history_access: expect.stringMatching(/^[0-9a-f]{64}$/) },
  ]);
  for (const { userId } of [interviewer, colleague]) {
    const { body } = await authedRequest(userId, '/api/v1/me/access');
    expect(body?.user).toMatchObject({ user_id: userId });
  }
  await signIn(interviewer.email, password);
  expect(await ids()).toEqual([colleague.userId, interviewer.userId]);
  await expect(enrolDevice(code.server, code.code, ...PHONE)).rejects.toThrow('already_enrolled');
});

test('a sign-in code selects the active slot, also from the demo', async () => {
  await setActiveSlot('demo');
  const code = parseScannedQr(signInQr());
  if (code.kind !== 'sign_in') throw new Error('not a sign-in code');
  const { account, projects: offered } = await redeemSignInQr(code.server, code.token, ...PHONE);
  expect([account.user_id, await loadActiveSlot()]).toEqual([interviewer.userId, 'active']);
  expect(offered.length).toBeGreaterThan(0);
  expect((await loadTokens(interviewer.userId))?.access_token).toBeTruthy();
});

test('a typed server enrols the phone with the password, and the user picks the home project', async () => {
  await expect(passwordEnrolAndSignIn(PROJECT_SERVER, '  ', password, ...PHONE)).rejects.toMatchObject({
    code: 'invalid_request',
  });
  await expect(passwordEnrolAndSignIn(DEMO_SERVER, 'a', password, ...PHONE)).rejects.toMatchObject({
    key: 'errServerNotAllowed',
  });
  expect(phone.sent).toEqual([]);

  const identifier = ` ${severalProjects.email} `;
  const { projects: offered } = await passwordEnrolAndSignIn(PROJECT_SERVER, identifier, password, ...PHONE);
  const chosen = offered.find(({ project_id }) => project_id !== offered[0]?.project_id);
  await setDeviceHomeProject(severalProjects.userId, chosen?.project_id ?? '');
  expect(await loadDevice()).toMatchObject({ project_id: chosen?.project_id, project_name: chosen?.name });
  expect(takePickedHomeProject(severalProjects.userId)).toBe(chosen?.project_id);
  expect(takePickedHomeProject(severalProjects.userId)).toBeUndefined();
});

test('a phone whose enrolment was forgotten only in part can enrol again', async () => {
  await enrolDevice(PROJECT_SERVER, PRACTICE.enrolmentCode, ...PHONE);
  let deleted = 0;
  secureStoreFault.beforeDelete = () => {
    deleted += 1;
    if (deleted === 2) throw new Error('the app ends here');
  };
  await expect(forgetDevice()).rejects.toThrow('the app ends here');
  secureStoreFault.beforeDelete = undefined;
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, ...PHONE);
  expect(await ids()).toEqual([interviewer.userId]);
});

test('the demo has a phone of its own beside the real one', async () => {
  await enrolDevice(PROJECT_SERVER, PRACTICE.enrolmentCode, ...PHONE);
  await signIn(interviewer.email, password);
  await enrolDemoDevice(DEMO_SERVER, demo.username, password, ...PHONE);
  await signIn(demo.username, password, 'demo');
  expect([await loadActiveSlot(), await ids()]).toEqual(['demo', [demo.userId]]);

  // The account of the other slot is out of reach until its slot is selected again.
  expect(await loadTokens(interviewer.userId)).toBeUndefined();
  await expect(authedRequest(interviewer.userId, '/api/v1/me/access')).rejects.toThrow('not_in_slot');
  await expect(signIn(interviewer.email, password, 'active')).rejects.toThrow('not_in_slot');
  await setActiveSlot('active');
  expect(await ids()).toEqual([interviewer.userId]);
  expect((await authedRequest(interviewer.userId, '/api/v1/me/access')).status).toBe(200);
});

test('a slot that is switched while the server answers stores nothing', async () => {
  await enrolDevice(PROJECT_SERVER, PRACTICE.enrolmentCode, ...PHONE);
  answerRequestsWith(async (request) => {
    await setActiveSlot('demo');
    return phone.server.fetch(request);
  });
  await expect(signIn(interviewer.email, password)).rejects.toThrow('not_in_slot');
  expect(await loadActiveSlot()).toBe('demo');
  expect(Object.keys(secureItems()).filter((key) => /accounts|tokens/.test(key))).toEqual([]);
});

test('a home project is written to the phone of its own server, also when the slot was switched meanwhile', async () => {
  await enrolDemoDevice(DEMO_SERVER, demo.username, password, ...PHONE);
  await setActiveSlot('active');
  await passwordEnrolAndSignIn(PROJECT_SERVER, severalProjects.email, password, ...PHONE);
  answerRequestsWith(async (request) => {
    await setActiveSlot('demo');
    return phone.server.fetch(request);
  });
  await setDeviceHomeProject(severalProjects.userId, projects.tree.projectId);
  const homes = await Promise.all((['active', 'demo'] as const).map(loadDevice));
  expect(homes.map((device) => device?.project_id)).toEqual([projects.tree.projectId, projects.demo.projectId]);
});

test('accounts from before servers were stored lose their session to a new enrolment', async () => {
  const standalone = { user_id: 's', name: 'S', standalone: true };
  await setSecureItem('accounts', JSON.stringify([{ user_id: 'old', name: 'Old' }, standalone]));
  await setSecureItem('tokens.old', '{}');
  await enrolDevice(PROJECT_SERVER, PRACTICE.enrolmentCode, ...PHONE);
  expect(await loadAccounts()).toEqual([
    { user_id: 'old', name: 'Old', server: 'unknown', needs_sign_in: true },
    standalone,
  ]);
  expect(secureItems()).not.toHaveProperty(['tokens.old']);
});

interface SpoiledReply {
  device_secret?: string;
  access_token?: string;
  user: { user_id: string };
  access: { user: object };
}

describe('a malformed success', () => {
  /** Lets the practice server answer and then spoils the reply. */
  const spoil = (change: (reply: SpoiledReply) => void) =>
    answerRequestsWith(async (request) => {
      const reply = (await (await phone.server.fetch(request)).json()) as SpoiledReply;
      change(reply);
      return Response.json(reply);
    });
  const malformed = { status: 200, code: 'malformed_response' };

  test.each<[string, (reply: SpoiledReply) => void]>([
    ['no device secret', (reply) => delete reply.device_secret],
    ['an empty refresh token', (reply) => Object.assign(reply, { refresh_token: '' })],
    ['an unreadable expiry', (reply) => Object.assign(reply, { access_expires_at: 'soon' })],
    ["another user's access", (reply) => Object.assign(reply.access.user, { user_id: '7' })],
  ])('leaves the phone as it was: %s', async (_, change) => {
    spoil(change);
    const enrol = passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, ...PHONE);
    await expect(enrol).rejects.toMatchObject(malformed);
    expect(secureItems()).not.toHaveProperty('device');
    expect(secureItems()).not.toHaveProperty('accounts');
  });

  test('does not replace good tokens, and a numeric user id is one', async () => {
    await enrolDevice(PROJECT_SERVER, PRACTICE.enrolmentCode, ...PHONE);
    spoil((reply) => Object.assign(reply.user, { user_id: Number(reply.user.user_id) }));
    await signIn(interviewer.email, password);
    const tokens = await loadTokens(interviewer.userId);
    spoil((reply) => delete reply.access_token);
    await expect(signIn(interviewer.email, password)).rejects.toMatchObject(malformed);
    expect(await loadTokens(interviewer.userId)).toEqual(tokens);
  });
});
