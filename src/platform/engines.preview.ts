// The coding engines of the preview: the practice engines, with the faults that the panel has switched on.
import { createPracticeIcd11, createPracticeSmartva, type PracticeOptions } from '@corvelle/practice-engines';
import { phoneSettings, setPhone } from './preview/phone';

/** Long enough to see that an engine is starting. */
const PHASE_MS = 300;

const switchedBy = (setting: 'icd11Engine' | 'smartvaEngine'): PracticeOptions => ({
  fault: () => phoneSettings()[setting],
  onFaultSpent: () => setPhone({ [setting]: 'none' }),
  phaseMs: PHASE_MS,
});

export const practiceEngines: Record<string, unknown> = {
  TamselIcd11: createPracticeIcd11(switchedBy('icd11Engine')),
  TamselSmartva: createPracticeSmartva(switchedBy('smartvaEngine')),
};
