import { PRACTICE } from '../../../practice-server/accounts';
import { getOrCreateOrvoDeviceIdentity } from '../../accounts/offlineIdentity';
import { build, resetBuild } from '../../platform/build.node';
import { sha256HexSync } from '../../platform/crypto';
import { getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { deleteUnsentDraft, reopenCompletedDraft } from '../../store/drafts/draftLifecycle';
import { countDrafts, getDraftRow } from '../../store/drafts/draftLists';
import { acquireLocalCodingEditor } from '../../store/drafts/localCodingLeases';
import { type OfflineCodingRecord, saveOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { countCopiesForCoding, summariseWork } from '../../store/unsentWork';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { testCoding } from '../../testing/testStore';
import { queueInterview } from '../../testing/testWork';
import { codingNotices, dismissCodingNotices } from './codingReceipt';
import { deleteKeptInterview } from './interviewUpload';
import { isCodingStale, offlineCodingBody } from './sentCoding';
import { type UploadOptions, uploadQueuedWork } from './uploadQueue';

const SUBMISSIONS = '/api/v1/intake/submissions';
const ANSWERS = { Id10013: 'yes' };
const HASH = sha256HexSync(JSON.stringify(ANSWERS));

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
let deviceUuid: string;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  build.extras = { appVariant: 'orvo' };
  phone = await signInTestInterviewer(PRACTICE.interviewerAndCoder);
  deviceUuid = (await getOrCreateOrvoDeviceIdentity())?.uuid ?? '';
});
afterEach(async () => {
  await phone.end();
  resetBuild();
  vi.restoreAllMocks();
});

const coding = (draftId: string, more: Partial<OfflineCodingRecord> = {}): OfflineCodingRecord =>
  testCoding(draftId, {
    certificate: '{"part1":["Cholera"]}',
    result: '[]',
    process_token: 'local-0b51c7a8-3c34-4e3e-9a5a-6c0e3d9b2f11',
    certificate_digest: 'A'.repeat(64),
    result_digest: 'short',
    ucod_code: '1A00',
    device_uuid: deviceUuid,
    provenance: '{"allowability":{"rules":"7"},"packVersions":{"icd":"2026","size":3},"remark":""}',
    answers_sha256: HASH.toUpperCase(),
    ...more,
  });
const upload = async (options: UploadOptions = {}) => {
  const { sent, failed, codingOutcomes } = await uploadQueuedWork(phone.userId, phone.db, options);
  return { sent, failed, codings: codingOutcomes.map(({ status, code }) => code ?? status) };
};
const received = () => [...phone.server.state.interviews.values()][0]?.coding;
const told = async () => (await codingNotices(phone.db)).map(({ code }) => code);
async function draftsAfterGivingUp(id: string) {
  await deleteKeptInterview(phone.userId, phone.db, id);
  return countDrafts(phone.db);
}

test('a coding travels with what it was made of, and without what cannot be proven', () => {
  expect(offlineCodingBody(coding('d'), HASH, deviceUuid)).toEqual({
    coded_answers_sha256: HASH,
    device_uuid: deviceUuid,
    process_token: 'local-0b51c7a8-3c34-4e3e-9a5a-6c0e3d9b2f11',
    conclusive_cod: '1A00',
    remark: null,
    certificate: { part1: ['Cholera'] },
    result: null,
    codedit_result: null,
    certificate_digest: 'a'.repeat(64),
    result_digest: null,
    provenance: { allowability: { rules: '7' } },
    pack_versions: { icd: '2026', allowability: '7' },
  });
  const other = sha256HexSync('other answers');
  expect(isCodingStale(coding('d'), other)).toBe(true);
  expect(offlineCodingBody(coding('d'), other, deviceUuid)).toBeNull();
  expect(offlineCodingBody(coding('d'), other, deviceUuid, true)?.coded_answers_sha256).toBe(HASH);
  for (const wrong of [{ ucod_code: null }, { process_token: 'local-1' }, { provenance: '{}' }, { device_uuid: 'x' }]) {
    expect(offlineCodingBody(coding('d', wrong), HASH, deviceUuid)).toBeNull();
  }
  expect(() => offlineCodingBody(coding('d', { certificate: '{' }), HASH, deviceUuid)).toThrow(SyntaxError);
});

test('a refused coding lets the interview go, and the next coding is sent after it', async () => {
  const id = await queueInterview(phone.db, ANSWERS);
  await saveOfflineCoding(phone.db, coding(id));
  phone.server.misbehave({ path: SUBMISSIONS, status: 409, code: 'coding_conflict' });
  phone.server.misbehave({ path: SUBMISSIONS, status: 422, code: 'answers_hash_invalid' });
  expect(await upload()).toEqual({ sent: 1, failed: 0, codings: [] });
  expect([received(), await codingNotices(phone.db)]).toMatchObject([null, [{ draftId: id, code: 'coding_conflict' }]]);

  phone.takeSent();
  expect(await upload()).toEqual({ sent: 0, failed: 0, codings: [] });
  expect([phone.takeSent(), await countDrafts(phone.db)]).toEqual([[], 1]);

  await saveOfflineCoding(phone.db, coding(id, { ucod_code: '1A01', updated_at: '2026-03-01T10:00:00.000Z' }));
  expect(await upload()).toEqual({ sent: 1, failed: 0, codings: ['applied'] });
  expect([received()?.body.conclusive_cod, await countDrafts(phone.db)]).toEqual(['1A01', 0]);
  expect([phone.server.state.interviews.size, await codingNotices(phone.db)]).toEqual([1, []]);
});

test('a coding that the server refuses as it takes the interview stays until it is given up', async () => {
  const id = await queueInterview(phone.db, ANSWERS);
  await saveOfflineCoding(phone.db, coding(id));
  const project = phone.server.state.projects.get(PRACTICE.projects.flat.projectId);
  if (project) project.self_coding = null;
  expect([(await upload()).codings, await told()]).toEqual([['coding_mode_mismatch'], ['coding_mode_mismatch']]);
  expect([(await upload()).sent, await countDrafts(phone.db)]).toEqual([0, 1]);
  expect([await draftsAfterGivingUp(id), phone.server.state.interviews.size]).toEqual([0, 1]);
});

test('a coding that follows its interview never undoes what was corrected in between', async () => {
  const id = await queueInterview(phone.db, ANSWERS);
  await setMeta(phone.db, META.codingDraft + id, { answersHash: HASH });
  await upload();
  const [interview] = phone.server.state.interviews.values();
  const draft = phone.server.state.drafts.get(interview?.draft_id ?? '');
  const answers_json = JSON.stringify({ ...ANSWERS, Id10018: 'Corrected' });
  const corrected = { answers_json, answers_sha256: sha256HexSync(answers_json) };
  for (const held of [interview, draft]) Object.assign(held ?? {}, corrected);

  await saveOfflineCoding(phone.db, coding(id));
  await setMeta(phone.db, META.codingDraft + id, null);
  expect([(await upload()).failed, (await told())[0]]).toEqual([1, 'coded_version_superseded']);
  expect([...phone.server.state.interviews.values()]).toMatchObject([corrected]);
  expect([await upload(), await draftsAfterGivingUp(id)]).toEqual([{ sent: 0, failed: 0, codings: [] }, 0]);
});

test('a coding of older answers is sent, and the interview waits for a new one', async () => {
  const id = await queueInterview(phone.db, { ...ANSWERS, Id10017: 'Corrected' });
  await saveOfflineCoding(phone.db, coding(id));
  expect(await upload()).toEqual({ sent: 1, failed: 0, codings: ['coded_version_superseded'] });
  expect([await upload(), await countDrafts(phone.db)]).toEqual([{ sent: 0, failed: 0, codings: [] }, 1]);
});

test.each([META.codingDraft, META.codingNote, META.codingQuality])(
  'begun work (%s) neither delays its interview nor is lost, and the coding can follow',
  async (prefix) => {
    const id = await queueInterview(phone.db, ANSWERS);
    await setMeta(phone.db, prefix + id, { answersHash: HASH });
    expect([(await upload()).sent, await told(), await countDrafts(phone.db)]).toEqual([1, ['coding_not_sent'], 1]);
    expect([(await upload()).sent, await told()]).toEqual([0, ['coding_not_sent']]);

    await saveOfflineCoding(phone.db, coding(id));
    await setMeta(phone.db, META.codingDraft + id, null);
    expect([(await upload()).codings, await told(), await countDrafts(phone.db)]).toEqual([['applied'], [], 0]);
    expect(phone.server.state.interviews.size).toBe(1);
  },
);

test('a saved coding goes once while its certificate is being changed, and the changes stay', async () => {
  const id = await queueInterview(phone.db, ANSWERS);
  await saveOfflineCoding(phone.db, coding(id));
  await setMeta(phone.db, META.codingDraft + id, { answersHash: HASH });
  expect([(await upload()).codings, await told()]).toEqual([['applied'], ['coding_not_sent']]);
  expect([(await upload()).sent, await getMeta(phone.db, META.codingDraft + id)]).toEqual([0, { answersHash: HASH }]);
  expect(await draftsAfterGivingUp(id)).toBe(0);
});

test('a sent interview counts neither as ready nor as never sent', async () => {
  const id = await queueInterview(phone.db, ANSWERS);
  await setMeta(phone.db, META.codingNote + id, { content: 'Ask about the fever' });
  await upload();
  const work = await summariseWork(phone.db);
  expect([work.unsent, work.items]).toMatchObject([0, [{ state: 'attention', error: 'coding_not_sent' }]]);
  expect(await countCopiesForCoding(phone.db)).toBe(1);
  await saveOfflineCoding(phone.db, coding(id));
  expect(await summariseWork(phone.db)).toMatchObject({ unsent: 1, attention: 0 });
  expect(await countCopiesForCoding(phone.db)).toBe(0);
  await reopenCompletedDraft(phone.db, phone.userId, id);
  expect(await deleteUnsentDraft(phone.db, id)).toBe(false);
});

test.each(['orvo', 'ordinary'])(
  'a coding that an %s phone restored from another one counts as none until it is saved anew',
  async (appVariant) => {
    build.extras = { appVariant };
    const id = await queueInterview(phone.db, ANSWERS);
    await saveOfflineCoding(phone.db, coding(id, { device_uuid: 'another phone' }));
    expect([(await upload()).sent, await told()]).toEqual([1, ['coding_not_sent']]);
    expect(await summariseWork(phone.db)).toMatchObject({ unsent: 0, attention: 1 });
    expect(await countCopiesForCoding(phone.db)).toBe(1);

    build.extras = { appVariant: 'orvo' };
    await saveOfflineCoding(phone.db, coding(id, { updated_at: '2026-03-01T10:00:00.000Z' }));
    expect([(await upload()).codings, await countDrafts(phone.db)]).toEqual([['applied'], 0]);
  },
);

test('a kept interview is given up only when it has nothing new, and has a notice until then', async () => {
  const id = await queueInterview(phone.db, ANSWERS);
  await saveOfflineCoding(phone.db, coding(id, { answers_sha256: sha256HexSync('older answers') }));
  expect(await draftsAfterGivingUp(id)).toBe(1); // not sent yet
  await upload();

  const close = acquireLocalCodingEditor(phone.userId, id);
  expect(await draftsAfterGivingUp(id)).toBe(1);
  close?.();
  await dismissCodingNotices(phone.db);
  expect([(await upload()).sent, await told()]).toEqual([0, ['coding_not_sent']]);

  await saveOfflineCoding(phone.db, coding(id, { updated_at: '2026-03-01T10:00:00.000Z' }));
  expect(await draftsAfterGivingUp(id)).toBe(1); // its new coding has not been sent
  phone.server.misbehave({ path: SUBMISSIONS, status: 409, code: 'case_closed' });
  await upload();
  expect([(await told())[0], await draftsAfterGivingUp(id)]).toEqual(['case_closed', 0]);
});

test('work done without a server moves into a project, or is held for the reason that the server gives', async () => {
  const profileSnapshot = { name: 'Anil', designation: null, facility: null, country: null };
  const standalone = { projectId: 'RIVER', siteId: 'R2', clientDeviceUuid: deviceUuid, profileSnapshot, orgCode: 'a1' };
  const id = await queueInterview(phone.db, ANSWERS);
  expect(await upload({ standalone })).toEqual({ sent: 0, failed: 1, codings: [] }); // the project asks for consent
  expect(await getDraftRow(phone.db, id)).toMatchObject({ upload_issue: 'standalone_refused', completed: 1 });

  const project = phone.server.state.projects.get('RIVER');
  if (project) project.consent_required = false;
  const coded = await queueInterview(phone.db, ANSWERS);
  await saveOfflineCoding(phone.db, coding(coded));
  expect(await upload({ standalone })).toEqual({ sent: 1, failed: 0, codings: ['applied'] });
  const [interview] = phone.server.state.interviews.values();
  expect(interview?.standalone).toEqual({
    client_device_uuid: deviceUuid,
    profile_snapshot: profileSnapshot,
    org_code: 'a1',
    consent: null,
  });
  expect(phone.server.state.drafts.get(interview?.draft_id ?? '')?.site_id).toBe('R2');
});
