// Shows on the phone whether its SmartVA engine is the expected build and scores as expected, cold and warm.
import { engineClock, failure } from '../nativeEngine';
import { SMARTVA_CHECK_FIXTURE, type SmartVaFixtureCase } from './checkFixture';
import type { OfflineSmartvaEngine, SmartVaReply } from './engineWrapper';
import { createSmartVaRequest } from './input';
import { projectSmartVaResult } from './projection';

/**
 * One scored interview. The result fields from `module` on are filled only when the result was
 * read, and `error` only when it wasn't.
 */
export interface SmartVaCheckCase {
  id: string;
  /** The engine gave a result that could be read. */
  ok: boolean;
  /**
   * Equal to the fixture in both the projected result and the raw symptom text.
   */
  matched: boolean;
  ms: number;
  /**
   * The engine's own figure, whereas `ms` is measured around the call and can include a start.
   */
  nativeMs?: number;
  module?: string | null;
  cause34?: string | null;
  icd10?: string | null;
  topIcd10?: (string | null)[];
  error?: string;
}

export interface SmartVaCheckReport {
  /**
   * In an interim report this covers just the cases scored so far.
   */
  ok: boolean;
  available: boolean;
  initMs: number;
  version?: string;
  /** Only when the check ended before scoring. */
  error?: string;
  cases: SmartVaCheckCase[];
  warmRepeat?: SmartVaCheckCase;
}

/**
 * The check has no access to `release`, so it leaves the engine running.
 */
type CheckedEngine = Pick<OfflineSmartvaEngine, 'available' | 'init' | 'score'>;

const SHOWN_CODES = [
  'bad_request',
  'disabled',
  'icd11_doris_disabled',
  'init_failed',
  'native_error',
  'too_large',
  'unavailable',
];

/**
 * Free text from the native side never reaches the report: a code outside the list, or none,
 * becomes `engine_error`.
 */
const shownCode = (error: string | undefined) => SHOWN_CODES.find((code) => code === error) ?? 'engine_error';
const passed = ({ ok, matched }: SmartVaCheckCase) => ok && matched;

function judge(id: string, reply: SmartVaReply, { expected, all_symptoms }: SmartVaFixtureCase): SmartVaCheckCase {
  const { ms, nativeMs } = reply;
  // The pessimistic base that each outcome below extends; `nativeMs` is left out entirely when the
  // engine gave none.
  const unread = { id, ok: false, matched: false, ms, ...(nativeMs !== undefined && { nativeMs }) };
  // A reply that claims success but has no text, or an empty one, fails here as well.
  if (!reply.ok || !reply.text) return { ...unread, error: shownCode(reply.error) };
  try {
    const raw = JSON.parse(reply.text);
    const result = projectSmartVaResult(raw);
    // Comparing JSON text makes key order, list order and repeated symptoms count. The raw text is
    // checked in addition because the projection holds the symptoms as a list. A result without
    // `predictions` throws here and ends as `malformed_response`.
    const matched =
      JSON.stringify(result) === JSON.stringify(expected) && raw.predictions[0]?.all_symptoms === all_symptoms;
    const { module, cause34, icd10, causes } = result;
    return { ...unread, ok: true, matched, module, cause34, icd10, topIcd10: causes.map((cause) => cause.icd10) };
  } catch {
    return { ...unread, error: 'malformed_response' };
  }
}

async function checkCase(engine: CheckedEngine, sample: SmartVaFixtureCase, id = sample.id): Promise<SmartVaCheckCase> {
  // Stands outside the catch below: a sample that the request builder refuses rejects the whole
  // check instead of counting as an engine failure.
  const request = createSmartVaRequest(sample.input, SMARTVA_CHECK_FIXTURE.options);
  const began = engineClock();
  // A rejected call becomes a failed case with the time it took, so the remaining samples are
  // still scored.
  return judge(id, await engine.score(request).catch(() => failure('engine_error', engineClock() - began)), sample);
}

/** `onUpdate` gets every report on the way. Only the final one tests the version. */
export async function runSmartVaEngineCheck(
  engine: CheckedEngine,
  onUpdate?: (report: SmartVaCheckReport) => void,
): Promise<SmartVaCheckReport> {
  function report(current: SmartVaCheckReport): SmartVaCheckReport {
    onUpdate?.(current);
    return current;
  }
  if (!(await engine.available().catch(() => false))) {
    return report({ ok: false, available: false, initMs: 0, error: 'unavailable', cases: [] });
  }
  const began = engineClock();
  const start = await engine.init().catch(() => failure('init_failed'));
  // A reported 0, as from an engine that was already running or from the catch above, gives way to
  // the time measured here.
  const initMs = start.ms || engineClock() - began;
  if (!start.ok) return report({ ok: false, available: true, initMs, error: shownCode(start.error), cases: [] });

  const { source, cases: samples } = SMARTVA_CHECK_FIXTURE;
  const started = { available: true, initMs, version: start.version };
  const cases: SmartVaCheckCase[] = [];
  // The samples run one after another, so the time of one doesn't include waiting for another.
  for (const sample of samples) {
    cases.push(await checkCase(engine, sample));
    // A copy, because `cases` goes on growing. With the array itself, a receiver that keeps its
    // reports would see the first one change from one case to three.
    report({ ok: cases.every(passed), ...started, cases: [...cases] });
  }
  // The first sample again under another id, now that the engine has scored before; its time can
  // be held against the first run.
  const warmRepeat = await checkCase(engine, samples[0], 'adult-warm');
  const ok = start.version === source.engine_version && [...cases, warmRepeat].every(passed);
  return report({ ok, ...started, cases, warmRepeat });
}

/** Which check the self-check screen starts by itself, given its route parameters. */
export const engineCheckAutoRun = (run: unknown, smartva: unknown): 'smartva' | 'icd11' | null =>
  smartva === '1' ? 'smartva' : run === '1' ? 'icd11' : null;
