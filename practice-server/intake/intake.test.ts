/*
 * Runs the intake routes through a real practice server, from registering a death to interview,
 * sync, submission and revision. Each test gets a fresh server with a fixed clock and a signed-in
 * interviewer. The helpers build complete, valid requests, and a test overrides just the part that
 * it is about. Where no route leads to a situation quickly, a test changes the server's state
 * directly. The log matters too: it stays empty for refusals of content and names the fault of a
 * malformed request.
 */
import { createHash, randomUUID } from 'node:crypto';
import { PRACTICE } from '../accounts';
import { createPracticeServer, type PracticeServer } from '../server';
import { type Phone, signIn } from '../testPhone';

const { flat, tree, training } = PRACTICE.projects;
/**
 * Works on text and on bytes alike, since answers and attachments are both sent with their hash.
 */
const hash = (data: string | Uint8Array) => createHash('sha256').update(data).digest('hex');
const river = { project_id: flat.projectId, site_id: flat.siteId };
/**
 * Valid as it stands: the death lies before the server's clock of 1 September.
 */
const deceased = {
  deceased_name: 'Kamala Misal',
  deceased_sex: 'female',
  date_of_death: '2026-08-20',
  age_years: '61',
};
/**
 * With its offset this is 03:30 UTC, four and a half hours before the server's clock.
 */
const HOUR = '2026-09-01T09:00:00+05:30';
const DONE = '2026-09-01T12:00:00Z';

let server: PracticeServer;
let phone: Phone;
let log: ReturnType<typeof vi.fn<(line: string) => void>>;

beforeEach(async () => {
  log = vi.fn<(line: string) => void>();
  // The clock stands still, so any order between two changes in a test has to come from the
  // server's stamps or from the times that are sent.
  server = createPracticeServer({ now: () => Date.parse('2026-09-01T08:00:00Z'), log });
  phone = await signIn(server, PRACTICE.interviewer);
});

/**
 * Each call makes a new client_death_id and so a new death, unless the caller passes one. What is
 * in more comes last and wins over the defaults.
 */
const register = (by: Phone, more: object = {}) =>
  by.post('/intake/deaths', { client_death_id: randomUUID(), ...river, ...deceased, ...more });

async function consent(decision: 'granted' | 'refused') {
  // Asks the server for the notice, because its id, language and hash have to match what the
  // server holds.
  const { notice_versions } = (await phone.get(`/intake/consent-config?project_id=${flat.projectId}`)).body;
  const [notice] = notice_versions;
  return {
    client_id: randomUUID(),
    client_draft_id: null,
    notice_version_id: notice.notice_version_id,
    notice_language: notice.language,
    notice_sha256: notice.text_sha256,
    decision,
    purposes: notice.purposes.map(({ code }: { code: string }) => ({ code, granted: decision === 'granted' })),
    mode: 'spoken',
    witness_present: false,
    supersedes_client_id: null,
    recorded_at: '2026-09-01T08:00:00.000Z',
  };
}

/**
 * savedAt lands in updatedAt, one of the values by which the server recognises a repeated
 * snapshot.
 */
const form = (savedAt = HOUR) => ({
  schemaVersion: 1,
  formVersion: '2022',
  instrumentId: 'va_who_2022',
  instrumentVersion: '2026081401',
  createdAt: HOUR,
  updatedAt: savedAt,
  currentSection: 'info_on_deceased',
});

/**
 * Every call invents a new client_draft_id and sends no base, so each sync looks like another copy
 * of the interview and only savedAt decides which one stays.
 */
function sync(by: Phone, deathId: string, answers: object, savedAt: string, more: object = {}) {
  const answers_json = JSON.stringify(answers);
  return by.post('/intake/drafts/sync', {
    ...river,
    death_id: deathId,
    client_draft_id: randomUUID(),
    answers_json,
    answers_sha256: hash(answers_json),
    draft: form(savedAt),
    savedAt,
    deviceClockAt: HOUR,
    base_updated_at: null,
    ...more,
  });
}

/**
 * One id serves as client_draft_id and as the draft's own id. A test that repeats a submission has
 * to override both. Without a deathId the field is left out altogether.
 */
function submit(by: Phone, deathId: string | undefined, answers: object, more: object = {}) {
  const answers_json = JSON.stringify(answers);
  const id = randomUUID();
  return by.post('/intake/submissions', {
    client_draft_id: id,
    ...river,
    ...(deathId && { death_id: deathId }),
    draft: { ...form(DONE), id, data: answers, deviceClockAt: HOUR },
    answers_json,
    answers_sha256: hash(answers_json),
    completion: { valid: true, issues: [] },
    ...more,
  });
}

test('a registration that comes twice is one death, and its correction must not be stale', async () => {
  const client_death_id = randomUUID();
  const first = (await register(phone, { client_death_id })).body.case;
  const again = (await register(phone, { client_death_id })).body.case;
  expect(again).toEqual(first);
  // The same client id with other details corrects the death instead of adding one.
  const changed = (await register(phone, { client_death_id, remarks: 'Blue door' })).body.case;
  expect([changed.death_id, changed.remarks]).toEqual([first.death_id, 'Blue door']);
  // Deaths without a client id are left out of the count, so those that the server starts with do
  // not disturb it.
  expect([...server.state.deaths.values()].filter((death) => death.client_death_id)).toHaveLength(1);

  const patch = (if_updated_at: string) =>
    phone.patch(`/intake/deaths/${first.death_id}`, { remarks: '', if_updated_at });
  // The correction above gave the death a new updated_at, so the one from the first reply no
  // longer fits.
  expect((await patch(first.updated_at)).body.code).toBe('death_stale');
  // An emptied remark is stored as null, not as an empty text.
  expect((await patch(changed.updated_at)).body.case.remarks).toBeNull();
});

test('a registration is refused for what is wrong with it', async () => {
  // Reduces a reply to status, code and first field; the field is undefined where the refusal
  // concerns the request as a whole.
  const refusal = async (more: object) => {
    const { status, body } = await register(phone, more);
    return [status, body.code, body.fields?.[0]];
  };
  // 9 September is eight days after the server's clock.
  expect(await refusal({ date_of_death: '2026-09-09' })).toEqual([422, 'invalid_registration', 'date_of_death']);
  expect(await refusal({ identifiers: { HH: '0123' } })).toEqual([422, 'invalid_identifier', 'identifiers.HH']);
  expect(await refusal({ informant_name: 'Hari' })).toEqual([422, 'consent_required', undefined]);
  expect(await refusal({ ...river, project_id: tree.projectId })).toEqual([403, 'project_forbidden', undefined]);
  // The refusals so far concern content and leave no trace in the log. The misspelt field that
  // follows is a malformed request, and the log names it.
  expect(log).not.toHaveBeenCalled();
  expect(await refusal({ deceasedName: 'Hari' })).toEqual([400, 'invalid_request', undefined]);
  expect(log).toHaveBeenCalledWith('POST /api/v1/intake/deaths: deceasedName is unknown here');

  // The same informant name was refused above; the granted consent makes the difference.
  expect((await register(phone, { informant_name: 'Hari', consent: await consent('granted') })).status).toBe(201);
  expect((await register(phone, { abha_number: '12-3456-7890-1234' })).status).toBe(201);
  await register(phone, { identifiers: { HH: '1204' } });
  const { warnings } = (await register(phone, { identifiers: { HH: '1204' } })).body;
  // An identifier that another death already has is reported as a warning.
  expect(warnings).toMatchObject([{ code: 'identifier_in_use', field: 'identifiers.HH' }]);
});

test('what the project, the role or the questionnaire does not allow is refused', async () => {
  const refusal = ({ status, body }: { status: number; body: { code: string } }) => [status, body.code];
  const hills = { project_id: tree.projectId, site_id: tree.siteId, org_unit_id: tree.orgUnitId };
  const traveller = await signIn(server, PRACTICE.severalProjects);
  // No death_id is sent, and this project takes no interviews without one.
  const unregistered = await traveller.post('/intake/drafts', { ...hills, client_draft_id: randomUUID() });
  expect(refusal(unregistered)).toEqual([403, 'project_intake_off']);

  const reporter = await signIn(server, PRACTICE.reporter);
  // The reporter may register the death but not record an attempt on it, which is work for an
  // interviewer.
  const { death_id } = (await register(reporter)).body.case;
  const attempt = { client_attempt_id: randomUUID(), outcome: 'reached' };
  expect(refusal(await reporter.post(`/intake/cases/${death_id}/attempts`, attempt))).toEqual([
    403,
    'project_forbidden',
  ]);

  expect(log).not.toHaveBeenCalled();
  // The version belongs to the project and the empty extension list passes, so it is the hash
  // alone that fails.
  const pinned = { ...form(), definitionSha256: hash('another text'), definitionExtensions: [] };
  expect((await sync(phone, death_id, {}, HOUR, { draft: pinned })).status).toBe(400);
  // A misspelt query name is refused and not ignored; otherwise the list would come back
  // unfiltered without a sign.
  expect((await phone.get('/intake/cases?projct_id=RIVER')).status).toBe(400);
  expect(log.mock.calls.join()).toMatch(/names no questionnaire.*projct_id is unknown/);

  await submit(phone, undefined, { Id10013: 'yes' });
  const [{ va_sid }] = (await phone.get('/intake/drafts?status=submitted')).body.drafts;
  // Takes the rights away after signing in. The session stays valid, so the refusal below must
  // come from a check at the time of the request.
  Object.assign(server.state.users.get(PRACTICE.interviewer.userId) ?? {}, { grants: [] });
  const answers_json = '{}';
  const revision = {
    reason_code: 'more_information',
    answers_json,
    answers_sha256: hash(answers_json),
    completion: { valid: true, issues: [] },
    draft: { instrumentVersion: '2026081401', deviceClockAt: HOUR },
  };
  const revised = await phone.post(`/intake/submissions/${encodeURIComponent(va_sid)}/revisions`, revision);
  expect(refusal(revised)).toEqual([403, 'project_forbidden']);
});

test('somebody who only registers deaths gets the short answer', async () => {
  const { body } = await register(await signIn(server, PRACTICE.reporter));
  const update = `/api/v1/intake/deaths/${body.case.death_id}`;
  // toEqual allows no further keys, so a name or any other detail of the family in this reply
  // would fail the test. RIVER-0042 is the number that the first registration on a fresh server
  // gets.
  expect(body.case).toEqual({ death_id: expect.any(String), unique_id: 'RIVER-0042', links: { update } });
});

test('of two copies of an unfinished interview the one saved later stays', async () => {
  const { death_id } = (await register(phone)).body.case;
  // Signing in again as the same user stands for a second phone.
  const other = await signIn(server, PRACTICE.interviewer);
  const first = (await sync(phone, death_id, { Id10013: 'yes' }, '2026-09-01T10:00:00Z')).body;
  expect([first.kept, first.conflict]).toEqual(['incoming', false]);

  // Saved one minute before the copy that the server holds, so that copy stays and comes back
  // without the 'Old' name.
  const older = (await sync(other, death_id, { Id10013: 'yes', Id10017: 'Old' }, '2026-09-01T09:59:00Z')).body;
  expect([older.kept, older.conflict, older.envelope.data]).toEqual(['server', true, { Id10013: 'yes' }]);
  // One minute later than the held copy, so it is taken. It is still a conflict, because it comes
  // from another copy and names no base.
  const newer = (await sync(other, death_id, { Id10013: 'yes', Id10017: 'New' }, '2026-09-01T10:01:00Z')).body;
  expect([newer.kept, newer.conflict, newer.draft.draft_id]).toEqual(['incoming', true, first.draft.draft_id]);
  // The texts compare like times. As the clock stands still, the server must move its stamp on by
  // itself for this to hold.
  expect(newer.draft.updated_at > first.draft.updated_at).toBe(true);

  const { body } = await phone.get(`/intake/drafts/${first.draft.draft_id}`);
  expect(body.envelope).toMatchObject({ id: first.draft.draft_id, data: { Id10017: 'New' } });
  // The first phone learns of the change that the second one made.
  expect((await phone.get('/me/notifications?after=0')).body.notifications.at(-1).kind).toBe('draft_changed');
  // A well-formed hash of some other text, so the request passes the field checks and fails on the
  // comparison.
  const wrongHash = { answers_sha256: hash('other') };
  expect((await sync(phone, death_id, {}, HOUR, wrongHash)).body.code).toBe('answers_hash_invalid');
});

test('an interview counts once all its files are there, and only once', async () => {
  const { death_id } = (await register(phone)).body.case;
  const photo = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1, 2, 3]);
  const id = randomUUID();
  // The answer refers to a file by its id, and the submission has to wait until that file has
  // arrived.
  const answers = { Id10013: 'yes', photo: { id, uri: `vir-ur-attachment:${id}` } };
  expect((await submit(phone, death_id, answers)).body.code).toBe('attachments_pending');

  const { draft_id } = (await phone.post('/intake/drafts', { ...river, death_id })).body.draft;
  const put = (bytes: Uint8Array, sha: string) =>
    phone.put(`/intake/drafts/${draft_id}/attachments/${id}`, bytes, { 'X-Content-SHA256': sha });
  // Three refusals before the upload works: a hash of other bytes, a file type that is not
  // accepted, and a refused consent.
  expect((await put(photo, hash('other'))).body.code).toBe('checksum_mismatch');
  expect((await put(new Uint8Array([1, 2]), hash(new Uint8Array([1, 2])))).status).toBe(415);
  const death = server.state.deaths.get(death_id);
  // The consent is set in the state directly and taken back afterwards, so that the same upload
  // can be seen to fail and then to succeed.
  Object.assign(death ?? {}, { consent: await consent('refused') });
  expect((await put(photo, hash(photo))).body.code).toBe('consent_refused');
  Object.assign(death ?? {}, { consent: null });
  expect((await put(photo, hash(photo))).status).toBe(201);

  // The same answers as in the first attempt; only the uploaded file has changed.
  const sent = await submit(phone, death_id, answers);
  expect(sent.body).toMatchObject({ kept: 'incoming', superseded: false, case: { death_id, state: 'submitted' } });
  const [interview] = [...server.state.interviews.values()].filter((candidate) => candidate.death_id === death_id);
  // Taken from the stored interview, since submit made the id itself and did not hand it out.
  const client_draft_id = interview?.client_draft_id;
  // The id goes into both places, so that the server sees the earlier submission again and not a
  // new one. The reply must then be the same in full.
  const again = { client_draft_id, draft: { ...form(DONE), id: client_draft_id, data: answers, deviceClockAt: HOUR } };
  expect((await submit(phone, death_id, answers, again)).body).toEqual(sent.body);

  const colleague = await signIn(server, PRACTICE.colleague);
  // The colleague is late: the case was already submitted, so the first interview stays and this
  // one is marked as superseded.
  const second = await submit(colleague, death_id, { Id10013: 'yes' });
  expect(second.body).toMatchObject({ kept: 'server', locked: true, superseded: true, case: { state: 'submitted' } });
  expect((await phone.get('/intake/drafts?status=submitted')).body.drafts[0]).toMatchObject({ draft_id, death_id });
});

test('a reopened case is done once a colleague has interviewed the family, and a supervisor chooses', async () => {
  const { death_id } = (await register(phone)).body.case;
  await submit(phone, death_id, { Id10013: 'yes' });
  const path = `/intake/supervision/cases/${death_id}`;
  const supervisor = await signIn(server, PRACTICE.supervisor);
  // Without reopening, the colleague's interview would be superseded, as the test before shows.
  await supervisor.post(`${path}/reopen`, { reason: 'Another relative knows more' });
  const colleague = await signIn(server, PRACTICE.colleague);
  expect((await submit(colleague, death_id, { Id10013: 'yes' })).body.case.state).toBe('submitted');
  const { draft_id } = (await supervisor.get(path)).body.candidates[0];
  // The supervisor picks one of the candidates that the case itself lists, and has to give a
  // reason.
  const chosen = await supervisor.post(`${path}/choose-interview`, { draft_id, reason_code: 'more_complete' });
  expect(chosen.status).toBe(200);
});

test('a refusal stands until consent was asked for again', async () => {
  const { death_id } = (await register(phone)).body.case;
  const refused = (await sync(phone, death_id, { Id10013: 'no' }, '2026-09-01T10:00:00Z')).body.draft;
  // Saved an hour after the refusal, so by time alone this copy would win. Only the refusal check
  // can hold it back.
  const resumed = (more = {}) => sync(phone, death_id, { Id10013: 'yes', Id10017: 'K' }, '2026-09-01T11:00:00Z', more);
  expect((await resumed()).body).toEqual({ code: 'refusal_stale', draft_id: refused.draft_id });
  expect((await resumed({ resume_refused: true })).body.kept).toBe('incoming');

  // A refused consent does not go with answers that continue the interview; with the answer 'no'
  // it does, and the case ends as refused.
  const consentRefused = { consent: await consent('refused') };
  expect((await submit(phone, death_id, { Id10013: 'yes', Id10017: 'K' }, consentRefused)).body.code).toBe(
    'consent_conflict',
  );
  expect((await submit(phone, death_id, { Id10013: 'no' }, consentRefused)).body.case.state).toBe('refused');
});

test('a refusal without a registered death is stored once, and says nothing about the family', async () => {
  // Kept the same for all calls of this test. Each call carries a consent with a new client_id, so
  // this is the id by which a repeat can be known.
  const client_draft_id = randomUUID();
  const refuse = async (more: object = {}) =>
    phone.post('/intake/refusals', {
      client_draft_id,
      ...river,
      Id10013: 'no',
      refusal_sex: 'female',
      consent: await consent('refused'),
      ...more,
    });
  expect((await refuse({ consent: await consent('granted') })).body.code).toBe('consent_invalid');
  // A field about the family makes the whole request invalid; it is not dropped silently.
  expect((await refuse({ Id10007: 'Hari' })).status).toBe(400);
  expect([(await refuse()).body, (await refuse()).body]).toEqual([{ client_draft_id }, { client_draft_id }]);
  // One entry after four requests: the two refused ones stored nothing and the repeat added
  // nothing.
  expect([...server.state.refusals.values()].map(({ answers }) => answers)).toEqual([
    { Id10013: 'no', refusal_sex: 'female' },
  ]);
});

test('a partial interview is finished by a revision that says so', async () => {
  const answers = { Id10013: 'yes', interview_outcome: 'partially_completed' };
  const partial = { completion: { valid: false, issues: [] } };
  // An incomplete interview is taken only if its answers say that it is partial, as in the next
  // submission.
  expect((await submit(phone, undefined, { Id10013: 'yes' }, partial)).body.code).toBe('invalid_interview');
  await submit(phone, undefined, answers, partial);
  const { va_sid } = (await phone.get('/intake/drafts?status=submitted')).body.drafts[0];
  // Written out once, so that every revision below sends the same text with the same hash.
  const answers_json = '{"Id10013":"yes","Id10017":"K"}';
  const revise = (reason_code: string) =>
    phone.post(`/intake/submissions/${encodeURIComponent(va_sid)}/revisions`, {
      reason_code,
      answers_json,
      answers_sha256: hash(answers_json),
      completion: { valid: true, issues: [] },
      draft: { instrumentVersion: '2026081401', deviceClockAt: HOUR },
    });
  // On a partial interview, complete answers under another reason are refused, so that finishing
  // it is always stated.
  expect((await revise('more_information')).body.code).toBe('required_finish_partial');
  const { body } = await revise('finish_partial');
  expect(body).toMatchObject({ changed: true, va_sid, outcome: 'completed' });
  // Sending the same revision again changes nothing, and says so while the rest of the reply stays
  // equal.
  expect((await revise('finish_partial')).body).toEqual({ ...body, changed: false });
});

test('training work is marked as such', async () => {
  const trainee = await signIn(server, PRACTICE.trainingPending);
  const options = (query: string) => trainee.get(`/organization/${training.projectId}/form-options${query}`);
  expect((await options('?training=1')).status).toBe(200);
  // Without the mark the request is refused, so training work cannot pass for real work by leaving
  // it out.
  expect((await options('')).status).toBe(400);
  expect((await trainee.get('/intake/cases?training=1')).body.cases).toEqual([]);
});
