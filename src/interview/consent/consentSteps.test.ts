/*
 * Runs the consent steps against an interviewer database and checks what a decision leaves there:
 * answers, attachments, prefill and marks. The outer tests work as a standalone account; the inner
 * group signs in another interviewer with a practice server and uses `phone.db` instead of `db`.
 * Consent is read with `checkConsent` and changed with `recordDecision`, which needs the settings
 * that the check returns. What is stored in between matters, since an emptied interview is started
 * over and one with answers is left as it is.
 */
import { PRACTICE } from '../../../practice-server/accounts';
import { authedRequest } from '../../accounts/authedRequest';
import { createStandaloneAccount } from '../../accounts/standaloneAccount';
import type { ConsentDecision } from '../../model/consent';
import type { StoreHandle } from '../../model/storeHandle';
import { resetSecureStore } from '../../platform/secureStore.node';
import { INTAKE_API } from '../../server/api';
import { listCases } from '../../store/cases/cases';
import { getConsentConfig, saveDraftConsent, saveRegistrationConsent } from '../../store/consent/consentStore';
import { buildSortedPurposeChoices } from '../../store/consent/noticeDigest';
import { getStandaloneConsent } from '../../store/consent/standaloneConsent';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { getMeta } from '../../store/db/meta';
import { getDraftPrefill, getDraftRow } from '../../store/drafts/draftLists';
import { draftAttachments } from '../../store/media/attachmentStore';
import { syncDraftSnapshot } from '../../sync/drafts/draftSync';
import { readSyncItem } from '../../sync/drafts/syncItem';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { answerInterview, enterProfile, openInterview } from '../../testing/testLoading';
import { askConsent, queueDeath, takePhoto } from '../../testing/testWork';
import { readLocalEnvelope, readStoredAnswers } from '../loading/draftRows';
import type { InterviewParams, LoadedInterview } from '../loading/loadedInterview';
import { startAnswers } from '../loading/resumedPrefill';
import { checkConsent, recordDecision, reopenAfterWhoNo } from './consentSteps';

const account = { user_id: 'standalone-7', name: 'Asha Namuna', standalone: true as const };
let db: StoreHandle;
// The account has to exist before its database is created and opened. The profile comes last, and
// `checkConsent` reads its facility name for the wording of the standalone notice.
beforeEach(async () => {
  resetSecureStore();
  await createStandaloneAccount(account.user_id, account.name);
  await createInterviewerDb(account.user_id, '246810');
  db = await openInterviewerDb(account.user_id);
  await enterProfile();
});
afterEach(lockAll);

async function begin() {
  const { draftId, interview } = await openInterview(db, account);
  if (!interview) throw new Error('nothing was loaded');
  return { draftId, interview };
}
const check = (draftId: string, interview: LoadedInterview) => checkConsent(account.user_id, interview, draftId);

/**
 * Takes the settings from a fresh check, as a decision must name a notice version they contain.
 * Only `ask` and `ready` can carry them, so a blocked interview or missing settings end here with
 * an error. The check also has its own effects: after a refusal it clears the draft before the new
 * decision is stored.
 */
async function decide(draftId: string, interview: LoadedInterview, decision: ConsentDecision, resumes = false) {
  const { state } = await check(draftId, interview);
  const config = state.kind === 'ask' || state.kind === 'ready' ? state.config : undefined;
  const [notice] = config?.notice_versions ?? [];
  if (!config || !notice) throw new Error('there is nothing to decide about');
  const envelope = {
    client_id: crypto.randomUUID(),
    client_draft_id: draftId,
    notice_version_id: notice.notice_version_id,
    notice_language: notice.language,
    notice_sha256: notice.text_sha256,
    decision,
    purposes: buildSortedPurposeChoices(notice, {}),
    mode: 'spoken',
    witness_present: false,
    supersedes_client_id: null,
    recorded_at: new Date().toISOString(),
  } as const;
  return recordDecision(account.user_id, interview, draftId, envelope, config, resumes);
}

const ANSWERS = { Id10013: 'yes', Id10007: 'Sunita Misal', Id10017: 'Kamala', Id10018: 'Misal' };

/**
 * The photo's name is stored as the answer to `md_im1`, so a refusal has both an answer and a file
 * to remove.
 */
async function interviewWithPhoto() {
  const { draftId, interview } = await begin();
  await decide(draftId, interview, 'granted');
  const md_im1 = await takePhoto(db, draftId, 'md_im1');
  await answerInterview(interview, draftId, { ...ANSWERS, md_im1 });
  return { draftId, interview };
}

test('consent is asked for once, with the notice that was read out kept beside the decision', async () => {
  const { draftId, interview } = await begin();
  expect((await check(draftId, interview)).state).toMatchObject({ kind: 'ask' });
  const { state } = await decide(draftId, interview, 'granted');
  expect(state).toMatchObject({ decision: 'granted', covered: [], required: true });
  // The state that `recordDecision` returns must equal the one a later check builds from the
  // store, or the screen would change on reopening.
  expect((await check(draftId, interview)).state).toEqual(state);
  const kept = await getStandaloneConsent(db, draftId);
  expect(kept?.notice_text).toContain('River clinic');
});

test('a refusal before the notice was read has something to lose only in an interview that was begun elsewhere', async () => {
  const { draftId, interview } = await begin();
  // What was known beforehand is no answer of the respondent: `hasGivenAnswers` is handed the
  // prefill to compare with. The same answers plus `Id10017` turn `hasBegun` to true.
  await answerInterview(interview, draftId, startAnswers(interview));
  expect((await check(draftId, interview)).state).toMatchObject({ kind: 'ask', hasBegun: false });
  await answerInterview(interview, draftId, { ...startAnswers(interview), Id10017: 'Kamala' });
  expect((await check(draftId, interview)).state).toMatchObject({ kind: 'ask', hasBegun: true });
});

test('consent withdrawn in the middle removes this interview’s answers and files, and nothing else', async () => {
  const other = await interviewWithPhoto();
  const { draftId, interview } = await interviewWithPhoto();
  // Taken before the withdrawal, so that the other draft's row and answers can be compared as a
  // whole afterwards.
  const before = await Promise.all([getDraftRow(db, other.draftId), readStoredAnswers(db, other.draftId)]);

  const withdrawn = await decide(draftId, interview, 'refused');
  expect(withdrawn.state).toMatchObject({ decision: 'refused' });
  expect(withdrawn.state.covered).toContain('Id10007');
  expect(withdrawn.interview.prefill).toBeUndefined();
  // The "yes" stays because this refusal is recorded in the envelope, not in the questionnaire's
  // own question. Of the five answers stored before, the other four are gone.
  expect(await readStoredAnswers(db, draftId)).toEqual({ Id10013: 'yes' });
  expect(await draftAttachments(db, draftId)).toEqual([]);
  expect(await getDraftPrefill(db, draftId)).toBeUndefined();

  expect(await Promise.all([getDraftRow(db, other.draftId), readStoredAnswers(db, other.draftId)])).toEqual(before);
  expect(await draftAttachments(db, other.draftId)).toHaveLength(1);
  // Only the contents go. The draft itself lives on, and its settings are still needed when the
  // respondent agrees later.
  expect(await getMeta(db, `draft-config:${draftId}`)).toBeDefined();

  // The respondent thinks better of it: the interview starts over with what the phone knows by itself.
  const resumed = await decide(draftId, withdrawn.interview, 'granted', true);
  // With `resumes` true the prefill is rebuilt from scratch, so `Id10017` and the other earlier
  // answers do not come back.
  expect(resumed.interview.prefill?.answers).toEqual({ Id10002: 'veryl', Id10003: 'high' });
  expect(await readStoredAnswers(db, draftId)).toMatchObject({ Id10013: 'yes', Id10010: 'Asha Namuna' });
  expect((await readLocalEnvelope(db, draftId)).currentSection).toBe('Interviewer');
  // `recordDecision` sets this mark only when `resumes` is true, for a refusal that this phone
  // knew of.
  expect(await getMeta(db, `consent:resume-who:${draftId}`)).toBe(true);
});

test('a "no" to the questionnaire’s own question is cleaned up before anything shows, and can be taken back', async () => {
  const { draftId, interview } = await interviewWithPhoto();
  await answerInterview(interview, draftId, { ...ANSWERS, Id10013: 'no' });
  // The envelope still says granted, but `isRefused` looks at the answers too, so the "no" alone
  // counts as a refusal.
  const { answers } = await check(draftId, interview);
  expect(answers).toEqual({ Id10013: 'no' });
  expect(await draftAttachments(db, draftId)).toEqual([]);

  // Clears the draft once more, then turns the question to "yes" and stores the rebuilt prefill in
  // one transaction. The empty list means that no question is held back from that prefill.
  await reopenAfterWhoNo(interview, draftId, []);
  const reopened = await readStoredAnswers(db, draftId);
  expect(reopened).toMatchObject({ Id10013: 'yes', Id10010: 'Asha Namuna' });
  expect(reopened).not.toHaveProperty('Id10017');
});

describe('with a server', () => {
  let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
  beforeEach(async () => {
    phone = await signInTestInterviewer();
    await refreshReferenceData(phone.userId, phone.db);
  });
  afterEach(() => phone.end());

  const { projectId, siteId } = PRACTICE.projects.flat;
  // Passing a `draftId` opens the same draft again. `death` links it by `clientDeathId` while the
  // registration is only on the phone, or by `deathId` once the server has given one.
  async function open(death: InterviewParams, draftId?: string) {
    const interviewer = { user_id: phone.userId, name: 'Asha' };
    const opening = await openInterview(phone.db, interviewer, draftId, { projectId, siteId, ...death });
    if (!opening.interview) throw new Error('nothing was loaded');
    return { ...opening, interview: opening.interview };
  }
  const REGISTERED = { Id10017: 'Kamala', Id10018: 'Misal', Id10019: 'female', Id10023_b: '2026-01-20' };
  const onFirstPage = { currentSection: 'Interviewer', data: expect.objectContaining(REGISTERED) };

  test('the project’s settings for consent are asked for when the last sync has missed them', async () => {
    const { draftId, interview } = await open({});
    // `ask` proves that settings were found, in the store or by the request that `consentConfigOf`
    // makes. Had both failed, the state would be `ready` with `unavailable`.
    expect((await checkConsent(phone.userId, interview, draftId)).state).toMatchObject({ kind: 'ask' });
  });

  test('an interview whose registration was refused and then agreed to starts over', async () => {
    const clientDeathId = await queueDeath(phone.db);
    const { draftId, interview } = await open({ clientDeathId });
    await answerInterview(interview, draftId, { Id10013: 'yes', Id10017: 'Kamala', Id10476: 'Fever' });
    // Both decisions are saved on the registration, not on the draft. The refusal empties the
    // linked interview, and the consent after it does not bring the answers back by itself.
    for (const decision of ['refused', 'granted'] as const) {
      await saveRegistrationConsent(phone.db, clientDeathId, await askConsent(phone.userId, phone.db, decision));
    }
    expect(await readStoredAnswers(phone.db, draftId)).toEqual({ Id10013: 'yes' });
    const again = await checkConsent(phone.userId, (await open({ clientDeathId }, draftId)).interview, draftId);
    // The inherited consent counts as granted while the draft holds just its "yes", so
    // `checkConsent` takes it for emptied and starts it over with the registered details.
    expect(again.state).toMatchObject({ kind: 'ready', decision: 'granted' });
    expect(await readLocalEnvelope(phone.db, draftId)).toMatchObject(onFirstPage);
  });

  test('an interview that the browser has only opened begins with all that is known', async () => {
    await queueDeath(phone.db);
    // Uploading comes first because the draft below is created for a `death_id`, which the
    // registration has only from the server.
    await uploadQueuedWork(phone.userId, phone.db);
    const [registered] = await listCases(phone.db);
    const body = { project_id: projectId, site_id: siteId, death_id: registered?.death_id };
    await authedRequest(phone.userId, `${INTAKE_API}/drafts`, { method: 'POST', body });
    const { draftId, interview } = await open({ deathId: registered?.death_id });
    const { envelope } = await askConsent(phone.userId, phone.db, 'granted', draftId);
    const { state } = await checkConsent(phone.userId, interview, draftId);
    expect(state).toMatchObject({ kind: 'ask', hasBegun: false });
    const config = await getConsentConfig(phone.db, projectId);
    // `resumes` is false here, so it is the empty stored draft that makes `recordDecision` start
    // over. No resume mark is set, which is why the refusal below is not overridden.
    if (config) await recordDecision(phone.userId, interview, draftId, envelope, config, false);
    expect(await readLocalEnvelope(phone.db, draftId)).toMatchObject(onFirstPage);

    // A Map keeps the order of insertion, so the last value is the draft that was added most
    // recently.
    const [held] = [...phone.server.state.drafts.values()].slice(-1);
    if (held) held.answers_json = JSON.stringify({ Id10013: 'no' });
    const item = await readSyncItem(phone.db, draftId);
    const sending = item && syncDraftSnapshot(phone.userId, phone.db, item);
    await expect(sending, 'a refusal given elsewhere meanwhile stands').rejects.toMatchObject({
      code: 'refusal_stale',
    });
  });

  test('consent that was given here is asked for anew once a refusal elsewhere has emptied the interview', async () => {
    await queueDeath(phone.db);
    await uploadQueuedWork(phone.userId, phone.db);
    const [registered] = await listCases(phone.db);
    const death = { deathId: registered?.death_id };
    const { draftId, interview } = await open(death);
    // Saved on the draft itself, which makes the consent its own and not inherited. Only such a
    // consent is doubted when the answers of a draft known to the server have vanished.
    await saveDraftConsent(phone.db, draftId, await askConsent(phone.userId, phone.db, 'granted', draftId));
    await answerInterview(interview, draftId, { Id10013: 'yes', Id10017: 'Kamala' });
    await open(death, draftId);
    const [held] = [...phone.server.state.drafts.values()].slice(-1);
    // The late `updated_at` makes the server's copy newer than anything saved on the phone.
    const emptied = { answers_json: JSON.stringify({ Id10013: 'yes' }), updated_at: '2099-01-01T00:00:00Z' };
    if (held) Object.assign(held, emptied);
    const { state } = await checkConsent(phone.userId, (await open(death, draftId)).interview, draftId);
    expect(state).toMatchObject({ kind: 'ask', hasBegun: false });
    // An interview that must ask again is not started over yet: the prefill waits for the
    // decision.
    expect(await readStoredAnswers(phone.db, draftId)).toEqual({ Id10013: 'yes' });
    // A "no" that was given here is shown as the refusal that it is.
    await answerInterview(interview, draftId, { Id10013: 'no' });
    // A refusal found in the answers here rules out the "emptied elsewhere" case, so the same
    // draft that was asked about above is now `ready`.
    expect(await checkConsent(phone.userId, interview, draftId)).toMatchObject({ state: { kind: 'ready' } });
  });
});

test('a check that fails takes nothing away from a respondent who had agreed', async () => {
  const { draftId, interview } = await interviewWithPhoto();
  // Only reads of the meta table fail; deleting would still work through this handle. The check
  // must therefore stop at the error and not take an unreadable consent for a refusal.
  const failing: StoreHandle = {
    ...db,
    getAllAsync: (sql, params) =>
      sql.includes('FROM meta') ? Promise.reject(new Error('disk I/O error')) : db.getAllAsync(sql, params),
  };
  await expect(check(draftId, { ...interview, db: failing })).rejects.toThrow('disk I/O error');
  expect(await readStoredAnswers(db, draftId)).toMatchObject(ANSWERS);
  expect(await draftAttachments(db, draftId)).toHaveLength(1);
});

test('without the project’s settings for consent the informant’s questions stay empty', async () => {
  const { draftId, interview } = await begin();
  // Without `standalone` the settings are sought in the store and then on the server. The failed
  // request is swallowed, so the gate reports them as unavailable and names the questions to keep
  // empty.
  const ofProject = { ...interview, standalone: undefined };
  expect((await check(draftId, ofProject)).state).toMatchObject({
    kind: 'ready',
    decision: 'none',
    required: true,
    unavailable: true,
    covered: expect.arrayContaining(['Id10007']),
  });
});
