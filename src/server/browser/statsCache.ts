/**
 * The statistics page's replies, in memory only. It lies below the page so that the end of a session can empty it:
 * lists of cases hold names.
 */
import { createLatest } from '../../lib/useLatest';

export const TTL_MS = 60_000;
export const PREFETCH_DELAY_MS = 250;
const MAX_VALUES = 100;

export interface StatsEntry<Value = unknown> {
  key: string;
  fetch(): Promise<Value>;
}

/** In the order of storing. */
const stored = new Map<string, { value: unknown; at: number }>();
const inFlight = new Map<string, Promise<unknown>>();
const generation = createLatest();
let scope = '';

export function clearStatsCache(): void {
  stored.clear();
  inFlight.clear();
  generation.cancel();
}

/** The keys don't say whose replies they are, so another scope starts empty. */
export function setStatsScope(next: string): void {
  if (next !== scope) clearStatsCache();
  scope = next;
}

/** The stored value, however old. */
export const peekStats = <Value>({ key }: StatsEntry<Value>) => stored.get(key)?.value as Value | undefined;

function request<Value>(entry: StatsEntry<Value>): Promise<Value> {
  const { key } = entry;
  const isCurrent = generation.watch();
  const pending = new Promise<Value>((resolve) => resolve(entry.fetch()))
    .then((value) => {
      if (!isCurrent()) return value;
      stored.delete(key);
      stored.set(key, { value, at: Date.now() });
      if (stored.size > MAX_VALUES) stored.delete(stored.keys().next().value ?? key);
      return value;
    })
    .finally(() => inFlight.get(key) === pending && inFlight.delete(key));
  inFlight.set(key, pending);
  return pending;
}

/** `next` is there unless `cached` is fresh; all readers of a key share it. */
export function readStats<Value>(entry: StatsEntry<Value>): { cached: Value | undefined; next?: Promise<Value> } {
  const cached = peekStats(entry);
  if (Date.now() - (stored.get(entry.key)?.at ?? -Infinity) < TTL_MS) return { cached };
  return { cached, next: (inFlight.get(entry.key) as Promise<Value> | undefined) ?? request(entry) };
}

/**
 * Delivers a stored value before it returns and, if that was stale, the fresh one later. A failure after a stale value
 * is silent. The promise resolves when nothing more will come.
 */
export async function followStats<Value>(
  entry: StatsEntry<Value>,
  onValue: (value: Value) => void,
  onError: (error: unknown) => void,
): Promise<void> {
  const { cached, next } = readStats(entry);
  if (cached !== undefined) onValue(cached);
  await next?.then(onValue, (error) => cached === undefined && onError(error));
}

/** Loads the entries one by one, after the requests that the user is waiting for. Returns the function that stops it. */
export function prefetchStats(entries: readonly StatsEntry[]): () => void {
  const isCurrent = generation.watch();
  let stopped = false;
  void (async () => {
    await Promise.allSettled([...inFlight.values()]);
    await new Promise((resolve) => setTimeout(resolve, PREFETCH_DELAY_MS));
    for (const entry of entries) {
      if (stopped || !isCurrent()) return;
      await readStats(entry).next?.catch(() => {});
    }
  })();
  return () => {
    stopped = true;
  };
}
