/*
 * Runs the phone's engine check against the practice engine, first as it is and then with one
 * thing altered, and pins what the reports say. `check` puts the native double behind the real
 * wrapper and collects each interim report beside the final one. The altered engines copy the
 * practice engine and replace only `init` or `score`, so a changed outcome comes from that one
 * difference.
 */
import { createPracticeSmartva } from '@corvelle/practice-engines';
import { SYMPTOM_LABELS } from '@corvelle/practice-engines/smartva';
import { runSmartVaEngineCheck, type SmartVaCheckReport } from './engineCheck';
import { createOfflineSmartvaEngine, type NativeSmartva } from './engineWrapper';
import { SMARTVA_SYMPTOM_LABELS } from './symptomLabels';

async function check(native: NativeSmartva | null) {
  const updates: SmartVaCheckReport[] = [];
  // Permission is always given here, so only the engine can end the check early.
  const engine = createOfflineSmartvaEngine(native, async () => true);
  return { report: await runSmartVaEngineCheck(engine, (update) => updates.push(update)), updates };
}

test('the practice engine passes', async () => {
  const { report, updates } = await check(createPracticeSmartva());
  expect(report.cases.map(({ id, matched }) => [id, matched])).toEqual([
    ['adult', true],
    ['child', true],
    ['neonate', true],
  ]);
  expect(report).toMatchObject({
    ok: true,
    version: expect.stringContaining('practice'),
    warmRepeat: { id: 'adult-warm' },
  });
  // One report follows each of the three cases. The fourth adds the warm repeat, which is kept
  // outside `cases`.
  expect(updates.map(({ cases }) => cases.length)).toEqual([1, 2, 3, 3]);
});

test('the app knows exactly the symptoms that the practice engine can name', () => {
  expect(SMARTVA_SYMPTOM_LABELS).toEqual(SYMPTOM_LABELS);
});

test('another build fails only the final report', async () => {
  const native = createPracticeSmartva();
  const { updates } = await check({ ...native, init: async () => ({ ...(await native.init()), version: 'other' }) });
  // The scores still match, so the interim reports stay true until the version is compared at the
  // end.
  expect(updates.map(({ ok }) => ok)).toEqual([true, true, true, false]);
});

// Without the space after the semicolon the JSON still reads but no longer matches; `{` fails in
// the parser; an empty text is caught before parsing and has no error code of its own, hence
// `engine_error`.
test.each([
  [(text: string) => text.replaceAll('; ', ';'), { ok: true, matched: false }],
  [() => '{', { ok: false, error: 'malformed_response' }],
  [() => '', { ok: false, error: 'engine_error' }],
])('a changed result text fails its case (%#)', async (change, outcome) => {
  const native = createPracticeSmartva();
  const { report } = await check({
    ...native,
    score: async (json) => ({ ok: true, text: change((await native.score(json)).text) }),
  });
  expect(report.ok).toBe(false);
  expect(report.cases[0]).toMatchObject(outcome);
});

test('a missing engine or a failed start ends the check', async () => {
  expect((await check(null)).report).toEqual({
    ok: false,
    available: false,
    initMs: 0,
    error: 'unavailable',
    cases: [],
  });
  // The module exists but won't start, so `available` stays true, unlike with null above.
  const { report } = await check(createPracticeSmartva({ fault: () => 'fails-to-start' }));
  expect(report).toMatchObject({ ok: false, available: true, error: 'init_failed' });
});
