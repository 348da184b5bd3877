import { PRACTICE } from '../../../practice-server/accounts';
import { createStandaloneAccount } from '../../accounts/standaloneAccount';
import { setUiLocale, t } from '../../language/i18n';
import type { Answers } from '../../model/draft';
import type { ReferenceProject } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { answerRequestsWith } from '../../platform/http.node';
import { resetSecureStore } from '../../platform/secureStore.node';
import { listCases } from '../../store/cases/cases';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { getMeta, setMeta } from '../../store/db/meta';
import { markCompleted } from '../../store/drafts/draftLifecycle';
import { getDraftRow } from '../../store/drafts/draftLists';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { syncDraftSnapshot } from '../../sync/drafts/draftSync';
import { readSyncItem } from '../../sync/drafts/syncItem';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { syncDrafts } from '../../sync/sync';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { AT_WORK, answerInterview, enterProfile, type Opening, openInterview } from '../../testing/testLoading';
import { queueDeath } from '../../testing/testWork';
import { createInterviewStore } from '../saving/interviewStore';
import {
  configFromReference,
  type DraftConfig,
  draftConfigKey,
  isDraftConfig,
  withEnvelopeLocale,
} from './draftConfig';
import { readStoredAnswers } from './draftRows';
import type { LoadedInterview } from './loadedInterview';
import { mergeProjectPrefill } from './projectPrefill';
import { startAnswers } from './resumedPrefill';

/** Answers as the form saves them. */
const answer = ({ interview, draftId }: Opening, data: Answers) =>
  interview ? answerInterview(interview, draftId, data) : Promise.reject(new Error('nothing was loaded'));
const configOf = (db: StoreHandle, draftId: string) => getMeta<DraftConfig>(db, draftConfigKey(draftId));

describe('standalone', () => {
  const account = { user_id: 'standalone-7', name: 'Asha Namuna', standalone: true as const };
  let db: StoreHandle;
  const open = (draftId?: string) => openInterview(db, account, draftId);
  beforeEach(async () => {
    resetSecureStore();
    await createStandaloneAccount(account.user_id, account.name);
    await createInterviewerDb(account.user_id, '246810');
    db = await openInterviewerDb(account.user_id);
  });
  afterEach(lockAll);

  test('an interview starts with the profile’s answers, once the profile is complete', async () => {
    await enterProfile({ age_years: 17 });
    const refused = await open();
    expect(refused.blocked).toBe(t('standaloneProfileIncomplete', { fields: t('standaloneProfileAgeField') }));
    expect(await configOf(db, refused.draftId)).toBeUndefined();

    await enterProfile();
    const { draftId, interview, locale } = await open();
    expect(interview).toMatchObject({
      standalone: true,
      siteId: 'standalone',
      hasStartedSection: false,
      accessVersion: 1,
    });
    expect(interview?.prefill?.answers).toEqual({ Id10002: 'veryl', Id10003: 'high' });
    expect(interview?.config.smartva?.options).toMatchObject({ country: 'India', hiv: false, malaria: true });
    expect(await configOf(db, draftId)).toEqual(interview?.config);
    expect(locale).toBe('en');
  });

  test('a new interview speaks the language that the user has chosen for the app', async () => {
    await enterProfile();
    setUiLocale('hi');
    const { locale, interview } = await open().finally(() => setUiLocale('en'));
    expect(locale).toBe('hi');
    expect(interview?.config.translationVersion).toBeGreaterThan(0);
    // What is held in a language can be recorded so.
    const asked = interview?.definition.instrument.questions.find(({ name }) => name === 'language');
    expect(asked?.choices?.map(({ value }) => value)).toEqual(['en', 'hindi']);
    expect(asked?.validation?.choiceValues).toEqual(['en', 'hindi']);
  });

  test('a begun interview keeps its language and its options, and a finished one is not opened', async () => {
    await enterProfile();
    const first = await open();
    const { interview } = first as { interview: LoadedInterview };
    await answer(
      { ...first, interview: { ...interview, config: { ...interview.config, locale: 'hi' } } },
      { Id10017: 'Meera' },
    );
    // Options that were never decided are decided now; decided ones stay, also when there are none.
    const { smartva: _, ...undecided } = interview.config;
    await setMeta(db, draftConfigKey(first.draftId), undecided);
    await enterProfile({ malaria_mortality: 'low' });
    const again = await open(first.draftId);
    expect(again).toMatchObject({ locale: 'hi', interview: { hasStartedSection: true } });
    expect((await configOf(db, first.draftId))?.smartva?.options.malaria).toBe(false);
    await setMeta(db, draftConfigKey(first.draftId), { ...undecided, smartva: null });
    expect((await open(first.draftId)).interview?.config.smartva).toBeNull();

    await markCompleted(db, first.draftId, { valid: true, issues: [] });
    expect(await open(first.draftId)).toEqual({ draftId: first.draftId, left: true });
  });

  test('after an update of the app a begun interview can still be saved, or at least read', async () => {
    await enterProfile();
    const begun = await open();
    await answer(begun, { Id10017: 'Meera' });
    const rewrite = (change: object) =>
      db.runAsync('UPDATE drafts SET envelope = json_patch(envelope, ?) WHERE id = ?', [
        JSON.stringify(change),
        begun.draftId,
      ]);
    await rewrite({ definitionSha256: 'a'.repeat(64) });
    await answer(await open(begun.draftId), { Id10017: 'Meera', Id10018: 'Devi' });
    expect(await readStoredAnswers(db, begun.draftId)).toMatchObject({ Id10018: 'Devi' });

    await rewrite({ instrumentVersion: 'an older one' });
    const config = await configOf(db, begun.draftId);
    const older = await open(begun.draftId);
    expect(older.interview?.readOnlyData).toEqual({ Id10017: 'Meera', Id10018: 'Devi' });
    expect(older.locale).toBeUndefined();
    expect(await configOf(db, begun.draftId)).toEqual(config);
  });
});

describe('with a server', () => {
  const { flat } = PRACTICE.projects;
  const direct = { projectId: flat.projectId, siteId: flat.siteId };
  let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
  const account = () => ({ user_id: phone.userId, name: 'Asha Namuna' });
  const open = (params: object, draftId?: string, patience?: number) =>
    openInterview(phone.db, account(), draftId, params, patience);
  async function registeredDeath() {
    await queueDeath(phone.db);
    await uploadQueuedWork(phone.userId, phone.db);
    const [detail] = await listCases(phone.db);
    if (!detail) throw new Error('no case');
    return detail;
  }
  beforeEach(async () => {
    phone = await signInTestInterviewer();
    await refreshReferenceData(phone.userId, phone.db);
  });
  afterEach(() => phone.end());

  test('a direct interview starts where the project allows it, on the project’s own questionnaire', async () => {
    const { draftId, interview, locale, training } = await open(direct);
    expect(interview).toMatchObject({ ...direct, accountName: 'Asha Namuna', definition: { provenance: 'served' } });
    expect(interview?.definition.pin).toBeDefined();
    expect([locale, training]).toEqual([interview?.config.locale, false]);
    expect(await configOf(phone.db, draftId)).toEqual(interview?.config);

    const unavailable = { blocked: t('referenceDataUnavailable') };
    const elsewhere = await open({ ...direct, siteId: 'nowhere' });
    expect(elsewhere).toMatchObject(unavailable);
    expect(await configOf(phone.db, elsewhere.draftId)).toBeUndefined();
    expect(await open({})).toMatchObject(unavailable);
  });

  test('a project without a questionnaire of its own is interviewed with the built-in one', async () => {
    phone.intercept('/form-options', (reply) => ({ ...reply, instrument_version: null, definition_sha256: null }));
    await refreshReferenceData(phone.userId, phone.db, { force: true });
    expect((await open(direct)).interview?.definition.provenance).toBe('bundled-original');
  });

  test('a direct interview that is resumed from the list keeps what the project has locked', async () => {
    const begun = await open(direct);
    await answer(begun, startAnswers(begun.interview as LoadedInterview));
    const { interview } = await open({ projectId: flat.projectId }, begun.draftId);
    expect(interview?.prefill?.lockedQuestionNames).toContain('Id10002');
  });

  test('a load that nobody waits for any more reports nothing, and writes nothing before its last step', async () => {
    let patience = 0;
    for (; ; patience++) {
      const opening = await open(direct, undefined, patience);
      if (opening.interview) break;
      expect(opening).toEqual({ draftId: opening.draftId, training: false });
      // After the place, the cache and the questionnaire; then the configuration is written.
      if (patience < 3) expect(await configOf(phone.db, opening.draftId)).toBeUndefined();
    }
    expect(patience).toBe(5);
  });

  const html = { headers: { 'Content-Type': 'text/html' } };
  test.each([
    ['a connection', () => Promise.reject(new TypeError('no network'))],
    ['a server that works', async () => Response.json({ code: 'server_error' }, { status: 500 })],
    ['more than the page of a guest network', async () => new Response('<h1>Welcome to our WLAN</h1>', html)],
  ])('an interview of a case goes on without %s, on the phone that has it', async (_, reply) => {
    const { death_id: deathId } = await registeredDeath();
    const begun = await open({ deathId });
    expect(begun.interview?.prefill?.deceased).toMatchObject({ givenNames: 'Kamala', surname: 'Misal' });
    expect(begun.interview?.binding).toMatchObject({ deathId });
    await answer(begun, { Id10013: 'yes', Id10018: 'Misal' });

    answerRequestsWith(reply);
    const again = await open({ deathId }, begun.draftId);
    expect(again.interview).toMatchObject({ hasStartedSection: true, binding: { deathId } });
    await expect(open({ deathId })).resolves.toMatchObject({ interview: { hasStartedSection: false } });
  });

  test('the profile on the phone speaks for its own interviewer, not for a colleague', async () => {
    await enterProfile();
    expect((await open(direct)).interview?.profileAnswers).toMatchObject({ Id10010a: 34, Id10010b: 'female' });
    await enterProfile({ name: 'Ravi Patil', sex: 'male' });
    expect((await open(direct)).interview?.profileAnswers).toEqual({});
  });

  test('an interview whose registration is sent at that moment goes on with the case', async () => {
    const clientDeathId = await queueDeath(phone.db);
    await uploadQueuedWork(phone.userId, phone.db);
    const [registered] = await listCases(phone.db);
    const draftId = crypto.randomUUID();
    const { elsewhere } = await open({ ...direct, draftId, clientDeathId }, draftId);
    expect(elsewhere).toEqual({ ...direct, draftId, deathId: registered?.death_id });
    expect((await open({ ...elsewhere }, draftId)).interview?.binding).toMatchObject({ deathId: registered?.death_id });
  });

  test('the interview that another phone has begun is opened instead of a second one', async () => {
    const { death_id: deathId } = await registeredDeath();
    const begun = await open({ deathId });
    await answer(begun, { Id10013: 'yes' });
    expect(await open({ deathId })).toMatchObject({ interview: { hasStartedSection: false } });

    const item = await readSyncItem(phone.db, begun.draftId);
    if (item) await syncDraftSnapshot(phone.userId, phone.db, item);
    expect(await open({ deathId })).toMatchObject({ elsewhere: { draftId: begun.draftId } });
    await phone.db.runAsync('DELETE FROM drafts', []);
    // The questionnaire has two names.
    for (const { form } of phone.server.state.drafts.values()) form.instrumentId = 'WHO_2022_VA';
    const { interview, draftId } = await open({ deathId });
    expect(interview?.hasStartedSection).toBe(true);
    expect(await configOf(phone.db, draftId)).toMatchObject({ projectId: flat.projectId });
    expect(await (interview && createInterviewStore(interview, draftId, AT_WORK).load(draftId))).toMatchObject({
      instrumentId: interview?.definition.instrument.id,
      data: { Id10013: 'yes' },
    });
  });

  test('a newer copy from the server waits until the interview’s form has closed', async () => {
    const { death_id: deathId } = await registeredDeath();
    const begun = await open({ deathId });
    await answer(begun, { Id10013: 'yes', Id10017: 'Kamala' });
    const sync = async () => {
      const item = await readSyncItem(phone.db, begun.draftId);
      if (!item) throw new Error('no draft');
      return syncDraftSnapshot(phone.userId, phone.db, item);
    };
    await sync();
    const [onServer] = phone.server.state.drafts.values();
    if (!onServer) throw new Error('nothing was sent');
    onServer.answers_json = JSON.stringify({ Id10013: 'yes', Id10018: 'From the browser' });
    onServer.updated_at = new Date(Date.now() + 60_000).toISOString();

    const release = holdDraftOpen(begun.draftId);
    const before = await getDraftRow(phone.db, begun.draftId);
    expect(await sync()).toMatchObject({ applied: false, conflict: true });
    expect(await getDraftRow(phone.db, begun.draftId)).toEqual(before);
    release();
    expect(await sync()).toMatchObject({ applied: true });
    expect(await readStoredAnswers(phone.db, begun.draftId)).toMatchObject({ Id10018: 'From the browser' });
  });

  test('resumed from the list, an interview has what the browser answered, and none opens that was finished there', async () => {
    const { death_id: deathId } = await registeredDeath();
    const { projectId } = flat;
    const begun = await open({ deathId });
    await answer(begun, { Id10013: 'yes', Id10017: 'Kamala' });
    await syncDrafts(phone.userId, phone.db, [projectId]);
    const [onServer] = phone.server.state.drafts.values();
    if (!onServer) throw new Error('nothing was sent');
    onServer.answers_json = JSON.stringify({ Id10013: 'yes', Id10018: 'From the browser' });
    onServer.updated_at = new Date(Date.now() + 60_000).toISOString();
    answerRequestsWith(() => Promise.reject(new TypeError('no network')));
    expect((await open({ projectId }, begun.draftId)).interview).toMatchObject({ hasStartedSection: true });
    answerRequestsWith(phone.server.fetch);
    expect((await open({ projectId }, begun.draftId)).interview).toMatchObject({ changedElsewhere: true });
    expect(await readStoredAnswers(phone.db, begun.draftId)).toMatchObject({ Id10018: 'From the browser' });

    onServer.status = 'submitted';
    Object.assign([...phone.server.state.deaths.values()].at(-1) ?? {}, { state: 'submitted' });
    const finished = await open({ projectId }, begun.draftId);
    expect(finished).toMatchObject({ told: t('interviewAlreadySubmitted'), left: true });
    expect(finished.interview).toBeUndefined();
    expect([await getDraftRow(phone.db, begun.draftId), await listCases(phone.db)]).toEqual([null, []]);
  });

  test('an interview follows its registration, corrected on the server, also after it went on in the browser', async () => {
    const { death_id: deathId } = await registeredDeath();
    const { projectId } = flat;
    const begun = await open({ deathId });
    await answer(begun, { ...startAnswers(begun.interview as LoadedInterview), Id10013: 'yes', Id10018: 'Pawar' });
    await syncDrafts(phone.userId, phone.db, [projectId]);
    const death = phone.server.state.deaths.get(deathId);
    const [onServer] = phone.server.state.drafts.values();
    if (!death || !onServer) throw new Error('nothing was sent');
    const correct = (fields: object) => Object.assign(death.fields, fields);
    const stored = () => readStoredAnswers(phone.db, begun.draftId);

    correct({ deceased_name: 'Kamal Misal', deceased_sex: 'male', age_years: '31' });
    const inBrowser = { ...JSON.parse(onServer.answers_json), Id10007: 'From the browser' };
    const updated_at = new Date(Date.now() + 60_000).toISOString();
    Object.assign(onServer, { answers_json: JSON.stringify(inBrowser), updated_at, saved_at: updated_at });
    const { interview } = await open({ projectId }, begun.draftId);
    const corrected = { Id10017: 'Kamal', Id10018: 'Pawar', Id10019: 'male', age_adult: 31 };
    expect(await stored()).toEqual({ ...inBrowser, ...corrected });
    expect(interview).toMatchObject({ prefill: { deceased: { givenNames: 'Kamal', ageInYears: 31 } } });
    expect(interview?.differsFromRegistration).toBe(false);

    // The other devices get it too. One that can't know what had been filled in says that there is a difference.
    await syncDrafts(phone.userId, phone.db, [projectId]);
    expect(JSON.parse(onServer.answers_json)).toMatchObject(corrected);
    correct({ deceased_sex: 'female' });
    await phone.db.runAsync('DELETE FROM drafts', []);
    const imported = await open({ deathId });
    expect(imported.interview?.differsFromRegistration).toBe(true);
    expect((await open({ deathId }, imported.draftId)).interview?.differsFromRegistration).toBe(false);
    expect(await readStoredAnswers(phone.db, imported.draftId)).toMatchObject(corrected);
  });

  test('a correction is followed too after a newer copy from the browser has replaced unsent answers', async () => {
    const { death_id: deathId } = await registeredDeath();
    const { projectId } = flat;
    const begun = await open({ deathId });
    const answers = { ...startAnswers(begun.interview as LoadedInterview), Id10013: 'yes' };
    await answer(begun, answers);
    await syncDrafts(phone.userId, phone.db, [projectId]);
    const [onServer] = phone.server.state.drafts.values();
    const updated_at = new Date(Date.now() + 60_000).toISOString();
    const answers_json = JSON.stringify({ ...answers, Id10007: 'From the browser' });
    Object.assign(onServer ?? {}, {
      answers_json,
      updated_at,
      saved_at: updated_at,
      saved_by: 'browser',
      answers_sha256: null,
    });
    await answer(begun, { ...answers, Id10007: 'Typed offline' });
    await syncDrafts(phone.userId, phone.db, [projectId]);

    Object.assign(phone.server.state.deaths.get(deathId)?.fields ?? {}, { deceased_sex: 'male', age_years: '31' });
    expect((await open({ projectId }, begun.draftId)).interview?.differsFromRegistration).toBe(false);
    const followed = { Id10007: 'From the browser', Id10019: 'male', age_adult: 31 };
    expect(await readStoredAnswers(phone.db, begun.draftId)).toMatchObject(followed);
  });

  test('a copy from a phone that knows nothing of a correction is told of, when it undoes what had followed here', async () => {
    const { death_id: deathId } = await registeredDeath();
    const { projectId } = flat;
    const begun = await open({ deathId });
    const answers = { ...startAnswers(begun.interview as LoadedInterview), Id10013: 'yes' };
    await answer(begun, answers);
    await syncDrafts(phone.userId, phone.db, [projectId]);
    Object.assign(phone.server.state.deaths.get(deathId)?.fields ?? {}, { deceased_sex: 'male' });
    await open({ projectId }, begun.draftId);
    await syncDrafts(phone.userId, phone.db, [projectId]);
    expect(await readStoredAnswers(phone.db, begun.draftId)).toMatchObject({ Id10019: 'male' });

    const [onServer] = phone.server.state.drafts.values();
    const updated_at = new Date(Date.now() + 60_000).toISOString();
    const answers_json = JSON.stringify({ ...answers, Id10007: 'From the other phone' });
    Object.assign(onServer ?? {}, { answers_json, updated_at, saved_at: updated_at });
    const differs = async () => (await open({ projectId }, begun.draftId)).interview?.differsFromRegistration;
    expect([await differs(), await differs()]).toEqual([true, false]);
  });

  test('answers that a newer copy replaced while nobody looked are told of when the interview is opened', async () => {
    const { death_id: deathId } = await registeredDeath();
    const begun = await open({ deathId });
    await answer(begun, { Id10013: 'yes', Id10017: 'Kamala' });
    await syncDrafts(phone.userId, phone.db, [flat.projectId]);
    const [onServer] = phone.server.state.drafts.values();
    if (!onServer) throw new Error('nothing was sent');
    onServer.answers_json = JSON.stringify({ Id10013: 'yes', Id10018: 'From the browser' });
    onServer.updated_at = new Date(Date.now() + 60_000).toISOString();
    Object.assign(onServer, { saved_at: onServer.updated_at, saved_by: 'browser', answers_sha256: null });

    await answer(begun, { Id10013: 'yes', Id10017: 'Typed offline' });
    await syncDrafts(phone.userId, phone.db, [flat.projectId]);
    expect(await readStoredAnswers(phone.db, begun.draftId)).toMatchObject({ Id10018: 'From the browser' });
    const told = async () => (await open({ projectId: flat.projectId }, begun.draftId)).interview?.changedElsewhere;
    expect([await told(), await told()]).toEqual([true, false]);
  });
});

test('a new interview keeps the language of its user, unless the project asks for another one than English', () => {
  const project = (default_locale?: string) =>
    ({
      project_id: 'P',
      form_options: { available_locales: ['en', 'hi', 'mr'].map((code) => ({ code, label: code })), default_locale },
    }) as ReferenceProject;
  setUiLocale('hi');
  const begun = ['en', undefined, 'mr'].map((wanted) => configFromReference(project(wanted)).locale);
  setUiLocale('en');
  expect(begun).toEqual(['hi', 'hi', 'mr']);
});

test('only sound configurations count, and a draft’s own language wins', () => {
  const config = { projectId: 'P', locale: 'en', enabledExtensions: ['geography'], instrumentCode: 'WHO_2022_VA' };
  const sound = [config, { ...config, smartva: null }, { ...config, intakeNote: null, translationVersion: 3 }];
  const unsound = [
    null,
    [],
    { ...config, locale: undefined },
    { ...config, enabledExtensions: [1] },
    { ...config, translationVersion: '3' },
    { ...config, smartva: undefined },
    { ...config, smartva: { options: {} } },
  ];
  expect(sound.map(isDraftConfig)).toEqual(sound.map(() => true));
  expect(unsound.map(isDraftConfig)).toEqual(unsound.map(() => false));

  expect(withEnvelopeLocale(config, { locale: 'hi-IN', translation_version: 0 })).toEqual({
    ...config,
    locale: 'hi-IN',
    translationVersion: 0,
  });
  const refused = (envelope: unknown) => () => withEnvelopeLocale(config, envelope);
  expect(refused([])).toThrow('invalid_draft_envelope');
  expect(refused({ locale: 'hindi' })).toThrow('invalid_draft_locale');
  expect(refused({ translation_version: 2.5 })).toThrow('invalid_draft_translation_version');
});

test('start values of project, unit and registration are joined', () => {
  const project = {
    prefill_policy: {
      direct: { interviewer: { name: 'Project' }, answers: { a: 1, b: 1 }, lockedQuestionNames: ['a'] },
      units: {
        U1: { deceased: { givenNames: 'Unit' }, answers: { b: 2, Id10055: 'Ward 5' }, lockedQuestionNames: ['b', 'a'] },
      },
    },
  };
  const registration = {
    interviewer: { name: 'Registration' },
    deceased: { givenNames: 'Meera' },
    answers: { Id10055: 'House 12' },
  };
  expect(mergeProjectPrefill(project, 'U1', registration)).toEqual({
    interviewer: { name: 'Project' },
    deceased: { givenNames: 'Meera' },
    answers: { a: 1, b: 2, Id10055: 'Ward 5; House 12' },
    lockedQuestionNames: ['a', 'b'],
  });
  expect(mergeProjectPrefill({ prefill_policy: {} }, 'U1')).toBeUndefined();
});
