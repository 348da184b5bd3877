import type { CaseDetail } from '../../model/cases';
import type { StoreHandle } from '../../model/storeHandle';
import { openTestStore, testDraft } from '../../testing/testStore';
import { getMeta, setMeta } from '../db/meta';
import { getDraftRow } from '../drafts/draftLists';
import { createDraftStore } from '../drafts/drafts';
import { noteSendError, sendRefusal } from '../sendErrors';
import { listActions, queueAction, setActionState } from './caseActions';
import { getCase, isCaseDetail, listCases, replaceCases, setCachedCaseState, upsertCase } from './cases';
import {
  acknowledgeRegistration,
  cleanRegistration,
  discardRegistration,
  getRegistration,
  getRegistrationRefusal,
  listRegistrations,
  resolveDraftHost,
  saveRegistration,
  setRegistrationRefusal,
  setRegistrationState,
} from './registrations';

const detail = (death_id: string, more: Partial<CaseDetail> = {}): CaseDetail => ({
  death_id,
  unique_id: `VA-${death_id}`,
  project_id: 'p1',
  site_id: 's1',
  state: 'registered',
  deceased: {},
  household_address: {},
  informant: {},
  links: { self: '/s', attempts: '/a', visit: '/v' },
  ...more,
});

const registration = (client_death_id: string, fields = { deceased_name: 'Asha' }) => ({
  client_death_id,
  project_id: 'p1',
  site_id: 's1',
  fields,
});

const saveDraft = (db: StoreHandle, id: string, clientDeathId?: string) =>
  createDraftStore(db, { projectId: 'p1', siteId: 's1', binding: { projectId: 'p1', clientDeathId } }).save(
    testDraft(id, { Id10013: 'yes' }),
  );

let db: StoreHandle;
beforeEach(async () => {
  db = await openTestStore();
});
afterEach(() => db.closeAsync());

const deathIds = async () => (await listCases(db)).map(({ death_id }) => death_id);

test.each([
  [{}, true],
  [{ state: '', site_id: '', code_now: true }, true],
  [{ prefill: null }, false],
  [{ code_now: null }, false],
  [{ unique_id: '' }, false],
  [{ links: { self: '', attempts: '' } }, false],
  [{ informant: null }, false],
])('a case from the server with %j counts as one: %j', (change, valid) => {
  expect(isCaseDetail({ ...detail('d1'), ...change })).toBe(valid);
});

test('a project’s list is replaced as a whole and never takes a case from another project', async () => {
  await replaceCases(db, 'p1', [detail('b'), detail('a')]);
  await upsertCase(db, detail('x', { project_id: 'p2' }));
  expect(await deathIds()).toEqual(['x', 'b', 'a']);
  await expect(replaceCases(db, 'p1', [detail('c'), detail('x')])).rejects.toThrow('project_mismatch');
  await expect(replaceCases(db, 'p1', [detail('c', { project_id: 'p2' })])).rejects.toThrow('project_mismatch');
  expect(await deathIds()).toEqual(['x', 'b', 'a']);
  await setCachedCaseState(db, 'a', 'paused');
  expect(await getCase(db, 'a')).toEqual(detail('a', { state: 'paused' }));
  // What is unchanged only moves, and keeps what the phone has learnt of it since.
  const unchanged = detail('a');
  await replaceCases(db, 'p1', [unchanged, detail('n')], undefined, new Set([unchanged]));
  expect([await deathIds(), await getCase(db, 'a')]).toEqual([['x', 'a', 'n'], detail('a', { state: 'paused' })]);
  await replaceCases(db, 'p1', []);
  expect(await deathIds()).toEqual(['x']);
});

test('a refused registration is corrected in its place', async () => {
  await saveRegistration(db, registration('r1'));
  const [first] = await listRegistrations(db);
  await setRegistrationState(db, 'r1', 'needs_edit');
  await setRegistrationRefusal(db, 'r1', { house: 'In use.' });
  await noteSendError(db, 'r1', 'refused');
  await saveRegistration(db, { ...registration('r1', { deceased_name: 'Usha' }), site_id: 's2' });
  expect(await listRegistrations(db)).toEqual([{ ...first, fields: { deceased_name: 'Usha' } }]);
  expect([await getRegistrationRefusal(db, 'r1'), await sendRefusal(db, 'r1')]).toEqual([{}, undefined]);
  await expect(saveRegistration(db, { ...registration('r1'), project_id: 'p2' })).rejects.toThrow('project_mismatch');
});

test('an accepted registration hands interviews, contacts and consent over to the case', async () => {
  await saveRegistration(db, registration('r1'));
  await saveDraft(db, 'i1', 'r1');
  const visit = { client_id: 'v1', project_id: 'p1', kind: 'visit', client_death_id: 'r1' } as const;
  await queueAction(db, { ...visit, body: { next_visit_at: null } });
  await setMeta(db, 'consent:reg:r1', { envelope: { decision: 'granted' } });
  const sent = (await getRegistration(db, 'r1'))?.fields;

  await expect(acknowledgeRegistration(db, 'r1', {}, sent)).rejects.toThrow('invalid_case_detail');
  await expect(acknowledgeRegistration(db, 'r1', detail('d1', { project_id: 'p2' }))).rejects.toThrow(
    'project_mismatch',
  );

  await saveRegistration(db, registration('r1', { deceased_name: 'Edited while it was sent' }));
  await acknowledgeRegistration(db, 'r1', detail('d1'), sent);
  expect(await getRegistration(db, 'r1')).toBeDefined();
  expect(await getMeta(db, 'consent:reg:r1')).toBeDefined();
  expect(await getDraftRow(db, 'i1')).toMatchObject({ death_id: 'd1', unique_id: 'VA-d1' });
  expect(await listActions(db)).toMatchObject([{ death_id: 'd1', body: { next_visit_at: null } }]);
  expect(await deathIds()).toEqual(['d1']);

  await acknowledgeRegistration(db, 'r1', detail('d1', { state: 'submitted' }), {
    deceased_name: 'Edited while it was sent',
  });
  expect(await getRegistration(db, 'r1')).toBeUndefined();
  expect(await getMeta(db, 'consent:reg:r1')).toBeUndefined();
  expect(await getMeta(db, 'consent:death:d1')).toEqual({ envelope: { decision: 'granted' } });
  expect(await deathIds()).toEqual([]);
});

test('a discarded registration takes along only what the server does not know', async () => {
  await saveRegistration(db, registration('r1'));
  const attempt = { project_id: 'p1', kind: 'attempt', body: { outcome: 'no_answer' }, client_death_id: 'r1' } as const;
  await queueAction(db, { ...attempt, client_id: 'a1' });
  await queueAction(db, { ...attempt, client_id: 'a2', death_id: 'd1' });
  await discardRegistration(db, 'r1');
  expect(await listRegistrations(db)).toEqual([]);
  await setActionState(db, 'a2', 'needs_edit');
  await noteSendError(db, 'a2', 'refused');
  await queueAction(db, { ...attempt, client_id: 'a2', body: { outcome: 'moved' } });
  expect(await listActions(db)).toMatchObject([
    { client_id: 'a2', death_id: 'd1', state: 'pending', body: { outcome: 'moved' } },
  ]);
  expect(await sendRefusal(db, 'a2')).toBeUndefined();
  await expect(queueAction(db, { ...attempt, project_id: 'p2', client_id: 'a2' })).rejects.toThrow('project_mismatch');
});

test('the form’s fields are trimmed, and what is no text is dropped', () => {
  const identifiers = { house: ' ab ', card: '' };
  const fields = { deceased_name: ' Asha ', remarks: ' ', latitude: 1, informant_phone: '+91 98765 43210' };
  expect(cleanRegistration({ ...fields, informant_phone_2: ' none ', identifiers })).toEqual({
    deceased_name: 'Asha',
    informant_phone: '9876543210',
    informant_phone_2: 'none',
    identifiers: { house: 'AB' },
  });
});

test('a new interview belongs to its case, registration or site; a stored one where it was begun', async () => {
  const host = (draftId: string, more = {}) => resolveDraftHost(db, draftId, { projectId: 'p1', ...more });
  const registered = { deceased_name: 'Asha' };
  const prefill = { answers: { a: 1 } };
  await upsertCase(db, detail('d1', { org_unit_id: 'u1', prefill, deceased: { name: 'Asha', sex: null } }));
  await saveRegistration(db, registration('r1'));
  expect(await host('new', { deathId: 'd1' })).toEqual({
    projectId: 'p1',
    siteId: 's1',
    orgUnitId: 'u1',
    binding: { projectId: 'p1', deathId: 'd1', uniqueId: 'VA-d1', prefill: { ...prefill, registered } },
    prefill: { ...prefill, registered },
  });
  expect(await host('new', { clientDeathId: 'r1' })).toMatchObject({ prefill: { deceased: { givenNames: 'Asha' } } });
  expect(await host('new', { siteId: 's9' })).toEqual({ projectId: 'p1', siteId: 's9', binding: { projectId: 'p1' } });
  expect(await host('new')).toBeUndefined();
  expect(await host('new', { deathId: 'd2', siteId: 's9' })).toBeUndefined();

  await saveDraft(db, 'i1', 'r1');
  const stored = { projectId: 'p1', siteId: 's1', binding: { projectId: 'p1', clientDeathId: 'r1' } };
  expect(await host('i1', { siteId: 's9' })).toEqual(stored);
  await expect(host('i1', { projectId: 'p2' })).rejects.toThrow('project_mismatch');
  await db.runAsync('UPDATE drafts SET completed = 1');
  expect(await host('i1', { projectId: 'p2' })).toBe('completed');
});
