/*
 * Exercises the intake calls against a stubbed HTTP layer, as a test interviewer signed in afresh
 * for each test. `answer` sets one reply and empties the shared `requests`, so it has to run
 * before the call it serves; the test then checks what the call returned or threw, and what it
 * sent. Broken replies are made by overwriting members of a reply that would pass.
 */
import { answerRequestsWith } from '../platform/http.node';
import { signInTestInterviewer } from '../testing/testInterviewer';
import {
  getDeathRegistrationAccess,
  getNativeRegisteredDeaths,
  getNativeRegistrationCase,
  patchNativeDeathRegistration,
  patchSupervisedDeath,
  postNativeDeathRegistration,
} from './deathRegistrationApi';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  phone = await signInTestInterviewer();
});
afterEach(() => phone.end());

const requests: Request[] = [];
/** The server's answer to the next request. */
function answer(body: object): void {
  requests.length = 0;
  answerRequestsWith(async (request) => {
    requests.push(request);
    // Built anew for each request, because the body of a `Response` can be read only once.
    return Response.json(body);
  });
}

/**
 * A lone `update` link is the reduced form that `isRegistrationCase` accepts without `self`,
 * `attempts` and `visit`.
 */
const links = { update: '/api/v1/intake/deaths/9' };
const full = { self: '', attempts: '', visit: '', more: '' };
/**
 * The slash in `death_id` shows whether the id is encoded: unencoded, it would add a segment to
 * the path.
 */
const detail = {
  death_id: 'a/b',
  project_id: 'RIVER',
  site_id: 'R1',
  state: 'registered',
  updated_at: '2026-09-01',
  deceased: { age_years: 42 },
  household_address: {},
  informant: {},
  links,
};

test.each([
  { links: { ...links, self: '' } },
  { links: { update: '/api/v1/intake/cases/9' } },
  { links, prefill: null },
  { links, unique_id: 7 },
])('the answer to a registration must not be that of another road: %j', async (more) => {
  const registered = { death_id: '9', unique_id: 'R-9' };
  answer({ case: { ...registered, links } });
  expect(await postNativeDeathRegistration(phone.userId, { project_id: 'RIVER' })).toEqual(registered);
  answer({ case: { ...registered, ...more } });
  await expect(postNativeDeathRegistration(phone.userId, { project_id: 'RIVER' })).rejects.toMatchObject({
    status: 200,
    code: 'malformed_response',
  });
});

test('a case is taken only when it is the one asked for, and sound', async () => {
  const read = () => getNativeRegistrationCase(phone.userId, 'a/b');
  answer({ case: { ...detail, links: full } });
  expect(await read()).toMatchObject({ death_id: 'a/b' });
  expect(new URL(requests[0]?.url ?? '').pathname).toBe('/api/v1/intake/cases/a%2Fb');
  // Each entry spoils one member. The age '42' fails because `Number.isFinite` does not convert
  // text, and two links are no longer the reduced form, so `attempts` and `visit` are missed.
  for (const wrong of [
    { death_id: 'other' },
    { updated_at: '' },
    { deceased: { age_years: '42' } },
    { links: { update: '', self: '' } },
    { remarks: 5 },
  ]) {
    answer({ case: { ...detail, ...wrong } });
    await expect(read()).rejects.toThrow('malformed_response');
  }
});

test('a correction says which state of the case it was made on', async () => {
  answer({ case: detail, warnings: [] });
  await patchNativeDeathRegistration(phone.userId, 'a/b', { remarks: 'x' }, '2026-09-01');
  expect(await requests[0]?.json()).toEqual({ remarks: 'x', if_updated_at: '2026-09-01' });
  // An empty array is truthy, so `warnings` is handed on even with nothing in it.
  expect(await patchSupervisedDeath(phone.userId, 'a/b', { remarks: 'x' }, '')).toEqual({ warnings: [] });
  expect(await requests[1]?.json()).toEqual({ remarks: 'x' });
});

test('the list is asked for page by page; without a network the access is unknown, not refused', async () => {
  answer({ deaths: [], next_cursor: null });
  await getNativeRegisteredDeaths(phone.userId, true, 'a b');
  expect(new URL(requests[0]?.url ?? '').search).toBe('?limit=50&registered=mine&cursor=a+b');
  // Only a `TypeError` is read as a missing network; `getDeathRegistrationAccess` rethrows other
  // errors.
  answerRequestsWith(async () => {
    throw new TypeError('Network request failed');
  });
  expect(await getDeathRegistrationAccess(phone.userId)).toBeUndefined();
});
