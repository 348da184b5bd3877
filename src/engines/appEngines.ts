// The app's two engines, each made on first use. Both obey the ICD-11/DORIS preference.
import { isIcd11DorisEnabled } from '../app-state/icd11Doris';
import { nativeModule } from '../platform/build';
import { createOfflineEngine, type NativeIcd11, type OfflineEngine, withPreferenceGate } from './icd11/engineWrapper';
import { createOfflineSmartvaEngine, type NativeSmartva, type OfflineSmartvaEngine } from './smartva/engineWrapper';

let icd11: OfflineEngine | undefined;
let smartva: OfflineSmartvaEngine | undefined;

export function offlineEngine(): OfflineEngine {
  icd11 ??= withPreferenceGate(createOfflineEngine(nativeModule<NativeIcd11>('TamselIcd11')), isIcd11DorisEnabled);
  return icd11;
}

export function offlineSmartvaEngine(): OfflineSmartvaEngine {
  smartva ??= createOfflineSmartvaEngine(nativeModule<NativeSmartva>('TamselSmartva'), isIcd11DorisEnabled);
  return smartva;
}

/** Forgets both engines, as a restart of the app does. */
export function resetAppEngines(): void {
  icd11 = undefined;
  smartva = undefined;
}
