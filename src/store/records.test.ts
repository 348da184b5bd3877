import { openTestStore, testCoding, testDraft } from '../testing/testStore';
import { getMeta, setMeta } from './db/meta';
import { markCompleted, retryHeldDraft, setDraftUploadIssue } from './drafts/draftLifecycle';
import { createDraftStore } from './drafts/drafts';
import * as quality from './drafts/narrativeQuality';
import * as coding from './drafts/offlineCodingRows';

test('a value of a project and one of the account never meet, and a stored null is not an absent key', async () => {
  const db = await openTestStore();
  await setMeta(db, 'units', ['a'], 'p1');
  await setMeta(db, 'units', null);
  await setMeta(db, 'units', ['b'], 'p1');
  expect([await getMeta(db, 'units', 'p1'), await getMeta(db, 'units', ''), await getMeta(db, 'units', 'p2')]).toEqual([
    ['b'],
    null,
    undefined,
  ]);
});

test('a completed interview is offered for coding on the phone until it is held back or on the server', async () => {
  const db = await openTestStore();
  for (const draft of [testDraft('d1', { Id10017: 'Meera' }), testDraft('refused', { Id10013: 'no' })]) {
    await createDraftStore(db, { projectId: 'p', siteId: 's' }).save(draft);
    await markCompleted(db, draft.id, { valid: true, issues: [] });
  }
  await coding.saveOfflineCoding(db, testCoding('d1', { status: 'draft', provenance: '{}' }));
  const later = testCoding('d1', { created_at: 'later', updated_at: 'later' });
  await coding.saveOfflineCoding(db, later);
  expect(await coding.getOfflineCoding(db, 'd1')).toEqual({
    ...later,
    created_at: 'first',
    provenance: null,
    answers_sha256: null,
  });
  const offered = async () => [
    (await coding.listOfflineCodingCases(db)).length,
    Boolean(await coding.getOfflineCodingCase(db, 'd1')),
  ];
  expect(await coding.listOfflineCodingCases(db)).toMatchObject([{ client_draft_id: 'd1', offline_status: 'coded' }]);
  await setDraftUploadIssue(db, 'd1', 'demo_limit');
  expect(await offered()).toEqual([0, false]);
  await retryHeldDraft(db, 'd1');
  expect(await offered()).toEqual([1, true]);
  await db.execAsync("UPDATE drafts SET server_draft_id = 'x'");
  expect(await offered()).toEqual([0, false]);
});

const GRADES = { length: '2', pos_symptoms: 1, neg_symptoms: 0, chronology: 0, doc_review: 1, comorbidity: 0 };

test('a rating needs a listed value for every question, or says that there is nothing to rate', () => {
  expect(quality.NARRATIVE_QA_MAX_SCORE).toBe(10);
  const answers = quality.narrativeAnswers(GRADES);
  expect(quality.narrativeSaved(answers)).toMatchObject({ score: 4, rating: 'Poor', values: { length: 2 } });
  expect(quality.narrativeSaved({ ...answers, chronology: 1 }).rating).toBe('Fair');
  expect(quality.narrativeSaved({ ...answers, length: 3, chronology: 1, comorbidity: 1 }).rating).toBe('Good');
  const ungraded = quality.narrativeSaved(quality.narrativeAnswers({ cannot_grade: true, length: 7 }));
  expect(ungraded).toMatchObject({ score: 0, rating: 'Cannot Grade' });
  for (const length of [' 2', 0, '', undefined]) {
    expect(() => quality.narrativeAnswers({ ...GRADES, length, cannot_grade: 'true' })).toThrow('offline_nqa_invalid');
  }
});

test('a rating goes only with the answers it was made for', async () => {
  const db = await openTestStore();
  expect(await quality.offlineQualityFields(db, 'd1', 'h1', false)).toEqual({});
  expect(await quality.offlineQualityFields(db, 'd1', 'h1', true)).toEqual({ narrative_qa: null });
  const answers = quality.narrativeAnswers(GRADES);
  await setMeta(db, 'coding-refused:d1', 'some time');
  await quality.saveOfflineNqa(db, 'd1', 'h1', answers);
  expect(await getMeta(db, 'coding-refused:d1')).toBeNull();
  expect(await quality.offlineQualityFields(db, 'd1', 'h1', false)).toEqual({ narrative_qa: answers });
  expect(await quality.offlineQualityFields(db, 'd1', 'h2', false)).toEqual({ narrative_qa: null });
});
