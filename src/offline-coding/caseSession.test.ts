/*
 * Exercises coding sessions from opening to upload, with the real store and upload code, a
 * practice server and test engines whose faults can be set. Each test starts with one queued
 * interview with consent granted, which the shared `phone`, `account` and `id` refer to. The
 * helpers go through the session's API: open, process, save, then close, as an upload passes over
 * a case that is still open. Changes from outside are made directly in the store, the account or
 * the engines.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { loadAccounts } from '../accounts/accounts';
import { markSignInRequired } from '../accounts/authedRequest';
import { setIcd11DorisEnabled } from '../app-state/icd11Doris';
import type { CodDraft } from '../coding/browserDraft';
import { parseWorkspace } from '../coding/contracts/workspace';
import type { AccountRecord } from '../model/account';
import type { Answers } from '../model/draft';
import { saveDraftConsent } from '../store/consent/consentStore';
import { setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { acquireDraftUpload } from '../store/drafts/localCodingLeases';
import { getOfflineCoding } from '../store/drafts/offlineCodingRows';
import { refreshBootstrap } from '../sync/reference/referenceData';
import { uploadQueuedWork } from '../sync/upload/uploadQueue';
import { signInTestInterviewer } from '../testing/testInterviewer';
import { installEngines, removeEngines, STROKE } from '../testing/testLocalCase';
import { askConsent, queueInterview } from '../testing/testWork';
import { initialCertificate, resetCertificate } from '../workspace/certificate/editorState';
import { type CaseSession, createCaseSession } from './caseSession';
import { currentSmartVa } from './caseState';
import { storedCodDraft } from './codDraft';

/**
 * Tests set `faults` on it to make an engine fail, and read in `seen` what the engines were given.
 */
let engines: ReturnType<typeof installEngines>;
let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
/**
 * Sessions reach this object through a function, so assigning to its fields also changes what an
 * open session finds.
 */
let account: AccountRecord;
let id: string;

beforeEach(async () => {
  engines = installEngines();
  phone = await signInTestInterviewer(PRACTICE.interviewerAndCoder);
  [account] = (await loadAccounts()) as [AccountRecord];
  // Queued before the consent is saved, because the consent is tied to the draft's id.
  id = await queueInterview(phone.db, STROKE);
  await saveDraftConsent(phone.db, id, await askConsent(phone.userId, phone.db, 'granted', id));
});
afterEach(async () => {
  await phone.end();
  removeEngines();
});

/**
 * Only creates the session. Tests that act between creating and opening need the two apart.
 */
const newSession = () => createCaseSession({ db: phone.db, userId: phone.userId, draftId: id }, () => account);

/**
 * Follows the steps of the case screen. A failed opening doesn't reject but shows in the store's
 * `error`, and passing an earlier session opens that one again.
 */
async function open(session = newSession()): Promise<CaseSession> {
  await session.openOfflineCase();
  await session.startEngine();
  return session;
}

/**
 * Runs DORIS on a certificate with a single condition. The title and URI are looked up from the
 * code, and everything outside Part 1 comes from the workspace's initial certificate.
 */
async function process({ api }: CaseSession, Code = 'CA40.Z') {
  const { title, uri } = (await api.getDorisCodeInfo(id, Code)).item;
  const seed = (await api.getWorkspace(id, 'coding')).doris?.initial_certificate;
  const Part1 = [{ Conditions: [{ Text: title, Code, LinearizationURI: uri }] }];
  return api.processDoris(id, 'coder', 1, { ...seed, Part1 });
}

/**
 * `cause` sets just the antecedent cause. The certificate is still processed with the default
 * code, so the two can differ.
 */
async function saveBody(session: CaseSession, cause = 'CA40.Z') {
  const reply = await process(session);
  return {
    antecedent_cod: cause,
    doris_certificate: reply.certificate,
    doris_result: reply.doris,
    codedit_result: reply.codedit,
    doris_process_token: reply.process_token,
    doris_result_digest: reply.result_digest,
  };
}

/**
 * `more` is spread last and so overrides the body: with `antecedent_cod: '5A11'` the coder's cause
 * is 5A11, while DORIS computed CA40.Z.
 */
const code = async (session: CaseSession, more = {}) =>
  session.api.saveInitial(id, { ...(await saveBody(session)), ...more });

/**
 * Tries to take the case as an upload would, and gives it back at once, as otherwise the probe
 * itself would keep the case occupied.
 */
function isFree(): boolean {
  const release = acquireDraftUpload(phone.userId, id);
  release?.();
  return release !== null;
}

/**
 * `json(?)` makes SQLite store the value as JSON and not as a quoted string. No WHERE is needed,
 * since each test has one draft.
 */
const setInEnvelope = (path: string, value: unknown) =>
  phone.db.runAsync('UPDATE drafts SET envelope = json_set(envelope, ?, json(?))', [path, JSON.stringify(value)]);
/**
 * Merges into the original answers and not the stored ones, so a second call undoes the changes of
 * the first.
 */
const changeAnswers = (answers: Answers) => setInEnvelope('$.data', { ...STROKE, ...answers });
const eventsOf = async ({ api }: CaseSession) =>
  (await api.getWorkflowEvents(id)).events.map(({ event_id }) => event_id);
const upload = () => uploadQueuedWork(phone.userId, phone.db);
const received = () => [...phone.server.state.interviews.values()];
/**
 * Taken before and after a step, and compared to prove that the step wrote nothing to these three
 * tables.
 */
const everythingStored = () =>
  Promise.all(['drafts', 'meta', 'offline_coding'].map((table) => phone.db.getAllAsync(`SELECT * FROM ${table}`)));

describe('the way to the server', () => {
  test('an open case waits; once closed, its coding arrives with it, and only once', async () => {
    const session = await open();
    await code(session, { remark: 'Seen at home' });
    // The session still holds the case, so this upload must leave it on the phone.
    await upload();
    expect(received()).toEqual([]);

    session.close();
    await upload();
    // Empties the log of requests, so that the next check sees only what the second upload sends.
    phone.takeSent();
    await upload();
    expect(phone.takeSent().join()).not.toContain('submissions');
    const body = { conclusive_cod: 'CA40.Z', remark: 'Seen at home' };
    expect(received()).toMatchObject([{ coding: { status: 'applied', body } }]);
    // Once the server has applied the coding, the phone's record of it is gone.
    expect(await getOfflineCoding(phone.db, id)).toBeNull();
  });

  test('a coding of answers that changed is refused and kept; coded again, it is applied', async () => {
    const first = await open();
    await code(first);
    first.close();
    const coded = await getOfflineCoding(phone.db, id);
    // The answers change after the case is closed and before it is sent, so the coding carries the
    // hash of answers that no longer exist.
    await changeAnswers({ Id10147: 'yes' });
    await upload();
    expect(received()).toMatchObject([
      { coding: { code: 'coded_version_superseded', body: { coded_answers_sha256: coded?.answers_sha256 } } },
    ]);
    // The interview has arrived, but its refused coding stays on the phone unchanged, so the
    // coder's work isn't lost.
    expect(await getOfflineCoding(phone.db, id)).toEqual(coded);

    const second = await open();
    await code(second);
    second.close();
    await upload();
    expect(received()).toMatchObject([{ coding: { status: 'applied' } }]);
  });

  test('a case that is being sent opens once the upload lets go of it', async () => {
    const release = acquireDraftUpload(phone.userId, id);
    // A case held by an upload is a state of its own and not an error, which lets the screen offer
    // a retry.
    const session = await open();
    expect(session.store.get()).toMatchObject({ beingSent: true, error: '' });
    release?.();
    expect((await open(session)).store.get()).toMatchObject({ beingSent: false, doris: 'ready' });
  });
});

describe('opening', () => {
  // Each row has a name, the change that prevents opening, and a part of the expected text.
  // Missing rights and refused consent give 'not available', the other failures a text with
  // 'Ref:'.
  test.each<[string, () => unknown, string]>([
    [
      'the project may not be coded',
      () => Object.assign(account, { offline_coding_access: ['HILLS'] }),
      'not available',
    ],
    ['the server holds a refusal', () => setMeta(phone.db, META.serverRefusedConsent + id, true), 'not available'],
    ['coding is switched off', () => setIcd11DorisEnabled(false), 'Ref:'],
    ['the server has a copy', () => phone.db.runAsync("UPDATE drafts SET server_draft_id = 's'"), 'Ref:'],
    [
      'the timeline is foreign',
      () => setInEnvelope('$.codingTimelineV1', [{ event: 'submitted', at: '2026-03-01T08:00:00Z' }]),
      'Ref:',
    ],
  ])('it fails, writes nothing and frees the case when %s', async (_, change, text) => {
    await change();
    // Taken after the change, so a difference could come only from the opening.
    const before = await everythingStored();
    expect((await open()).store.get().error).toContain(text);
    expect([isFree(), await everythingStored()]).toEqual([true, before]);
  });

  test('a screen that closes at any moment of it leaves the case free', async () => {
    // Runs through 0, 1, 3, 7 and so on up to 1023 ticks; the next value, 2047, ends the loop. The
    // early steps of opening are thus hit most closely.
    for (let ticks = 0; ticks < 2000; ticks = ticks * 2 + 1) {
      const session = newSession();
      const opening = session.openOfflineCase();
      // Each await lets one round of pending promise callbacks run, which moves the opening on a
      // little before it is closed.
      for (let tick = 0; tick < ticks; tick++) await Promise.resolve();
      session.close();
      await opening;
      expect([isFree(), session.store.get().opened]).toEqual([true, undefined]);
    }
  });

  test('a coded case has its certificate and remark, and gets lost events back with their times', async () => {
    const first = await open();
    await code(first, { remark: 'Seen at home' });
    const events = await eventsOf(first);
    expect(events).toHaveLength(3);
    first.close();
    // Empties the draft's own timeline. The copy that was saved in the coding record's provenance
    // is untouched.
    await setInEnvelope('$.codingTimelineV1', []);

    const second = await open();
    expect(await eventsOf(second)).toEqual(events);
    expect(parseWorkspace(await second.api.getWorkspace(id, 'coding'), 'coding').doris).toMatchObject({
      initial_certificate: { Part1: [{ Conditions: [{ Code: 'CA40.Z' }] }] },
      saved_processing: { doris: { status: 'completed' } },
      saved_remark: 'Seen at home',
    });
    second.close();

    // With other answers the saved cause must stay in the first line of Part 1, followed by two
    // lines without conditions of their own.
    await changeAnswers({ Id10077: 'yes', Id10079: 'yes', Id10098: 'yes' });
    const third = await open();
    const changed = (await third.api.getWorkspace(id, 'coding')).doris;
    expect(initialCertificate(changed)).toMatchObject({ Part1: [{ Conditions: [{ Code: 'CA40.Z' }] }, {}, {}] });
    // A reset drops the coder's cause but keeps what follows from the changed answers, here the
    // external cause.
    expect(resetCertificate(changed, false)).toMatchObject({
      MannerOfDeath: { MannerOfDeath: 1, DescriptionExternalCause: 'Road traffic injury' },
      Part1: [{ Conditions: [] }, {}, {}],
    });
    third.close();

    // Valid JSON, but not a certificate. The case must still open, with the initial certificate
    // and no saved processing.
    await phone.db.runAsync("UPDATE offline_coding SET certificate = '[]'");
    const { doris } = await (await open()).api.getWorkspace(id, 'coding');
    expect(doris).toMatchObject({ initial_certificate: { AdministrativeData: { Sex: 2 } }, saved_processing: null });
  });
});

describe('the ICD-11 engine', () => {
  test('a failed start frees the case, and a coded case can be retried until the engine is blocked', async () => {
    const first = await open();
    await code(first);
    first.close();
    // Installed anew because the fault concerns starting, and the first session has already
    // started the earlier engines.
    engines = installEngines();
    engines.faults.icd11 = 'fails-to-start';
    const session = newSession();
    // Three failed starts each end in an error and free the case. The fourth opening succeeds with
    // the engine 'blocked', so the coded case can be seen without it.
    for (let attempt = 0; attempt < 3; attempt++) {
      expect((await open(session)).store.get().error).toContain('could not start');
      expect(isFree()).toBe(true);
    }
    expect((await open(session)).store.get()).toMatchObject({ error: '', doris: 'blocked' });
    engines.faults.icd11 = 'none';
    // Passing `true` starts the engine although it is blocked. From then on the session holds the
    // case, hence `isFree()` is false.
    await session.startEngine(true);
    expect([session.store.get().doris, isFree()]).toEqual(['ready', false]);
  });

  test('after a restart that failed, processing again starts it', async () => {
    const session = await open();
    await process(session);
    engines.faults.icd11 = 'fails-to-start';
    // The failure may come as a result with another status or as a rejection, and both are
    // accepted here.
    const outcome = await process(session).then(
      ({ doris }) => doris.status,
      () => 'refused',
    );
    expect(outcome).not.toBe('completed');
    engines.faults.icd11 = 'none';
    expect((await process(session)).doris.status).toBe('completed');
  });
});

describe('saving', () => {
  test('a refused save does not count as saved because an earlier one was', async () => {
    const session = await open();
    await code(session);
    expect(session.isSaved()).toBe(true);
    await expect(code(session, { antecedent_cod: 'KA60' })).rejects.toMatchObject({ status: 422 });
    // The case screen finishes or reloads by this answer, so it must speak of the latest save and
    // not of the record that is still stored.
    expect(session.isSaved()).toBe(false);
  });

  test('a case that is open can be finished after the session has ended', async () => {
    const session = await open();
    // The session on the server ends while the case is open. Saving happens on the phone and must
    // not depend on it.
    await markSignInRequired(phone.userId);
    await code(session);
    expect(session.isSaved()).toBe(true);
  });

  test('a cause that does not fit is refused, or saved once its age is confirmed', async () => {
    const session = await open();
    // Two kinds of refusal: ZZ99 is rejected outright with 400, while KB24 gives 422 with the age
    // restriction, which the coder may confirm.
    await expect(code(session, { antecedent_cod: 'ZZ99' })).rejects.toMatchObject({ status: 400, code: 'invalid_cod' });
    await expect(code(session, { antecedent_cod: 'KB24' })).rejects.toMatchObject({
      status: 422,
      payload: { age_restriction: { code: 'KB24' } },
    });
    expect([session.isSaved(), await getOfflineCoding(phone.db, id)]).toEqual([false, null]);
    await code(session, { antecedent_cod: 'KB24', age_restriction_confirmed: true });
    expect(session.isSaved()).toBe(true);
  });

  // The trigger's FAIL stops the insert but doesn't undo what was written before it, so an
  // unchanged store in the first case shows that the whole transaction was rolled back.
  test.each<[string, () => Promise<unknown>]>([
    [
      'the record cannot be written',
      () =>
        phone.db.execAsync("CREATE TRIGGER full BEFORE INSERT ON offline_coding BEGIN SELECT RAISE(FAIL, 'full'); END"),
    ],
    ['consent was refused meanwhile', () => setMeta(phone.db, META.serverRefusedConsent + id, true)],
    ['coding was switched off meanwhile', () => setIcd11DorisEnabled(false)],
  ])('nothing changes when %s', async (_, change) => {
    const session = await open();
    // Processed before the change, so that only the save meets the new situation.
    const body = await saveBody(session);
    await change();
    const before = await everythingStored();
    await expect(session.api.saveInitial(id, body)).rejects.toThrow();
    expect(await everythingStored()).toEqual(before);
  });

  test('a refusal that arrives while the cause is being judged still keeps it from being written', async () => {
    const session = await open();
    const body = await saveBody(session);
    const { getFirstAsync } = phone.db;
    // Sets the refusal at the moment the coding record is read, when the check at the start of the
    // save has already passed. Only the check right before the write can still catch it.
    phone.db.getFirstAsync = async (sql, params) => {
      if (sql.includes('FROM offline_coding')) await setMeta(phone.db, META.serverRefusedConsent + id, true);
      return getFirstAsync(sql, params);
    };
    await expect(session.api.saveInitial(id, body)).rejects.toThrow('consent_refused');
    expect(await getOfflineCoding(phone.db, id)).toBeNull();
  });

  test('a project may ask for the narrative to be graded first, and again for other answers', async () => {
    await changeAnswers({ Id10476: 'She fell.' });
    const session = await open();
    const { api } = session;
    const blockers = async () => (await api.getCategory(id, 'vanarrationanddocuments', 'coding')).blocked_by;
    // The project doesn't ask for grading yet, so the phone has no part in it and the call is
    // rejected.
    await expect(api.saveNarrativeQuality(id, { cannot_grade: true })).rejects.toThrow('offline_server_unavailable');

    // Takes effect in the session that is already open, because the account is read anew.
    account.offline_coding_quality = { RIVER: { narrative_qa: true, social_autopsy: false } };
    expect(await blockers()).toEqual(['narrative_qa']);
    await expect(code(session)).rejects.toMatchObject({ status: 422, code: 'final_blocked' });
    expect(await api.saveNarrativeQuality(id, { cannot_grade: true })).toMatchObject({ rating: 'Cannot Grade' });
    expect(await blockers()).toEqual([]);
    await code(session);
    // The grade belongs to the answers it was given for, so another narrative leaves the workspace
    // without one.
    await changeAnswers({ Id10476: 'She fell twice.' });
    expect((await api.getWorkspace(id, 'coding')).narrative_qa?.saved).toBeNull();
  });

  test('a standalone coding is shown beside what DORIS computed, until it is revised', async () => {
    const first = await open();
    // The coder's choice differs from the computed CA40.Z, so the view must show both.
    await code(first, { antecedent_cod: '5A11' });
    first.close();
    account.standalone = true;
    const { api, revise } = await open();
    const { final } = parseWorkspace(await api.getWorkspace(id, 'view'), 'view').assessments;
    expect(final).toMatchObject({ conclusive_cod: '5A11', doris_code: 'CA40.Z' });
    // The same session goes back to the initial step without being opened again.
    revise();
    expect((await api.getWorkspace(id, 'coding')).step).toBe('initial');
  });

  test('a note is kept, unless it is blank or too long', async () => {
    const { api } = await open();
    await api.saveNote(id, 'coding', 'a'.repeat(20_000));
    // The limit is 20,000 characters inclusive, so one more is refused. The length read below
    // shows that neither refused note replaced the kept one.
    for (const note of [' ', 'a'.repeat(20_001)]) {
      await expect(api.saveNote(id, 'coding', note)).rejects.toThrow('offline_note_invalid');
    }
    expect((await api.getNote(id, 'coding')).content).toHaveLength(20_000);
  });
});

describe('unsaved work', () => {
  const cod: CodDraft = { step: 'initial', remark: 'Ask again', certificate: {}, selectedCause: null };

  test('it returns with the same answers, and never with others', async () => {
    const first = await open();
    const { draftStore } = first.panelTools();
    draftStore.save(cod);
    // `save` doesn't wait for the store, so the test must wait here before it closes the session.
    await first.draftWritten();
    first.close();

    const second = await open();
    expect(second.panelTools().draftStore.read('initial')).toEqual(cod);
    second.close();
    // The stored draft carries the hash of the former answers and no longer matches, so it isn't
    // offered.
    await changeAnswers({ Id10019: 'male' });
    expect((await open()).panelTools().draftStore.read('initial')).toBeUndefined();
  });

  // The hash matches in each row, so the damage alone decides. A `selectedCause` of null is valid
  // and means none chosen, whereas undefined or a cause with only a code is not.
  test.each([{ selectedCause: undefined }, { selectedCause: { code: 'CA40' } }, { certificate: [] }, { remark: null }])(
    'a damaged draft is ignored: %o',
    (damage) => expect(storedCodDraft({ answersHash: 'h', cod: { ...cod, ...damage } }, 'h')).toBeUndefined(),
  );
});

describe('SmartVA', () => {
  test('without frozen options it takes the project’s present ones; a failed start can be retried', async () => {
    const session = await open();
    await session.repairSmartVaOptions();
    // The project's options haven't been fetched yet, so the repair has nothing to take and leaves
    // a message.
    expect(session.store.get().smartvaMessage).toContain('options are not available');

    await refreshBootstrap(phone.userId, phone.db);
    engines.faults.smartva = 'fails-to-start';
    await session.repairSmartVaOptions();
    // The options are found this time, so there is no message; the failed start shows in the
    // engine's state, from which the panel offers its retry.
    expect(session.store.get()).toMatchObject({ smartvaMessage: '', smartvaEngine: 'failed' });
    engines.faults.smartva = 'none';
    await session.restartSmartVa();
    expect((await session.api.getWorkspace(id, 'coding')).smartva).toMatchObject({ cause34: 'Stroke' });

    // The engine now starts but breaks off during the run, and the earlier result must no longer
    // count as current.
    engines.faults.smartva = 'stops';
    await session.runSmartVa();
    expect([session.store.get().smartvaMessage, currentSmartVa(session.store.get())]).toEqual([
      expect.stringContaining('could not complete'),
      undefined,
    ]);
  });

  test('neither engine learns who died or who told of it', async () => {
    await changeAnswers({ Id10017: 'Kamala', Id10018: 'Misal', Id10007: 'Sunita Misal', Id10476: 'She had a stroke.' });
    await refreshBootstrap(phone.userId, phone.db);
    const session = await open();
    await session.repairSmartVaOptions();
    await session.runSmartVa();
    await code(session);
    // Shows first that the log does hold what the engines received. Without this, the check for
    // names below would also pass on an empty log.
    expect(engines.seen.join()).toContain('She had a stroke.');
    expect(engines.seen.join()).not.toMatch(/Kamala|Misal/);
  });
});
