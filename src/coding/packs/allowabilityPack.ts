import type { AllowabilityPack } from '../icd11/allowability';
import pack from './allowability.generated.json';

/** The codes that may stand as the underlying cause. Up to 140 kB: import it only from lazily loaded code. */
export const allowabilityPack: AllowabilityPack = pack;
