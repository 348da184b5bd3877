// The practice engines behind the contracts of the app's native modules. Each loads its tables when it starts.
import { PRACTICE_SMARTVA_VERSION } from './smartva/version';

/** "stops-once" ends the process during the next operation, "stops" during every one. */
export type EngineFault = 'none' | 'fails-to-start' | 'stops-once' | 'stops';

export interface PracticeOptions {
  fault?(): EngineFault;
  /** Called when a "stops-once" has happened; from then on `fault` should answer "none". */
  onFaultSpent?(): void;
  /** How long the ICD-11 engine pretends to need for each phase of its start. */
  phaseMs?: number;
}

const PHASES = ['copy', 'index'];
const FAILURES_UNTIL_BLOCKED = 3;

/** The life of one engine process. */
function createProcess<Engine>(load: () => Promise<Engine>, stoppedCode: string, options: PracticeOptions) {
  let engine: Engine | undefined;
  const failsToStart = () => options.fault?.() === 'fails-to-start';
  const stopped = () => Object.assign(new Error('The engine process has stopped'), { code: stoppedCode });

  /** An engine that can't start doesn't keep running either, so the fault shows without a restart of the app. */
  function running(): Engine | undefined {
    if (failsToStart()) engine = undefined;
    return engine;
  }
  return {
    running,
    async start(): Promise<boolean> {
      if (!failsToStart()) engine ??= await load();
      return running() !== undefined;
    },
    /** Throws, as a native call does, when the process is gone or ends now. */
    operate(): Engine {
      const fault = options.fault?.();
      if (fault === 'stops' || fault === 'stops-once') engine = undefined;
      if (fault === 'stops-once') options.onFaultSpent?.();
      const current = running();
      if (!current) throw stopped();
      return current;
    },
    async release(): Promise<boolean> {
      engine = undefined;
      return true;
    },
  };
}

export function createPracticeIcd11(options: PracticeOptions = {}) {
  const process = createProcess(() => import('./icd11/engine'), 'ERR_ICD11_PROCESS', options);
  const listeners = new Set<(progress: { phase: string; percent: number }) => void>();
  let failures = 0;

  async function start() {
    const began = Date.now();
    const cached = process.running() !== undefined;
    for (const [index, phase] of cached ? [] : PHASES.entries()) {
      for (const listener of listeners) listener({ phase, percent: Math.round((100 * index) / PHASES.length) });
      if (options.phaseMs) await new Promise((resolve) => setTimeout(resolve, options.phaseMs));
    }
    failures = (await process.start()) ? 0 : failures + 1;
    if (failures > 0) return { ok: false as const, error: 'init_failed' };
    const setup = JSON.stringify({ mode: 'shipped', files: [] });
    return { ok: true as const, copyMs: 0, initMs: Date.now() - began, cached, phases: 'practice engine', setup };
  }

  return {
    isAvailable: () => true,
    init: async () => (failures >= FAILURES_UNTIL_BLOCKED ? { ok: false as const, error: 'init_blocked' } : start()),
    retryInit: start,
    /** There are no newer files to take up. */
    updateWhoFiles: start,
    release: process.release,
    async call(op: string, json: string) {
      if (!process.running()) return { ok: false, error: 'not_initialized' };
      const began = performance.now();
      return { ...process.operate().answer(op, JSON.parse(json)), nativeMs: performance.now() - began };
    },
    addListener: (_event: string, listener: (progress: { phase: string; percent: number }) => void) =>
      void listeners.add(listener),
  };
}

export function createPracticeSmartva(options: PracticeOptions = {}) {
  const process = createProcess(() => import('./smartva/engine'), 'ERR_SMARTVA_PROCESS', options);
  const version = PRACTICE_SMARTVA_VERSION;
  return {
    isAvailable: () => true,
    init: async () => ((await process.start()) ? { ok: true, version } : { ok: false, error: 'init_failed' }),
    release: process.release,
    async score(json: string) {
      const began = performance.now();
      const text = JSON.stringify(process.operate().scoreInterview(JSON.parse(json)));
      return { ok: true, text, nativeMs: performance.now() - began, version };
    },
  };
}
