// The ICD-11 engine's self-check: a fixed sequence of operations, each with its outcome and time.
import { CHECK_CERTIFICATE } from '../../engines/icd11/demoExamples';
import type { EngineProgress, EngineReply, EngineSetup, OfflineEngine } from '../../engines/icd11/engineWrapper';
import { isRecord, isText, type JsonObject } from '../../lib/guards';

export interface EngineCheckStep {
  name: string;
  ok: boolean;
  ms: number;
  nativeMs?: number;
  note: string;
}

export function describeSetup({ mode, files }: EngineSetup): string {
  if (mode !== 'downloaded' || files.length === 0) return 'shipped copies (no newer WHO files)';
  return `downloaded ${files.length} files: ${files.map(({ path, size }) => `${path} (${size} B)`).join('; ')}`;
}

export const describeProgress = ({ phase, percent }: EngineProgress): string =>
  percent === undefined ? phase : `${phase} ${percent}%`;

const codeOf = ({ code }: JsonObject) => (isText(code) ? code : '?');
const underlying = (data: JsonObject) => `underlying ${codeOf(data)}`;
const resultCount = ({ destinationEntities: found }: JsonObject) =>
  `${Array.isArray(found) ? found.length : 0} results`;

const OPERATIONS: [
  name: string,
  run: (engine: OfflineEngine) => Promise<EngineReply>,
  note: (data: JsonObject) => string,
][] = [
  ['search', (engine) => engine.search('myocardial infarction'), resultCount],
  ['codeinfo BC42.Z', (engine) => engine.codeinfo('BC42.Z'), codeOf],
  ['doris', (engine) => engine.doris(CHECK_CERTIFICATE), underlying],
  ['doris (warm)', (engine) => engine.doris(CHECK_CERTIFICATE), underlying],
  ['codedit', (engine) => engine.codedit(CHECK_CERTIFICATE), () => 'checked'],
];

export async function runEngineCheck(
  engine: OfflineEngine,
  onStep?: (step: EngineCheckStep) => void,
): Promise<EngineCheckStep[]> {
  const steps: EngineCheckStep[] = [];
  function add(step: EngineCheckStep): EngineCheckStep[] {
    steps.push(step);
    onStep?.(step);
    return steps;
  }
  if (!(await engine.available())) return add({ name: 'available', ok: false, ms: 0, note: 'unavailable' });

  const start = await engine.retry();
  if (!start.ok) return add({ name: 'init', ok: false, ms: start.ms, note: start.error });
  const { copyMs, initMs, cached, phases, setup } = start;
  const times = `copy ${Math.round(copyMs)} ms, engine ${Math.round(initMs)} ms`;
  add({
    name: 'init',
    ok: true,
    ms: start.ms,
    note: times + (cached ? ' (already up)' : '') + (phases ? ` [${phases}]` : ''),
  });
  if (setup) add({ name: 'setup', ok: true, ms: 0, note: describeSetup(setup) });

  for (const [name, run, noteOf] of OPERATIONS) {
    const reply = await run(engine);
    const { ok, ms, status } = reply;
    if (reply.ok) {
      const { data, nativeMs } = reply;
      add({ name, ok, ms, ...(nativeMs !== undefined && { nativeMs }), note: noteOf(isRecord(data) ? data : {}) });
    } else {
      add({ name, ok, ms, note: status ? `${reply.error} ${status}` : reply.error });
    }
  }
  return steps;
}
