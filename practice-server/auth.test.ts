import { PRACTICE } from './accounts';
import { createPracticeServer } from './server';
import { PHONE, send, signIn } from './testPhone';

const auth = (end: string) => `/api/v1/auth${end}`;
const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

test('a phone enrols with the code, signs in, and its tokens run out and are renewed once', async () => {
  let time = Date.parse('2026-09-01T08:00:00Z');
  const server = createPracticeServer({ now: () => time });
  const post = (end: string, body: object) => send(server, 'POST', auth(end), body);

  const { body: device } = await post('/enroll', { code: PRACTICE.enrolmentCode, ...PHONE });
  const proof = { device_id: device.device_id, device_secret: device.device_secret };
  const credentials = { email: PRACTICE.interviewer.email, password: PRACTICE.password, app_version: '0.3.31' };
  expect((await post('/sessions', { ...proof, device_secret: 'guess', ...credentials })).body.code).toBe(
    'device_revoked',
  );
  const { body: first } = await post('/sessions', { ...proof, ...credentials });
  expect(first.access.user.user_id).toBe(first.user.user_id);

  const access = (token: string) => send(server, 'GET', '/api/v1/me/access', undefined, bearer(token));
  expect((await access(first.access_token)).headers.get('date')).toBe('Tue, 01 Sep 2026 08:00:00 GMT');
  time += 31 * 60_000;
  expect((await access(first.access_token)).status).toBe(401);

  const refresh = (refresh_token: string) =>
    post('/sessions/refresh', { refresh_token, ...proof, app_version: '0.3.31' });
  const { body: second } = await refresh(first.refresh_token);
  expect((await access(second.access_token)).status).toBe(200);
  expect((await refresh(first.refresh_token)).body.code).toBe('refresh_retry_race');

  const user = server.state.users.get(PRACTICE.interviewer.userId);
  if (user) user.revoked = true;
  expect((await access(second.access_token)).body.code).toBe('session_revoked');
  expect(JSON.stringify([...server.state.sessions.values(), ...server.state.devices.values()])).not.toMatch(
    new RegExp(`${second.access_token}|${proof.device_secret}`),
  );
});

test.each([
  [
    'a wrong password',
    '/password-enroll',
    { identifier: PRACTICE.interviewer.email, password: 'guess' },
    401,
    'invalid_credentials',
  ],
  ['an expired code', '/enroll', { code: PRACTICE.expiredEnrolmentCode }, 400, 'enrolment_invalid'],
  ['a field nobody sends', '/enroll', { code: PRACTICE.enrolmentCode, colour: 'blue' }, 400, 'invalid_request'],
  [
    'an unverified e-mail address',
    '/password-enroll',
    { identifier: PRACTICE.emailUnverified.email, password: PRACTICE.password },
    403,
    'email_unverified',
  ],
  [
    'an account without a grant',
    '/password-enroll',
    { identifier: PRACTICE.withoutGrant.email, password: PRACTICE.password },
    403,
    'no_interviewer_grant',
  ],
])('enrolment refuses %s', async (_, end, body, status, code) => {
  const log = vi.fn();
  const reply = await send(createPracticeServer({ log }), 'POST', auth(end), { ...body, ...PHONE });
  expect([reply.status, reply.body.code]).toEqual([status, code]);
  expect(log).toHaveBeenCalledTimes(code === 'invalid_request' ? 1 : 0);
});

test('a fourth phone takes the place of the one that the user picks', async () => {
  const server = createPracticeServer();
  const sent = { identifier: PRACTICE.deviceLimit.email, password: PRACTICE.password, ...PHONE };
  const refused = await send(server, 'POST', auth('/password-enroll'), sent);
  expect([refused.status, refused.body.code, refused.body.devices.length]).toEqual([409, 'device_limit', 3]);

  const phone = await signIn(server, PRACTICE.deviceLimit, { replace_device_id: refused.body.devices[1].device_id });
  const { devices } = (await phone.get('/me/devices')).body;
  expect(devices.map((device: { name: string }) => device.name)).toEqual(['Blue phone', 'Old phone', 'Test phone']);

  const removed = await phone.delete(`/me/devices/${phone.session.device_id}`);
  expect(removed.body).toEqual({ decommissioned: true, sessions_ended: 1, current: true });
  expect((await phone.get('/me/access')).status).toBe(401);
});

test('a sign-in code gives a password once, and a scanned token one session', async () => {
  const server = createPracticeServer();
  const { email, signInCode } = PRACTICE.newcomer;
  const redeem = () =>
    send(server, 'POST', auth('/sign-in-code/redeem'), { identifier: email, code: signInCode, accept_terms: true });
  const { password } = (await redeem()).body;
  expect((await signIn(server, { email }, { password })).session.terms_required).toBeUndefined();
  expect((await redeem()).body.code).toBe('invalid_code');

  const scan = () => send(server, 'POST', auth('/sign-in-qr/redeem'), { token: PRACTICE.signInToken, ...PHONE });
  expect((await scan()).body.user.user_id).toBe(PRACTICE.interviewer.userId);
  expect((await scan()).status).toBe(400);
});

test('terms and maintenance stand before the work; the demo server knows only its own people', async () => {
  const server = createPracticeServer();
  const phone = await signIn(server, PRACTICE.termsToAccept);
  expect(phone.session.terms_required).toBe(true);
  expect((await phone.get('/me/access')).body.code).toBe('terms_required');
  await phone.post('/me/terms', { accept_terms: true });
  expect((await phone.get('/me/access')).status).toBe(200);

  const blocked = await signIn(server, PRACTICE.accessBlocked);
  expect((await blocked.get('/me/access')).body.code).toBe('maintenance');

  const demo = await signIn(server, PRACTICE.demo);
  expect((await demo.get('/me/access')).body.projects[0].project_id).toBe('DEMO');
  expect((await demo.get('/me/access', undefined, { 'X-Practice-Host': 'practice.tamsel.example' })).status).toBe(401);
});
