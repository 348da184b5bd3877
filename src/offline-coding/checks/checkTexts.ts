import type { SmartVaCheckCase } from '../../engines/smartva/engineCheck';
import type { EngineCheckStep } from './engineSteps';

export const verdict = (ok: boolean, passed = 'ok'): string => (ok ? passed : 'FAILED');

export const timeText = ({ ms, nativeMs }: { ms: number; nativeMs?: number }, digits = 0): string =>
  `${ms.toFixed(digits)} ms${nativeMs === undefined ? '' : ` (engine ${nativeMs.toFixed(digits)} ms)`}`;

export const stepLogLine = ({ name, ok, note, ms, nativeMs }: EngineCheckStep): string =>
  `${name} ok=${ok} note=${note} ms=${ms.toFixed(1)}${nativeMs === undefined ? '' : ` nativeMs=${nativeMs.toFixed(1)}`}`;

export const caseOutcome = (name: string, sample: SmartVaCheckCase): string =>
  `${name}: ${verdict(sample.ok && sample.matched)} · ${timeText(sample)}`;

export function caseLine(sample: SmartVaCheckCase): string {
  const { id, module, cause34, icd10, topIcd10 = [], error } = sample;
  const top = topIcd10.filter(Boolean).join(', ');
  return [caseOutcome(id, sample), module, cause34, icd10 && `ICD-10 ${icd10}`, top && `top ${top}`, error]
    .filter(Boolean)
    .join(' · ');
}
