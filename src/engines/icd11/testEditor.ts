/*
 * Builds what the tests of this folder run on: an offline editor over the practice engine, with an
 * in-memory store for drafts, and certificates to feed it. Each request passes a recording layer
 * before it reaches the engine, so a test can count what was really asked. The engine is started
 * before the editor is handed out. Tests steer faults through the shared `switches` object while
 * the editor is in use.
 */
import { createPracticeIcd11, type EngineFault } from '@corvelle/practice-engines';
import { type CodingContext, createAllowabilityIndex } from '../../coding/icd11/allowability';
import { allowabilityPack } from '../../coding/packs/allowabilityPack';
import type { OfflineCodingRecord } from '../../store/drafts/offlineCodingRows';
import type { DorisHandlers } from './dorisHandlers';
import { createOfflineEngine } from './engineWrapper';
import { createOfflineDorisEditor } from './offlineDorisEditor';

/** An editor over a started practice engine. `seen` is every request that reached the engine. */
export async function testEditor(context: CodingContext = { sex: 'male', ageGroup: 'adult' }) {
  const switches = { fault: 'none' as EngineFault };
  // The fault is read through a function, so setting `switches.fault` later in a test takes effect
  // without a new engine.
  const native = createPracticeIcd11({ fault: () => switches.fault });
  const seen: string[] = [];
  const engine = createOfflineEngine({
    ...native,
    call(op, json) {
      seen.push(json);
      return native.call(op, json);
    },
  });
  await engine.init();
  // Lives as long as this one editor, so drafts don't leak from one test to another.
  const rows = new Map<string, OfflineCodingRecord>();
  const editor = createOfflineDorisEditor(
    engine,
    { get: async (id) => rows.get(id), save: async (row) => void rows.set(row.client_draft_id, row) },
    { index: createAllowabilityIndex(allowabilityPack), context, confirmedBy: 'coder-1' },
  );
  return { editor, engine, rows, seen, switches };
}

/** Of a man of 62, with these codes on its lines and ten days for each. */
export async function certificateOf(editor: DorisHandlers, part1: string[][], part2: string[] = []) {
  // Text and URI come from the editor's own look-up, so they agree with what the engine holds for
  // the code.
  const conditionOf = async (Code: string) => {
    const { title, uri } = (await editor.onCodeInfo(Code)).item;
    return { Text: title, Code, LinearizationURI: uri, Interval: 'P10D' };
  };
  // `Promise.all` keeps the order of its input, which matters: the order of lines and codes
  // decides the selected cause.
  const lineOf = async (codes: string[]) => ({ Conditions: await Promise.all(codes.map(conditionOf)) });
  return {
    ICDVersion: 'ICD11',
    AdministrativeData: { Sex: 1, EstimatedAge: 'P62Y' },
    Part1: await Promise.all(part1.map(lineOf)),
    Part2: await lineOf(part2),
  };
}
