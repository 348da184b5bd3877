import { useEffect, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useLatest } from '../../lib/useLatest';
import { useFailureRetry } from '../../lib/useLoad';
import { followStats, peekStats, type StatsEntry } from '../../server/browser/statsCache';
import type { Transport } from './areaRequests';

interface Held<Value> {
  key: string;
  value?: Value;
  error?: string;
}

/**
 * A reply through the cache: the stored one at once, then a fresh one if that was stale. `entry` needs no memoising,
 * only its key counts. Another transport or `version` asks again.
 */
export function useStats<Value>(transport: Transport, entry: StatsEntry<Value> | null, version: number) {
  const [held, setHeld] = useState<Held<Value>>();
  const [retries, setRetries] = useState(0);
  const latest = useLatest();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the entry; the others only trigger
  useEffect(() => {
    setHeld(undefined);
    if (!entry) return;
    const { key } = entry;
    const isCurrent = latest.start();
    void followStats(
      entry,
      (value) => isCurrent() && setHeld({ key, value }),
      (error) => isCurrent() && setHeld({ key, error: browserErrorText(error) }),
    );
    return latest.cancel;
  }, [transport, entry?.key, version, retries]);

  const own = held?.key === entry?.key ? held : undefined;
  useFailureRetry(own?.error !== undefined, () => setRetries(retries + 1));
  return { value: own?.value ?? (entry ? peekStats(entry) : undefined), error: own?.error ?? '' };
}
