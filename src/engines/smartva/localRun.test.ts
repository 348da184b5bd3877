/*
 * Runs `ensureLocalSmartVa` on a real test store with the practice engine as the native module,
 * from a completed interview to the stored result. `beforeEach` builds an eligible draft, and each
 * test then spoils one condition, either before the run or, through `whileScoring`, in the middle
 * of it. The tests look at both the returned status and the stored row, since a failed run may
 * store a failure or nothing at all.
 */
import { createPracticeSmartva } from '@corvelle/practice-engines';
import { resetIcd11DorisPreference, setIcd11DorisEnabled } from '../../app-state/icd11Doris';
import type { Answers } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { build, resetBuild } from '../../platform/build.node';
import { resetSecureStore } from '../../platform/secureStore.node';
import { setUpStandaloneAccount } from '../../standalone/account';
import { setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { markCompleted } from '../../store/drafts/draftLifecycle';
import { acquireDraftUpload } from '../../store/drafts/localCodingLeases';
import { answerInterview, openInterview, PROFILE } from '../../testing/testLoading';
import { openTestStore } from '../../testing/testStore';
import { resetAppEngines } from '../appEngines';
import { ENGINE_IDLE_MS } from '../engineIdle';
import type { NativeSmartva } from './engineWrapper';
import { PII_FIELD_IDS } from './input';
import { ensureLocalSmartVa } from './localRun';
import { getLocalSmartVa } from './resultStore';

/**
 * Enough for the practice engine to answer `Stroke`; `Id10013` must be `yes` for the draft to be
 * eligible.
 */
const STROKE: Answers = { Id10013: 'yes', Id10019: 'female', age_adult: 70, Id10259: 'yes' };

let db: StoreHandle;
let userId: string;
let draftId: string;
/**
 * The same object that `build.modules` holds, so replacing or spying on its methods changes what
 * the app calls.
 */
let native: NativeSmartva;
let questions: string[];

/**
 * Overwrites the draft's consent record, also in the middle of a run.
 */
const decide = (decision: string) =>
  setMeta(db, META.draftConsent + draftId, { envelope: { decision }, covered_fields: [] });
/**
 * Replaces all answers directly in the table, so the draft remains completed. The statement has no
 * `WHERE` and changes every draft in the store.
 */
const setAnswers = (answers: Answers) =>
  db.runAsync("UPDATE drafts SET envelope = json_set(envelope, '$.data', json(?))", [JSON.stringify(answers)]);
const ensure = () => ensureLocalSmartVa({ db, userId, draftId });
const stored = () => getLocalSmartVa(db, draftId);

/**
 * Run before and after each test, because build, engines, secure store and preference are module
 * state that would carry over. Real timers come back here after the test that fakes them.
 */
function reset() {
  vi.useRealTimers();
  resetBuild();
  resetAppEngines();
  resetSecureStore();
  resetIcd11DorisPreference();
}

// The native module must be in `build` before a run first asks for an engine. The answers and the
// consent are written before the draft is completed, so each test begins with a finished, valid
// and permitted draft.
beforeEach(async () => {
  reset();
  native = createPracticeSmartva();
  Object.assign(build, { extras: { appVariant: 'orvo' }, modules: { TamselSmartva: native } });
  const account = await setUpStandaloneAccount(PROFILE);
  userId = account.user_id;
  db = await openTestStore();
  const { interview, draftId: id } = await openInterview(db, account);
  // Also narrows the type, so that the lines below can use `interview` directly.
  if (!interview) throw new Error('nothing was loaded');
  draftId = id;
  questions = interview.definition.instrument.questions.map(({ name }) => name);
  await answerInterview(interview, draftId, STROKE);
  await decide('granted');
  await markCompleted(db, draftId, { valid: true, issues: [] });
});
afterEach(async () => {
  await db.closeAsync();
  reset();
});

/** Lets `change` happen while the engine scores. */
function whileScoring(change: () => Promise<unknown>): void {
  // Taken before the replacement, so the new `score` can call the practice engine's own and not
  // itself.
  const { score } = native;
  // `change` has finished before scoring begins, but after the checks that precede a run, so only
  // a check made after scoring can notice it.
  native.score = (json) => change().then(() => score(json));
}

test('a result is computed once, and again when the answers have changed', async () => {
  const first = ensure();
  // A second call during the run gets the very same promise, so nothing is computed twice.
  expect(ensure()).toBe(first);
  // While the run lasts, the draft can't be taken for upload; further down the upload holds it and
  // the run is skipped as `busy`.
  expect(acquireDraftUpload(userId, draftId)).toBeNull();
  expect(await first).toEqual({ status: 'ran', row: await stored() });
  expect(JSON.parse((await stored())?.result_json ?? '')).toMatchObject({ cause34: 'Stroke' });
  // Nothing has changed since the stored result, so the engine isn't needed.
  expect((await ensure()).status).toBe('current');
  await setAnswers({ ...STROKE, Id10085: 'yes' });
  expect(await ensure()).toMatchObject({
    status: 'ran',
    row: { result_json: expect.stringContaining('"cause34":"Drowning"') },
  });

  const release = acquireDraftUpload(userId, draftId);
  expect(await ensure()).toEqual({ status: 'skipped', reason: 'busy' });
  release?.();
});

test('of a whole interview nothing private reaches the engine, and the narrative does as written', async () => {
  // A personal field that is also a question appears twice in the list, which does no harm, as the
  // object keeps one entry per name.
  const names = [...questions, ...PII_FIELD_IDS];
  const answers = Object.fromEntries(names.map((name) => [name, PII_FIELD_IDS.has(name) ? 'PRIVATE' : 'no']));
  // `STROKE` is spread later and wins over the filler `no`. The spaces around the narrative must
  // arrive unchanged.
  await setAnswers({ ...answers, ...STROKE, sealed: 'PRIVATE', Id10476: ' She had a stroke. ' });
  const score = vi.spyOn(native, 'score');
  expect((await ensure()).status).toBe('ran');
  const [json = ''] = score.mock.calls[0] ?? [];
  expect(json).not.toContain('PRIVATE');
  expect(JSON.parse(json).input).toMatchObject({ Id10476: ' She had a stroke. ', Id10147: 'no', sid: draftId });
});

/**
 * Each change is a function because `db` and `draftId` get their values only in `beforeEach`,
 * after this table is built. The table serves twice: for changes before a run and during one.
 */
const OBSTACLES: [string, () => Promise<unknown>][] = [
  ['consent is refused', () => decide('refused')],
  ['the server holds a refusal', () => setMeta(db, META.serverRefusedConsent + draftId, true)],
  ['the respondent says no', () => setAnswers({ ...STROKE, Id10013: 'no' })],
  ['the interview is reopened', () => db.runAsync('UPDATE drafts SET completed = 0')],
  ['the preference is off', () => setIcd11DorisEnabled(false)],
  ['the account is gone', async () => resetSecureStore()],
];

test.each(OBSTACLES)('nothing is scored when %s', async (_, change) => {
  await change();
  // Watching `init` shows that an ineligible draft doesn't even start the engine.
  const init = vi.spyOn(native, 'init');
  expect(await ensure()).toEqual({ status: 'skipped' });
  expect(init).not.toHaveBeenCalled();
});

// Changed answers are an obstacle only during a run; before it they are simply the input. Here the
// run reports `failed` and, unlike with an engine error, leaves no row.
test.each([...OBSTACLES, ['the answers change', () => setAnswers({ ...STROKE, Id10147: 'yes' })]])(
  'nothing is stored when %s during the run',
  async (_, change) => {
    whileScoring(change);
    // The entries are awaited from left to right, so the row is read after the run has ended.
    expect([await ensure(), await stored()]).toEqual([{ status: 'failed' }, null]);
  },
);

test('a draft without options needs them first', async () => {
  // The config is there but its options are null, which counts as having none.
  await setMeta(db, META.draftConfig + draftId, { smartva: null });
  expect(await ensure()).toEqual({ status: 'config_needed' });
});

// A refused request is stored as `input_invalid`; an unlisted reason and an unreadable text become
// `engine_error`; an empty version counts as `unavailable`.
test.each([
  [{ ok: false, error: 'bad_request' }, 'input_invalid'],
  [{ ok: false, error: 'too_large' }, 'engine_error'],
  [{ ok: true, text: '{' }, 'engine_error'],
  [{ ok: true, text: '{}', version: '' }, 'unavailable'],
])('the engine answer %o is stored as a failure, which the next run replaces', async (answer, error_code) => {
  // Replaced for one call only, so the second `ensure` below meets the practice engine again.
  vi.spyOn(native, 'score').mockResolvedValueOnce(answer);
  expect(await ensure()).toEqual({ status: 'failed' });
  const failure = await stored();
  expect(failure).toMatchObject({ status: 'error', error_code });
  await ensure();
  // The new result takes over the failure's row and keeps its `created_at`.
  expect(await stored()).toMatchObject({ status: 'ready', error_code: null, created_at: failure?.created_at });
});

test('text that is no symptom label is neither stored nor read', async () => {
  // `Ramesh` is no known label. Among the key symptoms its place becomes null, so `Fever` stays
  // second; from the symptom list it is dropped.
  const predictions = [{ key_symptom1: 'Ramesh', key_symptom2: 'Fever', all_symptoms: 'Ramesh; Cough' }];
  native.score = async () => ({ ok: true, text: JSON.stringify({ total_vas: 1, predictions }) });
  await ensure();
  expect(JSON.parse((await stored())?.result_json ?? '')).toMatchObject({
    key_symptoms: [null, 'Fever', null],
    symptoms: ['Cough'],
  });
  // Puts the unknown text into the stored row directly, to show that labels are checked on reading
  // too: the whole row then reads as null.
  await db.runAsync("UPDATE local_smartva SET result_json = replace(result_json, 'Cough', 'Ramesh')");
  expect(await stored()).toBeNull();
});

test('an engine that no screen started is released too', async () => {
  const release = vi.spyOn(native, 'release');
  // Faked only once scoring begins, so the idle timer set afterwards is a fake one. Limiting it to
  // `setTimeout` leaves the other timers real.
  whileScoring(async () => vi.useFakeTimers({ toFake: ['setTimeout'] }));
  await ensure();
  // Moves the fake clock on by the idle time, so the release happens without a real wait.
  await vi.advanceTimersByTimeAsync(ENGINE_IDLE_MS);
  expect(release).toHaveBeenCalledTimes(1);
});
