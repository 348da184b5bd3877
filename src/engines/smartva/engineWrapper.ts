// The one way to the native SmartVA engine: starts are shared, failures are records, a stopped process is restarted.
import { singleFlight } from '../../lib/singleFlight';
import {
  type EngineClock,
  type EngineFailure,
  engineClock,
  failure,
  hasCode,
  isNativeAvailable,
  type NativeEngine,
  releaseNative,
} from '../nativeEngine';
import type { SmartVaRequest } from './input';

/**
 * A start that found the engine running has `ms` 0.
 */
export type SmartVaStart = { ok: true; version: string; ms: number } | EngineFailure;

export interface SmartVaReply {
  ok: boolean;
  /** The result as JSON. */
  text?: string;
  error?: string;
  /** Includes the start and any restart. */
  ms: number;
  nativeMs?: number;
  /** Missing when the call never got an answer from the engine. */
  version?: string;
}

/**
 * What the native side answers, before `replyOf` turns it into a reply.
 */
interface NativeScore {
  ok: boolean;
  text?: string;
  error?: string;
  nativeMs?: number;
  version?: string;
}

/** The native module `TamselSmartva`. */
export interface NativeSmartva extends NativeEngine {
  init(): Promise<{ ok: boolean; error?: string; version?: string }>;
  score(json: string): Promise<NativeScore>;
}

export interface OfflineSmartvaEngine {
  available(): Promise<boolean>;
  init(): Promise<SmartVaStart>;
  /** Starts the engine when it isn't running. */
  score(request: SmartVaRequest): Promise<SmartVaReply>;
  release(): Promise<boolean>;
}

/**
 * The one kind of error after which a second attempt is made.
 */
const hasStopped = (error: unknown) => hasCode(error, 'ERR_SMARTVA_PROCESS');

/**
 * A reply carries `text` only on success and `error` only on failure, where an empty error becomes
 * `engine_error`. An empty `version` from the engine is passed on as it is; only a missing one is
 * replaced by that of the start.
 */
const replyOf = ({ ok, text, error, nativeMs, version }: NativeScore, running: string, ms: number): SmartVaReply => ({
  ok,
  ...(ok ? typeof text === 'string' && { text } : { error: error || 'engine_error' }),
  ms,
  ...(typeof nativeMs === 'number' && { nativeMs }),
  version: version ?? running,
});

/**
 * Calls share two things: `version`, which tells whether an engine runs, and `starting`, which
 * joins starts that overlap. `score` goes through `send` and `ensureStarted`, so callers needn't
 * call `init` first. Apart from `release`, outcomes are records with `ok`, not rejections.
 */
export function createOfflineSmartvaEngine(
  native: NativeSmartva | null,
  allowed: () => Promise<boolean>,
  clock: EngineClock = engineClock,
): OfflineSmartvaEngine {
  /** Of the running engine; empty while none runs. */
  let version = '';
  const starting = singleFlight<SmartVaStart>();

  // A permission check that itself fails counts as a no.
  async function isAllowed(): Promise<boolean> {
    try {
      return await allowed();
    } catch {
      return false;
    }
  }

  async function start(mayRepeat: boolean): Promise<SmartVaStart> {
    const began = clock();
    if (!native) return failure('unavailable');
    try {
      const answer = await native.init();
      if (!answer.ok) return failure(answer.error || 'init_failed', clock() - began);
      version = answer.version ?? '';
      return { ok: true, version, ms: clock() - began };
    } catch (error) {
      // `start(false)` can't repeat again, so a process that stops at each start is tried twice
      // and then reported as `native_error`.
      return mayRepeat && hasStopped(error) ? start(false) : failure('native_error', clock() - began);
    }
  }

  const ensureStarted = async (): Promise<SmartVaStart> =>
    version ? { ok: true, version, ms: 0 } : starting.run(() => start(true));

  // `began` is handed on unchanged to the second attempt, so `ms` covers both attempts and the
  // restart between them.
  async function send(module: NativeSmartva, json: string, began: number, mayRepeat: boolean): Promise<SmartVaReply> {
    const started = await ensureStarted();
    if (!started.ok) return failure(started.error, clock() - began);
    try {
      const answer = await module.score(json);
      return replyOf(answer, started.version, clock() - began);
    } catch (error) {
      // Traced for a process that stops once: the first `score` throws, `version` is emptied, the
      // second `send` starts the engine and scores. If it stops again, `mayRepeat` is false and
      // the call ends as `native_error`.
      if (!mayRepeat || !hasStopped(error)) return failure('native_error', clock() - began);
      // Must come before the retry, or `ensureStarted` would take the stopped engine for a running
      // one.
      version = '';
      return send(module, json, began, false);
    }
  }

  return {
    available: () => isNativeAvailable(native),
    // Permission is asked before the module is looked at, so a switched-off feature reports that
    // even where there is no engine.
    init: async () => ((await isAllowed()) ? ensureStarted() : failure('icd11_doris_disabled')),
    async score(request) {
      const began = clock();
      if (!(await isAllowed())) return failure('icd11_doris_disabled');
      if (!native) return failure('unavailable');
      // Checked before sending, so a malformed request doesn't start the engine.
      if (request?.schema_version !== 1 || !request.input || !request.options) return failure('bad_request');
      return send(native, JSON.stringify(request), began, true);
    },
    // Answers false while a start is under way, as the engine would come up after its release.
    // `version` is emptied only once the native side has let go, so a refused release leaves the
    // engine usable.
    release: async () =>
      !starting.running() &&
      releaseNative(native, () => {
        version = '';
      }),
  };
}
