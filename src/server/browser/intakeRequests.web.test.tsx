import {
  fetchClientBootstrap,
  getCaseDetail,
  getCases,
  getRegisteredDeaths,
  parseProjectFormOptions,
  submitDraft,
} from './intakeRequests';
import { getMentorCoderCases, retractMentorNote } from './mentoringRequests';

const ACCESS = {
  user: { user_id: '1', name: 'Asha' },
  is_admin: false,
  roles: ['reviewer'],
  demo_coding: { available: false, project_ids: [] },
  projects: [],
};
const csrf = { header: 'X-CSRFToken', token: 'c', training: true } as const;

/** Answers every request of the page the same way; gives the addresses asked for. */
function serve(body: unknown, status = 200, headers: Record<string, string> = {}): string[] {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (path: string) => {
    asked.push(path);
    return Response.json(body, { status, headers });
  });
  return asked;
}
afterEach(() => {
  vi.unstubAllGlobals();
});

test('the first request tells who is signed in or where to sign in', async () => {
  serve(ACCESS, 200, { 'X-CSRFToken': 'fresh' });
  expect(await fetchClientBootstrap()).toMatchObject({
    authenticated: true,
    bootstrap: { user: { name: 'Asha' }, csrf: { token: 'fresh' }, capabilities: { reviewing: true, intake: false } },
  });
  for (const code of ['unauthorized', 'session_expired', 'session_idle', 'session_revoked']) {
    serve({ code }, 401);
    expect(await fetchClientBootstrap()).toEqual({ authenticated: false, loginUrl: '/vaauth/valogin?next=%2Fapp%2F' });
  }
  serve({ code: 'terms_required' }, 403, { 'X-CSRFToken': 'fresh' });
  expect(await fetchClientBootstrap()).toMatchObject({ actionCode: 'terms_required', csrf: { token: 'fresh' } });
  serve(ACCESS);
  await expect(fetchClientBootstrap()).rejects.toMatchObject({ status: 200, code: 'malformed_response' });
});

test('addresses carry what is set, in order, and ids cannot leave their place', async () => {
  const asked = serve({ deaths: [], next_cursor: null });
  await getRegisteredDeaths();
  await getRegisteredDeaths(undefined, true, 'a b', true);
  await getCases('/cases');
  await getCases('/cases', undefined, null, 'P1');
  await getCaseDetail('/cases//', '../1?x', csrf);
  await getMentorCoderCases('D 1', '7', '30d');
  await getMentorCoderCases('D 1', '7', '30d', 'next');
  expect(await retractMentorNote('5')).toBeUndefined();
  expect(asked).toEqual([
    '/api/v1/intake/deaths?limit=50',
    '/api/v1/intake/deaths?limit=50&training=1&registered=mine&cursor=a+b',
    '/cases',
    '/cases?project_id=P1',
    '/cases/..%2F1%3Fx?training=1',
    '/api/v1/mentor/coders/7/cases?district=D%201&period=30d',
    '/api/v1/mentor/coders/7/cases?district=D%201&period=30d&after=next',
    '/api/v1/mentor/notes/5/retract',
  ]);
});

const draft = { draft_id: 'd', project_id: 'P', site_id: 'S' };
const created = { draft, va_sid: 'v', superseded: false, validation_err: [], can_code_now: 'yes' };
const replaced = { draft, va_sid: null, superseded: true, validation_err: null, can_code_now: true };

test.each([
  ['created', 201, created, { va_sid: 'v', can_code_now: false }],
  ['kept', 200, { ...created, kept: 'server', locked: true, can_code_now: true }, { locked: true, can_code_now: true }],
  ['superseded', 200, replaced, { va_sid: null, can_code_now: false }],
  ['kept without saying which', 200, created, undefined],
  ['superseded with a list of problems', 200, { ...replaced, validation_err: [] }, undefined],
  ['accepted for later', 202, created, undefined],
])('an interview sent from the browser: %s', async (_, status, reply, result) => {
  serve(reply, status);
  const sent = submitDraft('/drafts', 'd', {}, undefined, 'then');
  if (result) expect(await sent).toMatchObject(result);
  else await expect(sent).rejects.toMatchObject({ status, code: 'malformed_response' });
});

test('form options are checked where the browser reads them', async () => {
  const options = { web_intake_mode: 'both', narration_languages: [{ code: 'hi', label: 'Hindi' }], other: 1 };
  expect(parseProjectFormOptions(options)).toBe(options);
  for (const wrong of [
    null,
    [],
    { web_intake_mode: 'some' },
    { definition_sha256: 1 },
    { narration_languages: [{}] },
  ]) {
    expect(() => parseProjectFormOptions(wrong)).toThrow('malformed_response');
  }
  await expect(submitDraft('//evil.example', 'd', {})).rejects.toMatchObject({ code: 'invalid_request' });
});
