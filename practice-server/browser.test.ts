import { PRACTICE } from './accounts';
import { isSolution } from './demo';
import { createPracticeServer } from './server';
import { send, signIn } from './testPhone';

const { flat } = PRACTICE.projects;

test('the browser signs in with a cookie, and changes things only with the token of its session', async () => {
  const server = createPracticeServer();
  const login = (password: string, next: string) =>
    server.fetch(
      new Request('http://practice.test/vaauth/valogin', {
        method: 'POST',
        body: new URLSearchParams({ identifier: PRACTICE.interviewer.email, password, next }),
      }),
    );
  expect((await login('guess', '/app/')).status).toBe(401);
  expect((await login(PRACTICE.password, '//elsewhere.example')).headers.get('location')).toBe('/app/');
  const cookie = (await login(PRACTICE.password, '/app/deaths')).headers.get('set-cookie')?.split(';')[0] ?? '';

  const access = await send(server, 'GET', '/api/v1/me/access', undefined, { cookie });
  const csrf = access.headers.get('x-csrftoken') ?? '';
  const post = (path: string, body: unknown, token = csrf) =>
    send(server, 'POST', `/api/v1/intake${path}`, body, { cookie, 'X-CSRFToken': token });
  const place = { project_id: flat.projectId, site_id: flat.siteId };
  expect((await post('/drafts', place, 'stale')).body.code).toBe('csrf_failed');

  const { draft } = (await post('/drafts', place)).body;
  const completion = { valid: true, issues: [], data: { Id10013: 'yes' } };
  const submit = () => post(`/drafts/${draft.draft_id}/submit`, { completion, if_updated_at: draft.updated_at });
  expect((await submit()).body.code).toBe('consent_required');

  const { notice_versions } = (
    await send(server, 'GET', `/api/v1/intake/consent-config?project_id=${flat.projectId}`, undefined, { cookie })
  ).body;
  const [notice] = notice_versions;
  const consent = {
    client_id: crypto.randomUUID(),
    client_draft_id: null,
    notice_version_id: notice.notice_version_id,
    notice_language: notice.language,
    notice_sha256: notice.text_sha256,
    decision: 'granted',
    purposes: notice.purposes.map(({ code }: { code: string }) => ({ code, granted: true })),
    mode: 'signed',
    witness_present: false,
    supersedes_client_id: null,
    recorded_at: new Date().toISOString(),
  };
  expect((await post(`/drafts/${draft.draft_id}/consent`, { consent })).body.decision).toBe('granted');
  expect((await submit()).body.code).toBe('draft_stale');
  const sent = await post(`/drafts/${draft.draft_id}/submit`, { completion });
  expect([sent.status, sent.body.superseded, sent.body.validation_err]).toEqual([201, false, []]);
  const again = await post(`/drafts/${draft.draft_id}/submit`, { completion });
  expect([again.status, again.body.va_sid, again.body.kept]).toEqual([200, sent.body.va_sid, 'incoming']);
});

test('a viewer is not led to a workspace that would refuse the case', async () => {
  const server = createPracticeServer();
  const [{ va_sid } = { va_sid: '' }] = [...server.state.interviews.values()].filter(
    ({ project_id, workflow_state }) => project_id === flat.projectId && workflow_state === 'reviewer_eligible',
  );
  const open = async (person: { email: string }) => {
    const { email: identifier } = person;
    const body = new URLSearchParams({ identifier, password: PRACTICE.password });
    const login = await server.fetch(new Request('http://practice.test/vaauth/valogin', { method: 'POST', body }));
    const cookie = login.headers.get('set-cookie')?.split(';')[0] ?? '';
    return (await send(server, 'GET', `/coding/area/${encodeURIComponent(va_sid)}`, undefined, { cookie })).status;
  };
  expect([await open(PRACTICE.viewer), await open(PRACTICE.dataManager), await open(PRACTICE.mentor)]).toEqual([
    200, 302, 302,
  ]);
});

test('the demo gives an account to whoever did the calculation, until the user deletes it', async () => {
  const server = createPracticeServer();
  const demo = { 'X-Practice-Host': 'demo.tamsel.example' };
  const signup = '/api/v1/auth/demo-signup';
  expect((await send(server, 'GET', `${signup}/challenge`)).body.code).toBe('wrong_database');
  const { body: challenge } = await send(server, 'GET', `${signup}/challenge`, undefined, demo);
  const solve = (salt: string, bits: number) => {
    let number = 0;
    while (!isSolution(salt, String(number), bits)) number += 1;
    return String(number);
  };
  expect([solve('abc', 0), solve('abc', 8), solve('abc', 12)]).toEqual(['0', '252', '1322']);
  const solution = solve(challenge.salt, challenge.difficulty);
  const ask = (username: string, captcha: object, password: string = PRACTICE.password) =>
    send(server, 'POST', signup, { username, password, captcha: { ...challenge, solution, ...captcha } }, demo);
  expect((await ask('tester', { difficulty: 0 })).body.code).toBe('captcha_failed');
  expect((await ask('practice', {}, 'another-password')).body.code).toBe('username_taken');
  expect((await ask('tester', {})).status).toBe(201);
  const tester = await signIn(server, { username: 'tester' });
  expect(tester.session.access.projects[0].project_id).toBe('DEMO');

  const leave = (password: string) => tester.post('/me/account/delete', { password });
  expect((await leave('guess')).body.code).toBe('wrong_password');
  expect((await leave(PRACTICE.password)).body).toEqual({ deleted: true });
  expect((await tester.get('/me/access')).status).toBe(401);
});

test('a page or a test changes a record, and the phone hears that its access changed', async () => {
  const server = createPracticeServer();
  const phone = await signIn(server, PRACTICE.interviewer);
  const path = `/practice/state/users/${PRACTICE.interviewer.userId}`;
  await send(server, 'PATCH', path, { grants: [{ project_id: flat.projectId, role: 'death_reporter' }] });
  const { notifications } = (await phone.get('/me/notifications?after=0')).body;
  expect(notifications).toMatchObject([{ kind: 'access_changed', project_id: flat.projectId }]);
  const { projects } = (await phone.get('/me/access')).body;
  expect(projects[0].actions.interview).toEqual([]);
  expect((await send(server, 'GET', '/practice/state/__proto__')).status).toBe(404);
});
