import { PRACTICE } from '../../../practice-server/accounts';
import { authedRequest } from '../../accounts/authedRequest';
import type { CaseDetail } from '../../model/cases';
import { randomUUID } from '../../platform/crypto';
import { answerRequestsWith } from '../../platform/http.node';
import { deleteCase, getCase, listCases } from '../../store/cases/cases';
import { getConsentConfig } from '../../store/consent/consentStore';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { fetchCaseDetail, fetchCasePage, getCachedIdentifierTypes, refreshCases } from './caseList';
import { refreshReferenceData } from './referenceData';

const { projectId, siteId } = PRACTICE.projects.flat;
const CASES = '/api/v1/intake/cases';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  phone = await signInTestInterviewer();
  await refreshReferenceData(phone.userId, phone.db);
});
afterEach(() => phone.end());

async function register(deceased_name: string): Promise<string> {
  const fields = { deceased_name, deceased_sex: 'female', date_of_death: '2024-03-10', age_years: '60' };
  const body = { project_id: projectId, site_id: siteId, client_death_id: randomUUID(), ...fields };
  const reply = await authedRequest(phone.userId, '/api/v1/intake/deaths', { method: 'POST', body });
  const detail = reply.body?.case as CaseDetail | undefined;
  return detail?.death_id ?? '';
}
const onServer = (deathId: string) => {
  const death = phone.server.state.deaths.get(deathId);
  if (!death) throw new Error('no such death');
  return death;
};
const refresh = async () => (await refreshCases(phone.userId, phone.db)).map(({ death_id }) => death_id);
const detailsAsked = () => phone.takeSent().filter((request) => request.startsWith(`GET ${CASES}/`)).length;

test('the list is refreshed with one request for each case that changed', async () => {
  const [first, second, third] = [await register('Asha'), await register('Usha'), await register('Nisha')];
  phone.takeSent();
  expect(await refresh()).toEqual([third, second, first]);
  expect(detailsAsked()).toBe(3);
  expect((await getCachedIdentifierTypes(phone.db, projectId)).map(({ code }) => code)).toEqual(['CRS', 'HH']);
  expect(await getConsentConfig(phone.db, projectId)).toMatchObject({ consent_required: true });

  Object.assign(onServer(first), { state: 'paused' });
  Object.assign(onServer(second), { state: 'submitted' });
  expect(await refresh()).toEqual([third, first]);
  expect(detailsAsked()).toBe(1);
  expect((await listCases(phone.db)).map(({ state }) => state)).toEqual(['registered', 'paused']);

  // Listed, but gone when it is asked for.
  Object.assign(onServer(third), { updated_at: new Date().toISOString() });
  phone.server.misbehave({ path: `${CASES}/${third}`, status: 404, code: 'not_found' });
  expect(await refresh()).toEqual([first]);
});

test('a failing refresh leaves the list as it was', async () => {
  const deathId = await register('Asha');
  await refresh();
  await register('Usha');
  phone.server.misbehave({ path: `${CASES}/*`, status: 500 });
  await expect(refresh()).rejects.toMatchObject({ status: 500 });
  expect((await listCases(phone.db)).map(({ death_id }) => death_id)).toEqual([deathId]);
});

test('respondents can be asked for consent although a case has not arrived', async () => {
  await register('Asha');
  phone.server.misbehave({ path: `${CASES}/*`, drop: 'before' });
  await expect(refresh()).rejects.toThrow(TypeError);
  expect(await getConsentConfig(phone.db, projectId)).toMatchObject({ consent_required: true });
});

test('what comes to the phone or leaves it while the list is on its way is newer than the list', async () => {
  const sent = await register('Asha');
  await refresh();
  let registered = '';
  answerRequestsWith(async (request) => {
    const reply = await phone.server.fetch(request);
    if (new URL(request.url).pathname.endsWith(CASES)) {
      answerRequestsWith(phone.server.fetch);
      registered = await register('Usha');
      await fetchCaseDetail(phone.userId, phone.db, registered);
      await deleteCase(phone.db, projectId, sent);
    }
    return reply;
  });
  await refresh();
  expect((await listCases(phone.db)).map(({ death_id }) => death_id)).toEqual([registered]);
});

test('a change whose details were lost on the way arrives with the next refresh', async () => {
  const deathId = await register('Asha');
  await refresh();
  Object.assign(onServer(deathId), { state: 'paused' });
  phone.server.misbehave({ path: `${CASES}/${deathId}`, drop: 'before' });
  await refresh();
  await refresh();
  expect((await listCases(phone.db)).map(({ state }) => state)).toEqual(['paused']);
});

test('pages are read to the end, up to a limit', async () => {
  let pages = 0;
  let last = 25;
  answerRequestsWith(async (request) => {
    if (!new URL(request.url).pathname.endsWith(CASES)) return phone.server.fetch(request);
    pages += 1;
    return Response.json({ cases: [], next_cursor: pages % last === 0 ? null : `page ${pages}` });
  });
  expect(await refresh()).toEqual([]);
  expect(pages).toBe(25);
  last = 1000;
  await expect(refresh()).rejects.toThrow('case_page_limit');
  expect(pages).toBe(50);
  for (const limit of [0, 201, 1.5]) {
    await expect(fetchCasePage(phone.userId, projectId, { limit })).rejects.toThrow('case_page_limit');
  }
  expect(pages).toBe(50);
});

test('a case is read from the server, and without a connection from the phone', async () => {
  const deathId = await register('Asha');
  const fetch = (options = {}) => fetchCaseDetail(phone.userId, phone.db, deathId, options);
  const loseConnection = () => phone.server.misbehave({ path: `${CASES}/*`, drop: 'before' });
  loseConnection();
  await expect(fetch()).rejects.toThrow(TypeError);
  await expect(fetch({ expectedProjectId: 'other' })).rejects.toBeDefined();
  await fetch({ persist: false });
  expect(await getCase(phone.db, deathId)).toBeUndefined();
  const detail = await fetch();
  loseConnection();
  expect(await fetch()).toEqual(detail);
  phone.server.misbehave({ path: `${CASES}/*`, status: 429, times: 2 });
  expect(await fetch()).toEqual(detail);
  Object.assign(onServer(deathId), { updated_at: new Date().toISOString() });
  await expect(refresh()).rejects.toMatchObject({ status: 429 });
  loseConnection();
  await expect(fetch({ expectedProjectId: 'other' })).rejects.toThrow(TypeError);

  phone.server.misbehave({ path: `${CASES}/*`, status: 404, code: 'not_found' });
  await expect(fetch()).rejects.toMatchObject({ status: 404 });
  expect(await getCase(phone.db, deathId)).toBeUndefined();
  await fetch();
  Object.assign(onServer(deathId), { state: 'completed' });
  expect((await fetch()).state).toBe('completed');
  expect(await getCase(phone.db, deathId)).toBeUndefined();

  await phone.db.runAsync("DELETE FROM meta WHERE key = 'referenceData'");
  await expect(fetch()).rejects.toThrow('project_forbidden');
  await expect(refresh()).rejects.toThrow('reference_data_required');
});
