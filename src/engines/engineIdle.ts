// The engines take much memory and are slow to start: they stay loaded until no screen has needed them for a while.
import { offlineEngine, offlineSmartvaEngine } from './appEngines';

export const ENGINE_IDLE_MS = 600_000;
export const ENGINE_RELEASE_RETRY_MS = 60_000;

export interface EngineIdle {
  /** Counts one user of the engines in; the returned function counts it out. */
  focus(): () => void;
}

export async function releaseEngines(): Promise<boolean> {
  const released = await Promise.all([offlineEngine().release(), offlineSmartvaEngine().release()]);
  return released.every(Boolean);
}

export function createEngineIdle(
  release: () => Promise<boolean>,
  idleMs = ENGINE_IDLE_MS,
  retryMs = ENGINE_RELEASE_RETRY_MS,
): EngineIdle {
  let focused = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function releaseAfter(ms: number): void {
    if (focused > 0 || timer !== undefined) return;
    timer = setTimeout(async () => {
      timer = undefined;
      if (!(await release().catch(() => false))) releaseAfter(retryMs);
    }, ms);
    // Under Node the timer alone must not keep the process alive.
    (timer as { unref?(): void }).unref?.();
  }

  return {
    focus() {
      focused++;
      clearTimeout(timer);
      timer = undefined;
      let counted = true;
      return () => {
        if (!counted) return;
        counted = false;
        focused--;
        releaseAfter(idleMs);
      };
    },
  };
}

export const engineIdle: EngineIdle = createEngineIdle(releaseEngines);
