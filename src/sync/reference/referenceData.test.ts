import { PRACTICE } from '../../../practice-server/accounts';
import { trainingProjectFor } from '../../accounts/accountAccess';
import { authedRequest } from '../../accounts/authedRequest';
import type { AccessSummary } from '../../model/access';
import { saveRegistration } from '../../store/cases/registrations';
import { getMeta, setMeta } from '../../store/db/meta';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { listPausedProjects } from './pausedProjects';
import {
  canUseBundledFallbackForProject,
  markProjectDefinitionServed,
  refreshAuthorizedProjectDefinitions,
} from './projectDefinitions';
import { reconcileReferenceAccess, refreshReferenceData, trainingProjectOnPhone } from './referenceData';
import { getCachedReferenceData, readStoredPack } from './referencePack';

const { severalProjects } = PRACTICE;
const { flat, tree, gated } = PRACTICE.projects;
const DAY = 24 * 60 * 60_000;
const ACCESS = '/api/v1/me/access';
const FORM_OPTIONS = `/api/v1/organization/${flat.projectId}/form-options`;

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  phone = await signInTestInterviewer(severalProjects);
});
afterEach(async () => {
  vi.useRealTimers();
  await phone.end();
});

const refresh = (force = false) => refreshReferenceData(phone.userId, phone.db, { force });
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms);
const asked = (path: string) => phone.takeSent().filter((request) => request === `GET ${path}`).length;
const loseConnection = (times: number) => phone.server.misbehave({ path: ACCESS, drop: 'before', times });
const user = () => {
  const found = phone.server.state.users.get(phone.userId);
  if (!found) throw new Error('no user');
  return found;
};
const withdraw = (projectId: string) => {
  user().grants = user().grants.filter((grant) => grant.project_id !== projectId);
};
const projectIdsOf = (pack: Awaited<ReturnType<typeof getCachedReferenceData>>) =>
  pack?.projects.map(({ project }) => project.project_id);

test('an account’s projects are downloaded once a day, with places, questionnaire settings and translations', async () => {
  const pack = await refresh();
  expect(pack.bootstrap).toMatchObject({ user: { user_id: phone.userId }, instrument_version: '2026081401' });
  expect(projectIdsOf(pack)).toEqual([flat.projectId, tree.projectId, gated.projectId]);
  expect(pack.projects[0]).toMatchObject({
    project: { web_intake_mode: 'both', sites: [{ site_id: 'R1' }, { site_id: 'R2' }] },
    units: { scoped: false, units: [] },
  });
  expect(pack.projects[1]?.units).toMatchObject({ scoped: true, levels: { length: 3 } });
  expect(JSON.stringify(pack)).not.toContain('translations":');
  expect(await getMeta(phone.db, 'translations:WHO_2022_VA:hi:1', flat.projectId)).toHaveProperty('questions');
  phone.takeSent();

  pass(DAY - 1);
  expect(await refresh()).toEqual(pack);
  expect(phone.takeSent()).toEqual([]);
  pass(1);
  await refresh();
  expect(asked(FORM_OPTIONS)).toBe(1);
});

test('one download at a time: a forced one waits for the running one, everybody else joins', async () => {
  const first = refresh();
  const joined = refresh();
  const forced = refresh(true);
  const late = [refresh(), refresh(true)];
  expect([joined === first, forced === first, late.every((call) => call === forced)]).toEqual([true, false, true]);
  await Promise.all([first, forced]);
  expect(asked(FORM_OPTIONS)).toBe(2);
  await refresh();
  expect(asked(FORM_OPTIONS)).toBe(0);

  const join = () => refreshReferenceData(phone.userId, phone.db, { force: true, join: true });
  await Promise.all([refresh(), join(), join()]);
  expect(asked(FORM_OPTIONS)).toBe(1);
  await Promise.all([join(), join()]);
  expect(asked(FORM_OPTIONS)).toBe(1);
});

test('without a connection the old copy serves, and a day passes before the next unforced try', async () => {
  loseConnection(2);
  await expect(refresh()).rejects.toThrow(TypeError);
  await expect(refresh()).rejects.toThrow('reference_refresh_throttled');
  await expect(refresh(true)).rejects.toThrow(TypeError);
  expect(asked(ACCESS)).toBe(2);

  const pack = await refresh(true);
  phone.takeSent();
  pass(DAY);
  loseConnection(1);
  expect(await refresh()).toEqual(pack);
  expect(await refresh()).toEqual(pack);
  expect(asked(ACCESS)).toBe(1);
  // A clock that was ahead when the attempt failed holds nothing up.
  pass(-DAY / 2);
  await setMeta(phone.db, 'referenceDataAttemptAt', Date.now() + 1000 * DAY);
  pass(DAY * 2);
  await refresh();
  expect(asked(FORM_OPTIONS)).toBe(1);
});

test('a withdrawn project leaves the phone even when the download fails; its unsent work stays and is named', async () => {
  await refresh();
  const unsent = { client_death_id: 'r1', site_id: tree.siteId, fields: { deceased_name: 'Asha' } };
  await saveRegistration(phone.db, { ...unsent, project_id: tree.projectId });
  withdraw(tree.projectId);
  phone.server.misbehave({ path: '/api/v1/organization/*', status: 500 });
  await expect(refresh(true)).rejects.toMatchObject({ status: 500 });
  expect(await getCachedReferenceData(phone.db)).toBeUndefined();
  expect(await readStoredPack(phone.db)).toMatchObject({ bundledInstrumentVersion: 'partial', readyAt: 0 });
  expect(await getMeta(phone.db, 'project', tree.projectId)).toBeUndefined();
  const granted = new Set([flat.projectId, gated.projectId]);
  const note = { projectId: tree.projectId, projectName: tree.name };
  expect(await listPausedProjects(phone.db, granted)).toEqual([note]);

  expect(projectIdsOf(await refresh(true))).toEqual([...granted]);
  user().grants = [];
  await expect(refresh(true)).rejects.toMatchObject({ status: 403, code: 'no_collection_access' });
});

test('a withdrawn project stays for as long as one of its interviews is open', async () => {
  await refresh();
  const isOnPhone = async () => (await getMeta(phone.db, 'project', tree.projectId)) !== undefined;
  const close = holdDraftOpen('d1', tree.projectId);
  withdraw(tree.projectId);
  await refresh(true);
  expect(await isOnPhone()).toBe(true);
  close();
  await refresh(true);
  expect(await isOnPhone()).toBe(false);
});

const accessNow = async () => (await authedRequest(phone.userId, ACCESS)).body as unknown as AccessSummary;

test('changed rights are applied to the stored projects without a download', async () => {
  expect(await reconcileReferenceAccess(phone.db, await accessNow())).toBeUndefined();
  await refresh();
  withdraw(gated.projectId);
  user().grants = user().grants.map((grant) =>
    grant.project_id === flat.projectId ? { ...grant, site_id: 'R2' } : grant,
  );
  const access = await accessNow();
  phone.takeSent();
  const pack = await reconcileReferenceAccess(phone.db, access);
  expect(projectIdsOf(pack)).toEqual([flat.projectId, tree.projectId]);
  expect(pack?.projects[0]?.project.sites.map(({ site_id }) => site_id)).toEqual(['R2']);
  expect(await getCachedReferenceData(phone.db)).toEqual(pack);
  expect(phone.takeSent()).toEqual([]);

  const elsewhere = access.projects.slice(0, 1).map((project) => ({ ...project, project_id: 'new' }));
  await expect(reconcileReferenceAccess(phone.db, { ...access, projects: elsewhere })).rejects.toThrow(
    'instrument_incompatible',
  );
  expect(await getCachedReferenceData(phone.db)).toEqual(pack);
});

test('the training project is known to the phone after a restart', async () => {
  expect(await trainingProjectOnPhone(phone.db)).toBeUndefined();
  await setMeta(phone.db, 'training.project_id', '1');
  expect(await trainingProjectOnPhone(phone.db, 'somebody')).toBe('1');
  expect(trainingProjectFor('somebody')).toBe('1');
});

test.each([
  ['another questionnaire', { form_types: [{ instrument_code: 'OTHER', is_default: true }] }],
  ['an unknown way of intake', { web_intake_mode: 'paper' }],
])('a project with %s is not taken over', async (_, change) => {
  const pack = await refresh();
  phone.intercept(FORM_OPTIONS, (reply) => ({ ...reply, ...change }));
  await expect(refresh(true)).rejects.toThrow('instrument_incompatible');
  expect(await getCachedReferenceData(phone.db)).toEqual(pack);
});

test('a project without start values may leave them out', async () => {
  phone.intercept(`/api/v1/intake/projects/${flat.projectId}/prefill-policy`, () => ({}));
  expect(projectIdsOf(await refresh())).toContain(flat.projectId);
});

test('every project’s questionnaire is fetched ahead, and then no longer replaced by the built-in one', async () => {
  const check = () => refreshAuthorizedProjectDefinitions(phone.userId, phone.db);
  await expect(check()).rejects.toThrow('reference_data_required');
  const pack = await refresh();
  const usable = (projectId: string) => canUseBundledFallbackForProject(phone.userId, phone.db, projectId);
  expect(await usable(flat.projectId)).toBe(true);

  phone.server.misbehave({ path: '/api/v1/instruments/*/definition', status: 503 });
  phone.takeSent();
  const [checked, joined] = await Promise.all([check(), check()]);
  expect(joined).toBe(checked);
  expect(checked).toEqual([
    { projectId: flat.projectId, available: false, error: 'definition_unavailable' },
    { projectId: tree.projectId, available: true },
    { projectId: gated.projectId, available: true },
  ]);
  expect([await usable(flat.projectId), await usable(tree.projectId)]).toEqual([true, false]);
  expect(phone.takeSent()).toHaveLength(3);

  expect((await check()).every(({ available }) => available)).toBe(true);
  expect(phone.takeSent()).toHaveLength(1);

  const [entry] = structuredClone(pack.projects);
  if (!entry) throw new Error('no project');
  entry.project.form_options.enabled_extensions = ['another'];
  expect(await refreshAuthorizedProjectDefinitions(phone.userId, phone.db, { ...pack, projects: [entry] })).toEqual([
    { projectId: flat.projectId, available: false, error: 'invalid_definition' },
  ]);
  phone.server.misbehave({ path: '/api/v1/instruments/*/definition', status: 403, code: 'project_forbidden' });
  entry.project.form_options.definition_sha256 = '0'.repeat(64);
  await expect(
    refreshAuthorizedProjectDefinitions(phone.userId, phone.db, { ...pack, projects: [entry] }),
  ).rejects.toMatchObject({ status: 403 });
  await expect(markProjectDefinitionServed(phone.userId, phone.db, ' ')).rejects.toThrow('invalid_definition_identity');
  await setMeta(phone.db, 'servedDefinition', 1, flat.projectId);
  await expect(usable(flat.projectId)).rejects.toThrow('invalid_definition_served_state');
});
