// The one way to the native ICD-11/DORIS engine: starts are shared, failures are records, a stopped process is restarted.
import { isRecord, isText, type JsonObject } from '../../lib/guards';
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

/** Which WHO data the engine runs on. */
export interface EngineSetup {
  /** "downloaded" for newer WHO files; anything else means the copies shipped with the app. */
  mode: string;
  files: { path: string; size: number }[];
}

interface EngineStarted {
  ok: true;
  ms: number;
  copyMs: number;
  initMs: number;
  /** The engine was running already. */
  cached: boolean;
  phases?: string | undefined;
  setup?: EngineSetup | undefined;
}

export type EngineStart = EngineStarted | EngineFailure;

/** `status` is HTTP-style; `ms` includes waiting for a start and a restart, `nativeMs` doesn't. */
export type EngineReply =
  | { ok: true; data: unknown; status?: number | undefined; ms: number; nativeMs?: number | undefined }
  | (EngineFailure & { status?: number | undefined });

export interface EngineProgress {
  phase: string;
  percent?: number;
}

export interface NativeCallReply {
  ok: boolean;
  /** The result as JSON. */
  text?: string;
  error?: string;
  status?: number;
  nativeMs?: number;
}

type NativeStart =
  | { ok: true; copyMs: number; initMs: number; cached: boolean; phases?: string; setup?: string }
  | { ok: false; error?: string };

/** The native module `TamselIcd11`. */
export interface NativeIcd11 extends NativeEngine {
  init(): Promise<NativeStart>;
  /** Starts the engine even after repeated failures have blocked `init`. */
  retryInit?(): Promise<NativeStart>;
  updateWhoFiles(): Promise<NativeStart>;
  call(op: string, json: string): Promise<NativeCallReply>;
  /** A negative percent means that the share done is unknown. */
  addListener?(event: 'icd11Progress', listener: (event: { phase: string; percent: number }) => void): unknown;
}

export interface OfflineEngine {
  available(): Promise<boolean>;
  init(): Promise<EngineStart>;
  /** Like `init`, but also overrides "init_blocked". */
  retry(): Promise<EngineStart>;
  /** Always asks the native side, so `cached` tells whether the engine was still up. */
  warm(): Promise<EngineStart>;
  updateWhoFiles(): Promise<EngineStart>;
  release(): Promise<boolean>;
  /** Does not start the engine: before the first start it answers "not_initialized". */
  call(op: string, payload: JsonObject): Promise<EngineReply>;
  search(q: string, options?: JsonObject): Promise<EngineReply>;
  codeinfo(code: string, options?: JsonObject): Promise<EngineReply>;
  entity(id: string, options?: JsonObject): Promise<EngineReply>;
  foundationEntity(id: string, options?: JsonObject): Promise<EngineReply>;
  doris(certificate: unknown): Promise<EngineReply>;
  codedit(certificate: unknown): Promise<EngineReply>;
  onProgress(listener: (progress: EngineProgress) => void): () => void;
}

export function parseSetup(text: string | null | undefined): EngineSetup | undefined {
  let setup: unknown;
  try {
    setup = JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
  if (!isRecord(setup) || !isText(setup.mode) || !Array.isArray(setup.files)) return undefined;
  const files = setup.files
    .filter(isRecord)
    .flatMap(({ path, size }) => (isText(path) && typeof size === 'number' ? [{ path, size }] : []));
  return { mode: setup.mode, files };
}

function replyOf({ ok, text, error, status, nativeMs }: NativeCallReply, ms: number): EngineReply {
  if (!ok || !isText(text)) return { ...failure(error || 'engine_error', ms), status };
  try {
    return { ok: true, data: JSON.parse(text), status, ms, nativeMs };
  } catch {
    return { ...failure('bad_json', ms), status };
  }
}

const namedOperations = (call: OfflineEngine['call']) =>
  ({
    call,
    search: (q, options) => call('search', { q, ...options }),
    codeinfo: (code, options) => call('codeinfo', { code, ...options }),
    entity: (id, options) => call('entity', { id, ...options }),
    foundationEntity: (id, options) => call('foundation_entity', { id, ...options }),
    doris: (certificate) => call('doris', { certificate }),
    codedit: (certificate) => call('codedit', { certificate }),
  }) satisfies Partial<OfflineEngine>;

export function createOfflineEngine(native: NativeIcd11 | null, clock: EngineClock = engineClock): OfflineEngine {
  let remembered: EngineStarted | undefined;
  // Not a `singleFlight`: an update of the WHO files takes the place of the start that it waits for.
  let starting: Promise<EngineStart> | undefined;
  const listeners = new Set<(progress: EngineProgress) => void>();

  native?.addListener?.('icd11Progress', ({ phase, percent }) => {
    for (const listener of [...listeners]) listener(percent >= 0 ? { phase, percent } : { phase });
  });

  async function start(how: 'init' | 'retryInit' | 'updateWhoFiles'): Promise<EngineStart> {
    const began = clock();
    if (!native) return failure('unavailable');
    try {
      const answer = await native[how]?.();
      if (!answer?.ok) return failure(answer?.error || 'init_failed', clock() - began);
      const { copyMs, initMs, cached, phases, setup } = answer;
      remembered = { ok: true, ms: clock() - began, copyMs, initMs, cached, phases, setup: parseSetup(setup) };
      return remembered;
    } catch {
      return failure('native_error', clock() - began);
    }
  }

  function share(attempt: Promise<EngineStart>): Promise<EngineStart> {
    const flight = attempt.finally(() => {
      if (starting === flight) starting = undefined;
    });
    starting = flight;
    return flight;
  }

  const init = async (): Promise<EngineStart> =>
    starting ?? (remembered ? { ...remembered, ms: 0, cached: true } : share(start('init')));

  async function send(module: NativeIcd11, op: string, json: string): Promise<NativeCallReply> {
    if (starting) await starting;
    const wasStarted = remembered !== undefined;
    try {
      const answer = await module.call(op, json);
      if (answer.ok || answer.error !== 'not_initialized' || !wasStarted) return answer;
    } catch (error) {
      if (!wasStarted || !hasCode(error, 'ERR_ICD11_PROCESS')) throw error;
    }
    remembered = undefined;
    const restart = await init();
    return restart.ok ? module.call(op, json) : { ok: false, error: restart.error, status: 0, nativeMs: 0 };
  }

  return {
    available: () => isNativeAvailable(native),
    init,
    retry: () => (!remembered && native?.retryInit ? (starting ?? share(start('retryInit'))) : init()),
    warm() {
      if (!starting) remembered = undefined;
      return init();
    },
    updateWhoFiles() {
      remembered = undefined;
      return share(Promise.resolve(starting).then(() => start('updateWhoFiles')));
    },
    release: async () =>
      !starting &&
      releaseNative(native, () => {
        remembered = undefined;
      }),
    ...namedOperations(async (op, payload) => {
      const began = clock();
      if (!native) return failure('unavailable');
      try {
        const answer = await send(native, op, JSON.stringify(payload));
        return replyOf(answer, clock() - began);
      } catch {
        return failure('native_error', clock() - began);
      }
    }),
    onProgress(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** Starts and operations answer "icd11_doris_disabled" while `isEnabled` says no; an engine can still be released. */
export function withPreferenceGate(engine: OfflineEngine, isEnabled: () => Promise<boolean>): OfflineEngine {
  const gated =
    <Args extends unknown[], Answer>(operation: (...args: Args) => Promise<Answer>) =>
    async (...args: Args) =>
      (await isEnabled()) ? operation(...args) : failure('icd11_doris_disabled');
  return {
    ...engine,
    init: gated(engine.init),
    retry: gated(engine.retry),
    warm: gated(engine.warm),
    updateWhoFiles: gated(engine.updateWhoFiles),
    ...namedOperations(gated(engine.call)),
  };
}
