import { useState } from 'react';
import { useIcd11DorisPreference } from '../../app-state/icd11Doris';

/** The ICD-11/DORIS preference now, and as it was when the screen first knew it (undefined until then). */
export function useEnabledAtOpening() {
  const { ready, enabled } = useIcd11DorisPreference();
  const [atOpening, setAtOpening] = useState<boolean>();
  if (ready && atOpening === undefined) setAtOpening(enabled);
  return { enabled, atOpening };
}
