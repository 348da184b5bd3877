// A phone with both practice engines, for tests of coding on the phone.
import { createPracticeIcd11, createPracticeSmartva, type EngineFault } from '@corvelle/practice-engines';
import { resetIcd11DorisPreference } from '../app-state/icd11Doris';
import { resetAppEngines } from '../engines/appEngines';
import type { Answers } from '../model/draft';
import { build, resetBuild } from '../platform/build.node';

export const STROKE: Answers = {
  Id10013: 'yes',
  Id10019: 'female',
  age_group: 'adult',
  age_adult: 70,
  ageInYears2: 70,
  Id10259: 'yes',
};

export function removeEngines(): void {
  resetBuild();
  resetAppEngines();
  resetIcd11DorisPreference();
}

/** The result's `faults` may be changed at any time; `seen` is every request that has reached either engine. */
export function installEngines() {
  removeEngines();
  const faults: Record<'icd11' | 'smartva', EngineFault> = { icd11: 'none', smartva: 'none' };
  const seen: string[] = [];
  const icd11 = createPracticeIcd11({ fault: () => faults.icd11 });
  const smartva = createPracticeSmartva({ fault: () => faults.smartva });
  const noted = (json: string) => {
    seen.push(json);
    return json;
  };
  build.extras = { appVariant: 'orvo' };
  build.modules = {
    TamselIcd11: { ...icd11, call: (op: string, json: string) => icd11.call(op, noted(json)) },
    TamselSmartva: { ...smartva, score: (json: string) => smartva.score(noted(json)) },
  };
  return { faults, seen };
}
