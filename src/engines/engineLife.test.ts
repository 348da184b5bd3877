// Starting, restarting and releasing both engines, against the practice engines and their faults.
import { createPracticeIcd11, createPracticeSmartva, type EngineFault } from '@corvelle/practice-engines';
import { resetIcd11DorisPreference, setIcd11DorisEnabled } from '../app-state/icd11Doris';
import { build, resetBuild } from '../platform/build.node';
import { resetSecureStore } from '../platform/secureStore.node';
import { offlineEngine, offlineSmartvaEngine, resetAppEngines } from './appEngines';
import { createEngineIdle, ENGINE_IDLE_MS, ENGINE_RELEASE_RETRY_MS, releaseEngines } from './engineIdle';
import { createOfflineEngine, type EngineProgress, parseSetup } from './icd11/engineWrapper';
import { SMARTVA_CHECK_FIXTURE } from './smartva/checkFixture';
import { createSmartVaRequest } from './smartva/input';
import { scheduleEngineWarmUp, warmUpOfflineEngine } from './warmUp';

/**
 * Shared by the tests below; the one that needs a wrong version spreads it into a new object, so
 * this one stays as it is.
 */
const request = createSmartVaRequest(SMARTVA_CHECK_FIXTURE.cases[0].input, SMARTVA_CHECK_FIXTURE.options);

/**
 * Read through a function, so a test can change the fault after the practice engines have been
 * made with it.
 */
let fault: EngineFault;
const faults = {
  fault: () => fault,
  // Once the practice engine reports a fault as spent, later calls run without it. "stops-once"
  // thus fails one call and lets the repeat succeed.
  onFaultSpent() {
    fault = 'none';
  },
};

/**
 * Must run before the first offlineEngine() or offlineSmartvaEngine() of a test: each wrapper
 * keeps the native module it was made with. The spies count the calls and still pass them on to
 * the practice engines.
 */
function install() {
  const [icd11, smartva] = [createPracticeIcd11(faults), createPracticeSmartva(faults)];
  build.modules = { TamselIcd11: icd11, TamselSmartva: smartva };
  return {
    icd11: { init: vi.spyOn(icd11, 'init'), call: vi.spyOn(icd11, 'call'), release: vi.spyOn(icd11, 'release') },
    smartva: { init: vi.spyOn(smartva, 'init'), score: vi.spyOn(smartva, 'score') },
  };
}

/**
 * The engines, the build and the preference live at module level, so without this a test would
 * inherit the started engines and native modules of the one before.
 */
function reset() {
  fault = 'none';
  vi.useRealTimers();
  resetBuild();
  resetAppEngines();
  resetSecureStore();
  resetIcd11DorisPreference();
}
beforeEach(reset);
afterAll(reset);

/**
 * A function and not a ready list of promises, so that the engines are made only after the test
 * has installed its modules or set the preference.
 */
const everyEntry = () =>
  Promise.all([
    offlineEngine().init(),
    offlineEngine().retry(),
    offlineEngine().warm(),
    offlineEngine().updateWhoFiles(),
    offlineEngine().codeinfo('1F4Z'),
    offlineSmartvaEngine().init(),
    offlineSmartvaEngine().score(request),
  ]);

test('without the native modules everything is unavailable, and there is nothing to release', async () => {
  for (const answer of await everyEntry()) expect(answer).toEqual({ ok: false, error: 'unavailable', ms: 0 });
  // An absent engine counts as released. A false here would make the idle timer ask again every
  // ENGINE_RELEASE_RETRY_MS without end.
  expect([await offlineEngine().available(), await releaseEngines()]).toEqual([false, true]);
});

test('with the preference off only availability and release reach the native side', async () => {
  const { icd11, smartva } = install();
  await setIcd11DorisEnabled(false);
  for (const answer of await everyEntry()) expect(answer).toEqual({ ok: false, error: 'icd11_doris_disabled', ms: 0 });
  for (const spy of [icd11.init, icd11.call, smartva.init, smartva.score]) expect(spy).not.toHaveBeenCalled();
  // Release has to pass the gate: engines that were loaded before the preference was turned off
  // could otherwise not free their memory.
  expect([await offlineEngine().available(), await releaseEngines()]).toEqual([true, true]);
  expect(icd11.release).toHaveBeenCalled();
});

describe('ICD-11', () => {
  test('a start is shared and remembered until a release; a warm-up always asks', async () => {
    const { icd11 } = install();
    const engine = offlineEngine();
    // A query does not start an engine that nobody has started; it fails at once.
    expect(await engine.codeinfo('1F4Z')).toMatchObject({ error: 'not_initialized' });
    // Neither call is awaited before the other, so the second finds the start under way. It gets
    // the very same answer object, which toBe checks by identity.
    const [first, second] = await Promise.all([engine.init(), engine.init()]);
    expect(second).toBe(first);
    // The later init is answered from memory, hence no time spent and still one native start.
    expect(await engine.init()).toEqual({ ...first, ms: 0, cached: true });
    expect(icd11.init).toHaveBeenCalledTimes(1);
    // A warm-up does reach the native side, which raises the count to two, and the running engine
    // reports itself as cached.
    expect(await engine.warm()).toMatchObject({ cached: true });
    expect(icd11.init).toHaveBeenCalledTimes(2);
    await engine.release();
    expect(await engine.init()).toMatchObject({ cached: false });
  });

  test('during a start, progress is relayed, calls wait and a release is refused', async () => {
    const engine = createOfflineEngine(createPracticeIcd11());
    const seen: EngineProgress[] = [];
    engine.onProgress((progress) => seen.push(progress));
    // The order matters: init comes first, so the other two calls meet a start in progress. The
    // query waits for it, and the refused release gives false, on which the idle timer tries again
    // later.
    const [, reply, released] = await Promise.all([engine.init(), engine.codeinfo('1F4Z'), engine.release()]);
    expect([reply.ok, released, seen.at(-1)]).toEqual([true, false, { phase: 'index', percent: 50 }]);
  });

  // The last number counts native calls. A stopped call is made again after the restart, which
  // gives two; when the restart itself fails there is nothing to repeat it on, which leaves one.
  test.each([
    ['stops-once', { ok: true }, 2],
    ['stops', { ok: false, error: 'native_error' }, 2],
    ['fails-to-start', { ok: false, error: 'init_failed', status: 0 }, 1],
  ] as const)('an engine that %s is restarted once', async (next, reply, calls) => {
    const { icd11 } = install();
    await offlineEngine().init();
    // Set only after the first start has succeeded, so that the query meets the fault. The two
    // inits counted below are that start and the single restart.
    fault = next;
    expect(await offlineEngine().codeinfo('1F4Z')).toMatchObject(reply);
    expect([icd11.init.mock.calls.length, icd11.call.mock.calls.length]).toEqual([2, calls]);
  });

  test('after repeated failures only a retry starts the engine', async () => {
    install();
    fault = 'fails-to-start';
    for (let tries = 0; tries < 3; tries++) await offlineEngine().init();
    // The engine could start again from here on, so the refusal below comes from the wrapper's
    // memory of three failures and not from the engine.
    fault = 'none';
    expect(await offlineEngine().init()).toMatchObject({ error: 'init_blocked' });
    expect(await offlineEngine().retry()).toMatchObject({ ok: true });
  });

  test.each([
    [{ ok: true }, 'engine_error'],
    [{ ok: true, text: '{', status: 200 }, 'bad_json'],
  ])('the native answer %o is a failure', async (answer, error) => {
    // Only the native call is replaced. An "ok" without a text is no answer, and the text "{" is
    // one that cannot be parsed.
    const engine = createOfflineEngine({ ...createPracticeIcd11(), call: async () => answer });
    expect(await engine.doris({})).toMatchObject({ ok: false, error });
  });

  test('a setup keeps only its well-formed files', () => {
    // The second entry lacks a size and the third is no object, so only the first survives. A
    // setup without a mode is dropped whole, however good its files.
    const files = [{ path: 'a', size: 1 }, { path: 'b' }, null];
    expect(parseSetup(JSON.stringify({ mode: 'downloaded', files }))).toEqual({
      mode: 'downloaded',
      files: [files[0]],
    });
    expect(parseSetup(JSON.stringify({ files }))).toBeUndefined();
  });
});

describe('SmartVA', () => {
  test.each([
    ['stops-once', { ok: true, version: 'practice-1' }, 2],
    ['stops', { ok: false, error: 'native_error' }, 2],
    ['fails-to-start', { ok: false, error: 'init_failed' }, 1],
  ] as const)('an engine that %s is restarted once', async (next, reply, scorings) => {
    const { smartva } = install();
    // Two callers share one native start. Were they to start one each, the count below would be
    // three instead of two.
    await Promise.all([offlineSmartvaEngine().init(), offlineSmartvaEngine().init()]);
    fault = next;
    expect(await offlineSmartvaEngine().score(request)).toMatchObject(reply);
    expect([smartva.init.mock.calls.length, smartva.score.mock.calls.length]).toEqual([2, scorings]);
  });

  test('a start that stops is repeated once; a bad request starts nothing', async () => {
    const { smartva } = install();
    // The cast only gets the wrong version past the type checker. That this request starts nothing
    // shows in the final count, whose two starts both belong to the init below.
    expect(await offlineSmartvaEngine().score({ ...request, schema_version: 2 as 1 })).toMatchObject({
      error: 'bad_request',
    });
    // Rejects on each call, so the one repeat fails too and the error reaches the caller.
    smartva.init.mockRejectedValue({ code: 'ERR_SMARTVA_PROCESS' });
    expect(await offlineSmartvaEngine().init()).toMatchObject({ error: 'native_error' });
    expect(smartva.init).toHaveBeenCalledTimes(2);
  });
});

test('the engines are released some time after the last screen, again and again until they agree', async () => {
  vi.useFakeTimers();
  // Throws, then refuses, then agrees. Both a throw and a false must lead to another try.
  const release = vi.fn().mockRejectedValueOnce(new Error()).mockResolvedValueOnce(false).mockResolvedValue(true);
  const idle = createEngineIdle(release);
  idle.focus()();
  const [first, second] = [idle.focus(), idle.focus()];
  first();
  // Counting out twice must have no effect. If it did, the count would fall to zero while the
  // second user is still there, and the release would come during the wait below.
  first();
  await vi.advanceTimersByTimeAsync(2 * ENGINE_IDLE_MS);
  second();
  await vi.advanceTimersByTimeAsync(ENGINE_IDLE_MS - 1);
  expect(release).not.toHaveBeenCalled();
  // The tries fall at the end of the idle time and one and two retry periods later. The other
  // three periods show that nothing follows once the release has agreed.
  await vi.advanceTimersByTimeAsync(1 + 5 * ENGINE_RELEASE_RETRY_MS);
  expect(release).toHaveBeenCalledTimes(3);
});

test('a warm-up runs in the background unless it is cancelled first, and logs its outcome', async () => {
  vi.useFakeTimers();
  const engine = { available: vi.fn(async () => false), warm: vi.fn() };
  // Of two scheduled warm-ups the first is cancelled before the remaining timers run, so the
  // engine is asked just once.
  const cancel = scheduleEngineWarmUp(engine);
  scheduleEngineWarmUp(engine);
  await vi.advanceTimersByTimeAsync(5500);
  cancel();
  await vi.runAllTimersAsync();
  expect(engine.available).toHaveBeenCalledTimes(1);

  install();
  const log = vi.fn();
  await warmUpOfflineEngine(offlineEngine(), log);
  expect(log).toHaveBeenCalledWith(expect.stringMatching(/^ICD11WARM ready=true ms=\d+ cached=false at=\d+$/));
});
