// The ICD-11 engine's first start takes about 20 seconds, so a screen that leads to coding starts it in the background.
import { offlineEngine } from './appEngines';
import type { OfflineEngine } from './icd11/engineWrapper';

type WarmableEngine = Pick<OfflineEngine, 'available' | 'warm'>;

/** Runs once: when the script thread is idle, at the latest after the timeout. */
export function afterInteractionsOrTimeout(run: () => void, timeoutMs = 5000): { cancel(): void } {
  const timer = setTimeout(finish, timeoutMs);
  const request = typeof requestIdleCallback === 'function' ? requestIdleCallback(finish) : undefined;
  let done = false;

  function cancel(): void {
    done = true;
    clearTimeout(timer);
    if (request !== undefined) cancelIdleCallback(request);
  }
  function finish(): void {
    if (done) return;
    cancel();
    run();
  }
  return { cancel };
}

export async function warmUpOfflineEngine(
  engine: WarmableEngine,
  // biome-ignore lint/suspicious/noConsole: read from a connected computer when start times are measured
  log: (line: string) => void = console.log,
): Promise<void> {
  if (!(await engine.available())) return;
  const start = await engine.warm();
  const outcome = start.ok ? `cached=${start.cached}` : `error=${start.error}`;
  log(`ICD11WARM ready=${start.ok} ms=${Math.round(start.ms)} ${outcome} at=${Date.now()}`);
}

/** Returns the function that cancels it; a warm-up that is under way runs to its end. */
export function scheduleEngineWarmUp(
  engine: WarmableEngine = offlineEngine(),
  delayMs = 1000,
  after: (run: () => void) => { cancel(): void } = afterInteractionsOrTimeout,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waiting = after(() => {
    timer = setTimeout(() => void warmUpOfflineEngine(engine).catch(() => {}), delayMs);
  });
  return () => {
    waiting.cancel();
    clearTimeout(timer);
  };
}
